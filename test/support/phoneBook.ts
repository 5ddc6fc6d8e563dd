// A list of a million people. They are made when a page of them is asked for, so that long lists can be tried without a
// database.

import { DataMap, dataMapLists } from '../../runtime'
import type { DataMapDefinition } from '../../runtime/dataMaps/dataMap'
import type { RowValues } from '../../runtime/dataMaps/dataRow'
import type { LoadOptions, LoadResult } from '../../runtime/dataMaps/loading/loading'

/**
 * Eleven first names and ten last names have no common divisor, so the pairs repeat only after 110
 * people: index 110 is Ada Bianchi again, with another number and telephone.
 */
const FIRST = ['Ada', 'Bruno', 'Carla', 'Dario', 'Elena', 'Fabio', 'Gina', 'Ivo', 'Lia', 'Marco', 'Nora']
const LAST = ['Bianchi', 'Conti', 'De Luca', 'Esposito', 'Ferri', 'Greco', 'Leone', 'Marini', 'Neri', 'Rossi']

export const PEOPLE = 1_000_000

const MOST_FOUND = 20

/** What a screen says of its map, besides its name. */
export const phoneBook = {
  schema: {
    p: [
      { name: 'Numero', datatype: 'i', pk: true },
      { name: 'Nome', datatype: 'vc' },
      { name: 'Telefono', datatype: 'vc' },
    ],
  },
  dataPagingMode: dataMapLists.dataPagingModes.offset,
  useWindow: true,
} satisfies DataMapDefinition

export class PhoneBook extends DataMap {
  override async execQuery(_query: object, options: LoadOptions): Promise<LoadResult> {
    options.pagingCount ??= PEOPLE
    const start = (options.page ?? 0) * this.dataPageSize
    // The last page may be shorter. With pages of 30, page 33333 starts at 999990 and gets 10
    // rows. Past the end the count is negative, which Array.from treats as zero, so the result is
    // empty.
    const count = Math.min(this.dataPageSize, PEOPLE - start)
    return { rows: Array.from({ length: count }, (_, i) => person(start + i)), affectedRows: 0 }
  }

  override async fireOnSearch(text: string, options: { skip: boolean }): Promise<void> {
    const wanted = text.toLowerCase()
    this.clear()
    // Stops at the twentieth hit. An empty text fits everybody and gives the first twenty people,
    // while a text that nobody has costs a run through the whole million.
    for (let i = 0; i < PEOPLE && this.length < MOST_FOUND; i++) {
      const found = person(i)
      // The telephone joins the name before the comparison, so digits find people too.
      const Nome = `${found.Nome}, ${found.Telefono}`
      if (Nome.toLowerCase().includes(wanted)) this.add({ ...found, Nome })
    }
    options.skip = true
  }

  override getResultRow(result: LoadResult, index: number): RowValues {
    return (result as { rows: readonly RowValues[] }).rows[index]!
  }
}

function person(index: number): { Numero: number; Nome: string; Telefono: string } {
  const [first, last] = [FIRST[index % FIRST.length], LAST[index % LAST.length]]
  // Everything follows from the index, so a person is the same in a page and in a search. Index 0
  // gives Numero 1 and 055000000, index 999999 gives 055999999.
  return { Numero: index + 1, Nome: `${first} ${last}`, Telefono: `0${55_000_000 + index}` }
}

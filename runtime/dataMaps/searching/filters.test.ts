// What each filter finds, on all databases.

import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { dataMapLists } from '../../values/runtime'
import { fn, as, field, table } from '../../database/query'
import { openShops } from '../../../test/support/shops'
import type { ShopStore } from '../../../test/support/shops'

/**
 * The place of a key here decides the Codice of its row, from 1 for early to 4 for none, so new
 * rows belong at the end. In Rome the Aperto of early is 00:30 on 5 March, though its UTC date is
 * the 4th. That of late is the last millisecond of 31 March, when summer time is two hours ahead
 * of UTC. The filters on days test these edges.
 */
const SHOPS = {
  early: { Nome: 'Bar Roma', Voto: 5, Giorno: '2020-12-31', Aperto: '2021-03-04T23:30:00Z', Attivo: true },
  noon: {
    Nome: 'bar_7%',
    Voto: 10.1,
    Giorno: '2021-03-05',
    Aperto: '2021-03-05T12:00:00.123Z',
    Attivo: false,
  },
  late: {
    Nome: 'Il Forno; bar',
    Voto: 20,
    Giorno: '2021-03-31',
    Aperto: '2021-03-31T21:59:59.999Z',
    Attivo: true,
  },
  none: { Nome: '', Voto: null, Giorno: null, Aperto: null, Attivo: null },
}
const { likeTypes } = dataMapLists

describe.each(['PostgreSQL', 'SQLite', 'MySQL'] as const)('on %s', (kind) => {
  // The tests of one database share this store, so a change to its table or rows reaches the tests
  // that run later.
  let store: ShopStore
  beforeAll(async () => {
    store = await openShops(kind)
    // Zone and language decide how filters are read: 05/03/2021 is 5 March and begins at 23:00 UTC
    // on the 4th.
    store.session.locale.timeZone = 'Europe/Rome'
    store.session.locale.setLanguage('it')
    const map = store.shops()
    for (const shop of Object.values(SHOPS)) map.insert(shop)
    expect(await map.save()).toBe(true)
  })
  afterAll(() => store.close())

  // Gives the keys of the rows found, in the order of Codice. The arguments are passed on as they
  // come, which leaves the handling of omitted ones to `addFilter`.
  async function found(
    column: string,
    ...filter: [value: unknown, or?: boolean, qbe?: boolean]
  ): Promise<string> {
    const map = store.shops({ orderBy: 'Codice' })
    map.addFilter(column, ...filter)
    await map.load()
    return Array.from(map, (row) => Object.keys(SHOPS)[Number(row.getColumn('Codice')) - 1]).join(' ')
  }

  // "bar" becomes the pattern bar%, so late, which ends with it, needs "*bar". The underscore of
  // "bar_" is escaped; as a wildcard it would also match the space in "Bar Roma". A leading "="
  // keeps the semicolon from dividing the text. "#5" leaves out none, because in SQL a comparison
  // with null is not true.
  test.each([
    ['Nome', 'bar', 'early noon'],
    ['Nome', '*bar', 'late'],
    ['Nome', 'b*a', 'early'],
    ['Nome', 'bar_', 'noon'],
    ['Nome', '=Il Forno; bar', 'late'],
    ['Nome', '#bar', 'late none'],
    ['Nome', 'roma;il&', 'late'],
    ['Nome', "x' or 1=1 --", ''],
    ['Voto', '5;20', 'early late'],
    ['Voto', '>5', 'noon late'],
    ['Voto', '<10', 'early'],
    ['Voto', '5:10.1', 'early noon'],
    ['Voto', '>10.1', 'late'],
    ['Voto', '>=10.1', 'noon late'],
    ['Voto', '5:10,1', 'early noon'],
    ['Voto', [10.1, 20], 'noon late'],
    ['Voto', '10:', 'noon late'],
    ['Voto', ':5', 'early'],
    ['Voto', '#5', 'noon late'],
    ['Voto', '!', 'none'],
    ['Voto', '.', 'early noon late'],
    ['Voto', 'abc', ''],
    ['Voto', [5, 20], 'early late'],
    ['Voto', [], ''],
    ['Voto', null, 'none'],
    ['Giorno', '2021', 'noon late'],
    ['Giorno', '>2020', 'noon late'],
    ['Giorno', '#03/2021', 'early'],
    ['Giorno', '01/03/2021:31/03/2021', 'noon late'],
    ['Giorno', '12/2020:05/03/2021', 'early noon'],
    ['Giorno', '1.3.2021:31.3.2021', 'noon late'],
    ['Giorno', ':31.12', 'early noon late'],
    ['Giorno', '05/03/2021', 'noon'],
    ['Giorno', '0', ''],
    ['Aperto', '05/03/2021', 'early noon'],
    ['Aperto', '#05/03/2021', 'late'],
    ['Aperto', '>05/03/2021', 'late'],
    ['Aperto', '>=05/03/2021', 'early noon late'],
    ['Aperto', '<=05/03/2021', 'early noon'],
    ['Aperto', '05/03/2021:31/03/2021', 'early noon late'],
    ['Aperto', ':05/03/2021', 'early noon'],
    ['Aperto', '05/03/2021 00:30', 'early'],
    ['Aperto', '2021-03-05T12:00:00.123Z', 'noon'],
    ['Aperto', new Date('2021-03-05T12:00:00.123Z'), 'noon'],
    ['Aperto', '>2021-03-05T12:00:00.123Z', 'late'],
    ['Aperto', '0', ''],
    ['Attivo', true, 'early late'],
    ['Attivo', '#true', 'noon'],
    ['Prezzo', 'unknown columns filter nothing', 'early noon late none'],
  ])('%s: %s', async (column, filter, expected) => {
    // On Aperto a day without a time means all of it: ">05/03/2021" begins at midnight of the 6th
    // and so skips noon. "05/03/2021 00:30" is a single moment, and its colon makes no range.
    expect(await found(column, filter)).toBe(expected)
  })

  test('plain values, like types and alternatives', async () => {
    // Without `qbe`, "%" still stands for any text, but ">" is an ordinary sign: ">5" looks for
    // names that begin with it.
    expect(await found('Nome', 'bar_7%', false, false)).toBe('noon')
    expect(await found('Nome', '>5', false, false)).toBe('')
    const map = store.shops({ orderBy: 'Codice', searchOptions: { likeType: likeTypes.contains } })
    // The option of a column overrides that of the map, so Nome is compared as a whole.
    map.schema!.columns.get('Nome')!.searchOptions.likeType = likeTypes.noLike
    map.addFilter('Nome', 'Bar Roma', true)
    map.addFilter('Voto', '20', true)
    map.addFilter('Attivo', 'true')
    await map.load()
    expect(Array.from(map, (row) => row.getColumn('Codice'))).toEqual([1, 3])
    map.clearFilters('Attivo')
    map.clearFilters()
    // Row 1 has a Voto of 5 but a true Attivo. It stays out only if the whole "or" is bracketed
    // before the next filter is joined with "and".
    map.filterBy(`${store.database.quote('Voto')} = 5 or ${store.database.quote('Voto')} > 10`)
    map.addFilter('Attivo', 'false')
    await map.reload()
    expect(Array.from(map, (row) => row.getColumn('Codice'))).toEqual([2])
  })

  test('a text that is no identifier is none of a key column', async () => {
    const { sql, database, shops } = store
    const type = kind === 'PostgreSQL' ? 'uuid' : 'char(36)'
    const [table, column] = ['Negozio', 'Sede'].map((name) => database.quote(name))
    await sql(`alter table ${table} add ${column} ${type}`)
    const code = 'A0EEBC99-9C0B-4EF8-BB6D-6BB9BD380A11'
    await sql(`update ${table} set ${column} = '${code}' where ${database.quote('Codice')} < 3`)
    const count = async (filter: string): Promise<number> => {
      const map = shops()
      map.schema = { p: [{ name: 'Sede', datatype: 'id', unbound: false }] }
      map.query = { ...map.query, select: [field('Sede')] }
      map.addFilter('Sede', filter)
      return (await map.load()).length
    }
    // Rows 3 and 4 hold null, so "#a0ee" counts just the two rows with the code, and "!" the other
    // two.
    const found = ['a0ee', '=a0ee', '#a0ee', `a0ee;${code}`, `#${code}`, '!'].map(count)
    expect(await Promise.all(found)).toEqual([0, 0, 2, 2, 0, 2])
  })

  test('a filter on a sum holds for the groups', async () => {
    const map = store.shops()
    map.schema = {
      p: [
        { name: 'Attivo', datatype: 'b', unbound: false },
        { name: 'n', datatype: 'i', unbound: false },
      ],
    }
    map.query = {
      type: 's',
      dm: 'Town',
      select: [field('Attivo'), as(fn('count', field('Codice')), 'n')],
      from: [table('Negozio')],
    }
    // The groups count 2 for true and 1 each for false and null. The condition needs the finished
    // counts, so it can't be tested on single rows.
    map.addFilter('n', '>1')
    await map.load()
    expect(Array.from(map, (row) => row.toJSON())).toEqual([[true, 2]])
    map.schema = { p: [{ name: 'n', datatype: 'f', unbound: false }] }
    for (const filter of ['>1.5', '1.5:9', [1.5, 2]]) {
      // Otherwise the filters of the earlier rounds would still apply.
      map.clearFilters()
      map.addFilter('n', filter)
      await map.reload()
      expect(Array.from(map, (row) => row.toJSON())).toEqual([[2]])
    }
  })
})

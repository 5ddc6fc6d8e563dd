// The time bands of a town. Shops deliver in them.

import * as tables from '../../tables/shopTables'
import { formatData } from '../../library/dates'
import { vlDateFormat } from '../../valueLists/makerLibrary'
import { dataClass } from '../base/dataClass'
import { languageView } from '../base/languageView'
import { MARK } from '../base/mark'

export class FasciaOraria extends dataClass(tables.FasciaOraria) {}

export class FasciaOrariaLingua extends dataClass(tables.FasciaOrariaLingua) {}

export class VFasceOrarie extends languageView(
  'ZOVIR.VFasceOrarie',
  tables.FasciaOraria,
  {
    texts: tables.FasciaOrariaLingua,
    by: 'IDFasciaOraria',
    show: ['Descrizione'],
  },
  { memory: MARK },
) {}

/** "Pranzo [12:00-14:30]" */
export function describeBand({ Descrizione, Dalle, Alle }: VFasceOrarie): string {
  // A missing time becomes empty text instead of being formatted, so a band "Cena" from 19:00
  // without an end reads "Cena [19:00-]". A missing description leaves just the brackets after a
  // space.
  const [from, to] = [Dalle, Alle].map((time) => (time ? formatData(time, vlDateFormat.Ora) : ''))
  return `${Descrizione ?? ''} [${from}-${to}]`
}

// The time bands of a town. Shops deliver in them.

import * as tables from '../../tables/shopTables'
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

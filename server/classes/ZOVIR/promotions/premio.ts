// Rewards that customers get for their points.

import * as tables from '../../DBVyk/promotionTables'
import { dataClass } from '../dataClass'
import { languageView } from '../languageView'

export class Premio extends dataClass(tables.Premio) {}

export class PremioLingua extends dataClass(tables.PremioLingua) {}

export class VPremio extends languageView('ZOVIR.VPremio', tables.Premio, {
  texts: tables.PremioLingua,
  by: 'IDPremio',
  show: ['Descrizione'],
}) {}

// The points that a customer has earned and spent.

import { readOnCloud } from '../../../runtime'
import type { ListOf } from '../../../runtime'
import * as tables from '../../tables/orderTables'
import { dataClass } from '../base/dataClass'

export class PuntoOrdine extends dataClass(tables.PuntoOrdine, {
  derived: {
    /** The number of the order that has earned or cost the points. */
    NumOrdine: { type: 'vc', relation: 'Fk_PuntoOrdine_Ordine', column: 'Numero' },
    TotOrdine: { type: 'd', relation: 'Fk_PuntoOrdine_Ordine', column: 'Totale' },
  },
  cloud: {
    /** The user's points that make up his balance, the latest first. */
    storico: readOnCloud<[maxResults: number, numOffset: number], ListOf<PuntoOrdine>>(),
  },
}) {}

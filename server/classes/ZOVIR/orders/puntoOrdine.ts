// The ledger of a customer's points.

import * as tables from '../../DBVyk/orderTables'
import { dataClass } from '../dataClass'

export class PuntoOrdine extends dataClass(tables.PuntoOrdine, {
  derived: {
    /** Of the order that brought or took the points. */
    NumOrdine: { type: 'vc', relation: 'Fk_PuntoOrdine_Ordine', column: 'Numero' },
    TotOrdine: { type: 'd', relation: 'Fk_PuntoOrdine_Ordine', column: 'Totale' },
  },
}) {}

// One line of an order. It describes what was bought, even when the product changes later. Sorted by their keys, the lines
// stand as in the cart.

import * as tables from '../../tables/orderTables'
import { dataClass } from '../base/dataClass'

export class OrdineDettaglio extends dataClass(tables.OrdineDettaglio, {
  derived: { NomeNegozio: { type: 'vc', relation: 'Fk_OrdineDettaglio_Negozio', column: 'Nome' } },
}) {}

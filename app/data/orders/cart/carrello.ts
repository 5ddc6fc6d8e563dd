// One line of a cart: a product of a shop with the customer's choices.

import { readOnCloud } from '../../../../runtime'
import type { ListOf } from '../../../../runtime'
import * as tables from '../../../tables/orderTables'
import { dataClass } from '../../base/dataClass'
import type { SentChoice } from '../../catalogue/optionChoice'

export class Carrello extends dataClass(tables.Carrello, {
  defaults: { Quantita: 0, Sconto: 0, DataCreazione: 'now' },
  derived: { NomeNegozio: { type: 'vc', relation: 'Fk_CarrelloRiga_Negozio', column: 'Nome' } },
  memory: {
    /** `Scelta[]`: the options of a new line. The cloud makes the line's price and description from them. */
    Scelte: {},
    /** True when the customer could tick any number of options. */
    Varianti: { type: 'b' },
    /** The customer's own text, for products that are only described in a document. */
    TestoBundle: { type: 'vc' },
    /** The customer's name, for lists of stored carts. */
    CognomeNomeUte: { type: 'vc' },
    TelefonoUte: { type: 'vc' },
    EmailUte: { type: 'vc' },
    UsernameUte: { type: 'vc' },
    DataCarrello: { type: 'vc' },
  },
  cloud: {
    /**
     * The cart with which the visitor goes on. One whose shop takes no orders any more is emptied. `daOspite`: he has signed in,
     * and gets the one that he filled as a guest. Asked again, the cloud gives the same.
     */
    prendiCarrello: readOnCloud<[daOspite: boolean], ListOf<Carrello>>(),
  },
}) {
  declare Scelte: readonly SentChoice[] | null
}

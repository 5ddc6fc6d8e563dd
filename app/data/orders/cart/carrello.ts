// One line of a cart: a product of a shop with the customer's choices.

import { onCloud } from '../../../../runtime'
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
    /** Gives a customer who has signed in the cart that he filled as a guest. True if there was one. */
    prendiCarrello: onCloud<[], boolean>(),
  },
}) {
  declare Scelte: readonly SentChoice[] | null
}

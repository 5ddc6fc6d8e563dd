// One line of a cart: a product of a shop, as the customer wants it.

import { onCloud } from '../../../runtime'
import * as tables from '../../DBVyk/orderTables'
import { dataClass } from '../dataClass'
import type { Scelta } from '../catalogue/sceltaOpzioni'

export class Carrello extends dataClass(tables.Carrello, {
  defaults: { Quantita: 0, Sconto: 0, DataCreazione: 'now' },
  derived: { NomeNegozio: { type: 'vc', relation: 'Fk_CarrelloRiga_Negozio', column: 'Nome' } },
  memory: {
    /** `Scelta[]`: the options of a new line. The cloud makes its price and its text from them. */
    Scelte: {},
    /** The options were ticked, as many as the customer liked. */
    Varianti: { type: 'b' },
    /** What a customer has typed about a product that only a document describes. */
    TestoBundle: { type: 'vc' },
    /** Of the customer, in lists of stored carts. */
    CognomeNomeUte: { type: 'vc' },
    TelefonoUte: { type: 'vc' },
    EmailUte: { type: 'vc' },
    UsernameUte: { type: 'vc' },
    DataCarrello: { type: 'vc' },
  },
  relations: [
    { name: 'Fk_CarrelloRiga_Negozio', class: 'ZOVIR.Negozio', keys: { IDNegozio: 'Codice' } },
    { name: 'Fk_Carrello_App', class: 'ZOVIR.Appl', keys: { IDApp: 'Codice' } },
  ],
  cloud: {
    /** A customer who has signed in goes on with the cart that he filled as a guest. Gives whether there was one. */
    prendiCarrello: onCloud<[], boolean>(),
  },
}) {
  declare Scelte: readonly Scelta[] | null
}

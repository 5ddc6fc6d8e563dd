// A shop's part of an order: what its kitchen and its rider work by.

import { onCloud } from '../../../runtime'
import * as tables from '../../DBVyk/orderTables'
import { vlStatoOrdine } from '../../valueLists/app'
import { dataClass } from '../dataClass'

export class OrdineNegozio extends dataClass(tables.OrdineNegozio, {
  defaults: { Stato: vlStatoOrdine.Nuovo },
  derived: {
    NomeNegozio: { type: 'vc', relation: 'Fk_OrdineNegozio_Negozio', column: 'Nome' },
    EmailNegozio: { type: 'vc', relation: 'Fk_OrdineNegozio_Negozio', column: 'Email' },
  },
  collections: {
    collStatoOrdine: { of: 'ZOVIR.StoricoStatoOrdine', keys: { IDOrdineNegozio: 'Codice' } },
    collDettaglio: { of: 'ZOVIR.OrdineDettaglio', keys: { IDOrdineNegozio: 'Codice' } },
  },
  relations: [{ name: 'Fk_OrdineNegozio_Negozio', class: 'ZOVIR.Negozio', keys: { IDNegozio: 'Codice' } }],
  cloud: {
    /**
     * `stato`: `vlStatoOrdine`. `messaggio`: why a reservation is refused. `visto`: the state that the merchant has before
     * him; false when somebody else has changed it since.
     */
    cambiaStato: onCloud<[codice: string, stato: string, messaggio: string, visto?: string], boolean>(),
    /** For the shop's receipt printer. */
    getTestoScontrinoNew: onCloud<[codOrdine: string, codNegozio: string], string>(),
  },
}) {}

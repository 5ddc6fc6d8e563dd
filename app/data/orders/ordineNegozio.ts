// A shop's part of an order. Kitchen and rider work with it.

import { onCloud } from '../../../runtime'
import * as tables from '../../tables/orderTables'
import { vlStatoOrdine } from '../../valueLists/app'
import { dataClass } from '../base/dataClass'

export class OrdineNegozio extends dataClass(tables.OrdineNegozio, {
  defaults: { Stato: vlStatoOrdine.Nuovo },
  derived: {
    NomeNegozio: { type: 'vc', relation: 'Fk_OrdineNegozio_Negozio', column: 'Nome' },
    EmailNegozio: { type: 'vc', relation: 'Fk_OrdineNegozio_Negozio', column: 'Email' },
  },
  collections: {
    collStatoOrdine: { of: 'ZOVIR.StoricoStatoOrdine', keys: { IDOrdineNegozio: 'Codice' } },
    collDettaglio: { of: 'ZOVIR.OrdineDettaglio', keys: { IDOrdineNegozio: 'Codice' }, orderBy: 'Codice' },
  },
  cloud: {
    /**
     * `stato`: one of `vlStatoOrdine`. `messaggio`: the reason for refusing a reservation. `visto`: the state that the
     * merchant sees. False when somebody else has changed it since.
     */
    cambiaStato: onCloud<[codice: string, stato: string, messaggio: string, visto?: string], boolean>(),
    /** The text for the shop's receipt printer. */
    getTestoScontrinoNew: onCloud<[codOrdine: string, codNegozio: string], string>(),
  },
}) {}

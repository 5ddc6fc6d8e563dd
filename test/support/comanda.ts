// What a shop has to prepare of an order. Tests open it to the program at its counter, over the web API.

import { OrdineNegozio as table } from '../../app/tables/orderTables'
import { vlStatoOrdine } from '../../app/valueLists/app'
import { dataClass } from '../../app/data/base/dataClass'
import { onCloud } from '../../runtime'

const relation = 'Fk_OrdineNegozio_Ordine'

export class Comanda extends dataClass(table, {
  name: 'Prova.Comanda',
  defaults: { Stato: vlStatoOrdine.Nuovo },
  derived: {
    Numero: { type: 'vc', relation, column: 'Numero' },
    DataOrdine: { type: 'dt', relation, column: 'DataOrdine' },
    Cliente: { type: 'vc', relation, column: 'CognomeDestinatario' },
  },
  collections: { righe: { of: 'ZOVIR.OrdineDettaglio', keys: { IDOrdineNegozio: 'Codice' } } },
  cloud: {
    /** How many of them wait to be prepared. */
    daFare: onCloud<[], number>(),
    /** Writes the labels for these orders. */
    prepara: onCloud<[numeri: string, entro: Date], string>(),
    /** For phones alone. */
    chiama: onCloud<[], string>(),
  },
}) {}

// An order of a customer, with a part for each shop.

import { onCloud } from '../../../runtime'
import type { ListOf } from '../../../runtime'
import * as tables from '../../DBVyk/orderTables'
import { vlStatoOrdine } from '../../valueLists/app'
import { dataClass } from '../dataClass'
import type { RichiestaOrdine, RispostaOrdine, ScelteOrdine, TotaliOrdine } from './scelteOrdine'

type ElencoOrdini = [
  dataConsegna: Date | null,
  /** A part of the number. */
  numOrdine: string,
  maxResults: number,
  numOffset: number,
  bFilter: boolean,
]

export class Ordine extends dataClass(tables.Ordine, {
  defaults: { Numero: '0', DataOrdine: 'now', StatoAttuale: vlStatoOrdine.Nuovo, EsitoPagBool: true },
  derived: {
    TipoConsegna: { type: 'i', relation: 'Fk_Ordine_NegozioTipoConsegna', column: 'TipoConsegna' },
    UsernameUte: { type: 'vc', relation: 'Fk_Ordine_Utente', column: 'Username' },
    /** `Codice` of the customer's profile. */
    CodCliente: { type: 'vc', relation: 'Fk_Ordine_Utente', column: 'IDCodice' },
  },
  memory: {
    /** Texts for readers; a reservation has none. */
    DescTipoConsegna: { type: 'vc' },
    DescFasciaOraria: { type: 'vc' },
    DescMetodoPagamento: { type: 'vc' },
    DescPremio: { type: 'vc' },
    DescCoupon: { type: 'vc' },
    /** Of the part that a row of the lists stands for. */
    StatoNegozio: { type: 'vc' },
    EsitoMailNegozio: { type: 'vc' },
    NomeNegozio: { type: 'vc' },
  },
  collections: {
    collOrdNegozio: { of: 'ZOVIR.OrdineNegozio', keys: { IDOrdine: 'Codice' } },
    /** All lines. New ones are added to the parts. */
    collDettaglio: { of: 'ZOVIR.OrdineDettaglio', keys: { IDOrdine: 'Codice' } },
    collPunti: { of: 'ZOVIR.PuntoOrdine', keys: { IDOrdine: 'Codice' } },
  },
  relations: [
    {
      name: 'Fk_Ordine_NegozioTipoConsegna',
      class: 'ZOVIR.NegozioTipoConsegna',
      keys: { IDNegozioTipoConsegna: 'Codice' },
    },
    { name: 'Fk_Ordine_Utente', class: 'ZOVIR.Utente', keys: { IDUtente: 'Codice' } },
    { name: 'Fk_Ordine_App', class: 'ZOVIR.Appl', keys: { IDApp: 'Codice' } },
  ],
  cloud: {
    /** Of the visitor's cart with these choices. */
    calcolaTotali: onCloud<[scelte: ScelteOrdine], TotaliOrdine>(),
    /** Places the order, or answers why not. The same request again gets the same order. */
    inviaOrdine: onCloud<[richiesta: RichiestaOrdine], RispostaOrdine>(),
    /** Whether an order that the customer has sent is placed. */
    cercaInviato: onCloud<[codice: string], boolean>(),
    /**
     * The orders of a customer, or those that a merchant's shop has received; the newest first. `bFilter`: only open
     * ones.
     */
    getOrdiniWhere: onCloud<ElencoOrdini, ListOf<Ordine>>(),
    /** The same, but reservations that wait for an answer don't count as open. */
    getOrdiniWhereSub: onCloud<ElencoOrdini, ListOf<Ordine>>(),
    /** An order of the visitor's with its parts, lines and texts. */
    apri: onCloud<[codice: string], Ordine | null>(),
  },
}) {}

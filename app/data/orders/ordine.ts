// An order of a customer, with a part for each shop.

import { onCloud, readOnCloud } from '../../../runtime'
import type { ListOf } from '../../../runtime'
import * as tables from '../../tables/orderTables'
import { vlStatoOrdine } from '../../valueLists/app'
import { dataClass } from '../base/dataClass'
import type { OrderRequest, OrderAnswer, OrderChoices, OrderTotals } from './checkout/orderRequest'

type ListArguments = [
  dataConsegna: Date | null,
  /** Only orders whose number contains this text. */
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
    /** The key of the customer's profile. */
    CodCliente: { type: 'vc', relation: 'Fk_Ordine_Utente', column: 'IDCodice' },
  },
  memory: {
    /** Texts for people who read the order. A reservation has none. */
    DescTipoConsegna: { type: 'vc' },
    DescFasciaOraria: { type: 'vc' },
    DalleFasciaOraria: { type: 'vc' },
    AlleFasciaOraria: { type: 'vc' },
    DescMetodoPagamento: { type: 'vc' },
    DescPremio: { type: 'vc' },
    DescCoupon: { type: 'vc' },
    /** The customer gets mails about the order. */
    ConMail: { type: 'b' },
    /** In lists: the state of the shop's part that the row shows. */
    StatoNegozio: { type: 'vc' },
    EsitoMailNegozio: { type: 'vc' },
    NomeNegozio: { type: 'vc' },
  },
  collections: {
    collOrdNegozio: { of: 'ZOVIR.OrdineNegozio', keys: { IDOrdine: 'Codice' } },
    /** All lines of the order. New lines are added to the parts of the shops. */
    collDettaglio: { of: 'ZOVIR.OrdineDettaglio', keys: { IDOrdine: 'Codice' }, orderBy: 'Codice' },
    collPunti: { of: 'ZOVIR.PuntoOrdine', keys: { IDOrdine: 'Codice' } },
  },
  cloud: {
    /** Calculates the visitor's cart with these choices. */
    calcolaTotali: readOnCloud<[scelte: OrderChoices], OrderTotals>(),
    /** Places the order, or answers why it can't. The same request again gives the same order. */
    inviaOrdine: onCloud<[richiesta: OrderRequest], OrderAnswer>(),
    /** Whether an order that the customer has sent was placed. */
    cercaInviato: readOnCloud<[codice: string], boolean>(),
    /** The orders of a customer, or those of a merchant's shop, the newest first. `bFilter`: only open ones. */
    getOrdiniWhere: readOnCloud<ListArguments, ListOf<Ordine>>(),
    /** The same list. Here, reservations without an answer don't count as open. */
    getOrdiniWhereSub: readOnCloud<ListArguments, ListOf<Ordine>>(),
    /** The first open orders of a merchant's shop, in the order in which it has to deal with them. */
    getOrdiniAperti: readOnCloud<[maxResults: number], ListOf<Ordine>>(),
    /**
     * The orders of a customer or a merchant's shop in an order of the caller's choice: "Totale asc, Numero desc". The
     * newest come first when it is empty.
     */
    getOrdiniWherePrepare: readOnCloud<
      [strOrderBy: string, maxResults?: number, numOffset?: number],
      ListOf<Ordine>
    >(),
    /**
     * The body of the mail about an order for a shop. `%%benvenuto%%` stands where the greeting comes. The three differ in
     * their occasion: an order, the request for a reservation, and the shop's answer.
     */
    getHtmlOrdine: readOnCloud<[codOrdine: string, codNegozio: string], string>(),
    getHtmlOrdinePrenotazione: readOnCloud<[codOrdine: string, codNegozio: string], string>(),
    getHtmlEsitoPrenotazione: readOnCloud<[codOrdine: string, codNegozio: string], string>(),
    /** An order of the visitor with its parts, lines and texts. */
    apri: readOnCloud<[codice: string], Ordine | null>(),
  },
}) {}

// Columns that hold the values of a list. Programs outside read and write the names of its members.

import type { ListOperations } from '../../runtime'
import * as lists from '../valueLists/app'
import type { ColumnName, TableName } from './definition'

/**
 * Keys are checked against the definition, so a misspelt table or column does not compile. Both
 * levels are optional, so a column left out here raises no error.
 */
type ColumnLists = {
  readonly [Table in TableName]?: { readonly [Column in ColumnName<Table>]?: ListOperations }
}

/**
 * Several columns may share one list: `Ordine.StatoAttuale` and `OrdineNegozio.Stato` both use
 * `vlStatoOrdine`, so a change to its members affects both.
 */
export const columnLists: ColumnLists = {
  LogTable: { Tipo: lists.vlTipoLog },
  NegozioTipoConsegna: { TipoConsegna: lists.vlTipoConsegna },
  Utente: { Ruolo: lists.vlRuolo, TipoLogin: lists.vlTipoLogin },
  Prodotto: { Tipo: lists.vlTipoAssemblato },
  News: { Tipo: lists.vlTipoCollegamento },
  Offerta: { Tipo: lists.vlTipoCollegamento },
  Notifica: { Tipo: lists.vlTipoCollegamento, Destinatario: lists.vlDestinatarioNotifica },
  Coupon: {
    Tipo: lists.vlTipoCoupon,
    Destinatario: lists.vlDestinatarioCoupon,
    TipoUtilizzo: lists.vlTipoUtilizzo,
  },
  Carrello: { Tipo: lists.vlTipoCarrello },
  Ordine: { StatoAttuale: lists.vlStatoOrdine },
  OrdineNegozio: { Stato: lists.vlStatoOrdine },
  PuntoOrdine: { Tipo: lists.vlTipoPunto },
}

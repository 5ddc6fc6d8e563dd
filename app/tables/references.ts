// Columns that lead to a record of another table, without a foreign key in the database: an order goes on when its coupon
// has been deleted. Documents find the other record by the name of the reference. All lead to the column `Codice`.

import type { ColumnName, TableName } from './definition'

/**
 * Maps a table to its references by name, each a pair of the column that holds the key and the
 * table that key points to. An order whose `IDCoupon` is set leads through `Fk_Ordine_Coupon` to
 * the `Coupon` with that `Codice`. A table's enforced links stay in the `fks` of its own
 * definition, so `NegozioLingua` has its shop there and its language here. Since documents look
 * references up by name, renaming a key breaks the documents that use it. The table cannot be read
 * from the name either: `Fk_CarrelloRiga_Prodotto` belongs to `Carrello`.
 */
export const references = {
  App: { Fk_App_Lingua: ['IDLinguaDefault', 'Lingua'] },
  AppTesto: { Fk_AppTesto_Lingua: ['IDLingua', 'Lingua'] },
  AppLingua: { Fk_AppLingua_Lingua: ['IDLingua', 'Lingua'] },
  Agenzia: { Fk_Agenzia_App: ['IDApp', 'App'] },
  Negozio: {
    Fk_Negozio_Agenzia: ['IDAgenzia', 'Agenzia'],
    Fk_Negozio_AppTable: ['IDApp', 'App'],
    Fk_Negozio_CategoriaNegozio: ['IDCategoria', 'CategoriaNegozio'],
  },
  NegozioLingua: { Fk_NegozioLingua_Lingua: ['IDLingua', 'Lingua'] },
  NegozioTag: { Fk_NegozioTag_Tag: ['Tag', 'Tag'] },
  CategoriaNegozio: {
    Fk_CategoriaNegozio_Icona: ['IDIcona', 'Icona'],
    fk_categorianegozio_app: ['IDApp', 'App'],
  },
  CategoriaNegozioLingua: { fk_categorianegoziolingua_lingua: ['IDLingua', 'Lingua'] },
  ScaglioneDistanza: {
    Fk_ScaglioneDistanza_Negozio: ['IDNegozio', 'Negozio'],
    Fk_ScaglioneDistanza_NegozioTipoConsegna: ['IDNegozioTipoConsegna', 'NegozioTipoConsegna'],
  },
  FasciaOrariaLingua: { Fk_FasciaOrariaLingua_Lingua: ['IDLingua', 'Lingua'] },
  OrarioConsegnaNegozio: { Fk_OrarioConsegnaNegozio_FasciaOraria: ['IDFasciaOraria', 'FasciaOraria'] },
  ChiusuraNegozio: { Fk_ChiusuraNegozio_Negozio: ['IDNegozio', 'Negozio'] },
  ZoneConsegnaApp: { Fk_ZoneConsegnaApp_App: ['IDApp', 'App'] },
  Utente: { Fk_Utente_AppTable: ['IDApp', 'App'], Fk_Utente_Lingua: ['IDLingua', 'Lingua'] },
  Esercente: { Fk_Esercente_Negozio: ['IDNegozio', 'Negozio'] },
  SubAgente: { Fk_SubAgente_Agenzia: ['IDAgenzia', 'Agenzia'] },
  Dispositivo: { Fk_Dispositivo_App: ['IDApp', 'App'] },
  CategoriaProdotto: { Fk_CategoriaProdotto_Icona: ['IDIcona', 'Icona'] },
  CategorieProdottoLingue: { Fk_CategorieProdottoLingue_Lingua: ['IDLingua', 'Lingua'] },
  Prodotto: {
    Fk_Prodotto_Categoria: ['IDCategoria', 'Categoria'],
    Fk_Prodotto_CategoriaProdotto: ['IDCategoriaProdotto', 'CategoriaProdotto'],
    Fk_Prodotto_Negozio: ['IDNegozio', 'Negozio'],
  },
  ProdottoLingua: { Fk_ProdottoLingua_Lingua: ['IDLingua', 'Lingua'] },
  ProdottoTag: { Fk_ProdottoTag_Tag: ['Tag', 'Tag'] },
  CategoriaOpzioniLingua: { Fk_CategoriaOpzioniLingua_Lingua: ['IDLingua', 'Lingua'] },
  OpzioneLingua: { Fk_OpzioneLingua_Lingua: ['IDLingua', 'Lingua'] },
  Banner: { Fk_Banner_App: ['IDApp', 'App'] },
  BannerLingua: {
    Fk_BannerLingua_Banner: ['IDBanner', 'Banner'],
    Fk_BannerLingua_Lingua: ['IDLingua', 'Lingua'],
  },
  News: { Fk_News_AppTable: ['IDApp', 'App'] },
  NewsLingua: { fk_newslingua_lingua: ['IDLingua', 'Lingua'] },
  Offerta: { Fk_Offerta_App: ['IDApp', 'App'] },
  OffertaLingua: { Fk_OffertaLingua_Lingua: ['IDLingua', 'Lingua'] },
  NotificaLingua: { Fk_OffertaLingua_Lingua_0: ['IDLingua', 'Lingua'] },
  Coupon: {
    Fk_Coupon_App: ['IDApp', 'App'],
    Fk_Coupon_Negozio: ['IDNegozio', 'Negozio'],
    Fk_Coupon_Utente: ['IDUtente', 'Utente'],
  },
  CouponLingua: { Fk_CouponLingua_Lingua: ['IDLingua', 'Lingua'] },
  Premio: { Fk_Premio_App: ['IDApp', 'App'] },
  PremioLingua: { Fk_PremioLingua_Lingua: ['IDLingua', 'Lingua'] },
  Carrello: {
    Fk_CarrelloRiga_Negozio: ['IDNegozio', 'Negozio'],
    Fk_CarrelloRiga_Prodotto: ['IDProdotto', 'Prodotto'],
    Fk_Carrello_App: ['IDApp', 'App'],
  },
  ModalitaPagamento: { fk_modalitapagamento_app: ['IDApp', 'App'] },
  ModalitaPagamentoLingua: { fk_modalitapagamentolingua_lingua: ['IDLingua', 'Lingua'] },
  Ordine: {
    Fk_Ordine_App: ['IDApp', 'App'],
    Fk_Ordine_Coupon: ['IDCoupon', 'Coupon'],
    Fk_Ordine_FasciaOraria: ['IDFasciaOraria', 'FasciaOraria'],
    Fk_Ordine_ModalitaPagamento: ['IDMetdotoPagamento', 'ModalitaPagamento'],
    Fk_Ordine_NegozioTipoConsegna: ['IDNegozioTipoConsegna', 'NegozioTipoConsegna'],
    Fk_Ordine_Premio: ['IDPremio', 'Premio'],
    Fk_Ordine_Utente: ['IDUtente', 'Utente'],
  },
  OrdineNegozio: {
    Fk_OrdineNegozio_Coupon: ['IDCoupon', 'Coupon'],
    Fk_OrdineNegozio_FasciaOraria: ['IDFasciaOraria', 'FasciaOraria'],
    Fk_OrdineNegozio_Negozio: ['IDNegozio', 'Negozio'],
    Fk_OrdineNegozio_NegozioTipoConsegna: ['IDNegozioTipoConsegna', 'NegozioTipoConsegna'],
  },
  OrdineDettaglio: {
    Fk_OrdineDettaglio_Negozio: ['IDNegozio', 'Negozio'],
    Fk_OrdineDettaglio_Prodotto: ['IDProdotto', 'Prodotto'],
  },
  PuntoOrdine: {
    Fk_PuntoOrdine_Premio: ['IDPremio', 'Premio'],
    Fk_PuntoOrdine_Utente: ['IDUtente', 'Utente'],
  },
} as const satisfies {
  /**
   * The compiler checks each column against the table it stands under, and each target against the
   * known tables, so renaming a column in its definition fails here until the pair follows.
   * Reference names are plain strings and pass unchecked, as does whether the two columns have
   * matching datatypes. The `?` lets tables without references be left out. `readonly` is needed
   * on the pair because `as const` makes readonly tuples, which a mutable tuple type would refuse.
   * With a type annotation in place of `satisfies`, the exact names and pairs would be lost to the
   * wide `Record`.
   */
  readonly [Table in TableName]?: Readonly<Record<string, readonly [ColumnName<Table>, TableName]>>
}

/**
 * Keeps the literal names, so other types can follow a reference at compile time:
 * `References['Coupon']['Fk_Coupon_Utente'][1]` is `'Utente'`, and `[0]` is `'IDUtente'`. It
 * follows the object by itself when an entry is added. A table without an entry, such as `Lingua`,
 * is no key of this type, so generic code has to test for the key before it indexes.
 */
export type References = typeof references

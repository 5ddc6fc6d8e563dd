// The whole definition of the app's data.

import type { DataModelSchema, TableDefinition } from '../../database/schema/definition'
import { withIndexes } from './indexes'
import * as tenant from './tenantTables'
import * as shop from './shopTables'
import * as account from './accountTables'
import * as catalogue from './catalogueTables'
import * as promotion from './promotionTables'
import * as order from './orderTables'

const tables = [
  order.Carrello,
  catalogue.Categoria,
  catalogue.CategoriaLingua,
  catalogue.CategoriaProdotto,
  catalogue.CategorieProdottoLingue,
  shop.CategoriaNegozio,
  shop.CategoriaNegozioLingua,
  account.Dispositivo,
  shop.FasciaOraria,
  shop.FasciaOrariaLingua,
  tenant.Lingua,
  order.ModalitaPagamento,
  order.ModalitaPagamentoLingua,
  promotion.Coupon,
  promotion.CouponLingua,
  promotion.Notifica,
  promotion.NotificaLingua,
  promotion.Offerta,
  promotion.OffertaLingua,
  promotion.Banner,
  promotion.BannerLingua,
  promotion.Premio,
  promotion.PremioLingua,
  shop.Tag,
  tenant.App,
  tenant.AppTesto,
  tenant.AppLingua,
  shop.ZoneConsegnaApp,
  tenant.Agenzia,
  account.Cliente,
  account.Esercente,
  account.SubAgente,
  account.GestoreApp,
  account.Utente,
  promotion.News,
  promotion.NewsLingua,
  shop.Negozio,
  shop.NegozioTag,
  shop.NegozioLingua,
  shop.NegozioTipoConsegna,
  shop.Scaglione,
  shop.ScaglioneDistanza,
  shop.OrarioConsegnaNegozio,
  shop.ZonaConsegna,
  shop.ChiusuraNegozio,
  catalogue.Prodotto,
  catalogue.ProdottoLingua,
  catalogue.ProdottoTag,
  catalogue.CategoriaOpzione,
  catalogue.CategoriaOpzioniLingua,
  catalogue.Opzione,
  catalogue.OpzioneLingua,
  order.Ordine,
  order.OrdineNegozio,
  order.OrdineDettaglio,
  order.StoricoStatoOrdine,
  order.PuntoOrdine,
  tenant.Icona,
  tenant.LogTable,
  tenant.Config,
] as const satisfies readonly TableDefinition[]

export const definition: DataModelSchema = {
  id: 'dbHupBptKZpRp736cxXmVw==',
  name: 'DBVyk',
  type: 'DBVyk',
  cs: true,
  tables: tables.map(withIndexes),
}

type Tables = (typeof tables)[number]

export type TableName = Tables['name']

export type ColumnName<Table extends TableName> = Extract<Tables, { name: Table }>['fields'][number]['name']

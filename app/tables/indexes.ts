// Columns by which rows are searched and joined, besides keys. Without an index the database would read the whole
// table. None of these indexes is unique, because stored rows may have the same values.

import { fieldById } from '../../runtime'
import type { IndexDefinition, TableDefinition } from '../../runtime'
import type { ColumnName, TableName } from './definition'

/** Foreign keys get an index without being listed here. */
const SEARCHED: { readonly [Table in TableName]?: readonly (readonly ColumnName<Table>[])[] } = {
  Utente: [['IDApp', 'Username'], ['IDApp', 'Email'], ['IDCodice']],
  Esercente: [['IDNegozio']],
  Dispositivo: [['DeviceID']],
  Negozio: [['IDApp'], ['IDCategoria']],
  CategoriaNegozio: [['IDApp']],
  ScaglioneDistanza: [['IDNegozioTipoConsegna'], ['IDNegozio']],
  ChiusuraNegozio: [['IDNegozio']],
  ZoneConsegnaApp: [['IDApp']],
  Prodotto: [['IDNegozio'], ['IDCategoriaProdotto']],
  BannerLingua: [['IDBanner']],
  Coupon: [['IDNegozio', 'CodeCoupon'], ['IDUtente']],
  Carrello: [['IDUtente']],
  Ordine: [['IDUtente', 'DataOrdine'], ['IDApp', 'Numero'], ['IDApp', 'StatoAttuale'], ['DataOrdine']],
  OrdineNegozio: [['IDNegozio']],
  StoricoStatoOrdine: [['DataOra']],
  PuntoOrdine: [['IDUtente']],
  LogTable: [['DataCreazione']],
}

export function withIndexes(table: TableDefinition): TableDefinition {
  const { name, fields, fks = [] } = table
  const idOf = (column: string): string => fields.find((field) => field.name === column)!.id
  const searched: readonly (readonly string[])[] = SEARCHED[name as TableName] ?? []
  const indexes = [
    ...fks.map(({ refs }) => Object.keys(refs)),
    ...searched.map((columns) => columns.map(idOf)),
  ]
  return indexes.length > 0 ? { ...table, indexes: indexes.map((ids) => describe(table, ids)) } : table
}

/** The name is made of the columns. It is the id, too, and changes only with them. */
function describe(table: TableDefinition, ids: readonly string[]): IndexDefinition {
  const id = ['Ix', table.name, ...ids.map((id) => fieldById(table, id).name)].join('_')
  return { id, name: id, fields: ids }
}

// The columns by which rows are searched and joined, besides keys: without an index the database reads the whole table.
// None of them is unique, because what is stored may hold doubles.

import type { IndexDefinition, TableDefinition } from '../../database/schema/definition'
import type { ColumnName, TableName } from './definition'

/** Foreign keys are indexed by themselves. */
const SEARCHED: { readonly [Table in TableName]?: readonly (readonly ColumnName<Table>[])[] } = {
  Utente: [['IDApp', 'Username'], ['IDApp', 'Email'], ['IDCodice']],
  Esercente: [['IDNegozio']],
  Dispositivo: [['DeviceID']],
  Negozio: [['IDApp'], ['IDCategoria']],
  CategoriaNegozio: [['IDApp']],
  ScaglioneDistanza: [['IDNegozioTipoConsegna'], ['IDNegozio']],
  ChiusuraNegozio: [['IDNegozio']],
  Prodotto: [['IDNegozio'], ['IDCategoriaProdotto']],
  BannerLingua: [['IDBanner']],
  Coupon: [['IDNegozio', 'CodeCoupon'], ['IDUtente']],
  Carrello: [['IDUtente']],
  Ordine: [
    ['IDUtente', 'DataOrdine'],
    ['IDApp', 'Numero'],
  ],
  OrdineNegozio: [['IDNegozio']],
  PuntoOrdine: [['IDUtente']],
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

/** Its name stays as long as its columns do, and is its id. */
function describe({ name, fields }: TableDefinition, ids: readonly string[]): IndexDefinition {
  const columns = ids.map((id) => fields.find((field) => field.id === id)!.name)
  const id = ['Ix', name, ...columns].join('_')
  return { id, name: id, fields: ids }
}

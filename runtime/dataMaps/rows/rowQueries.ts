// Makes the statements that write a row back to its table. Only columns of that table take part, whatever else the
// map's query selects.

import type { Database } from '../../database/database'
import { field, param, set, sql } from '../../database/query'
import type { QueryObject, QueryToken, TableToken } from '../../database/query'
import type { DataColumn } from '../dataColumn'
import type { DataMap } from '../dataMap'
import type { DataRow } from '../dataRow'

/** A column of the table, with its name there. */
interface TableColumn {
  column: DataColumn
  fieldName: string
}

export function getInsertQuery(row: DataRow, store?: Database): QueryObject | null {
  const target = targetOf(row, store)
  const query: QueryObject = { type: 'i', ...target.names, select: [] }
  if (target.map.upsert) query.upsert = true
  for (const { column, fieldName } of target.columns) {
    if (column.datatype === 'ai') query.counter = fieldName
    const value = row.getColumn(column.name)
    // A value that was never set gets the database's own default.
    if (value !== undefined) query.select?.push(set(fieldName, written(column, value, target.store)))
  }
  return query.select?.length ? query : null
}

export function getUpdateQuery(row: DataRow, store?: Database): QueryObject | null {
  const target = targetOf(row, store)
  const select = target.columns
    .filter(({ column }) => row.originalValues?.has(column.name))
    .map(({ column, fieldName }) => set(fieldName, written(column, row.getColumn(column.name), target.store)))
  if (select.length === 0) return null
  return { type: 'u', ...target.names, select, where: keyConditions(row, target) }
}

export function getDeleteQuery(row: DataRow, store?: Database): QueryObject {
  const target = targetOf(row, store)
  return { type: 'd', ...target.names, where: keyConditions(row, target) }
}

interface Target {
  map: DataMap
  store: Database
  names: Pick<QueryObject, 'table' | 'schema'>
  columns: TableColumn[]
}

function targetOf(row: DataRow, given: Database | undefined): Target {
  const map = row.datamap
  const table: TableToken | undefined = map?.query?.from?.[0]
  const store = given ?? map?.dataStore
  if (!map || !table) throw new Error('Datamap not updatable')
  if (!store) throw new Error(`${map.name ?? 'The data map'} has no database`)
  const known = [...(row.getSchema()?.columns.values() ?? [])]
  // Nothing would be written, and the row would count as stored.
  if (known.length === 0)
    throw new Error(`${map.name ?? 'The data map'} has no columns before its first load: give it a schema`)
  const columns = known
    .filter((column) => column.isMaster(map))
    .map((column) => ({ column, fieldName: String(map.getSelectToken(column.name)?.expr) }))
  return { map, store, names: { table: table.expr, schema: table.schema }, columns }
}

/** Without a condition the statement would change every record of the table. */
function keyConditions(row: DataRow, { map, store, columns }: Target): QueryToken[] {
  const keys = columns.filter(({ column }) => column.pk || (map.optimisticLocking && column.isComparable()))
  if (keys.length === 0)
    throw new Error(`${map.name ?? 'The data map'} can't write a single record: it has no key column`)
  return keys.map(({ column, fieldName }) =>
    column.holds(field(fieldName), row.getOriginalValue(column.name), store),
  )
}

function written(column: DataColumn, value: unknown, store: Database): QueryToken {
  return column.datatype === 'bl' ? param(value, 'bl') : sql(column.toSql(value, store))
}

// Maps as JSON. The synchronisation channel passes them between phone and cloud in this form.

import { plainText } from '../../common/texts'
import { isRecord } from '../../common/values'
import type { ResultTimes } from '../database/driver'
import type { QueryObject, QueryToken } from '../database/query'
import { copyQuery } from './loading/copyQuery'
import type { DataMap } from './dataMap'
import type { RowSet } from './rowSet'
import { DataSchema } from './dataSchema'
import type { SchemaJson } from './dataSchema'
import type { RowJsonOptions } from './rows/rowJson'

export interface MapJson {
  query?: QueryObject
  partial?: boolean
  ts?: ResultTimes
  md?: SchemaJson
  rows: unknown[]
}

export interface MapJsonOptions {
  /** False: query, schema and times are written, too. */
  skipMetaInfo?: boolean
  /** Writes the values of a row as a list instead of by name. Only such rows can be read again. */
  rowAsArray?: boolean
  /** False: gives the record itself instead of its text. */
  asString?: boolean
  /** Only columns of the table that the map writes to are written. */
  skipUnbounds?: boolean
}

export function intoJSON(map: RowSet, options: MapJsonOptions): MapJson | string {
  const { skipMetaInfo = true, rowAsArray: asArray = false, asString = true, skipUnbounds = false } = options
  const rowOptions: RowJsonOptions = { asArray, skipUnbounds }
  const rows = [...map].map((row) => row.intoJSON(rowOptions))
  const json: MapJson = skipMetaInfo ? { rows } : { ...metaInfo(map), rows }
  return asString ? JSON.stringify(json) : json
}

export function loadFromJSON(map: RowSet, json: unknown): void {
  // A map in which nobody has put anything yet has no columns.
  if (!isRecord(json) || !Array.isArray(json.rows) || (json.rows.length > 0 && !isRecord(json.md)))
    throw new Error('The data map came without its columns or rows')
  const { query, partial, ts, md, rows } = json as unknown as MapJson
  // A query can contain SQL, so the cloud never takes one from a phone.
  if (query && map.app.runsLocally()) map.query = withDates(query)
  if (typeof partial === 'boolean') map.partial = partial
  if (ts) map.elapsedTimes = ts
  if (md) {
    const schema = new DataSchema()
    schema.loadFromJSON(md)
    map.schema = schema
  }
  for (const values of rows) {
    const row = map.createRow()
    row.loadFromJSON(values)
    map.add(row)
  }
  map.loaded = true
}

/** For the debug trace. */
export function getDebugInfo(map: DataMap, childLevel: number): object {
  const { name, length, count, loaded, position, orderBy, groupBy } = map
  const info = { _class: 'DataMap', _name: name, length, count, loaded, position, orderBy, groupBy }
  if (childLevel <= 0) return info
  const describe = (rows: typeof map.rows): object[] => rows.flatMap((row) => row?.getDebugInfo() ?? [])
  return { ...info, rows: describe(map.rows), uiRows: describe(map.uiRows) }
}

function metaInfo({ query, partial, elapsedTimes: ts, schema }: RowSet): Omit<MapJson, 'rows'> {
  return { query, partial, ts, md: schema?.toJSON() }
}

/** Dates in the query have become texts on the way. */
function withDates(query: QueryObject): QueryObject {
  const copy = copyQuery(query)
  for (const part of [copy.select, copy.where, copy.having, copy.order]) part?.forEach(reviveDates)
  if (copy.union) copy.union = withDates(copy.union)
  return copy
}

function reviveDates(token: QueryToken): void {
  const text = typeof token.locVar === 'string' ? plainText(token.locVar) : ''
  if (/^\d{4}-\d\d-\d\dT[\d:.]{12}Z$/.test(text)) token.locVar = new Date(text)
  token.p?.forEach(reviveDates)
}

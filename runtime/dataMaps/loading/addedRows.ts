// Adds the rows of a result to a map.

import { dataMapLists } from '../../values/runtime'
import { DataRow } from '../dataRow'
import type { RowValues } from '../dataRow'
import { stretch } from '../rows/places'
import type { RowSet } from '../rowSet'
import type { LoadResult, RunningLoad } from './loading'

/** The rows that the list hasn't yet. */
export interface NewRows {
  rows: readonly DataRow[]
  /** Where free places wait for them. Others are added at the end. */
  place?: { index: number; position: number }
}

/** What a list has got. */
export interface AddedRows {
  /** The last row of the result. */
  last: Pick<DataRow, 'getColumn'> | undefined
  taken: number
}

/** Adds the first rows of the result. Gives nothing when the load has become late meanwhile. */
export async function addRows(
  load: RunningLoad,
  result: LoadResult,
  count: number,
): Promise<AddedRows | undefined> {
  const { map, options } = load
  const { app } = map
  // Nobody sees the rows before all are added, so the work can be done in pieces.
  const pieces = app.sync?.isServer ? app.application.longWork.begin(app) : undefined
  const brought: DataRow[] = []
  let unset: readonly string[] | undefined
  for (let i = 0; i < count; i++) {
    if (pieces?.isOver()) await pieces.next()
    if (load.isLate) return undefined
    const read = map.getResultRow(result, i, options.dataStore)
    brought.push(read instanceof DataRow ? read : newRow(map, read, (unset ??= unsetColumns(map, result))))
  }
  const isEnd = count < map.dataPageSize && map.dataPagingMode !== dataMapLists.dataPagingModes.none
  const { rows, place } = load.place(brought, isEnd)
  const added: DataRow[] = []
  for (const [i, row] of rows.entries()) {
    if (pieces?.isOver()) await pieces.next()
    if (load.isLate) return undefined
    added.push(
      map.add(row, place && { index: place.index + i, position: place.position + i, hasPlace: true }),
    )
  }
  options.added = added
  const uncounted = (options.pagingCount ?? 0) - map.rows.length
  // Rows may have gone since they were counted.
  if (uncounted > 0 && !isEnd)
    for (const list of [map.rows, map.uiRows]) stretch(list, list.length + uncounted)
  return { last: brought.at(-1), taken: rows.length }
}

/** Gives the rows to the caller, if he wants them himself. The map only gets their number. */
export function handOver({ map, options }: RunningLoad, result: LoadResult): AddedRows | undefined {
  const { takeRows, clientSort, dataStore: store, page, pagingCount = 0 } = options
  if (!takeRows || !store || clientSort || !('affectedRows' in result) || result.rows.length === 0)
    return undefined
  const last = takeRows(result, store)
  const { length } = result.rows
  if (page === 0) for (const list of [map.rows, map.uiRows]) stretch(list, Math.max(length, pagingCount))
  return { last: last && { getColumn: (name) => last[name] }, taken: length }
}

function newRow(map: RowSet, read: RowValues, unset: readonly string[]): DataRow {
  for (const name of unset) read[name] = undefined
  const row = map.createRow()
  row.takeValues(read)
  return row
}

/** Columns that the result lacks. They get their defaults. */
function unsetColumns(map: RowSet, result: LoadResult): string[] {
  if (!('affectedRows' in result)) return []
  const present = new Set(Object.keys(result.rows[0] ?? {}).map((name) => name.toLowerCase()))
  return [...(map.schema?.columns.values() ?? [])]
    .filter(({ name, unbound }) => unbound && !present.has(name.toLowerCase()))
    .map(({ name }) => name)
}

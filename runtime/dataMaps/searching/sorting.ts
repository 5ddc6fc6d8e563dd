// Sorts the visible rows. The database sorts them where it can. Otherwise, and when the order changes later, the map
// does.

import { plainText } from '../../../common/texts'
import { isNull, isRecord } from '../../../common/values'
import { asc, desc } from '../../database/query'
import type { QueryToken } from '../../database/query'
import { orderOperand } from '../loading/copyQuery'
import { dataMapLists } from '../../values/runtime'
import { removeUnusedElements, takePlaces } from '../shown/listPaging'
import type { DataMap } from '../dataMap'
import type { RowSet } from '../rowSet'
import type { DataRow } from '../dataRow'

/**
 * "Nome, Prezzo desc", or a list of such texts and of records: [{ Nome: 'desc' }]. A number means the column with that
 * place.
 */
export type GivenCriteria = string | readonly (string | Readonly<Record<string, string>>)[]

export interface SortCriterion {
  column: string
  isDescending: boolean
}

export interface SortCriteria {
  given: GivenCriteria
  list: SortCriterion[]
}

type CriteriaName = 'orderBy' | 'groupBy'

export function parseOrderCriteria(
  map: RowSet,
  given: GivenCriteria | null | undefined,
  property: CriteriaName,
): SortCriteria | null {
  if (!given || given.length === 0) return null
  if (typeof given !== 'string' && !Array.isArray(given)) {
    warn(map, `${property} of ${map.name} must be a string or an array`)
    return null
  }
  const items: readonly unknown[] = typeof given === 'string' ? given.split(',') : given
  const criteria = { given, list: items.map(readCriterion) }
  nameColumns(map, criteria, property)
  return criteria
}

/** Criteria may name a column by its place in the schema, counted from 1. This puts its name there. */
export function nameColumns(map: RowSet, criteria: SortCriteria | null, property: CriteriaName): void {
  const columns = map.schema?.getColumns()
  if (!columns || !criteria) return
  for (const criterion of criteria.list) {
    if (map.schema?.columns.has(criterion.column)) continue
    const place = Number(criterion.column)
    const found = columns[place - 1]
    if (found) criterion.column = found.name
    else if (Number.isNaN(place))
      warn(map, `Column ${criterion.column} not found for ${map.name} in ${property}`)
    else warn(map, `Column index ${place} out of bounds for ${map.name} in ${property}`)
  }
}

export function getSortConditions(map: RowSet, sortBy: readonly SortCriterion[]): QueryToken[] {
  const tokens: QueryToken[] = []
  for (const { column, isDescending } of sortBy) {
    const token = map.getSelectToken(column)
    if (!token) return []
    const ordered = orderOperand(token, map.query)
    if (ordered) tokens.push(isDescending ? desc(ordered) : asc(ordered))
  }
  return tokens
}

/** `rows`: the visible ones. Those with the same values keep their order. */
export function sort(map: DataMap, force: boolean, rows: DataMap['uiRows'] = map.uiRows): void {
  // Also without criteria: the rows may still stand in groups.
  if (map.uiRows.length === 0 || (map.sortBy.length === 0 && map.groups.length === 0)) return
  const sorted = Array.from(rows).sort((first, second) => map.compareRows(first, second))
  const isChanged = force || sorted.some((row, i) => row !== map.uiRows[i] || isInWrongGroup(row))
  // Also when the visible rows stay, hidden ones may belong elsewhere now. Pages that still come need the order of the load.
  const hasHidden =
    map.dataPagingMode === dataMapLists.dataPagingModes.none && map.rows.length > map.uiRows.length
  if (isChanged || hasHidden) map.isInLoadOrder = false
  if (!isChanged) return
  // Only of this list: others that show the same documents may keep their order.
  map.rowGroups.setAside()
  map.uiRows = sorted
  if (map.useWindow) map.listWindow.noteSorted()
  takePlaces(map)
  removeUnusedElements(map)
  map.initElement()
}

/** Whether the row has got another value since it came into its group. */
const isInWrongGroup = (row: DataRow | undefined): boolean =>
  row?.group?.chain.some((group) => !group.matchs(row)) === true

export function compareRows(map: RowSet, first: DataRow | undefined, second: DataRow | undefined): number {
  if (!first || !second) return first ? -1 : second ? 1 : 0
  for (const { column, isDescending } of map.sortBy) {
    const result = compareColumn(...comparedValues(map, column, first, second))
    if (result !== 0) return isDescending ? -result : result
  }
  return 0
}

/** Rows whose values belong to different spans are sorted by the order of the spans. */
function comparedValues(map: RowSet, column: string, first: DataRow, second: DataRow): [unknown, unknown] {
  const rows = [first, second] as const
  const [one, other] = rows.map((row) => map.findGroupCluster(row, column))
  if (one === other) return [first.getColumn(column), second.getColumn(column)]
  return [one?.range?.[0] ?? first.getColumn(column), other?.range?.[0] ?? second.getColumn(column)]
}

export function isSameOrder(first: readonly SortCriterion[], second: readonly SortCriterion[]): boolean {
  return (
    first.length === second.length &&
    first.every(({ column, isDescending }, i) => {
      return column === second[i]!.column && isDescending === second[i]!.isDescending
    })
  )
}

/** `wanted`: where a row that is still to come will stand among all rows. */
export function findRowPosition(map: RowSet, row: DataRow, wanted = -1): number {
  const known = map.rows.indexOf(row)
  if (known >= 0 && (map.isInLoadOrder || map.sortBy.length === 0)) return placeByLoadOrder(map, known)
  const index = known >= 0 ? known : wanted
  const first = placeBehind(map, (other) => map.compareRows(other, row) < 0)
  const last = placeBehind(map, (other) => map.compareRows(other, row) <= 0)
  if (index < 0 || first === last) return last
  // Among its equals it stands as among all rows.
  const isEqual = (other?: DataRow): boolean =>
    other?.isVisible() === true && map.compareRows(other, row) === 0
  const before = map.rows.slice(0, index).findLast(isEqual)
  return before ? before.position + 1 : first
}

/** The place after all visible rows that come before something. They are sorted. */
function placeBehind({ uiRows }: RowSet, isBefore: (row?: DataRow) => boolean): number {
  let low = 0
  let high = uiRows.length
  while (low < high) {
    const middle = (low + high) >> 1
    if (isBefore(uiRows[middle])) low = middle + 1
    else high = middle
  }
  return low
}

/** The place after the nearest earlier row that is visible. */
function placeByLoadOrder(map: RowSet, index: number): number {
  for (let i = index - 1; i >= 0; i--) {
    const position = map.rows[i]?.position ?? -1
    if (position >= 0) return position + 1
  }
  return 0
}

export function readCriterion(item: unknown): SortCriterion {
  if (isRecord(item)) {
    const [column = '', direction] = Object.entries(item)[0] ?? []
    return { column, isDescending: plainText(direction).toLowerCase() === 'desc' }
  }
  const text = plainText(item).trim()
  // Other words belong to the name: a company's columns may be called "In stock".
  const [direction = ''] = /\s(?:asc|desc)$/i.exec(text) ?? []
  const column = text.slice(0, text.length - direction.length).trimEnd()
  return { column, isDescending: direction.trim().toLowerCase() === 'desc' }
}

export function compareColumn(first: unknown, second: unknown): number {
  if (isNull(first) || isNull(second)) return isNull(first) ? (isNull(second) ? 0 : -1) : 1
  const [a, b] = [comparable(first), comparable(second)]
  return a === b ? 0 : a < b ? -1 : 1
}

function comparable(value: unknown): number | string {
  if (value instanceof Date) return value.getTime()
  if (typeof value === 'boolean') return Number(value)
  return typeof value === 'number' ? value : plainText(value)
}

function warn(map: RowSet, message: string): void {
  map.app.dttobj.addWarning(map.pid ?? '', message)
}

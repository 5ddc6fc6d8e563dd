// A load that brings one data page. Its rows come to their place in the list, but for those that the list has already. What the
// app stores while the page is being read may move its records, and a full load takes the list away from it.

import { compareValues, isRounded } from '../../../common/values'
import type { QueryObject } from '../../database/query'
import type { DataRow } from '../dataRow'
import type { RowSet } from '../rowSet'
import { invisibleBefore, replaceFree, stretch } from '../rows/places'
import type { NewRows } from './addedRows'
import type { DataPages } from './dataPages'
import type { LoadResult, RunningLoad, RunningOptions } from './loading'

/** A page also comes while somebody stores one record after the other. */
const MOST_READS = 4

export class PageLoad implements RunningLoad {
  private readonly pages: DataPages

  constructor(
    readonly map: RowSet,
    readonly options: RunningOptions,
  ) {
    this.pages = map.pages
  }

  /** All rows were loaded anew. The page is there already, or will be asked for again. */
  get isLate(): boolean {
    return this.map.pages !== this.pages
  }

  begin(): void {
    this.pages.begin(this.map.dataPageSize)
  }

  async read(query: QueryObject): Promise<LoadResult> {
    const { map, options, pages } = this
    const { page } = options
    const { ownChanges } = map.source
    for (let readsLeft = MOST_READS; ; readsLeft--) {
      const { begun, done } = ownChanges
      options.range ??= pages.range(page)
      pages.noteRange(page, options.range)
      const result = await map.execQuery(query, options)
      if ((begun === ownChanges.begun && done === ownChanges.done) || readsLeft === 1) return result
      const { isAnew } = options.range
      options.range = { ...pages.range(page), ...(isAnew && { from: 0, isAnew }) }
    }
  }

  place(brought: DataRow[], isEnd: boolean): NewRows {
    const rows = missingRows(this.map, brought)
    return { rows, place: makePlaces(this.map, this.options.page, rows.length, isEnd) }
  }

  end(): void {
    if (!this.isLate) this.map.showLoaded(true)
  }
}

/**
 * The rows that the list hasn't yet. The database brings others again when the app has stored a new row, or has changed one so that
 * it belongs further down.
 */
function missingRows(map: RowSet, brought: DataRow[]): DataRow[] {
  const columns = map.schema?.getColumns() ?? []
  const [key, ...others] = columns.filter(({ pk }) => pk).map(({ name }) => name)
  if (key === undefined) return brought
  const keyOf = (row: DataRow): unknown => {
    const value = row.getColumn(key)
    // Each page looks at all rows, and most have a single key. Writing it as JSON would take most of the time.
    if (others.length === 0 && !(value instanceof Date)) return value
    return JSON.stringify([value, ...others.map((name) => row.getColumn(name))])
  }
  // What hooks have worked out isn't known of a row that has just come.
  const selected = columns.filter(({ name }) => map.getSelectToken(name))
  const compared = selected.length > 0 ? selected : columns
  // A company's records may have keys that are the same once they are rounded.
  const isOneRecord = (row: DataRow): boolean =>
    map.hasRecordsOnce && ![key, ...others].some((name) => isRounded(row.getColumn(name)))
  const keys = new Set(brought.map(keyOf))
  const present = new Map<unknown, DataRow>()
  // The list may have a million places, most of them empty. Its iterator would take longer.
  for (const row of map.rows) if (row && keys.has(keyOf(row))) present.set(keyOf(row), row)
  return brought.filter((row) => {
    const known = present.get(keyOf(row))
    // What the database has added to a new row isn't known here, nor what others have changed since.
    if (!known || known.intProps.wasInserted || isOneRecord(row)) return !known
    // A list of orders with their lines has several rows with the same key, which differ in the others.
    // Its changes may be stored already, and the list not know that yet.
    return compared.some(({ name }) =>
      [known.getOriginalValue(name), known.getColumn(name)].every(
        (value) => !compareValues(value, row.getColumn(name)),
      ),
    )
  })
}

/**
 * Gives the page as many free places as it has rows for them, and says where they begin. `isEnd`: no page comes after it. Places that
 * it doesn't need come to the end of the list: as long as nobody has looked behind the last page, its records may have moved there.
 */
function makePlaces(map: RowSet, page: number, count: number, isEnd: boolean): NewRows['place'] {
  const { rows, uiRows, pages } = map
  const index = pages.start(page)
  const position = placeOfPage(map, index)
  const present = rows.slice(index, isEnd ? undefined : pages.start(page + 1))
  const free = present.filter((row) => !row).length
  const mayHaveMore = !isEnd && !map.isPageLoaded(pages.pageOf(rows.length))
  replaceFree(rows, index, free, count)
  replaceFree(uiRows, position, free, count)
  if (mayHaveMore) for (const list of [rows, uiRows]) stretch(list, list.length + free - count)
  pages.setPlaces(page, present.length - free + count)
  return { index, position }
}

/** Where the rows of a page belong in the list. */
function placeOfPage(map: RowSet, start: number): number {
  const { uiRows } = map
  if (map.isInLoadOrder) return start - invisibleBefore(map, start)
  // When the list is sorted in another way than the pages, the missing rows stand at its end.
  const empty = uiRows.findIndex((row) => !row)
  return empty < 0 ? uiRows.length : empty
}

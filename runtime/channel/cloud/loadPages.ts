// The page of a long list that a phone wishes to load.

import { isNull, isRecord, parseObject, wholeNumber } from '../../../common/values'
import type { Collection, CollectionLoadOptions } from '../../documents/collection'
import { StatusError } from '../../errors/statusError'
import { dataMapLists } from '../../values/runtime'
import type { Command } from '../syncCmd'
import { EXACT_KEYS } from '../types'
import { tooMany } from './loadMeasure'
import type { Measure } from './loadMeasure'

const { none, offset, keyset } = dataMapLists.dataPagingModes
const PAGING_MODES: ReadonlySet<unknown> = new Set(Object.values(dataMapLists.dataPagingModes))

const LARGEST_PAGE = 1000
/** A phone can't skip more rows than this. Nobody scrolls that far. */
const FARTHEST_ROW = 1_000_000
const BAD_REQUEST = 400

/** Gives the number of the page that is loaded. Nothing when the phone wants no pages. */
export function turnToPage(
  collection: Collection,
  { pageMode, pageSize, preCount, lastRow, recordsBefore }: Command,
  options: CollectionLoadOptions,
  measure: Measure,
): number | undefined {
  if (!PAGING_MODES.has(pageMode) || pageMode === none) return undefined
  collection.dataPagingMode = pageMode as typeof collection.dataPagingMode
  collection.dataPageSize = Math.min(Math.max(wholeNumber(pageSize, 100), 1), LARGEST_PAGE)
  collection.dataPagingPreCount = preCount === true
  let page = options.page ?? 0
  // A service that keeps the documents finds a page by its number alone.
  const isByKey = pageMode === keyset && !collection.remote
  if (lastRow && !isByKey && !page && !options.offset)
    throw new StatusError('There is no such page', BAD_REQUEST)
  if (isByKey && (page > 0 || lastRow)) {
    if (lastRow) Object.assign(options, { lastRow: rowValues(collection, lastRow), offset: 0 })
    // A list that is opened far from its loaded pages finds the first of the new ones by its number.
    else if (!options.offset) throw new Error('A page by key needs the last row of the one before')
    // The rows before this page aren't loaded here, however many there are.
    page = 1
  }
  const { dataPageSize } = collection
  // The phone knows best where its pages before this one end.
  const from = wholeNumber(pageMode === offset ? recordsBefore : undefined, page * dataPageSize)
  options.range = { from, to: from + dataPageSize }
  if (collection.dataPageSize > measure.most) throw tooMany(measure)
  if (Math.max(from, options.offset ?? 0) > FARTHEST_ROW)
    throw new StatusError('There is no such page', BAD_REQUEST)
  return page
}

function rowValues({ app, rowClass }: Collection, sent: unknown): Record<string, unknown> {
  const json = parseObject(sent)
  const row = rowClass!.fromJSON(app, json)
  const exact = isRecord(json) && isRecord(json[EXACT_KEYS]) ? json[EXACT_KEYS] : {}
  const values: Record<string, unknown> = {}
  for (const [name, { datatype }] of row.schema.columns) {
    // A day travels as the moment in which it began, which may belong to the day before here.
    const known = Object.hasOwn(exact, name) && datatype !== 'da' ? exact[name] : undefined
    const value = typeof known === 'string' ? known : row.getColumn(name)
    if (!isNull(value)) values[name] = value
  }
  return values
}

// Runs loads of a phone on the cloud: one document, a collection of children, or all documents like an example.

import { plainText } from '../../../common/texts'
import { asRecord, isNull, isRecord, parseObject } from '../../../common/values'
import type { RowValues } from '../../dataMaps/dataRow'
import { toCondition } from '../../dataMaps/searching/criteria'
import type { Criteria } from '../../dataMaps/searching/criteria'
import type { GivenCriteria } from '../../dataMaps/searching/sorting'
import { dataMapLists, documentLists } from '../../values/runtime'
import { op } from '../../database/query'
import type { QueryObject, QueryToken } from '../../database/query'
import { Collection } from '../../documents/collection'
import type { ChildChoice, CollectionLoadOptions } from '../../documents/collection'
import { getValues } from '../../documents/loading/collectionLoading'
import { Document } from '../../documents/document'
import { findDocumentClass } from '../../documents/documentClass'
import type { DocumentClass } from '../../documents/documentClass'
import { isLikeItsRow, rowIntoJSON } from '../../documents/json/documentJson'
import { DATA_TYPE_CLASSES } from '../../values/convert'
import { StatusError } from '../../errors/statusError'
import type { Session } from '../../session/session'
import { allowedRows, ANY_ROW, findRows, holds, rowsBelow } from './documentAccess'
import type { RowCondition, RowConditions } from './documentAccess'
import { isSearchable, visibleJson } from './documentFilter'
import { MassesError } from './commandWork'
import { mustBeShort, readCriteria } from './sentCriteria'
import type { Command, CommandResult } from '../syncCmd'
import type { SyncDO } from '../syncDO'
import { notText } from '../taggedValues'
import { EXACT_KEYS } from '../types'

const { none, keyset } = dataMapLists.dataPagingModes
const { loadTypes } = documentLists
const PAGING_MODES: ReadonlySet<unknown> = new Set(Object.values(dataMapLists.dataPagingModes))
const LIKE_TYPES: ReadonlySet<unknown> = new Set(Object.values(dataMapLists.likeTypes))

const LARGEST_PAGE = 1000
/** A phone can't skip more rows than this. Nobody scrolls that far. */
const FARTHEST_ROW = 1_000_000
const MOST_LEVELS = 9999
/** Most rows of one load. Whoever needs more loads them page by page. */
const MOST_ROWS = 10_000
/**
 * Most collections of children in one load, each of which takes a query. With the second number or fewer, other phones
 * notice nothing.
 */
const MOST_CHILD_LISTS = 3000
const FEW_CHILD_LISTS = 30
/**
 * The most values in all filters of a load, the most criteria, each of which becomes a condition, and the most dates,
 * which take long to read.
 */
const MOST_VALUES = 2000
const MOST_CRITERIA = 50
const MOST_DATES = 50
const BAD_REQUEST = 400
const ANSWERED = { skipStatus: false, skipType: false, skipOriginals: false } as const
export async function handleRemoteLoad(
  { sync }: SyncDO,
  command: Command,
  mostNow: number,
): Promise<CommandResult> {
  const session = sync.app
  const isSmall = mostNow < MOST_ROWS
  const measure: Measure = {
    most: isSmall ? mostNow : MOST_ROWS,
    lists: 0,
    mostLists: isSmall ? FEW_CHILD_LISTS : MOST_CHILD_LISTS,
  }
  const options = { ...loadOptions(command.opts), mayBring: allowedChildren(session, measure) }
  const source = Document.fromJSON(session, notText(command.doc))
  const { loadType } = asRecord(command.opts)
  switch (loadType) {
    case loadTypes.load:
      return answerWith(await loadDocument(sync.DO, source, options), { measure })
    case loadTypes.loadChildCollection:
      return answerWith(
        await loadChildren(sync.DO, source, String(command.collName), limited(options, measure)),
        { measure, children: ANY_ROW },
      )
    case loadTypes.loadCollection:
      return loadByExample(sync.DO, source, command, options, measure)
    default:
      throw new Error(`Load type ${String(loadType)} not supported`)
  }
}

/** The options that a phone may set. All others are ignored. */
function loadOptions(sent: unknown): CollectionLoadOptions {
  const given = asRecord(sent)
  return {
    page: whole(given.page, 0),
    offset: whole(given.offset, 0),
    childLevel: Math.min(whole(given.childLevel, 0), MOST_LEVELS),
    useQBE: given.useQBE === true,
    reload: true,
    maxRows: whole(given.maxRows, 0),
    orderBy: given.orderBy as GivenCriteria | undefined,
    groupBy: given.groupBy as GivenCriteria | undefined,
    where: given.where as Criteria | undefined,
  }
}

/** Limits a load that has no pages. It asks for one row more, which tells whether there are too many. */
function limited(options: CollectionLoadOptions, { most }: Measure): CollectionLoadOptions {
  return { ...options, maxRows: Math.min(options.maxRows || Infinity, most + 1) }
}

function tooMany({ most }: Measure): Error {
  return most < MOST_ROWS ? new MassesError() : new StatusError('Too many documents at once', BAD_REQUEST)
}

function whole(value: unknown, otherwise: number): number {
  return typeof value === 'number' && Number.isSafeInteger(value) && value >= 0 ? value : otherwise
}

/** A public document may have children of many people. Those that the phone may not load aren't even read. */
function allowedChildren(session: Session, measure: Measure): ChildChoice {
  return (children) => {
    const ChildClass = children.rowClass
    const conditions = ChildClass && findRows(session, ChildClass.schema, 'load', ANY_ROW)
    if (!conditions) return false
    if (++measure.lists > measure.mostLists) throw tooMany(measure)
    children.maxRows = measure.most + 1
    children.beforeLoad = (query) => addConditions(children, query, conditions)
    return true
  }
}

async function loadDocument(
  plugin: SyncDO,
  document: Document,
  options: CollectionLoadOptions,
): Promise<Collection> {
  const { schema } = document.constructor as DocumentClass
  const conditions = allowedRows(plugin.sync.app, schema, 'load')
  const answer = asCollection(await plugin.fireOnRemoteCall(document, 'load', [options]))
  if (answer) return answer
  const found = new Collection(plugin.sync.app, document.constructor)
  const { childLevel, useQBE, mayBring } = options
  const loaded = await document.load({
    childLevel,
    useQBE,
    mayBring,
    reload: true,
    // Whether a document of somebody else fits must not show in the answer, not even as one too many.
    narrow: (rows, query) => {
      mustBeShort(filtersOf(rows))
      addConditions(rows, query, conditions)
    },
  })
  if (loaded && holds(conditions, (name) => document.getColumn(name))) found.add(document)
  return found
}

/** The app may answer a load with a single document. */
function asCollection(answer: unknown): Collection | undefined {
  if (answer instanceof Collection) return answer
  if (!(answer instanceof Document)) return undefined
  const found = new Collection(answer.app, answer.constructor)
  found.add(answer)
  return found
}

async function loadChildren(
  plugin: SyncDO,
  parent: Document,
  name: string,
  options: CollectionLoadOptions,
): Promise<Collection> {
  const session = plugin.sync.app
  const definition = parent.schema.getCollDefinition(name)
  const ChildClass = definition && findDocumentClass(session.application, definition.contentType)
  if (!ChildClass) throw new Error(`${parent.constructor.name} has no collection ${name}`)
  const below = await rowsBelow(session, parent, definition)
  const conditions = allowedRows(session, ChildClass.schema, 'load', below)
  const children = parent.getColl(definition.name)
  const answer = await plugin.fireOnRemoteCall(children, 'load', [options])
  if (answer instanceof Collection) return answer
  children.beforeLoad = (query) => {
    addConditions(children, query, conditions)
    addCriteria(children, query, options.where)
  }
  await children.load(checkedOrder(session, ChildClass, options))
  return children
}

async function loadByExample(
  plugin: SyncDO,
  template: Document,
  command: Command,
  options: CollectionLoadOptions,
  measure: Measure,
): Promise<CommandResult> {
  const session = plugin.sync.app
  const ContentClass = template.constructor as DocumentClass
  const conditions = allowedRows(session, ContentClass.schema, 'load')
  const answer = asCollection(
    await plugin.fireOnRemoteCall(ContentClass, 'loadCollection', [template, options]),
  )
  if (answer) return answerWith(answer, { measure })
  const collection = new Collection(session, ContentClass)
  const { likeType } = asRecord(command.searchOptions)
  if (LIKE_TYPES.has(likeType)) collection.searchOptions = { likeType } as typeof collection.searchOptions
  const { pageMode, pageSize, preCount, lastRow } = command
  const pages = PAGING_MODES.has(pageMode) && pageMode !== none
  let page = 0
  if (pages) {
    collection.dataPagingMode = pageMode as typeof collection.dataPagingMode
    collection.dataPageSize = Math.min(Math.max(whole(pageSize, 100), 1), LARGEST_PAGE)
    collection.dataPagingPreCount = preCount === true
    page = options.page ?? 0
    if (pageMode === keyset && (page > 0 || lastRow)) {
      if (lastRow) options.lastRow = rowValues(session, ContentClass, lastRow)
      // A list that is opened far from its loaded pages finds the first of the new ones by its number.
      else if (!options.offset) throw new Error('A page by key needs the last row of the one before')
      // The rows before this page aren't loaded here, however many there are.
      page = 1
    }
    if (collection.dataPageSize > measure.most) throw tooMany(measure)
    if (Math.max(page * collection.dataPageSize, options.offset ?? 0) > FARTHEST_ROW)
      throw new StatusError('There is no such page', BAD_REQUEST)
  }
  options.page = page
  collection.beforeLoad = (query) => {
    // These filters replace those of the template, which can express neither alternatives nor ranges.
    takeFilters(collection, command.filters)
    mustBeShort(filtersOf(collection))
    addConditions(collection, query, conditions)
    addCriteria(collection, query, options.where)
  }
  const checked = checkedOrder(session, ContentClass, pages ? options : limited(options, measure))
  if (options.lastRow) mustBeShort(sortedValues(checked.orderBy, options.lastRow))
  let rows: readonly RowValues[] | undefined
  if (isLikeItsRow(ContentClass) && !(options.childLevel && ContentClass.schema.collections.length > 0))
    checked.takeRows = (result, store) => (rows = getValues(collection, result, store)).at(-1)
  await template.loadCollectionByExample(collection, checked)
  const { lastKeys } = collection.pages.get(page) ?? {}
  const json = rows
    ? await answerValues(session, ContentClass, rows, measure)
    : await answerRows(collection, { measure, content: ContentClass, page: pages ? page : undefined })
  if (pages && preCount === true && page === 0) {
    return { sent: { data: { length: collection.length, coll: json, lastKeys } } }
  }
  return { sent: { type: 'coll', data: json, lastKeys } }
}

function takeFilters(collection: Collection, sent: unknown): void {
  if (!isRecord(sent)) return
  collection.clearFilters()
  const { app, rowClass } = collection
  let values = 0
  let criteria = 0
  let dates = 0
  for (const [name, column] of collection.schema?.columns ?? []) {
    const filters = Object.hasOwn(sent, name) ? sent[name] : undefined
    if (!Array.isArray(filters) || !isSearchable(app, rowClass!.schema, name)) continue
    for (const filter of filters.filter(isRecord)) {
      const list = Array.isArray(filter.v) ? filter.v : null
      const count = list ? list.length : plainText(filter.v).split(column.getQBESep()).length
      values += count
      criteria += list ? 1 : count
      if (column.datatype && DATA_TYPE_CLASSES[column.datatype] === 'dateTime') dates += count
      if (values > MOST_VALUES || criteria > MOST_CRITERIA || dates > MOST_DATES)
        throw new StatusError('Too many filters', BAD_REQUEST)
      collection.addFilter(name, filter.v, filter.or === true, filter.qbe !== false)
    }
  }
}

function filtersOf({ columnsData }: Collection): unknown[] {
  return [...columnsData.values()].flatMap(({ filters }) => filters.map(({ v }) => v))
}

/** The phone's filters may have alternatives. The conditions of its rights must hold for all of them. */
export function addConditions(collection: Collection, query: QueryObject, conditions: RowConditions): void {
  const [first, ...others] = conditions
  if (others.length === 0) {
    for (const [column, value] of first) collection.addFilter(column, exactly(value), false)
    return
  }
  const alternatives = conditions.map((condition) =>
    [...condition]
      .map(([column, value]) => equal(collection, column, value))
      .reduce((all, one) => op('and', all, one)),
  )
  query.where = [...(query.where ?? []), alternatives.reduce((left, right) => op('or', left, right))]
}

function addCriteria(collection: Collection, query: QueryObject, sent: unknown): void {
  const { app, rowClass, dataStore } = collection
  if (isNull(sent) || !rowClass || !dataStore) return
  const criteria = readCriteria(sent, (name) => isSearchable(app, rowClass.schema, name))
  query.where = [...(query.where ?? []), toCondition(collection, criteria, dataStore)]
}

/** As a filter without this sign, a text would also find those that only begin with it, or whatever the phone wants. */
function exactly(value: unknown): unknown {
  return isNull(value) || value instanceof Date ? value : `=${plainText(value)}`
}

function equal(collection: Collection, column: string, value: unknown): QueryToken {
  const { dataStore } = collection
  if (!dataStore) throw new Error(`${column} can't be compared, so it can't limit a load`)
  return toCondition(collection, { column, is: 'eq', value }, dataStore)
}

/**
 * An order can contain SQL, so a phone may only name columns of the class. Each counts once: the condition for the next page
 * grows with the square of their number, and thousands of names would hold up everybody.
 */
function checkedOrder(
  session: Session,
  { schema }: DocumentClass,
  { orderBy, groupBy, ...options }: CollectionLoadOptions,
): CollectionLoadOptions {
  const items = [groupBy, orderBy].flatMap((criteria): readonly unknown[] =>
    typeof criteria === 'string' ? criteria.split(',') : Array.isArray(criteria) ? criteria : [],
  )
  const checked = new Map<string, string>()
  for (const item of items) {
    const [name = '', direction = ''] = isRecord(item)
      ? (Object.entries(item)[0] ?? [])
      : String(item).trim().split(/\s+/)
    if (!checked.has(name) && isSearchable(session, schema, name))
      checked.set(name, /^desc$/i.test(String(direction)) ? 'desc' : 'asc')
  }
  if (checked.size === 0) return options
  return { ...options, orderBy: Array.from(checked, ([name, direction]) => ({ [name]: direction })) }
}

/** The texts after which a page begins. The condition for it repeats them for each sorted column. */
function sortedValues(orderBy: GivenCriteria | undefined, row: RowValues): unknown[] {
  return Array.isArray(orderBy) ? orderBy.flatMap(Object.keys).map((name) => row[name]) : []
}

function rowValues(session: Session, ContentClass: DocumentClass, sent: unknown): Record<string, unknown> {
  const json = parseObject(sent)
  const row = ContentClass.fromJSON(session, json)
  const exact = isRecord(json) && isRecord(json[EXACT_KEYS]) ? json[EXACT_KEYS] : {}
  const values: Record<string, unknown> = {}
  for (const name of ContentClass.schema.columns.keys()) {
    const known = Object.hasOwn(exact, name) ? exact[name] : undefined
    const value = typeof known === 'string' ? known : row.getColumn(name)
    if (!isNull(value)) values[name] = value
  }
  return values
}

async function answerWith(collection: Collection, options: AnswerOptions): Promise<CommandResult> {
  return { sent: { type: 'coll', data: await answerRows(collection, options) } }
}

/** How much a load may read, and how much it has read. */
interface Measure {
  /** The most documents, including all below them. */
  readonly most: number
  /** The number of collections of children so far. */
  lists: number
  readonly mostLists: number
}

interface AnswerOptions {
  measure: Measure
  content?: DocumentClass
  children?: RowCondition | undefined
  page?: number | undefined
}

/** The rows as the phone may see their documents. */
async function answerValues(
  session: Session,
  content: DocumentClass,
  rows: readonly RowValues[],
  measure: Measure,
): Promise<unknown[]> {
  if (rows.length > measure.most) throw tooMany(measure)
  const pieces = session.application.longWork.begin(session)
  const json: unknown[] = []
  for (const row of rows) {
    if (pieces.isOver()) await pieces.next()
    const visible = visibleJson(session, rowIntoJSON(content, session, row), content)
    if (visible !== undefined) json.push(visible)
  }
  return json
}

/** The documents as the phone may see them. Those that aren't loaded yet leave an empty place. */
async function answerRows(
  { app, rows, pages, dataPageSize }: Collection,
  { measure, content, children, page }: AnswerOptions,
): Promise<unknown[]> {
  const start = page === undefined ? 0 : pages.start(page)
  const shown = rows.slice(start, page === undefined ? undefined : start + dataPageSize)
  const documents = shown.flatMap((document) => document?.getAllDocuments() ?? [])
  if (documents.length > measure.most) throw tooMany(measure)
  const pieces = app.application.longWork.begin(app)
  const json: unknown[] = []
  for (const document of shown) {
    if (pieces.isOver()) await pieces.next()
    const visible = document ? visibleJson(app, document.intoJSON(ANSWERED), content, children) : null
    if (visible !== undefined) json.push(visible)
  }
  return json
}

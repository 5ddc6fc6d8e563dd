// Runs loads of a phone on the cloud: one document, a collection of children, or all documents like an example.

import { asRecord, wholeNumber } from '../../../common/values'
import type { RowValues } from '../../dataMaps/dataRow'
import type { Criteria } from '../../dataMaps/searching/criteria'
import type { GivenCriteria } from '../../dataMaps/searching/sorting'
import { Collection } from '../../documents/collection'
import type { ChildChoice, CollectionLoadOptions } from '../../documents/collection'
import { getValues } from '../../documents/loading/collectionLoading'
import { Document } from '../../documents/document'
import { findDocumentClass } from '../../documents/documentClass'
import type { DocumentClass } from '../../documents/documentClass'
import { isLikeItsRow } from '../../documents/json/documentJson'
import type { Session } from '../../session/session'
import { dataMapLists, documentLists } from '../../values/runtime'
import type { Command, CommandResult } from '../syncCmd'
import type { SyncDO } from '../syncDO'
import { notText } from '../taggedValues'
import { rowsBelow } from './allowedLoads'
import { allowedRows, ANY_ROW, findRows, isAmong } from './documentAccess'
import type { RowConditions } from './documentAccess'
import { answerRows, answerValues, answerWith } from './loadAnswers'
import { addConditions, checkedOptions, filtersOf, sortedValues, takeFilters } from './loadConditions'
import { measureFor, tooMany } from './loadMeasure'
import type { Measure } from './loadMeasure'
import { turnToPage } from './loadPages'
import { mustBeShort } from './sentCriteria'

const { loadTypes } = documentLists
const LIKE_TYPES: ReadonlySet<unknown> = new Set(Object.values(dataMapLists.likeTypes))

const MOST_LEVELS = 9999
/** Each document above others costs a question to the database. */
const MOST_ABOVE = 10

/** A load of a list that a phone has asked for. */
interface AskedLoad {
  readonly command: Command
  readonly options: CollectionLoadOptions
  readonly measure: Measure
}

export async function handleRemoteLoad(
  { sync }: SyncDO,
  command: Command,
  mostNow: number,
): Promise<CommandResult> {
  const session = sync.app
  const measure = measureFor(mostNow)
  const options = { ...loadOptions(command.opts), mayBring: allowedChildren(session, measure) }
  const asked = { command, options, measure }
  const source = Document.fromJSON(session, notText(command.doc))
  const { loadType } = asRecord(command.opts)
  switch (loadType) {
    case loadTypes.load:
      return answerWith(await loadDocument(sync.DO, source, options), { measure })
    case loadTypes.loadChildCollection:
      return loadChildren(sync.DO, source, asked)
    case loadTypes.loadCollection:
      return loadByExample(sync.DO, source, asked)
    default:
      throw new Error(`Load type ${String(loadType)} not supported`)
  }
}

/** The options that a phone may set. All others are ignored. */
function loadOptions(sent: unknown): CollectionLoadOptions {
  const given = asRecord(sent)
  return {
    page: wholeNumber(given.page, 0),
    offset: wholeNumber(given.offset, 0),
    childLevel: Math.min(wholeNumber(given.childLevel, 0), MOST_LEVELS),
    useQBE: given.useQBE === true,
    reload: true,
    maxRows: wholeNumber(given.maxRows, 0),
    orderBy: given.orderBy as GivenCriteria | undefined,
    groupBy: given.groupBy as GivenCriteria | undefined,
    where: given.where as Criteria | undefined,
  }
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
  if (loaded && isAmong(document, conditions)) found.add(document)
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

async function loadChildren(plugin: SyncDO, parent: Document, asked: AskedLoad): Promise<CommandResult> {
  const { command, options, measure } = asked
  const session = plugin.sync.app
  const name = String(command.collName)
  const definition = parent.schema.getCollDefinition(name)
  const ChildClass = definition && findDocumentClass(session.application, definition.contentType)
  if (!ChildClass) throw new Error(`${parent.constructor.name} has no collection ${name}`)
  const above = Array.isArray(command.above) ? command.above.slice(0, MOST_ABOVE) : []
  const below = await rowsBelow(session, parent, definition, above)
  const conditions = allowedRows(session, ChildClass.schema, 'load', below)
  const children = parent.getColl(definition.name)
  const answer = await plugin.fireOnRemoteCall(children, 'load', [options])
  if (answer instanceof Collection) return answerWith(answer, { measure, children: ANY_ROW })
  const { page, checked } = prepare(children, ChildClass, conditions, asked)
  await children.load(checked)
  return answerPage(children, page, await answerRows(children, { measure, children: ANY_ROW, page }))
}

/** `json`: the documents of the page, or all of them when the phone wants no pages. */
function answerPage(collection: Collection, page: number | undefined, json: unknown[]): CommandResult {
  const { lastKeys } = collection.pages.get(page ?? 0) ?? {}
  if (page === 0 && collection.dataPagingPreCount)
    return { sent: { data: { length: collection.length, coll: json, lastKeys } } }
  return { sent: { type: 'coll', data: json, lastKeys } }
}

/** Lets the collection load what the phone looks for, of the rows that it may load: a page, or all where it wants no pages. */
function prepare(
  collection: Collection,
  content: DocumentClass,
  conditions: RowConditions,
  { command, options, measure }: AskedLoad,
): { page: number | undefined; checked: CollectionLoadOptions } {
  const page = turnToPage(collection, command, options, measure)
  options.page = page ?? 0
  collection.beforeLoad = (query) => {
    // These filters replace those of an example, which can express neither alternatives nor ranges.
    takeSearch(collection, command)
    addConditions(collection, query, conditions)
  }
  // One row more tells whether there are too many.
  const maxRows = Math.min(options.maxRows || Infinity, measure.most + 1)
  const wanted = page === undefined ? { ...options, maxRows } : options
  const checked = checkedOptions(collection.app, content, wanted)
  if (options.lastRow) mustBeShort(sortedValues(checked.orderBy, options.lastRow))
  return { page, checked }
}

/** What the phone looks for. */
function takeSearch(collection: Collection, { filters, searchOptions }: Command): void {
  takeFilters(collection, filters)
  mustBeShort(filtersOf(collection))
  const { likeType } = asRecord(searchOptions)
  if (LIKE_TYPES.has(likeType)) collection.searchOptions = { likeType } as typeof collection.searchOptions
}

async function loadByExample(plugin: SyncDO, template: Document, asked: AskedLoad): Promise<CommandResult> {
  const { options, measure } = asked
  const session = plugin.sync.app
  const ContentClass = template.constructor as DocumentClass
  const conditions = allowedRows(session, ContentClass.schema, 'load')
  const answer = asCollection(
    await plugin.fireOnRemoteCall(ContentClass, 'loadCollection', [template, options]),
  )
  if (answer) return answerWith(answer, { measure })
  const collection = new Collection(session, ContentClass)
  const { page, checked } = prepare(collection, ContentClass, conditions, asked)
  let rows: readonly RowValues[] | undefined
  if (isLikeItsRow(ContentClass) && !(options.childLevel && ContentClass.schema.collections.length > 0))
    checked.takeRows = (result, store) => (rows = getValues(collection, result, store)).at(-1)
  await template.loadCollectionByExample(collection, checked)
  const json = rows
    ? await answerValues(session, ContentClass, rows, measure)
    : await answerRows(collection, { measure, content: ContentClass, page })
  return answerPage(collection, page, json)
}

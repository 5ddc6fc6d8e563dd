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
import type { CollDefinition } from '../../documents/documentSchema'
import { isLikeItsRow } from '../../documents/json/documentJson'
import type { Session } from '../../session/session'
import { dataMapLists, documentLists } from '../../values/runtime'
import type { Command, CommandResult } from '../syncCmd'
import type { SyncDO } from '../syncDO'
import { notText } from '../taggedValues'
import { allowedRows, ANY_ROW, findRows, holds, isAmong, keysAsStored, RefusedError } from './documentAccess'
import type { RowCondition } from './documentAccess'
import { answerRows, answerValues, answerWith } from './loadAnswers'
import { addConditions, checkedOptions, filtersOf, sortedValues, takeFilters } from './loadConditions'
import { measureFor, tooMany } from './loadMeasure'
import type { Measure } from './loadMeasure'
import { turnToPage } from './loadPages'
import { mustBeShort } from './sentCriteria'
import { readStored } from './storedRecords'

const { loadTypes } = documentLists
const LIKE_TYPES: ReadonlySet<unknown> = new Set(Object.values(dataMapLists.likeTypes))

const MOST_LEVELS = 9999
/** Each document above others costs a question to the database. */
const MOST_ABOVE = 10

export async function handleRemoteLoad(
  { sync }: SyncDO,
  command: Command,
  mostNow: number,
): Promise<CommandResult> {
  const session = sync.app
  const measure = measureFor(mostNow)
  const options = { ...loadOptions(command.opts), mayBring: allowedChildren(session, measure) }
  const source = Document.fromJSON(session, notText(command.doc))
  const { loadType } = asRecord(command.opts)
  switch (loadType) {
    case loadTypes.load:
      return answerWith(await loadDocument(sync.DO, source, options), { measure })
    case loadTypes.loadChildCollection:
      return loadChildren(sync.DO, source, command, options, measure)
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

/** Limits a load that has no pages. It asks for one row more, which tells whether there are too many. */
function limited(options: CollectionLoadOptions, { most }: Measure): CollectionLoadOptions {
  return { ...options, maxRows: Math.min(options.maxRows || Infinity, most + 1) }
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

async function loadChildren(
  plugin: SyncDO,
  parent: Document,
  command: Command,
  options: CollectionLoadOptions,
  measure: Measure,
): Promise<CommandResult> {
  const session = plugin.sync.app
  const name = String(command.collName)
  const definition = parent.schema.getCollDefinition(name)
  const ChildClass = definition && findDocumentClass(session.application, definition.contentType)
  if (!ChildClass) throw new Error(`${parent.constructor.name} has no collection ${name}`)
  const above = Array.isArray(command.above) ? command.above.slice(0, MOST_ABOVE) : []
  const below = await rowsBelow(session, parent, definition, await siblingsOf(session, parent, above))
  const conditions = allowedRows(session, ChildClass.schema, 'load', below)
  const children = parent.getColl(definition.name)
  const answer = await plugin.fireOnRemoteCall(children, 'load', [options])
  if (answer instanceof Collection) return answerWith(answer, { measure, children: ANY_ROW })
  const page = turnToPage(children, command, options, measure)
  options.page = page ?? 0
  children.beforeLoad = (query) => {
    takeSearch(children, command)
    addConditions(children, query, conditions)
  }
  const checked = checkedOptions(
    session,
    ChildClass,
    page === undefined ? limited(options, measure) : options,
  )
  if (options.lastRow) mustBeShort(sortedValues(checked.orderBy, options.lastRow))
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

/**
 * Fails unless the document belongs to the phone, both as it was sent and as it is stored. Gives the stored one, if it had to be
 * read. `siblings`: the condition that makes it a child of another one.
 */
export async function mustAllowLoad(
  session: Session,
  document: Document,
  siblings?: RowCondition,
): Promise<Document | undefined> {
  const conditions = allowedRows(session, document.schema, 'load', siblings)
  if (conditions.includes(ANY_ROW)) return undefined
  const { touched, record } = (await readStored([document])).get(document)!
  // Whoever loads what belongs to a document may know nothing of it but its key.
  const known = (name: string): unknown =>
    document.getColumn(name) ?? siblings?.get(name) ?? record?.getColumn(name)
  const isOwn = touched.every((one) => isAmong(one, conditions))
  if (!isOwn || !holds(conditions, known)) throw new RefusedError(document.schema, 'load')
  return record
}

/** The condition for children that the phone loads below this parent. Nothing when nobody can say whose they are. */
async function rowsBelow(
  session: Session,
  parent: Document,
  definition: CollDefinition,
  siblings?: RowCondition,
): Promise<RowCondition | undefined> {
  const record = await mustAllowLoad(session, parent, siblings)
  // What isn't stored is only said to be a child.
  if (siblings && !record) throw new RefusedError(parent.schema, 'load')
  // Such children have a query of their own.
  if (definition.fks.length === 0) return ANY_ROW
  return (
    keysAsStored(parent, definition, record) ??
    keysAsStored(parent, definition, (await readStored([parent])).get(parent)!.record)
  )
}

/**
 * The condition that makes the document a child of the one above it, where phones may only load it as that. The phone names
 * those above: the nearest first, each with the list that holds the one below.
 */
async function siblingsOf(
  session: Session,
  document: Document,
  [next, ...further]: readonly unknown[],
): Promise<RowCondition | undefined> {
  if (next === undefined || findRows(session, document.schema, 'load')) return undefined
  const { doc, collName } = asRecord(next)
  const holder = Document.fromJSON(session, notText(doc))
  const definition = holder.schema.getCollDefinition(String(collName))
  const ChildClass = definition && findDocumentClass(session.application, definition.contentType)
  // Without keys nothing tells which documents the list holds.
  if (!ChildClass || !(document instanceof ChildClass) || definition.fks.length === 0) return undefined
  return rowsBelow(session, holder, definition, await siblingsOf(session, holder, further))
}

/** What the phone looks for. */
function takeSearch(collection: Collection, { filters, searchOptions }: Command): void {
  takeFilters(collection, filters)
  mustBeShort(filtersOf(collection))
  const { likeType } = asRecord(searchOptions)
  if (LIKE_TYPES.has(likeType)) collection.searchOptions = { likeType } as typeof collection.searchOptions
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
  const page = turnToPage(collection, command, options, measure)
  options.page = page ?? 0
  collection.beforeLoad = (query) => {
    // These filters replace those of the template, which can express neither alternatives nor ranges.
    takeSearch(collection, command)
    addConditions(collection, query, conditions)
  }
  const checked = checkedOptions(
    session,
    ContentClass,
    page === undefined ? limited(options, measure) : options,
  )
  if (options.lastRow) mustBeShort(sortedValues(checked.orderBy, options.lastRow))
  let rows: readonly RowValues[] | undefined
  if (isLikeItsRow(ContentClass) && !(options.childLevel && ContentClass.schema.collections.length > 0))
    checked.takeRows = (result, store) => (rows = getValues(collection, result, store)).at(-1)
  await template.loadCollectionByExample(collection, checked)
  const json = rows
    ? await answerValues(session, ContentClass, rows, measure)
    : await answerRows(collection, { measure, content: ContentClass, page })
  return answerPage(collection, page, json)
}

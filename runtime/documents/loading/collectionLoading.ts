// How a collection loads its documents: from the database or from the cloud, and children through their parent.

import { isNull } from '../../../common/values'
import { documentLists } from '../../values/runtime'
import { copyQuery } from '../../dataMaps/loading/copyQuery'
import type { DataColumn } from '../../dataMaps/dataColumn'
import type { DataSchema } from '../../dataMaps/dataSchema'
import * as dataLoading from '../../dataMaps/loading/loading'
import type { RowValues } from '../../dataMaps/dataRow'
import type { LoadResult } from '../../dataMaps/loading/loading'
import { toCondition, writeDates } from '../../dataMaps/searching/criteria'
import { isSameOrder } from '../../dataMaps/searching/sorting'
import type { Database } from '../../database/database'
import type { StatementResult } from '../../database/driver'
import { clientRef, field, op } from '../../database/query'
import type { QueryObject } from '../../database/query'
import type { RowSchema } from '../../database/rows'
import { allDone } from '../allDone'
import type { ChildChoice, Collection, CollectionLoadOptions } from '../collection'
import type { Document } from '../document'
import type { DocumentClass } from '../documentClass'
import { remoteSide } from '../documentPlugin'
import type { CollDefinition } from '../documentSchema'
import { documentsOf } from '../documents'
import * as loadQuery from './loadQuery'

const { loadTypes } = documentLists
/** Documents whose children a phone gets at the same time: a load that turns out to bring too many ends early. */
const AT_ONCE = 8

export function completeOptions(
  collection: Collection,
  given: CollectionLoadOptions,
): CollectionLoadOptions & { loadType: number } {
  const { loadType = loadTypes.loadCollection, remote = collection.remote, useQBE = true } = given
  const asked = given.page !== undefined || given.isSearch ? collection.collection.asked : {}
  const { childLevel = asked.childLevel, where = asked.where } = given
  return { ...given, loadType, remote, useQBE, where, ...(childLevel !== undefined && { childLevel }) }
}

// --- Children ---

/** Children with a parent are loaded by it, so that it hears of them. */
export function isLoadedByParent(
  { parent, index }: Collection,
  { loadType }: CollectionLoadOptions,
): boolean {
  // A list inside the rows of another one also has a parent, which needn't hold its documents.
  return parent !== undefined && index !== undefined && loadType !== loadTypes.loadChildCollection
}

export async function loadThroughParent(
  collection: Collection,
  options: CollectionLoadOptions,
): Promise<void> {
  const parent = collection.parent!
  const wasLoaded = collection.loaded
  await parent.loadChildCollection(collection, options)
  if (wasLoaded || !collection.loaded || parent.freezeEvents) return
  await parent.afterLoad?.(true)
  parent.markAsChanged()
}

// --- The query ---

export function getLoadQuery(collection: Collection): QueryObject | undefined {
  const { rowClass, parent, index, app } = collection
  if (!rowClass) return undefined
  const query = loadQuery.getLoadQuery(app.application, rowClass)
  const definition = index === undefined ? undefined : parent?.schema.getCollDefinition(index)
  if (!definition) return query
  const { collectionQueries } = documentsOf(app.application)
  if (!collectionQueries.has(definition))
    collectionQueries.set(
      definition,
      definition.query?.() ?? (query && withKeys(query, definition, rowClass.schema.dmCode)),
    )
  return collectionQueries.get(definition)
}

/** Only the children that refer to the parent. */
function withKeys(query: QueryObject, { fks, pks }: CollDefinition, table: string | undefined): QueryObject {
  if (fks.length === 0) return query
  const copy = copyQuery(query)
  const source =
    copy.from?.findLast(({ expr, join }) => expr === table && join !== 'left outer join') ?? copy.from?.[0]
  const conditions = fks.map((name, i) =>
    op('=', field(name, source?.alias), clientRef(`this.parent.${pks[i]}`)),
  )
  return { ...copy, where: [...(copy.where ?? []), ...conditions] }
}

/** Queries that select a column for each property of that class. */
const completeQueries = new WeakMap<QueryObject, DocumentClass>()

/** Properties without a column stay unset, and a save leaves them alone. */
export function warnOfMissingColumns(collection: Collection, { loadType }: CollectionLoadOptions): void {
  const { rowClass, app, query } = collection
  if (!rowClass || !query || completeQueries.get(query) === rowClass) return
  let isComplete = true
  for (const { name, dmCode } of rowClass.schema.properties) {
    if (!dmCode || collection.getSelectToken(name)) continue
    const { className } = rowClass.schema
    const target = loadType === loadTypes.load ? 'document' : 'document collection'
    const text = `The load query failed to load the ${name} column for the ${className} ${target}.`
    app.dttobj.addWarning('', `${text} This property will not be set.`)
    isComplete = false
  }
  if (isComplete) completeQueries.set(query, rowClass)
}

// --- One load ---

/** Copies on a phone are found by the query, too. */
export function addCriteria(
  collection: Collection,
  query: QueryObject,
  { where, dataStore: store }: CollectionLoadOptions,
): void {
  if (!where || !store) return
  query.where = [...(query.where ?? []), toCondition(collection, writeDates(collection, where), store)]
}

/** The class may narrow the load by setting properties of a template that holds the filters, or refuse it: then true. */
export async function askClass(collection: Collection, options: CollectionLoadOptions): Promise<boolean> {
  const { rowClass } = collection
  if (!rowClass?.prototype.beforeLoad) return false
  const { useQBE = true } = options
  const template = collection.getDocTemplate(useQBE)
  if ((await template.beforeLoad?.(collection, options)) === true) return true
  for (const [name, { filters }] of collection.columnsData) {
    const value = template.getColumn(name)
    if (filters.length === 0 && !isNull(value)) collection.addFilter(name, value, false, useQBE)
  }
  return false
}

/** Lets the class find documents for the text. Gives whether it has. */
export async function searchByClass(collection: Collection, text: string): Promise<boolean> {
  if (!collection.rowClass?.prototype.onSearch) return false
  const found = await collection.getDocTemplate().search(text)
  if (!found) return false
  collection.clear()
  await collection.copyFrom(found, { copyQuery: false })
  return true
}

export async function loadRemotely(
  collection: Collection,
  options: CollectionLoadOptions,
  query: QueryObject,
): Promise<LoadResult> {
  // These options belong to this side and aren't sent.
  const { remote: _remote, dataStore: _store, ...asked } = options
  const { sortBy = collection.sortBy } = collection.pages
  if (!isSameOrder(sortBy, collection.sortBy)) {
    // The list was sorted anew after its first page came. The cloud still needs that page's order to find the next one.
    asked.orderBy = sortBy.map(({ column, isDescending }) => ({ [column]: isDescending ? 'desc' : 'asc' }))
    asked.groupBy = []
  }
  const side = remoteSide(collection.app, collection.rowClass?.schema)
  const result = await side.remoteLoad(collection, asked, query)
  // It has read copies on this phone, whose children are still to be loaded.
  if ('affectedRows' in result) options.remote = false
  if (asked.pagingCount !== undefined) options.pagingCount = asked.pagingCount
  return result
}

export function getResultRow(
  collection: Collection,
  result: LoadResult,
  index: number,
  store = collection.dataStore,
): Document {
  if ('affectedRows' in result) {
    const read = collection.createRow()
    read.takeValues(store!.getRow(result, index, schemaOf(result, collection)))
    return read
  }
  const document = dataLoading.getResultRow(collection, result, index, store) as Document
  // The document still belongs to the result, and is about to belong to this collection.
  document.collection = undefined
  return document
}

/** The rows with the values that documents would get. */
export function getValues(
  collection: Collection,
  result: StatementResult,
  store: Database,
): readonly RowValues[] {
  return store.getRows(result, schemaOf(result, collection))
}

interface PresentColumns extends RowSchema {
  /** The class's schema. */
  readonly of: DataSchema | undefined
}

/** By the list of a result's columns, which is the same for each run of a statement. */
const presentColumns = new WeakMap<object, PresentColumns>()

/** The columns of the result, in its order. Properties without one stay unset, which isn't the same as null. */
function schemaOf(result: StatementResult, { schema }: Collection): RowSchema {
  const key = result.columns ?? result
  const known = presentColumns.get(key)
  if (known && known.of === schema) return known
  const columns = schema?.columns ?? new Map<string, DataColumn>()
  const byLowerCase = new Map([...columns.values()].map((column) => [column.name.toLowerCase(), column]))
  // An empty result may be the first one with these columns.
  const names = result.columns?.map(({ name }) => name) ?? Object.keys(result.rows[0] ?? {})
  const read = names.flatMap((name) => {
    const column = columns.get(name) ?? byLowerCase.get(name.toLowerCase())
    return column ? [[column.name, column] as const] : []
  })
  const present = { of: schema, columns: new Map(read) }
  presentColumns.set(key, present)
  return present
}

/** Each new document is as the database has it; its children and its class's hook may bring more. */
export async function completeDocuments(
  collection: Collection,
  options: CollectionLoadOptions,
): Promise<void> {
  const { added: loaded = [...collection], loadType, remote, childLevel = 0, mayBring } = options
  // The cloud has already brought all children that this user may see.
  const [levels, brought] = remote ? [0, childLevel] : [childLevel, 0]
  for (const document of loaded) document.setOriginal({ childLevel: brought })
  // A document that is loaded alone runs its own hook.
  const tells = loadType !== loadTypes.load
  if (levels > 0 || (tells && collection.getRowClass().prototype.afterLoad)) {
    const atOnce = mayBring ? AT_ONCE : loaded.length
    for (let i = 0; i < loaded.length; i += atOnce)
      await allDone(loaded.slice(i, i + atOnce), (document) => complete(document, levels, tells, mayBring))
  } else if (tells) for (const document of loaded) document.markAsChanged()
}

async function complete(
  document: Document,
  childLevel: number,
  tells: boolean,
  mayBring?: ChildChoice,
): Promise<void> {
  document.stopEvents()
  try {
    await document.loadChildren(childLevel - 1, mayBring)
    if (!tells) return
    await document.afterLoad?.(false)
    document.markAsChanged()
  } finally {
    document.startEvents()
  }
}

// Reads documents: by key, by example, with their children. Every load goes through a collection of the class, which
// knows whether the database or the cloud has the answer.

import { isNull, isRecord } from '../../../common/values'
import { dataMapLists, documentLists } from '../../values/runtime'
import type { RowValues } from '../../dataMaps/dataRow'
import { DataRow } from '../../dataMaps/dataRow'
import type { Database } from '../../database/database'
import type { QueryObject } from '../../database/query'
import { toError } from '../../errors/exceptions'
import { isForbidden } from '../../errors/statusError'
import type { Session } from '../../session/session'
import { allDone } from '../allDone'
import { Collection } from '../collection'
import type { ChildChoice, CollectionLoadOptions } from '../collection'
import { loadCached, mayCache } from './cachedLoads'
import { lendStore } from '../lentStores'
import type { Document } from '../document'
import type { DocumentClass, ValuesOf } from '../documentClass'
import { hasKeys } from '../dna'
import type { DocumentProperty } from '../documentProperty'

const { likeTypes } = dataMapLists
const { loadTypes } = documentLists

/** The error when several documents fit. From the cloud it arrives behind other words. */
export const FOUND_SEVERAL = 'The document was not loaded because it has been found more than one result'

/** The value of the only key, the values of all keys in their order, or a record of any properties. */
export type DocumentKey<D extends Document = Document> =
  | string
  | number
  | boolean
  | Date
  | readonly unknown[]
  | ValuesOf<D>
  | Document
  | null

export interface DocumentLoadOptions {
  /** Levels of children that come along. */
  childLevel?: number
  /** Texts are criteria with operators and wildcards. */
  useQBE?: boolean
  /** A copy that this application has read before is good enough. */
  cache?: boolean
  /** Loads again what is loaded already. */
  reload?: boolean
  remote?: boolean
  mayBring?: ChildChoice
  /** Narrows the search for the document. */
  narrow?: (found: Collection, query: QueryObject) => void
  dataStore?: Database | undefined
}

/** Null also when nobody can tell now whether there is such a document. */
export async function loadByKey<D extends Document>(
  DocumentClass: DocumentClass<D>,
  session: Session,
  key: DocumentKey<D>,
  options?: DocumentLoadOptions,
): Promise<D | null> {
  try {
    return await findByKey(DocumentClass, session, key, options)
  } catch (thrown) {
    session.dttobj.addWarning('', toError(thrown).message)
    return null
  }
}

/** Null only when there is no such document. When nobody can tell now, this fails. */
export async function findByKey<D extends Document>(
  DocumentClass: DocumentClass<D>,
  session: Session,
  key: DocumentKey<D>,
  options?: DocumentLoadOptions,
): Promise<D | null> {
  const template = templateOf(DocumentClass, key)
  const document = new DocumentClass(session, template)
  // Without the value that can't be read, another document could be found.
  const isReadable = unreadable(document, template) === undefined
  if (isReadable && valuedProperties(document).length > 0) await document.load(options)
  return document.loaded ? document : null
}

export async function loadCollection<D extends Document>(
  DocumentClass: DocumentClass<D>,
  session: Session,
  template: Document | ValuesOf<D>,
  given: CollectionLoadOptions = {},
): Promise<Collection<D>> {
  const { useQBE = false } = given
  if (!(template instanceof DataRow)) mustKnow(DocumentClass, template)
  const collection = new Collection<D>(session, DocumentClass)
  collection.searchOptions.likeType = useQBE ? likeTypes.startsWith : likeTypes.noLike
  const blank = new DocumentClass(session)
  blank.loadDocProp(template, !useQBE)
  const name = unreadable(blank, template)
  if (name !== undefined)
    throw new Error(
      `${DocumentClass.schema.className}.${name} can't have the value that is looked for. Conditions need useQBE: true`,
    )
  // In a record, null is a value to look for. In a document it only means that nothing was filled in.
  const filterBy = template instanceof DataRow ? [] : Object.keys(template)
  await blank.loadCollectionByExample(collection, { ...given, useQBE, filterBy })
  return collection
}

export async function loadCollectionByExample(
  document: Document,
  collection: Collection,
  given: CollectionLoadOptions,
): Promise<number> {
  const { useQBE = false, filterBy = [], ...options } = given
  collection.clearFilters()
  const { values } = document
  for (const { name } of document.schema.properties) {
    const value = values[name]
    if (!isNull(value)) collection.addFilter(name, value, false, useQBE)
    else if (filterBy.includes(name)) collection.addFilter(name, null)
  }
  await collection.load({ ...options, useQBE })
  return collection.length
}

/** False when nothing was read: the document doesn't exist, or it is loaded already. */
export async function load(document: Document, given: DocumentLoadOptions): Promise<boolean> {
  const { dataStore, ...options } = given
  const hasLoaded = await lendStore(document, dataStore, async () => {
    if (document.inserted) return false
    const read = () => loadUncached(document, options)
    return options.cache && mayCache(document) ? loadCached(document, read) : read()
  })
  if (hasLoaded) document.markAsChanged()
  return hasLoaded
}

async function loadUncached(document: Document, options: DocumentLoadOptions): Promise<boolean> {
  const { childLevel = 0 } = options
  if (document.loaded && !options.reload) {
    if (!(await document.loadChildren(childLevel - 1, options.mayBring))) return false
    await document.afterLoad?.(true)
    return true
  }
  const found = await findOne(document, options)
  if (!found) return false
  document.stopEvents()
  try {
    document.copyFrom(found, { childLevel, fickle: true })
    document.setOriginal({ childLevel })
    await document.afterLoad?.(false)
  } finally {
    document.startEvents()
    document.freezeEvents = false
  }
  return true
}

/** Finds one document by its keys, or by all its values when a key is missing. */
async function findOne(document: Document, options: DocumentLoadOptions): Promise<Document | undefined> {
  const { app } = document
  const valued = valuedProperties(document)
  if (valued.length === 0) throw new Error('No property valued')
  const { useQBE = false, remote = document.remote, childLevel, reload, mayBring, narrow } = options
  const collection = new Collection(app, document.class)
  collection.searchOptions.likeType = likeTypes.noLike
  for (const { name } of valued) collection.addFilter(name, document.getColumn(name), false, useQBE)
  if (narrow) collection.beforeLoad = (query) => narrow(collection, query)
  await collection.load({
    loadType: loadTypes.load,
    useQBE,
    remote,
    childLevel,
    reload,
    mayBring,
    dataStore: document.dataStore,
  })
  if (collection.length > 1) throw new Error(FOUND_SEVERAL)
  return collection.rows[0]
}

function valuedProperties(document: Document): readonly DocumentProperty[] {
  const { schema } = document
  const properties = hasKeys(document) ? schema.keys : schema.properties
  return properties.filter(({ name }) => !isNull(document.getColumn(name)))
}

/** True when at least one collection had not been loaded before. */
export async function loadChildren(
  document: Document,
  childLevel: number,
  mayBring?: ChildChoice,
): Promise<boolean> {
  const { collections } = document.schema
  if (document.inserted || childLevel < 0 || collections.length === 0) return false
  const { app } = document
  // A phone may ask for the children of thousands of documents.
  if (mayBring) await app.application.longWork.turn(app)
  const children: Collection[] = []
  for (const { name } of collections) {
    const collection = document.getColl(name)
    if (mayBring?.(collection) ?? true) children.push(collection)
  }
  const missing = new Set(children.filter(({ loaded }) => !loaded))
  await allDone(children, async (collection) => {
    try {
      await document.loadChildCollection(collection, { childLevel, mayBring })
    } catch (error) {
      // A load of the document itself leaves such children out, too.
      if (!isForbidden(error)) throw error
      missing.delete(collection)
    }
  })
  return missing.size > 0
}

export async function loadChildCollection(
  document: Document,
  collection: Collection,
  options: CollectionLoadOptions,
): Promise<void> {
  if (collection.parent?.inserted) return
  const { childLevel = 0, mayBring, page = 0 } = options
  if (!collection.loaded || options.reload || page > 0) {
    if (!collection.loaded && [...collection].some(({ inserted }) => inserted))
      warnOfAdded(document, collection)
    document.stopEvents()
    try {
      // Filters mean whole values, but what somebody types is a part of one.
      collection.searchOptions.likeType = options.isSearch ? likeTypes.startsWith : likeTypes.noLike
      await collection.load({ ...options, loadType: loadTypes.loadChildCollection })
    } finally {
      document.startEvents()
    }
  } else if (childLevel > 0) {
    await allDone([...collection], (child) => child.load({ childLevel, mayBring }))
  }
}

/** A load brings what is stored, and nothing else stays. Whoever has added a document wonders where it is. */
function warnOfAdded({ app, schema }: Document, { index }: Collection): void {
  const name = `${schema.className}.${schema.collections[index!]?.name}`
  app.dttobj.addWarning(
    '',
    `${name} loses its new documents with its first load. Load it before you add any.`,
  )
}

/** Takes over the values of a record or another document; they are no changes. */
export function loadDocProp(document: Document, source: DataRow | RowValues, convert: boolean): void {
  for (const { name } of document.schema.properties) {
    if (source instanceof DataRow) document.assignValue(name, source.getColumn(name), convert)
    else if (Object.hasOwn(source, name)) document.assignValue(name, source[name], convert)
  }
}

function templateOf<D extends Document>(
  DocumentClass: DocumentClass<D>,
  key: DocumentKey<D>,
): DataRow | RowValues {
  if (key instanceof DataRow) return key
  if (isRecord(key) && !(key instanceof Date)) {
    mustKnow(DocumentClass, key)
    return key
  }
  const values: readonly unknown[] = Array.isArray(key) ? key : [key]
  const { keys } = DocumentClass.schema
  return Object.fromEntries(keys.slice(0, values.length).map(({ name }, i) => [name, values[i]]))
}

/** A property that has nothing of what the template gives it, such as ">5" for a number. An empty text means nothing. */
function unreadable(document: Document, template: DataRow | RowValues): string | undefined {
  if (template instanceof DataRow) return undefined
  return Object.keys(template).find(
    (name) => !isNull(template[name]) && template[name] !== '' && isNull(document.getColumn(name)),
  )
}

/** A name that the class doesn't have would look for nothing, and so find documents that nobody has asked for. */
function mustKnow({ schema }: DocumentClass, template: object): void {
  for (const name of Object.keys(template))
    if (!schema.properties.some((property) => property.name === name))
      throw new Error(`${schema.className} has no column "${name}"`)
}

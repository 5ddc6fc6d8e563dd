// Gives phones their first copies of a class, package by package.

import { isRecord } from '../../../../common/values'
import { Collection } from '../../../documents/collection'
import type { Document } from '../../../documents/document'
import { hasKeys, loadByDNA } from '../../../documents/dna'
import { StatementError } from '../../../database/statementError'
import type { Session } from '../../../session/session'
import { dataMapLists } from '../../../values/runtime'
import { allowedRows, findRows, holds } from '../../cloud/documentAccess'
import { visibleJson } from '../../cloud/documentFilter'
import { addConditions } from '../../cloud/loadConditions'
import { readStored } from '../../cloud/storedRecords'
import type { StoredRecords } from '../../cloud/storedRecords'
import type { SyncDO } from '../../syncDO'
import type { Copies, Package } from '../copyKeeper'

/** Most documents that a phone can ask for by their names at once. */
const MOST_NAMED = 100

/** What a class may do with a package before it is loaded: see `Document.onResyncClient`. */
export interface PackageOptions {
  /** Nothing is loaded, and the package holds what the hook has put into `collection`. */
  skip: boolean
  readonly collection: Collection
  /** The last document that the phone has. Missing in the first package. */
  readonly lastDoc?: Document
}

/** `dna`: the name of the last document that the phone has, or the beginning of it, which names the class alone. */
export async function loadPackage(
  { sync }: SyncDO,
  dna: unknown,
): Promise<Pick<Package, 'documents' | 'last'>> {
  const { app, maxMessages } = sync
  const last = await findCopied(app, dna)
  const conditions = allowedRows(app, last.schema, 'load')
  const collection = new Collection(app, last.class)
  const example = new last.class(app)
  const isFirst = !hasKeys(last)
  const options: PackageOptions = { skip: false, collection, ...(!isFirst && { lastDoc: last }) }
  await example.onResyncClient?.(options)
  const isFilled = options.skip || collection.length > 0
  if (!isFilled) {
    const { keys } = last.schema
    if (keys.length === 0)
      throw new Error(`Unable to synchronize class ${last.schema.className} without primary keys`)
    collection.dataPagingMode = dataMapLists.dataPagingModes.keyset
    collection.dataPageSize = maxMessages
    collection.orderBy = keys.map(({ name }) => name)
    collection.beforeLoad = (query) => addConditions(collection, query, conditions)
    const lastRow = Object.fromEntries(keys.map(({ name }) => [name, last.getColumn(name)]))
    await example.loadCollectionByExample(collection, isFirst ? {} : { page: 1, lastRow })
  }
  const rows = collection.rows.filter((document) => document !== undefined)
  return {
    documents: rows.flatMap((document) => asCopy(app, document) ?? []),
    last: !isFilled && rows.length === maxMessages ? rows.at(-1)!.getDNA() : undefined,
  }
}

/** The documents of these names as they are now. Of one that he may not load, nobody hears whether it exists. */
export async function findCurrent(session: Session, dnas: unknown): Promise<Copies> {
  const names = Array.isArray(dnas) ? dnas.slice(0, MOST_NAMED).map(String) : []
  const copies = await loadCopies(session, names)
  return { documents: [...copies.values()], gone: names.filter((dna) => !copies.has(dna)) }
}

/**
 * Those of the documents that the phone may have, as it may have them, by their names. A load that fails must not look like
 * documents that are gone.
 */
export async function loadCopies(session: Session, dnas: readonly string[]): Promise<Map<string, unknown>> {
  const asked = new Map<string, Document>()
  for (const dna of dnas) {
    const document = await findCopied(session, dna)
    if (findRows(session, document.schema, 'load') && hasKeys(document)) asked.set(dna, document)
  }
  const stored = await readFitting([...asked.values()])
  const copies = new Map<string, unknown>()
  for (const [dna, document] of asked) {
    const record = stored.get(document)?.record
    const copy = record && asCopy(session, record)
    if (copy !== undefined) copies.set(dna, copy)
  }
  return copies
}

async function readFitting(documents: readonly Document[]): Promise<StoredRecords> {
  try {
    return await readStored(documents)
  } catch (error) {
    if (!(error instanceof StatementError && error.isUnfit)) throw error
    // No document has a key that the column can't hold. The others are there all the same.
    if (documents.length === 1) return new Map()
    const half = Math.ceil(documents.length / 2)
    const stored = [documents.slice(0, half), documents.slice(half)].map(readFitting)
    return new Map((await Promise.all(stored)).flatMap((some) => [...some]))
  }
}

function asCopy(session: Session, document: Document): unknown {
  const conditions = findRows(session, document.schema, 'load')
  if (!conditions || !holds(conditions, (name) => document.getColumn(name))) return undefined
  const json = document.intoJSON({ skipStatus: false, skipType: false, skipUnbounds: true, childLevel: 0 })
  for (const name of document.schema.apart) delete json[name]
  return visibleJson(session, json)
}

/** A document with this name that isn't loaded. */
async function findCopied(session: Session, dna: unknown): Promise<Document> {
  const document = await loadByDNA(session, isRecord(dna) ? '' : String(dna), { skipLoad: true })
  const { className, services } = document.schema
  if (!services.includes('synchronization')) throw new Error(`${className} has no copies on phones`)
  return document
}

// What is stored of the documents that a phone has sent. Each record is asked for once, together with others of its class.

import { isGuid } from '../../../common/ids'
import { plainText } from '../../../common/texts'
import { isNull } from '../../../common/values'
import { Collection } from '../../documents/collection'
import type { Document } from '../../documents/document'
import type { DocumentClass } from '../../documents/documentClass'
import { ALL_LEVELS } from '../../documents/levels'
import { FOUND_SEVERAL } from '../../documents/loading/documentLoading'
import { lockRows } from '../../documents/saving/statements'
import type { Session } from '../../session/session'
import { ANY_ROW, conditionsFor } from './documentAccess'

const MOST_AT_ONCE = 100

type Key = Readonly<Record<string, unknown>>

export interface Stored {
  /** The record that the document was made of. The phone says which key it had then. New ones have none. */
  readonly record?: Document | undefined
  /** All that a save of the document might touch: an insert, or a new key, may meet an existing record. */
  readonly touched: readonly Document[]
}

/** By the documents. Those of the same record share it. */
export type StoredRecords = ReadonlyMap<Document, Stored>

export async function readStored(documents: readonly Document[]): Promise<StoredRecords> {
  const asked = new Map<DocumentClass, Map<string, Key>>()
  for (const document of documents) {
    const keys = asked.get(document.class) ?? new Map<string, Key>()
    asked.set(document.class, keys)
    for (const key of namedKeys(document)) keys.set(nameOf(document.class, key), key)
  }
  const found = new Map<string, Document>()
  for (const [content, keys] of asked)
    for (let from = 0; from < keys.size; from += MOST_AT_ONCE) {
      const some = [...keys].slice(from, from + MOST_AT_ONCE)
      for (const [name, record] of await find(documents[0]!.app, content, some)) {
        // Another spelling of its key may have brought it before.
        const own = nameOf(content, record.values)
        const same = found.get(own) ?? record
        found.set(own, same).set(name, same)
      }
    }
  return new Map(
    documents.map((document) => {
      const records = namedKeys(document).map((key) => found.get(nameOf(document.class, key)))
      const record = document.inserted ? undefined : records.at(-1)
      return [document, { record, touched: records.filter((one) => one !== undefined) }]
    }),
  )
}

async function find(
  app: Session,
  content: DocumentClass,
  asked: readonly [string, Key][],
): Promise<Map<string, Document>> {
  // A class that finds its documents by itself needs the key of each.
  if (asked.length > 1 && !content.prototype.beforeLoad && !content.isRemoteFor(app)) {
    const any = asked.map(([, key]) => ({
      all: Object.entries(key).map(([column, value]) => ({ column, is: 'eq' as const, value })),
    }))
    const records = [...(await new Collection(app, content).load({ where: { any } }))] as Document[]
    const found = new Map(records.map((record) => [nameOf(content, record.values), record]))
    if (found.size < records.length) throw new Error(FOUND_SEVERAL)
    const missing = asked.filter(([name]) => !found.has(name))
    if (found.size === 0 || missing.length === 0) return found
    // Databases compare texts in their own ways, so one that has come may be a missing one in another spelling.
    if (missing.length < asked.length) return new Map([...found, ...(await find(app, content, missing))])
  }
  const found = new Map<string, Document>()
  for (const [name, key] of asked) {
    const record = new content(app, key)
    if (await record.load({ reload: true })) found.set(name, record)
  }
  return found
}

/** The keys that the document has, and had before, as far as they are complete. */
function namedKeys(document: Document): Key[] {
  const { keys } = document.schema
  const current = keys.map(({ name }) => document.getColumn(name))
  const former = keys.map(({ name }) => document.getOriginalValue(name))
  const isSame = current.every((value, i) => value === former[i])
  return (isSame ? [current] : [current, former])
    .filter((values) => values.length > 0 && !values.some(isNull))
    .map((values) => Object.fromEntries(keys.map(({ name }, i) => [name, values[i]])))
}

function nameOf({ schema }: DocumentClass, key: Key): string {
  const values = schema.keys.map(({ name }) => {
    const value = key[name]
    const text = value instanceof Date ? value.toISOString() : plainText(value)
    return isGuid(text) ? text.toLowerCase() : text
  })
  return JSON.stringify([schema.className, ...values])
}

/**
 * Until a save is stored, nobody else changes what it changes, so that hooks see what they replace. Nor does anybody take a record
 * from its user while he writes below it. Others above aren't kept: operations may write them after what is below.
 *
 * All saves take the records in one order: none waits for another one that waits for it. What stands above comes first, as when an
 * operation of the cloud saves the same documents.
 */
export async function holdRecords(documents: readonly Document[]): Promise<void> {
  const held = new Map<string, Document[]>()
  for (const document of documents) {
    const { app, inserted, schema, class: content } = document
    if (inserted || !schema.dmCode || !document.isModified(isOfUser(document) ? ALL_LEVELS : 0)) continue
    const place = [levelOf(document), schema.dmCode, schema.className].join(' ')
    const records = held.get(place) ?? []
    held.set(place, records)
    for (const key of namedKeys(document)) {
      const record = new content(app, key)
      if (record.dataStore) records.push(record)
    }
  }
  for (const place of [...held.keys()].sort()) await lockRows(held.get(place)!)
}

/** Whether the record itself says who may save it. A company may let the application only read what stands above. */
function isOfUser({ app, schema, dataStore }: Document): boolean {
  const conditions = conditionsFor(app, schema, 'update')
  return !dataStore?.isForeign && conditions.length > 0 && !conditions.includes(ANY_ROW)
}

function levelOf({ parent }: Document): number {
  return parent ? levelOf(parent) + 1 : 0
}

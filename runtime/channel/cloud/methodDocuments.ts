// Documents that a phone sends to a method, as its target or among its arguments. The method may save them. So a
// document that the phone may not save itself is replaced by the one in the database.

import { isNull } from '../../../common/values'
import { Collection } from '../../documents/collection'
import { Document } from '../../documents/document'
import { ALL_LEVELS } from '../../documents/levels'
import { withDescendants } from '../../documents/tree/childCollections'
import type { Session } from '../../session/session'
import { limitToRights, readRecords } from './allowedSaves'
import { findRows, isAmong, RefusedError } from './documentAccess'

/** The value with its documents in the state that the method may use. */
export async function forMethod(session: Session, value: unknown): Promise<unknown> {
  if (value instanceof Document) return checked(session, value)
  if (Array.isArray(value)) {
    const items: unknown[] = []
    const pieces = session.application.longWork.begin(session)
    // A phone may send thousands of documents, so they are handled one after the other.
    for (const item of value) {
      if (pieces.isOver()) await pieces.next()
      items.push(await forMethod(session, item))
    }
    return items
  }
  if (!(value instanceof Collection)) return value
  const sent = [...value] as Document[]
  const documents = (await forMethod(session, sent)) as Document[]
  if (documents.every((document, i) => document === sent[i])) return value
  const collection = new Collection(session, value.rowClass)
  for (const document of documents) collection.add(document)
  return collection
}

async function checked(session: Session, sent: Document): Promise<Document> {
  const { schema } = sent
  // A document without a table can't be saved.
  if (schema.dmCode === undefined) return sent
  try {
    await limitToRights(sent, await readRecords([sent]))
  } catch (error) {
    if (error instanceof RefusedError) return withoutChanges(session, sent)
    throw error
  }
  for (const document of withDescendants(sent, ALL_LEVELS)) await document.processChange()
  return sent
}

/** What is stored of a document that the phone may not save. */
async function withoutChanges(session: Session, sent: Document): Promise<Document> {
  const { schema } = sent
  const key = schema.keys.map(({ name }): [string, unknown] => [name, sent.getColumn(name)])
  const isNamed = key.length > 0 && !key.some(([, value]) => isNull(value))
  const stored = new sent.class(session, Object.fromEntries(key))
  if (isNamed && (await stored.load({ childLevel: 0, reload: true }))) {
    const rows = findRows(session, schema, 'load')
    if (!rows || !isAmong(stored, rows)) throw new RefusedError(schema, 'load')
    for (const { name, dmCode } of schema.properties)
      if (dmCode === undefined) stored.assignValue(name, sent.getColumn(name))
    return stored
  }
  // A document without a stored record may be an example for a search. Its own save would change nothing, but children
  // below it might exist.
  if (sent.getAllDocuments().length > 1) throw new RefusedError(schema, 'save')
  sent.stopEvents()
  sent.setOriginal()
  sent.startEvents()
  return sent
}

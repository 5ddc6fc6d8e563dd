// Documents that a phone sends to a method, as its target or among its arguments. A method may save what it gets, so what
// the phone may not save itself counts as the database has it.

import { isNull } from '../../common/values'
import { Collection } from '../do/collection'
import { Document } from '../do/document'
import type { Session } from '../session/session'
import { findRows, holds, maySave, RefusedError } from './documentAccess'

/** The value with its documents as the method may have them. */
export async function forMethod(session: Session, value: unknown): Promise<unknown> {
  if (value instanceof Document) return checked(session, value)
  if (Array.isArray(value)) {
    const items: unknown[] = []
    const pieces = session.application.longWork.begin(session)
    // One after the other: a phone may send thousands.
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
  // What has no table is never saved.
  if (schema.dmCode === undefined || (await maySave(session, sent))) return sent
  const key = schema.keys.map(({ name }): [string, unknown] => [name, sent.getColumn(name)])
  const isNamed = key.length > 0 && !key.some(([, value]) => isNull(value))
  const stored = new sent.class(session, Object.fromEntries(key))
  if (isNamed && (await stored.load({ childLevel: 0, reload: true }))) {
    const rows = findRows(session, schema, 'load')
    if (!rows || !holds(rows, (name) => stored.getColumn(name))) throw new RefusedError(schema)
    for (const { name, dmCode } of schema.properties)
      if (dmCode === undefined) stored.assignValue(name, sent.getColumn(name))
    return stored
  }
  // An example to search by, for instance. Saving it changes nothing, but would reach children that are there.
  if (sent.getAllDocuments().length > 1) throw new RefusedError(schema)
  sent.stopEvents()
  sent.setOriginal()
  sent.startEvents()
  return sent
}

// Decides below which documents a phone may load, and of which ones it may call methods.

import { asRecord } from '../../../common/values'
import { Document } from '../../documents/document'
import { findDocumentClass } from '../../documents/documentClass'
import type { CollDefinition } from '../../documents/documentSchema'
import type { Session } from '../../session/session'
import { notText } from '../taggedValues'
import { allowedRows, ANY_ROW, findRows, holds, isAmong, RefusedError } from './documentAccess'
import type { RowCondition } from './documentAccess'
import { keysAsStored } from './parentKeys'
import { readStored } from './storedRecords'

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

/**
 * The condition for children that the phone loads below this parent. Nothing when nobody can say whose they are. `above`: what the
 * phone says to stand above the parent, the nearest first, each with the list that holds the one below.
 */
export async function rowsBelow(
  session: Session,
  parent: Document,
  definition: CollDefinition,
  above: readonly unknown[],
): Promise<RowCondition | undefined> {
  const siblings = await siblingsOf(session, parent, above)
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

/** The condition that makes the document a child of the one above it, where phones may only load it as that. */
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
  return rowsBelow(session, holder, definition, further)
}

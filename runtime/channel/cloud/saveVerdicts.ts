// Decides whether a phone may save a document that it has sent. Nothing is changed here: allowedSaves.ts does what is decided.

import { sameKey } from '../../../common/ids'
import type { Document } from '../../documents/document'
import type { DocumentSchema } from '../../documents/documentSchema'
import { GONE } from '../../documents/saving/refusal'
import { ANY_ROW, conditionsFor, findPart, findRows, holds, isAmong, RefusedError } from './documentAccess'
import type { Operation } from './documentAccess'
import { keysOfParent } from './parentKeys'
import type { Place } from './parentKeys'
import type { Stored } from './storedRecords'

export type Change = Exclude<Operation, 'load'>
/** Those that phones may write. */
export type Columns = 'all' | readonly string[]

/** A document that a phone wants to save, with all that decides over it. */
export interface SentDocument extends Partial<Stored> {
  readonly document: Document
  readonly change: Change
  readonly columns: Columns
  /** Without one the document stands by itself, and can't be left out of the save. */
  readonly place: SentPlace | undefined
}

export interface SentPlace extends Place {
  /** Why the document above isn't saved. Then nothing below it is. */
  readonly refusal?: RefusedError | undefined
}

/**
 * - saved: its user may do that.
 * - left alone: he may only read it, and has changed nothing. Phones send such ones along with what is above them.
 * - left out: the same, but others have deleted it since his phone has read it, or have put it elsewhere.
 * - refused: the whole save fails.
 */
export type Verdict = 'saved' | 'left alone' | 'left out' | 'refused'

/** Why its user may not save the document. */
export function refusalOf(sent: SentDocument): RefusedError | undefined {
  const { change, place } = sent
  const refusal = place?.refusal ?? refusalOfRows(sent)
  if (refusal || change === 'delete') return refusal
  return change === 'insert' ? refusalOfInsert(sent) : refusalOfUpdate(sent)
}

/** The document must belong to him, both as it was sent and as it is stored. */
function refusalOfRows({ document, change, touched, place }: SentDocument): RefusedError | undefined {
  const { app, schema } = document
  const rows = findRows(app, schema, change, place?.after)
  const rowsBefore = findRows(app, schema, change, place?.before)
  if (!rows || !rowsBefore) return new RefusedError(schema, change)
  if (rows.includes(ANY_ROW)) return undefined
  // The save will give a new child the key of its parent.
  if (!holds(rows, (name) => document.getColumn(name) ?? place?.after?.get(name)))
    return new RefusedError(schema, change)
  const isOwn = touched?.every((record) => isAmong(record, rowsBefore))
  // Nobody can say whose a deleted record was.
  if (isOwn && !(change === 'update' && touched?.length === 0)) return undefined
  return new RefusedError(schema, change, change === 'insert' ? undefined : GONE)
}

/** What is stored below its key counts as its own. So that must not be the key of one that its user may not load. */
function refusalOfInsert({ document, touched = [], place }: SentDocument): RefusedError | undefined {
  if (!hasStored(document)) return undefined
  const { app, schema } = document
  const rows = findRows(app, schema, 'load', place?.before)
  const mayLoad = touched.every((record) => rows && isAmong(record, rows))
  return mayLoad ? undefined : new RefusedError(schema, 'insert')
}

/** The record must be there. Whoever takes it from another parent must be allowed to write the keys that tell where it stands. */
function refusalOfUpdate({ document, record, columns, place }: SentDocument): RefusedError | undefined {
  const { schema, updated } = document
  if (!record) {
    // A change fails by itself, and tells which one of a list is gone. But what is new below a document would stay without it.
    const failsLater = schema.dmCode === undefined || (columns === 'all' && updated)
    return failsLater ? undefined : new RefusedError(schema, 'update', GONE)
  }
  const before = place?.before ?? ANY_ROW
  if (isAmong(record, [before])) return undefined
  for (const [name, key] of before)
    if (!isWritable(columns, name) && !sameKey(document.getOriginalValue(name), key))
      return new RefusedError(schema, 'update', keeps(schema, name))
  return undefined
}

/** What becomes of a document that its user may not save. */
export function verdictWithoutRight({ document, record, place }: SentDocument): Verdict {
  const { app, schema, inserted } = document
  const rows = place && !inserted && findRows(app, schema, 'load', place.before)
  if (!rows || (record && isChanged(document))) return 'refused'
  const isThere = record && isAmong(record, rows) && isAmong(record, [place.before ?? ANY_ROW])
  if (!isThere)
    return document.isDeleted() || !document.getAllDocuments().some(isChanged) ? 'left out' : 'refused'
  // The save gives it the keys that the parent has as it was sent. They may be written in another way, but must be the same.
  return isAmong(record, [keysOfParent(document) ?? ANY_ROW]) ? 'left alone' : 'refused'
}

/** Whether the phone says that it is stored, or something below it. */
export function hasStored(document: Document): boolean {
  return document.getAllDocuments().some(({ inserted }) => !inserted)
}

export function changeOf({ deleted, inserted }: Document): Change {
  return deleted ? 'delete' : inserted ? 'insert' : 'update'
}

export function columnsOf(document: Document, change: Change): Columns {
  const { app, schema } = document
  // Hooks may give back what a deleted booking has cost.
  if (change === 'delete') return []
  const columns = findPart(app, schema)?.[change]?.columns ?? []
  if (columns === 'all' || change === 'update') return columns
  // Those that make a new document its user's own were checked already.
  const own = conditionsFor(app, schema, 'insert').filter((condition) => isAmong(document, [condition]))
  return [...columns, ...own.flatMap((condition) => [...condition.keys()])]
}

export function isWritable(columns: Columns, name: string): boolean {
  return columns === 'all' || columns.includes(name)
}

export function isChanged({ schema, originalValues, inserted, deleted }: Document): boolean {
  return (
    inserted ||
    deleted ||
    schema.properties.some(({ name, dmCode }) => dmCode !== undefined && originalValues?.has(name))
  )
}

export function keeps({ className }: DocumentSchema, name: string): string {
  return `${className} keeps its ${name}: no right to update it`
}

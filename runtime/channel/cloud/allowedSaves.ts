// Decides what a phone may save. Each document that it has sent becomes what is stored, with those changes on top that its user may
// make. So hooks see what they replace, and nothing comes of what else the phone says.

import { sameKey } from '../../../common/ids'
import { compareValues, isNull } from '../../../common/values'
import type { Document } from '../../documents/document'
import type { CollDefinition, DocumentSchema } from '../../documents/documentSchema'
import { ALL_LEVELS } from '../../documents/levels'
import { GONE } from '../../documents/saving/refusal'
import { isSecret } from '../../documents/secretColumns'
import { withDescendants } from '../../documents/tree/childCollections'
import { StatusError } from '../../errors/statusError'
import {
  allowedRows,
  ANY_ROW,
  conditionsFor,
  findPart,
  findRows,
  holds,
  keysAsStored,
  keysBelow,
  keysOfParent,
  RefusedError,
} from './documentAccess'
import type { Operation, RowCondition, RowConditions } from './documentAccess'
import { readStored } from './storedRecords'
import type { StoredRecords } from './storedRecords'

/** What the request was made of is no longer so. */
const CHANGED = 412

type Change = Exclude<Operation, 'load'>
/** Those that phones may write. */
type Columns = 'all' | readonly string[]

/**
 * A document's place below another one, by the keys that it has from there. When a save makes order 8 of order 7, its lines are
 * stored with `{ Order: 7 }`, which is `before`, and the save writes `{ Order: 8 }`, which is `after`.
 */
export interface Place {
  readonly before?: RowCondition | undefined
  readonly after?: RowCondition | undefined
}

/** The place of each document in a list that is saved. */
export const IN_LIST: Place = {}

/**
 * What is stored of the documents and of all below them, as far as their save depends on it. Not every service that keeps documents
 * can be asked for one.
 */
export function readRecords(documents: readonly Document[]): Promise<StoredRecords> {
  const matters = (document: Document): boolean => {
    const { app, schema } = document
    const change = changeOf(document)
    const isOpen = conditionsFor(app, schema, change).includes(ANY_ROW)
    const isKept = schema.dmCode !== undefined || columnsOf(document, change) !== 'all'
    return !isOpen || (change !== 'insert' && isKept)
  }
  return readStored(documents.flatMap((one) => withDescendants(one, ALL_LEVELS)).filter(matters))
}

function changeOf({ deleted, inserted }: Document): Change {
  return deleted ? 'delete' : inserted ? 'insert' : 'update'
}

/**
 * Makes of the document, and of everything below it, what the phone may save. Fails when it may not save them. Unchanged documents
 * are checked too, because a save also runs their hooks. `stored`: what is stored of all these. `place`: without one the document
 * stands by itself, and can't be left out of the save.
 */
export async function limitToRights(document: Document, stored: StoredRecords, place?: Place): Promise<void> {
  const { schema, deleted, inserted, intProps } = document
  const change = changeOf(document)
  const columns = columnsOf(document, change)
  const { record, touched } = stored.get(document) ?? {}
  try {
    mustOwn(document, change, touched, place)
    if (change === 'update') mustBeThere(document, record, columns)
    if (change === 'update' && record) mustStay(document, record, columns, place)
  } catch (error) {
    if (error instanceof RefusedError && place && leaveAlone(document, stored, place.before)) return
    throw error
  }
  takeValues(document, record, columns, place)
  if (change === 'insert') {
    // The phone's own defaults were removed. And an older version of the app, which is still open, doesn't know all columns.
    document.initDefaults(true)
    // Some databases let it replace a stored record otherwise, even one of somebody else that has the same name.
    document.loaded = false
  }
  if (change !== 'delete') await readRelated(document)
  for (const definition of schema.collections) {
    const below = placeBelow(document, definition, record)
    for (const child of Array.from(document.getColl(definition.name, true) ?? []))
      await limitToRights(child, stored, below)
  }
  intProps.isSent = false
  // Others have deleted it before, and its hooks have given back what it had cost. But something may be left below it.
  if (deleted && !inserted && !record && schema.dmCode !== undefined) {
    intProps.isGone = true
    if (place && !document.isModified()) document.collection?.remove(document)
  }
}

/** The place of the document's children. */
function placeBelow(document: Document, definition: CollDefinition, record: Document | undefined): Place {
  const { inserted, deleted, originalValues } = document
  const sent = keysBelow(document, definition)
  if (inserted && !deleted) return { before: sent, after: sent }
  const stored = keysAsStored(document, definition, record)
  const hasNewKey = !deleted && definition.pks.some((name) => originalValues?.has(name))
  return hasNewKey ? { before: stored ?? sent, after: sent } : { before: stored, after: stored }
}

/** Fails unless the document belongs to the phone's user, both as it was sent and as it is stored. */
function mustOwn(
  document: Document,
  change: Change,
  touched: readonly Document[] | undefined,
  { before, after }: Place = {},
): void {
  const { app, schema } = document
  const conditions = allowedRows(app, schema, change, after)
  const conditionsBefore = allowedRows(app, schema, change, before)
  if (conditions.includes(ANY_ROW)) return
  // The save will give a new child the key of its parent.
  if (!holds(conditions, (name) => document.getColumn(name) ?? after?.get(name)))
    throw new RefusedError(schema, change)
  const isOwn = touched?.every((record) => holds(conditionsBefore, (name) => record.getColumn(name)))
  // Nobody can say whose a deleted record was.
  if (!isOwn || (change === 'update' && touched?.length === 0))
    throw new RefusedError(schema, change, change === 'insert' ? undefined : GONE)
}

function columnsOf(document: Document, change: Change): Columns {
  const { app, schema } = document
  // Hooks may give back what a deleted booking has cost.
  if (change === 'delete') return []
  const columns = findPart(app, schema)?.[change]?.columns ?? []
  if (columns === 'all' || change === 'update') return columns
  // Those that make a new document its user's own were checked already.
  const own = conditionsFor(app, schema, 'insert').filter((condition) =>
    holds([condition], (name) => document.getColumn(name)),
  )
  return [...columns, ...own.flatMap((condition) => [...condition.keys()])]
}

/** Fails when others have deleted the record or, with optimistic locking, changed it. */
function mustBeThere(document: Document, record: Document | undefined, columns: Columns): void {
  const { schema, updated } = document
  // A change fails by itself, and tells which one of a list is gone. But what is new below a document would stay without it.
  const failsLater = columns === 'all' && updated
  if (!record && schema.dmCode !== undefined && !failsLater) throw new RefusedError(schema, 'update', GONE)
  if (record && schema.optimisticLocking && isChanged(document)) mustBeAsRead(document, record, columns)
}

/** Fails when the phone takes the record from below another parent, but may not write the keys that tell where it stands. */
function mustStay(
  document: Document,
  record: Document,
  columns: Columns,
  { before = ANY_ROW }: Place = {},
): void {
  const { schema } = document
  if (isBelow(record, before)) return
  for (const [name, key] of before)
    if (!isWritable(columns, name) && !sameKey(document.getOriginalValue(name), key))
      throw new RefusedError(schema, 'update', keeps(schema, name))
}

const isBelow = (record: Document, keys: RowCondition): boolean =>
  holds([keys], (name) => record.getColumn(name))

const isWritable = (columns: Columns, name: string): boolean => columns === 'all' || columns.includes(name)

/**
 * Gives the document what is stored, except for what the phone has changed in columns that it may write. Others may have changed the
 * rest meanwhile, and the phone may lie about what it has read. A hook that makes a sum, or gives back a difference, needs what is
 * stored now.
 */
function takeValues(
  document: Document,
  record: Document | undefined,
  columns: Columns,
  { before = ANY_ROW, after = before }: Place = {},
): void {
  const { schema, deleted, intProps } = document
  const ofParent = keysOfParent(document)
  const joining = new Set([...(ofParent?.keys() ?? []), ...schema.collections.flatMap(({ pks }) => pks)])
  const isUpdate = record !== undefined && !deleted
  // The save gives its parent another key. Where others have put it below another one, it stays there.
  const goesAlong = isUpdate && after !== before && isBelow(record, before)
  for (const property of schema.properties) {
    const { name, dmCode, pk } = property
    const isOpen = isWritable(columns, name)
    // A new document brings its key along.
    if (!record && (isOpen || pk)) continue
    const now = record?.getColumn(name)
    const isChanged = document.originalValues?.has(name) === true
    if (isOpen) {
      if (!dmCode || pk) continue
      if (isChanged && property.isMaster()) {
        if (intProps.isOfHook) mustBeUnchanged(document, name, now)
        // It is written even when it is stored already: somebody else may be changing it just now.
        document.originalValues!.set(name, now)
      }
      // Columns by which documents belong to each other were checked as they were sent.
      else if (!joining.has(name)) keepValue(document, name, now)
    } else if (ofParent?.has(name)) {
      keepValue(document, name, ofParent.get(name))
      if (goesAlong) document.setOriginalValue(name, now)
    } else {
      // Otherwise nobody would know why a form that saves changes nothing.
      if (isUpdate && dmCode && isChanged && !compareValues(document.getColumn(name), now))
        document.app.dttobj.addWarning('', keeps(schema, name))
      keepValue(document, name, now)
    }
  }
}

const keeps = ({ className }: DocumentSchema, name: string): string =>
  `${className} keeps its ${name}: no right to update it`

function keepValue(document: Document, name: string, value: unknown): void {
  document.assignValue(name, value, false)
  document.setOriginalValue(name, value)
}

/** What a phone's hook has made of a value that others have changed since would go over what they have written. */
function mustBeUnchanged(document: Document, name: string, stored: unknown): void {
  if (
    !compareValues(stored, document.getOriginalValue(name)) &&
    !compareValues(stored, document.getColumn(name))
  )
    throw new StatusError(`Others have changed ${name} meanwhile`, CHANGED)
}

/**
 * Fails when others have changed anything in the record since the phone has read it. JSON isn't compared, because
 * some databases give it back in another order. `columns`: those that phones may write. Of the others, one with copies may hear only
 * after its next save what a hook has made of the last one.
 */
function mustBeAsRead(document: Document, record: Document, columns: Columns): void {
  const { schema, app } = document
  const store = record.dataStore
  if (!store) return
  const isLate = schema.services.includes('synchronization')
  for (const property of schema.properties) {
    if (!schema.isCopied(property) || property.datatype === 'j') continue
    if (isSecret(app.application, schema, property) || (isLate && !isWritable(columns, property.name)))
      continue
    const [read, now] = [document.getOriginalValue(property.name), record.getColumn(property.name)].map(
      (value) => property.toSql(value ?? '', store),
    )
    if (read !== now) throw new StatusError('No records have been updated', CHANGED)
  }
}

/** Hooks and the phone get what belongs to the keys that the document has now, whatever the phone says of that. */
async function readRelated(document: Document): Promise<void> {
  const { schema, inserted, originalValues } = document
  const hasOthers = schema.properties.some(({ name, fk }) => fk && (inserted || originalValues?.has(name)))
  if (!schema.hasRelated || !hasOthers) return
  document.stopEvents()
  await document.updateRelatedProperties().finally(() => document.startEvents())
}

/**
 * The phone sends what its user may only read along with what he has changed. That becomes what is stored, and the save leaves
 * it out, so that nothing comes of what the phone says there. False when something has changed, or isn't his to read.
 */
function leaveAlone(document: Document, stored: StoredRecords, siblings: RowCondition | undefined): boolean {
  const { app, schema, inserted, intProps } = document
  const rows = findRows(app, schema, 'load', siblings)
  if (inserted || !rows) return false
  const record = stored.get(document)?.record
  if (!record) return leaveOut(document)
  if (isChanged(document)) return false
  const fits = (conditions: RowConditions): boolean => holds(conditions, (name) => record.getColumn(name))
  if (!fits(rows) || !fits([siblings ?? ANY_ROW])) return leaveOut(document)
  // The save gives it the keys that the parent has as it was sent. They may be written in another way, but must be the same.
  if (!fits([keysOfParent(document) ?? ANY_ROW])) return false
  takeValues(document, record, [])
  for (const definition of schema.collections)
    for (const child of Array.from(document.getColl(definition.name, true) ?? []))
      if (!leaveAlone(child, stored, keysBelow(document, definition))) return false
  document.clearErrors()
  Object.assign(intProps, { isSent: false, isLeftAlone: true, changed: undefined })
  return true
}

/**
 * Others have deleted the document since the phone has read it, or have put it elsewhere. It goes from what is saved, and from the
 * phone's list. False when its user has changed something there, unless he has deleted it, too.
 */
function leaveOut(document: Document): boolean {
  if (!document.isDeleted() && document.getAllDocuments().some(isChanged)) return false
  document.collection?.remove(document)
  return true
}

function isChanged({ schema, originalValues, inserted, deleted }: Document): boolean {
  return (
    inserted ||
    deleted ||
    schema.properties.some(({ name, dmCode }) => dmCode !== undefined && originalValues?.has(name))
  )
}

/**
 * Gives stored documents what the database has made of their values: a trigger or a hook may have written into the same record.
 * The phone's next save is compared with that.
 */
export async function takeStored(documents: readonly Document[]): Promise<void> {
  const compared = documents.filter(
    (document) => document.schema.optimisticLocking && !document.deleted && !document.isModified(0),
  )
  for (const [document, { record }] of await readStored(compared))
    for (const { name } of record ? document.schema.properties.filter((property) => property.isMaster()) : [])
      keepValue(document, name, record!.getColumn(name))
}

/** Says which values a new document lacks because phones may not write them. A hook may have filled others. */
export function explainMissing(document: Document): void {
  const columns = findPart(document.app, document.schema)?.insert?.columns
  if (!document.inserted || columns === undefined || columns === 'all') return
  for (const [name, text] of document.columnsErrors)
    if (!columns.includes(name) && isNull(document.getColumn(name)))
      document.setError(`${text}: no right to insert it`, name)
}

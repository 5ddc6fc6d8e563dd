// Makes of the documents that a phone wants to save what it may save: each becomes what is stored, with those changes on top that
// its user may make. So hooks see what they replace, and nothing comes of what else the phone says. saveVerdicts.ts decides.

import { compareValues, isNull } from '../../../common/values'
import type { Document } from '../../documents/document'
import { ALL_LEVELS } from '../../documents/levels'
import { isSecret } from '../../documents/secretColumns'
import { withDescendants } from '../../documents/tree/childCollections'
import { StatusError } from '../../errors/statusError'
import { ANY_ROW, conditionsFor, findPart, isAmong } from './documentAccess'
import { keysOfParent, placeBelow } from './parentKeys'
import {
  changeOf,
  columnsOf,
  hasStored,
  isChanged,
  isWritable,
  keeps,
  refusalOf,
  verdictWithoutRight,
} from './saveVerdicts'
import type { Columns, SentDocument, SentPlace } from './saveVerdicts'
import { readStored } from './storedRecords'
import type { StoredRecords } from './storedRecords'

/** What the request was made of is no longer so. */
const CHANGED = 412

/**
 * What is stored of the documents and of all below them, as far as their save depends on it. Not every service that keeps documents
 * can be asked for one.
 */
export function readRecords(documents: readonly Document[]): Promise<StoredRecords> {
  const matters = (document: Document): boolean => {
    const { app, schema, inserted } = document
    const change = changeOf(document)
    if (!conditionsFor(app, schema, change).includes(ANY_ROW)) return true
    // A new one that has stored ones below it may have the key of somebody else's.
    if (schema.dmCode !== undefined) return hasStored(document)
    return !inserted && columnsOf(document, change) !== 'all'
  }
  return readStored(documents.flatMap((one) => withDescendants(one, ALL_LEVELS)).filter(matters))
}

/**
 * Makes of the document, and of everything below it, what the phone may save. Fails when it may not save them. Unchanged documents
 * are checked too, because a save also runs their hooks. `stored`: what is stored of all these.
 */
export async function limitToRights(
  document: Document,
  stored: StoredRecords,
  place?: SentPlace,
): Promise<void> {
  const { schema, inserted, intProps } = document
  const change = changeOf(document)
  const sent = { document, change, columns: columnsOf(document, change), place, ...stored.get(document) }
  const { record } = sent
  const refusal = refusalOf(sent)
  const verdict = refusal ? verdictWithoutRight(sent) : 'saved'
  if (refusal && verdict === 'refused') throw refusal
  if (verdict === 'left out') return document.collection?.remove(document)
  const isLeftAlone = verdict === 'left alone'
  takeValues(isLeftAlone ? { ...sent, columns: [], place: undefined } : sent)
  if (change !== 'delete') await readRelated(document)
  for (const definition of schema.collections) {
    const below = { ...placeBelow(document, definition, record), refusal }
    for (const child of Array.from(document.getColl(definition.name, true) ?? []))
      await limitToRights(child, stored, below)
  }
  intProps.isSent = false
  if (isLeftAlone) {
    document.clearErrors()
    Object.assign(intProps, { isLeftAlone, changed: undefined })
  }
  // Others have deleted it before, and its hooks have given back what it had cost. But something may be left below it.
  if (change === 'delete' && !inserted && !record && schema.dmCode !== undefined) {
    intProps.isGone = true
    if (place && !document.isModified()) document.collection?.remove(document)
  }
}

function takeValues(sent: SentDocument): void {
  const { change, record } = sent
  if (!record) takeSent(sent)
  else if (change === 'delete') takeDeleted(sent, record)
  else takeChanged(sent, record)
}

/** Of a document that isn't stored, the phone says what it may write. The rest are the keys of its parent. */
function takeSent({ document, change, columns }: SentDocument): void {
  const ofParent = keysOfParent(document)
  // A new document brings its key along.
  for (const { name, pk } of document.schema.properties)
    if (!pk && !isWritable(columns, name)) keepValue(document, name, ofParent?.get(name))
  if (change !== 'insert') return
  // The phone's own defaults were removed. And an older version of the app, which is still open, doesn't know all columns.
  document.initDefaults(true)
  // Some databases let it replace a stored record otherwise, even one of somebody else that has the same name.
  document.loaded = false
}

/**
 * It is deleted by the key that is stored, also when it was sent below another document. Only where its parent gets another key,
 * it has that one by then, if the database passes it on.
 */
function takeDeleted({ document, place }: SentDocument, record: Document): void {
  const isBelow = isAmong(record, [place?.before ?? ANY_ROW])
  const ofParent = isBelow ? keysOfParent(document) : undefined
  document.loaded = true
  for (const { name } of document.schema.properties)
    keepValue(document, name, ofParent?.has(name) ? ofParent.get(name) : record.getColumn(name))
}

/**
 * Gives the document what is stored, except for what the phone has changed in columns that it may write. Others may have changed the
 * rest meanwhile, and the phone may lie about what it has read. A hook that makes a sum, or gives back a difference, needs what is
 * stored now.
 */
function takeChanged({ document, columns, place }: SentDocument, record: Document): void {
  const { app, schema, intProps } = document
  const ofParent = keysOfParent(document)
  if (schema.optimisticLocking && isChanged(document)) mustBeAsRead(document, record, columns)
  // The save gives its parent another key. Where others have put it below another one, it stays there.
  const { before = ANY_ROW, after = before } = place ?? {}
  const goesAlong = after !== before && isAmong(record, [before])
  for (const property of schema.properties) {
    const { name, dmCode, pk } = property
    const mayWrite = isWritable(columns, name)
    if (mayWrite && (!dmCode || pk)) continue
    const now = record.getColumn(name)
    const isSet = document.originalValues?.has(name) === true
    if (mayWrite && isSet && property.isMaster()) {
      if (intProps.isOfHook) mustBeUnchanged(document, name, now)
      // It is written even when it is stored already: somebody else may be changing it just now.
      document.originalValues!.set(name, now)
    } else if (ofParent?.has(name)) {
      keepValue(document, name, ofParent.get(name))
      if (goesAlong) document.setOriginalValue(name, now)
    } else {
      // Otherwise nobody would know why a form that saves changes nothing.
      if (!mayWrite && isSet && dmCode && !compareValues(document.getColumn(name), now))
        app.dttobj.addWarning('', keeps(schema, name))
      keepValue(document, name, now)
    }
  }
}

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

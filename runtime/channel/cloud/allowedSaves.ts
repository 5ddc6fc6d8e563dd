// Decides what a phone may save, and gives the documents that it has sent the values that count.

import { sameKey } from '../../../common/ids'
import { plainText } from '../../../common/texts'
import { compareValues, isNull } from '../../../common/values'
import type { Document } from '../../documents/document'
import type { DocumentSchema } from '../../documents/documentSchema'
import { ALL_LEVELS } from '../../documents/levels'
import { GONE } from '../../documents/saving/refusal'
import { lockRow } from '../../documents/saving/statements'
import { isSecret } from '../../documents/secretColumns'
import { StatusError } from '../../errors/statusError'
import type { Session } from '../../session/session'
import {
  ANY_ROW,
  conditionsFor,
  findPart,
  findRows,
  findStored,
  holds,
  keysAsStored,
  keysBelow,
  keysOfParent,
  mustOwn,
  namedKeys,
  RefusedError,
} from './documentAccess'
import type { Operation, RowCondition, RowConditions } from './documentAccess'

/** What the request was made of is no longer so. */
const CHANGED = 412

/**
 * Until a save is stored, nobody else changes what it changes, so that hooks see what they replace. Nor does anybody take a record
 * from its user while he writes below it. Others above aren't kept: operations may write them after what is below.
 *
 * All saves take the rows in one order: none waits for another one that waits for it. What stands above comes first, as when an
 * operation of the cloud saves the same documents.
 */
export async function holdRows(documents: readonly Document[]): Promise<void> {
  const rows = new Map<string, Document>()
  for (const document of documents) {
    const { app, inserted, schema } = document
    const childLevel = isOfUser(document) ? ALL_LEVELS : 0
    if (inserted || !schema.dmCode || !document.isModified(childLevel)) continue
    for (const key of namedKeys(document)) {
      const row = new document.class(app, key)
      const place = [levelOf(document), schema.dmCode, ...Object.values(key)].map(plainText).join(' ')
      if (row.dataStore) rows.set(place.toLowerCase(), row)
    }
  }
  for (const [, row] of [...rows].sort(([first], [second]) => (first < second ? -1 : 1))) await lockRow(row)
}

/** Whether the record itself says who may save it. A company may let the application only read what stands above. */
function isOfUser({ app, schema, dataStore }: Document): boolean {
  const conditions = conditionsFor(app, schema, 'update')
  return !dataStore?.isForeign && conditions.length > 0 && !conditions.includes(ANY_ROW)
}

function levelOf({ parent }: Document): number {
  return parent ? levelOf(parent) + 1 : 0
}

/**
 * Fails unless the phone may save the document and everything below it. Unchanged documents are checked too, because a
 * save also runs their hooks. Properties that the phone may not write get the database's values. `isListed`: the document is
 * one of a list that is saved, or of the children of another one. `before`: the condition for its stored siblings, where the save
 * gives their parent other keys.
 */
export async function mustAllowSave(
  session: Session,
  document: Document,
  siblings?: RowCondition,
  isListed = false,
  before = siblings,
): Promise<void> {
  const operation = document.deleted ? 'delete' : document.inserted ? 'insert' : 'update'
  let stored: Document | undefined
  try {
    stored = await mustOwn(session, document, operation, siblings, before)
    await keepToColumns(session, document, operation, stored, siblings, before)
  } catch (error) {
    if (error instanceof RefusedError && isListed && (await leaveAlone(session, document, before))) return
    throw error
  }
  if (operation !== 'delete') await readRelated(document)
  // Some databases let it replace a stored record otherwise, even one of somebody else that has the same name.
  if (operation === 'insert') document.loaded = false
  for (const definition of document.schema.collections) {
    const known =
      operation === 'insert'
        ? keysBelow(document, definition)
        : await keysAsStored(document, definition, stored)
    // A document that this save moves takes its children along.
    const isMoved =
      operation === 'update' && definition.pks.some((name) => document.originalValues?.has(name))
    const keys = isMoved ? keysBelow(document, definition) : known
    for (const child of Array.from(document.getColl(definition.name, true) ?? []))
      await mustAllowSave(session, child, keys, true, known)
  }
  document.intProps.isSent = false
}

export async function maySave(session: Session, document: Document): Promise<boolean> {
  try {
    await mustAllowSave(session, document)
    return true
  } catch (error) {
    if (error instanceof RefusedError) return false
    throw error
  }
}

/**
 * The phone sends what its user may only read along with what he has changed. That becomes what is stored, and the save leaves
 * it out, so that nothing comes of what the phone says there. False when something has changed, or isn't his to read.
 */
async function leaveAlone(
  session: Session,
  document: Document,
  siblings: RowCondition | undefined,
): Promise<boolean> {
  const { schema, intProps } = document
  const rows = findRows(session, schema, 'load', siblings)
  if (document.inserted || !rows) return false
  const stored = await findStored(document, namedKeys(document).at(-1))
  if (!stored) return leaveOut(document)
  if (isChanged(document)) return false
  const fits = (conditions: RowConditions): boolean => holds(conditions, (name) => stored.getColumn(name))
  if (!fits(rows) || !fits([siblings ?? ANY_ROW])) return leaveOut(document)
  // The save gives it the keys that the parent has as it was sent. They may be written in another way, but must be the same.
  const keys = keysOfParent(document) ?? ANY_ROW
  if (!fits([keys])) return false
  for (const { name } of schema.properties)
    keepValue(document, name, keys.get(name) ?? stored.getColumn(name))
  for (const definition of schema.collections)
    for (const child of Array.from(document.getColl(definition.name, true) ?? []))
      if (!(await leaveAlone(session, child, keysBelow(document, definition)))) return false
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
 * Gives the document what is stored, except for what the phone has changed in columns that it may write. A child gets the keys of
 * its parent, as it will when it is saved.
 */
async function keepToColumns(
  session: Session,
  document: Document,
  operation: Exclude<Operation, 'load'>,
  known: Document | undefined,
  siblings: RowCondition = ANY_ROW,
  before = siblings,
): Promise<void> {
  const { schema } = document
  // Hooks may give back what a deleted booking has cost.
  const columns = operation === 'delete' ? [] : (findPart(session, schema)?.[operation]?.columns ?? [])
  const isUpdate = operation === 'update'
  const isStored = schema.dmCode !== undefined
  // An older version of the app, which is still open, doesn't know all columns.
  if (columns === 'all' && operation === 'insert') return document.initDefaults(true)
  if (columns === 'all' && !isStored) return
  const stored =
    operation === 'insert' ? undefined : (known ?? (await findStored(document, namedKeys(document).at(-1))))
  if (isStored && operation !== 'insert') document.intProps.found = stored?.getDNA() ?? null
  // A change fails by itself, and tells which one of a list is gone. But what is new below a document would stay without it.
  const failsLater = columns === 'all' && document.updated
  if (isUpdate && isStored && !stored && !failsLater) throw new RefusedError(schema, operation, GONE)
  if (isUpdate && stored && schema.optimisticLocking && isChanged(document))
    mustBeAsRead(session, document, stored, columns)
  if (columns === 'all') return followOthers(document, stored)
  const written = new Set(
    operation === 'insert' ? [...columns, ...owningColumns(session, document)] : columns,
  )
  // A new document brings its key along. That of a stored one is a column like others.
  const kept = schema.properties.filter(({ name, pk }) => !written.has(name) && (!pk || stored))
  const ofParent = keysOfParent(document)
  const isBelow = !stored || holds([before], (name) => stored.getColumn(name))
  const followsParent = isUpdate && isBelow && before !== siblings
  for (const { name, dmCode } of kept) {
    if (ofParent?.has(name)) {
      // Where others have put it below another parent, it stays there. But its user can't take it from there.
      if (isUpdate && !isBelow && !sameKey(document.getOriginalValue(name), before.get(name)))
        throw new RefusedError(schema, operation, keeps(schema, name))
      keepValue(document, name, ofParent.get(name))
      if (followsParent) document.setOriginalValue(name, before.get(name))
      continue
    }
    const value = stored?.getColumn(name)
    // Otherwise nobody would know why a form that saves changes nothing.
    if (
      isUpdate &&
      dmCode &&
      document.originalValues?.has(name) &&
      !compareValues(document.getColumn(name), value)
    )
      session.dttobj.addWarning('', keeps(schema, name))
    keepValue(document, name, value)
  }
  if (isUpdate) followOthers(document, stored)
  // The phone's own defaults were removed, so a new document gets those of the cloud.
  if (operation === 'insert') document.initDefaults(true)
}

/**
 * Others may have changed what the phone hasn't, and it may lie about what it has read. A hook that makes a sum, or gives back a
 * difference, needs what is stored now. Columns by which documents belong to each other are checked as they were sent.
 */
function followOthers(document: Document, stored: Document | undefined): void {
  const { schema, originalValues, intProps } = document
  if (!stored) return
  if (intProps.isOfHook) mustBeUnchanged(document, stored)
  const joining = new Set([
    ...(keysOfParent(document)?.keys() ?? []),
    ...schema.collections.flatMap(({ pks }) => pks),
  ])
  for (const property of schema.properties) {
    const { name, dmCode, pk } = property
    if (!dmCode || pk) continue
    const value = stored.getColumn(name)
    // It is written even when it is stored already: somebody else may be changing it just now.
    if (originalValues?.has(name) && property.isMaster()) originalValues.set(name, value)
    else if (!joining.has(name)) keepValue(document, name, value)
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

const keeps = ({ className }: DocumentSchema, name: string): string =>
  `${className} keeps its ${name}: no right to update it`

/** The columns that make a new document the visitor's own. Their values were checked already. */
function owningColumns(session: Session, document: Document): string[] {
  return conditionsFor(session, document.schema, 'insert')
    .filter((condition) => holds([condition], (name) => document.getColumn(name)))
    .flatMap((condition) => [...condition.keys()])
}

function keepValue(document: Document, name: string, value: unknown): void {
  document.assignValue(name, value, false)
  document.setOriginalValue(name, value)
}

/**
 * Fails when others have changed the same since the phone has read the document. What its hook has made of that would go over
 * what they have written.
 */
function mustBeUnchanged(document: Document, stored: Document): void {
  for (const [name, before] of document.originalValues ?? []) {
    const now = stored.getColumn(name)
    if (!compareValues(now, before) && !compareValues(now, document.getColumn(name)))
      throw new StatusError(`Others have changed ${name} meanwhile`, CHANGED)
  }
}

/**
 * Fails when others have changed anything in the record since the phone has read it. JSON isn't compared, because
 * some databases give it back in another order. `columns`: those that phones may write. Of the others, one with copies may hear only
 * after its next save what a hook has made of the last one.
 */
function mustBeAsRead(
  { application }: Session,
  document: Document,
  stored: Document,
  columns: 'all' | readonly string[],
): void {
  const { schema } = document
  const store = stored.dataStore
  if (!store) return
  const isLate = schema.services.includes('synchronization') && columns !== 'all'
  for (const property of schema.properties) {
    if (!schema.isCopied(property) || property.datatype === 'j' || isSecret(application, schema, property))
      continue
    if (isLate && !columns.includes(property.name)) continue
    const [read, now] = [document.getOriginalValue(property.name), stored.getColumn(property.name)].map(
      (value) => property.toSql(value ?? '', store),
    )
    if (read !== now) throw new StatusError('No records have been updated', CHANGED)
  }
}

/**
 * Gives stored documents what the database has made of their values: a trigger or a hook may have written into the same record.
 * The phone's next save is compared with that.
 */
export async function takeStored(documents: readonly Document[]): Promise<void> {
  for (const document of documents) {
    const { schema, deleted } = document
    if (!schema.optimisticLocking || deleted || document.isModified(0)) continue
    const stored = await findStored(document, namedKeys(document).at(-1))
    if (!stored) continue
    for (const property of schema.properties)
      if (property.isMaster()) keepValue(document, property.name, stored.getColumn(property.name))
  }
}

/** Says which values a new document lacks because phones may not write them. A hook may have filled others. */
export function explainMissing(session: Session, document: Document): void {
  const columns = findPart(session, document.schema)?.insert?.columns
  if (!document.inserted || columns === undefined || columns === 'all') return
  for (const [name, text] of document.columnsErrors)
    if (!columns.includes(name) && isNull(document.getColumn(name)))
      document.setError(`${text}: no right to insert it`, name)
}

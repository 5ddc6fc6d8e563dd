// Decides what a phone or a program may load, save and call of the cloud's documents.

import { sameKey } from '../../../common/ids'
import { plainText } from '../../../common/texts'
import { compareValues, isNull } from '../../../common/values'
import { isText, readValue } from '../../dataMaps/rows/rowJson'
import type { Document } from '../../documents/document'
import type { CollDefinition, DocumentSchema } from '../../documents/documentSchema'
import { documentsOf } from '../../documents/documents'
import { lockRow } from '../../documents/saving/statements'
import { FORBIDDEN, StatusError } from '../../errors/statusError'
import type { Session } from '../../session/session'
import type { Fact } from '../../session/visitor'
import type { AllowedRows, Caller, OwnRows, Rights, SomeRows } from '../../documents/rights'

type Json = Record<string, unknown>
export type Operation = 'load' | 'insert' | 'update' | 'delete'
type Writing = 'insert' | 'update'

/** Columns with the values that they must hold. Without any column it allows all rows. */
export type RowCondition = ReadonlyMap<string, unknown>
/** Alternatives. A row must fit one of them. */
export type RowConditions = readonly [RowCondition, ...RowCondition[]]

export const ANY_ROW: RowCondition = new Map()
const ALL_ROWS: RowConditions = [ANY_ROW]

/** What the request was made of is no longer so. */
const CHANGED = 412

export class RefusedError extends StatusError {
  constructor(
    { className }: DocumentSchema,
    operation: Operation | 'save' | 'call',
    text = `${className} don't allows remote calls: no right to ${operation}`,
  ) {
    super(text, FORBIDDEN)
  }
}

/** Strangers mustn't learn which of the two it is. Whoever has just had the record reads this. */
const GONE = 'This record was deleted meanwhile, or belongs to somebody else'

/**
 * The conditions for the rows that the phone may load or write. Refuses the phone when there are none. `children`: the
 * conditions for children of the present parent.
 */
export function allowedRows(
  session: Session,
  schema: DocumentSchema,
  operation: Operation,
  children?: RowCondition,
): RowConditions {
  const conditions = findRows(session, schema, operation, children)
  if (!conditions) throw new RefusedError(schema, operation)
  return conditions
}

/** The same conditions, or null when there are none. */
export function findRows(
  session: Session,
  schema: DocumentSchema,
  operation: Operation,
  children?: RowCondition,
): RowConditions | null {
  const conditions = conditionsFor(session, schema, operation, children)
  if (conditions.includes(ANY_ROW)) return ALL_ROWS
  const [first, ...others] = conditions
  return first ? [first, ...others] : null
}

/** Whether a phone may write documents of the class at all. */
export function mayWrite(session: Session, schema: DocumentSchema, children?: RowCondition): boolean {
  return (['insert', 'update', 'delete'] as const).some((operation) =>
    findRows(session, schema, operation, children),
  )
}

/** `by`: who may call the operation. Methods of documents are listed with the rights. */
export function mustAllowCall(session: Session, schema: DocumentSchema, name: string, by?: Caller): void {
  const { application, isWebApi } = session
  const part = schema.allowRemoteCall ? documentsOf(application).cloudParts.get(schema.className) : undefined
  if (!part) throw new RefusedError(schema, 'call')
  // Whoever may load documents may also search them.
  if (name === 'search' && findRows(session, schema, 'load')) return
  const described = ownValue(part.webApi?.call, name)
  const caller = isWebApi ? described && (by ?? described.by) : (by ?? ownValue(part.methods, name))
  if (!isCaller(session, caller)) throw new StatusError(`${name} cannot be invoked remotely`, FORBIDDEN)
}

function ownValue<T>(record: Readonly<Record<string, T>> | undefined, name: string): T | undefined {
  return record && Object.hasOwn(record, name) ? record[name] : undefined
}

function isCaller(session: Session, caller: Caller | undefined): boolean {
  return caller === 'everybody' || (caller !== undefined && hasFact(session, caller))
}

/** An app may also note that somebody is no clerk, or has no shop. */
function hasFact({ visitor }: Session, fact: Fact): boolean {
  const value: unknown = visitor[fact]
  return !isNothing(value) && value !== false
}

/** The name of somebody who hasn't signed in is often an empty text. */
function isNothing(value: unknown): boolean {
  return isNull(value) || value === '' || (Array.isArray(value) && value.length === 0)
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
  const stored = await findStored(document, namedKeys(document).at(-1), false)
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

function keepValue(document: Document, name: string, value: unknown): void {
  document.assignValue(name, value, false)
  document.setOriginalValue(name, value)
}

/** The conditions that make a document a child of the one above it. */
export function keysOfParent({ parent, collection }: Document): RowCondition | undefined {
  const definition =
    collection?.index === undefined ? undefined : parent?.schema.getCollDefinition(collection.index)
  return parent && definition && keysBelow(parent, definition)
}

/**
 * The condition for children that the phone loads below this parent. Nothing when nobody can say whose they are. `siblings`:
 * the condition that makes the parent itself a child.
 */
export async function rowsBelow(
  session: Session,
  parent: Document,
  definition: CollDefinition,
  siblings?: RowCondition,
): Promise<RowCondition | undefined> {
  const stored = await mustOwn(session, parent, 'load', siblings)
  // What isn't stored is only said to be a child.
  if (siblings && !stored) throw new RefusedError(parent.schema, 'load')
  // Such children have a query of their own.
  if (definition.fks.length === 0) return ANY_ROW
  return keysAsStored(parent, definition, stored)
}

/**
 * The keys that children of the document have. A phone could name those of somebody else's, so the stored document counts.
 * `known`: it, if it has been read.
 */
async function keysAsStored(
  document: Document,
  definition: CollDefinition,
  known: Document | undefined,
): Promise<RowCondition | undefined> {
  const names = document.schema.keys.map(({ name }) => name)
  const isByKey =
    names.length === definition.pks.length && names.every((name) => definition.pks.includes(name))
  if (!known && isByKey) return keysBelow(document, definition, (name) => document.getOriginalValue(name))
  const parent = known ?? (await findStored(document, namedKeys(document).at(-1)))
  return parent && keysBelow(parent, definition)
}

/** Without keys nothing tells to which parent a record belongs. */
function keysBelow(
  parent: Document,
  { fks, pks }: CollDefinition,
  valueOf = (name: string): unknown => parent.getColumn(name),
): RowCondition | undefined {
  return fks.length > 0 ? new Map(fks.map((fk, i) => [fk, valueOf(pks[i]!)])) : undefined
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
 * Fails unless the document belongs to the phone, both as it was sent and as it is stored. Gives the stored document.
 */
export async function mustOwn(
  session: Session,
  document: Document,
  operation: Operation,
  siblings?: RowCondition,
  before = siblings,
): Promise<Document | undefined> {
  const { schema } = document
  const conditions = allowedRows(session, schema, operation, siblings)
  const conditionsBefore = allowedRows(session, schema, operation, before)
  if (conditions.some(({ size }) => size === 0)) return undefined
  // The save will give a new child the key of its parent.
  const sent = (name: string): unknown => document.getColumn(name) ?? siblings?.get(name)
  const isLoad = operation === 'load'
  if (!isLoad && !holds(conditions, sent)) throw new RefusedError(schema, operation)
  const isChange = operation === 'update' || operation === 'delete'
  const refusal = (): RefusedError => new RefusedError(schema, operation, isChange ? GONE : undefined)
  let found: Document | undefined
  for (const key of namedKeys(document)) {
    const stored = await findStored(document, key)
    if (stored && !holds(conditionsBefore, (name) => stored.getColumn(name))) throw refusal()
    found = stored ?? found
  }
  // Whoever loads what belongs to a document may know nothing of it but its key.
  if (isLoad && !holds(conditions, (name) => sent(name) ?? found?.getColumn(name)))
    throw new RefusedError(schema, operation)
  // Nobody can say whose a deleted record was.
  if (operation === 'update' && !found) throw refusal()
  return found
}

export function holds(conditions: RowConditions, valueOf: (column: string) => unknown): boolean {
  if (conditions === ALL_ROWS) return true
  return conditions.some((condition) => {
    for (const [column, value] of condition) if (!sameKey(valueOf(column), value)) return false
    return true
  })
}

/** The same for a record in JSON, where dates are texts. */
export function holdsInJson(
  session: Session,
  schema: DocumentSchema,
  conditions: RowConditions,
  json: Readonly<Json>,
): boolean {
  return holds(conditions, (name) => {
    const property = schema.getPropDefinition(name)
    return property && isText(property) ? readValue(property, json[name], session) : json[name]
  })
}

/**
 * Gives the document what is stored, except for the columns that the phone may write. A child gets the keys of its parent, as it
 * will when it is saved.
 */
async function keepToColumns(
  session: Session,
  document: Document,
  operation: Writing | 'delete',
  known: Document | undefined,
  siblings: RowCondition = ANY_ROW,
  before = siblings,
): Promise<void> {
  const { schema } = document
  // Hooks may give back what a deleted booking has cost.
  const columns = operation === 'delete' ? [] : (findPart(session, schema)?.[operation]?.columns ?? [])
  if (columns === 'all') return
  const written = new Set(
    operation === 'insert' ? [...columns, ...owningColumns(session, document)] : columns,
  )
  const stored =
    operation === 'insert' ? undefined : (known ?? (await findStored(document, namedKeys(document).at(-1))))
  const isUpdate = operation === 'update'
  if (isUpdate && schema.dmCode && !stored) throw new RefusedError(schema, operation, GONE)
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
  // The phone's own defaults were removed, so a new document gets those of the cloud.
  if (operation === 'insert') document.initDefaults(true)
}

const keeps = ({ className }: DocumentSchema, name: string): string =>
  `${className} keeps its ${name}: no right to update it`

/**
 * Fails when others have changed the same since the phone has read the document. What its hook has made of that would go over
 * what they have written.
 */
export async function mustBeUnchanged(document: Document): Promise<void> {
  const stored = await findStored(document, namedKeys(document).at(-1))
  if (!stored) return
  for (const [name, before] of document.originalValues ?? []) {
    const now = stored.getColumn(name)
    if (!compareValues(now, before) && !compareValues(now, document.getColumn(name)))
      throw new StatusError(`Others have changed ${name} meanwhile`, CHANGED)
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

/** The columns that make a new document the visitor's own. Their values were checked already. */
function owningColumns(session: Session, document: Document): string[] {
  return conditionsFor(session, document.schema, 'insert')
    .filter((condition) => holds([condition], (name) => document.getColumn(name)))
    .flatMap((condition) => [...condition.keys()])
}

async function findStored(
  document: Document,
  key: Json | undefined,
  isWritten = true,
): Promise<Document | undefined> {
  if (!key) return undefined
  const stored = new document.class(document.app, key)
  // Phones with copies hear whose the document was. Nobody may give it to somebody else before that is stored.
  if (isWritten && document.schema.services.includes('synchronization')) await lockRow(stored)
  return (await stored.load({ childLevel: 0, reload: true })) ? stored : undefined
}

/** What the class allows at the door by which the visitor has come. */
function findPart(
  { application, isWebApi }: Session,
  schema: DocumentSchema,
): Omit<Rights, 'methods'> | undefined {
  if (!schema.allowRemoteCall) return undefined
  const part = documentsOf(application).cloudParts.get(schema.className)
  return isWebApi ? part?.webApi : part
}

function rowsFor(part: Omit<Rights, 'methods'> | undefined, operation: Operation): AllowedRows | undefined {
  return operation === 'insert' || operation === 'update' ? part?.[operation]?.rows : part?.[operation]
}

function isAlternatives(rows: AllowedRows): rows is readonly SomeRows[] {
  return Array.isArray(rows)
}

/** One for each alternative that is open to the visitor. */
function conditionsFor(
  session: Session,
  schema: DocumentSchema,
  operation: Operation,
  children?: RowCondition,
): RowCondition[] {
  const rows = rowsFor(findPart(session, schema), operation)
  if (!rows) return []
  if (rows === 'parent') return children ? [children] : []
  return (isAlternatives(rows) ? rows : [rows]).flatMap((some) => conditionsOf(session, some))
}

function conditionsOf(session: Session, rows: SomeRows): RowCondition[] {
  if (typeof rows === 'object') return ownRows(session, rows)
  return isCaller(session, rows) ? [ANY_ROW] : []
}

/**
 * The conditions on a visitor's own rows, one for each value of a fact that is a list. None when he lacks one of the facts that
 * they need, or when they name none.
 */
function ownRows({ visitor }: Session, own: OwnRows): RowCondition[] {
  const columns = Object.entries(own)
  if (columns.length === 0) return []
  return columns.reduce<RowCondition[]>(
    (conditions, [column, fact]) => {
      const values: unknown[] = [fact && visitor[fact]].flat().filter((value) => !isNothing(value))
      // In another order they are the same rows, which phones needn't load anew.
      values.sort((one, other) => (plainText(one) < plainText(other) ? -1 : 1))
      return conditions.flatMap((others) => values.map((value) => new Map([...others, [column, value]])))
    },
    [ANY_ROW],
  )
}

/**
 * The records that a save might touch. An update finds its record by the key that the phone says it had before, and an
 * insert may meet an existing one.
 */
function namedKeys(document: Document): Json[] {
  const { keys } = document.schema
  const current = keys.map(({ name }) => document.getColumn(name))
  const former = keys.map(({ name }) => document.getOriginalValue(name))
  const isSame = current.every((value, i) => value === former[i])
  return (isSame ? [current] : [current, former])
    .filter((values) => values.length > 0 && !values.some(isNull))
    .map((values) => Object.fromEntries(keys.map(({ name }, i) => [name, values[i]])))
}

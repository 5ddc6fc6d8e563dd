// What a phone may load, save and call of the cloud's documents.

import { isGuid } from '../../common/ids'
import { plainText } from '../../common/texts'
import { isNull } from '../../common/values'
import type { Document } from '../do/document'
import type { DocumentSchema } from '../do/documentSchema'
import type { Session } from '../session/session'
import type { ClassAccess } from './access'

type Json = Record<string, unknown>
export type Operation = 'load' | 'save'

/** Column to the value that it must hold. Nothing in it: all rows. */
export type RowCondition = ReadonlyMap<string, unknown>

export const ANY_ROW: RowCondition = new Map()

export class RefusedError extends Error {
  constructor({ className }: DocumentSchema) {
    super(`${className} don't allows remote calls`)
  }
}

/** The rows that the phone may load or save; refused where there are none. `children`: those of the parent at hand. */
export function allowedRows(
  session: Session,
  schema: DocumentSchema,
  operation: Operation,
  children?: RowCondition,
): RowCondition {
  const condition = findRows(session, schema, operation, children)
  if (!condition) throw new RefusedError(schema)
  return condition
}

export function mustAllowCall(session: Session, schema: DocumentSchema, method: string): void {
  const access = findAccess(session, schema)
  if (!access) throw new RefusedError(schema)
  const { call } = access
  const caller = call && Object.hasOwn(call, method) ? call[method] : undefined
  if (caller !== 'everybody' && !(caller && session.visitor.has(caller))) {
    throw new Error(`${method} cannot be invoked remotely`)
  }
}

/** Fails unless the phone may save the document and all that goes with it. A save runs hooks also of what isn't changed. */
export async function mustAllowSave(
  session: Session,
  document: Document,
  siblings?: RowCondition,
): Promise<void> {
  await mustOwn(session, document, 'save', siblings)
  for (const { name, fks, pks } of document.schema.collections) {
    // Without such keys nothing tells whose child a record is.
    const children =
      fks.length > 0 ? new Map(fks.map((fk, i) => [fk, document.getColumn(pks[i]!)])) : undefined
    for (const child of document.getColl(name, true) ?? []) await mustAllowSave(session, child, children)
  }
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

/** Fails unless the document is the phone's: as it was sent, and as the database has it. */
export async function mustOwn(
  session: Session,
  document: Document,
  operation: Operation,
  siblings?: RowCondition,
): Promise<void> {
  const { schema } = document
  const condition = allowedRows(session, schema, operation, siblings)
  if (condition.size === 0) return
  const isOwn = (own: Document): boolean => holds(condition, (name) => own.getColumn(name))
  // A new child gets the key of its parent with the save.
  if (!holds(condition, (name) => document.getColumn(name) ?? siblings?.get(name)))
    throw new RefusedError(schema)
  for (const key of namedKeys(document)) {
    const stored = new document.class(session, key)
    if ((await stored.load({ childLevel: 0, reload: true })) && !isOwn(stored)) throw new RefusedError(schema)
  }
}

export function holds(condition: RowCondition, valueOf: (column: string) => unknown): boolean {
  return [...condition].every(([column, value]) => sameValue(valueOf(column), value))
}

function findAccess(session: Session, schema: DocumentSchema): ClassAccess | undefined {
  const { accessTable, cloudParts } = session.application
  const part = cloudParts.get(schema.className)
  if (part) return part as unknown as ClassAccess
  return schema.allowRemoteCall ? accessTable.get(schema.className) : undefined
}

/** Null where there are none. */
export function findRows(
  session: Session,
  schema: DocumentSchema,
  operation: Operation,
  children?: RowCondition,
): RowCondition | null {
  const rows = findAccess(session, schema)?.[operation]
  if (!rows) return null
  if (rows === 'everybody') return ANY_ROW
  if (rows === 'parent') return children ?? null
  const condition = new Map<string, unknown>()
  for (const [column, known] of Object.entries(rows)) {
    const value = session.visitor.get(known)
    if (value === undefined) return null
    condition.set(column, value)
  }
  return condition
}

/** A save finds its record by the key that the phone says it had before, and an insert may meet one that is there. */
function namedKeys(document: Document): Json[] {
  const { keys } = document.schema
  const current = keys.map(({ name }) => document.getColumn(name))
  const former = keys.map(({ name }) => document.getOriginalValue(name))
  const isSame = current.every((value, i) => value === former[i])
  return (isSame ? [current] : [current, former])
    .filter((values) => values.length > 0 && !values.some(isNull))
    .map((values) => Object.fromEntries(keys.map(({ name }, i) => [name, values[i]])))
}

export function sameValue(actual: unknown, wanted: unknown): boolean {
  if (isNull(actual) || isNull(wanted)) return isNull(actual) && isNull(wanted)
  const [own, other] = [plainText(actual), plainText(wanted)]
  // Only these come in either case; other codes that differ in it are of two people.
  return own === other || (isGuid(own) && own.toLowerCase() === other.toLowerCase())
}

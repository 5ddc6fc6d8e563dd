// Tells whose documents a phone or a program may load and write, and what it may call.

import { sameKey } from '../../../common/ids'
import { plainText } from '../../../common/texts'
import { isNull } from '../../../common/values'
import type { DataRow } from '../../dataMaps/dataRow'
import { isText, readValue } from '../../dataMaps/rows/rowJson'
import type { DocumentSchema } from '../../documents/documentSchema'
import { documentsOf } from '../../documents/documents'
import { FORBIDDEN, StatusError } from '../../errors/statusError'
import type { Session } from '../../session/session'
import type { Fact } from '../../session/visitor'
import type { AllowedRows, Caller, OwnRows, Rights, SomeRows } from '../../documents/rights'

type Json = Record<string, unknown>
export type Operation = 'load' | 'insert' | 'update' | 'delete'

/** Columns with the values that they must hold. Without any column it allows all rows. */
export type RowCondition = ReadonlyMap<string, unknown>
/** Alternatives. A row must fit one of them. */
export type RowConditions = readonly [RowCondition, ...RowCondition[]]

export const ANY_ROW: RowCondition = new Map()
const ALL_ROWS: RowConditions = [ANY_ROW]

export class RefusedError extends StatusError {
  constructor(
    { className }: DocumentSchema,
    operation: Operation | 'save' | 'call',
    text = `${className} don't allows remote calls: no right to ${operation}`,
  ) {
    super(text, FORBIDDEN)
  }
}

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

/** One for each alternative that is open to the visitor. */
export function conditionsFor(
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

/** What the class allows at the door by which the visitor has come. */
export function findPart(
  { application, isWebApi }: Session,
  schema: DocumentSchema,
): Omit<Rights, 'methods'> | undefined {
  if (!schema.allowRemoteCall) return undefined
  const part = documentsOf(application).cloudParts.get(schema.className)
  return isWebApi ? part?.webApi : part
}

/** Whether a phone may write documents of the class at all. */
export function mayWrite(session: Session, schema: DocumentSchema, children?: RowCondition): boolean {
  return (['insert', 'update', 'delete'] as const).some((operation) =>
    findRows(session, schema, operation, children),
  )
}

export function holds(conditions: RowConditions, valueOf: (column: string) => unknown): boolean {
  if (conditions === ALL_ROWS) return true
  return conditions.some((condition) => {
    for (const [column, value] of condition) if (!sameKey(valueOf(column), value)) return false
    return true
  })
}

/** Whether the document, as it is now, is one of these rows. */
export function isAmong(document: DataRow, rows: RowConditions): boolean {
  return holds(rows, (name) => document.getColumn(name))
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

function rowsFor(part: Omit<Rights, 'methods'> | undefined, operation: Operation): AllowedRows | undefined {
  return operation === 'insert' || operation === 'update' ? part?.[operation]?.rows : part?.[operation]
}

function isAlternatives(rows: AllowedRows): rows is readonly SomeRows[] {
  return Array.isArray(rows)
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

function ownValue<T>(record: Readonly<Record<string, T>> | undefined, name: string): T | undefined {
  return record && Object.hasOwn(record, name) ? record[name] : undefined
}

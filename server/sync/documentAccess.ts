// What a phone may see and change of the cloud's documents. Documents travel as JSON, so it is their JSON that is cut to
// what is allowed, in both directions.

import { isNull, isRecord } from '../../common/values'
import type { Application } from '../application'
import type { Document } from '../do/document'
import { findDocumentClass } from '../do/documentClass'
import type { DocumentClass } from '../do/documentClass'
import type { DocumentProperty } from '../do/documentProperty'
import type { DocumentSchema } from '../do/documentSchema'
import type { Session } from '../session/session'
import type { ClassAccess } from './access'

type Json = Record<string, unknown>
export type Operation = 'load' | 'save'

/** Column to the value that it must hold. Nothing in it: all rows. */
export type RowCondition = ReadonlyMap<string, string | number>

const ANY_ROW: RowCondition = new Map()

/** The rows that the phone may load or save; refused where there are none. */
export function allowedRows(session: Session, schema: DocumentSchema, operation: Operation): RowCondition {
  const condition = findRows(session, schema, operation)
  if (!condition) throw new Error(refusal(schema))
  return condition
}

export function mustAllowCall(session: Session, schema: DocumentSchema, method: string): void {
  const access = findAccess(session, schema)
  if (!access) throw new Error(refusal(schema))
  const { call } = access
  const caller = call && Object.hasOwn(call, method) ? call[method] : undefined
  if (caller !== 'everybody' && !(caller && session.visitor.has(caller))) {
    throw new Error(`${method} cannot be invoked remotely`)
  }
}

/** What the phone may get of documents: no secret columns, no rows of others, no children that it may not load. */
export function visibleJson(session: Session, json: unknown, content?: DocumentClass): unknown {
  return cut(session, json, content, 'load')
}

/** What counts of documents that a phone has sent. */
export function acceptedJson(session: Session, json: unknown, content?: DocumentClass): unknown {
  return cut(session, json, content, 'save')
}

/** Documents that the app's own code hands to a phone: everything but the secrets. */
export function withoutSecrets(session: Session, json: unknown): unknown {
  return cut(session, json, undefined, null)
}

/** Fails unless the phone may save the document and all that goes with it. A save runs hooks also of what isn't changed. */
export async function mustAllowSave(session: Session, document: Document): Promise<void> {
  await mustOwn(session, document, 'save')
  for (const { name } of document.schema.collections) {
    for (const child of document.getColl(name, true) ?? []) await mustAllowSave(session, child)
  }
}

/** Fails unless the document is the phone's: as it was sent, and as the database has it. */
export async function mustOwn(session: Session, document: Document, operation: Operation): Promise<void> {
  const { schema } = document
  const condition = allowedRows(session, schema, operation)
  if (condition.size === 0) return
  const isOwn = (own: Document): boolean => holds(condition, (name) => own.getColumn(name))
  if (!isOwn(document)) throw new Error(refusal(schema))
  for (const key of namedKeys(document)) {
    const stored = new document.class(session, key)
    if ((await stored.load({ childLevel: 0, reload: true })) && !isOwn(stored))
      throw new Error(refusal(schema))
  }
}

export function holds(condition: RowCondition, valueOf: (column: string) => unknown): boolean {
  return [...condition].every(([column, value]) => sameValue(valueOf(column), value))
}

function findAccess(session: Session, schema: DocumentSchema): ClassAccess | undefined {
  return schema.allowRemoteCall ? session.application.accessTable.get(schema.className) : undefined
}

function findRows(session: Session, schema: DocumentSchema, operation: Operation): RowCondition | null {
  const rows = findAccess(session, schema)?.[operation]
  if (!rows) return null
  if (rows === 'everybody') return ANY_ROW
  const condition = new Map<string, string | number>()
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

function cut(
  session: Session,
  json: unknown,
  content: DocumentClass | undefined,
  operation: Operation | null,
): unknown {
  if (Array.isArray(json)) {
    return json
      .map((item: unknown) => cut(session, item, content, operation))
      .filter((item) => item !== undefined)
  }
  if (!isRecord(json)) return json
  const { application } = session
  const DocumentClass =
    typeof json['@s.type'] === 'string' ? findDocumentClass(application, json['@s.type']) : content
  if (!DocumentClass) return undefined
  const { schema } = DocumentClass
  if (operation === 'load') {
    const condition = findRows(session, schema, operation)
    if (!condition || !holds(condition, (name) => json[name])) return undefined
  }
  return Object.fromEntries(
    Object.entries(json).flatMap(([key, value]): [string, unknown][] => {
      const name = /^@[oe]\./.test(key) ? key.slice(3) : key
      const property = schema.getPropDefinition(name)
      if (property) {
        if (isSecret(application, schema, property)) return []
        return [
          [key, isRecord(value) && '@s.type' in value ? cut(session, value, undefined, operation) : value],
        ]
      }
      const collection = schema.getCollDefinition(name)
      if (!collection) return key.startsWith('@s.') ? [[key, value]] : []
      const ChildClass = findDocumentClass(application, collection.contentType)
      // Left out rather than empty, or the phone would take it for loaded.
      if (!ChildClass || (operation && !findRows(session, ChildClass.schema, operation))) return []
      return [[key, cut(session, value, ChildClass, operation)]]
    }),
  )
}

/** Whether a phone may filter and sort by the column: by a secret one it would find out what it holds. */
export function isSearchable({ application }: Session, schema: DocumentSchema, column: string): boolean {
  const property = schema.getPropDefinition(column)
  return property !== undefined && !isSecret(application, schema, property)
}

/** A value of a related document is as secret there as here. */
function isSecret(
  application: Application,
  schema: DocumentSchema,
  { relatedDoc, dmCode }: DocumentProperty,
): boolean {
  const related = schema.relatedDocs.find(({ name }) => name === relatedDoc)
  const table = related ? findDocumentClass(application, related.class)?.schema.dmCode : schema.dmCode
  return application.secretColumns.get(table ?? '')?.has(dmCode ?? '') ?? false
}

function sameValue(actual: unknown, wanted: string | number): boolean {
  // Identifiers come in either case.
  return typeof wanted === 'string'
    ? String(actual).toLowerCase() === wanted.toLowerCase()
    : Number(actual) === wanted
}

function refusal({ className }: DocumentSchema): string {
  return `${className} don't allows remote calls`
}

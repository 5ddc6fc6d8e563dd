// Cuts documents to what a phone may see and say. They travel as JSON, so the JSON is cut.

import { isNull, isRecord } from '../../../common/values'
import type { Application } from '../../application/application'
import { Collection } from '../../documents/collection'
import { Document } from '../../documents/document'
import { findDocumentClass } from '../../documents/documentClass'
import type { DocumentClass } from '../../documents/documentClass'
import type { DocumentProperty } from '../../documents/documentProperty'
import type { DocumentSchema } from '../../documents/documentSchema'
import { isSecret } from '../../documents/secretColumns'
import type { Session } from '../../session/session'
import { ANY_ROW, findRows, holdsInJson, mayWrite } from './documentAccess'
import type { RowCondition } from './documentAccess'
import { mustBeShort } from './sentCriteria'

type Json = Record<string, unknown>

/** What a phone may see of documents: no secret columns, no rows of others, no children that it may not load. */
export function visibleJson(
  session: Session,
  json: unknown,
  content?: DocumentClass,
  children?: RowCondition,
): unknown {
  return prune(session, json, content, { byRule: true, children })
}

/** Documents that the app's own code gives to a phone. Only the secrets are removed. */
export function withoutSecrets(session: Session, json: unknown): unknown {
  return prune(session, json, undefined, { byRule: false })
}

/** What a phone may say in documents that it has sent. */
export function acceptedJson(session: Session, json: unknown, content?: DocumentClass): unknown {
  if (Array.isArray(json)) {
    return json
      .map((item: unknown) => acceptedJson(session, item, content))
      .filter((item) => item !== undefined)
  }
  if (!isRecord(json)) return json
  const { application } = session
  const schema = classOf(application, json, content)?.schema
  if (!schema) return undefined
  return Object.fromEntries(
    Object.entries(json).flatMap(([key, value]): [string, unknown][] => {
      const name = /^@[oe]\./.test(key) ? key.slice(3) : key
      const property = schema.getPropDefinition(name)
      if (property) {
        if (isSecret(application, schema, property)) return []
        // The cloud looks for the record that a key names.
        if (property.pk || property.datatype === 'id') mustBeShort([value])
        // A document whose class is known by its place needn't name it.
        const { objectType } = property
        const held = objectType === undefined ? undefined : findDocumentClass(application, objectType)
        return [[key, held || isDocument(value) ? acceptedJson(session, value, held) : value]]
      }
      const ChildClass = childClass(application, schema, name)
      if (!ChildClass) {
        if (key.startsWith('@s.')) return [[key, value]]
        // A page that was opened before still sends a column that has gone, or has got another name.
        if (key.startsWith('@o.') || (json['@s.inserted'] === true && key === name && !isNull(value)))
          warnOfLack(session, schema)
        return []
      }
      return mayWrite(session, ChildClass.schema, ANY_ROW)
        ? [[key, acceptedJson(session, value, ChildClass)]]
        : []
    }),
  )
}

/** Classes of which a session's log says it already. Otherwise a long list would leave no room for other lines. */
const lacking = new WeakMap<Session, Set<DocumentSchema>>()

function warnOfLack(session: Session, schema: DocumentSchema): void {
  const told = lacking.get(session) ?? new Set()
  if (told.has(schema)) return
  lacking.set(session, told.add(schema))
  session.dttobj.addWarning('', `${schema.className} lacks a column that a phone has written`)
}

/** Whether a phone may filter and sort by the column. With a secret one it could find out the value that way. */
export function isSearchable({ application }: Session, schema: DocumentSchema, column: string): boolean {
  const property = schema.getPropDefinition(column)
  return property !== undefined && !isSecret(application, schema, property)
}

interface Pruning {
  /** True: only what the phone's rights allow. */
  byRule: boolean
  /** The documents are children of one that the phone may load. */
  children?: RowCondition | undefined
}

/** Removes everything that may not be sent. The JSON was made for this purpose, so it can be changed. */
function prune(
  session: Session,
  json: unknown,
  content: DocumentClass | undefined,
  { byRule, children }: Pruning,
): unknown {
  if (Array.isArray(json)) {
    return json
      .map((item: unknown) => prune(session, item, content, { byRule, children }))
      .filter((item) => item !== undefined)
  }
  if (!isRecord(json)) return json
  const { application } = session
  const schema = classOf(application, json, content)?.schema
  if (!schema) return undefined
  if (byRule) {
    const conditions = findRows(session, schema, 'load', children)
    if (!conditions || !holdsInJson(session, schema, conditions, json)) return undefined
  }
  const { secret, held } = specialProperties(application, schema)
  for (const key of secret) if (key in json) delete json[key]
  for (const name of held)
    for (const key of [name, `@o.${name}`]) if (key in json) json[key] = pruneHeld(session, json[key], byRule)
  for (const { name } of schema.collections) {
    if (!(name in json)) continue
    const ChildClass = childClass(application, schema, name)
    // The list is left out instead of being emptied. The phone would take an empty one for loaded.
    if (!ChildClass || (byRule && !findRows(session, ChildClass.schema, 'load', ANY_ROW))) delete json[name]
    else json[name] = prune(session, json[name], ChildClass, { byRule, children: ANY_ROW })
  }
  return json
}

/** A property without a type can hold anything, also documents deep inside. */
function pruneHeld(session: Session, value: unknown, byRule: boolean): unknown {
  if (value instanceof Document || value instanceof Collection)
    return pruneHeld(session, value.intoJSON(), byRule)
  if (Array.isArray(value)) return value.map((item: unknown) => pruneHeld(session, item, byRule))
  if (!isRecord(value) || 'toJSON' in value) return value
  if (isDocument(value)) return prune(session, value, undefined, { byRule })
  return Object.fromEntries(
    Object.entries(value).map(([name, item]) => [name, pruneHeld(session, item, byRule)]),
  )
}

interface SpecialProperties {
  /** All keys under which a document's JSON can tell something of a secret column. */
  secret: string[]
  /** Names of the properties that can hold documents. */
  held: string[]
}

const known = new WeakMap<Application, Map<DocumentSchema, SpecialProperties>>()

function specialProperties(application: Application, schema: DocumentSchema): SpecialProperties {
  const bySchema = known.get(application) ?? new Map<DocumentSchema, SpecialProperties>()
  known.set(application, bySchema)
  let special = bySchema.get(schema)
  if (!special) {
    const names = (which: (property: DocumentProperty) => boolean): string[] =>
      schema.properties.filter(which).map(({ name }) => name)
    special = {
      secret: names((property) => isSecret(application, schema, property)).flatMap((name) => [
        name,
        `@o.${name}`,
        `@e.${name}`,
      ]),
      held: names(({ objectType, datatype }) => objectType !== undefined || datatype === undefined),
    }
    bySchema.set(schema, special)
  }
  return special
}

function classOf(
  application: Application,
  json: Json,
  content: DocumentClass | undefined,
): DocumentClass | undefined {
  return typeof json['@s.type'] === 'string' ? findDocumentClass(application, json['@s.type']) : content
}

function childClass(
  application: Application,
  schema: DocumentSchema,
  name: string,
): DocumentClass | undefined {
  const collection = schema.getCollDefinition(name)
  return collection && findDocumentClass(application, collection.contentType)
}

function isDocument(value: unknown): boolean {
  return isRecord(value) && '@s.type' in value
}

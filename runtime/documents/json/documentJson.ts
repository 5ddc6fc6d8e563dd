// Documents as JSON. A property stands under its name; "@o." before it marks what it held before it was changed, "@e." its
// error, and "@s." the state of the document itself.

import { isNull, isRecord } from '../../../common/values'
import { plainText } from '../../../common/texts'
import { DataRow } from '../../dataMaps/dataRow'
import type { RowValues } from '../../dataMaps/dataRow'
import { isText, jsonValue, readValue } from '../../dataMaps/rows/rowJson'
import type { Session } from '../../session/session'
import type { Document } from '../document'
import type { DocumentClass } from '../documentClass'
import { findDocumentClass } from '../documentClasses'
import { documentPlugin } from '../documentPlugin'
import type { DocumentProperty } from '../documentProperty'
import { replaceAttributes } from './jsonReplacer'
import type { JsonReplacer } from './jsonReplacer'
import { ALL_LEVELS } from '../levels'
import { isSecret } from '../secretColumns'

export type DocumentJson = Record<string, unknown>

/** Null stands for a document that isn't loaded yet. */
export type CollectionJson = (DocumentJson | null)[] | Record<string, unknown>

export interface JsonOptions {
  /** False: the document's state is written, too. */
  skipStatus?: boolean
  /** "base": the class is written only where it differs from the collection's. */
  skipType?: boolean | 'base'
  skipErrors?: boolean
  /** False: properties that hold null are written. */
  skipNulls?: boolean
  /** False: the values that changed properties had before are written, too. */
  skipOriginals?: boolean
  /** Only columns of the class's own table are written. */
  skipUnbounds?: boolean
  /** Columns that never leave the cloud aren't written. */
  skipSecrets?: boolean
  /** Levels of children that are written. */
  childLevel?: number
  replacer?: JsonReplacer
}

/** Everything in the JSON is read unless an option says otherwise. */
export interface JsonReadOptions {
  skipStatus?: boolean
  skipErrors?: boolean
  skipOriginals?: boolean
  childLevel?: number
  replacer?: JsonReplacer
  /**
   * Who answers for the JSON. "own": the application. Without it, a session that serves a phone takes the JSON for the
   * phone's: only what phones may say is read, and saving the document asks for the phone's rights. "cut": the rest has
   * already been removed.
   */
  source?: 'own' | 'cut'
}

const STATES = [
  ['@s.inserted', 'inserted'],
  ['@s.updated', 'updated'],
  ['@s.deleted', 'deleted'],
  ['@s.loaded', 'loaded'],
  ['@s.hidden', 'hidden'],
] as const
const TYPE = '@s.type'
const ERROR = '@s.error'
const PLACE = '@s.place'

export function intoJSON(document: Document, given: JsonOptions): DocumentJson {
  const options = { skipStatus: true, skipNulls: true, skipOriginals: true, childLevel: ALL_LEVELS, ...given }
  const json: DocumentJson = {}
  const { place } = document.intProps
  if (!options.skipStatus) for (const [key, state] of STATES) json[key] = document[state]
  if (!options.skipStatus && place !== undefined) json[PLACE] = place
  const skipsType = options.skipType === 'base' ? tellsClass(document) : options.skipType === true
  if (!skipsType) json[TYPE] = document.schema.className
  if (document.rowError && !options.skipErrors) json[ERROR] = document.rowError
  const { schema, app } = document
  for (const property of schema.properties) {
    if (options.skipUnbounds && !property.isMaster()) continue
    if (options.skipSecrets && isSecret(app.application, schema, property)) continue
    writeProperty(document, property, json, options)
  }
  if (options.childLevel > 0)
    writeChildren(document, json, skipsType ? { ...options, skipType: 'base' } : options)
  return replaceAttributes(document, json, options.replacer)
}

/** Whether a loaded document is nothing but its row: no hook looks at it, and it holds no other documents. */
export function isLikeItsRow({ prototype, schema }: DocumentClass): boolean {
  return (
    !prototype.onInit &&
    !prototype.afterLoad &&
    !prototype.onChange &&
    !schema.properties.some(({ objectType }) => objectType !== undefined)
  )
}

/** What `intoJSON` would give for the document of a row that was just loaded, with its state, class and originals. */
export function rowIntoJSON({ schema }: DocumentClass, session: Session, row: RowValues): DocumentJson {
  // Written out, because the engine takes ten times as long to fill a record that was copied from another.
  const json: DocumentJson = {
    '@s.inserted': false,
    '@s.updated': false,
    '@s.deleted': false,
    '@s.loaded': true,
    '@s.hidden': false,
    '@s.type': schema.className,
  }
  // All rows of a result have the same form. The engine goes through them faster than it finds each property by name.
  for (const name in row) {
    const value = row[name]
    if (isNull(value)) continue
    // Dates and bytes are objects.
    const property = typeof value === 'object' ? schema.getPropDefinition(name) : undefined
    json[name] = property && isText(property) ? property.valueToString(value, session) : value
  }
  return json
}

function tellsClass(document: Document): boolean {
  const { datamap } = document
  return !datamap || datamap.rowClass === document.class
}

function writeProperty(
  document: Document,
  property: DocumentProperty,
  json: DocumentJson,
  options: JsonOptions,
): void {
  const { name } = property
  const value = document.getColumn(name)
  // The database gives a new document what nobody has set.
  const isUnset = value === undefined && document.inserted
  if (!isNull(value) || !(options.skipNulls || isUnset))
    json[name] = written(document, property, value, options)
  const error = document.getError(name)
  if (error && !options.skipErrors) json[`@e.${name}`] = error
  const { originalValues } = document
  if (!options.skipOriginals && originalValues?.has(name))
    json[`@o.${name}`] = written(document, property, originalValues.get(name), {})
}

function written(
  document: Document,
  property: DocumentProperty,
  value: unknown,
  options: JsonOptions,
): unknown {
  if (isNull(value)) return null
  if (value instanceof DataRow) return (value as Document).intoJSON(options)
  return jsonValue(property, value, document.app)
}

function writeChildren(document: Document, json: DocumentJson, options: JsonOptions): void {
  const childLevel = (options.childLevel ?? 0) - 1
  for (const { name } of document.schema.collections) {
    const collection = document.getColl(name, true)
    if (collection && (collection.loaded || collection.length > 0))
      json[name] = collection.intoJSON({ ...options, childLevel })
  }
}

/** Hooks don't run for what is read. */
export function loadFromJSON(document: Document, read: unknown, given: JsonReadOptions): void {
  const isSent = given.source !== 'own' && document.isRemoted()
  const sent = recordOf(read, given)
  const isCut = !isSent || given.source === 'cut'
  const known = isCut ? sent : recordOf(documentPlugin(document.app).cutJson(sent, document.class), given)
  const options: JsonReadOptions = isSent ? { ...given, source: 'cut' } : given
  const json = replaceAttributes(document, known, options.replacer)
  if (isSent) document.intProps.isSent = true
  document.stopEvents()
  try {
    readState(document, json, options)
    // A new document has only what the JSON says. Asking for each property, and for its marks, takes far longer.
    const isBlank = Object.keys(document.values).length === 0
    const hasMarks = Object.keys(json).some((key) => key.startsWith('@') && !key.startsWith('@s.'))
    for (const property of document.schema.properties)
      if (!isBlank || hasMarks || Object.hasOwn(json, property.name))
        readProperty(document, property, json, options)
    if (hasMarks && !options.skipErrors) readUnknownErrors(document, json)
    for (const { name } of document.schema.collections) readChildren(document, name, json, options)
    // JSON from outside must not reach the document's own members.
    for (const [name, value] of Object.entries(json))
      if (!name.startsWith('@') && !(name in document)) document.assignValue(name, value)
    document.markAsChanged()
  } finally {
    document.startEvents()
  }
}

/** JSON can be a text. But what a phone may not say is only cut from records, so no text within them is read. */
export function parsed(read: unknown, { source }: JsonReadOptions): unknown {
  return typeof read === 'string' && source !== 'cut' ? (JSON.parse(read) as unknown) : read
}

function recordOf(read: unknown, options: JsonReadOptions): DocumentJson {
  const json = parsed(read, options)
  if (!isRecord(json)) throw new Error('A document can only be read from a record')
  return json
}

/** Reads the document's state. Whether it has changed follows from its original values. */
function readState(
  document: Document,
  json: DocumentJson,
  { skipStatus, skipErrors }: JsonReadOptions,
): void {
  const { intProps } = document
  const has = (state: string): boolean => !skipStatus && Object.hasOwn(json, `@s.${state}`)
  // The sender has already set the defaults of a new document.
  if (has('inserted')) intProps.inserted = json['@s.inserted'] === true
  if (has('loaded')) document.loaded = json['@s.loaded'] === true
  if (has('deleted')) document.deleted = json['@s.deleted'] === true
  if (has('hidden')) document.hidden = json['@s.hidden'] === true
  if (has('place')) intProps.place = Number(json[PLACE])
  if (!skipErrors && Object.hasOwn(json, ERROR)) document.setError(plainText(json[ERROR]))
}

function readProperty(
  document: Document,
  property: DocumentProperty,
  json: DocumentJson,
  options: JsonReadOptions,
): void {
  const { name } = property
  const has = (key: string): boolean => Object.hasOwn(json, key)
  if (!has(name)) document.assignValue(name, undefined, false)
  else assign(document, property, valueOf(document, property, json[name], options), options)

  const original = `@o.${name}`
  const wasChanged = has(original) && !options.skipOriginals
  document.setOriginalValue(
    name,
    wasChanged ? valueOf(document, property, json[original], options) : document.getColumn(name),
  )
  const error = `@e.${name}`
  if (has(error) && !options.skipErrors) document.setError(plainText(json[error]), name)
}

/** A newer version of the app misses something in columns that this one lacks. Otherwise a refused document would count as saved. */
function readUnknownErrors(document: Document, json: DocumentJson): void {
  const errors = Object.entries(json).flatMap(([key, text]) =>
    key.startsWith('@e.') && !document.schema.columns.has(key.slice('@e.'.length)) ? plainText(text) : [],
  )
  if (errors.length > 0) document.setError([document.rowError, ...errors].filter(Boolean).join('\n'))
}

function valueOf(
  document: Document,
  property: DocumentProperty,
  value: unknown,
  options: JsonReadOptions,
): unknown {
  const { app } = document
  if (isNull(value)) return null
  if (property.objectType) {
    const DocumentOfType = findDocumentClass(app.application, property.objectType)
    if (!DocumentOfType) throw new Error(`Class ${property.objectType} not found`)
    return fromJSON(DocumentOfType, app, value, options)
  }
  return readValue(property, value, app)
}

/** Puts a document into a property. One that is there already takes the new values. */
function assign(
  document: Document,
  { name }: DocumentProperty,
  value: unknown,
  options: JsonReadOptions,
): void {
  const known = document.getColumn(name)
  if (known instanceof DataRow && value instanceof DataRow)
    (known as Document).copyFrom(value as Document, { childLevel: (options.childLevel ?? ALL_LEVELS) - 1 })
  else document.assignValue(name, value)
}

function readChildren(document: Document, name: string, json: DocumentJson, options: JsonReadOptions): void {
  const { childLevel = ALL_LEVELS } = options
  if (childLevel <= 0 || !Object.hasOwn(json, name)) return
  document.getColl(name).loadFromJSON(json[name], { ...options, childLevel: childLevel - 1 })
}

/** `receiver`: the class that the document must belong to. Without it any class will do. */
export function fromJSON<D extends Document>(
  receiver: DocumentClass<D> | undefined,
  session: Session,
  read: unknown,
  options: JsonReadOptions = {},
): D {
  const json = recordOf(read, options)
  const { replacer } = options
  const named = receiver && replacer ? replaceAttributes(new receiver(session), json, replacer) : json
  const document = new (classOf(receiver, session, named[TYPE]))(session)
  document.loadFromJSON(json, options)
  return document
}

function classOf<D extends Document>(
  receiver: DocumentClass<D> | undefined,
  session: Session,
  type: unknown,
): DocumentClass<D> {
  const isAny = !receiver || receiver.schema.className === 'Document'
  if (isNull(type) || type === receiver?.schema.className) {
    if (isAny) throw new Error('Class not defined')
    return receiver
  }
  // Whoever checks what a phone may do with the class only reads texts.
  const found = typeof type === 'string' ? findDocumentClass(session.application, type) : undefined
  if (!found) throw new Error(`Class ${plainText(type)} not found`)
  if (!isAny && !(found.prototype instanceof receiver))
    throw new Error(`Class ${plainText(type)} not extend ${receiver.schema.className}`)
  return found as unknown as DocumentClass<D>
}

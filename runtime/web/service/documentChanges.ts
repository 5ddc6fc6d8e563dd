// Answers programs that insert, change and delete documents, and that call their operations.

import { isNull, isRecord } from '../../../common/values'
import type { CallDescription, SentType } from '../../documents/callDescription'
import { Collection } from '../../documents/collection'
import { Document } from '../../documents/document'
import { documentPlugin } from '../../documents/documentPlugin'
import { DocumentProperty } from '../../documents/documentProperty'
import { ALL_LEVELS } from '../../documents/levels'
import type { WebApiAnswer } from '../../documents/rights'
import type { Session } from '../../session/session'
import type { Asked } from './asked'
import { readDocument, readValue, writeDocument, writeValue } from './documentBody'
import type { Body } from './documentBody'
import { findDocument, levelsOf, loadByKey } from './documentLoads'
import { typeOf } from './metadata'
import { describedClass } from './openClasses'
import type { OpenClass } from './openClasses'
import { readOptions } from './queryOptions'
import type { QueryOptions } from './queryOptions'
import { serviceError } from './serviceErrors'

/**
 * Rights are checked twice: for the class in the address before anything is read, then for the
 * class that the body chooses, since classOf may give another one. A key in the address is
 * refused, because the new document's key comes from its body or from saving.
 */
export async function insertDocument(asked: Asked, addressed: OpenClass): Promise<WebApiAnswer> {
  mustAllow(asked, addressed, 'insert')
  if (asked.resource.key !== undefined) throw serviceError('unexpectedKeyPredicate')
  const options = readOptions(asked.resource.options, addressed, asked.session)
  const open = addressed.classOf(asked.readBody())
  mustAllow(asked, open, 'insert')
  const document = new open.documentClass(asked.session)
  // Set before the body is read, because readDocument takes key values only for inserted documents
  // and would skip them otherwise.
  document.inserted = true
  await change(document, asked, open, options)
  // Built after the save, so that it names the document by the keys it holds then.
  const headers = { location: asked.addressOf(document, open) }
  return { ...(await answerSaved(asked, open, document, { status: 201, options })), headers }
}

/**
 * Serves partial and whole updates alike; change tells them apart by the method. As with
 * inserting, the class that the body chooses needs the right too, and it is the one in which the
 * document is looked up.
 */
export async function updateDocument(asked: Asked, addressed: OpenClass): Promise<WebApiAnswer> {
  mustAllow(asked, addressed, 'update')
  // Nobody waits for the database to hear that the body is missing.
  const open = addressed.classOf(asked.readBody())
  mustAllow(asked, open, 'update')
  const options = readOptions(asked.resource.options, addressed, asked.session)
  const document = await findDocument(asked, open)
  await change(document, asked, open, options)
  return answerSaved(asked, open, document, { status: 200, options })
}

/**
 * Has no body to read, so it goes past change and stores directly.
 */
export async function deleteDocument(asked: Asked, open: OpenClass): Promise<WebApiAnswer> {
  mustAllow(asked, open, 'delete')
  const levels = levelsOf(readOptions(asked.resource.options, open, asked.session))
  // The same number of levels is loaded and then marked as deleted, so the mark finds its children
  // in memory. Without options for children it is 0, and the document alone is marked.
  const document = await findDocument(asked, open, levels)
  document.setDeleted(true, levels)
  await store(document)
  return { status: 204 }
}

function mustAllow({ method }: Asked, { rights }: OpenClass, right: 'insert' | 'update' | 'delete'): void {
  if (!rights[right]) throw serviceError('notAllowedMethod', method)
}

/**
 * Brings the body into the document and saves it. With PUT, properties that the body lacks are
 * emptied and children missing from a list it sends are deleted, down to the levels of the
 * options; with other methods they stay as they are.
 */
async function change(
  document: Document,
  asked: Asked,
  open: OpenClass,
  options: QueryOptions,
): Promise<void> {
  await readDocument(document, asked.readBody(), open, asked.method === 'PUT', levelsOf(options))
  // A body that changes nothing causes no save, yet the caller still answers with success.
  if (document.isModified()) await store(document)
}

async function store(document: Document): Promise<void> {
  // All levels are saved, because readDocument may have changed, added or deleted children at any
  // depth of the body.
  const isStored = await documentPlugin(document.app).remoteSave(document, { childLevel: ALL_LEVELS })
  if (!isStored) throw serviceError('notValid', document.getDocErrors().trim())
}

/** The document as it is now, with what the database adds from others. */
async function answerSaved(
  asked: Asked,
  open: OpenClass,
  saved: Document,
  { status, options }: { status: number; options: QueryOptions },
): Promise<WebApiAnswer> {
  // This replaces the caller's status: an insert with "return=minimal" gives 204 instead of 201,
  // but still gets its location header.
  if (asked.preference('return') === 'minimal') return { status: 204 }
  const hasChildren = Object.keys(asked.readBody()).some((name) => open.children.has(name))
  const key = Object.fromEntries(
    open.keys.map((property) => {
      // Dates become text in the form of their property before they go into the condition of the
      // load; other values go as they are.
      const value = saved.getColumn(property.name)
      return [property.name, value instanceof Date ? property.valueToString(value, saved.app) : value]
    }),
  )
  // Children that the program has sent come back even if it didn't ask for them: a body with a
  // list and no expand option gives max(0, 1) = 1.
  const childLevel = Math.max(levelsOf(options), hasChildren ? 1 : 0)
  // If the load finds nothing, the answer is written from the document in memory, so a change that
  // is already stored isn't reported as missing.
  const document = (await loadByKey(asked.session, open, key, childLevel)) ?? saved
  const form = { ...asked.form, ...options }
  return {
    status,
    body: { ...asked.context(`${open.name}/$entity`), ...writeDocument(document, open, form) },
  }
}

// --- Operations ---

/** Calls an operation of the class, or of the document that the address names. */
export async function callOperation(asked: Asked, open: OpenClass, name: string): Promise<WebApiAnswer> {
  const { session, method, resource } = asked
  const isOfDocument = resource.key !== undefined
  const calls = isOfDocument ? open.methods : open.operations
  // The name comes from the address, so only own members count; an inherited one such as
  // "constructor" must not pass for an operation.
  const call = Object.hasOwn(calls, name) ? calls[name] : undefined
  if (!call) throw serviceError('unknownMethod', name)
  if (method !== 'POST') throw serviceError('wrongMethod', name)
  // Arguments are read before the document is loaded, so that wrong ones fail without asking the
  // database for it.
  const args = await readArguments(asked, call)
  const target = isOfDocument ? await findDocument(asked, open) : open.documentClass
  // A class needs the session as its first argument, while a document already belongs to one.
  const result: unknown = await (target instanceof Document
    ? target.rfc(name, args, { loadRemotely: true })
    : target.rfc(session, name, args))
  // An operation that describes no result gives 204 even when it returned something.
  if (isNull(result) || !call.returns) return { status: 204 }
  return {
    status: 200,
    body: { ...asked.context(typeOf(call.returns)), ...writeResult(asked, result, call.returns) },
  }
}

/**
 * Turns the named values of the body into a list in the order of the description, whatever order
 * the program used. One that wasn't sent becomes null, an unknown name is refused, and names with
 * "@" are ignored as annotations.
 */
function readArguments(asked: Asked, { takes = {} }: CallDescription): Promise<unknown[]> {
  const sent = asked.hasBody ? asked.readBody() : {}
  for (const name of Object.keys(sent))
    if (!Object.hasOwn(takes, name) && !name.includes('@')) throw serviceError('unknownParameter', name)
  return Promise.all(
    Object.entries(takes).map(([name, type]) => readArgument(asked.session, name, sent[name], type)),
  )
}

async function readArgument(
  session: Session,
  name: string,
  value: unknown,
  type: SentType,
): Promise<unknown> {
  if (isNull(value)) return null
  // The property belongs to no class; it only lends readValue the type and name for converting and
  // for the error.
  if (typeof type === 'string')
    return readValue(value, new DocumentProperty(undefined, { name, type }), session, 'badValueParameter')
  const open = classNamed(session, type)
  const read = async (body: unknown): Promise<Document> => {
    if (!isRecord(body)) throw serviceError('badValueParameter', name, JSON.stringify(body))
    const form = open.classOf(body)
    const document = new form.documentClass(session)
    // Lets readDocument take the keys from the body as well. The document is only handed to the
    // operation; nothing here saves it.
    document.inserted = true
    await readDocument(document, body, form)
    return document
  }
  if ('document' in type) return read(value)
  // A list may stand alone, or as the value of a record.
  const items = isRecord(value) ? value.value : value
  if (!Array.isArray(items)) throw serviceError('badValueParameter', name, JSON.stringify(value))
  const list = new Collection(session, open.documentClass)
  // One after the other, so that the list keeps the order in which the items were sent.
  for (const item of items) list.add(await read(item))
  return list
}

/**
 * Plain values and lists are wrapped in a record under "value", while a document is written as the
 * record itself.
 */
function writeResult({ session, form }: Asked, result: unknown, type: SentType): Body {
  if (typeof type === 'string')
    return { value: writeValue(result, new DocumentProperty(undefined, { name: '', type }), session) }
  const open = classNamed(session, type)
  if (result instanceof Document) return writeDocument(result, open, form)
  // The operation contradicts its own description, which is no mistake of the program, so this is
  // a plain error and not a service error.
  if (!(result instanceof Collection)) throw new Error('The operation gives something else than it says')
  return { value: Array.from(result, (document) => writeDocument(document, open, form)) }
}

function classNamed({ application }: Session, type: Exclude<SentType, string>): OpenClass {
  const name = 'list' in type ? type.list : type.document
  const found = describedClass(application, name)
  if (!found) throw new Error(`Class ${name} not found`)
  return found
}

// Speaks with a service on the web that keeps documents: a class is a path, a document that path with its keys, and each
// change a request. Other ways to speak derive from this one and replace single steps.

import { isNull, isRecord } from '../../../common/values'
import { plainText } from '../../../common/texts'
import { documentLists } from '../../values/runtime'
import type { DataType } from '../../values/convert'
import { fits } from '../../dataMaps/searching/criteria'
import { Collection } from '../../documents/collection'
import type { CollectionLoadOptions } from '../../documents/collection'
import type { SentType } from '../../documents/callDescription'
import { Document } from '../../documents/document'
import { findDocumentClass } from '../../documents/documentClasses'
import type { DocumentClass } from '../../documents/documentClass'
import type { DocumentProperty } from '../../documents/documentProperty'
import { endpointOf } from '../../documents/endpoints'
import type { EndpointCall, EndpointRequest, EndpointSettings } from '../../documents/endpoints'
import type { RemoteSide } from '../../documents/documentPlugin'
import type { JsonAttribute, JsonReplacer } from '../../documents/json/jsonReplacer'
import { ALL_LEVELS } from '../../documents/levels'
import type { DocumentSaveOptions } from '../../documents/saving/documentSaving'
import { noteStored } from '../../documents/saving/edits'
import { childDocuments } from '../../documents/tree/childCollections'
import { toError } from '../../errors/exceptions'
import { StatusError } from '../../errors/statusError'
import type { Session } from '../../session/session'
import { criteriaOf } from './odataFilter'

/**
 * The kinds of load that remoteLoad and loadFirst tell apart: one by the values of a template, one
 * for the children of a parent, and the rest.
 */
const { loadTypes } = documentLists

export type Json = Record<string, unknown>

/**
 * An answer once send() has read it. Statuses of 400 and more arrive here only if the caller of
 * send() expected them; otherwise they were thrown.
 */
export interface EndpointAnswer {
  /**
   * Zero when the answer came without a status.
   */
  readonly status: number
  readonly headers: Readonly<Record<string, string>>
  /** The value that came as JSON, or the text. */
  readonly body: unknown
}

/** Documents that have come, and how to get the next ones. */
export interface Batch {
  readonly documents: readonly Document[]
  /**
   * Goes to loadNext as it stands, absolute or relative. Without it the loop in remoteLoad ends;
   * the readBatch of this class sets none.
   */
  readonly next?: string | undefined
  /** The number of all. */
  readonly count?: number | undefined
}

/**
 * What callRequest gets to build its request. remoteCall fills it after it has found the method in
 * the settings and made sure of the key.
 */
export interface Called {
  readonly documentClass: DocumentClass
  /** That of the document. Empty: the class itself is called. */
  readonly key: string
  readonly method: string
  /**
   * The entry of the settings for this method: `takes` names the parameters in their order,
   * `returns` the type of the result.
   */
  readonly call: EndpointCall
}

/** What a value is read and written by. */
export type ValueForm = Partial<Pick<DocumentProperty, 'datatype' | 'maxlength' | 'valueList'>>

/** Many services leave out what is zero at the end. */
const SHORTER_MOMENTS = ['YYYY-MM-DDTHH:mm:ssZ', 'YYYY-MM-DDTHH:mmZ']

/**
 * remoteLoad, remoteSave and remoteCall are the ways in. Each builds a request from pathOf and
 * keyOf, lets the protected steps complete it, and hands it to send(), which throws on failure.
 * The flags below decide how much work is left to this side: what the service doesn't sort is
 * filtered and sorted in loadFirst, and what it doesn't take as a tree is saved document by
 * document.
 */
export class RestEndpoint implements RemoteSide {
  /** New documents are sent with all their children at once. */
  protected readonly sendsTrees: boolean = false
  /** The service sorts what it sends. */
  protected readonly sorts: boolean = false
  /** The service only sends what the filters of the list want. */
  protected readonly filters: boolean = false
  /**
   * Used in both directions. A type that stands here is written as text in this format by
   * writeValue and read by it in readValue. If a derived class drops an entry, writeValue passes
   * values of that type on unchanged, except for the types it always turns into text.
   */
  protected readonly formats: Partial<Record<DataType, string>> = {
    da: 'YYYY-MM-DD',
    dt: 'YYYY-MM-DDTHH:mm:ss.SSSZ',
    ti: 'HH:mm:ss.SSS',
  }
  /** For each list, what has come too much for its last page, how to get more, and the page that begins there. */
  private readonly rests = new WeakMap<Collection, Batch & { readonly page: number }>()

  constructor(
    protected readonly session: Session,
    protected readonly settings: EndpointSettings,
  ) {}

  // --- Loading ---

  async remoteLoad(collection: Collection, options: CollectionLoadOptions): Promise<Collection> {
    const documentClass = collection.rowClass
    // Path, keys and names are all derived from the class, so nothing can be asked without one.
    if (!documentClass) throw new Error('A list without a class has no service')
    const { page = 0, loadType } = options
    const found = new Collection(this.session, documentClass)
    // Without paging the page has no end: the loop below follows the links until there are none,
    // and the slices keep everything.
    const size = collection.dataPagingMode ? collection.dataPageSize : Infinity
    // Only a rest that begins at exactly the wanted page is used. Page 0 is asked for anew each
    // time, so a reload never shows what was kept from before.
    const rest = this.rests.get(collection)
    // Somebody may go to a page far away, or come back to one that the list has let go.
    let batch: Batch =
      page > 0 && rest?.page === page ? rest : await this.loadFirst(collection, documentClass, options)
    // Must come before the loop, which builds new batches without a count. A count that the
    // options already hold is kept, and later pages bring none.
    options.pagingCount ??= page > 0 ? undefined : batch.count
    // The service may send fewer at a time than the page has.
    while (batch.documents.length < size && batch.next) {
      const { documents, next } = await this.loadNext(batch.next, documentClass)
      batch = { documents: [...batch.documents, ...documents], next }
    }
    // With a page size of 10, 25 documents for page 0 give 10 to the list and keep 15 for page 1.
    // Loading page 1 then takes 10 of those without a request and keeps 5 for page 2.
    this.rests.set(collection, { documents: batch.documents.slice(size), next: batch.next, page: page + 1 })
    for (const document of batch.documents.slice(0, size)) found.add(document)
    // When one document was wanted and isn't there, the empty list goes back without being marked
    // as loaded. For the other kinds of load an empty list is a valid result and is marked.
    if (loadType === loadTypes.load && found.length === 0) return found
    found.loaded = true
    return found
  }

  /**
   * Takes one of three ways: a single document by its key, a batch that the service has sorted, or
   * all documents, which are then filtered, sorted and cut here.
   */
  private async loadFirst(
    collection: Collection,
    documentClass: DocumentClass,
    options: CollectionLoadOptions,
  ): Promise<Batch> {
    const request = this.request('GET', this.pathOf(documentClass), collection)
    // The template gives a key only if each key property has a value. Otherwise this is false or
    // undefined and the list is asked for.
    const key = options.loadType === loadTypes.load && this.keyOf(collection.getDocTemplate(false))
    if (key) {
      request.path += key
      this.addLevel(request, options.childLevel)
      // A missing document is no failure here but an empty result. Other statuses from 400 on
      // still throw.
      const answer = await this.send(request, [404])
      const documents = answer.status === 404 ? [] : [this.readDocument(documentClass, answer.body)]
      return { documents }
    }
    // Has to come before addQuery and criteriaOf, since both get the collection whose filters this
    // sets.
    if (options.loadType === loadTypes.loadChildCollection) this.nameChildren(request, collection)
    this.addQuery(request, collection, options)
    const batch = this.readBatch(await this.send(request), documentClass)
    // The batch stays as it came, with its link and its count, so remoteLoad can go on from there.
    if (this.sorts) return batch
    // If the service has filtered, nothing is left to check. If not, the filters of the list and
    // the condition of this load both count; a missing one adds nothing.
    const criteria = this.filters ? [] : [criteriaOf(collection, documentClass), options.where]
    const all = criteria.flatMap((one) => one ?? [])
    // The order of steps matters: the start and the count refer to documents that fit, in sorted
    // order, so the cut comes last.
    const sorted = batch.documents
      .filter((document) => fits(collection, { all }, document))
      .toSorted((one, other) => collection.compareRows(one, other))
    return {
      documents: sorted.slice(this.startOf(collection, options)),
      count: collection.dataPagingPreCount ? sorted.length : undefined,
    }
  }

  /** How many documents come before the wanted ones. */
  protected startOf({ dataPageSize }: Collection, { page = 0, offset = 0 }: CollectionLoadOptions): number {
    // Page 2 with 10 documents each begins at 20. The offset counts only for page 0: with an
    // offset of 5 the result begins at 5.
    return page > 0 ? page * dataPageSize : offset
  }

  private async loadNext(link: string, documentClass: DocumentClass): Promise<Batch> {
    const { url } = this.settings
    // The slash at the end keeps the last part of the url when the link is relative: below `/api`,
    // `orders?skip=20` becomes `/api/orders?skip=20`. Without it, `api` would be replaced. Steps
    // such as `..` are resolved here too, before the comparison below.
    const next = new URL(link, `${url}/`).href
    // Another server must not get the password.
    if (next !== url && !next.startsWith(`${url}/`) && !next.startsWith(`${url}?`))
      throw new Error('The service sends us to another address for the next documents')
    // send() puts the url in front again, so only what follows it may stand in the path. A query
    // of the link stays part of the path.
    const request = this.request('GET', next.slice(url.length), documentClass)
    return this.readBatch(await this.send(request), documentClass)
  }

  /** Asks only for the children of their parent. */
  protected nameChildren(_request: EndpointRequest, collection: Collection): void {
    const { parent, index } = collection
    const definition = index === undefined ? undefined : parent?.schema.getCollDefinition(index)
    // Without a pair of keys no filter would be set, and the documents of all parents would come.
    if (!parent || !definition?.pks.length) throw new Error('Unable to load the collection')
    // The two key lists belong together by position: the first foreign key gets the value of the
    // first key of the parent.
    for (const [i, fk] of definition.fks.entries()) {
      // A filter left from an earlier load would otherwise stay next to the new one. This changes
      // the list itself, not a copy.
      collection.clearFilters(fk)
      collection.addFilter(fk, parent.getColumn(definition.pks[i]!), false, false)
    }
  }

  /** Says which documents are wanted. This service always sends all. */
  protected addQuery(
    _request: EndpointRequest,
    _collection: Collection,
    _options: CollectionLoadOptions,
  ): void {}

  /**
   * A step for services that can be told how deep to go. It is called when one document is loaded
   * by key and before each save.
   */
  protected addLevel(_request: EndpointRequest, _childLevel: number | undefined): void {}

  protected readBatch({ body }: EndpointAnswer, documentClass: DocumentClass): Batch {
    // Three shapes are understood: a bare array, a record with `rows`, or one with `value`. If
    // both names are there, `rows` wins.
    const rows = isRecord(body) ? (body.rows ?? body.value) : body
    if (!Array.isArray(rows)) throw new Error('The service has sent no list of documents')
    return { documents: rows.map((row: unknown) => this.readDocument(documentClass, row)) }
  }

  // --- Saving ---

  async remoteSave(document: Document, { childLevel = ALL_LEVELS }: DocumentSaveOptions): Promise<boolean> {
    // A new tree goes out as one request. A new document that was deleted again doesn't take this
    // way, since the phases below send nothing for it.
    if (document.inserted && !document.deleted && this.sendsTrees)
      return this.saveDocument(document, childLevel)
    // Parents are there before their children, and go after them.
    for (const phase of ['inserted', 'updated', 'deleted'] as const)
      if (!(await this.savePhase(document, phase, childLevel))) return false
    return true
  }

  private async savePhase(
    document: Document,
    phase: 'inserted' | 'updated' | 'deleted',
    childLevel: number,
  ): Promise<boolean> {
    const { inserted, deleted, updated } = document
    // At most one of these is true. A document that is both new and deleted is due in no phase,
    // because the service has never heard of it.
    const isDue = {
      inserted: inserted && !deleted,
      updated: updated && !inserted && !deleted,
      deleted: deleted && !inserted,
    }
    // Children go on their own within the same phase, hence level 0. A document that isn't due
    // counts as a success, so that its children still get their turn.
    const own = async (): Promise<boolean> => !isDue[phase] || (await this.saveDocument(document, 0))
    const children = async (): Promise<boolean> => {
      // Each step down uses up one level: with a childLevel of 1 the children are saved, but not
      // their children.
      if (childLevel <= 0) return true
      // The service never gets a new document that was deleted again, nor what is new below it.
      const due = childDocuments(document).filter((child) => !(inserted && deleted && child.inserted))
      // Siblings are sent at the same time. All of them are waited for, even if one returns false,
      // and one false makes the result false.
      const saves = due.map((child) => this.savePhase(child, phase, childLevel - 1))
      return (await Promise.all(saves)).every(Boolean)
    }
    // The second half runs only if the first succeeded: children of a parent that couldn't be
    // created aren't sent, and a parent whose children couldn't be deleted stays.
    return phase === 'deleted' ? (await children()) && own() : (await own()) && children()
  }

  private async saveDocument(document: Document, childLevel: number): Promise<boolean> {
    const { inserted, deleted } = document
    const path = this.pathOf(document.class)
    const key = this.keyOf(document)
    // Gathered before the request, so that only documents that belonged to the tree when it was
    // sent are noted as stored.
    const parts = document.getAllDocuments(childLevel)
    // The user may go on changing it. What was sent is what the service has.
    const sent = document.intoJSON({
      childLevel,
      skipNulls: false,
      skipErrors: true,
      replacer: leaveOutDeleted,
    })
    const request = this.request(deleted ? 'DELETE' : inserted ? 'POST' : 'PUT', path, document)
    try {
      if (!inserted && !key) throw new Error('A document without a key can’t be found again')
      // A new document is posted to the path of its class. The others are addressed by the key
      // that the service knows, even if the key has just been changed here.
      if (!inserted) request.path += key
      if (!deleted) request.body = this.writeDocument(document, { childLevel, isUpdate: !inserted })
      this.addLevel(request, childLevel)
      // Comes last, when path and body are complete, so a derived class can still change either.
      this.completeSave(request, document)
      const answer = await this.send(request)
      // Reached only if send() didn't throw. After a failure the documents keep their state of
      // unsaved changes.
      for (const part of parts) {
        part.clearErrors()
        noteStored(part)
      }
      // What the service says wins over what was sent: `{ id: null, name: 'A' }` and an answer of
      // `{ id: 7 }` load as id 7 and name A.
      if (!deleted)
        document.loadFromJSON({ ...sent, ...this.readSaved(answer, document) }, { source: 'own', childLevel })
      // The service may have made the key.
      if (inserted) document.reconnectFK(ALL_LEVELS)
      return true
    } catch (error) {
      // The failure doesn't go up as an exception. It stands on the document, and the false ends
      // the phases in remoteSave.
      document.setError(error instanceof Error ? error.message : plainText(error))
      return false
    }
  }

  protected completeSave(_request: EndpointRequest, _document: Document): void {}

  /** What the service says of a saved document. This one says nothing. */
  protected readSaved(_answer: EndpointAnswer, _document: Document): Json {
    return {}
  }

  // --- Calls ---

  async remoteCall(
    target: Document | DocumentClass,
    method: string,
    args: readonly unknown[],
  ): Promise<unknown> {
    const documentClass = target instanceof Document ? target.class : target
    // Only methods listed in the settings of the class can be called. The settings also say how to
    // convert what goes out and comes back.
    const call = this.settingsOf(documentClass)?.calls?.[method]
    if (!call) throw new Error(`Invalid method ${method}`)
    const takes = Object.entries(call.takes ?? {})
    // Arguments get their names by position. Fewer are allowed, and the missing ones are left out
    // of the body: one argument for `{ a, b }` sends only `a`.
    if (args.length > takes.length) throw new Error(`Too many parameters: expected at most ${takes.length}`)
    const values = takes
      .slice(0, args.length)
      .map(([name, type], i) => [name, this.writeArgument(name, args[i], type)] as const)
    // An empty key addresses the class, undefined means a document that can't be addressed. That
    // is why the check below compares with undefined.
    const key = target instanceof Document ? this.keyOf(target) : ''
    if (key === undefined) throw new Error('A document without a key can’t be found again')
    const request = this.callRequest({ documentClass, key, method, call }, Object.fromEntries(values))
    const answer = await this.send({ ...request, subject: target })
    // Status 204 has no content to read, and without a declared type the body is ignored.
    return answer.status === 204 || !call.returns ? null : this.readResult(answer.body, call.returns)
  }

  protected callRequest({ documentClass, key, method }: Called, values: Json): EndpointRequest {
    // A method `approve` of a document with key 12 goes to `/Order/12/approve`, of the class
    // itself to `/Order/approve`. Without arguments the body is an empty record.
    return { ...this.request('POST', `${this.pathOf(documentClass)}${key}/${method}`), body: values }
  }

  private writeArgument(name: string, value: unknown, type: SentType): unknown {
    if (typeof type === 'string') return this.writeValue(value, { datatype: type })
    if (isNull(value)) return null
    const isFit = 'list' in type ? value instanceof Collection : value instanceof Document
    if (!isFit) throw new Error(`Type mismatch for parameter '${name}'`)
    // Without options this writes the document with all levels of children and each property that
    // has a value, changed or not.
    if (value instanceof Document) return this.writeDocument(value, {})
    const documents = value as Collection
    return this.writeList(
      Array.from(documents, (document) => this.writeDocument(document, {})),
      documents.getRowClass() as unknown as DocumentClass,
    )
  }

  protected writeList(documents: readonly Json[], _documentClass: DocumentClass): unknown {
    // The same shape that readBatch understands.
    return { rows: documents }
  }

  protected readResult(body: unknown, type: SentType): unknown {
    if (typeof type === 'string') {
      // A single value may stand in a record.
      const isHeld = type !== 'j' && isRecord(body)
      // `{ value: 5 }` is read as 5 for a plain type. For `j` the record is itself the value and
      // stays whole.
      return this.readValue(isHeld ? body.value : body, { datatype: type })
    }
    const name = 'list' in type ? type.list : type.document
    const documentClass = findDocumentClass(this.session.application, name)
    if (!documentClass) throw new Error(`Class ${name} not found`)
    if ('document' in type) return this.readDocument(documentClass, body)
    const list = new Collection(this.session, documentClass)
    // readBatch expects an answer, so one is put around the body. This way a derived class that
    // reads lists differently does so for results too.
    const { documents } = this.readBatch({ status: 200, headers: {}, body }, documentClass)
    for (const document of documents) list.add(document)
    list.loaded = true
    return list
  }

  // --- Names ---

  protected settingsOf({ schema }: DocumentClass): EndpointSettings | undefined {
    // These belong to the class asked for and give its resource, names and calls. The url and the
    // hooks come from `settings` of this endpoint.
    return endpointOf(this.session, schema)
  }

  protected pathOf(documentClass: DocumentClass): string {
    const { schema } = documentClass
    const parts = [schema.package, this.settingsOf(documentClass)?.resource ?? schema.className]
    // Package `shop.sales` and class `Order` give `/shop/sales/Order`. A resource replaces only
    // the class name, and an empty part leaves no slash behind.
    return parts.flatMap((part) => (part ? [`/${part.replaceAll('.', '/')}`] : [])).join('')
  }

  /** What follows the path of the class. Nothing when a key has no value. */
  protected keyOf(document: Document): string | undefined {
    // Keys `A/1` and 7 give `/A%2F1/7`. Without the encoding the slash within the key would look
    // like a further step of the path.
    return this.keysOf(document)
      ?.map((key) => `/${encodeURIComponent(plainText(key))}`)
      .join('')
  }

  /** The keys by which the service knows the document. A new value may be the key of another one. */
  protected keysOf(document: Document): unknown[] | undefined {
    const valueOf = (name: string): unknown =>
      document.loaded ? document.getOriginalValue(name) : document.getColumn(name)
    const keys = document.schema.keys.map((key) => this.writeValue(valueOf(key.name), key))
    // A class without keys must not give an empty list: joined, it would be the path of the class
    // itself, and a call meant for a document would reach the class.
    return keys.length === 0 || keys.some(isNull) ? undefined : keys
  }

  protected nameOf(documentClass: DocumentClass, { name, tag }: DocumentProperty): string {
    // The settings come first, then the tag, then the own name. Writing and reading both ask here,
    // so a name changed for one direction holds for the other.
    return this.settingsOf(documentClass)?.names?.[name] ?? tag ?? name
  }

  // --- Documents and values as the service writes them ---

  protected writeDocument(
    document: Document,
    { childLevel = ALL_LEVELS, isUpdate = false }: { childLevel?: number; isUpdate?: boolean },
  ): Json {
    const replacer: JsonReplacer = (object, attribute) => {
      // Comes first because it finds the collection by its name here, and the next step may rename
      // the attribute.
      leaveOutDeleted(object, attribute)
      this.writeAttribute(object, attribute, isUpdate)
    }
    return document.intoJSON({ childLevel, skipNulls: false, skipErrors: true, replacer })
  }

  /** `isUpdate`: only what has changed is sent. */
  protected writeAttribute(object: Document | Collection, attribute: JsonAttribute, isUpdate: boolean): void {
    // Collections of children, and names that are no property, pass through unchanged.
    const property = object instanceof Document && object.schema.getPropDefinition(attribute.name)
    if (!property) return
    const value = object.getColumn(property.name)
    // What has no value yet gets that of the service.
    const isLeftOut = value === undefined || (isUpdate && !object.originalValues?.has(property.name))
    // Null is a value and is sent, so a field can be emptied; only undefined is left out. In an
    // update, a property without an entry in originalValues counts as unchanged.
    if (property.objectType || isLeftOut) attribute.name = ''
    else {
      attribute.value = this.writeValue(value, property)
      attribute.name = this.nameOf(object.class, property)
    }
  }

  protected readDocument(documentClass: DocumentClass, body: unknown): Document {
    if (!isRecord(body)) throw new Error('The service has sent no document')
    const document = documentClass.fromJSON(this.session, body, {
      replacer: (object, attribute) => this.readAttribute(object, attribute),
      source: 'own',
    })
    // From now on keysOf takes the original values of these documents, and the children count as
    // loaded like their parent.
    for (const part of document.getAllDocuments()) part.loaded = true
    return document
  }

  /** Gives an attribute of the service its name here. */
  protected readAttribute(object: Document | Collection, attribute: JsonAttribute): void {
    if (!(object instanceof Document)) return
    // The reverse of nameOf: looks for the property that would be written under this name. An
    // attribute that matches none keeps its name and value.
    const property = object.schema.properties.find(
      (known) => this.nameOf(object.class, known) === attribute.name,
    )
    if (!property) return
    attribute.name = property.name
    attribute.value = this.readValue(attribute.value, property)
  }

  protected writeValue(value: unknown, { datatype }: ValueForm): unknown {
    if (isNull(value)) return null
    // Dates and times have a format and become text, as do `bl`, `j` and `id`. Numbers and plain
    // texts go into the JSON unchanged.
    const format = datatype && this.formats[datatype]
    const isText = format !== undefined || ['bl', 'j', 'id'].includes(datatype ?? '')
    if (!isText) return value
    return this.session.locale.convertValue(value, {
      dstDT: datatype === 'id' ? 'id' : 'vc',
      srcDT: datatype,
      format,
      maxLength: 36,
    })
  }

  protected readValue(value: unknown, { datatype, maxlength }: ValueForm): unknown {
    const own = datatype && this.formats[datatype]
    // For moments several formats are offered, the own one first, so `10:15:30Z` without
    // milliseconds can still be read.
    const format = own && datatype === 'dt' ? [own, ...SHORTER_MOMENTS] : own
    return this.session.locale.convertValue(value, { dstDT: datatype, maxLength: maxlength, format })
  }

  // --- Requests ---

  protected request(method: string, path: string, subject?: object): EndpointRequest {
    // Query and headers are new objects for each request, so later steps and hooks can add to
    // them.
    return { method, path, query: [], headers: {}, ...(subject && { subject }) }
  }

  /** `expected`: statuses that are no failures. */
  protected async send(request: EndpointRequest, expected: readonly number[] = []): Promise<EndpointAnswer> {
    const { settings } = this
    const { url, authentication } = settings
    // Awaited before the request is taken apart, so what the hook changes in path, query, headers
    // or body is still sent.
    await settings.beforeRequest?.(request)
    const { method, path, query, headers, body } = request
    // A link to the next documents may bring its own query: `/Order?skip=20` with `top=10`
    // continues with `&`. The parts are joined as they are, so they must be encoded already.
    const separator = path.includes('?') ? '&' : '?'
    const address = query.length > 0 ? `${url}${path}${separator}${query.join('&')}` : url + path
    const answer = await this.session.fs.url(address).request(method, {
      headers,
      ...(authentication && { authentication }),
      ...(body !== undefined && { body: JSON.stringify(body), bodyType: 'application/json' }),
    })
    // Runs before any failure is thrown, so the hook sees failed answers as well.
    await settings.afterRequest?.(answer, request)
    if (answer.error) throw answer.error
    const text = typeof answer.body === 'string' ? answer.body : ''
    const isJson = /^application\/json\b/i.test(answer.headers?.['content-type'] ?? '')
    const read = isJson ? readJson(text) : text
    const { status = 0 } = answer
    // The body has been read by now, because the message of the error comes from it.
    if (status >= 400 && !expected.includes(status))
      throw new StatusError(this.readError(read, status), status)
    return { status, headers: answer.headers ?? {}, body: read }
  }

  protected readError(body: unknown, status: number): string {
    // An empty answer with status 404 gives `Error 404`. A text is used as it is, other values as
    // JSON.
    if (body === '') return `Error ${status}`
    return typeof body === 'string' ? body : JSON.stringify(body)
  }
}

/** Children that were deleted before the service has got them. */
function leaveOutDeleted(object: Document | Collection, attribute: JsonAttribute): void {
  if (!(object instanceof Document) || !object.schema.getCollDefinition(attribute.name)) return
  // The written array and the rows are matched by position: if the second of three rows is
  // deleted, entries 0 and 2 stay. This needs both in the same order.
  const { rows } = object.getColl(attribute.name)
  attribute.value = (attribute.value as readonly unknown[]).filter((_, i) => rows[i]?.deleted !== true)
}

function readJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch (error) {
    // Says where the failure arose and keeps the original error as its cause.
    throw new Error(`Error while parsing JSON response: ${toError(error).message}`, { cause: error })
  }
}

// Speaks with services that understand OData, version 4: those of others, and that of a second installation of an app.

import { asRecord, isNull, isRecord } from '../../../common/values'
import { plainText } from '../../../common/texts'
import type { Collection, CollectionLoadOptions } from '../../documents/collection'
import type { Document } from '../../documents/document'
import type { DocumentClass } from '../../documents/documentClass'
import type { EndpointRequest } from '../../documents/endpoints'
import { dataMapLists } from '../../values/runtime'
import { DATA_TYPE_CLASSES } from '../../values/convert'
import { nameOf, valueOf } from '../memberNames'
import { criteriaOf, literalOf, writeFilter } from './odataFilter'
import { RestEndpoint } from './restEndpoint'
import type { Batch, Called, EndpointAnswer, Json, ValueForm } from './restEndpoint'

/**
 * Turns loads, saves and method calls into OData requests and reads the answers back into
 * documents. The class fills in steps of `RestEndpoint`: paths are built from `pathOf` and
 * `keyOf`, `addQuery` adds what a list wants, and `readBatch` and `readSaved` take the answers
 * apart. Filter values first pass `writeValue`, which gives an entry of a value list its name, and
 * then `literalOf`, which decides on the quotes; the order matters, since the name is what gets
 * quoted.
 */
const { none } = dataMapLists.dataPagingModes

export class ODataEndpoint extends RestEndpoint {
  protected override readonly sendsTrees = true
  protected override readonly filters = true
  protected override readonly sorts = true

  // --- Loading ---

  protected override nameChildren(request: EndpointRequest, { parent, index }: Collection): void {
    // Children are reached through their parent, by the name of the collection and not of their
    // class, as in `/Order('O1')/parts`. Without a definition or a key of the parent there is no
    // such address.
    const definition = index === undefined ? undefined : parent?.schema.getCollDefinition(index)
    const key = parent && this.keyOf(parent)
    if (!definition || key === undefined) throw new Error('Unable to load the collection')
    request.path = `${this.pathOf(parent!.class)}${key}/${definition.name}`
  }

  protected override addQuery(
    request: EndpointRequest,
    collection: Collection,
    options: CollectionLoadOptions,
  ): void {
    const { where, childLevel, page = 0 } = options
    const documentClass = collection.rowClass!
    const { columns } = documentClass.schema
    const { maxRows, dataPagingMode, dataPageSize, dataPagingPreCount } = collection
    // The pages keep the order of the first one.
    const sortBy = (collection.pages.sortBy ?? collection.sortBy).filter(({ column }) => columns.has(column))
    // Hides the imported `nameOf`, which is for entries of value lists; this one names columns.
    const nameOf = (column: string): string => this.nameOf(documentClass, columns.get(column)!)
    const all = [criteriaOf(collection, documentClass), where].flatMap((criteria) => criteria ?? [])
    const filter = writeFilter({ all }, nameOf, (column, value) => {
      const property = columns.get(column)!
      // Phones send dates as texts. A text that is sought may be longer than the column.
      const isText = property.datatype && DATA_TYPE_CLASSES[property.datatype] === 'text'
      const read = isText ? value : property.stringToValue(value, collection.app)
      return literalOf(this.writeValue(read, property), property)
    })
    // With no criteria `writeFilter` joins an empty list to an empty text, and $filter is left
    // out.
    if (filter) request.query.push(`$filter=${encodeURIComponent(filter)}`)
    const order = sortBy.map(({ column, isDescending }) => nameOf(column) + (isDescending ? ' desc' : ''))
    if (order.length > 0) request.query.push(`$orderby=${encodeURIComponent(order.join())}`)
    const start = this.startOf(collection, options)
    if (start > 0) request.query.push(`$skip=${start}`)
    // What is left of the limit on this page: with at most 25 rows and pages of 10, page 2 asks
    // for 25 - 20 = 5, and page 3 for 0 rather than -5.
    if (maxRows > 0) request.query.push(`$top=${Math.max(maxRows - page * dataPageSize, 0)}`)
    this.addLevel(request, childLevel)
    if (dataPagingMode === none) return
    request.headers.prefer = `odata.maxpagesize=${dataPageSize}`
    if (dataPagingPreCount && page === 0) request.query.push('$count=true')
  }

  /**
   * Level 0 is sent, too; only undefined leaves the parameter out.
   */
  protected override addLevel({ query }: EndpointRequest, childLevel: number | undefined): void {
    if (childLevel !== undefined) query.push(`childLevel=${childLevel}`)
  }

  protected override readBatch({ body }: EndpointAnswer, documentClass: DocumentClass): Batch {
    if (!isRecord(body) || !Array.isArray(body.value))
      throw new Error('The service has sent no list of documents')
    // A count may come as a number or a text. A missing one stays undefined, where `Number` would
    // make NaN or 0 of it.
    const { value, '@odata.nextLink': next, '@odata.count': count } = body
    return {
      documents: value.map((row: unknown) => this.readDocument(documentClass, row)),
      next: typeof next === 'string' ? next : undefined,
      count: isNull(count) ? undefined : Number(count),
    }
  }

  // --- Saving ---

  protected override completeSave(request: EndpointRequest): void {
    // PATCH leaves properties that the body doesn't name as they are, whereas PUT would replace
    // the whole entity.
    if (request.method === 'PUT') request.method = 'PATCH'
  }

  protected override readSaved({ status, body }: EndpointAnswer, document: Document): Json {
    if (status !== 200 && status !== 201) return {}
    return this.readDocument(document.class, body).intoJSON({ skipNulls: false, skipErrors: true })
  }

  // --- Calls ---

  protected override callRequest(
    { documentClass, key, method, call }: Called,
    values: Json,
  ): EndpointRequest {
    const { package: library, className } = documentClass.schema
    // 'Orders.Part' gives 'Orders'. A class without a dot has no namespace, and `filter(Boolean)`
    // then leaves no stray dot in the name.
    const [namespace] = className.includes('.') ? className.split('.') : []
    const name = [library, namespace, method].filter(Boolean).join('.')
    // With a key and no package, `close` of 'Orders.Part' becomes `/Part('P1')/Orders.close`;
    // without a key it is `/Part__close`.
    const path = `${this.pathOf(documentClass)}${key ? `${key}/${name}` : `__${method}`}`
    if (!call.isFunction) return { ...this.request('POST', path), body: values }
    const written = Object.entries(values).map(([argument, value]) => {
      // The declared type decides on the quotes: `why` as 'vc' and `when` as 'da' give
      // `(why='x',when=2026-03-01)`. A text without a declared type is quoted.
      const type = call.takes?.[argument]
      const literal = literalOf(value, typeof type === 'string' ? { datatype: type } : {})
      return `${argument}=${encodeURIComponent(literal)}`
    })
    return this.request('GET', `${path}(${written.join()})`)
  }

  protected override writeList(documents: readonly Json[]): unknown {
    return { value: documents }
  }

  // --- Names and values ---

  /** The set is named like the class, without its namespace. */
  protected override pathOf(documentClass: DocumentClass): string {
    const { className } = documentClass.schema
    return `/${this.settingsOf(documentClass)?.resource ?? className.split('.').at(-1)!}`
  }

  protected override keyOf(document: Document): string | undefined {
    const { keys } = document.schema
    // The values must come in the order of `schema.keys`, as each is matched to its property by
    // index.
    const written = this.keysOf(document)?.map((value, i) => {
      const literal = encodeURIComponent(literalOf(value, keys[i]!))
      // Only a single key may stand without its name.
      return keys.length > 1 ? `${this.nameOf(document.class, keys[i]!)}=${literal}` : literal
    })
    return written && `(${written.join()})`
  }

  protected override writeValue(value: unknown, form: ValueForm): unknown {
    return form.valueList && !isNull(value) ? nameOf(form, value) : super.writeValue(value, form)
  }

  protected override readValue(value: unknown, form: ValueForm): unknown {
    return form.valueList && !isNull(value) ? valueOf(form, value) : super.readValue(value, form)
  }

  /**
   * Takes 'No' from `{ "error": { "message": "No" } }`; without a message the base class finds the
   * text.
   */
  protected override readError(body: unknown, status: number): string {
    const error = asRecord(asRecord(body).error)
    return error.message ? plainText(error.message) : super.readError(body, status)
  }
}

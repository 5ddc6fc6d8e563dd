// Speaks with services that filter by one option for each property, take new documents with their children, and answer with
// the key that they have made. Lists are named like the class of their documents.

import { isRecord } from '../../../common/values'
import { plainText } from '../../../common/texts'
import type { Collection, CollectionLoadOptions } from '../../documents/collection'
import { Document } from '../../documents/document'
import type { DocumentClass } from '../../documents/documentClass'
import type { EndpointRequest } from '../../documents/endpoints'
import type { JsonAttribute } from '../../documents/json/jsonReplacer'
import { getCurrentFilters } from '../../documents/loading/documentFilters'
import { RestEndpoint } from './restEndpoint'
import type { Batch, EndpointAnswer, Json } from './restEndpoint'

/** The filter that finds everything. */
const ANY = '.'

/**
 * Lists travel under the last part of their class name. `writeList` and `writeAttribute` put that
 * name in, `readBatch` and `readAttribute` take it out again, so a change in one direction needs
 * its counterpart in the other.
 */
export class ContentEndpoint extends RestEndpoint {
  protected override readonly sendsTrees = true
  protected override readonly filters = true
  protected override readonly formats = {
    da: 'YYYY-MM-DD',
    dt: 'YYYY-MM-DD HH:mm:ss',
    ti: 'HH:mm:ss',
  }

  protected override addQuery(
    request: EndpointRequest,
    collection: Collection,
    { childLevel, page = 0, offset = 0 }: CollectionLoadOptions,
  ): void {
    const { query } = request
    const documentClass = collection.rowClass!
    const { properties, keys } = documentClass.schema
    const filters = getCurrentFilters(collection)
    // Takes only the first filter of a property, and of that only `v`. A filter 'C' on Stato
    // becomes "Stato=C" if `nameOf` keeps the name; a property without a filter text adds nothing.
    for (const property of properties) {
      const value = plainText(filters[property.name]?.[0]?.v ?? '')
      if (value !== '') query.push(`${this.nameOf(documentClass, property)}=${encodeURIComponent(value)}`)
    }
    // Has to come before $top, which would fill the query and so keep this filter out.
    if (query.length === 0 && keys[0]) query.push(`${this.nameOf(documentClass, keys[0])}=${ANY}`)
    // With 50 for `maxRows` and 10 for `offset`, page 0 asks for 60 rows and later pages for 50.
    // Without a positive `maxRows` no limit is sent.
    if (collection.maxRows > 0) query.push(`$top=${collection.maxRows + (page > 0 ? 0 : offset)}`)
    this.addLevel(request, childLevel)
  }

  /**
   * Level 0 is sent as well; only undefined leaves the header out.
   */
  protected override addLevel({ headers }: EndpointRequest, childLevel: number | undefined): void {
    if (childLevel !== undefined) headers['child-level'] = String(childLevel)
  }

  /** An update names its document in the body. */
  protected override completeSave(request: EndpointRequest, document: Document): void {
    if (request.method !== 'PUT') return
    request.path = this.pathOf(document.class)
    // With a new key there, it would be another document that changes.
    if (document.schema.keys.some(({ name }) => document.originalValues?.has(name)))
      throw new Error('The service can’t give a document another key')
  }

  /**
   * The body that answers an insert is read as the bare value of the first key. Updates, and
   * answers with a status other than 200, bring nothing to take over.
   */
  protected override readSaved({ status, body }: EndpointAnswer, document: Document): Json {
    const [key] = document.schema.keys
    if (!document.inserted || status !== 200 || !key) return {}
    return { [key.name]: this.readValue(body, key) }
  }

  /**
   * Unwraps { Riga: … } for a class 'shop.Riga'. A body that isn't a record goes on as it is.
   */
  protected override readBatch(answer: EndpointAnswer, documentClass: DocumentClass): Batch {
    const { body } = answer
    const name = lastOf(documentClass.schema.className)
    return super.readBatch({ ...answer, body: isRecord(body) ? body[name] : body }, documentClass)
  }

  protected override writeList(documents: readonly Json[], documentClass: DocumentClass): unknown {
    return { [lastOf(documentClass.schema.className)]: documents }
  }

  protected override writeAttribute(
    object: Document | Collection,
    attribute: JsonAttribute,
    isUpdate: boolean,
  ): void {
    const { name } = attribute
    const list = object instanceof Document && object.schema.getCollDefinition(name)
    // A key goes to the base method with `isUpdate` false, even during an update.
    const isKey = object instanceof Document && object.schema.getPropDefinition(name)?.pk === true
    if (list) Object.assign(attribute, { name: lastOf(list.contentType), joins: true })
    else super.writeAttribute(object, attribute, isUpdate && !isKey)
  }

  /**
   * Turns the name Riga back into `righe` where that collection holds 'shop.Riga'. If two
   * collections share the last part, the first one gets the name. Lists are tried before the
   * prefix, so a list whose class name begins with "do_" is still read.
   */
  protected override readAttribute(object: Document | Collection, attribute: JsonAttribute): void {
    const { name } = attribute
    const list =
      object instanceof Document &&
      object.schema.collections.find(({ contentType }) => lastOf(contentType) === name)
    if (list) attribute.name = list.name
    // These are documents that others refer to.
    else if (name.startsWith('do_')) attribute.name = ''
    else super.readAttribute(object, attribute)
  }
}

/**
 * 'shop.Riga' gives 'Riga', and a name without dots stays whole. `split` returns at least one
 * part, so the result is never undefined.
 */
function lastOf(className: string): string {
  return className.split('.').at(-1)!
}

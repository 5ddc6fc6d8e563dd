// What a program asks, as far as all answers need it.

import { plainText } from '../../../common/texts'
import { parseJson, isRecord } from '../../../common/values'
import type { AskedAddress, HostRequest } from '../../../common/protocol'
import type { Document } from '../../documents/document'
import type { Session } from '../../session/session'
import { readAddress } from './askedResource'
import type { AskedResource } from './askedResource'
import { writeValue } from './documentBody'
import type { Body, BodyForm } from './documentBody'
import { SERVICE, typeName } from './openClasses'
import type { OpenClass } from './openClasses'
import { serviceError } from './serviceErrors'

/** The end of a set's name that asks for a table. */
const TABLE = '.csv'

export class Asked {
  readonly method: string
  readonly url: string
  readonly headers: AskedAddress['headers']
  resource: AskedResource
  /** The address of the service. */
  readonly root: string
  private readonly text: string

  constructor(
    readonly session: Session,
    { asked, body }: HostRequest,
  ) {
    const { method, url, headers, origin } = asked!
    // Some networks let only GET and POST pass.
    const meant = method === 'POST' && (headers['x-http-method'] ?? headers['x-http-method-override'])
    this.method = (meant || method).toUpperCase()
    this.url = url
    this.headers = headers
    this.resource = readAddress(url)
    this.root = `${origin}/${SERVICE}`
    this.text = plainText(body ?? '')
  }

  // --- What the program wants to get ---

  /** Whether a spreadsheet asks for a table. */
  get isTable(): boolean {
    return this.resource.name.endsWith(TABLE)
  }

  /** The name of the set, and that of its operation. */
  get names(): readonly string[] {
    const { name } = this.resource
    return (this.isTable ? name.slice(0, -TABLE.length) : name).split('__')
  }

  /** Fails when the program couldn't read the answer. */
  mustBeReadable(): void {
    const isJson = !this.isTable && !this.resource.below.includes('$count')
    if (isJson && !this.acceptedForm()) throw serviceError('notAcceptable', `Accept: ${this.headers.accept}`)
  }

  /** How much the answer tells of its documents. */
  get metadata(): 'none' | 'minimal' | 'full' {
    const wishes = this.acceptedForm()?.map((part) => /^(?:odata\.)?metadata=(none|full)$/.exec(part)?.[1])
    return (wishes?.find(Boolean) as 'none' | 'full' | undefined) ?? 'minimal'
  }

  /** What the program says of JSON. */
  private acceptedForm(): string[] | undefined {
    const { accept = '*/*' } = this.headers
    return accept
      .split(',')
      .map((entry) => entry.split(';').map((part) => part.trim().toLowerCase()))
      .find(([type = '']) => ['application/json', 'application/*', '*/*'].includes(type))
  }

  /** A preference of the program. */
  preference(name: string): string | undefined {
    for (const part of (this.headers.prefer ?? '').split(/[;,]/)) {
      const [key = '', value = ''] = part.trim().split('=')
      if (key.replace(/^odata\./, '') === name) return value.replaceAll('"', '')
    }
    return undefined
  }

  // --- What it sends ---

  get hasBody(): boolean {
    return this.text.trim() !== ''
  }

  /** The record that it has sent. */
  readBody(): Body {
    const type = this.headers['content-type']
    if (!this.hasBody) throw serviceError('missingBody')
    if (type !== undefined && !/^application\/json\b/i.test(type)) throw serviceError('badBody', type)
    const body = parseJson(this.text)
    if (!isRecord(body)) throw serviceError('malformedRequest')
    return body
  }

  // --- How documents are written ---

  get form(): BodyForm {
    return {
      omitNulls: this.preference('omit-values') === 'nulls',
      ...(this.metadata === 'full' && {
        annotate: (document, open) => {
          const type = `#${typeName(document.schema.className)}`
          if (!open.isSet) return { '@odata.type': type }
          const id = this.addressOf(document, open)
          const { insert, update, delete: deletion } = open.rights
          const link = insert || update || deletion ? '@odata.editLink' : '@odata.readLink'
          return { '@odata.type': type, '@odata.id': id, [link]: id }
        },
      }),
    }
  }

  /** `what`: the place in the description that the answer belongs to. */
  context(what: string): Body {
    return this.metadata === 'none' ? {} : { '@odata.context': `${this.root}/$metadata#${what}` }
  }

  /** The address of a document, by which it is found again. */
  addressOf(document: Document, open: OpenClass): string {
    const keys = open.keys.map((key) => {
      const value = String(writeValue(document.getColumn(key.name), key, document.app))
      const isText = key.valueList || ['vc', 'c', 'cl'].includes(key.datatype ?? '')
      const literal = encodeURIComponent(isText ? `'${value.replaceAll("'", "''")}'` : value)
      return open.keys.length > 1 ? `${key.name}=${literal}` : literal
    })
    return `${this.root}/${open.name}(${keys.join()})`
  }
}

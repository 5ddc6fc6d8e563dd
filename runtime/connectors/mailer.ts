// One mail under construction, and its way to the mail service.

import type { ServiceSettings } from '../../common/serviceSettings'
import { isRecord } from '../../common/values'
import { File } from '../fs/file'
import { download } from './download'
import { askService, openHostsOf, servicesOf } from './request'
import type { Cloud } from './request'

/**
 * A mail without an answer is sent again every few minutes, and a slow service may have sent it already. So this waits long
 * enough for slow ones.
 */
const TIME_LIMIT = 30_000
const TEST_PAUSE = 10_000
const UNAUTHORIZED = 401
const RECEIPT = 'Return-Receipt-To'
const READ_RECEIPT = 'Disposition-Notification-To'
const PRIORITY = 'X-Priority'

export interface MailAddress {
  email?: string
  name?: string
}

export interface MailContent {
  type: 'text/plain' | 'text/html'
  value: string
}

export interface MailAttachment {
  /** In base64. */
  content: string
  filename: string
  type: string
  disposition: 'inline' | 'attachment'
  /** The HTML text shows an inline picture by this id. */
  content_id?: string
}

/** A mail in the form that the service takes. */
export interface Mail {
  personalizations: [{ to: MailAddress[]; cc: MailAddress[]; bcc: MailAddress[] }]
  from?: MailAddress
  reply_to?: MailAddress
  subject?: string
  content: MailContent[]
  attachments: MailAttachment[]
  headers?: Record<string, string>
  /** In seconds. */
  send_at?: number
}

/** A file at an address. */
export interface LinkedFile {
  url: string
  fileName?: string
}

export interface MailAnswer {
  /** Normally 202: the service has taken the mail. */
  statusCode: number
  requestId: string | null
}

/** The mail has probably not left. */
export class MailError extends Error {
  override name = 'MailError'

  constructor(
    message: string,
    /** The status of the service's refusal. Missing when no answer came. */
    readonly statusCode?: number,
    readonly response?: unknown,
  ) {
    super(message)
  }
}

/** Applications that wait, because they have just sent a mail with the test key. */
const pausing = new WeakSet<object>()

/** Whether mails can leave that name no key of their own. */
export function sendsMails({ sendGridKey, sendGridTestKey }: ServiceSettings): boolean {
  return Boolean(sendGridKey || sendGridTestKey)
}

export class Mailer {
  readonly email: Mail = { personalizations: [{ to: [], cc: [], bcc: [] }], content: [], attachments: [] }
  private readonly cloud: Cloud
  private key: string

  constructor({ application }: { application: Cloud }) {
    this.cloud = application
    const { sendGridKey, sendGridTestKey } = servicesOf(application)
    this.key = sendGridKey || sendGridTestKey
  }

  /** An empty key leaves the present one. */
  setKeys(key: string | null | undefined): void {
    if (key) this.key = key
  }

  addTO(email: string, name?: string): void {
    this.email.personalizations[0].to.push({ email, name })
  }

  addCC(email: string, name?: string): void {
    this.email.personalizations[0].cc.push({ email, name })
  }

  addBCC(email: string, name?: string): void {
    this.email.personalizations[0].bcc.push({ email, name })
  }

  get from(): string | undefined {
    return this.email.from?.email
  }

  set from(email: string | undefined) {
    this.email.from = { ...this.email.from, email }
  }

  get fromName(): string | undefined {
    return this.email.from?.name
  }

  set fromName(name: string | undefined) {
    this.email.from = { ...this.email.from, name }
  }

  get replyTo(): MailAddress | undefined {
    return this.email.reply_to
  }

  set replyTo(email: string) {
    this.email.reply_to = { email }
  }

  get subject(): string | undefined {
    return this.email.subject
  }

  set subject(subject: string | undefined) {
    this.email.subject = subject
  }

  get body(): string | undefined {
    return this.firstContent('text/plain')
  }

  set body(value: string) {
    this.email.content.push({ type: 'text/plain', value })
  }

  get htmlBody(): string | undefined {
    return this.firstContent('text/html')
  }

  set htmlBody(value: string) {
    this.email.content.push({ type: 'text/html', value })
  }

  get headers(): Record<string, string> {
    return this.email.headers ?? {}
  }

  set headers(headers: Record<string, string>) {
    this.email.headers = headers
  }

  /** Asks the recipient's server for a receipt. It goes to the sender that is set at this moment. */
  get deliveryReceipt(): boolean {
    return !!this.headers[RECEIPT]
  }

  set deliveryReceipt(wanted: boolean) {
    this.setReceipt(RECEIPT, wanted)
  }

  get readReceipt(): boolean {
    return !!this.headers[READ_RECEIPT]
  }

  set readReceipt(wanted: boolean) {
    this.setReceipt(READ_RECEIPT, wanted)
  }

  get priority(): string | undefined {
    return this.headers[PRIORITY]
  }

  set priority(priority: string | number | false | null | undefined) {
    if (!priority) this.setHeader(PRIORITY, undefined)
    else if (typeof priority === 'number' || typeof priority === 'string')
      this.setHeader(PRIORITY, String(priority))
    else throw new Error('Invalid value: it must be number or string')
  }

  /** When the service shall send the mail. */
  get date(): Date | undefined {
    return this.email.send_at === undefined ? undefined : new Date(this.email.send_at * 1000)
  }

  set date(date: Date) {
    this.email.send_at = Math.round(date.getTime() / 1000)
  }

  /** An inline picture is shown by the HTML text as "cid:" with the file's name. */
  async addAttachment(file: File | LinkedFile, inline = false, type?: string): Promise<void> {
    if (!isRecord(file)) throw new Error("Invalid param: it's must be a file or an object")
    if (!(file instanceof File) && !file.url) throw new Error('Missing URL Parameter')
    const filename = nameOf(file)
    const content = await bytesOf(this.cloud, file)
    this.email.attachments.push({
      content: Buffer.from(content).toString('base64'),
      filename,
      type: type ?? (inline ? `image/${extensionOf(filename)}` : 'application/octet-stream'),
      ...(inline ? { disposition: 'inline', content_id: filename } : { disposition: 'attachment' }),
    })
  }

  /** Resolves when the service has taken the mail. */
  async send(): Promise<MailAnswer> {
    const services = servicesOf(this.cloud)
    // The service would refuse it, too. As long as this process runs, no further try can help.
    if (!this.key) throw new MailError('No key of the mail service is set', UNAUTHORIZED)
    const isTest = this.key === services.sendGridTestKey
    if (isTest && pausing.has(services))
      throw new MailError('ERR: no sendgrid key was provided, waiting for 10 seconds.')
    const { status, json, requestId } = await askService(
      this.cloud,
      'Mail',
      `${services.sendGridUrl}/v3/mail/send`,
      {
        method: 'POST',
        headers: { Authorization: `Bearer ${this.key}`, 'Content-Type': 'application/json' },
        body: JSON.stringify(toRequest(this.email)),
        limit: TIME_LIMIT,
        idHeader: 'x-message-id',
      },
    )
    if (status === 0) throw new MailError('The mail service does not answer')
    if (status < 200 || status > 299)
      throw new MailError(refusalOf(json) ?? `The mail service answers ${status}`, status, json)
    if (isTest) await this.pause()
    return { statusCode: status, requestId }
  }

  /** Makes the test key too slow for real mails. */
  private async pause(): Promise<void> {
    const services = servicesOf(this.cloud)
    pausing.add(services)
    this.cloud.log('WARN', 'WARNING: no sendgrid key was provided, waiting for 10 seconds.')
    await new Promise((resolve) => setTimeout(resolve, TEST_PAUSE))
    pausing.delete(services)
  }

  private firstContent(type: MailContent['type']): string | undefined {
    const first = this.email.content[0]
    return first?.type === type ? first.value : undefined
  }

  private setReceipt(name: string, wanted: boolean): void {
    if (!wanted) this.setHeader(name, undefined)
    else if (this.from) this.setHeader(name, this.from)
  }

  private setHeader(name: string, value: string | undefined): void {
    const { [name]: _old, ...others } = this.headers
    this.email.headers = value === undefined ? others : { ...others, [name]: value }
  }
}

/** The service refuses empty and repeated recipients, a kind of text written twice, and HTML before plain text. */
function toRequest({ personalizations: [recipients], content, ...mail }: Mail): object {
  const known = new Set<string>()
  const listed = Object.entries(recipients).map(([kind, addresses]) => [
    kind,
    addresses.filter(({ email }) => {
      const address = email?.trim().toLowerCase()
      if (!address || known.has(address)) return false
      known.add(address)
      return true
    }),
  ])
  return {
    personalizations: [Object.fromEntries(listed.filter(([, addresses]) => addresses!.length > 0))],
    ...mail,
    content: (['text/plain', 'text/html'] as const).flatMap(
      (type) => content.findLast((text) => text.type === type) ?? [],
    ),
    attachments: mail.attachments.length > 0 ? mail.attachments : undefined,
  }
}

function refusalOf(answer: unknown): string | undefined {
  const errors = isRecord(answer) ? answer.errors : undefined
  const first: unknown = Array.isArray(errors) ? errors[0] : undefined
  return isRecord(first) && typeof first.message === 'string' ? first.message : undefined
}

function nameOf(file: File | LinkedFile): string {
  if (file instanceof File) return file.name()
  return file.fileName || file.url.slice(file.url.lastIndexOf('/') + 1)
}

function extensionOf(name: string): string {
  return name.includes('.') ? name.slice(name.lastIndexOf('.') + 1) : ''
}

async function bytesOf(cloud: Cloud, file: File | LinkedFile): Promise<Uint8Array> {
  if (!(file instanceof File)) return download(file.url, openHostsOf(cloud))
  if (!file.getFullPath()) throw new Error('Invalid file path')
  return file.readContent()
}

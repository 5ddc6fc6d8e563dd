// One message or draft of a mailbox. What it holds after a load comes from strangers: `htmlBody` belongs into the `innerHTML`
// of a `frame`. In any other element its styles could hide or change the whole page.

import { plainText } from '../../../common/texts'
import { isRecord } from '../../../common/values'
import { File } from '../../fs/file'
import { lastSegment } from '../../fs/location'
import { downloadTyped } from '../download'
import { key } from './authorisation'
import { fromBase64Url, mimeText, readPeople, readPerson } from './mime'
import type { GmailRecipient, OutgoingAttachment } from './mime'
import type { Fields, Gmail, LabelChange } from './gmail'

export interface GmailAttachment extends OutgoingAttachment {
  /** A picture within the text. */
  readonly inline: boolean
  /** Only attachments of the mailbox have one. */
  readonly id?: string
  readonly headers?: readonly Header[]
}

export interface MessageOptions {
  draftId?: string
  threadId?: string
  labelIds?: string[]
  to?: GmailRecipient[]
  cc?: GmailRecipient[]
  bcc?: GmailRecipient[]
  from?: string
  fromName?: string
  subject?: string
  body?: string
  htmlBody?: string
  replyTo?: string[]
  rawEmail?: string
}

interface Header {
  readonly name: string
  readonly value: string
}

/** A part of a message as the service describes it. */
interface Part {
  readonly mimeType?: string
  readonly filename?: string
  readonly headers?: readonly Header[]
  readonly body?: { readonly attachmentId?: string; readonly data?: string }
  readonly parts?: readonly Part[]
}

interface MessageRecord {
  readonly id?: string
  readonly threadId?: string
  readonly labelIds?: readonly string[]
  readonly payload?: Part
}

const BINARY = 'application/octet-stream'

export class GmailMessage {
  id = ''
  draftId: string
  threadId: string
  labelIds: string[]
  to: GmailRecipient[]
  cc: GmailRecipient[]
  bcc: GmailRecipient[]
  from: string
  fromName: string
  subject: string
  body: string
  htmlBody: string
  replyTo: string[]
  attachments: GmailAttachment[] = []
  headers: readonly Header[] = []
  date: Date | undefined
  /** The message as it was last sent. */
  rawEmail: string | undefined

  constructor(
    private readonly mailbox: Gmail,
    options: MessageOptions = {},
  ) {
    this.draftId = options.draftId ?? ''
    this.threadId = options.threadId ?? ''
    this.labelIds = options.labelIds ?? []
    this.to = options.to ?? []
    this.cc = options.cc ?? []
    this.bcc = options.bcc ?? []
    this.from = options.from ?? ''
    this.fromName = options.fromName ?? ''
    this.subject = options.subject ?? ''
    this.body = options.body ?? ''
    this.htmlBody = options.htmlBody ?? ''
    this.replyTo = options.replyTo ?? []
    this.rawEmail = options.rawEmail
  }

  addTo(name: string, address: string): void {
    this.to.push({ name, address })
  }

  addCc(name: string, address: string): void {
    this.cc.push({ name, address })
  }

  addBcc(name: string, address: string): void {
    this.bcc.push({ name, address })
  }

  /** A file of the app, or one at a public address. */
  async addAttachment(source: File | { url: string; fileName?: string }, type?: string): Promise<void> {
    if (source instanceof File) {
      const data = Buffer.from(await source.readContent()).toString('base64')
      this.attachments.push({ inline: false, fileName: source.name(), mimeType: type ?? BINARY, data })
      return
    }
    if (!isRecord(source)) throw new Error("Invalid param: it's must be a file or anobject")
    if (!source.url) throw new Error('Missing URL Parameter')
    const { type: sent, bytes } = await downloadTyped(source.url, this.mailbox.openHosts, 0)
    const fileName = source.fileName ?? lastSegment(source.url.replace(/\/$/, ''))
    const data = Buffer.from(bytes).toString('base64')
    this.attachments.push({ inline: false, fileName, mimeType: type ?? (sent || BINARY), data })
  }

  /** The message in the form that the service takes, with the contents of the attachments that it already had. */
  async buildBody(): Promise<string> {
    this.attachments = await Promise.all(this.attachments.map((attachment) => this.complete(attachment)))
    this.rawEmail = Buffer.from(mimeText(this)).toString('base64url')
    return this.rawEmail
  }

  /** Takes over a message or draft as the service describes it. */
  async load(record: Fields): Promise<this> {
    const isDraft = isRecord(record.message)
    const message = (isDraft ? record.message : record) as MessageRecord
    this.draftId = isDraft ? String(record.id) : ''
    this.id = message.id ?? ''
    this.threadId = message.threadId ?? ''
    this.labelIds = [...(message.labelIds ?? [])]
    if (message.payload) await this.readPayload(message.payload)
    return this
  }

  /** In base64 for addresses, unless a file takes it. */
  async getAttachment(attachmentId: string, file?: File): Promise<string | undefined> {
    const path = `messages/${key(this.id)}/attachments/${key(attachmentId)}`
    const { data } = await this.mailbox.call('GET', path)
    const content = plainText(data.data ?? '')
    if (!file) return content
    await file.writeContent(fromBase64Url(content))
    return undefined
  }

  async send(): Promise<void> {
    const raw = await this.buildBody()
    if (this.draftId) {
      await this.mailbox.call('POST', 'drafts/send', { body: { id: this.draftId, message: { raw } } })
      this.draftId = ''
    } else {
      await this.mailbox.call('POST', 'messages/send', { body: { raw, ...this.thread } })
    }
  }

  /** A draft is deleted in any case. */
  async trash(permanently = false): Promise<void> {
    if (this.draftId) await this.mailbox.call('DELETE', `drafts/${key(this.draftId)}`)
    else if (permanently) await this.mailbox.call('DELETE', `messages/${key(this.id)}`)
    else await this.mailbox.call('POST', `messages/${key(this.id)}/trash`)
    if (permanently) this.id = this.draftId = ''
  }

  async untrash(): Promise<void> {
    await this.mailbox.call('POST', `messages/${key(this.id)}/untrash`)
  }

  /** Puts the message into the mailbox without sending it. */
  async insert(options: Fields = {}): Promise<void> {
    const { labelIds } = this
    const body = { raw: await this.buildBody(), labelIds, ...this.thread }
    await this.mailbox.call('POST', 'messages', { query: options, body })
  }

  /** Stores a changed draft, or changes the labels of a message. */
  async update({ addLabelIds, removeLabelIds }: LabelChange = {}): Promise<void> {
    if (this.draftId) {
      await this.mailbox.updateDraft(this)
      return
    }
    const body = { addLabelIds, removeLabelIds }
    await this.load((await this.mailbox.call('POST', `messages/${key(this.id)}/modify`, { body })).data)
  }

  private async complete(attachment: GmailAttachment): Promise<GmailAttachment> {
    if (attachment.data !== undefined || !attachment.id) return attachment
    const content = await this.getAttachment(attachment.id)
    return { ...attachment, data: fromBase64Url(content!).toString('base64') }
  }

  /** An answer stays in the thread of its question. */
  private get thread(): { threadId?: string } {
    return this.threadId ? { threadId: this.threadId } : {}
  }

  private async readPayload(payload: Part): Promise<void> {
    this.attachments = []
    this.to = []
    this.cc = []
    this.bcc = []
    this.headers = payload.headers ?? []
    for (const { name, value } of this.headers) this.readHeader(name.toLowerCase(), value)
    const pictures: (readonly [attachmentId: string, contentId: string])[] = []
    const waiting = [payload]
    for (const part of waiting) {
      waiting.push(...(part.parts ?? []))
      const picture = this.readPart(part)
      if (picture) pictures.push(picture)
    }
    await Promise.all(pictures.map(([attachmentId, contentId]) => this.showPicture(attachmentId, contentId)))
  }

  /** `name`: in small letters, since mail programs write "Cc" and "CC". */
  private readHeader(name: string, value: string): void {
    if (name === 'from') ({ address: this.from, name: this.fromName } = readPerson(value))
    else if (name === 'to') this.to.push(...readPeople(value))
    else if (name === 'cc') this.cc.push(...readPeople(value))
    else if (name === 'bcc') this.bcc.push(...readPeople(value))
    else if (name === 'subject') this.subject = value
    else if (name === 'date') this.date = new Date(value)
  }

  /** Gives the ids of a picture within the text. */
  private readPart({
    mimeType = '',
    filename = '',
    headers = [],
    body = {},
  }: Part): [string, string] | undefined {
    const header = (wanted: string) => headers.find(({ name }) => name.toLowerCase() === wanted)?.value
    const { attachmentId, data } = body
    if (attachmentId) {
      const contentId = mimeType.includes('image') ? header('content-id') : undefined
      const inline = contentId !== undefined
      const known = { id: attachmentId, fileName: filename, headers, mimeType, data: undefined }
      this.attachments.push({ inline, ...known })
      return contentId === undefined ? undefined : [attachmentId, contentId.slice(1, -1)]
    }
    if (data === undefined) return undefined
    const text = fromBase64Url(data).toString()
    if (mimeType === 'text/plain') this.body = text
    if (mimeType === 'text/html') {
      const charset = /charset="?([\w-]+)/.exec(header('content-type') ?? '')?.[1] ?? 'utf-8'
      this.htmlBody = `<meta charset="${charset}">\n${text}`
    }
    return undefined
  }

  /** A picture that can't be fetched stays away. */
  private async showPicture(attachmentId: string, contentId: string): Promise<void> {
    const reference = `src="cid:${contentId}"`
    if (!this.htmlBody.includes(reference)) return
    const type = this.attachments.find(({ id }) => id === attachmentId)?.mimeType ?? 'image/png'
    const data = await this.getAttachment(attachmentId).catch(() => undefined)
    if (data === undefined) return
    const shown = fromBase64Url(data).toString('base64')
    this.htmlBody = this.htmlBody.replace(reference, () => `src="data:${type};base64,${shown}"`)
  }
}

// The mailbox of a Google user who has agreed: its labels, drafts, messages and threads.

import { plainText } from '../../../common/texts'
import { asRecord } from '../../../common/values'
import type { Session } from '../../session/session'
import { servicesOf } from '../request'
import { API_ERROR, explained, GoogleClient, key } from './authorisation'
import type { GoogleOptions } from './authorisation'
import { GmailMessage } from './gmailMessage'
import type { MessageOptions } from './gmailMessage'

/** The answer of the service, with its content. */
export interface WholeAnswer {
  readonly status: number
  readonly data: Readonly<Record<string, unknown>>
}

export type Fields = Readonly<Record<string, unknown>>

const FULL_ACCESS = 'https://mail.google.com/'
const VISIBLE = { labelListVisibility: 'labelShow', messageListVisibility: 'show' }

export class Gmail extends GoogleClient {
  constructor(app: Session, options?: GoogleOptions) {
    super(app, 'gmail', [FULL_ACCESS], options)
  }

  /** `path`: below the user's mailbox. */
  async call(
    method: 'GET' | 'POST' | 'PUT' | 'DELETE',
    path: string,
    { query = {}, body }: { query?: Fields; body?: Fields } = {},
  ): Promise<WholeAnswer> {
    const { googleApiUrl } = servicesOf(this.app.application)
    const parameters = Object.entries(query).flatMap(([name, value]) =>
      [value ?? []].flat().map((one): [string, string] => [name, plainText(one)]),
    )
    const address = `${googleApiUrl}/gmail/v1/users/me/${path}`
    const { status, json } = await explained(API_ERROR, () =>
      this.ask(parameters.length > 0 ? `${address}?${new URLSearchParams(parameters).toString()}` : address, {
        method,
        ...(body && { headers: { 'content-type': 'application/json' }, body: JSON.stringify(body) }),
      }),
    )
    return { status, data: asRecord(json) }
  }

  // --- Labels ---

  createLabel(name: string, options: Fields = {}): Promise<WholeAnswer> {
    return this.call('POST', 'labels', { body: { ...VISIBLE, ...options, name } })
  }

  async deleteLabel(labelId: string): Promise<void> {
    await this.call('DELETE', `labels/${key(labelId)}`)
  }

  getLabel(labelId: string): Promise<WholeAnswer> {
    return this.call('GET', `labels/${key(labelId)}`)
  }

  updateLabel(labelId: string, options: Fields = {}): Promise<WholeAnswer> {
    return this.call('PUT', `labels/${key(labelId)}`, { body: { ...VISIBLE, ...options, id: labelId } })
  }

  listLabels(): Promise<WholeAnswer> {
    return this.call('GET', 'labels')
  }

  // --- Drafts ---

  async createDraft(message: GmailMessage): Promise<GmailMessage> {
    const { data } = await this.call('POST', 'drafts', {
      body: { message: { raw: await message.buildBody() } },
    })
    return message.load(data)
  }

  async getDraft(draftId: string): Promise<GmailMessage> {
    const { data } = await this.call('GET', `drafts/${key(draftId)}`)
    return this.gmailNewMessage().load(data)
  }

  listDrafts(options: Fields = {}): Promise<WholeAnswer> {
    return this.call('GET', 'drafts', { query: options })
  }

  async updateDraft(message: GmailMessage): Promise<GmailMessage> {
    const { draftId: id } = message
    const body = { id, message: { raw: await message.buildBody() } }
    return message.load((await this.call('PUT', `drafts/${key(id)}`, { body })).data)
  }

  // --- Messages ---

  gmailNewMessage(options?: MessageOptions): GmailMessage {
    return new GmailMessage(this, options)
  }

  async getMessage(id: string, options: Fields = {}): Promise<GmailMessage> {
    const { data } = await this.call('GET', `messages/${key(id)}`, { query: { format: 'full', ...options } })
    return this.gmailNewMessage().load(data)
  }

  async listMessages(options: Fields = {}): Promise<Fields> {
    return (await this.call('GET', 'messages', { query: options })).data
  }

  // --- Threads ---

  getThread(threadId: string, options: Fields = {}): Promise<WholeAnswer> {
    return this.call('GET', `threads/${key(threadId)}`, { query: { format: 'full', ...options } })
  }

  listThreads(options: Fields = {}): Promise<WholeAnswer> {
    return this.call('GET', 'threads', { query: options })
  }

  async trashThread(threadId: string, permanently = false): Promise<void> {
    const path = `threads/${key(threadId)}`
    await (permanently ? this.call('DELETE', path) : this.call('POST', `${path}/trash`))
  }

  async untrashThread(threadId: string): Promise<void> {
    await this.call('POST', `threads/${key(threadId)}/untrash`)
  }

  async updateThread(threadId: string, { addLabelIds, removeLabelIds }: LabelChange = {}): Promise<void> {
    await this.call('POST', `threads/${key(threadId)}/modify`, { body: { addLabelIds, removeLabelIds } })
  }
}

export interface LabelChange {
  readonly addLabelIds?: readonly string[]
  readonly removeLabelIds?: readonly string[]
}

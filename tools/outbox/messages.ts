// The outbox. It keeps mails, text messages and push messages that would have been sent, newest first.

export interface Recipient {
  address: string
  name?: string
}

export interface MailMessage {
  kind: 'mail'
  to: Recipient[]
  cc: Recipient[]
  bcc: Recipient[]
  from: Recipient
  subject: string
  html?: string
  text?: string
  attachments: { name: string; type: string; content: Uint8Array; contentId?: string }[]
  /** The wanted time of delivery. Missing when the message is to be sent at once. */
  sendAt?: Date
}

export interface SmsMessage {
  kind: 'sms'
  to: Recipient[]
  from: Recipient
  text: string
}

export interface PushMessage {
  kind: 'push'
  /** The device's service and token. */
  to: Recipient[]
  title: string
  text: string
  /** What the app gets when the user opens the notification. */
  payload?: unknown
}

export type Message = MailMessage | SmsMessage | PushMessage
export type KeptMessage = Message & { id: number; time: Date }

/** Somebody may use the app for days. Older messages are dropped, so that they don't fill the memory. */
const MOST_MESSAGES = 500

export class Outbox {
  readonly messages: KeptMessage[] = []
  private last = 0

  add(message: Message): void {
    this.last++
    this.messages.unshift({ ...message, id: this.last, time: new Date() })
    this.messages.length = Math.min(this.messages.length, MOST_MESSAGES)
  }
}

export function recipientsOf(message: Message): Recipient[] {
  return message.kind === 'mail' ? [...message.to, ...message.cc, ...message.bcc] : message.to
}

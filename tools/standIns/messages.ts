// The stand-ins for services that send messages to people. They keep the messages in the outbox, where people can read
// them.

import { plainText } from '../../common/texts'
import { isRecord, parseObject } from '../../common/values'
import type { Outbox, Recipient } from '../outbox/messages'
import { DISPATCH_KEY, SMS_ACCOUNT } from './accounts'
import { dispatchService } from './dispatch'
import { mailService } from './mail'
import type { MailAddress, SentMail } from './mail'
import { AndroidPushService } from './push/android'
import type { AndroidMessage } from './push/android'
import { ApplePushService } from './push/apple'
import type { AppleMessage } from './push/apple'
import { smsService } from './sms'
import type { StandIn } from './standIn'

const MAIL_KEY = 'SG.demo'
const APPLE_IDS = { keyId: 'DEMOKEY001', teamId: 'DEMOTEAM01' }

export interface MessageServices {
  services: Record<string, StandIn>
  /** The settings with which the server finds these services. */
  environment: Record<string, string>
}

/**
 * Starts the services one after another, then builds the settings from them. An origin contains
 * the port that the system picks when the server begins to listen, so a service must be running
 * before its origin is read. Mail, SMS and push messages come back through the callbacks, which
 * turn them into outbox entries.
 */
export async function startMessageServices(outbox: Outbox): Promise<MessageServices> {
  const mail = await mailService([MAIL_KEY], (sent) => addMail(outbox, sent)).start()
  const sms = await smsService(new Map([[SMS_ACCOUNT.id, SMS_ACCOUNT.token]]), ({ to, from, text }) =>
    outbox.add({ kind: 'sms', to: [{ address: to }], from: { address: from }, text }),
  ).start()
  const android = await new AndroidPushService((message) => addAndroidPush(outbox, message)).start()
  const apple = await new ApplePushService(APPLE_IDS, (message) => addApplePush(outbox, message)).start()
  // Its callback does nothing, so what this service takes in adds nothing to the outbox here.
  const dispatch = await dispatchService([DISPATCH_KEY], () => {}).start()
  return {
    services: { mail, sms, android, apple, dispatch },
    environment: {
      SENDGRID_URL: mail.origin,
      SENDGRID_KEY: MAIL_KEY,
      MAIL_SENDER: 'no-reply@borgochiaro.test',
      TWILIO_URL: sms.origin,
      TOOKAN_URL: dispatch.origin,
      FCM_URL: android.origin,
      FCM_KEY: android.serviceAccount('demo'),
      APN_URL: apple.origin,
      APN_KEY: apple.signingKey,
      APN_KEY_ID: APPLE_IDS.keyId,
      APN_TEAM_ID: APPLE_IDS.teamId,
    },
  }
}

function addMail(outbox: Outbox, mail: SentMail): void {
  // Takes the first part of the given type. A mail without such a part gets undefined for it.
  const textOf = (type: string): string | undefined => mail.content.find((text) => text.type === type)?.value
  // Joins the recipients of all groups into one list. Two groups with one and two "to" addresses
  // give one outbox entry with three recipients, and a group without "cc" adds nothing to that
  // list.
  const people = (kind: 'to' | 'cc' | 'bcc'): Recipient[] =>
    mail.personalizations.flatMap((group) => (group[kind] ?? []).map(toRecipient))
  // The time to send comes in seconds, while a Date counts milliseconds. It is compared with
  // undefined so that 0 still counts as a time.
  outbox.add({
    kind: 'mail',
    to: people('to'),
    cc: people('cc'),
    bcc: people('bcc'),
    from: toRecipient(mail.from),
    subject: mail.subject,
    html: textOf('text/html'),
    text: textOf('text/plain'),
    attachments: (mail.attachments ?? []).map(({ content, filename, type = '', content_id }) => ({
      name: filename,
      type,
      content: Buffer.from(content, 'base64'),
      contentId: content_id,
    })),
    sendAt: mail.send_at === undefined ? undefined : new Date(mail.send_at * 1000),
  })
}

function toRecipient({ email, name }: MailAddress): Recipient {
  return { address: email, name }
}

function addAndroidPush(outbox: Outbox, { token, data = {} }: AndroidMessage): void {
  // The text is read from the data fields, not from the notification. A payload arrives as a
  // string because data holds only strings, so it is parsed here.
  const { title = '', message = '', payload } = data
  const to = [{ address: token, name: 'Android device' }]
  outbox.add({ kind: 'push', to, title, text: message, payload: payload && parseObject(payload) })
}

function addApplePush(outbox: Outbox, { device, aps, payload }: AppleMessage): void {
  // An alert may be a record or a bare text. The text "Hello" becomes { body: 'Hello' }, which
  // leaves the title empty.
  const alert = isRecord(aps.alert) ? aps.alert : { body: aps.alert }
  const [title, text] = [alert.title, alert.body].map((part) => plainText(part ?? ''))
  const to = [{ address: device, name: 'Apple device' }]
  outbox.add({ kind: 'push', to, title: title!, text: text!, payload })
}

// Writes mails in the form in which they travel, and reads their headers. Nothing that people have typed can add a header:
// line breaks and other control characters are left out of them. Nor can an address hold a second one.

import { moment } from '../../../common/moment'
import { generateUID36 } from '../../../common/ids'

export interface GmailRecipient {
  readonly name: string
  readonly address: string
}

export interface OutgoingMail {
  readonly from: string
  readonly fromName: string
  readonly to: readonly GmailRecipient[]
  readonly cc: readonly GmailRecipient[]
  readonly bcc: readonly GmailRecipient[]
  readonly replyTo: readonly string[]
  readonly subject: string
  readonly body: string
  readonly htmlBody: string
  readonly attachments: readonly OutgoingAttachment[]
}

export interface OutgoingAttachment {
  readonly fileName: string
  readonly mimeType: string
  /** In base64. */
  readonly data: string | undefined
}

const LINE = '\r\n'
/** Bytes of a text that fit into one encoded word. */
const WORD_BYTES = 42
const BASE64_LINE = 76
/** Mail servers refuse longer lines than 998 characters. */
const FOLD = `${LINE} `
const LONGEST_LINE = 900

export function mimeText(mail: OutgoingMail): string {
  const { fromName, from, to, cc, bcc, replyTo, subject, attachments } = mail
  const headers = [
    `From: ${person({ name: fromName, address: from })}`,
    `To: ${listed(to.map(person))}`,
    ...(cc.length > 0 ? [`Cc: ${listed(cc.map(person))}`] : []),
    ...(bcc.length > 0 ? [`Bcc: ${listed(bcc.map(person))}`] : []),
    ...(replyTo.length > 0 ? [`Reply-To: ${listed(replyTo.map(single))}`] : []),
    `Subject: ${encoded(subject)}`,
    `Date: ${moment().locale('en').format('ddd, DD MMM YYYY HH:mm:ss ZZ')}`,
    'MIME-Version: 1.0',
  ]
  const text = textPart(mail)
  if (attachments.length === 0) return [...headers, text].join(LINE)
  const boundary = generateUID36()
  const parts = [text, ...attachments.map(attachmentPart)]
  return [
    ...headers,
    `Content-Type: multipart/mixed; boundary="${boundary}"`,
    '',
    ...parts.map((part) => `--${boundary}${LINE}${part}`),
    `--${boundary}--`,
    '',
  ].join(LINE)
}

function textPart({ body, htmlBody }: OutgoingMail): string {
  const type = htmlBody ? 'html' : 'plain'
  return [
    `Content-Type: text/${type}; charset=UTF-8`,
    'Content-Transfer-Encoding: base64',
    '',
    inLines(Buffer.from(htmlBody || body).toString('base64')),
  ].join(LINE)
}

function attachmentPart({ fileName, mimeType, data = '' }: OutgoingAttachment): string {
  const name = encoded(fileName.replaceAll('"', "'"))
  return [
    `Content-Type: ${plain(mimeType)}; name="${name}"`,
    'Content-Transfer-Encoding: base64',
    `Content-Disposition: attachment; filename="${name}"; filename*=UTF-8''${inPercent(fileName)}`,
    '',
    inLines(data),
  ].join(LINE)
}

function person({ name, address }: GmailRecipient): string {
  const shown = plain(name).replaceAll(/["\\]/g, '')
  const written = isAscii(shown) ? `"${shown}"` : encoded(shown)
  return shown ? `${written} <${single(address)}>` : `<${single(address)}>`
}

function listed(people: readonly string[]): string {
  return people.join(`,${FOLD}`)
}

function single(address: string): string {
  const clean = plain(address)
  if (/[\s<>,;:"]/.test(clean)) throw new Error('This is no address of a mail')
  return clean
}

/** These characters have a meaning there, too. */
function inPercent(text: string): string {
  return encodeURIComponent(Buffer.from(text).toString()).replaceAll(
    /['()*]/g,
    (letter) => `%${letter.charCodeAt(0).toString(16)}`,
  )
}

/** Only letters of ASCII may stand in a header as they are. */
function encoded(text: string): string {
  const clean = plain(text)
  if (isAscii(clean) && clean.length < LONGEST_LINE) return clean
  const words: string[] = []
  let word = ''
  for (const letter of clean) {
    if (Buffer.byteLength(word + letter) > WORD_BYTES) {
      words.push(word)
      word = ''
    }
    word += letter
  }
  return [...words, word].map((part) => `=?UTF-8?B?${Buffer.from(part).toString('base64')}?=`).join(FOLD)
}

function plain(text: string): string {
  return text.replaceAll(/\p{Cc}+/gu, ' ').trim()
}

function isAscii(text: string): boolean {
  return /^[ -~]*$/.test(text)
}

function inLines(base64: string): string {
  return base64.match(new RegExp(`.{1,${BASE64_LINE}}`, 'g'))?.join(LINE) ?? ''
}

/** Names in quotes may hold commas. */
export function readPeople(text: string): GmailRecipient[] {
  return (text.match(/("(\\.|[^"\\])*"|[^,])+/g) ?? []).map(readPerson)
}

/** "Ada Rossi <ada@example.com>" */
export function readPerson(text: string): GmailRecipient {
  const start = text.lastIndexOf('<')
  if (start < 0) return { name: text.trim(), address: text.trim() }
  const address = text.slice(start + 1, text.lastIndexOf('>')).trim()
  return { name: text.replace(address, '').replaceAll(/[<>]/g, '').trim(), address }
}

export function fromBase64Url(data: string): Buffer {
  return Buffer.from(data, 'base64url')
}

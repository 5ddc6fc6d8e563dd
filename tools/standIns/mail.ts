// The stand-in for the mail service. It accepts and refuses the same mails as the real one.

import { randomBytes } from 'node:crypto'
import { isRecord, parseObject } from '../../common/values'
import { StandIn } from './standIn'
import type { ServiceRequest, ServiceResponse } from './standIn'

const MOST_BYTES = 30 * 1024 * 1024
const MOST_RECIPIENTS = 1000
const ADDRESS = /^[^\s@]+@[^\s@.]+(\.[^\s@.]+)+$/

export interface MailAddress {
  email: string
  name?: string
}

/** A mail that the service has taken. */
export interface SentMail {
  personalizations: { to: MailAddress[]; cc?: MailAddress[]; bcc?: MailAddress[] }[]
  from: MailAddress
  reply_to?: MailAddress
  subject: string
  content: { type: string; value: string }[]
  attachments?: { content: string; filename: string; type?: string; content_id?: string }[]
  headers?: Record<string, string>
  send_at?: number
}

interface Refusal {
  message: string
  field: string | null
}

/** Accepts mails with one of these keys, and passes each on with its key. */
export function mailService(keys: readonly string[], onMail: (mail: SentMail, key: string) => void): StandIn {
  return new StandIn((request) => {
    const key = /^Bearer (.+)$/.exec(request.headers.authorization ?? '')?.[1] ?? ''
    // The request itself is judged first and its body is parsed only afterwards, so an unknown key
    // gets 401 even with a broken mail.
    const refused = refusedRequest(request, keys.includes(key))
    if (refused) return refused
    const mail = parseObject(String(request.body))
    const refusal = refusalOf(mail)
    if (refusal) return answer(400, refusal.message, refusal.field)
    // refusalOf has looked at recipients, sender, subject and content. Attachments, headers,
    // reply_to and send_at are handed on as they came.
    onMail(mail as SentMail, key)
    // Success has no body. The id of the mail is found only in the header.
    return { status: 202, headers: { 'x-message-id': randomBytes(16).toString('base64url') } }
  })
}

/**
 * The order decides which error is seen when several apply: a wrong path gives 404 whatever the
 * method or the key.
 */
function refusedRequest(
  { method, path, headers, body }: ServiceRequest,
  isKnown: boolean,
): ServiceResponse | null {
  if (path !== '/v3/mail/send') return answer(404, 'not found')
  if (method !== 'POST') return answer(405, 'method not allowed')
  if (!isKnown) return answer(401, 'The provided authorization grant is invalid, expired, or revoked')
  // Comparing only the start lets "application/json; charset=utf-8" through. A missing header is
  // refused as well.
  if (!headers['content-type']?.startsWith('application/json'))
    return answer(415, 'Content-Type should be application/json.')
  return body.length > MOST_BYTES ? answer(413, 'Payload too large') : null
}

function answer(status: number, message: string, field: string | null = null): ServiceResponse {
  return { status, body: { errors: [{ message, field, help: null }] } }
}

/** The first thing in the mail that the service refuses. */
function refusalOf(mail: unknown): Refusal | null {
  if (!isRecord(mail)) return { message: 'Bad Request', field: null }
  // Entries that are not objects are dropped, so a list of plain strings counts as empty.
  const groups = records(mail.personalizations)
  if (groups.length === 0)
    return {
      message: 'The personalizations field is required and must have at least one personalization.',
      field: 'personalizations',
    }
  // The first group with a fault ends the check. Its index becomes part of the field, as in
  // "personalizations.1.to".
  for (const [index, group] of groups.entries()) {
    const refusal = recipientRefusal(group, `personalizations.${index}`)
    if (refusal) return refusal
  }
  if (!isRecord(mail.from) || !isAddress(mail.from.email))
    return { message: 'The from object must be provided for every email send.', field: 'from.email' }
  if (typeof mail.subject !== 'string' || !mail.subject)
    return { message: 'The subject is required.', field: 'subject' }
  return contentRefusal(records(mail.content))
}

function recipientRefusal(group: Record<string, unknown>, field: string): Refusal | null {
  if (records(group.to).length === 0)
    return {
      message:
        'The to array is required for all personalization objects, and must have at least one email object with a valid email address.',
      field: `${field}.to`,
    }
  const known = new Set<string>()
  for (const kind of ['to', 'cc', 'bcc']) {
    // A group may leave out cc or bcc, but may not send an empty list. An empty to was caught
    // above.
    if (Array.isArray(group[kind]) && group[kind].length === 0)
      return { message: `The ${kind} array must not be empty.`, field: `${field}.${kind}` }
    for (const [index, { email }] of records(group[kind]).entries()) {
      if (!isAddress(email))
        return { message: 'Does not contain a valid address.', field: `${field}.${kind}.${index}.email` }
      if (known.has(email.toLowerCase()))
        return {
          message: `Each email address in the personalization block should be unique between to, cc, and bcc. We found the first duplicate instance of [${email}] in the ${field}.${kind} field.`,
          field,
        }
      known.add(email.toLowerCase())
    }
  }
  // As no address enters the set twice, its size is the number of recipients in this group: 1000
  // pass, 1001 do not.
  return known.size > MOST_RECIPIENTS ? { message: 'There are too many recipients.', field } : null
}

function contentRefusal(content: Record<string, unknown>[]): Refusal | null {
  if (content.length === 0)
    return {
      message: 'Unless a valid template_id is provided, the content parameter is required.',
      field: 'content',
    }
  // Gives -1 when all parts have text, otherwise the index that the field names.
  const empty = content.findIndex(({ value }) => typeof value !== 'string' || !value)
  if (empty >= 0)
    return {
      message: 'The content value must be a string at least one character in length.',
      field: `content.${empty}.value`,
    }
  const types = content.map(({ type }) => type)
  // A set smaller than the list means that a type occurs twice. The index of text/plain may be 0,
  // or -1 when it is absent; html before plain gives 1 and is refused.
  if (new Set(types).size < types.length || types.indexOf('text/plain') > 0)
    return {
      message:
        'If present, text/plain and text/html may only be provided once, and text/plain must be first, followed by text/html.',
      field: 'content',
    }
  return null
}

/**
 * Narrows the type too, which lets recipientRefusal call toLowerCase on the address.
 */
function isAddress(email: unknown): email is string {
  return typeof email === 'string' && ADDRESS.test(email)
}

/**
 * Turns a missing or wrong value into an empty list, so the callers need no check of their own
 * before they loop or count.
 */
function records(value: unknown): Record<string, unknown>[] {
  return Array.isArray(value) ? value.filter(isRecord) : []
}

// The stand-in for the SMS service. Each town has an account. Numbers must have their country's prefix.

import { randomBytes } from 'node:crypto'
import { StandIn } from './standIn'
import type { ServiceResponse } from './standIn'

const MOST_CHARACTERS = 1600
/**
 * A plus sign and 8 to 15 digits, the first of them not 0. Spaces and hyphens aren't accepted.
 */
const NUMBER = /^\+[1-9]\d{7,14}$/
const PATH = /^\/2010-04-01\/Accounts\/([^/]+)\/Messages\.json$/

export interface SentSms {
  account: string
  to: string
  from: string
  text: string
}

/** `accounts`: for each account's id, its token. */
export function smsService(accounts: ReadonlyMap<string, string>, onSms: (sms: SentSms) => void): StandIn {
  // Checks the address, the account and then the fields. The callback runs before the answer is
  // sent, so the message has been handed on when the sender hears of its success.
  return new StandIn(({ method, path, headers, body }) => {
    const account = PATH.exec(path)?.[1]
    if (!account || method !== 'POST')
      return refusal(20404, `The requested resource ${path} was not found`, 404)
    // The header holds "id:token" in Base64. Without it the id is empty and the token undefined,
    // which the next check refuses.
    const [id = '', token] = Buffer.from((headers.authorization ?? '').replace('Basic ', ''), 'base64')
      .toString()
      .split(':')
    // The id must also match the one in the address, so an account can't send under another's
    // address.
    if (id !== account || !token || accounts.get(id) !== token) return refusal(20003, 'Authenticate', 401)
    const form = new URLSearchParams(String(body))
    // Missing fields become empty strings, which refusalOf reports as missing.
    const sms = {
      account,
      to: form.get('To') ?? '',
      from: form.get('From') ?? '',
      text: form.get('Body') ?? '',
    }
    const refused = refusalOf(sms)
    if (refused) return refused
    onSms(sms)
    return { status: 201, headers: { 'twilio-request-id': `RQ${uniqueId()}` }, body: accepted(sms) }
  })
}

/**
 * Tells an absent number from a malformed one, each with its own code. The recipient is checked
 * before the sender and the text, and only the first problem is reported.
 */
function refusalOf({ to, from, text }: SentSms): ServiceResponse | null {
  if (!to) return refusal(21604, "A 'To' phone number is required.")
  if (!NUMBER.test(to)) return refusal(21211, `The 'To' number ${to} is not a valid phone number.`)
  if (!from) return refusal(21603, "A 'From' phone number is required.")
  if (!NUMBER.test(from))
    return refusal(
      21606,
      `The 'From' phone number provided (${from}) is not a valid message-capable phone number.`,
    )
  if (!text) return refusal(21602, 'Message body is required.')
  // Exactly 1600 characters still pass.
  return text.length > MOST_CHARACTERS
    ? refusal(21617, `The concatenated message body exceeds the ${MOST_CHARACTERS} character limit.`)
    : null
}

/**
 * The status goes into both the answer itself and its body. Wrong fields use the default of 400.
 */
function refusal(code: number, message: string, status = 400): ServiceResponse {
  const more_info = `https://www.twilio.com/docs/errors/${code}`
  return {
    status,
    headers: { 'twilio-request-id': `RQ${uniqueId()}` },
    body: { code, message, more_info, status },
  }
}

/**
 * The number of segments is rounded up and sent as a string: 300 characters give "2", since 300 /
 * 153 is about 1.96.
 */
function accepted({ account, to, from, text }: SentSms): object {
  return {
    sid: `SM${uniqueId()}`,
    account_sid: account,
    to,
    from,
    body: text,
    status: 'queued',
    num_segments: String(Math.ceil(text.length / 153)),
    direction: 'outbound-api',
    error_code: null,
    error_message: null,
  }
}

function uniqueId(): string {
  return randomBytes(16).toString('hex')
}

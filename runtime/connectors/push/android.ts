// Push messages to Android devices, one request a device.

import { isSafeAddress } from '../../../common/serviceSettings'
import { plainText } from '../../../common/texts'
import { asRecord, isRecord, parseObject } from '../../../common/values'
import { askService, servicesOf } from '../request'
import type { Cloud, ServiceAnswer } from '../request'
import type { DeviceOutcome, PushMessage } from './message'
import { signedToken, tokenTime } from './signedToken'

/**
 * Trades a service account for an access token, posts the message once for each device, all at the
 * same time, and sorts the devices into sent and failed. The account is checked and the token
 * fetched before the first device is addressed, so an error in either rejects the whole call.
 * After that, an answer other than 200 only marks its own device. The content is built once and
 * shared by all requests.
 */
const SERVICE = 'Android push'
const TIME_LIMIT = 10_000
const HOUR = 3600
const SCOPE = 'https://www.googleapis.com/auth/firebase.messaging'
const GRANT = 'urn:ietf:params:oauth:grant-type:jwt-bearer'

/** The apps read a notification's text under this name, whatever the sender calls it. */
const TEXT_FIELDS: ReadonlySet<string> = new Set(['body', 'alert'])
/** What Apple's service calls them, for messages to both. */
const PRIORITIES: ReadonlyMap<unknown, string> = new Map([
  [10, 'HIGH'],
  [5, 'NORMAL'],
])
/** Names that the service keeps for itself. */
const RESERVED = /^(from|message_type|gcm.*|google.*)$/

interface ServiceAccount {
  project_id: string
  client_email: string
  private_key: string
  token_uri: string
}

/** Rejects when nothing could be sent at all. */
export async function sendToAndroid(
  cloud: Cloud,
  key: string | null | undefined,
  message: PushMessage,
  tokens: readonly string[],
): Promise<DeviceOutcome> {
  // An empty key counts as none and falls back to the deployment's account, like null.
  const account = parseObject(key || servicesOf(cloud).fcmKey)
  if (!isServiceAccount(account)) throw new Error('The key for Android push is no service account')
  const token = await accessToken(cloud, account)
  const address = `${servicesOf(cloud).fcmUrl}/v1/projects/${encodeURIComponent(account.project_id)}/messages:send`
  const outcome: DeviceOutcome = { sent: [], failed: [] }
  const content = contentOf(message)
  const send = async (device: string): Promise<void> => {
    const answer = await askService(cloud, SERVICE, address, {
      method: 'POST',
      headers: { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' },
      body: JSON.stringify({ message: { token: device, ...content } }),
      limit: TIME_LIMIT,
    })
    if (answer.status === 200) outcome.sent.push({ device })
    else outcome.failed.push({ device, status: answer.status, response: { reason: reasonOf(answer) } })
  }
  // Devices enter the outcome as their answers arrive, so its order can differ from that of the
  // tokens.
  await Promise.all(tokens.map(send))
  return outcome
}

/**
 * Takes the priority out, so that it doesn't travel as data. { title: 'T', badge: 1, priority: 10
 * } becomes data { title: 'T', badge: '1' }, a notification with the title 'T' and an empty body,
 * and the Android priority 'HIGH'.
 */
function contentOf({ priority, ...fields }: PushMessage): object {
  const given = Object.entries(fields).filter(
    ([name, value]) => value !== undefined && value !== null && !RESERVED.test(name),
  )
  // Records are left out here: as a text they would show up as JSON on the phone. They still
  // travel in the data.
  const { title = '', message = '' } = dataOf(given.filter(([, value]) => !isRecord(value)))
  return {
    data: dataOf(given),
    // Phones show this part by themselves while the app isn't open.
    ...((title || message) && { notification: { title, body: message } }),
    ...(priority
      ? { android: { priority: PRIORITIES.get(priority) ?? String(priority).toUpperCase() } }
      : {}),
  }
}

function dataOf(fields: readonly [name: string, value: unknown][]): Record<string, string> {
  // If a message has several text fields, they all become `message` and the last one wins.
  return Object.fromEntries(
    fields.map(([name, value]) => [TEXT_FIELDS.has(name) ? 'message' : name, asText(value)]),
  )
}

function asText(value: unknown): string {
  return typeof value === 'string' ? value : JSON.stringify(value)
}

async function accessToken(cloud: Cloud, account: ServiceAccount): Promise<string> {
  const now = tokenTime()
  const { client_email: iss, token_uri: aud } = account
  // `iat` and `exp` count seconds, as tokenTime does. `aud` must name the address that the request
  // goes to.
  const claims = { iss, scope: SCOPE, aud, iat: now, exp: now + HOUR }
  const { json } = await askService(cloud, SERVICE, aud, {
    method: 'POST',
    headers: { 'Content-Type': 'application/x-www-form-urlencoded' },
    body: new URLSearchParams({
      grant_type: GRANT,
      assertion: signedToken('RS256', { typ: 'JWT' }, claims, account.private_key),
    }).toString(),
    limit: TIME_LIMIT,
  })
  // The status isn't looked at: a token in the answer means success, and anything else becomes the
  // text of the error.
  const { access_token: token, error_description, error } = asRecord(json)
  if (typeof token === 'string') return token
  throw new Error(plainText(error_description ?? error ?? 'The Android push service does not answer'))
}

/** The service's own code where it gives one: "UNREGISTERED" means that the device is gone. */
function reasonOf({ status, json }: ServiceAnswer): string {
  if (status === 0) return 'no answer'
  const error = asRecord(asRecord(json).error)
  const details: unknown[] = Array.isArray(error.details) ? error.details : []
  // The first detail with a code wins, then the error's own status, then the number of the HTTP
  // status.
  const codes = details.map((detail) => (isRecord(detail) ? detail.errorCode : undefined))
  return plainText(codes.find((code) => code !== undefined) ?? error.status ?? status)
}

function isServiceAccount(value: unknown): value is ServiceAccount {
  const fields = ['project_id', 'client_email', 'private_key', 'token_uri']
  if (!isRecord(value) || fields.some((field) => typeof value[field] !== 'string' || !value[field]))
    return false
  // The signed assertion is posted to this address, so the address is checked too. `canParse` goes
  // first because `new URL` throws on a malformed text.
  const address = String(value.token_uri)
  return URL.canParse(address) && isSafeAddress(new URL(address))
}

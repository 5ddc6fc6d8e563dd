// Sends push messages to Apple's devices. Each call uses one connection for all its devices, since the service allows
// only a few.

import { readFile } from 'node:fs/promises'
import { connect } from 'node:http2'
import type { ClientHttp2Session, OutgoingHttpHeaders } from 'node:http2'
import { text } from 'node:stream/consumers'
import { plainText } from '../../../common/texts'
import { isRecord, parseObject } from '../../../common/values'
import { logFailure, servicesOf } from '../request'
import type { Cloud } from '../request'
import type { DeviceOutcome, PushMessage } from './message'
import { signedToken, tokenTime } from './signedToken'

const TIME_LIMIT = 10_000
const PRODUCTION = 'https://api.push.apple.com'
const DEVELOPMENT = 'https://api.sandbox.push.apple.com'
/**
 * Seconds that a token is used. The service accepts it for an hour, and refuses senders who bring new ones every few
 * minutes.
 */
const TOKEN_USE = 40 * 60

export interface AppleCredentials {
  /** The signing key, or the path of its file. */
  appleKey?: string
  appleKeyId?: string
  appleTeamId?: string
  /** False for apps that developers have installed directly. */
  production?: boolean
}

/** Fields of a message that travel as headers. */
const HEADERS: ReadonlyMap<string, string> = new Map([
  ['topic', 'apns-topic'],
  ['priority', 'apns-priority'],
  ['expiry', 'apns-expiration'],
  ['id', 'apns-id'],
  ['collapseId', 'apns-collapse-id'],
  ['pushType', 'apns-push-type'],
])
const PRIORITIES: ReadonlyMap<unknown, number> = new Map([
  ['high', 10],
  ['normal', 5],
])
const TEXT_FIELDS: ReadonlySet<string> = new Set(['body', 'message'])

/** The present token of each signing key, kept for the application with these settings. */
const keptTokens = new WeakMap<object, Map<string, { token: string; made: number }>>()

/** Rejects when the credentials can't be used. */
export async function sendToApple(
  cloud: Cloud,
  credentials: AppleCredentials,
  message: PushMessage,
  devices: readonly string[],
): Promise<DeviceOutcome> {
  const authorization = `bearer ${await providerToken(cloud, credentials)}`
  const { headers, body } = toNotification(message)
  const { apnUrl } = servicesOf(cloud)
  const connection = connect(
    credentials.production === false ? apnUrl.replace(PRODUCTION, DEVELOPMENT) : apnUrl,
  )
  // Each request reports the connection's failure by itself.
  connection.on('error', () => {})
  AbortSignal.timeout(TIME_LIMIT).addEventListener('abort', () => connection.destroy(new Error('time limit')))
  const outcome: DeviceOutcome = { sent: [], failed: [] }
  const waiting = devices.values()
  const sendNext = async (): Promise<boolean> => {
    const { value: device } = waiting.next()
    if (device === undefined) return false
    const path = `/3/device/${encodeURIComponent(device)}`
    const request = { ':method': 'POST', ':path': path, authorization, ...headers }
    const { status, reason } = await answerOf(cloud, connection, request, body)
    if (status === 200) outcome.sent.push({ device })
    else outcome.failed.push({ device, status, response: { reason } })
    return true
  }
  const sendAll = async (): Promise<void> => {
    while (await sendNext());
  }
  // The service takes only one request from a new sender. Its answer says how many it takes at a time.
  await sendNext()
  const { maxConcurrentStreams = 1 } = connection.remoteSettings ?? {}
  await Promise.all(Array.from({ length: Math.min(maxConcurrentStreams, devices.length) }, sendAll))
  connection.destroy()
  return outcome
}

async function answerOf(
  cloud: Cloud,
  connection: ClientHttp2Session,
  headers: OutgoingHttpHeaders,
  body: string,
): Promise<{ status: number; reason: string }> {
  let answered: { status: number; id: string | null } = { status: 0, id: null }
  try {
    const stream = connection.request(headers)
    stream.once('response', (answer) => {
      answered = { status: answer[':status'] ?? 0, id: String(answer['apns-id'] ?? '') }
    })
    stream.end(body)
    const refusal = parseObject(await text(stream))
    if (answered.status === 200) return { status: 200, reason: '' }
    const reason = isRecord(refusal) && typeof refusal.reason === 'string' ? refusal.reason : 'no answer'
    logFailure(cloud, 'Apple push', reason, answered.id)
    return { status: answered.status, reason }
  } catch {
    logFailure(cloud, 'Apple push', 'no answer')
    return { status: 0, reason: 'no answer' }
  }
}

function toNotification(message: PushMessage): { headers: OutgoingHttpHeaders; body: string } {
  const headers: OutgoingHttpHeaders = { 'apns-push-type': 'alert', 'apns-priority': 10 }
  const { title, payload, ...fields } = message
  const aps: Record<string, unknown> = {}
  for (const [name, value] of Object.entries(fields)) {
    const header = HEADERS.get(name)
    if (value === undefined || value === null) continue
    if (header) headers[header] = PRIORITIES.get(value) ?? plainText(value)
    else aps[TEXT_FIELDS.has(name) ? 'alert' : name] = value
  }
  if (title && typeof aps.alert === 'string') aps.alert = { title, body: aps.alert }
  return { headers, body: JSON.stringify({ payload, aps }) }
}

async function providerToken(cloud: Cloud, credentials: AppleCredentials): Promise<string> {
  const services = servicesOf(cloud)
  const {
    appleKey = services.apnKey,
    appleKeyId = services.apnKeyId,
    appleTeamId = services.apnTeamId,
  } = credentials
  if (!appleKey || !appleKeyId || !appleTeamId)
    throw new Error('Apple push needs a signing key, its id and the id of its team')
  const tokens = keptTokens.get(services) ?? new Map<string, { token: string; made: number }>()
  keptTokens.set(services, tokens)
  const name = JSON.stringify([appleTeamId, appleKeyId, appleKey])
  const now = tokenTime()
  const kept = tokens.get(name)
  if (kept && now - kept.made < TOKEN_USE) return kept.token
  const key = appleKey.includes('PRIVATE KEY') ? appleKey : await readKey(appleKey)
  const token = signedToken('ES256', { kid: appleKeyId }, { iss: appleTeamId, iat: now }, key)
  tokens.set(name, { token, made: now })
  return token
}

async function readKey(path: string): Promise<string> {
  try {
    return await readFile(path, 'utf8')
  } catch {
    throw new Error("The signing key for Apple push can't be read")
  }
}

// The stand-in for Apple's push service. It only speaks HTTP/2.

import { generateKeyPairSync, randomUUID } from 'node:crypto'
import { isRecord, parseObject } from '../../../common/values'
import { StandIn } from '../standIn'
import type { ServiceRequest } from '../standIn'
import { readToken, secondsNow } from './signedToken'

const HOUR = 3600
const MOST_BYTES = 4096
/**
 * 32 to 100 pairs of hex digits, that is 64 to 200 characters, in upper or lower case.
 */
const DEVICE = /^([0-9a-f]{2}){32,100}$/i

export interface AppleMessage {
  device: string
  topic: string
  aps: Record<string, unknown>
  payload?: unknown
}

export class ApplePushService extends StandIn {
  /** Devices that have removed the app. */
  readonly gone = new Set<string>()
  /**
   * Made anew for each instance. senderRefusal checks against its public half, so senders must
   * sign with this instance's signingKey.
   */
  private readonly keys = generateKeyPairSync('ec', { namedCurve: 'prime256v1' })

  constructor(
    /** The ids of the signing key and of its owner. */
    private readonly ids: { keyId: string; teamId: string },
    private readonly onMessage: (message: AppleMessage) => void,
  ) {
    // Refused requests get an id in the headers, too: the sender's own in capitals, or a new one.
    // STATUS is declared further down, but it is read only when a request arrives, after the
    // module has loaded.
    super((request) => {
      const reason = this.refusalOf(request)
      const headers = { 'apns-id': String(request.headers['apns-id'] ?? randomUUID()).toUpperCase() }
      return reason ? { status: STATUS[reason], headers, body: { reason } } : { status: 200, headers }
    }, 'HTTP/2')
  }

  get signingKey(): string {
    return this.keys.privateKey.export({ type: 'pkcs8', format: 'pem' }) as string
  }

  /**
   * Gives the first reason to refuse, or null once the message has been handed on. The order
   * decides which reason a sender sees when several apply: a wrong token hides a missing topic,
   * for example.
   */
  private refusalOf({ method, path, headers, body }: ServiceRequest): Reason | null {
    const device = /^\/3\/device\/(.*)$/.exec(path)?.[1]
    if (device === undefined) return 'BadPath'
    if (method !== 'POST') return 'MethodNotAllowed'
    const sender = this.senderRefusal(/^bearer (.+)$/i.exec(headers.authorization ?? '')?.[1])
    if (sender) return sender
    const topic = headers['apns-topic']
    if (typeof topic !== 'string' || !topic) return 'MissingTopic'
    if (!DEVICE.test(device)) return 'BadDeviceToken'
    // The header is a string, so the numbers are compared as strings. It may also be missing.
    if (!['1', '5', '10', undefined].includes(headers['apns-priority'] as string | undefined))
      return 'BadPriority'
    // Counts the bytes of the raw body. Exactly 4096 still pass.
    if (body.length > MOST_BYTES) return 'PayloadTooLarge'
    const content = parseObject(String(body))
    if (!isRecord(content) || !isRecord(content.aps)) return 'PayloadEmpty'
    // Comes last, so only a message that is otherwise valid learns that the app is gone.
    if (this.gone.has(device)) return 'Unregistered'
    this.onMessage({ device, topic, aps: content.aps, payload: content.payload })
    return null
  }

  /**
   * Null means that the sender is accepted. A bad signature gives no content, so the comparison of
   * the key's id fails and the next lines can rely on the claims.
   */
  private senderRefusal(token: string | undefined): Reason | null {
    if (!token) return 'MissingProviderToken'
    const content = readToken(token, this.keys.publicKey)
    if (content?.header.kid !== this.ids.keyId || content.claims.iss !== this.ids.teamId)
      return 'InvalidProviderToken'
    // The distance counts in both directions: 3599 seconds before or after now pass, 3600 don't. A
    // missing time gives NaN and so counts as expired.
    return Math.abs(secondsNow() - Number(content.claims.iat)) < HOUR ? null : 'ExpiredProviderToken'
  }
}

/**
 * Reason is derived from these keys, so a new reason needs its status here before refusalOf can
 * return it.
 */
const STATUS = {
  BadDeviceToken: 400,
  BadPriority: 400,
  MissingTopic: 400,
  PayloadEmpty: 400,
  ExpiredProviderToken: 403,
  InvalidProviderToken: 403,
  MissingProviderToken: 403,
  BadPath: 404,
  MethodNotAllowed: 405,
  Unregistered: 410,
  PayloadTooLarge: 413,
} as const

type Reason = keyof typeof STATUS

// The stand-in for the push services of browsers. It also acts as the browsers: it makes their subscriptions and
// deciphers their messages.

import { createDecipheriv, createECDH, createPublicKey, hkdfSync, randomBytes } from 'node:crypto'
import type { ECDH } from 'node:crypto'
import type { PushSubscription } from 'web-push'
import { StandIn } from '../standIn'
import type { ServiceRequest, ServiceResponse } from '../standIn'
import { readToken, secondsNow } from './signedToken'

const DAY = 86_400
const MOST_BYTES = 4096

interface Browser {
  /** The public key of the sender whose messages the browser accepts. */
  senderKey: string
  keys: ECDH
  secret: Buffer
}

export class BrowserPushService extends StandIn {
  private readonly browsers = new Map<string, Browser>()

  constructor(private readonly onMessage: (message: unknown, browser: string) => void) {
    super((request) => this.take(request))
  }

  /** Makes a browser accept messages from the sender with this public key. */
  subscribe(senderKey: string): PushSubscription {
    const [id, keys, secret] = [randomBytes(8).toString('hex'), createECDH('prime256v1'), randomBytes(16)]
    const p256dh = keys.generateKeys('base64url')
    this.browsers.set(id, { senderKey, keys, secret })
    return { endpoint: `${this.origin}/push/${id}`, keys: { p256dh, auth: secret.toString('base64url') } }
  }

  unsubscribe({ endpoint }: PushSubscription): void {
    this.browsers.delete(endpoint.split('/').at(-1)!)
  }

  private take({ method, path, headers, body }: ServiceRequest): ServiceResponse {
    const id = path.replace('/push/', '')
    const browser = this.browsers.get(id)
    if (method !== 'POST') return { status: 405 }
    if (!browser) return { status: 410, body: 'push subscription has unsubscribed or expired.' }
    if (!/^\d+$/.test(String(headers.ttl))) return { status: 400, body: 'missing TTL header' }
    const [, token = '', key = ''] = /^vapid t=([^,]+), *k=(.+)$/.exec(headers.authorization ?? '') ?? []
    if (key !== browser.senderKey || !this.isSender(token, key))
      return { status: 403, body: 'the key in the authorization header does not belong to the sender' }
    if (body.length > MOST_BYTES) return { status: 413, body: 'payload too large' }
    if (headers['content-encoding'] !== 'aes128gcm') return { status: 400, body: 'unknown content encoding' }
    this.onMessage(JSON.parse(decipher(body, browser)), id)
    return { status: 201 }
  }

  private isSender(token: string, key: string): boolean {
    const point = Buffer.from(key, 'base64url')
    const [x, y] = [point.subarray(1, 33), point.subarray(33)].map((half) => half.toString('base64url'))
    const publicKey = createPublicKey({ key: { kty: 'EC', crv: 'P-256', x, y }, format: 'jwk' })
    const claims = readToken(token, publicKey)?.claims
    const left = Number(claims?.exp) - secondsNow()
    return (
      claims?.aud === this.origin && left > 0 && left <= DAY && /^(mailto|https):/.test(String(claims.sub))
    )
  }
}

/** Deciphers a push message by RFC 8291 and RFC 8188. It has only one record. */
function decipher(body: Buffer, { keys, secret }: Browser): string {
  const salt = body.subarray(0, 16)
  const senderKey = body.subarray(21, 21 + body[20]!)
  const content = body.subarray(21 + senderKey.length)
  const people = Buffer.concat([Buffer.from('WebPush: info\0'), keys.getPublicKey(), senderKey])
  const shared = Buffer.from(hkdfSync('sha256', keys.computeSecret(senderKey), secret, people, 32))
  const derive = (name: string, length: number): Buffer =>
    Buffer.from(hkdfSync('sha256', shared, salt, `Content-Encoding: ${name}\0`, length))
  const cipher = createDecipheriv('aes-128-gcm', derive('aes128gcm', 16), derive('nonce', 12))
  cipher.setAuthTag(content.subarray(-16))
  const padded = Buffer.concat([cipher.update(content.subarray(0, -16)), cipher.final()])
  // A 2 marks the end of the last record. Everything after it only fills it up.
  return padded.subarray(0, padded.lastIndexOf(2)).toString()
}

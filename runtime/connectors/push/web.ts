// Sends push messages to browsers, each through the service of the browser's maker.

import { generateRequestDetails } from 'web-push'
import type { PushSubscription, RequestDetails } from 'web-push'
import { isRecord } from '../../../common/values'
import type { VapidKeys } from '../../device/notification'
import { askService, servicesOf } from '../request'
import type { Cloud } from '../request'
import type { PushMessage } from './message'

const TIME_LIMIT = 10_000
/** In seconds. */
const TIME_TO_LIVE = 60
const SECOND = 1000

/** Hosts of the services. A host may have further names before it. */
const PUSH_SERVICES = [
  'fcm.googleapis.com',
  'push.services.mozilla.com',
  'push.apple.com',
  'notify.windows.com',
]

export interface WebPushToken {
  token: PushSubscription
  keys: VapidKeys
}

export function isWebToken(token: unknown): token is WebPushToken {
  return isRecord(token) && isRecord(token.token) && typeof token.token.endpoint === 'string'
}

/** Reports the first failure as soon as it is known, or nothing once all browsers have their message. */
export async function sendToBrowsers(
  cloud: Cloud,
  message: PushMessage,
  tokens: readonly WebPushToken[],
  onOutcome: (failure?: string) => void,
): Promise<void> {
  let failed = false
  const send = async (token: WebPushToken): Promise<void> => {
    const failure = await failureOf(cloud, message, token)
    if (failure && !failed) onOutcome(failure)
    failed ||= !!failure
  }
  await Promise.all(tokens.map(send))
  if (!failed) onOutcome()
}

async function failureOf(cloud: Cloud, message: PushMessage, { token, keys }: WebPushToken): Promise<string> {
  // The address comes from the phone, so it may lead anywhere.
  if (!isPushService(cloud, token.endpoint)) return 'Error: unknown push service'
  let request: RequestDetails
  try {
    request = generateRequestDetails(token, JSON.stringify(message), {
      vapidDetails: { subject: keys.mailTo, publicKey: keys.publicKey, privateKey: keys.privateKey },
      TTL: timeToLive(message),
    })
  } catch (error) {
    return `Error: ${error instanceof Error ? error.message : String(error)}`
  }
  const { 'Content-Length': _length, ...headers } = request.headers as Record<string, string>
  const { status, text } = await askService(cloud, 'Web push', token.endpoint, {
    method: 'POST',
    headers,
    body: new Uint8Array(request.body!),
    limit: TIME_LIMIT,
  })
  if (status === 0) return 'Error: no answer'
  return status >= 200 && status <= 299 ? '' : `Error: status code:${status} body: ${JSON.stringify(text)}`
}

function timeToLive({ expiry }: PushMessage): number {
  return expiry === undefined ? TIME_TO_LIVE : Math.max(0, Math.round(expiry - Date.now() / SECOND))
}

/** Whether the address belongs to the service of a known browser, or to one that the cloud's settings add. */
function isPushService(cloud: Cloud, endpoint: string): boolean {
  if (!URL.canParse(endpoint)) return false
  const { protocol, host, origin } = new URL(endpoint)
  const isKnown = PUSH_SERVICES.some((service) => host === service || host.endsWith(`.${service}`))
  return (protocol === 'https:' && isKnown) || servicesOf(cloud).webPushOrigins.split(/\s+/).includes(origin)
}

// Push messages to the devices of customers and merchants: each token says by its form which service reaches it.

import type { Cloud } from '../request'
import { sendToAndroid } from './android'
import { sendToApple } from './apple'
import type { AppleCredentials } from './apple'
import type { DeviceOutcome, PushMessage } from './message'
import { isWebToken, sendToBrowsers } from './web'
import type { WebPushToken } from './web'

const ANDROID = 'gcm-'
const APPLE = 'apn-'

export interface PushCredentials extends AppleCredentials {
  /** The town's service account as JSON text; without it the deployment's own. */
  androidKey?: string | null
}

/**
 * What a service has done, the text of a failure that concerns all its tokens, nothing when all browsers have their
 * message, or 0 when no token was of use.
 */
export type PushOutcome = DeviceOutcome | string | undefined | 0

export type PushToken = string | WebPushToken

/** Resolves when all services have ended. Each kind of token reports once, as soon as its outcome is known. */
export async function push(
  cloud: Cloud,
  credentials: PushCredentials,
  message: PushMessage,
  token: PushToken | readonly unknown[],
  onOutcome: (outcome: PushOutcome) => void = () => {},
): Promise<void> {
  const tokens: readonly unknown[] = Array.isArray(token) ? token : [token]
  const android = withPrefix(tokens, ANDROID)
  const apple = withPrefix(tokens, APPLE)
  const browsers = tokens.filter(isWebToken)
  if (android.length + apple.length + browsers.length === 0) onOutcome(0)
  await Promise.all([
    android.length > 0 &&
      sendToAndroid(cloud, credentials.androidKey, message, android).catch(reasonOf).then(onOutcome),
    apple.length > 0 && sendToApple(cloud, credentials, message, apple).catch(reasonOf).then(onOutcome),
    browsers.length > 0 && sendToBrowsers(cloud, message, browsers, onOutcome),
  ])
}

function reasonOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error)
}

function withPrefix(tokens: readonly unknown[], prefix: string): string[] {
  return tokens.flatMap((token) =>
    typeof token === 'string' && token.startsWith(prefix) ? token.slice(prefix.length) : [],
  )
}

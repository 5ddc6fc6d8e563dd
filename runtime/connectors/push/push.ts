// Sends push messages to the devices of customers and merchants. The form of a token tells which service reaches the
// device.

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
  /** The town's service account as JSON text. Without it the deployment's own account is used. */
  androidKey?: string | null
}

/**
 * The outcome for each device; or the text of a failure that concerns all tokens; or nothing, when all browsers have
 * their message; or 0, when no token could be used.
 */
export type PushOutcome = DeviceOutcome | string | undefined | 0

export type PushToken = string | WebPushToken

/** Resolves when all services have answered. Each service reports once, as soon as its outcome is known. */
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

// Sends a push message to users of one edition of the app, and writes the outcome into the diary.

import { setTimeout as delay } from 'node:timers/promises'
import { parseObject } from '../../common/values'
import type { Session } from '../../runtime'
import { push } from '../../runtime/cloud'
import { scriviLog } from '../data/tenants/scriviLog.cloud'
import type { Appl } from '../data/tenants/appl'
import { vlAppID, vlTipoLog } from '../valueLists/app'

/** An app in the stores: that of one town, or the one for all merchants. */
export interface AppEdition {
  readonly codice: string
  /** Apple's name of the app. */
  readonly topic: string
  /** The service account for Android. Without it the deployment's own is used. */
  readonly androidKey?: string | null
}

/** What the app gets when the user opens the message. Installed apps know it by these names. */
export interface AppNotifica {
  /** The key of the campaign or the order. */
  readonly id: string | null
  readonly title: string
  readonly body: string
  /** The kind of link, one of `vlTipoCollegamento`, and where it leads. */
  readonly tipoNotifica?: number | null
  readonly linkNotifica?: string | null
  readonly imgNotifica?: string
}

export interface Push {
  readonly title: string
  readonly body: string
  readonly payload: AppNotifica
}

const CHUNK = 100
/** Milliseconds between two groups of devices, so that the services aren't flooded. */
const PAUSE = 1000

export const MERCHANT: AppEdition = { codice: vlAppID.Merchant, topic: topicOf(vlAppID.Merchant) }

export function editionOf({ Codice, TopicApple, ChiaveGoogle }: Appl): AppEdition {
  const codice = Codice ?? ''
  return { codice, topic: topicOf(codice) || (TopicApple ?? ''), androidKey: ChiaveGoogle }
}

/** Resolves when all services have answered, or when their time is over. */
export async function sendPush(
  session: Session,
  { codice, topic, androidKey = null }: AppEdition,
  { title, body, payload }: Push,
  tokens: readonly string[],
): Promise<void> {
  const message = { topic, title, badge: 1, sound: 'true', body, payload: { ...payload } }
  for (let start = 0; start < tokens.length; start += CHUNK) {
    if (start > 0) await delay(PAUSE)
    const chunk = tokens.slice(start, start + CHUNK)
    const outcomes: unknown[] = []
    const devices = chunk.map((token) => (isBrowser(token) ? parseObject(token) : token))
    await push(session.application, { androidKey }, message, devices, (outcome) => outcomes.push(outcome))
    const names = chunk.map((token) => (isBrowser(token) ? 'browser' : token))
    const oggetto = `${codice} -  res inviaNotifica() - ${names.join(',')}`
    for (const outcome of outcomes)
      await scriviLog(session, vlTipoLog.ServerSession, oggetto, JSON.stringify(outcome ?? null))
  }
}

/** Whether it is a browser's token. It contains keys, which must not appear in the diary. */
function isBrowser(token: string): boolean {
  return token.startsWith('{')
}

function topicOf(codice: string): string {
  return vlAppID.decodeValue(codice)?.d ?? ''
}

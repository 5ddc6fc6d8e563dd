// What a phone says of itself when it connects. All of it is only a claim.

import { moment } from '../../../common/moment'
import { asRecord } from '../../../common/values'
import { within } from '../../../common/within'
import { hasMoreRecords } from '../records'
import type { Sync } from '../sync'
import type { ConnectRequest, SpokenLanguage } from '../types'

/** Less than the phone waits for its answer. After its own limit the phone would stay away. */
const IDENTIFY_LIMIT = 10_000
const MOST_MESSAGES = 1000
/** Greatest length of what is kept of a phone while it is connected, and of a single name or format in it. */
const LONGEST_INTRODUCTION = 20_000
/** Records take far more memory than their text is long. */
const MOST_RECORDS = 1000
const LONGEST_NAME = 100

/** A record that comes from outside, so that its values can be anything. */
export type Sent<T> = Partial<Record<keyof T, unknown>>

export function isTooLong(sent: unknown): boolean {
  return hasMoreRecords(sent, MOST_RECORDS) || (JSON.stringify(sent)?.length ?? 0) > LONGEST_INTRODUCTION
}

export function isName(sent: unknown): sent is string {
  return typeof sent === 'string' && sent.length <= LONGEST_NAME
}

/** `undefined` for what isn't a short text. */
const nameIn = (sent: Sent<ConnectRequest>, name: keyof ConnectRequest): string | undefined => {
  const value = sent[name]
  return isName(value) ? value : undefined
}

export function takeSettings(sync: Sync, request: Sent<ConnectRequest>): void {
  const { locale, device } = sync.app
  const textOf = (name: keyof ConnectRequest): string | undefined => nameIn(request, name)
  sync.topics = request.topics
  sync.senderId = textOf('senderId') ?? sync.senderId
  sync.id = textOf('id') ?? sync.id
  sync.maxMessages = Math.min(Math.max(Math.trunc(Number(request.maxMessages)) || 100, 1), MOST_MESSAGES)
  sync.connectOptions = asRecord(request.connectOptions)
  sync.info = asRecord(request.info)
  const timeZone = textOf('timeZone') ?? ''
  locale.timeZone = moment.tz.zone(timeZone) ? timeZone : ''
  device.language = textOf('language')
  takeLanguage(sync, request)
  device.uuid = textOf('uuid')
}

export function takeLanguage({ app: { locale, device } }: Sync, sent: Sent<SpokenLanguage>): void {
  locale.setLanguage(nameIn(sent, 'spoken') ?? device.language)
  // The language also sets formats, which these replace.
  locale.dateFormat = nameIn(sent, 'dateFormat') || locale.dateFormat
  locale.timeFormat = nameIn(sent, 'timeFormat') || locale.timeFormat
}

/** Finds the visitor in the database. What the phone says of itself is only a claim. */
export async function identifyVisitor(sync: Sync): Promise<void> {
  const { app, connectOptions, ports } = sync
  const { identify } = app.application
  if (!identify) return
  const identified = identify(app, connectOptions)
  await within(IDENTIFY_LIMIT, identified, 'the database does not answer', ports.clock)
}

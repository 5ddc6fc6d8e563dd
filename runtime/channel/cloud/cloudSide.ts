// The cloud's end of the channel. It receives a phone, finds out who it is, and ends when the phone has gone. The
// hosting process carries messages from one session to the others.

import type { SyncEnvelope } from '../../../common/hostProtocol'
import { moment } from '../../../common/moment'
import { isRecord } from '../../../common/values'
import type { Timer } from '../clock'
import { onConnect, onDisconnect } from '../phone/connectChain'
import { serializeError } from '../errors'
import { filterByTopics, isPersistent } from '../messages/messages'
import type { Sync } from '../sync'
import type { ConnectOutcome, ConnectRequest, SyncMessage, Topics } from '../types'

/** Less than the phone waits for its answer. After its own limit the phone would stay away. */
const IDENTIFY_LIMIT = 10_000
/**
 * A phone that couldn't be served is sent away after a pause of at least so many milliseconds, and then tries again.
 * The pauses differ, so that not all phones return at once.
 */
const SHORTEST_PAUSE = 500
const PAUSE_RANGE = 2000

const MOST_MESSAGES = 1000
/** Greatest length of what is kept of a phone while it is connected, and of a single name or format in it. */
const LONGEST_INTRODUCTION = 100_000
const LONGEST_NAME = 100

/** A record that comes from outside, so that its values can be anything. */
export type Sent<T> = Partial<Record<keyof T, unknown>>

export async function cloudConnect(
  sync: Sync,
  request: Sent<ConnectRequest>,
  { sid, cnt }: SyncEnvelope,
): Promise<void> {
  sync.perfLog.connectAttempt()
  sync.isServer = true
  sync.febe = sid.febe ?? false
  if (isTooLong(request)) {
    sync.sendToProxy('connected', { error: serializeError(new Error('The phone says too much of itself')) })
    sync.sendToProxy('disconnect')
    return
  }
  takeSettings(sync, request)
  sync.changeStatus('connecting')
  if (cnt.serviceDisabled && !sync.febe) sync.serviceDisabled = true

  try {
    await identifyVisitor(sync)
  } catch (error) {
    sync.warn(`Sync.handleProxyConnect: the visitor could not be identified: ${String(error)}`)
    // A refusal would make the phone stay away. A closed socket makes it try again.
    const pause = SHORTEST_PAUSE + Math.random() * PAUSE_RANGE
    sync.ports.clock.start(pause, () => sync.sendToProxy('disconnect'))
    return
  }

  const outcome: ConnectOutcome = { cancel: false }
  const error = await onConnect(sync, outcome)
  if (error) outcome.error = error
  if (outcome.error) outcome.error = serializeError(outcome.error)
  outcome.sidsrv = sync.app.id
  outcome.buildVersion = sync.app.application.info.buildVersion
  delete outcome.skip
  // The phone may have gone while the hooks ran.
  if (sync.connectionStatus !== 'connecting') {
    sync.warn('Sync.handleProxyConnect: connected after disconnection')
    return
  }
  sync.changeStatus('connected')
  sync.sendToProxy('connected', outcome)
  const early = sync.earlyEnvelopes.splice(0)
  if (outcome.cancel || outcome.error) sync.run(() => sync.disconnect())
  else for (const envelope of early) sync.run(() => sync.onProxyMessage(envelope))
  sync.sendHeldBack()
  sync.run(() => sync.onTopicsChanged?.(undefined))
}

/** Finds the visitor in the database. What the phone says of itself is only a claim. */
async function identifyVisitor(sync: Sync): Promise<void> {
  const { app, connectOptions, ports } = sync
  const { identify } = app.application
  if (!identify) return
  let timer: Timer | undefined
  const timeUp = new Promise<never>((_resolve, reject) => {
    timer = ports.clock.start(IDENTIFY_LIMIT, () => reject(new Error('the database does not answer')))
  })
  try {
    await Promise.race([identify(app, connectOptions), timeUp])
  } finally {
    ports.clock.stop(timer)
  }
}

/** The phone's socket has closed. No new command is taken. Resolves when those that still ran have ended. */
export async function cloudDisconnect(sync: Sync): Promise<void> {
  sync.changeStatus('disconnected')
  await Promise.all(sync.plugins.map(async (plugin) => plugin.commandsEnded?.()))
  await onDisconnect(sync)
  sync.isServer = false
}

export function takeTopics(sync: Sync, topics: Topics): void {
  if (isTooLong(topics)) {
    sync.warn('The topics of a phone were not taken: they are too long')
    return
  }
  const oldTopics = sync.topics
  sync.topics = topics
  sync.run(() => sync.onTopicsChanged?.(oldTopics))
}

/** Passes the message to the application's other sessions, and on the cloud to this session's own phone. */
export function broadcast(sync: Sync, message: SyncMessage): void {
  const { application, id: sid } = sync.app
  if (application.parentType === 'ide') {
    for (const session of application.sessionMap.values())
      if (session.id !== sid || sync.febe) sync.run(() => session.sync?.handleMessage(message))
    return
  }
  // A session with a cloud of its own has sent the message there. That one decides who hears it.
  if (application.parentType !== 'master' || sync.isClientProxy()) return
  const { fromProxy, ...msg } = message
  // The phone that has sent the message needn't get it back.
  if (!fromProxy) sync.run(() => receiveBroadcast(sync, message))
  const relApps = [sync.relatedApps ?? []].flat()
  application.sendToHost({
    type: 'syncBroad',
    cnt: relApps.length > 0 ? { sid, msg, relApps } : { sid, msg },
  })
}

export async function receiveBroadcast(sync: Sync, message: SyncMessage): Promise<void> {
  const plugin = sync.plugin(message.class)
  if (plugin?.paused) {
    plugin.hasMissed ||= isPersistent(message)
    return
  }
  if (!(await filterByTopics(sync, message))) return
  if (plugin) await plugin.handleMessage(message)
  else if (sync.isServer && !message.febe) sync.sendMessageToProxy(message)
  else await sync.onMessage?.(message)
}

function isTooLong(sent: unknown): boolean {
  return (JSON.stringify(sent)?.length ?? 0) > LONGEST_INTRODUCTION
}

function takeSettings(sync: Sync, request: Sent<ConnectRequest>): void {
  const { locale, device } = sync.app
  const textOf = (name: keyof ConnectRequest): string | undefined => {
    const value = request[name]
    return typeof value === 'string' && value.length <= LONGEST_NAME ? value : undefined
  }
  sync.topics = request.topics
  sync.senderId = textOf('senderId') ?? sync.senderId
  sync.id = textOf('id') ?? sync.id
  sync.maxMessages = Math.min(Math.max(Math.trunc(Number(request.maxMessages)) || 100, 1), MOST_MESSAGES)
  sync.connectOptions = isRecord(request.connectOptions) ? request.connectOptions : {}
  sync.info = isRecord(request.info) ? request.info : {}
  const timeZone = textOf('timeZone') ?? ''
  locale.timeZone = moment.tz.zone(timeZone) ? timeZone : ''
  device.language = textOf('language')
  locale.setLanguage(device.language)
  // The language also sets formats, which these replace.
  locale.dateFormat = textOf('dateFormat') || locale.dateFormat
  locale.timeFormat = textOf('timeFormat') || locale.timeFormat
  device.uuid = textOf('uuid')
}

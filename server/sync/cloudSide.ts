// The cloud's end of the channel: it takes a phone that connects, learns who it is, and ends when the phone has gone.
// Messages of one session reach the others through the hosting process.

import type { SyncEnvelope } from '../../common/hostProtocol'
import { onConnect, onDisconnect } from './connectChain'
import { serializeError } from './errors'
import { filterByTopics } from './messages'
import type { Sync } from './sync'
import type { ConnectOutcome, ConnectRequest, SyncMessage, Topics } from './types'

export async function cloudConnect(
  sync: Sync,
  request: ConnectRequest,
  { sid, cnt }: SyncEnvelope,
): Promise<void> {
  sync.perfLog.connectAttempt()
  sync.isServer = true
  sync.febe = sid.febe ?? false
  takeSettings(sync, request)
  sync.changeStatus('connecting')
  if (cnt.serviceDisabled && !sync.febe) sync.serviceDisabled = true

  try {
    // The phone only claims to be somebody; the database knows.
    const { identify } = sync.app.application
    if (identify) sync.app.visitor = await identify(sync.app, sync.connectOptions)
  } catch (error) {
    // Not a refusal, after which the phone would stay away: it closes, and the phone tries again.
    sync.warn(`Sync.handleProxyConnect: the visitor could not be identified: ${String(error)}`)
    sync.sendToProxy('disconnect')
    return
  }

  const outcome: ConnectOutcome = { cancel: false }
  const error = await onConnect(sync, outcome)
  if (error) outcome.error = error
  if (outcome.error) outcome.error = serializeError(outcome.error)
  outcome.sidsrv = sync.app.id
  delete outcome.skip
  // The phone has gone while the hooks ran.
  if (sync.connectionStatus !== 'connecting') {
    sync.warn('Sync.handleProxyConnect: connected after disconnection')
    return
  }
  sync.changeStatus('connected')
  sync.sendToProxy('connected', outcome)
  if (outcome.cancel || outcome.error) sync.run(() => sync.disconnect())
  sync.sendHeldBack()
  sync.run(() => sync.onTopicsChanged?.(undefined))
}

/** The phone's socket has closed. Resolves when the commands that still ran have ended; no new one is taken. */
export async function cloudDisconnect(sync: Sync): Promise<void> {
  sync.changeStatus('disconnected')
  for (const plugin of sync.plugins) await plugin.commandsEnded?.()
  await onDisconnect(sync)
  sync.isServer = false
}

export function takeTopics(sync: Sync, topics: Topics): void {
  const oldTopics = sync.topics
  sync.topics = topics
  sync.run(() => sync.onTopicsChanged?.(oldTopics))
}

/** Hands the message to the application's other sessions, and on the cloud to this session's own phone. */
export function broadcast(sync: Sync, message: SyncMessage): void {
  const { application, id: sid } = sync.app
  if (application.parentType === 'ide') {
    for (const session of application.sessionMap.values())
      if (session.id !== sid || sync.febe) sync.run(() => session.sync?.handleMessage(message))
    return
  }
  if (application.parentType !== 'master') return
  const { fromProxy, ...msg } = message
  // The phone that sent it has it already.
  if (!fromProxy) sync.run(() => receiveBroadcast(sync, message))
  const relApps = [sync.relatedApps ?? []].flat()
  application.sendToHost({
    type: 'syncBroad',
    cnt: relApps.length > 0 ? { sid, msg, relApps } : { sid, msg },
  })
}

export async function receiveBroadcast(sync: Sync, message: SyncMessage): Promise<void> {
  const plugin = sync.plugin(message.class)
  if (plugin?.paused || !(await filterByTopics(sync, message))) return
  if (plugin) await plugin.handleMessage(message)
  else if (sync.isServer && !message.febe) sync.sendMessageToProxy(message)
  else await sync.onMessage?.(message)
}

function takeSettings(sync: Sync, request: ConnectRequest): void {
  const { locale, device } = sync.app
  sync.topics = request.topics
  sync.senderId = request.senderId
  sync.id = request.id
  sync.maxMessages = Math.min(Math.max(Math.trunc(request.maxMessages) || 100, 1), 1000)
  sync.connectOptions = request.connectOptions ?? {}
  sync.info = request.info ?? {}
  locale.timeZone = request.timeZone ?? ''
  locale.setLanguage(request.language)
  device.language = request.language
  // After the language, whose own formats they replace.
  locale.dateFormat = request.dateFormat || locale.dateFormat
  locale.timeFormat = request.timeFormat || locale.timeFormat
  device.uuid = request.uuid
}

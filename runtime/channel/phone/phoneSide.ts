// The phone's connection to the cloud: connecting, its time limits, coming back after a loss, and closing in the
// background.

import { toError } from '../../application/exceptions'
import { beforeConnect, onConnect, onDisconnect } from './connectChain'
import type { SocketEnd } from './phoneSocket'
import type { Sync } from '../sync'
import { autoConnectTypes, messageTypes } from '../types'
import type { ConnectOutcome, ConnectRequest } from '../types'

const NO_LIMIT = 9_999_999
const FIRST_RECONNECT_DELAY = 125
const LONGEST_RECONNECT_DELAY = 4000
/** Milliseconds of the first attempt after a loss. Each further one may take twice as long. */
const FIRST_ATTEMPT = 5000
/** Milliseconds in which the cloud gives a sign of life. */
const PING_LIMIT = 4000
const BACKGROUND_CLOSE_IN_SHELL = 20_000
const BACKGROUND_CLOSE_IN_BROWSER = 5 * 60_000

export function setEnabled(sync: Sync, enabled: boolean): void {
  const { observer } = sync.app.application
  if (enabled) {
    checkConnection(sync)
    observer.observe(sync.app.device, sync.networkWatcher)
  } else {
    sync.run(() => disconnect(sync))
    observer.unobserve(sync.app.device, sync.networkWatcher)
  }
}

export function checkConnection(sync: Sync): void {
  if (sync.autoConnect !== autoConnectTypes.manual) sync.run(() => connect(sync))
}

/**
 * Connects, or finds out whether the present socket still leads to the cloud. After a change of the network it may have
 * died in silence, and nobody would notice for most of a minute.
 */
export function verifyConnection(sync: Sync): void {
  checkConnection(sync)
  const { socket } = sync
  if (!socket || sync.connectionStatus !== 'connected' || sync.isOffline() || sync.pingTimer) return
  sync.sendToProxy(messageTypes.ping)
  sync.pingTimer = sync.ports.clock.start(PING_LIMIT, () => socket.close())
}

export function connect(sync: Sync): Promise<boolean> {
  if (!sync.isClientProxy() || !sync.enabled || sync.isOffline()) return Promise.resolve(false)
  if (sync.connectionStatus === 'connected') return Promise.resolve(true)
  const answer = new Promise<boolean>((resolve) => sync.connectCallers.push(resolve))
  if (sync.connectionStatus === 'disconnected') sync.run(() => attempt(sync))
  return answer
}

export function disconnect(sync: Sync): Promise<void> {
  forgetReconnect(sync)
  if (sync.connectionStatus === 'disconnected') {
    answerConnectCallers(sync, false)
    return Promise.resolve()
  }
  const closed = new Promise<void>((resolve) => sync.disconnectCallers.push(resolve))
  if (sync.isConnected()) {
    sync.changeStatus('disconnecting')
    sync.ports.clock.stop(sync.idleTimer)
    sync.ports.clock.stop(sync.connectTimer)
    sync.connectTimer = undefined
    if (sync.isServer) sync.sendToProxy('disconnect')
    else sync.socket?.close()
  }
  return closed
}

/** The cloud's answer to a connect request. */
export async function connected(sync: Sync, outcome: ConnectOutcome): Promise<void> {
  if (sync.connectionStatus !== 'connecting') return
  sync.ports.clock.stop(sync.connectTimer)
  sync.connectTimer = undefined
  sync.perfLog.connected(outcome)
  if (outcome.cancel || outcome.error) {
    sync.warn('synchronization has been disabled because the connection could not be established')
    reportRefusal(sync, outcome)
    sync.enabled = false
  } else {
    outcome.success = true
    sync.sessid = outcome.sidsrv
    delete outcome.sidsrv
    sync.cloudVersion = outcome.buildVersion
    sync.changeStatus('connected')
    sync.sendHeldBack()
    armIdleTimer(sync)
  }
  await finishAttempt(sync, outcome)
}

/** Starts the timer that closes a silent channel, if the channel connects only as needed. */
export function armIdleTimer(sync: Sync): void {
  const { clock } = sync.ports
  clock.stop(sync.idleTimer)
  sync.idleTimer = undefined
  if (!sync.isConnected() || !sync.isClientProxy() || sync.autoConnect === autoConnectTypes.alwaysConnected)
    return
  sync.idleTimer = clock.start(sync.autoDisconnectTimeout, () => sync.run(() => disconnect(sync)))
}

export function onPause(sync: Sync): void {
  if (sync.autoConnect !== autoConnectTypes.alwaysConnected || !sync.enabled || sync.backgroundTimer) return
  const delay = sync.app.device.isInsideShell() ? BACKGROUND_CLOSE_IN_SHELL : BACKGROUND_CLOSE_IN_BROWSER
  sync.backgroundTimer = sync.ports.clock.start(delay, () => {
    sync.enabled = false
    sync.warn('synchronization has been temporarily disabled until the app returns to foreground')
  })
}

export function onResume(sync: Sync): void {
  if (sync.autoConnect !== autoConnectTypes.alwaysConnected || !sync.backgroundTimer) return
  // The phone may have slept, and woken up elsewhere.
  verifyConnection(sync)
  sync.ports.clock.stop(sync.backgroundTimer)
  sync.backgroundTimer = undefined
  sync.enabled = true
}

async function attempt(sync: Sync): Promise<void> {
  const { clock, openSocket } = sync.ports
  const timeout = attemptLimit(sync)
  sync.perfLog.connectAttempt()
  sync.isIntroduced = false
  sync.changeStatus('connecting')
  // A newer attempt may have replaced this socket. Its late events are ignored then.
  const isCurrent = (): boolean => sync.socket === socket
  const socket = openSocket(sync.serverUrl, timeout, {
    onUp() {
      if (!isCurrent()) return
      forgetReconnect(sync)
      if (sync.connectionTimeout <= 0) return
      // The answer may have been lost in a bad network or by a sleeping device, so another attempt makes sense.
      sync.connectTimer = clock.start(sync.connectionTimeout, () => socket.close())
    },
    onEnvelope(envelope) {
      sync.app.application.observer.markObservers()
      if (!isCurrent()) return
      stopPing(sync)
      sync.run(() => sync.onProxyMessage(envelope))
    },
    onEnd(end) {
      sync.app.application.observer.markObservers()
      if (isCurrent()) sync.run(() => closed(sync, end))
    },
  })
  sync.socket = socket
  const request = connectRequest(sync)
  await beforeConnect(sync, request)
  if (!isCurrent() || sync.connectionStatus !== 'connecting') return
  sync.sendToProxy('connect', request)
  sync.isIntroduced = true
  sync.sendHeldBack()
}

/**
 * An attempt that a bad network has swallowed stays silent, also when the network is back. So the first ones after a loss
 * are short. The others leave a slow network its time.
 */
function attemptLimit({ connectionTimeout, autoReconnectAttempts: attempts }: Sync): number {
  const limit = connectionTimeout > 0 ? connectionTimeout : NO_LIMIT
  return attempts > 0 ? Math.min(limit, FIRST_ATTEMPT * 2 ** (attempts - 1)) : limit
}

function connectRequest(sync: Sync): ConnectRequest {
  const { application, device, locale } = sync.app
  const request: ConnectRequest = {
    topics: sync.topics,
    senderId: sync.senderId,
    id: sync.id,
    maxMessages: sync.maxMessages,
    connectOptions: sync.connectOptions,
    info: application.info,
    timeZone: locale.timeZone,
    dateFormat: locale.dateFormat,
    timeFormat: locale.timeFormat,
    language: device.language,
  }
  if (!device.isInsideShell()) return request
  if (device.uuid) request.uuid = device.uuid
  else sync.warn('Device uuid is undefined upon connection')
  return request
}

async function closed(sync: Sync, end: SocketEnd): Promise<void> {
  const { clock } = sync.ports
  const wasUnanswered = sync.connectTimer !== undefined
  const wasAsked = sync.connectionStatus === 'disconnecting'
  clock.stop(sync.connectTimer)
  clock.stop(sync.idleTimer)
  stopPing(sync)
  sync.connectTimer = undefined
  sync.socket = null
  sync.sessid = undefined
  sync.heldBack = []
  sync.sendingStoredMessages.clear()
  sync.lastMessageSent.clear()
  // Messages without an acknowledgement stay in the store, and are sent again.
  sync.messagesToAck.clear()
  sync.messagesStoredWhenPaused.clear()
  sync.failedMessages.clear()
  sync.changeStatus('disconnected')
  const attempts = sync.autoReconnectAttempts
  if (end.reason === 'closed') forgetReconnect(sync)
  planReconnect(sync)
  if (end.reason === 'error') await finishAttempt(sync, { error: end.error, attempts })
  else if (end.reason === 'timeout') await finishAttempt(sync, { timeout: true, attempts })
  else if (wasUnanswered && !wasAsked) await finishAttempt(sync, { error: new Error('Connection refused') })
  else await onDisconnect(sync)
  for (const answer of sync.disconnectCallers.splice(0)) answer()
  if (sync.reconnectTimer || sync.connectionStatus !== 'disconnected') return
  // Callers who have asked while the channel was closing still want it open. Nobody will answer the others any more.
  if (wasAsked && sync.enabled && sync.connectCallers.length > 0) sync.run(() => attempt(sync))
  else answerConnectCallers(sync, false)
}

async function finishAttempt(sync: Sync, outcome: ConnectOutcome): Promise<void> {
  // A hook may start the next attempt. Whoever asks from now on waits for that one.
  const callers = sync.connectCallers.splice(0)
  const error = await onConnect(sync, outcome)
  if (error) sync.app.dttobj.addException('', toError(error))
  // After a time-out the next automatic attempt answers these callers.
  if (outcome.timeout && outcome.attempts) sync.connectCallers.unshift(...callers)
  else for (const answer of callers) answer(outcome.success ?? false)
}

function answerConnectCallers(sync: Sync, connected: boolean): void {
  for (const answer of sync.connectCallers.splice(0)) answer(connected)
}

function stopPing(sync: Sync): void {
  sync.ports.clock.stop(sync.pingTimer)
  sync.pingTimer = undefined
}

function planReconnect(sync: Sync): void {
  const always = sync.autoConnect === autoConnectTypes.alwaysConnected
  if (!sync.enabled || !sync.isClientProxy() || (!always && sync.autoReconnectTimeout === undefined)) return
  const last = sync.autoReconnectTimeout
  const delay = last === undefined ? FIRST_RECONNECT_DELAY : last < LONGEST_RECONNECT_DELAY ? last * 2 : last
  sync.autoReconnectTimeout = delay
  sync.ports.clock.stop(sync.reconnectTimer)
  sync.reconnectTimer = sync.ports.clock.start(delay, () => {
    sync.reconnectTimer = undefined
    sync.autoReconnectAttempts += 1
    sync.run(() => connect(sync))
  })
}

function forgetReconnect(sync: Sync): void {
  sync.ports.clock.stop(sync.reconnectTimer)
  sync.reconnectTimer = undefined
  sync.autoReconnectTimeout = undefined
  sync.autoReconnectAttempts = 0
}

function reportRefusal(sync: Sync, { error, cancelReason }: ConnectOutcome): void {
  const text = error
    ? `Connection failed due to an error: ${(error as Error).message}`
    : // Whoever searches the logs knows it misspelt.
      `Connection refused by server: ${cancelReason ?? 'unwnown reason'}`
  sync.app.dttobj.addWarning('', text)
}

// The phone's connection to the cloud: connecting, its time limits, coming back after a loss, and closing in the
// background.

import type { Timer } from '../../../common/clock'
import { isRecord } from '../../../common/values'
import { toError } from '../../errors/exceptions'
import type { Locale } from '../../values/locale'
import type { ObserverCallback } from '../../view/observer'
import { beforeConnect, onConnect, onDisconnect } from '../connectChain'
import type { Sync } from '../sync'
import { autoConnectTypes, HANDSHAKE, messageTypes } from '../types'
import type { ConnectOutcome, ConnectRequest, SpokenLanguage, SyncMessage } from '../types'
import { LineWatch } from './lineWatch'
import type { PhoneSocket, SocketEnd } from './phoneSocket'

const NO_LIMIT = 9_999_999
const FIRST_RECONNECT_DELAY = 125
const LONGEST_RECONNECT_DELAY = 4000
/** Milliseconds of the first attempt after a loss. Each further one may take twice as long. */
const FIRST_ATTEMPT = 5000
/** Milliseconds in which the cloud gives a sign of life, also over a slow line. */
const PING_LIMIT = 10_000
const BACKGROUND_CLOSE_IN_SHELL = 20_000
const BACKGROUND_CLOSE_IN_BROWSER = 5 * 60_000

export class PhoneConnection {
  socket: PhoneSocket | null = null
  /** Runs while an attempt waits for the cloud's answer. */
  connectTimer: Timer | undefined
  /** Messages that the cloud has not acknowledged yet. */
  readonly messagesToAck = new Map<string, SyncMessage>()
  /** Looks whether the present socket still leads to the cloud. */
  readonly line: LineWatch
  /** Whether this attempt has told the cloud who the phone is. Its commands needn't wait for the answer. */
  private isIntroduced = false
  private callers: ((connected: boolean) => void)[] = []
  /** Called at the next connection, however many attempts fail before. */
  private readonly awaiting: (() => void)[] = []
  private idleTimer: Timer | undefined
  private reconnectTimer: Timer | undefined
  /** The number of the automatic attempt that runs or comes next. */
  private attempts = 0
  /**
   * The timer that closes the channel while the app is in the background. It is kept afterwards, as a sign that it has
   * done so.
   */
  private backgroundTimer: Timer | undefined

  readonly networkWatcher: ObserverCallback = (changes) => {
    if (changes.some(({ name }) => name === 'networkState')) this.verify()
  }

  constructor(private readonly sync: Sync) {
    this.line = new LineWatch(sync, () => this.socket?.close())
  }

  /** Whether there is a socket that leads to the cloud, as far as the phone knows. */
  get isUp(): boolean {
    return this.connectTimer !== undefined || this.sync.connectionStatus === 'connected'
  }

  setEnabled(enabled: boolean): void {
    const { app } = this.sync
    const { observer } = app.application
    app.locale.onLanguage = () => {
      if (this.isUp) this.sync.sendToProxy(messageTypes.language, spokenLanguage(app.locale))
    }
    if (enabled) {
      this.check()
      observer.observe(app.device, this.networkWatcher)
    } else {
      this.sync.run(() => this.sync.disconnect())
      observer.unobserve(app.device, this.networkWatcher)
    }
  }

  /** Connects, unless the app does that itself. */
  check(): void {
    if (this.sync.autoConnect !== autoConnectTypes.manual) this.sync.run(() => this.connect())
  }

  /**
   * Connects, or finds out whether the present socket still leads to the cloud. After a change of the network it may have
   * died in silence, and nobody would notice for most of a minute.
   */
  verify(): void {
    this.check()
    const { socket, sync } = this
    if (!socket || sync.connectionStatus !== 'connected' || sync.isOffline()) return
    sync.run(async () => {
      if (!(await this.answersWithin(PING_LIMIT))) socket.close()
    })
  }

  /** Whether the cloud gives a sign of life within so many milliseconds. Asking it costs next to nothing. */
  answersWithin(limit: number): Promise<boolean> {
    return this.line.answersWithin(limit)
  }

  connect(): Promise<boolean> {
    const { sync } = this
    if (!sync.isClientProxy() || !sync.enabled || sync.isOffline()) return Promise.resolve(false)
    if (sync.connectionStatus === 'connected') return Promise.resolve(true)
    const answer = new Promise<boolean>((resolve) => this.callers.push(resolve))
    if (sync.connectionStatus === 'disconnected') sync.run(() => this.attempt())
    return answer
  }

  /** Waits until the phone is connected. Where the app connects only as needed, it doesn't wait. */
  whenConnected(): Promise<void> {
    const { sync } = this
    const isComing = sync.isClientProxy() && sync.autoConnect === autoConnectTypes.alwaysConnected
    if (!isComing || sync.connectionStatus === 'connected') return Promise.resolve()
    return new Promise((resolve) => this.awaiting.push(resolve))
  }

  disconnect(): Promise<void> {
    const { sync } = this
    this.forgetReconnect()
    if (sync.connectionStatus === 'disconnected') {
      this.answerCallers(false)
      return Promise.resolve()
    }
    const closed = new Promise<void>((resolve) => sync.disconnectCallers.push(resolve))
    if (sync.isConnected()) {
      sync.changeStatus('disconnecting')
      sync.ports.clock.stop(this.idleTimer)
      this.stopConnectTimer()
      this.socket?.close()
    }
    return closed
  }

  /** Whatever is asked from now on goes over a new connection. The present one only brings the answers that are due. */
  async renew(): Promise<void> {
    const { sync, socket } = this
    if (sync.connectionStatus === 'connected') {
      // Over a dead line, no answer would come for long.
      this.verify()
      sync.changeStatus('disconnecting')
      await Promise.all([sync.cmd, sync.cmdDO].map(({ asked }) => asked.userLeaves()))
      socket?.close()
    } else await this.disconnect()
    this.check()
  }

  send(id: string, params: unknown): boolean {
    const { sync } = this
    const goesAhead = HANDSHAKE.has(id) || (this.isIntroduced && isCommand(params))
    if (sync.connectionStatus === 'connecting' && !goesAhead) return sync.holdBack(id, params)
    if (!this.socket || !sync.isConnected()) return false
    this.socket.send({ sid: { sidsrv: sync.sessid, appname: sync.appName }, cnt: { id, params } })
    this.armIdleTimer()
    return true
  }

  /** The cloud's answer to a connect request. */
  async connected(outcome: ConnectOutcome): Promise<void> {
    const { sync } = this
    if (sync.connectionStatus !== 'connecting') return
    this.stopConnectTimer()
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
      for (const goOn of this.awaiting.splice(0)) goOn()
      this.armIdleTimer()
    }
    await this.finishAttempt(outcome)
  }

  /** Starts the timer that closes a silent channel, if the channel connects only as needed. */
  armIdleTimer(): void {
    const { sync } = this
    const { clock } = sync.ports
    clock.stop(this.idleTimer)
    this.idleTimer = undefined
    if (!sync.isConnected() || sync.autoConnect === autoConnectTypes.alwaysConnected) return
    this.idleTimer = clock.start(sync.autoDisconnectTimeout, () => {
      // Otherwise whoever waits for a slow answer would get none.
      if (this.line.isAnswerDue) this.armIdleTimer()
      else sync.run(() => this.disconnect())
    })
  }

  onPause(): void {
    const { sync } = this
    if (sync.autoConnect !== autoConnectTypes.alwaysConnected || !sync.enabled || this.backgroundTimer) return
    const delay = sync.app.device.isInsideShell() ? BACKGROUND_CLOSE_IN_SHELL : BACKGROUND_CLOSE_IN_BROWSER
    this.backgroundTimer = sync.ports.clock.start(delay, () => {
      sync.enabled = false
      sync.warn('synchronization has been temporarily disabled until the app returns to foreground')
    })
  }

  onResume(): void {
    const { sync } = this
    if (sync.autoConnect !== autoConnectTypes.alwaysConnected || !this.backgroundTimer) return
    // The phone may have slept, and woken up elsewhere.
    this.verify()
    sync.ports.clock.stop(this.backgroundTimer)
    this.backgroundTimer = undefined
    sync.enabled = true
  }

  private async attempt(): Promise<void> {
    const { sync } = this
    const { clock, openSocket } = sync.ports
    sync.perfLog.connectAttempt(this.attempts, sync.autoReconnectTimeout)
    this.isIntroduced = false
    sync.changeStatus('connecting')
    // A newer attempt may have replaced this socket. Its late events are ignored then.
    const isCurrent = (): boolean => this.socket === socket
    const socket = openSocket(sync.serverUrl, this.attemptLimit(), {
      onUp: () => {
        if (!isCurrent()) return
        this.forgetReconnect()
        if (sync.connectionTimeout <= 0) return
        // The answer may have been lost in a bad network or by a sleeping device, so another attempt makes sense.
        this.connectTimer = clock.start(sync.connectionTimeout, () => socket.close())
        this.line.expectAnswer()
      },
      onEnvelope: (envelope) => {
        sync.app.application.observer.markObservers()
        if (!isCurrent()) return
        this.line.heard(envelope.cnt)
        sync.run(() => sync.onProxyMessage(envelope))
      },
      onEnd: (end) => {
        sync.app.application.observer.markObservers()
        if (isCurrent()) sync.run(() => this.closed(end))
      },
    })
    this.socket = socket
    const request = connectRequest(sync)
    await beforeConnect(sync, request)
    if (!isCurrent() || sync.connectionStatus !== 'connecting') return
    sync.sendToProxy('connect', request)
    this.isIntroduced = true
    sync.sendHeldBack()
  }

  /**
   * An attempt that a bad network has swallowed stays silent, also when the network is back. So the first ones after a
   * loss are short. The others leave a slow network its time.
   */
  private attemptLimit(): number {
    const { connectionTimeout } = this.sync
    const limit = connectionTimeout > 0 ? connectionTimeout : NO_LIMIT
    return this.attempts > 0 ? Math.min(limit, FIRST_ATTEMPT * 2 ** (this.attempts - 1)) : limit
  }

  private async closed(end: SocketEnd): Promise<void> {
    const { sync } = this
    const wasUnanswered = this.connectTimer !== undefined
    const wasAsked = sync.connectionStatus === 'disconnecting'
    sync.ports.clock.stop(this.idleTimer)
    this.stopConnectTimer()
    this.line.rest()
    this.socket = null
    // Messages without an acknowledgement stay in the store, and are sent again.
    this.messagesToAck.clear()
    sync.forgetConnection()
    sync.changeStatus('disconnected')
    const { attempts } = this
    if (end.reason === 'closed') this.forgetReconnect()
    this.planReconnect()
    if (end.reason === 'error') await this.finishAttempt({ error: end.error, attempts })
    else if (end.reason === 'timeout') await this.finishAttempt({ timeout: true, attempts })
    else if (wasUnanswered && !wasAsked) await this.finishAttempt({ error: new Error('Connection refused') })
    else await onDisconnect(sync)
    for (const answer of sync.disconnectCallers.splice(0)) answer()
    if (this.reconnectTimer || sync.connectionStatus !== 'disconnected') return
    // Callers who have asked while the channel was closing still want it open. Nobody will answer the others any more.
    if (wasAsked && sync.enabled && this.callers.length > 0) sync.run(() => this.attempt())
    else this.answerCallers(false)
  }

  private async finishAttempt(outcome: ConnectOutcome): Promise<void> {
    // A hook may start the next attempt. Whoever asks from now on waits for that one.
    const callers = this.callers.splice(0)
    const error = await onConnect(this.sync, outcome)
    if (error) this.sync.app.dttobj.addException('', toError(error))
    // After a time-out the next automatic attempt answers these callers.
    if (outcome.timeout && outcome.attempts) this.callers.unshift(...callers)
    else for (const answer of callers) answer(outcome.success ?? false)
  }

  private answerCallers(connected: boolean): void {
    for (const answer of this.callers.splice(0)) answer(connected)
  }

  private stopConnectTimer(): void {
    this.sync.ports.clock.stop(this.connectTimer)
    this.connectTimer = undefined
  }

  private planReconnect(): void {
    const { sync } = this
    const last = sync.autoReconnectTimeout
    const always = sync.autoConnect === autoConnectTypes.alwaysConnected
    if (!sync.enabled || !sync.isClientProxy() || (!always && last === undefined)) return
    const delay =
      last === undefined ? FIRST_RECONNECT_DELAY : last < LONGEST_RECONNECT_DELAY ? last * 2 : last
    sync.autoReconnectTimeout = delay
    // Whoever needs the connection before it is time makes this attempt.
    this.attempts += 1
    sync.ports.clock.stop(this.reconnectTimer)
    this.reconnectTimer = sync.ports.clock.start(delay, () => {
      this.reconnectTimer = undefined
      sync.run(() => this.connect())
    })
  }

  private forgetReconnect(): void {
    this.sync.ports.clock.stop(this.reconnectTimer)
    this.reconnectTimer = undefined
    this.sync.autoReconnectTimeout = undefined
    this.attempts = 0
  }
}

function spokenLanguage({ tag, dateFormat, timeFormat }: Locale): SpokenLanguage {
  return { spoken: tag, dateFormat, timeFormat }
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
    ...spokenLanguage(locale),
    language: device.language,
  }
  if (!device.isInsideShell()) return request
  if (device.uuid) request.uuid = device.uuid
  else sync.warn('Device uuid is undefined upon connection')
  return request
}

function reportRefusal(sync: Sync, { error, cancelReason }: ConnectOutcome): void {
  const text = error
    ? `Connection failed due to an error: ${(error as Error).message}`
    : // Whoever searches the logs knows it misspelt.
      `Connection refused by server: ${cancelReason ?? 'unwnown reason'}`
  sync.app.dttobj.addWarning('', text)
  sync.app.analytics?.logException(error instanceof Error ? error : new Error(text))
}

function isCommand(params: unknown): boolean {
  return isRecord(params) && params.type === 'cmd'
}

// A session's channel to its counterpart: on the phone a socket to the cloud, on the cloud the session that serves that
// phone. Plugins carry their own messages over it: commands with answers, document operations and log lines.

import type { BroadcastContent, SyncEnvelope } from '../../common/hostProtocol'
import { generateUID24 } from '../../common/ids'
import { isRecord } from '../../common/values'
import type { Database } from '../database/database'
import type { Session } from '../session/session'
import { inBackground as startRoutine } from '../session/inBackground'
import { TurnQueue } from '../database/turnQueue'
import type { ObserverCallback } from '../view/observer'
import { systemClock } from './clock'
import type { Clock, Timer } from './clock'
import { cloudConnect, cloudDisconnect, broadcast, receiveBroadcast, takeTopics } from './cloudSide'
import { acknowledged, messageArrived, replayEnded, sendMessage, sendMessageToProxy } from './messages'
import { PerformanceLog } from './performanceLog'
import {
  armIdleTimer,
  checkConnection,
  connect,
  connected,
  disconnect,
  onPause,
  onResume,
  setEnabled,
} from './phoneSide'
import { openPhoneSocket } from './phoneSocket'
import type { OpenSocket, PhoneSocket } from './phoneSocket'
import { requestStoredMessages, sendStoredMessages, syncRequested } from './replay'
import type { MessagesLoading } from './messageStore'
import { openDataStore, storedMessageCount } from './storedMessages'
import type { DataStoreChoice } from './storedMessages'
import { SyncCmd } from './syncCmd'
import { SyncDO } from './syncDO'
import { SyncLog } from './syncLog'
import type { SyncPlugin } from './syncPlugin'
import { autoConnectTypes, messageTypes } from './types'
import type {
  AutoConnect,
  ConnectionStatus,
  ConnectOutcome,
  ConnectRequest,
  SyncMessage,
  Topics,
} from './types'

export interface SyncPorts {
  openSocket: OpenSocket
  clock: Clock
}

const PLATFORM: SyncPorts = { openSocket: openPhoneSocket, clock: systemClock }

export class Sync {
  id = generateUID24()
  /** Marks the messages that this side makes. */
  senderId = this.id
  /** Address of the cloud; a channel without one is no phone's. */
  serverUrl = ''
  appName = ''
  autoConnect: AutoConnect = autoConnectTypes.automatic
  /** Most messages of one page of stored ones. */
  maxMessages = 100
  connectionStatus: ConnectionStatus = 'disconnected'
  /** Milliseconds for a connect attempt; none or less for no limit. */
  connectionTimeout = 5000
  /** Milliseconds of silence after which the phone closes the channel. */
  autoDisconnectTimeout = 30_000
  /** The app's data for the other end. */
  connectOptions: Record<string, unknown> = {}
  topics: Topics
  /** Other applications on the cloud that get this channel's broadcasts. */
  relatedApps: string | string[] | undefined
  /** Suffix of the message tables. */
  tenant = ''
  /** What the phone says of its app, on the cloud. */
  info: Record<string, unknown> = {}
  performanceLogEnabled = true
  readonly perfLog = new PerformanceLog(this)

  /** By plugin; "" for the channel's own messages. */
  readonly lastMessageSent = new Map<string, number>()
  readonly messagesToAck = new Map<string, SyncMessage>()
  /** The phone has them already, although a replay that goes on may still come to them. */
  readonly messagesStoredWhenPaused = new Set<string>()
  readonly sendingStoredMessages = new Set<string>()
  /** By plugin: how far messages have reached the phone ahead of the replay that goes on. */
  readonly sentAhead = new Map<string, number>()
  /** Messages that are kept are taken in one after the other, as they were sent. */
  readonly arrivals = new TurnQueue()
  /** Plugins of which a message could not be taken in: the phone's position stays before it. */
  readonly failedMessages = new Set<string>()
  /** By plugin: announces how far the phone has got, at that time at the latest. */
  readonly synchronizedTimers = new Map<string, { timer: Timer; latest: number }>()
  /** Of the last messages that were taken in; a replay may bring them again. */
  readonly takenMessages = new Set<string>()
  /** While there, the channel's own messages wait in it. */
  pendingMessages: SyncMessage[] | undefined

  // --- The phone's connection ---
  socket: PhoneSocket | null = null
  /** The cloud's session. */
  sessid: string | undefined
  /** What waits for the end of a connect attempt. */
  heldBack: { id: string; params: unknown }[] = []
  connectCallers: ((connected: boolean) => void)[] = []
  disconnectCallers: (() => void)[] = []
  connectTimer: Timer | undefined
  idleTimer: Timer | undefined
  reconnectTimer: Timer | undefined
  /** Delay before the next automatic attempt; the app may set the first one. */
  autoReconnectTimeout: number | undefined
  autoReconnectAttempts = 0
  /** Runs while the app is in the background, and stays as a mark that it has closed the channel. */
  backgroundTimer: Timer | undefined

  // --- The cloud's end ---
  isServer = false
  febe = false
  /** The service is off for this phone. */
  serviceDisabled = false

  readonly cmd: SyncCmd
  readonly cmdDO: SyncCmd
  readonly DO: SyncDO
  readonly log: SyncLog
  private readonly pluginMap = new Map<string, SyncPlugin>()
  private switchedOn = false
  private chosenDataStore: DataStoreChoice | undefined

  // Hooks of the app.
  beforeConnect?(request: ConnectRequest): unknown
  onConnect?(outcome: ConnectOutcome): unknown
  onDisconnect?(): unknown
  onConnectionStatusChange?(oldStatus: ConnectionStatus): unknown
  onMessage?(message: SyncMessage): unknown
  onTopicsChanged?(oldTopics: Topics): unknown
  /** Stored messages are about to be read by their topics. May replace `query`. */
  onMessagesLoading?(options: MessagesLoading): unknown
  /** May change `match`. */
  onMessageFiltering?(message: SyncMessage, options: { match: boolean }): unknown

  /** A phone that is online again connects at once. */
  readonly networkWatcher: ObserverCallback = (changes) => {
    if (changes.some(({ name }) => name === 'networkState')) checkConnection(this)
  }

  constructor(
    readonly app: Session,
    readonly ports: SyncPorts = PLATFORM,
  ) {
    this.cmd = this.addPlugin(new SyncCmd(this, 'cmd'))
    this.cmdDO = this.addPlugin(new SyncCmd(this, 'cmdDO'))
    this.DO = this.addPlugin(new SyncDO(this, this.cmdDO))
    this.log = this.addPlugin(new SyncLog(this))
  }

  addPlugin<P extends SyncPlugin>(plugin: P): P {
    this.pluginMap.set(plugin.id, plugin)
    return plugin
  }

  get plugins(): SyncPlugin[] {
    return [...this.pluginMap.values()]
  }

  plugin(id: string | undefined): SyncPlugin | undefined {
    return id ? this.pluginMap.get(id) : undefined
  }

  get enabled(): boolean {
    return this.switchedOn
  }

  /** Switching on connects unless the app does that itself; switching off disconnects. */
  set enabled(enabled: boolean) {
    if (enabled === this.switchedOn) return
    this.switchedOn = enabled
    setEnabled(this, enabled)
  }

  /** Database that keeps this channel's own messages: a class name, a class or an instance. */
  get dataStore(): Database | undefined {
    return openDataStore(this.app, this.chosenDataStore)
  }

  set dataStore(choice: DataStoreChoice | undefined) {
    this.chosenDataStore = choice
  }

  /** Class of the channel's database, of which each plugin makes an instance of its own. */
  get dataStoreClass(): DataStoreChoice | undefined {
    return typeof this.chosenDataStore === 'object' ? this.chosenDataStore.schema.name : this.chosenDataStore
  }

  isClientProxy(): boolean {
    return this.serverUrl !== '' && !this.isServer
  }

  isServerProxy(): boolean {
    return this.isServer
  }

  isConnected(): boolean {
    return this.connectionStatus === 'connected' || this.connectionStatus === 'connecting'
  }

  isOffline(): boolean {
    if (!this.app.runsLocally()) return false
    const { networkState } = this.app.device
    return networkState === 'unknown' || networkState === 'none'
  }

  /** Whether the channel is up. False when it can't connect or the attempt fails. */
  connect(): Promise<boolean> {
    return connect(this)
  }

  disconnect(): Promise<void> {
    return disconnect(this)
  }

  /** Resolves at once unless the connection is being closed. */
  closed(): Promise<void> {
    if (this.connectionStatus !== 'disconnecting') return Promise.resolve()
    return new Promise((resolve) => this.disconnectCallers.push(resolve))
  }

  checkConnection(): void {
    checkConnection(this)
  }

  /** Stores the message when it is to be kept, and sends it to whom it concerns. */
  sendMessage(message: SyncMessage): Promise<void> {
    return sendMessage(this, message)
  }

  sendMessageToProxy(message: SyncMessage): void {
    sendMessageToProxy(this, message)
  }

  /** Tells the cloud that `topics` have changed. */
  notifyTopicsChanged(): void {
    this.sendToProxy('topicsChg', { topics: this.topics })
  }

  broadcast(message: SyncMessage): void {
    broadcast(this, message)
  }

  requestStoredMessages(handler = ''): Promise<void> {
    return requestStoredMessages(this, handler)
  }

  sendStoredMessages(handler = ''): Promise<boolean> {
    return sendStoredMessages(this, handler)
  }

  /** Messages of that plugin, or the channel's own, that are kept here. */
  storedMessageCount(handler = ''): Promise<number> {
    return storedMessageCount(this, handler)
  }

  getPerformanceLog(): Record<string, unknown> {
    return this.perfLog.log
  }

  /** False when the envelope was held back until the connection is up, or dropped because there is none. */
  sendToProxy(id: string, params?: unknown): boolean {
    if (this.connectionStatus === 'connecting' && !HANDSHAKE.has(id)) {
      this.heldBack.push({ id, params })
      return false
    }
    if (this.isClientProxy()) {
      if (!this.socket || !this.isConnected()) return false
      this.socket.send({ sid: { sidsrv: this.sessid, appname: this.appName }, cnt: { id, params } })
      armIdleTimer(this)
    } else if (this.isServer) {
      const { application, id: sidsrv } = this.app
      const envelope = { sid: { sidsrv }, cnt: { id, params } }
      const inner = application.innerChannels.get(sidsrv)
      if (inner) inner(envelope)
      else application.sendToHost({ type: 'sync', ...envelope })
    }
    return true
  }

  sendHeldBack(): void {
    for (const { id, params } of this.heldBack.splice(0)) this.sendToProxy(id, params)
  }

  /** Every envelope of the other end. Resolves when what it asks for has been done. */
  async onProxyMessage(envelope: SyncEnvelope): Promise<void> {
    armIdleTimer(this)
    const { id, params } = envelope.cnt
    // Each side listens only to what the other may say.
    const handlers = this.isClientProxy() ? PHONE_HANDLERS : CLOUD_HANDLERS
    if (Object.hasOwn(handlers, id)) await handlers[id]!(this, params, envelope)
  }

  /** A message of another session of the application. */
  handleMessage(message: BroadcastContent['msg']): Promise<void> {
    return receiveBroadcast(this, message as SyncMessage)
  }

  onPause(): void {
    onPause(this)
  }

  onResume(): void {
    onResume(this)
  }

  async handleAppTerminate(): Promise<void> {
    this.enabled = false
    for (const { timer } of this.synchronizedTimers.values()) this.ports.clock.stop(timer)
    for (const plugin of this.plugins) await plugin.handleAppTerminate()
    if (typeof this.chosenDataStore === 'object') await this.chosenDataStore.closeConnection()
  }

  changeStatus(status: ConnectionStatus): void {
    const oldStatus = this.connectionStatus
    this.connectionStatus = status
    this.run(() => this.onConnectionStatusChange?.(oldStatus))
    for (const plugin of this.plugins) this.run(() => plugin.onConnectionStatusChange?.(oldStatus))
  }

  /** Starts work that the channel doesn't wait for. */
  run(routine: () => unknown): void {
    startRoutine(this.app, routine)
  }

  warn(text: string): void {
    this.app.dttobj.addWarning('', text)
  }
}

/** Only these travel before the connection is there. */
const HANDSHAKE: ReadonlySet<string> = new Set(['connect', 'connected', 'disconnect'])

type Handler = (sync: Sync, params: unknown, envelope: SyncEnvelope) => unknown

const SHARED_HANDLERS = {
  [messageTypes.msg]: (sync, params, { sid }) =>
    messageArrived(sync, params as SyncMessage, sid.febe ?? false),
  [messageTypes.perfLog]: (sync, params) => sync.perfLog.receive(params),
} satisfies Record<string, Handler>

const PHONE_HANDLERS: Record<string, Handler> = {
  ...SHARED_HANDLERS,
  [messageTypes.connected]: (sync, params) => connected(sync, params as ConnectOutcome),
  [messageTypes.ack]: (sync, params) => acknowledged(sync, String(params)),
  [messageTypes.syncEnd]: (sync, params) => {
    const { class: handler, lastId } = params as { class?: string; lastId: number }
    return replayEnded(sync, handler ?? '', lastId)
  },
}

const CLOUD_HANDLERS: Record<string, Handler> = {
  ...SHARED_HANDLERS,
  [messageTypes.connect]: (sync, params, envelope) =>
    cloudConnect(sync, isRecord(params) ? params : {}, envelope),
  [messageTypes.disconnect]: (sync) => cloudDisconnect(sync),
  [messageTypes.topicsChg]: (sync, params) => isRecord(params) && takeTopics(sync, params.topics),
  [messageTypes.sync]: (sync, params) => syncRequested(sync, params),
}

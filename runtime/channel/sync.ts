// A session's channel to its counterpart. On the phone it is a socket to the cloud. On the cloud it belongs to the
// session that serves the phone. Plugins send their messages over it: commands with answers, operations on documents,
// and log lines.

import type { BroadcastContent, SyncEnvelope } from '../../common/hostProtocol'
import { generateUID24 } from '../../common/ids'
import { isRecord } from '../../common/values'
import type { Database } from '../database/database'
import type { Session } from '../session/session'
import { inBackground as startRoutine } from '../application/inBackground'
import { TurnQueue } from '../database/turnQueue'
import type { ObserverCallback } from '../view/observer'
import { systemClock } from './clock'
import type { Clock, Timer } from './clock'
import { cloudConnect, cloudDisconnect, broadcast, receiveBroadcast, takeTopics } from './cloud/cloudSide'
import {
  acknowledged,
  messageArrived,
  replayEnded,
  sendMessage,
  sendMessageToProxy,
} from './messages/messages'
import { PerformanceLog } from './performanceLog'
import {
  armIdleTimer,
  checkConnection,
  connect,
  connected,
  disconnect,
  verifyConnection,
  onPause,
  onResume,
  setEnabled,
} from './phone/phoneSide'
import { openPhoneSocket } from './phone/phoneSocket'
import type { OpenSocket, PhoneSocket } from './phone/phoneSocket'
import { requestStoredMessages, sendStoredMessages, syncRequested } from './messages/replay'
import type { MessagesLoading } from './messages/messageStore'
import { openDataStore, storedMessageCount } from './messages/storedMessages'
import type { DataStoreChoice } from './messages/storedMessages'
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

declare module '../session/neighbours' {
  interface Channel extends Sync {}
}

export interface SyncPorts {
  openSocket: OpenSocket
  clock: Clock
}

const PLATFORM: SyncPorts = { openSocket: openPhoneSocket, clock: systemClock }

export class Sync {
  id = generateUID24()
  /** Marks the messages that this side makes. */
  senderId = this.id
  /** The cloud's address. Only a phone's channel has one. */
  serverUrl = ''
  appName = ''
  autoConnect: AutoConnect = autoConnectTypes.automatic
  /** Most messages of one page of stored ones. */
  maxMessages = 100
  connectionStatus: ConnectionStatus = 'disconnected'
  /** Milliseconds for an attempt to connect. 0 or less: no limit. */
  connectionTimeout = 5000
  /** Milliseconds of silence after which the phone closes the channel. */
  autoDisconnectTimeout = 30_000
  /** The app's data for the other end. */
  connectOptions: Record<string, unknown> = {}
  /** The build that ran on the cloud when the phone last connected. */
  cloudVersion: unknown
  topics: Topics
  /** Other applications on the cloud that receive this channel's broadcasts. */
  relatedApps: string | string[] | undefined
  /** Suffix of the message tables. */
  tenant = ''
  /** On the cloud: what the phone says of its app. */
  info: Record<string, unknown> = {}
  performanceLogEnabled = true
  readonly perfLog = new PerformanceLog(this)

  /** For each plugin, the last message that was sent. "" stands for the channel's own messages. */
  readonly lastMessageSent = new Map<string, number>()
  readonly messagesToAck = new Map<string, SyncMessage>()
  /** Messages that the phone has received during a replay. The replay leaves them out. */
  readonly messagesStoredWhenPaused = new Set<string>()
  readonly sendingStoredMessages = new Set<string>()
  /** For each plugin, the last message that has reached the phone before the running replay has come to it. */
  readonly sentAhead = new Map<string, number>()
  /** Lets stored messages be handled one after the other, in the order in which they were sent. */
  readonly arrivals = new TurnQueue()
  /** Plugins with a message that couldn't be handled. The phone's position stays before that message. */
  readonly failedMessages = new Set<string>()
  /** For each plugin, the timer that will announce the phone's position, and the latest time for it. */
  readonly synchronizedTimers = new Map<string, { timer: Timer; latest: number }>()
  /** The uids of the last messages that were handled. A replay may bring them again. */
  readonly takenMessages = new Set<string>()
  /** While this list exists, the channel's own messages wait in it. */
  pendingMessages: SyncMessage[] | undefined

  // --- The phone's connection ---
  socket: PhoneSocket | null = null
  /** The id of the cloud's session. */
  sessid: string | undefined
  /** Messages that wait for the end of an attempt to connect. */
  heldBack: { id: string; params: unknown }[] = []
  /** Whether this attempt has told the cloud who the phone is. Its commands needn't wait for the answer. */
  isIntroduced = false
  connectCallers: ((connected: boolean) => void)[] = []
  disconnectCallers: (() => void)[] = []
  connectTimer: Timer | undefined
  idleTimer: Timer | undefined
  /** Runs while the phone waits for a sign of life from the cloud. */
  pingTimer: Timer | undefined
  reconnectTimer: Timer | undefined
  /** Delay before the next automatic attempt; the app may set the first one. */
  autoReconnectTimeout: number | undefined
  autoReconnectAttempts = 0
  /**
   * The timer that closes the channel while the app is in the background. It is kept afterwards, as a sign that it has
   * done so.
   */
  backgroundTimer: Timer | undefined

  // --- The cloud's end ---
  isServer = false
  /** The channel belongs to a session that a development preview shows as well. */
  febe = false
  /** The cloud refuses service to this phone. */
  serviceDisabled = false
  /** What the phone has sent before the cloud knew who it is. */
  earlyEnvelopes: SyncEnvelope[] = []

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
  /** Called before stored messages are read by their topics. The hook may replace `query`. */
  onMessagesLoading?(options: MessagesLoading): unknown
  /** The hook may change `match`. */
  onMessageFiltering?(message: SyncMessage, options: { match: boolean }): unknown

  readonly networkWatcher: ObserverCallback = (changes) => {
    if (changes.some(({ name }) => name === 'networkState')) verifyConnection(this)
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

  /** Switching the channel on connects it, unless the app does that itself. Switching it off disconnects. */
  set enabled(enabled: boolean) {
    if (enabled === this.switchedOn) return
    this.switchedOn = enabled
    setEnabled(this, enabled)
  }

  /** The database for the channel's own messages. It can be set as a class, its name, or an instance. */
  get dataStore(): Database | undefined {
    return openDataStore(this.app, this.chosenDataStore)
  }

  set dataStore(choice: DataStoreChoice | undefined) {
    this.chosenDataStore = choice
  }

  /** The class of that database. Each plugin makes its own instance. */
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

  /** Whether the channel is connected. False when it can't connect, or when the attempt fails. */
  connect(): Promise<boolean> {
    return connect(this)
  }

  disconnect(): Promise<void> {
    return disconnect(this)
  }

  /** Waits until a connection that is being closed has ended. */
  closed(): Promise<void> {
    if (this.connectionStatus !== 'disconnecting') return Promise.resolve()
    return new Promise((resolve) => this.disconnectCallers.push(resolve))
  }

  checkConnection(): void {
    checkConnection(this)
  }

  /** Sends the message to everybody whom it concerns. Stores it first, if it is to be kept. */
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

  /** The number of stored messages of a plugin. Without a plugin, those of the channel itself. */
  storedMessageCount(handler = ''): Promise<number> {
    return storedMessageCount(this, handler)
  }

  getPerformanceLog(): Record<string, unknown> {
    return this.perfLog.log
  }

  /** False when the message waits for the connection, or is dropped because there is none. */
  sendToProxy(id: string, params?: unknown): boolean {
    const goesAhead = HANDSHAKE.has(id) || (this.isIntroduced && isCommand(params))
    if (this.connectionStatus === 'connecting' && !goesAhead) {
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

  /** Handles every message of the other end. Resolves when everything that it asks for is done. */
  async onProxyMessage(envelope: SyncEnvelope): Promise<void> {
    armIdleTimer(this)
    const { id, params } = envelope.cnt
    if (this.isServer && this.connectionStatus === 'connecting' && !HANDSHAKE.has(id)) {
      if (this.earlyEnvelopes.push(envelope) > MOST_EARLY) this.sendToProxy('disconnect')
      return
    }
    // Each side accepts only what the other one may say.
    const handlers = this.isClientProxy() ? PHONE_HANDLERS : CLOUD_HANDLERS
    if (Object.hasOwn(handlers, id)) await handlers[id]!(this, params, envelope)
  }

  /**
   * Whether a message of another session surely doesn't concern this one. Sessions that are shown in a browser hear what
   * the sessions that serve them pass on.
   */
  isForOthers(message: BroadcastContent['msg']): boolean {
    if (!this.isServer) return this.isClientProxy()
    return this.app.application.mayHear?.(this.app, message as SyncMessage) === false
  }

  /** Handles a message of another session of the application. */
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

/** Before the connection is complete, only these messages are sent, and the phone's commands. */
const HANDSHAKE: ReadonlySet<string> = new Set(['connect', 'connected', 'disconnect'])
/** No phone begins with so many commands. */
const MOST_EARLY = 100

function isCommand(params: unknown): boolean {
  return isRecord(params) && params.type === 'cmd'
}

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
  [messageTypes.ping]: (sync) => sync.sendToProxy(messageTypes.pong),
  [messageTypes.topicsChg]: (sync, params) => isRecord(params) && takeTopics(sync, params.topics),
  [messageTypes.sync]: (sync, params) => syncRequested(sync, params),
}

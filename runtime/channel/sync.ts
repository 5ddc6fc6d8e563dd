// A session's channel to its counterpart. On the phone it is a socket to the cloud. On the cloud it belongs to the
// session that serves the phone. Plugins send their messages over it: commands with answers, operations on documents,
// and log lines. Here is what both ends share; `end` does what they do differently.

import type { CallSignal, PeerId } from '../../common/calls'
import type { Clock } from '../../common/clock'
import type { BroadcastContent, SyncEnvelope } from '../../common/hostProtocol'
import { generateUID24 } from '../../common/ids'
import type { Database } from '../database/database'
import type { Session } from '../session/session'
import { inBackground as startRoutine } from '../errors/inBackground'
import { TurnQueue } from '../database/transactions/turnQueue'
import { isNote } from './copies/copyKeeper'
import type { ChannelEnd, CloudSide } from './end'
import { broadcast, receiveBroadcast } from './messages/broadcast'
import { sendMessage } from './messages/messages'
import { PerformanceLog } from './performanceLog'
import { PhoneConnection } from './phone/phoneConnection'
import { PhoneEnd } from './phone/phoneEnd'
import { PhoneTrace } from './phone/phoneTrace'
import type { OpenSocket } from './phone/phoneSocket'
import { requestStoredMessages, sendStoredMessages } from './messages/replay'
import type { MessagesLoading } from './messages/messageStore'
import { openDataStore, storedMessageCount } from './messages/storedMessages'
import type { DataStoreChoice } from './messages/storedMessages'
import { SyncCalls } from './syncCalls'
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
  readonly openSocket: OpenSocket
  /** The longest message, in bytes. Whoever sends a longer one is cut off. */
  readonly mostBytes?: number
  readonly clock: Clock
  /**
   * Calls the listener once when the cloud answers over a new connection, and gives what ends that. `wasSilent`: an earlier
   * question has no answer. Sessions that run on the cloud have no line that could fall silent.
   */
  readonly onAnswer?: (cloud: string, listener: (wasSilent: boolean) => void) => () => void
  /** Only the cloud serves phones. */
  readonly cloudSide?: CloudSide
}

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
  /** What this end wants to hear of. After a change, call `notifyTopicsChanged`. */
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
  readonly sendingStoredMessages = new Set<string>()
  /** Lets stored messages be handled one after the other, in the order in which they were sent. */
  readonly arrivals = new TurnQueue()
  /** Plugins with a message that couldn't be handled. The phone's position stays before that message. */
  readonly failedMessages = new Set<string>()
  /** While this list exists, the channel's own messages wait in it. */
  pendingMessages: SyncMessage[] | undefined

  /** The id of the cloud's session, while a phone is connected to it. */
  sessid: string | undefined
  /** Messages that wait for the end of an attempt to connect. */
  heldBack: { id: string; params: unknown }[] = []
  disconnectCallers: (() => void)[] = []
  /** Delay before the next automatic attempt; the app may set the first one. */
  autoReconnectTimeout: number | undefined
  /** The cloud refuses service to this phone. */
  serviceDisabled = false
  /** The phone's connection to the cloud. On the cloud, only sessions that are shown in a browser use theirs. */
  readonly connection = new PhoneConnection(this)
  end: ChannelEnd = new PhoneEnd(this)

  readonly cmd: SyncCmd
  readonly cmdDO: SyncCmd
  readonly DO: SyncDO
  readonly log: SyncLog
  readonly calls: SyncCalls
  /** Where a phone leaves what it records. */
  readonly trace = new PhoneTrace(this)
  private readonly pluginMap = new Map<string, SyncPlugin>()
  private switchedOn = false
  private chosenDataStore: DataStoreChoice | undefined

  // Hooks of the app.
  beforeConnect?(request: ConnectRequest): unknown
  onConnect?(outcome: ConnectOutcome): unknown
  onDisconnect?(): unknown
  /** The phone waits for the cloud, and nothing comes, although its network seems to be there. */
  onSilence?(): unknown
  onConnectionStatusChange?(oldStatus: ConnectionStatus): unknown
  onMessage?(message: SyncMessage): unknown
  onTopicsChanged?(oldTopics: Topics): unknown
  /** Called before stored messages are read by their topics. The hook may replace `query`. */
  onMessagesLoading?(options: MessagesLoading): unknown
  /** The hook may change `match`. */
  onMessageFiltering?(message: SyncMessage, options: { match: boolean }): unknown

  constructor(
    readonly app: Session,
    readonly ports: SyncPorts,
  ) {
    this.cmd = this.addPlugin(new SyncCmd(this, 'cmd'))
    this.cmdDO = this.addPlugin(new SyncCmd(this, 'cmdDO'))
    this.DO = this.addPlugin(new SyncDO(this, this.cmdDO))
    this.log = this.addPlugin(new SyncLog(this))
    this.calls = this.addPlugin(new SyncCalls(this))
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

  /** What the phone says of its user. The hash of its tables tells nothing of him. */
  get claim(): string {
    const { DOHash: _tables, ...claim } = this.connectOptions
    return JSON.stringify(claim)
  }

  get enabled(): boolean {
    return this.switchedOn
  }

  /** Switching the channel on connects it, unless the app does that itself. Switching it off disconnects. */
  set enabled(enabled: boolean) {
    if (enabled === this.switchedOn) return
    this.switchedOn = enabled
    this.connection.setEnabled(enabled)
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

  /** Whether this is the phone's end of the channel. Sessions of the cloud that nobody is connected to are at no end. */
  isClientProxy(): boolean {
    return this.serverUrl !== '' && !this.isServer
  }

  isServerProxy(): boolean {
    return this.isServer
  }

  /** Whether this is the cloud's end of the channel. */
  get isServer(): boolean {
    return this.end.isServer
  }

  get cloudSide(): CloudSide {
    const { cloudSide } = this.ports
    if (!cloudSide) throw new Error('Only the cloud serves phones')
    return cloudSide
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
    return this.connection.connect()
  }

  whenConnected(): Promise<void> {
    return this.connection.whenConnected()
  }

  disconnect(): Promise<void> {
    return this.end.disconnect()
  }

  /** Waits until a connection that is being closed has ended. */
  closed(): Promise<void> {
    if (this.connectionStatus !== 'disconnecting') return Promise.resolve()
    return new Promise((resolve) => this.disconnectCallers.push(resolve))
  }

  checkConnection(): void {
    this.connection.check()
  }

  /** Sends the message to everybody whom it concerns. Stores it first, if it is to be kept. */
  sendMessage(message: SyncMessage): Promise<void> {
    return sendMessage(this, message)
  }

  sendMessageToProxy(message: SyncMessage): void {
    this.end.sendMessage(message, false)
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
    return this.end.send(id, params)
  }

  /** Keeps the message until the connection is complete. */
  holdBack(id: string, params: unknown): false {
    this.heldBack.push({ id, params })
    return false
  }

  sendHeldBack(): void {
    for (const { id, params } of this.heldBack.splice(0)) this.sendToProxy(id, params)
  }

  /** Handles every message of the other end. Resolves when everything that it asks for is done. */
  async onProxyMessage(envelope: SyncEnvelope): Promise<void> {
    const isAtNoEnd = !this.isServer && !this.isClientProxy()
    if (isAtNoEnd && envelope.cnt.id === messageTypes.connect) this.end = this.cloudSide.serve(this)
    await this.end.receive(envelope)
  }

  /** The connection has ended. The next one knows nothing of it. */
  forgetConnection(): void {
    this.sessid = undefined
    this.heldBack = []
    this.sendingStoredMessages.clear()
    this.lastMessageSent.clear()
    this.failedMessages.clear()
  }

  /**
   * Whether a message of another session surely doesn't concern this one. Sessions that are shown in a browser hear what
   * the sessions that serve them pass on.
   */
  isForOthers(message: BroadcastContent['msg']): boolean {
    if (!this.isServer) return this.isClientProxy()
    const { application } = this.app
    const sent = message as SyncMessage
    if (isNote(sent)) return application.copies?.cloud?.concerns(this.app, sent) !== true
    const isForPhone = this.plugin(sent.class)?.mayHear?.(sent)
    return isForPhone === undefined ? application.mayHear?.(this.app, sent) === false : !isForPhone
  }

  /** Handles a message of another session of the application. */
  handleMessage(message: BroadcastContent['msg']): Promise<void> {
    return receiveBroadcast(this, message as SyncMessage)
  }

  setCallPass(peerId: PeerId, pass: string | undefined): void {
    this.calls.setPass(peerId, pass)
  }

  carryCall(signal: CallSignal): boolean {
    return this.calls.carry(signal)
  }

  onPause(): void {
    this.connection.onPause()
  }

  onResume(): void {
    this.connection.onResume()
  }

  async handleAppTerminate(): Promise<void> {
    this.enabled = false
    this.end.release?.()
    for (const plugin of this.plugins) await plugin.handleAppTerminate()
    if (typeof this.chosenDataStore === 'object') await this.chosenDataStore.closeConnection()
  }

  changeStatus(status: ConnectionStatus): void {
    const oldStatus = this.connectionStatus
    this.connectionStatus = status
    this.run(() => this.onConnectionStatusChange?.(oldStatus))
    for (const plugin of this.plugins) this.run(() => plugin.onConnectionStatusChange?.(oldStatus))
    this.trace.send()
  }

  /** Starts work that the channel doesn't wait for. */
  run(routine: () => unknown): void {
    startRoutine(this.app, routine)
  }

  warn(text: string): void {
    this.app.dttobj.addWarning('', text)
  }
}

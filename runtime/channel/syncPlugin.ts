// The base class of all plugins, each of which adds one kind of messages to the channel. A message belongs to the
// plugin whose id is its `class`. Each plugin has its own table for messages that are kept.

import type { Database } from '../database/database'
import {
  deleteExpiredMessages,
  deleteStoredMessage,
  openDataStore,
  storedMessageCount,
} from './messages/storedMessages'
import type { DataStoreChoice } from './messages/storedMessages'
import type { MessagesLoading } from './messages/messageStore'
import type { Sync } from './sync'
import type { ConnectionStatus, ConnectOutcome, ConnectRequest, SyncMessage } from './types'

export type SyncLogLevel = 'disabled' | 'complete' | 'verbose'

export class SyncPlugin {
  /** True: broadcast messages of this plugin are ignored for now. */
  paused = false
  /** A stored message was ignored during the pause, so the next replay has to look for it. */
  hasMissed = false
  logLevel: SyncLogLevel = 'disabled'
  /** While this list exists, the plugin's messages wait in it. */
  pendingMessages: SyncMessage[] | undefined
  private chosenDataStore: DataStoreChoice | undefined

  // Hooks of the app.
  beforeConnect?(request: ConnectRequest): unknown
  /** The hook may set `skip` to leave out what the plugin itself would do. */
  onConnect?(outcome: ConnectOutcome): unknown
  onDisconnect?(): unknown
  onConnectionStatusChange?(oldStatus: ConnectionStatus): unknown
  onMessageFiltering?(message: SyncMessage, options: { match: boolean }): unknown
  /** Called before stored messages are read by their topics. The hook may replace `query`. */
  onMessagesLoading?(options: MessagesLoading): unknown

  constructor(
    readonly sync: Sync,
    readonly id: string,
  ) {}

  /** The plugin's own database, or else an instance of the channel's database class. */
  get dataStore(): Database | undefined {
    this.chosenDataStore ??= this.sync.dataStoreClass
    return openDataStore(this.sync.app, this.chosenDataStore)
  }

  set dataStore(choice: DataStoreChoice | undefined) {
    this.chosenDataStore = choice
  }

  async fireBeforeConnect(request: ConnectRequest): Promise<void> {
    await this.beforeConnect?.(request)
  }

  async fireOnConnect(outcome: ConnectOutcome): Promise<void> {
    this.writeLog('fired onConnect event')
    if (this.sync.isClientProxy()) this.writeLog(outcomeText(outcome))
    await this.onConnect?.(outcome)
  }

  async fireOnDisconnect(): Promise<void> {
    this.writeLog('fired onDisconnect event')
    await this.onDisconnect?.()
  }

  async fireOnMessageFiltering(message: SyncMessage, options: { match: boolean }): Promise<void> {
    await this.onMessageFiltering?.(message, options)
  }

  async fireOnMessagesLoading(options: MessagesLoading): Promise<void> {
    await this.onMessagesLoading?.(options)
  }

  /** A message of this plugin from the other end. */
  onProxyMessage(message: SyncMessage): unknown {
    if (message.ack) this.sync.sendToProxy('ack', message.uid)
    return undefined
  }

  /** On the cloud: whether a message of another session is for this one's phone. When nothing is said, the app decides. */
  mayHear?(message: SyncMessage): boolean | undefined

  /** A message that another session has broadcast. */
  handleMessage(_message: SyncMessage): unknown {
    return undefined
  }

  /** The phone has received everything that was stored for it, up to this id. */
  onSynchronized(_id: number): unknown {
    return undefined
  }

  deleteExpiredMessages(): Promise<void> {
    this.writeLog('delete expired messages')
    return deleteExpiredMessages(this.sync, this.id)
  }

  sendStoredMessages(): Promise<boolean> {
    this.writeLog('send stored messages')
    return this.sync.sendStoredMessages(this.id)
  }

  requestStoredMessages(): Promise<void> {
    this.writeLog('request stored messages')
    return this.sync.requestStoredMessages(this.id)
  }

  storedMessageCount(): Promise<number> {
    return storedMessageCount(this.sync, this.id)
  }

  deleteStoredMessage(message: SyncMessage | string): Promise<void> {
    return deleteStoredMessage(
      this.sync,
      typeof message === 'string' ? { uid: message, class: this.id } : message,
    )
  }

  writeLog(message: string, ...more: unknown[]): void {
    if (this.logLevel === 'disabled') return
    const data = this.logLevel === 'verbose' ? { more } : undefined
    this.sync.app.application.log('INFO', message, `Sync${this.id}`, data)
  }

  async handleAppTerminate(): Promise<void> {
    if (typeof this.chosenDataStore === 'object') await this.chosenDataStore.closeConnection()
  }
}

function outcomeText({ cancel, cancelReason, error, timeout }: ConnectOutcome): string {
  if (cancel) return `connection refused by server${cancelReason ? `: ${cancelReason}` : ''}`
  if (error) return `connection failed due to an error: ${(error as Error).message}`
  return timeout ? 'connection timeout' : 'connection established successfully'
}

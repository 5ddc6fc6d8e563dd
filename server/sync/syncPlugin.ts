// The base of everything that adds a kind of traffic to the channel. Messages whose `class` is the plugin's id belong
// to it, and those that are kept have a table of their own.

import type { Database } from '../database/database'
import {
  deleteExpiredMessages,
  deleteStoredMessage,
  openDataStore,
  storedMessageCount,
} from './storedMessages'
import type { DataStoreChoice } from './storedMessages'
import type { MessagesLoading } from './messageStore'
import type { Sync } from './sync'
import type { ConnectionStatus, ConnectOutcome, ConnectRequest, SyncMessage } from './types'

export type SyncLogLevel = 'disabled' | 'complete' | 'verbose'

export class SyncPlugin {
  /** Broadcast messages of this plugin are ignored meanwhile. */
  paused = false
  /** One of them is kept in the store, so the replay that ends the pause has to look there again. */
  hasMissed = false
  logLevel: SyncLogLevel = 'disabled'
  /** While there, the plugin's messages wait in it in place of being sent. */
  pendingMessages: SyncMessage[] | undefined
  private chosenDataStore: DataStoreChoice | undefined

  // Hooks of the app.
  beforeConnect?(request: ConnectRequest): unknown
  /** May set `skip`, to leave out what the plugin itself would do. */
  onConnect?(outcome: ConnectOutcome): unknown
  onDisconnect?(): unknown
  onConnectionStatusChange?(oldStatus: ConnectionStatus): unknown
  onMessageFiltering?(message: SyncMessage, options: { match: boolean }): unknown
  /** Stored messages are about to be read by their topics. May replace `query`. */
  onMessagesLoading?(options: MessagesLoading): unknown
  /** Resolves when what the phone has asked for is done; nothing new is taken from then on. */
  commandsEnded?(): Promise<void>

  constructor(
    readonly sync: Sync,
    readonly id: string,
  ) {}

  /** An instance of the channel's database class, unless the plugin has a database of its own. */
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

  /** A message of this plugin from the other end. */
  onProxyMessage(message: SyncMessage): unknown {
    if (message.ack) this.sync.sendToProxy('ack', message.uid)
    return undefined
  }

  /** A message that another session has broadcast. */
  handleMessage(_message: SyncMessage): unknown {
    return undefined
  }

  /** The phone has got all that was stored for it up to this id. */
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

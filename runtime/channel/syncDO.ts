// The plugin for documents. It sends the phone's loads, saves and calls to its session on the cloud, which does them
// (`cloud/documentCommands.ts`).

import { plainText } from '../../common/texts'
import { WorkPlaces } from '../../common/workPlaces'
import type { Collection, CollectionLoadOptions, CollectionSaveOptions } from '../documents/collection'
import type { Document } from '../documents/document'
import type { DocumentClass } from '../documents/documentClass'
import type {
  DocumentPlugin,
  DocUpdateOptions,
  RemoteCallOptions as CallOptions,
} from '../documents/documentPlugin'
import type { DocumentSaveOptions } from '../documents/saving/documentSaving'
import { isNote, NEWS } from './copies/copyKeeper'
import { getDataStoreHash } from './copies/dataStoreHash'
import { DocumentNotices, isDocumentNotice } from './documentNotices'
import type { MessagesLoading } from './messages/messageStore'
import type { AskOptions } from './phone/askedCommands'
import { readAgain } from './phone/readAgain'
import { remoteCall } from './phone/remoteCall'
import { remoteLoad } from './phone/remoteLoad'
import { prepareListSave, prepareSave } from './phone/remoteSave'
import type { Sync } from './sync'
import type { Command, SyncCmd } from './syncCmd'
import { SyncPlugin } from './syncPlugin'
import type { ConnectOutcome, ConnectRequest, SyncMessage } from './types'

/** What the cloud is about to do for a phone. A hook may answer or refuse instead. */
export interface RemoteCallOptions {
  result: unknown
  /** The hook sets it to answer with `result` and do nothing else. */
  skip: boolean
  cancel: boolean
  error?: unknown
}

/** How the copying to this phone goes on. */
export interface CopyingState {
  readonly status: 'started' | 'completed' | 'error'
  /** Whether whole classes are copied. Otherwise only what has changed comes. */
  readonly full: boolean
  readonly error?: Error | undefined
}

export interface CopyingProgress {
  readonly class: DocumentClass
  /** Documents of the class that had come before this package, and with it. */
  readonly step: number
  readonly total: number
}

/** How far the phone is with what others have changed. */
export interface ChangesProgress {
  processed: number
  /** At most so many still come. */
  queued: number
  readonly classes: string[]
}

export interface RemoteFailure {
  /** Missing when the cloud has only found errors in the document. */
  error?: unknown
  serverSide: boolean
  /** The document that the cloud has refused, with its errors, and the id of that change. */
  doc?: Document
  variationUid?: string
}

const LONGEST_HASH = 64
/** Calls with files that are on their way at a time. */
const FILE_CALLS = 4

export class SyncDO extends SyncPlugin implements DocumentPlugin {
  /** Whether sessions hear of each saved document, so that they can update their copies. */
  notifyDocUpdates = false
  /** Somebody may choose hundreds of files at once. The cloud keeps few for a phone, and each has its time on the line. */
  readonly fileCalls = new WorkPlaces(FILE_CALLS)
  private readonly notices = new DocumentNotices(this)

  /** A remote operation has failed. */
  onError?(failure: RemoteFailure): unknown
  onSync?(state: CopyingState): unknown
  onProgress?(progress: CopyingProgress): unknown
  /** At most once a second, and at the end. */
  onVariationsProcessing?(progress: Readonly<ChangesProgress>): unknown
  /** On the cloud. `resync`: whether the phone has to load its copies anew, because it was away for too long. */
  onResyncRequired?(options: { resync: boolean }): unknown
  /** On the cloud: its notes of changes are about to be read for this phone. The hook may replace `query`. */
  onVariationsLoading?(options: MessagesLoading): unknown
  /** On the cloud: this phone is about to hear of a change, or not. The hook may change `match`. */
  onVariationFiltering?(message: SyncMessage, options: { match: boolean }): unknown
  onRemoteCall?(
    target: unknown,
    method: string,
    args: readonly unknown[],
    options: RemoteCallOptions,
  ): unknown

  constructor(
    sync: Sync,
    readonly cmd: SyncCmd,
  ) {
    super(sync, 'DO')
  }

  get commandTimeout(): number {
    return this.cmd.commandTimeout
  }

  set commandTimeout(timeout: number) {
    this.cmd.commandTimeout = timeout
  }

  /** The phone describes its synchronised tables. The cloud refuses a phone whose tables differ. */
  override async fireBeforeConnect(request: ConnectRequest): Promise<void> {
    request.connectOptions.DOHash = await getDataStoreHash(this.sync.app).catch(() => null)
    await super.fireBeforeConnect(request)
  }

  override async fireOnConnect(outcome: ConnectOutcome): Promise<void> {
    const onCloud = this.sync.isServer
    if (onCloud) {
      await this.compareHash(outcome)
      await this.sync.app.application.copies?.cloud?.prepare(this)
    }
    await super.fireOnConnect(outcome)
    if (onCloud) {
      delete outcome.dataStoreHash
      if (!outcome.cancel) delete outcome.cancelReason
    } else if (outcome.success && !outcome.skip) {
      this.startSynchronization()
    }
  }

  /**
   * Exchanges the documents of which the phone has copies, if there are any. Must be called when somebody has signed in or
   * out, since the copies are those of one user.
   */
  startSynchronization(isOwn = false): void {
    this.sync.app.application.copies?.exchange?.(this, isOwn)
  }

  override onProxyMessage(message: SyncMessage): void {
    // Phones change documents by saving them. The cloud doesn't believe their news of changes.
    if (this.sync.isServer) return
    if (isDocumentNotice(message)) this.notices.take(message)
    else if (message.type === NEWS) this.startSynchronization(message.isOwn === true)
  }

  override async fireOnMessagesLoading(options: MessagesLoading): Promise<void> {
    await super.fireOnMessagesLoading(options)
    if (this.sync.isServer) await this.onVariationsLoading?.(options)
  }

  override async fireOnMessageFiltering(message: SyncMessage, options: { match: boolean }): Promise<void> {
    await super.fireOnMessageFiltering(message, options)
    if (this.sync.isServer && isNote(message)) await this.onVariationFiltering?.(message, options)
  }

  /** What it says of a document is cut to what the visitor may see. Phones hear of changes in another way. */
  override mayHear(message: SyncMessage): boolean | undefined {
    const { application, id } = this.sync.app
    return isDocumentNotice(message) ? application.innerChannels.has(id) : undefined
  }

  override handleMessage(message: SyncMessage): void {
    if (!isDocumentNotice(message)) return
    if (this.sync.isServer) this.notices.passOn(message)
    else this.notices.take(message)
  }

  remoteLoad(collection: Collection, options: CollectionLoadOptions): Promise<Collection> {
    return remoteLoad(this, collection, options)
  }

  remoteSave(document: Document, options: DocumentSaveOptions): Promise<boolean> {
    return prepareSave(this, document, options)()
  }

  remoteSaveCollection(collection: Collection, options: CollectionSaveOptions): Promise<boolean> {
    return prepareListSave(this, collection, options)()
  }

  remoteCall(
    target: Document | DocumentClass,
    method: string,
    args: readonly unknown[] = [],
    options: CallOptions = {},
  ): Promise<unknown> {
    return remoteCall(this, target, method, args, options)
  }

  /** Notes the change for phones that keep copies, if the app has any. */
  async addVariation(document: Document): Promise<unknown> {
    return document.isModified(0) ? this.sync.app.application.copies?.record(this, document) : undefined
  }

  async prepareVariation(document: Document): Promise<void> {
    if (document.syncChanges) await this.sync.app.application.copies?.prepare?.(this, document)
  }

  cutJson(json: unknown, content: DocumentClass): unknown {
    return this.sync.cloudSide.acceptedJson(this.sync.app, json, content)
  }

  /** Days for which the cloud keeps its notes of changes. Phones that stay away longer load their copies anew. */
  get maxAge(): number {
    return this.sync.app.application.copies?.maxAge ?? 30
  }

  /** Counts for all sessions of the application, because a note is for the phones of all. */
  set maxAge(days: number) {
    const { copies } = this.sync.app.application
    if (copies) copies.maxAge = days
  }

  /**
   * Makes one change of several that follow each other in the same document: on a phone of those that still wait, on the
   * cloud of those that phones still ask for. Gives how many have gone of each class.
   */
  async minimizeVariations(): Promise<Record<string, number>> {
    return (await this.sync.app.application.copies?.minimize?.(this)) ?? {}
  }

  limitToRights(document: Document): Promise<void> {
    return this.sync.cloudSide.limitToRights(document)
  }

  notifyDocUpdate(document: Document, options: DocUpdateOptions = {}): void {
    this.notices.notify(document, options)
  }

  /**
   * Sends a command to the cloud. When it fails, the app's hook is told before the caller. `onlyReads`: when the connection is
   * lost, the command is sent again over the next one.
   */
  async sendCommand(command: Command, options: AskOptions = {}): Promise<unknown> {
    try {
      return await (options.onlyReads ? readAgain(this.cmd, command) : this.cmd.sendCommand(command, options))
    } catch (error) {
      this.sync.run(() => this.onError?.({ error, serverSide: true }))
      throw error
    }
  }

  /** The answer that the app gives instead of running the operation. Without one the operation runs. */
  async fireOnRemoteCall(target: unknown, method: string, args: readonly unknown[]): Promise<unknown> {
    const options: RemoteCallOptions = { result: target, skip: false, cancel: false }
    await this.onRemoteCall?.(target, method, args, options)
    if (options.skip) return options.result
    if (options.cancel) throw options.error ?? new Error('Remote call canceled server side')
    return undefined
  }

  private async compareHash(outcome: ConnectOutcome): Promise<void> {
    const { DOHash: sent } = this.sync.connectOptions
    if (!sent) return
    const client = plainText(sent).slice(0, LONGEST_HASH)
    const server = await getDataStoreHash(this.sync.app)
    outcome.dataStoreHash = server
    if (client === server) return
    outcome.cancel = true
    outcome.cancelReason = `Client's dataStore differs from that of the server (server: ${server}, client: ${client})`
    this.sync.warn(`SyncDO: ${outcome.cancelReason}`)
  }
}

// The cloud's end of the channel. It receives a phone, finds out who it is, and ends when the phone has gone.

import type { SyncEnvelope } from '../../../common/hostProtocol'
import { asRecord, isRecord } from '../../../common/values'
import { onConnect, onDisconnect } from '../connectChain'
import { isNote } from '../copies/copyKeeper'
import type { ChannelEnd } from '../end'
import { serializeError } from '../errors'
import type { MessageFilters, StoreProgress } from '../messages/messageStore'
import {
  contentOf,
  filterByTopics,
  isForSomebody,
  isPersistent,
  messageArrived,
  sendMessage,
} from '../messages/messages'
import { loadMessages, storeProgress } from '../messages/storedMessages'
import { PhoneEnd } from '../phone/phoneEnd'
import type { Sync } from '../sync'
import type { SyncCmd } from '../syncCmd'
import { HANDSHAKE, messageTypes } from '../types'
import type { ConnectOutcome, ConnectRequest, SyncMessage, Topics } from '../types'
import { CommandWork } from './commandWork'
import { doDocumentCommand } from './documentCommands'
import { identifyVisitor, isName, isTooLong, takeLanguage, takeSettings } from './introduction'
import type { Sent } from './introduction'
import { PhonePosition } from './phonePosition'

/**
 * A phone that couldn't be served is sent away after a pause of at least so many milliseconds, and then tries again.
 * The pauses differ, so that not all phones return at once.
 */
const SHORTEST_PAUSE = 500
const PAUSE_RANGE = 2000

/** No phone begins with so many commands. */
const MOST_EARLY = 100

type Handler = (end: CloudEnd, params: unknown, envelope: SyncEnvelope) => unknown

/** What a phone may say. */
const HANDLERS: Readonly<Record<string, Handler>> = {
  [messageTypes.msg]: ({ sync }, params, { sid }) =>
    messageArrived(sync, params as SyncMessage, sid.febe ?? false),
  [messageTypes.perfLog]: ({ sync }, params) => isTooLong(params) || sync.perfLog.receive(params),
  [messageTypes.connect]: (end, params, envelope) => end.welcome(asRecord(params), envelope),
  [messageTypes.disconnect]: (end) => end.phoneHasGone(),
  [messageTypes.ping]: ({ sync }) => sync.sendToProxy(messageTypes.pong),
  [messageTypes.topicsChg]: (end, params) => isRecord(params) && end.takeTopics(params.topics),
  [messageTypes.language]: ({ sync }, params) => takeLanguage(sync, asRecord(params)),
  [messageTypes.sync]: ({ position }, params) => position.asked(params),
}

export class CloudEnd implements ChannelEnd {
  readonly isServer = true
  isPreview = false
  /** What the phone has sent before the cloud knew who it is. */
  private readonly early: SyncEnvelope[] = []
  private readonly commandWork = new Map<SyncCmd, CommandWork>()
  readonly position: PhonePosition

  constructor(readonly sync: Sync) {
    this.position = new PhonePosition(sync)
    sync.cmdDO.onCommand = (command, most) => doDocumentCommand(sync.DO, command, most)
  }

  send(id: string, params: unknown): boolean {
    const { app, connectionStatus } = this.sync
    if (connectionStatus === 'connecting' && !HANDSHAKE.has(id)) return this.sync.holdBack(id, params)
    const { application, id: sidsrv } = app
    const envelope = { sid: { sidsrv }, cnt: { id, params } }
    const inner = application.innerChannels.get(sidsrv)
    if (inner) inner(envelope)
    else application.sendToHost({ type: 'sync', ...envelope })
    return true
  }

  async receive(envelope: SyncEnvelope): Promise<void> {
    const { id, params } = envelope.cnt
    if (this.sync.connectionStatus === 'connecting' && !HANDSHAKE.has(id)) {
      if (this.early.push(envelope) > MOST_EARLY) this.sync.sendToProxy(messageTypes.disconnect)
      return
    }
    if (Object.hasOwn(HANDLERS, id)) await HANDLERS[id]!(this, params, envelope)
  }

  disconnect(): Promise<void> {
    const { sync } = this
    if (sync.connectionStatus === 'disconnected') return Promise.resolve()
    const closed = new Promise<void>((resolve) => sync.disconnectCallers.push(resolve))
    if (sync.isConnected()) {
      sync.changeStatus('disconnecting')
      sync.sendToProxy(messageTypes.disconnect)
    }
    return closed
  }

  async welcome(request: Sent<ConnectRequest>, { sid, cnt }: SyncEnvelope): Promise<void> {
    const { sync } = this
    sync.perfLog.connectAttempt()
    this.isPreview = sid.febe ?? false
    if (isTooLong(request)) {
      const error = serializeError(new Error('The phone says too much of itself'))
      sync.sendToProxy(messageTypes.connected, { error })
      sync.sendToProxy(messageTypes.disconnect)
      return
    }
    takeSettings(sync, request)
    sync.changeStatus('connecting')
    if (cnt.serviceDisabled && !this.isPreview) sync.serviceDisabled = true

    try {
      await identifyVisitor(sync)
    } catch (error) {
      sync.warn(`Sync.handleProxyConnect: the visitor could not be identified: ${String(error)}`)
      // A refusal would make the phone stay away. A closed socket makes it try again.
      const pause = SHORTEST_PAUSE + Math.random() * PAUSE_RANGE
      sync.ports.clock.start(pause, () => sync.sendToProxy(messageTypes.disconnect))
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
    sync.sendToProxy(messageTypes.connected, outcome)
    const early = this.early.splice(0)
    if (outcome.cancel || outcome.error) sync.run(() => sync.disconnect())
    else for (const envelope of early) sync.run(() => sync.onProxyMessage(envelope))
    sync.sendHeldBack()
    sync.run(() => sync.onTopicsChanged?.(undefined))
  }

  /** The phone's socket has closed. No new command is taken. Resolves when those that still ran have ended. */
  async phoneHasGone(): Promise<void> {
    const { sync } = this
    sync.changeStatus('disconnected')
    await Promise.all([...this.commandWork.values()].map((work) => work.ended()))
    await onDisconnect(sync)
    this.position.release()
    sync.end = new PhoneEnd(sync)
  }

  takeTopics(topics: Topics): void {
    const { sync } = this
    if (isTooLong(topics)) {
      sync.warn('The topics of a phone were not taken: they are too long')
      return
    }
    const oldTopics = sync.topics
    sync.topics = topics
    sync.run(() => sync.onTopicsChanged?.(oldTopics))
  }

  doCommand(plugin: SyncCmd, message: SyncMessage): void {
    const work = this.commandWork.get(plugin) ?? new CommandWork(plugin)
    this.commandWork.set(plugin, work)
    work.take(message)
  }

  sendMessage(message: SyncMessage, isReplayed: boolean): void {
    const { sync } = this
    // A message that is held back or dropped stays in the store. The next replay sends it.
    if (!sync.sendToProxy(messageTypes.msg, contentOf(message)) || !isPersistent(message)) return
    const handler = message.class ?? ''
    sync.perfLog.diffMessage(handler, 'Sent')
    if (isReplayed) this.position.reached(handler, message.id)
    else this.position.phoneHas(message)
  }

  accepts(message: SyncMessage): boolean {
    // The store gives the id, whatever the phone has written.
    delete message.id
    // The store looks for messages by this.
    if (message.uid !== undefined && !isName(message.uid)) return false
    return isForSomebody(this.sync, message.class)
  }

  async knows({ class: handler, uid }: SyncMessage): Promise<boolean> {
    try {
      return (await loadMessages(this.sync, handler ?? '', { uid })).length > 0
    } catch {
      // A message may be handled twice, but must not be lost. The store refuses a second copy by its uid.
      return false
    }
  }

  /** The message would reach the phones of other people, so it needs permission. */
  async take(message: SyncMessage): Promise<void> {
    const { app } = this.sync
    if (await app.application.mayRelay?.(app, message)) await sendMessage(this.sync, message)
    else this.sync.warn('A message of a phone was refused: the app says of none that it may reach others')
  }

  passOn(message: SyncMessage): void {
    if (message.fromProxy && isPersistent(message)) this.position.phoneHas(message)
  }

  async mayHear(message: SyncMessage): Promise<boolean> {
    const { app } = this.sync
    if (isNote(message)) return false
    const isForPhone = this.sync.plugin(message.class)?.mayHear?.(message)
    return isForPhone ?? (await app.application.mayHear?.(app, message)) === true
  }

  hear(message: SyncMessage): unknown {
    return message.febe ? this.sync.onMessage?.(message) : this.sendMessage(message, false)
  }

  get storeFilter(): MessageFilters {
    return { topics: this.sync.topics }
  }

  storeProgress(handler: string): Promise<StoreProgress> {
    return storeProgress(this.sync, handler)
  }

  async replay(handler: string, message: SyncMessage): Promise<void> {
    if (this.position.isAhead(message)) return
    if (await filterByTopics(this.sync, message)) this.sendMessage(message, true)
    else this.sync.perfLog.diffMessage(handler, 'Skipped')
  }

  hasReplayed(handler: string, lastId: number, hasMissed: boolean): void {
    this.position.replayed(handler, lastId, hasMissed)
  }

  release(): void {
    this.position.release()
  }
}

// The phone's end of the channel. Its messages go to the cloud, and stay in the phone's store until the cloud has
// acknowledged them. Sessions of the cloud that nobody is connected to have this end, too.

import type { SyncEnvelope } from '../../../common/hostProtocol'
import type { CookieOptions } from '../../session/session'
import type { ChannelEnd } from '../end'
import { acknowledged, contentOf, isPersistent, messageArrived } from '../messages/messages'
import { BOOKKEEPING_ROW, updateStoredMessage } from '../messages/storedMessages'
import type { Sync } from '../sync'
import { messageTypes } from '../types'
import type { ConnectOutcome, SyncMessage } from '../types'

const MOST_REMEMBERED = 1000

type Handler = (end: PhoneEnd, params: unknown, envelope: SyncEnvelope) => unknown

/** What the cloud may say. */
const HANDLERS: Readonly<Record<string, Handler>> = {
  [messageTypes.msg]: ({ sync }, params, { sid }) =>
    messageArrived(sync, params as SyncMessage, sid.febe ?? false),
  [messageTypes.perfLog]: ({ sync }, params) => sync.perfLog.receive(params),
  [messageTypes.connected]: ({ sync }, params) => sync.connection.connected(params as ConnectOutcome),
  [messageTypes.ack]: ({ sync }, params) => acknowledged(sync, String(params)),
  [messageTypes.syncEnd]: (end, params) => {
    const { class: handler, lastId } = params as { class?: string; lastId: number }
    return end.replayEnded(handler ?? '', lastId)
  },
  [messageTypes.cookie]({ sync: { app } }, params) {
    const { name, value, options } = params as { name: string; value: unknown; options: CookieOptions }
    app.setCookie(name, value, options)
  },
}

export class PhoneEnd implements ChannelEnd {
  readonly isServer = false
  readonly isPreview = false
  /** The uids of the last messages that were handled, or made here. A replay may bring them again. */
  private readonly takenMessages = new Set<string>()

  constructor(readonly sync: Sync) {}

  send(id: string, params: unknown): boolean {
    return this.sync.connection.send(id, params)
  }

  async receive(envelope: SyncEnvelope): Promise<void> {
    const { id, params } = envelope.cnt
    if (!this.sync.isClientProxy()) return
    this.sync.connection.armIdleTimer()
    if (Object.hasOwn(HANDLERS, id)) await HANDLERS[id]!(this, params, envelope)
  }

  disconnect(): Promise<void> {
    return this.sync.connection.disconnect()
  }

  sendMessage(message: SyncMessage): void {
    const { sync } = this
    sync.checkConnection()
    const isKept = isPersistent(message)
    if (isKept) {
      message.ack = true
      // The next replay may bring it back, if the cloud couldn't tell any more that the phone has it.
      this.hasTaken(message)
    }
    // A message that is held back or dropped stays in the store. The next replay sends it.
    if (!sync.sendToProxy(messageTypes.msg, contentOf(message)) || !isKept) return
    const handler = message.class ?? ''
    sync.perfLog.diffMessage(handler, 'Sent')
    if (!message.uid) return
    sync.lastMessageSent.set(handler, message.id ?? 0)
    sync.connection.messagesToAck.set(message.uid, message)
  }

  accepts(): boolean {
    return true
  }

  async knows({ uid }: SyncMessage): Promise<boolean> {
    return uid !== undefined && this.takenMessages.has(uid)
  }

  take(message: SyncMessage): unknown {
    return this.sync.onMessage?.(message)
  }

  /** A phone doesn't store the cloud's messages, so it remembers which it has handled. */
  hasTaken({ uid }: SyncMessage): void {
    if (!uid) return
    const { takenMessages } = this
    takenMessages.add(uid)
    const [oldest] = takenMessages
    if (takenMessages.size > MOST_REMEMBERED) takenMessages.delete(oldest!)
  }

  passOn(message: SyncMessage): void {
    if (this.sync.isClientProxy()) this.sendMessage(message)
  }

  async mayHear(): Promise<boolean> {
    return true
  }

  hear(message: SyncMessage): unknown {
    return this.sync.onMessage?.(message)
  }

  async replay(_handler: string, message: SyncMessage): Promise<void> {
    this.sendMessage(message)
  }

  /** The phone notes how far it has got. With that it asks for the next messages. */
  private async setSynchronized(handler: string, lastId: number): Promise<void> {
    const { sync } = this
    if (!sync.isClientProxy()) return
    const ts = sync.ports.clock.now()
    await updateStoredMessage(sync, { class: handler, id: BOOKKEEPING_ROW, ts, body: lastId })
    await sync.plugin(handler)?.onSynchronized(lastId)
  }

  /**
   * The phone has received everything up to this id. It only notes that once it has handled the messages; otherwise the
   * next replay brings them again.
   */
  replayEnded(handler: string, lastId: number): Promise<void> {
    const { arrivals, connection, failedMessages } = this.sync
    const { socket } = connection
    return arrivals.run(async () => {
      // After a new connection nobody knows any more what was refused before it.
      if (connection.socket === socket && !failedMessages.has(handler))
        await this.setSynchronized(handler, lastId)
    })
  }
}

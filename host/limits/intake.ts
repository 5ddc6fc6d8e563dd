// Shares out among all connections how much the processes can take in. Whoever sends as much as people do is heard at
// once. Whoever sends masses has to wait with the others who do, and isn't read meanwhile. This holds for each piece of a
// long message: otherwise the messages of many senders would be complete in the same moment.

import type { EventEmitter } from 'node:events'
import { logOfPhone } from '../log'

/**
 * Reading a message costs this much besides its bytes, and this much for each value in it. The unit is a byte of a long
 * text.
 */
const MESSAGE_COST = 2000
const VALUE_COST = 20
/** A message with more values is refused: reading it would hold up everybody. */
const MOST_VALUES = 100_000
/** What a connection may send without waiting, and how much of it is forgotten in each second. */
const ALLOWANCE = 100_000
const FORGOTTEN = 50_000
/** What all connections together may send in a second beyond that. */
const SHARED_RATE = 4_000_000
const INTERVAL = 50
/** So many characters may wait. Whoever is cut off comes back and asks again. */
const MOST_WAITING = 64 * 1024 * 1024

/** A connection of the socket server. */
export interface Connection {
  readonly request: {
    /** Brings the bytes, before and after the messages in them were read. */
    readonly socket: Pick<EventEmitter, 'on'>
    readonly websocket?: { pause(): void; resume(): void }
  }
  listeners(event: 'data'): unknown[]
  removeAllListeners(event: 'data'): unknown
  on(event: 'data', listener: (data: unknown) => void): unknown
  on(event: 'close', listener: () => void): unknown
  close(discard: boolean): unknown
}

interface Message {
  readonly cost: number
  readonly length: number
  hear(): void
}

interface Sender {
  readonly connection: Connection
  /** What the connection has sent lately. */
  used: number
  counted: number
  readonly waiting: Message[]
}

export class Intake {
  private readonly waiting = new Set<Sender>()
  private characters = 0
  /** What may still be heard now. It is less than nothing after a long message. */
  private shared = 0
  private counted = performance.now()
  private timer: NodeJS.Timeout | undefined

  /** Takes its place between the connection and whoever listens to it. */
  guard(connection: Connection): void {
    const listeners = connection.listeners('data') as ((data: unknown) => void)[]
    const sender: Sender = { connection, used: 0, counted: performance.now(), waiting: [] }
    connection.removeAllListeners('data')
    connection.on('data', (data) => {
      const length = typeof data === 'string' ? data.length : 0
      const values = typeof data === 'string' ? countValues(data) : 0
      const hear = (): void => listeners.forEach((listener) => listener(data))
      const refuse = (): void => {
        logOfPhone('A socket was cut: it sent a message with too many values')
        connection.close(true)
      }
      const cost = MESSAGE_COST + values * VALUE_COST
      this.take(sender, { cost, length, hear: values > MOST_VALUES ? refuse : hear })
    })
    connection.request.socket.on('data', ({ length }: Buffer) => this.take(sender, pieceOf(length)))
    connection.on('close', () => this.forget(sender))
  }

  private take(sender: Sender, message: Message): void {
    const now = performance.now()
    sender.used = Math.max(0, sender.used - ((now - sender.counted) / 1000) * FORGOTTEN)
    sender.counted = now
    if (sender.waiting.length === 0 && sender.used + message.cost <= ALLOWANCE) {
      sender.used += message.cost
      message.hear()
      return
    }
    this.refill()
    if (this.waiting.size === 0 && this.shared > 0) {
      this.hear(sender, message)
      return
    }
    if (this.characters + message.length > MOST_WAITING) {
      logOfPhone('A socket was cut: too much is waiting')
      sender.connection.close(true)
      return
    }
    sender.waiting.push(message)
    this.characters += message.length
    this.waiting.add(sender)
    sender.connection.request.websocket?.pause()
    this.timer ??= setInterval(() => this.goOn(), INTERVAL)
  }

  /** Hears the waiting connection that has sent least. */
  private goOn(): void {
    this.refill()
    while (this.shared > 0 && this.waiting.size > 0) {
      const [first, ...others] = this.waiting
      const next = others.reduce(
        (least, sender) => (wouldHave(sender) < wouldHave(least) ? sender : least),
        first!,
      )
      const message = next.waiting.shift()!
      this.characters -= message.length
      if (next.waiting.length === 0) this.readAgain(next)
      this.hear(next, message)
    }
    if (this.waiting.size > 0) return
    clearInterval(this.timer)
    this.timer = undefined
  }

  private refill(): void {
    const now = performance.now()
    const most = (INTERVAL / 1000) * SHARED_RATE
    this.shared = Math.min(this.shared + ((now - this.counted) / 1000) * SHARED_RATE, most)
    this.counted = now
  }

  private hear(sender: Sender, message: Message): void {
    this.shared -= message.cost
    sender.used += message.cost
    message.hear()
  }

  private readAgain(sender: Sender): void {
    this.waiting.delete(sender)
    sender.connection.request.websocket?.resume()
  }

  private forget(sender: Sender): void {
    for (const { length } of sender.waiting.splice(0)) this.characters -= length
    this.waiting.delete(sender)
  }
}

/** A piece of a message was read already: only the next one has to wait. */
function pieceOf(length: number): Message {
  return { cost: length, length: 0, hear: () => undefined }
}

function wouldHave({ used, waiting }: Sender): number {
  return used + waiting[0]!.cost
}

/** Counts the characters that part values. Some stand inside texts, so the number can be a little too high. */
function countValues(text: string): number {
  let count = 0
  for (let i = 0; i < text.length && count <= MOST_VALUES; i++) {
    const code = text.charCodeAt(i)
    if (code === COMMA || code === BRACE || code === BRACKET) count++
  }
  return count
}

const COMMA = ','.charCodeAt(0)
const BRACE = '{'.charCodeAt(0)
const BRACKET = '['.charCodeAt(0)

// Shares among all connections what the processes can take in. Whoever sends no more than people do is read at once; who
// sends masses waits, beside all others who do.

import type { IncomingMessage } from 'node:http'
import { log } from './log'

/** What reading a message costs beside its length, and each value in it, in characters of a long text. */
const MESSAGE_COST = 2000
const VALUE_COST = 20
/** One that has more values would hold up everybody, however long its sender waits before the next. */
const MOST_VALUES = 100_000
/** What a connection may send at once, and in how many milliseconds it may do so again. */
const ALLOWANCE = 500_000
const RECOVERY = 10_000
/** What all that have sent more may send in a second, together. */
const SHARED_RATE = 4_000_000
const INTERVAL = 50
/** Milliseconds. Who isn't read for longer can't show that he is still there. */
const LONGEST_PAUSE = 10_000

/** A connection of the socket server. */
interface Connection {
  readonly request: IncomingMessage & { websocket?: { pause(): void; resume(): void } }
  on(event: 'packet', listener: (packet: { data?: unknown }) => void): unknown
  close(discard: boolean): unknown
}

interface Debt {
  left: number
  /** When the connection is read again at the latest. */
  readonly end: number
}

export class Intake {
  private readonly debts = new Map<Connection, Debt>()
  private timer: NodeJS.Timeout | undefined

  guard(connection: Connection): void {
    let used = 0
    let last = performance.now()
    connection.on('packet', ({ data }) => {
      const values = typeof data === 'string' ? countValues(data) : 0
      if (values > MOST_VALUES) {
        log('WARN', 'A socket was cut: it sent a message with too many values')
        connection.close(true)
        return
      }
      const now = performance.now()
      used = Math.max(0, used - ((now - last) / RECOVERY) * ALLOWANCE)
      last = now
      used += MESSAGE_COST + values * VALUE_COST + (typeof data === 'string' ? data.length : 0)
      if (used <= ALLOWANCE) return
      this.hold(connection, used - ALLOWANCE)
      used = ALLOWANCE
    })
  }

  private hold(connection: Connection, cost: number): void {
    const debt = this.debts.get(connection)
    if (debt) debt.left += cost
    else {
      this.debts.set(connection, { left: cost, end: performance.now() + LONGEST_PAUSE })
      connection.request.websocket?.pause()
    }
    this.timer ??= setInterval(() => this.payOff(), INTERVAL)
  }

  private payOff(): void {
    const share = (SHARED_RATE * INTERVAL) / 1000 / this.debts.size
    for (const [connection, debt] of this.debts) {
      debt.left -= share
      if (debt.left > 0 && performance.now() < debt.end) continue
      this.debts.delete(connection)
      connection.request.websocket?.resume()
    }
    if (this.debts.size > 0) return
    clearInterval(this.timer)
    this.timer = undefined
  }
}

/** Or a little more, since texts hold such characters, too. */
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

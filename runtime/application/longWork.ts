// Long work of the sessions that share one process. It is done in short pieces, one between two turns of the event
// loop, so that nobody with a small wish waits for long. Sessions take turns.

import { nextTurn } from '../../common/turns'
import { WorkPlaces } from '../../common/workPlaces'

/** Milliseconds for the pieces of one turn. */
const LONGEST_TURN = 3
/** Quick work of so few steps doesn't wait for the others. */
const FEW_STEPS = 20
/** The pause after work that can't be cut into pieces is so many times as long. Other processes do such work, too. */
const REST = 5

export class LongWork {
  private readonly waiting = new Map<object, (() => void)[]>()
  private readonly place = new WorkPlaces(1)
  /** When this turn has taken long enough. Missing before its first piece. */
  private end: number | undefined

  /** For a loop that may be long: `if (pieces.isOver()) await pieces.next()`. */
  begin(session: object): Pieces {
    const start = performance.now()
    let steps = 0
    const isShort = (): boolean => ++steps <= FEW_STEPS && performance.now() - start < LONGEST_TURN
    return {
      isOver: () => !isShort() && this.isOver(),
      next: () => this.turn(session),
    }
  }

  /** Whether others should come first now. Pieces of many sessions may meet in a turn, and everybody waits for them all. */
  isOver(): boolean {
    const now = performance.now()
    if (this.end === undefined) {
      this.end = now + LONGEST_TURN
      nextTurn(() => (this.end = undefined))
    }
    return now > this.end
  }

  /** Resolves when the session may run its next piece. */
  turn(session: object): Promise<void> {
    if (this.waiting.size === 0) nextTurn(() => this.letOneGoOn())
    return new Promise((goOn) => {
      const queue = this.waiting.get(session)
      if (queue) queue.push(goOn)
      else this.waiting.set(session, [goOn])
    })
  }

  /** For work that can't be cut into pieces, such as reading a large message. */
  alone(routine: () => Promise<void>): Promise<void> {
    return this.place.run(async () => {
      const start = performance.now()
      await routine()
      const rest = REST * (performance.now() - start)
      await new Promise((resolve) => setTimeout(resolve, rest))
    })
  }

  private letOneGoOn(): void {
    const [next] = this.waiting
    if (!next) return
    const [session, queue] = next
    this.waiting.delete(session)
    queue.shift()?.()
    // The session goes behind the others.
    if (queue.length > 0) this.waiting.set(session, queue)
    if (this.waiting.size > 0) nextTurn(() => this.letOneGoOn())
  }
}

export interface Pieces {
  isOver(): boolean
  next(): Promise<void>
}

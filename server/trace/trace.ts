// The debug trace of a session: what its requests did, for the app's author. The collector that records requests, lines
// of code and saved sessions isn't built yet. Until then warnings and exceptions go to the log and the rest nowhere.

import type { ClientEvent } from '../../common/protocol'
import { mustLog } from '../session/exceptions'
import type { Session } from '../session/session'

export interface Trace {
  /** Opens a request; the events of the renderer are its input. They may hold passwords. */
  beginRequest(events: readonly ClientEvent[]): void
  /** Names the open request unless it has a name. */
  setRequestName(name: string): void
  endRequest(): void
  /** `id`: design id of the element concerned, empty for none. An exception is recorded once. */
  addException(id: string, error: Error): void
  addWarning(id: string, message: string): void
}

/** Lines of one session in a minute. What renderers send can be made by hand, a million times over. */
const MOST_LINES = 100
const MINUTE = 60_000

export class LogTrace implements Trace {
  private lines = 0
  private counting = performance.now()

  constructor(private readonly session: Session) {}

  beginRequest(): void {}

  setRequestName(): void {}

  endRequest(): void {}

  addException(id: string, error: Error): void {
    if (mustLog(error)) this.log(`Exception: ${error.message}`, { id, stack: error.stack })
  }

  addWarning(id: string, message: string): void {
    this.log(message, { id })
  }

  private log(message: string, data: object): void {
    const { application, logId } = this.session
    const now = performance.now()
    if (now - this.counting > MINUTE) {
      this.counting = now
      this.lines = 0
    }
    if (this.lines === MOST_LINES) return
    this.lines++
    const text = this.lines === MOST_LINES ? 'Too many warnings: the next ones are left out' : message
    application.log('WARN', text, 'DTT', { sid: logId, ...data })
  }
}

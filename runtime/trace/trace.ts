// The debug trace of a session tells the app's author what its requests did. The part that records requests, lines of
// code and saved sessions isn't built yet. Until then warnings and exceptions go to the log, and all else is dropped.

import type { ClientEvent } from '../../common/protocol'
import { mustLog } from '../application/exceptions'
import type { Session } from '../session/session'

export interface Trace {
  /** Begins a request with the renderer's events. These may hold passwords. */
  beginRequest(events: readonly ClientEvent[]): void
  /** Names the open request, unless it already has a name. */
  setRequestName(name: string): void
  endRequest(): void
  /** `id`: design id of the element concerned, or empty. Each exception is recorded only once. */
  addException(id: string, error: Error): void
  addWarning(id: string, message: string): void
}

/** Lines that one session may log in a minute. A stranger can send a renderer's messages a million times over. */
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

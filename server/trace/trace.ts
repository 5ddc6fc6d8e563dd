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

export class LogTrace implements Trace {
  constructor(private readonly session: Session) {}

  beginRequest(): void {}

  setRequestName(): void {}

  endRequest(): void {}

  addException(id: string, error: Error): void {
    if (!mustLog(error)) return
    const { application, logId } = this.session
    application.log('WARN', `Exception: ${error.message}`, 'DTT', { sid: logId, id, stack: error.stack })
  }

  addWarning(id: string, message: string): void {
    const { application, logId } = this.session
    application.log('WARN', message, 'DTT', { sid: logId, id })
  }
}

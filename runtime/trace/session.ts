// What the trace needs of the session that it tells of.

import type { LogLevel } from '../errors/log'
import type { TraceStore } from './items'

export interface Session {
  /** The part of its id that logs may show. */
  readonly logId: string
  readonly sessionName: string
  readonly application: {
    readonly params: Readonly<Record<string, string>>
    readonly info: Readonly<Record<string, unknown>>
    readonly traceStore: TraceStore | null
    log(level: LogLevel, message: string, sender?: string, data?: Record<string, unknown>): void
  }
}

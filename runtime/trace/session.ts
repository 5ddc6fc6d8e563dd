// What the trace needs of the session that it tells of.

import type { LogLevel } from '../errors/log'
import type { TraceStore } from './items'

export interface Session {
  /** The part of its id that logs may show. */
  readonly logId: string
  /** Ends with "?" while somebody has only tried to sign in with this name. */
  readonly sessionName: string
  readonly servesPhone: boolean
  readonly isWebApi: boolean
  /** Takes what the session records. Nothing while nobody wants that. */
  readonly traceStore: TraceStore | null
  readonly eleMap: ReadonlyMap<string, object>
  readonly application: {
    readonly params: Readonly<Record<string, string>>
    readonly info: Readonly<Record<string, unknown>>
    log(level: LogLevel, message: string, sender?: string, data?: Record<string, unknown>): void
  }
  /** What stands in the fields of the open screens. */
  typedTexts(): readonly string[]
}

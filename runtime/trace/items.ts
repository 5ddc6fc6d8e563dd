// What the trace files hold. The viewer reads them, and so may other tools.

import type { Session } from './session'
import type { Recorder } from './recorder'

/** The codes of the items' types. */
export const itemTypes = { query: 'r', result: 'rs', log: 'l', exception: 'x', warning: 'w' } as const
export type ItemType = (typeof itemTypes)[keyof typeof itemTypes]

export interface TraceParameter {
  readonly _n: string
  readonly _v: unknown
}

export interface TraceItem {
  /** Milliseconds since the start of the request, and since the item before. Missing when they are 0. */
  dt?: number
  delta?: number
  /** The design id of the element concerned, or for a result the id of its statement. */
  objid?: string
  readonly type: ItemType
  readonly name?: string
  readonly msg?: unknown
  readonly timeStamp: number
  readonly params?: readonly TraceParameter[]
}

/** What happened in a session while it handled one or more messages. */
export interface TraceRequest {
  readonly id: string
  readonly start: Date
  readonly items: TraceItem[]
  readonly delta: number
  readonly fullTrace: false
  name?: string
  timeStamp?: number
}

/** A session in the index. Its fields must all be plain values. */
export interface TracedSession {
  /** Only names the session in the trace. With its real id anybody could use it. */
  readonly sessionID: string
  readonly buildVersion: string
  readonly start: Date
  updated: Date
  sessionName?: string
  exceptions?: number
  warnings?: number
  dttFile?: true
  end?: Date
}

/** Where recorders leave their requests. */
export interface TraceStore {
  recorderOf(session: Session): Recorder
  /** Takes the request soon. Until then the recorder may add to it. */
  expect(recorder: { close(): void }): void
  save(session: TracedSession, request: TraceRequest): void
  /** Writes the session's entry of the index. */
  update(session: TracedSession): void
}

// What the trace files hold. The viewer reads them, and so may other tools.

import type { Recorder } from './recorder'

/** The codes of the items' types. */
export const itemTypes = { query: 'r', result: 'rs', log: 'l', exception: 'x', warning: 'w' } as const
export type ItemType = (typeof itemTypes)[keyof typeof itemTypes]

/**
 * What a log item tells of: a step of the app without a kind, an operation of the cloud, why it has refused it, or a message
 * that the user has read.
 */
export const logKinds = ['operation', 'refusal', 'message'] as const
export type LogKind = (typeof logKinds)[number]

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
  readonly kind?: LogKind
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
  /** It comes from the phone. */
  readonly phone?: true
  name?: string
  timeStamp?: number
}

/**
 * A session in the index of a day. One that lasts longer has an entry in each day's. The fields must all be plain values.
 */
export interface TracedSession {
  /** Only names the session in the trace. With its real id anybody could use it. */
  readonly sessionID: string
  readonly buildVersion: string
  readonly start: Date
  updated: Date
  sessionName?: string
  exceptions?: number
  warnings?: number
  refusals?: number
  /** The latest refusal, or without one the latest exception. */
  problem?: string
  /** Methods whose outcome the phone hasn't heard, parted by commas. */
  unheard?: string
  /** The session lasts as long as a phone's connection. */
  phone?: true
  dttFile?: true
  /** Where its records begin and end in the file. Those of other sessions stand between them. */
  from?: number
  to?: number
  end?: Date
}

/** Where recorders leave their requests. */
export interface TraceStore {
  /** Has the recorder hand over its request soon, or at once. Until then it may add to it. */
  expect(recorder: Recorder, atOnce: boolean): void
  save(session: TracedSession, request: TraceRequest): void
  /** Writes the session's entry of the index. */
  update(session: TracedSession): void
  /** Resolves when all that was recorded so far is stored, or can't be. */
  written(): Promise<void>
  /** Removes traces of earlier days than this one; without it, those that have become old. */
  clean(before?: Date): Promise<void>
}

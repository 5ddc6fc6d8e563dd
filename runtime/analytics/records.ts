// The records that the statistics server gets. Times are milliseconds since 1970.

import type { UsageEvent } from './reports'

export interface UsageRecords {
  events: EventRecord[]
  exceptions: ExceptionRecord[]
  syncLogs: Record<string, unknown>[]
}

/** The records of one session, with what is known of it and its user. */
export interface SessionStats extends UsageRecords {
  appId: unknown
  buildId: unknown
  buildName: unknown
  /** Another one than the session's real id, with which anybody could use it. */
  sessionId: string
  sessionName?: string
  userData?: UserData
  /** "sync": the cloud's end of a phone's channel. */
  sessionType?: 'user' | 'sync' | 'rest'
  startTimeStamp?: number
  /** Without the time in which the app was in the background. */
  endTimeStamp?: number
}

export interface EventRecord extends Partial<UsageEvent> {
  id: string
  /** The app has reported it by its name. */
  custom: boolean
  eventName: string
  timeStamp: number
  params: Record<string, unknown>
  /** The time in the background since the event before, and since the start. */
  currentIdleTime: number
  totalIdleTime: number
}

export interface ExceptionRecord {
  id: string
  timeStamp: number
  msg: string
  uncought: boolean
  stack: string
  /** The renderer has raised it. */
  client: boolean
  /** The statement that a database has refused, and the data model that it belongs to. */
  detail?: { offendingCommand: string; dataModel: unknown }
}

export interface UserData {
  /** Stays the same for a browser or a phone. */
  userId: string
  isNew: boolean
  language: string | undefined
  device: Record<'uuid' | 'platform' | 'version' | 'model', string | undefined>
  os: Record<'name' | 'version', string | undefined>
  browser: Record<'name' | 'version', string | undefined>
  screenResolution: string
  /** The cloud adds it when it passes the records on. */
  ip?: string
}

export const KINDS = ['events', 'exceptions', 'syncLogs'] as const

export function noRecords(): UsageRecords {
  return { events: [], exceptions: [], syncLogs: [] }
}

export function countOf({ events, exceptions, syncLogs }: UsageRecords): number {
  return events.length + exceptions.length + syncLogs.length
}

/** The first records of each kind, together at most so many. */
export function firstOf(records: UsageRecords, most: number): UsageRecords {
  let room = most
  const take = <T>(list: readonly T[]): T[] => {
    const taken = list.slice(0, Math.max(0, room))
    room -= taken.length
    return taken
  }
  return {
    events: take(records.events),
    exceptions: take(records.exceptions),
    syncLogs: take(records.syncLogs),
  }
}

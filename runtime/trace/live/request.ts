// A request of the live trace: all that one message of the renderer has caused, with the handlers that ran. Development
// tools get it as JSON.

import { generateUID24 } from '../../../common/ids'
import { itemTypes } from '../items'
import type { TraceParameter } from '../items'

export const liveTypes = { ...itemTypes, info: 'i', enter: 'e', exit: 'q' } as const
export type LiveType = (typeof liveTypes)[keyof typeof liveTypes]

export interface LiveItem {
  /** Milliseconds since the start of the request, and since the item before. Missing when they are 0. */
  dt?: number
  delta?: number
  /** The design id of an element, or the id of another item. */
  objid?: string
  type: LiveType
  name?: string
  msg?: unknown
  /** The id of the handler in which it happened. */
  parentItem?: string
  timeStamp: number
  params?: readonly TraceParameter[]
}

export class LiveRequest {
  readonly id = generateUID24()
  readonly start = new Date()
  readonly items: LiveItem[] = []
  readonly fullTrace = true
  name: string | undefined
  timeStamp: number | undefined
  /** So many items have been delivered. */
  itemsSent = 0

  /** `delta`: milliseconds from the request before to this one. */
  constructor(readonly delta: number) {}

  add(item: Omit<LiveItem, 'timeStamp'>): string {
    const now = Date.now()
    const [dt, last] = [now - this.start.getTime(), this.items.at(-1)]
    this.items.push({
      ...(dt > 0 && { dt, ...(last && { delta: dt - (last.dt ?? 0) }) }),
      ...item,
      timeStamp: now,
    })
    return this.idOf(this.items.length)
  }

  /** `place`: counted from 1. */
  idOf(place: number): string {
    return `ite-${this.id}-${place}`
  }

  /** Only what hasn't been delivered. */
  toJSON(): object {
    const { id, start, items, delta, fullTrace, name, timeStamp, itemsSent } = this
    return { id, start, items: items.slice(itemsSent), delta, fullTrace, name, timeStamp, itemsSent }
  }
}

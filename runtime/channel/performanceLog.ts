// Measures a connection of the channel: attempts, outcome, and the number of messages of each kind. Both ends have the
// same record, because each sends its changes to the other.

import { nextTurn } from '../../common/turns'
import { isRecord } from '../../common/values'
import { serializeError } from './errors'
import type { Sync } from './sync'
import type { ConnectOutcome } from './types'

type LogRecord = Record<string, unknown>
type Side = 'client' | 'server'

/** Most characters. The other end could send changes for ever. */
const LONGEST_LOG = 20_000

export interface PerformanceUpdate {
  delta: LogRecord
  /** `full`: true for documents that are copied anew, false for one end's part of a kind of message. */
  options: { full?: boolean; handler?: string; side?: Side; className?: string }
}

export type MessageStatus = 'Sent' | 'Received' | 'Skipped' | 'Acknowledged'

export class PerformanceLog {
  log: LogRecord = {}
  private readonly queue: PerformanceUpdate[] = []
  private planned = false

  constructor(private readonly sync: Sync) {}

  connectAttempt(number = 0, delay = 0): void {
    if (!this.enabled) return
    // All attempts of one series of reconnections belong to one record.
    if (number <= 1) this.log = { connectTS: this.sync.ports.clock.now() }
    this.log.connectAttempts = number
    this.log.connectAttemptDelay = delay
  }

  connected({ cancel, cancelReason, error }: ConnectOutcome): void {
    if (!this.enabled) return
    const { app, topics, maxMessages, ports } = this.sync
    Object.assign(this.log, {
      connectedTS: ports.clock.now(),
      networkType: app.device.networkState,
      topics,
      maxMessages,
    })
    if (cancel) Object.assign(this.log, { connectCancel: true, connectCancelReason: cancelReason })
    if (error) Object.assign(this.log, { connectError: serializeError(error), hasErrors: true })
    this.send({ delta: { ...this.log }, options: {} }, false)
  }

  disconnect(): void {
    this.log.disconnectTS = this.sync.ports.clock.now()
    this.queue.length = 0
  }

  loadingStarted(handler: string): void {
    const side = this.side(handler)
    if (!this.enabled || side.loading || side.startTS) return
    const loading: LogRecord = { startTS: this.sync.ports.clock.now() }
    if (this.sync.isServer) loading.startID = this.sync.lastMessageSent.get(handler) ?? 1
    this.update(handler, { loading }, side, false)
  }

  loadingEnded(handler: string, error?: unknown): void {
    const loading = this.side(handler).loading
    if (!this.enabled || !isRecord(loading) || loading.endTS) return
    const delta: LogRecord = { endTS: this.sync.ports.clock.now() }
    if (error) {
      delta.error = serializeError(error)
      this.markErrors()
    }
    if (this.sync.isServer) delta.endID = this.sync.lastMessageSent.get(handler)
    this.update(handler, { loading: delta }, this.side(handler), false)
  }

  diffMessage(handler: string, status: MessageStatus): void {
    this.count(handler, { [`messages${status}`]: 1 })
  }

  diffQuery(handler: string, started: Date): void {
    const milliseconds = this.sync.ports.clock.now().getTime() - started.getTime()
    this.count(handler, { loadQueriesCount: 1, loadQueriesMS: milliseconds })
  }

  /** What has come was stored, or couldn't be. */
  diffSaving(handler: string, started: Date, error?: unknown): void {
    if (!error) {
      this.count(handler, { variationsSavingMS: this.sync.ports.clock.now().getTime() - started.getTime() })
      return
    }
    const isFirst = this.count(handler, { variationsSavingErrors: 1 }).variationsSavingErrors === 1
    if (!isFirst) return
    this.markErrors()
    const first = { variationsSavingFirstErrorTS: this.sync.ports.clock.now() }
    this.add(handler, { ...first, variationsSavingFirstError: serializeError(error) })
  }

  /** Takes what the other end has changed in its part of the record. */
  receive(updates: unknown): void {
    if (!this.enabled || !Array.isArray(updates)) return
    const other: Side = this.sync.isServer ? 'client' : 'server'
    for (const update of updates.filter(isRecord) as unknown as PerformanceUpdate[]) {
      if (!isRecord(update.delta) || !isRecord(update.options)) continue
      const { full, handler = '', className } = update.options
      if (full !== undefined && handler !== '' && !this.sync.plugin(handler)) continue
      const place =
        full === undefined ? this.log : full ? this.fullRecord(handler, className) : this.side(handler, other)
      applyDelta(place, update.delta)
    }
    if (JSON.stringify(this.log).length > LONGEST_LOG) this.log = {}
  }

  /** Changes the record of the documents that are being copied anew, or of one of their classes. */
  updateFull(handler: string, delta: LogRecord, className?: string): void {
    if (!this.enabled) return
    applyDelta(this.fullRecord(handler, className), delta)
    if (delta.error) this.markErrors()
    this.send({ delta, options: { full: true, handler, ...(className && { className }) } }, true)
  }

  /** A record that has ended is followed by a new one. */
  fullRecord(handler: string, className?: string): LogRecord {
    const place = child(this.log, handler)
    const runs: unknown[] = Array.isArray(place.full) ? place.full : []
    place.full = runs
    const last = runs.at(-1)
    const run = isRecord(last) && !last.endTS ? last : {}
    if (run !== last) runs.push(run)
    return className === undefined ? run : child(child(run, 'classes'), className)
  }

  private get enabled(): boolean {
    return this.sync.performanceLogEnabled
  }

  private markErrors(): void {
    if (this.log.hasErrors) return
    this.log.hasErrors = true
    this.send({ delta: { hasErrors: true }, options: {} }, true)
  }

  /** Adds to the running load, or to the totals when it has ended. */
  private count(handler: string, steps: Record<string, number>): Record<string, number> {
    if (!this.enabled) return {}
    const place = this.running(handler) ?? this.side(handler)
    const counters = Object.fromEntries(
      Object.entries(steps).map(([name, step]) => [name, Number(place[name] ?? 0) + step]),
    )
    this.add(handler, counters)
    return counters
  }

  private add(handler: string, delta: LogRecord): void {
    this.update(handler, this.running(handler) ? { loading: delta } : delta, this.side(handler), true)
  }

  private running(handler: string): LogRecord | undefined {
    const { loading } = this.side(handler)
    return isRecord(loading) && !loading.endTS ? loading : undefined
  }

  private update(handler: string, delta: LogRecord, side: LogRecord, delayed: boolean): void {
    applyDelta(side, delta)
    this.send({ delta, options: { full: false, handler, side: this.ownSide } }, delayed)
  }

  private get ownSide(): Side {
    return this.sync.isServer ? 'server' : 'client'
  }

  /** One end's part of the record for a kind of message. */
  private side(handler: string, side: Side = this.ownSide): LogRecord {
    return child(child(child(this.log, handler), 'diff'), side)
  }

  private send(update: PerformanceUpdate, delayed: boolean): void {
    this.queue.push(update)
    if (!delayed) this.flush()
    else if (!this.planned) {
      this.planned = true
      nextTurn(() => this.flush())
    }
  }

  private flush(): void {
    this.planned = false
    if (this.queue.length > 0) this.sync.sendToProxy('perfLog', this.queue.splice(0))
  }
}

/** Writes the changes into the record. Names that end in "TS" hold dates, which are sent as texts. */
function applyDelta(record: LogRecord, delta: LogRecord): void {
  for (const [name, value] of Object.entries(delta)) {
    if (name === '__proto__') continue
    if (name.endsWith('TS')) record[name] = new Date(value as string | Date)
    else if (isRecord(value)) applyDelta(child(record, name), value)
    else record[name] = value
  }
}

function child(record: LogRecord, name: string): LogRecord {
  const known = Object.hasOwn(record, name) ? record[name] : undefined
  if (isRecord(known)) return known
  const made: LogRecord = {}
  if (name !== '__proto__') record[name] = made
  return made
}

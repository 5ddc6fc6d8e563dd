// Writes the trace of this process. Only the cloud has such files.

import { join } from 'node:path'
import { plainText } from '../../../common/texts'
import { dayOf } from '../days'
import type { TracedSession, TraceRequest, TraceStore } from '../items'
import type { Recorder } from '../recorder'
import { cleanTraces } from './cleaning'
import { DayFolder } from './dayFolder'

/** Milliseconds after which requests are written. What a session does meanwhile belongs to the same request. */
const DELAY = 500
/** After a failure the process may not live that long. */
const SHORT_DELAY = 20
/** A disk that is full may soon have room again. */
const NEXT_TRY = 5000
const TOUCH_INTERVAL = 5000
const HOUR = 3_600_000
/** Strangers can cause as many entries as they like, and a full disk would stop the database as well. */
const MOST_AN_HOUR = 16 * 1024 * 1024
/** Half of it is left to those who have signed in. */
const MOST_OF_STRANGERS = MOST_AN_HOUR / 2
/** Of one session in a day. */
const MOST_OF_ONE = 1024 * 1024
/** Characters that may wait for a disk that takes nothing. */
const MOST_WAITING = 4 * 1024 * 1024

export interface TraceFilesOptions {
  readonly folder: string
  /** The number of this process. */
  readonly name: string
  readonly appid: string
  /** These texts appear in no file. */
  readonly secrets: readonly string[]
  readonly warn: (text: string) => void
}

export class TraceFiles implements TraceStore {
  private readonly recorders = new Set<Recorder>()
  private readonly texts = new Map<TracedSession, string>()
  private readonly sizes = new WeakMap<TracedSession, number>()
  private readonly days = new Map<string, DayFolder>()
  private readonly secrets: readonly string[]
  private timer: NodeJS.Timeout | undefined
  private dueAt = 0
  private work: Promise<void> = Promise.resolve()
  private hour = 0
  private characters = 0
  private ofStrangers = 0
  private waiting = 0
  private isFailing = false

  constructor(private readonly options: TraceFilesOptions) {
    this.secrets = options.secrets.map((secret) => JSON.stringify(secret).slice(1, -1))
    setInterval(() => this.touch(), TOUCH_INTERVAL).unref()
  }

  expect(recorder: Recorder, atOnce: boolean): void {
    this.recorders.add(recorder)
    this.flushIn(atOnce ? SHORT_DELAY : DELAY)
  }

  save(session: TracedSession, request: TraceRequest): void {
    const size = this.sizes.get(session) ?? 0
    if (size > MOST_OF_ONE) return
    const content = this.secrets.reduce(
      (shown, secret) => shown.replaceAll(secret, '…'),
      JSON.stringify(request),
    )
    const record = `${JSON.stringify({ appid: this.options.appid, req: content })},`
    if (!this.hasRoom(record.length, !session.sessionName)) return
    this.sizes.set(session, size + record.length)
    this.add(session, record)
  }

  update(session: TracedSession): void {
    this.add(session, '')
  }

  written(): Promise<void> {
    this.flush()
    return this.work
  }

  clean(before?: Date): Promise<void> {
    return cleanTraces(this.options.folder, { before })
  }

  private add(session: TracedSession, text: string): void {
    session.updated = new Date()
    this.texts.set(session, (this.texts.get(session) ?? '') + text)
    this.flushIn(DELAY)
  }

  private flushIn(delay: number): void {
    const due = performance.now() + delay
    if (this.timer && due >= this.dueAt) return
    this.stopTimer()
    this.dueAt = due
    this.timer = setTimeout(() => this.flush(), delay)
  }

  private flush(): void {
    this.stopTimer()
    const recorders = [...this.recorders]
    this.recorders.clear()
    for (const recorder of recorders) recorder.close()
    // What they have handed over is written now.
    if (this.recorders.size === 0) this.stopTimer()
    this.work = this.work.then(() => this.write())
  }

  private stopTimer(): void {
    clearTimeout(this.timer)
    this.timer = undefined
  }

  private async write(): Promise<void> {
    const texts = [...this.texts]
    this.texts.clear()
    this.waiting = 0
    let failure: unknown
    for (const [session, text] of texts) {
      const day = this.folderOf(session)
      try {
        await day.write(session, text)
      } catch (error) {
        failure = error
        this.waiting += day.unwritten(session)
        if (!this.texts.has(session)) this.texts.set(session, '')
      }
    }
    if (failure && !this.isFailing) this.options.warn(`The trace can't be written: ${plainText(failure)}`)
    this.isFailing = Boolean(failure)
    if (failure) this.flushIn(NEXT_TRY)
    await this.leaveEarlierDays()
  }

  private folderOf({ start }: TracedSession): DayFolder {
    const day = dayOf(start)
    const known = this.days.get(day)
    if (known) return known
    const folder = new DayFolder(join(this.options.folder, day), this.options.name)
    this.days.set(day, folder)
    return folder
  }

  private async leaveEarlierDays(): Promise<void> {
    const today = dayOf(new Date())
    for (const [day, folder] of this.days)
      if (day < today && !folder.isInUse) {
        this.days.delete(day)
        await folder.close().catch(() => undefined)
      }
  }

  private touch(): void {
    for (const folder of this.days.values()) folder.touch().catch(() => undefined)
  }

  private hasRoom(length: number, isStranger: boolean): boolean {
    const hour = Math.trunc(Date.now() / HOUR)
    if (hour !== this.hour) [this.hour, this.characters, this.ofStrangers] = [hour, 0, 0]
    if (this.characters + length > MOST_AN_HOUR || this.waiting > MOST_WAITING) return false
    if (isStranger && this.ofStrangers + length > MOST_OF_STRANGERS) return false
    this.characters += length
    if (isStranger) this.ofStrangers += length
    return true
  }
}

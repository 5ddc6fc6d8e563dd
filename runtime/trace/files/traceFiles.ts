// Writes the trace of this process. Only the cloud has such files.

import { join } from 'node:path'
import { plainText } from '../../../common/texts'
import { dayOf } from '../days'
import { itemTypes } from '../items'
import type { TracedSession, TraceItem, TraceRequest, TraceStore } from '../items'
import type { Recorder } from '../recorder'
import { cleanTraces } from './cleaning'
import { DayFolder } from './dayFolder'
import { inAscii } from './sessionIndex'

/** Milliseconds after which requests are written. What a session does meanwhile belongs to the same request. */
const DELAY = 500
/** After a failure the process may not live that long. */
const SHORT_DELAY = 20
/** A disk that is full may soon have room again. */
const NEXT_TRY = 5000
/** So often the index tells that sessions and their process go on. */
const SIGN_OF_LIFE = 5000
const HOUR = 3_600_000
/** Sessions that have lasted over midnight still end in the folder of their day. */
const DAY = 24 * HOUR
/**
 * Strangers can cause as many entries as they like, and a full disk would stop the database as well. With this, a day of four
 * processes stays below the size of the folder. A busy evening takes a third.
 */
const MOST_AN_HOUR = 8 * 1024 * 1024
/** Half of it is left to those who have signed in. */
const MOST_OF_STRANGERS = MOST_AN_HOUR / 2
/** Of one session in a day. */
const MOST_OF_ONE = 1024 * 1024
const TOO_MUCH = 'Too many entries: the rest of the day is left out'
/** Bytes that may wait for a disk that takes nothing. */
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
  private readonly urgent = new Set<TracedSession>()
  private readonly sizes = new WeakMap<TracedSession, number>()
  private readonly days = new Map<string, DayFolder>()
  private readonly secrets: readonly string[]
  private timer: NodeJS.Timeout | undefined
  private dueAt = 0
  private work: Promise<void> = Promise.resolve()
  private hour = 0
  private characters = 0
  private ofStrangers = 0
  private isFailing = false

  constructor(private readonly options: TraceFilesOptions) {
    this.secrets = options.secrets.map((secret) => JSON.stringify(secret).slice(1, -1))
    setInterval(() => this.giveSign(), SIGN_OF_LIFE).unref()
  }

  expect(recorder: Recorder, atOnce: boolean): void {
    this.recorders.add(recorder)
    this.flushIn(atOnce ? SHORT_DELAY : DELAY)
  }

  save(session: TracedSession, request: TraceRequest): void {
    const size = this.sizes.get(session) ?? 0
    if (size > MOST_OF_ONE) return
    let record = this.recordOf(session, request)
    if (size + record.length > MOST_OF_ONE) {
      const last = { type: itemTypes.log, msg: [TOO_MUCH], timeStamp: Date.now() }
      record = this.recordOf(session, { ...request, items: [last] })
      this.sizes.set(session, Infinity)
    } else this.sizes.set(session, size + record.length)
    const folder = this.folderOf(session)
    const { sessionName = '' } = session
    const isStranger = !sessionName || sessionName.endsWith('?')
    if (!this.hasRoom(record.length, isStranger) || folder.unwrittenBytes > MOST_WAITING) return
    session.updated = new Date()
    // The others wait for the next sign of life.
    if (size === 0 || session.end || request.items.some(isFailure)) this.urgent.add(session)
    folder.add(session, record)
    this.flushIn(DELAY)
  }

  update(session: TracedSession): void {
    session.updated = new Date()
    this.urgent.add(session)
    this.days.get(dayOf(session.start))?.update(session)
    this.flushIn(DELAY)
  }

  written(): Promise<void> {
    this.flush()
    return this.work
  }

  clean(before?: Date): Promise<void> {
    return cleanTraces(this.options.folder, { before })
  }

  private recordOf({ sessionID: sid }: TracedSession, request: TraceRequest): string {
    const req = this.secrets.reduce((shown, secret) => shown.replaceAll(secret, '…'), JSON.stringify(request))
    return `${inAscii(JSON.stringify({ appid: this.options.appid, sid, req }))},\n`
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
    const urgent = new Set(this.urgent)
    this.urgent.clear()
    this.run((session) => urgent.has(session))
  }

  private stopTimer(): void {
    clearTimeout(this.timer)
    this.timer = undefined
  }

  private giveSign(): void {
    this.run(() => true)
    for (const folder of this.days.values()) folder.touch().catch(() => undefined)
  }

  private run(isWanted: (session: TracedSession) => boolean): void {
    this.work = this.work.then(() => this.write(isWanted))
  }

  private async write(isWanted: (session: TracedSession) => boolean): Promise<void> {
    let failure: unknown
    for (const [day, folder] of this.days) {
      try {
        if (folder.hasWork) await folder.write(this.isFailing ? () => true : isWanted)
        else if (day < dayOf(new Date(Date.now() - DAY))) {
          this.days.delete(day)
          await folder.close()
        }
      } catch (error) {
        failure = error
      }
    }
    if (failure && !this.isFailing) this.options.warn(`The trace can't be written: ${plainText(failure)}`)
    this.isFailing = Boolean(failure)
    if (failure) this.flushIn(NEXT_TRY)
  }

  private folderOf({ start }: TracedSession): DayFolder {
    const day = dayOf(start)
    const known = this.days.get(day)
    if (known) return known
    const folder = new DayFolder(join(this.options.folder, day), this.options.name)
    this.days.set(day, folder)
    return folder
  }

  private hasRoom(length: number, isStranger: boolean): boolean {
    const hour = Math.trunc(Date.now() / HOUR)
    if (hour !== this.hour) [this.hour, this.characters, this.ofStrangers] = [hour, 0, 0]
    if (this.characters + length > MOST_AN_HOUR) return false
    if (isStranger && this.ofStrangers + length > MOST_OF_STRANGERS) return false
    this.characters += length
    if (isStranger) this.ofStrangers += length
    return true
  }
}

function isFailure({ type, kind }: TraceItem): boolean {
  return type === itemTypes.exception || kind === 'refusal'
}

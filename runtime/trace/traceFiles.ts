// Writes the trace of this process: a file for each session, and an index of them. Only the cloud has such files.

import { appendFile, mkdir, open, readdir, rm, stat } from 'node:fs/promises'
import type { FileHandle } from 'node:fs/promises'
import { join } from 'node:path'
import { plainText } from '../../common/texts'
import type { Session } from './session'
import { Recorder } from './recorder'
import type { TracedSession, TraceRequest, TraceStore } from './items'
import { SLOT, slotOf } from './sessionIndex'

/** Milliseconds after which requests are written. What a session does meanwhile belongs to the same request. */
const DELAY = 500
const HOUR = 3_600_000
/** Strangers can cause as many entries as they like, and a full disk would stop the database as well. */
const MOST_AN_HOUR = 16 * 1024 * 1024
/** Nobody asks about older sessions. */
const KEPT = 7 * 24 * HOUR

export interface TraceFilesOptions {
  readonly folder: string
  /** No other process may write an index of this name, on other machines neither. */
  readonly index: string
  readonly appid: string
  /** These texts appear in no file. */
  readonly secrets: readonly string[]
  readonly warn: (text: string) => void
}

export class TraceFiles implements TraceStore {
  private readonly open = new Set<{ close(): void }>()
  private readonly slots = new Map<TracedSession, number>()
  private readonly texts = new Map<TracedSession, string>()
  private readonly changed = new Set<TracedSession>()
  private timer: NodeJS.Timeout | undefined
  private work: Promise<void> = Promise.resolve()
  private indexFile: { handle: FileHandle; next: number } | undefined
  private hour = 0
  private characters = 0
  private lastCleaning = 0

  constructor(private readonly options: TraceFilesOptions) {}

  recorderOf(session: Session): Recorder {
    return new Recorder(session, this)
  }

  expect(recorder: { close(): void }): void {
    this.open.add(recorder)
    this.timer ??= setTimeout(() => this.flush(), DELAY)
  }

  save(session: TracedSession, request: TraceRequest): void {
    const { appid, secrets } = this.options
    const record = `${JSON.stringify({ appid, req: JSON.stringify(request) })},`
    const text = secrets.reduce((shown, secret) => shown.replaceAll(secret, '…'), record)
    if (!this.hasRoom(text.length)) return
    this.texts.set(session, (this.texts.get(session) ?? '') + text)
    session.dttFile = true
    this.update(session)
  }

  update(session: TracedSession): void {
    session.updated = new Date()
    this.changed.add(session)
    this.timer ??= setTimeout(() => this.flush(), DELAY)
  }

  /** Resolves when all that was recorded so far is on the disk. */
  written(): Promise<void> {
    this.flush()
    return this.work
  }

  private flush(): void {
    clearTimeout(this.timer)
    const recorders = [...this.open]
    this.open.clear()
    for (const recorder of recorders) recorder.close()
    clearTimeout(this.timer)
    this.timer = undefined
    const [texts, changed] = [[...this.texts], [...this.changed]]
    this.texts.clear()
    this.changed.clear()
    this.work = this.work
      .then(() => this.write(texts, changed))
      .catch((error: unknown) => this.options.warn(`The trace can't be written: ${plainText(error)}`))
  }

  private async write(
    texts: readonly (readonly [TracedSession, string])[],
    changed: readonly TracedSession[],
  ): Promise<void> {
    const { folder } = this.options
    this.indexFile ??= await this.openIndex()
    const index = this.indexFile
    if (Date.now() - this.lastCleaning > HOUR) await this.removeOld()
    for (const [{ sessionID }, text] of texts) await appendFile(join(folder, `dtt_${sessionID}.json`), text)
    for (const entry of changed) {
      const slot = this.slots.get(entry) ?? index.next++
      if (entry.end) this.slots.delete(entry)
      else this.slots.set(entry, slot)
      await index.handle.write(slotOf(entry), 0, SLOT, slot * SLOT)
    }
  }

  /** The slots of earlier processes stay. */
  private async openIndex(): Promise<{ handle: FileHandle; next: number }> {
    const { folder, index } = this.options
    await mkdir(folder, { recursive: true })
    const path = join(folder, `index${index}.json`)
    await appendFile(path, '')
    const { size } = await stat(path)
    return { handle: await open(path, 'r+'), next: Math.ceil(size / SLOT) }
  }

  /** The folder's other processes may do the same at the same time. */
  private async removeOld(): Promise<void> {
    const { folder } = this.options
    this.lastCleaning = Date.now()
    for (const name of await readdir(folder)) {
      const path = join(folder, name)
      const isOld = async (): Promise<boolean> => (await stat(path)).mtimeMs < this.lastCleaning - KEPT
      if (name.startsWith('dtt_') && (await isOld().catch(() => false))) await rm(path, { force: true })
    }
  }

  private hasRoom(length: number): boolean {
    const hour = Math.trunc(Date.now() / HOUR)
    if (hour !== this.hour) [this.hour, this.characters] = [hour, 0]
    this.characters += length
    return this.characters <= MOST_AN_HOUR
  }
}

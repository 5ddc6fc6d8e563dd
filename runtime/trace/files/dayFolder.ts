// What one process writes into the folder of a day: the records of all its sessions in one file, and an index of the sessions.
// A file for each session would cost the processor more than most questions of a phone. Nobody else writes into these files,
// so a write that has failed can be repeated at its place.

import { mkdir, open } from 'node:fs/promises'
import type { FileHandle } from 'node:fs/promises'
import { join } from 'node:path'
import { generateUID36 } from '../../../common/ids'
import type { TracedSession } from '../items'
import { SLOT, slotOf } from './sessionIndex'

interface Files {
  readonly index: FileHandle
  readonly records: FileHandle
}

export class DayFolder {
  private readonly slots = new WeakMap<TracedSession, number>()
  private readonly changed = new Set<TracedSession>()
  private files: Promise<Files> | undefined
  private count = 0
  /** Bytes that surely are in the file of records. */
  private length = 0
  private unwritten: string[] = []
  private waiting = 0

  constructor(
    private readonly path: string,
    /** The first part of the files' names. The rest is drawn: hosts may share the folder, and each counts from 0. */
    private readonly name: string,
  ) {}

  /** Bytes that aren't in the file yet. */
  get unwrittenBytes(): number {
    return this.waiting
  }

  get hasWork(): boolean {
    return this.waiting > 0 || this.changed.size > 0
  }

  /** The record is in ASCII. */
  add(session: TracedSession, record: string): void {
    const start = this.length + this.waiting
    this.unwritten.push(record)
    this.waiting += record.length
    session.dttFile = true
    session.from ??= start
    session.to = this.length + this.waiting
    this.changed.add(session)
  }

  update(session: TracedSession): void {
    this.changed.add(session)
  }

  /** Writes all records, and the entries of these sessions. What fails is written with the next call. */
  async write(isWanted: (session: TracedSession) => boolean): Promise<void> {
    const { index, records } = await (this.files ??= this.openFiles())
    const written = this.unwritten.length
    const bytes = Buffer.from(this.unwritten.join(''))
    await writeWhole(records, bytes, this.length)
    this.length += bytes.length
    this.waiting -= bytes.length
    this.unwritten = this.unwritten.slice(written)
    for (const session of [...this.changed].filter(isWanted)) {
      const slot = this.slots.get(session) ?? this.count++
      this.slots.set(session, slot)
      this.changed.delete(session)
      try {
        await writeWhole(index, slotOf(session), slot * SLOT)
      } catch (error) {
        this.changed.add(session)
        throw error
      }
    }
  }

  /** Shows readers that the process still runs. Without an end, sessions of a lost process would seem to go on. */
  async touch(): Promise<void> {
    const now = new Date()
    await (await this.files)?.index.utimes(now, now)
  }

  async close(): Promise<void> {
    const files = await this.files
    await files?.index.close()
    await files?.records.close()
  }

  private async openFiles(): Promise<Files> {
    const name = `${this.name}-${generateUID36()}.json`
    try {
      await mkdir(this.path, { recursive: true })
      const records = await open(join(this.path, `dtt_${name}`), 'wx')
      return { records, index: await open(join(this.path, `index${name}`), 'wx') }
    } catch (error) {
      this.files = undefined
      throw error
    }
  }
}

/** A full disk may take a part, and says so only at the next one. */
async function writeWhole(file: FileHandle, bytes: Uint8Array, position: number): Promise<void> {
  for (let done = 0; done < bytes.length;) {
    const { bytesWritten } = await file.write(bytes, done, bytes.length - done, position + done)
    done += bytesWritten
  }
}

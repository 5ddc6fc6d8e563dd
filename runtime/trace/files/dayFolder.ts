// What one process writes into the folder of a day: an index of its sessions, and a file for each of them. Nobody else writes
// into these files, so a write that has failed can be repeated at its place.

import { constants } from 'node:fs'
import { mkdir, open } from 'node:fs/promises'
import type { FileHandle } from 'node:fs/promises'
import { join } from 'node:path'
import { generateUID36 } from '../../../common/ids'
import type { TracedSession } from '../items'
import { SLOT, slotOf } from './sessionIndex'

interface SessionFile {
  readonly slot: number
  /** Bytes that surely are in the file. Not known before the first write. */
  length?: number
  unwritten: string
}

export class DayFolder {
  /** An operation may end after its session. Its entry keeps its place. */
  private readonly files = new WeakMap<TracedSession, SessionFile>()
  private readonly unfinished = new Set<TracedSession>()
  private index: Promise<FileHandle> | undefined
  private slots = 0

  constructor(
    private readonly path: string,
    /** The first part of the index's name. The rest is drawn: hosts may share the folder, and each counts from 0. */
    private readonly name: string,
  ) {}

  /** Sessions that haven't ended, or have something that isn't written yet. */
  get isInUse(): boolean {
    return this.unfinished.size > 0
  }

  /** Writes the session's entry and, before it, the text. What fails is written with the next call. */
  async write(session: TracedSession, text: string): Promise<void> {
    const file = this.fileOf(session)
    this.unfinished.add(session)
    file.unwritten += text
    const index = await (this.index ??= this.openIndex())
    if (file.unwritten) {
      const bytes = Buffer.from(file.unwritten)
      const path = join(this.path, `dtt_${session.sessionID}.json`)
      const handle = await open(path, constants.O_CREAT | constants.O_WRONLY)
      try {
        file.length ??= (await handle.stat()).size
        await writeWhole(handle, bytes, file.length)
      } finally {
        await handle.close()
      }
      file.length += bytes.length
      file.unwritten = ''
      session.dttFile = true
    }
    await writeWhole(index, slotOf(session), file.slot * SLOT)
    if (session.end) this.unfinished.delete(session)
  }

  /** Characters that wait for a disk that takes them. */
  unwritten(session: TracedSession): number {
    return this.files.get(session)?.unwritten.length ?? 0
  }

  /** Shows readers that the process still runs. Without an end, sessions of a lost process would seem to go on. */
  async touch(): Promise<void> {
    const now = new Date()
    if (this.isInUse) await (await this.index)?.utimes(now, now)
  }

  async close(): Promise<void> {
    await (await this.index)?.close()
  }

  private fileOf(session: TracedSession): SessionFile {
    const known = this.files.get(session)
    if (known) return known
    const file: SessionFile = { slot: this.slots++, unwritten: '' }
    this.files.set(session, file)
    return file
  }

  private async openIndex(): Promise<FileHandle> {
    try {
      await mkdir(this.path, { recursive: true })
      return await open(join(this.path, `index${this.name}-${generateUID36()}.json`), 'wx')
    } catch (error) {
      this.index = undefined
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

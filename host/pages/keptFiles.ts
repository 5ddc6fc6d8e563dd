// Keeps in memory what many ask for. When a whole town opens the app at once, reading the same fifty files from the disk for
// each phone would cost more than sending them.

import type { Stats } from 'node:fs'
import { readFile, stat } from 'node:fs/promises'

/** Longer files are read while they are sent. */
const LONGEST = 512 * 1024
/** Bytes of all that is kept. */
const MOST = 64 * 1024 * 1024
/** Milliseconds after which nobody goes on writing a file, or the compressed forms beside it. */
const SETTLED = 10_000

/** What is sent for a file: its own bytes, or a compressed form. */
export interface SentForm {
  readonly path: string
  readonly size: number
  readonly encoding?: string
  /** Missing: it is read while it is sent. */
  readonly content?: Buffer
}

interface Kept {
  readonly changed: number
  form: Promise<SentForm>
  bytes: number
}

const ENCODINGS = { br: '.br', gzip: '.gz' }

export class KeptFiles {
  /** By accepted encodings and path. What was asked for last is at the end. */
  private readonly files = new Map<string, Kept>()
  private bytes = 0
  private readonly asked = new Map<string, Promise<Stats | null>>()

  /** What the disk says of the path now. Those who ask together get one answer. */
  find(path: string): Promise<Stats | null> {
    const known = this.asked.get(path)
    if (known) return known
    const answer = stat(path)
      .catch(() => null)
      .finally(() => this.asked.delete(path))
    this.asked.set(path, answer)
    return answer
  }

  /** `found`: the file as it is now. `accepted`: the encodings that the browser takes. */
  formOf(path: string, found: Stats, accepted: readonly string[]): Promise<SentForm> {
    if (found.size > LONGEST || found.mtimeMs > Date.now() - SETTLED)
      return smallestForm(path, found, accepted)
    const encodings = Object.keys(ENCODINGS).filter((encoding) => accepted.includes(encoding))
    const key = `${encodings.join()} ${path}`
    const known = this.files.get(key)
    if (known) this.files.delete(key)
    if (known?.changed === found.mtimeMs) {
      this.files.set(key, known)
      return known.form
    }
    this.bytes -= known?.bytes ?? 0
    const kept: Kept = { changed: found.mtimeMs, form: readForm(path, found, accepted), bytes: 0 }
    this.files.set(key, kept)
    kept.form = this.counted(key, kept)
    return kept.form
  }

  private async counted(key: string, kept: Kept): Promise<SentForm> {
    // It may have been dropped meanwhile, and another one have taken its place.
    const isStillKept = (): boolean => this.files.get(key) === kept
    try {
      const form = await kept.form
      if (isStillKept()) this.bytes += kept.bytes = form.size
      for (const [oldest, { bytes }] of this.files) {
        if (this.bytes <= MOST) break
        this.files.delete(oldest)
        this.bytes -= bytes
      }
      return form
    } catch (error) {
      if (isStillKept()) this.files.delete(key)
      throw error
    }
  }
}

async function readForm(path: string, found: Stats, accepted: readonly string[]): Promise<SentForm> {
  const form = await smallestForm(path, found, accepted)
  const content = await readFile(form.path)
  return { ...form, size: content.length, content }
}

/** A form that is older than its file is left out. */
async function smallestForm(path: string, found: Stats, accepted: readonly string[]): Promise<SentForm> {
  for (const [encoding, ending] of Object.entries(ENCODINGS)) {
    if (!accepted.includes(encoding)) continue
    const form = await stat(path + ending).catch(() => null)
    if (form && form.mtimeMs >= found.mtimeMs) return { path: path + ending, size: form.size, encoding }
  }
  return { path, size: found.size }
}

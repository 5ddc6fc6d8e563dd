// Removes old traces, and as many of the others as it takes to keep the folder within its size.

import { readdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { dayOf, isDay } from '../days'

const DAY = 24 * 3_600_000
const KEPT_DAYS = 30
const MOST_BYTES = 1024 * 1024 * 1024
/** The disk takes up whole blocks. */
const BLOCK = 4096

export interface CleaningOptions {
  /** Traces of earlier days go. */
  before?: Date | undefined
  mostBytes?: number
}

/** Other processes may do the same at the same time. */
export async function cleanTraces(
  folder: string,
  { before = new Date(Date.now() - KEPT_DAYS * DAY), mostBytes = MOST_BYTES }: CleaningOptions = {},
): Promise<void> {
  const names = await readdir(folder).catch(() => [])
  const days = names.filter(isDay).sort().reverse()
  let room = mostBytes
  for (const day of days) {
    const path = join(folder, day)
    if (day < dayOf(before) || room <= 0) await rm(path, { recursive: true, force: true })
    else room -= await keepWithin(path, room)
  }
}

/** Gives the size of the day's files. The oldest of them go when there isn't enough room. */
async function keepWithin(path: string, room: number): Promise<number> {
  const files: { file: string; size: number; time: number }[] = []
  let total = 0
  for (const name of await readdir(path).catch(() => [])) {
    const file = join(path, name)
    const found = await stat(file).catch(() => null)
    if (!found) continue
    const size = Math.ceil(found.size / BLOCK) * BLOCK
    total += size
    if (name.startsWith('dtt_')) files.push({ file, size, time: found.mtimeMs })
  }
  if (total <= room) return total
  for (const { file, size } of files.sort((a, b) => a.time - b.time)) {
    await rm(file, { force: true })
    total -= size
    if (total <= room) break
  }
  return total
}

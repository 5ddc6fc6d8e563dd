// Removes old traces, and as many of the others as it takes to keep the folder within its size.

import { readdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { dayOf, isDay } from '../days'

const DAY = 24 * 3_600_000
const KEPT_DAYS = 30
const MOST_BYTES = 1024 * 1024 * 1024

export interface CleaningOptions {
  /** Traces of earlier days go. */
  before?: Date | undefined
  mostBytes?: number
}

/** Other processes may do the same at the same time. The present day stays. */
export async function cleanTraces(
  folder: string,
  { before = new Date(Date.now() - KEPT_DAYS * DAY), mostBytes = MOST_BYTES }: CleaningOptions = {},
): Promise<void> {
  const names = await readdir(folder).catch(() => [])
  const days = names.filter(isDay).sort().reverse()
  let room = mostBytes
  for (const day of days) {
    const path = join(folder, day)
    room -= await sizeOf(path)
    const isPresent = day === dayOf(new Date())
    if (!isPresent && (day < dayOf(before) || room < 0)) await rm(path, { recursive: true, force: true })
  }
}

async function sizeOf(path: string): Promise<number> {
  const names = await readdir(path).catch(() => [])
  const files = await Promise.all(names.map((name) => stat(join(path, name)).catch(() => null)))
  return files.reduce((sum, file) => sum + (file?.size ?? 0), 0)
}

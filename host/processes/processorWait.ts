// How long a process has waited for a processor while it had something to do.

import { readFileSync } from 'node:fs'

/** Milliseconds since the start of the process's main thread. 0 where the system doesn't tell: only Linux does. */
export function processorWait(pid: number | undefined): number {
  try {
    const [, waited] = readFileSync(`/proc/${pid}/schedstat`, 'utf8').split(' ')
    return Number(waited) / 1_000_000
  } catch {
    return 0
  }
}

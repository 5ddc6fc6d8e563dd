// Lets a new version take over from the running one within seconds: it waits, already built, until the port is free.

import { once } from 'node:events'
import { createServer } from 'node:net'
import { setTimeout as delay } from 'node:timers/promises'

const PAUSE = 100

/** `onWait`: called once if somebody else still listens at the port. */
export async function untilFree(port: number, bind: string, onWait: () => void): Promise<void> {
  for (let isFirst = true; !(await isFree(port, bind)); isFirst = false) {
    if (isFirst) onWait()
    await delay(PAUSE)
  }
}

async function isFree(port: number, bind: string): Promise<boolean> {
  const probe = createServer().listen(port, bind)
  try {
    await once(probe, 'listening')
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EADDRINUSE') return false
    throw error
  }
  probe.close()
  await once(probe, 'close')
  return true
}

// Work that talks to the outside, or can't be undone, and so waits until a transaction is stored.

import { throwUncaught } from '../../common/turns'
import { inBackground } from '../session/inBackground'
import type { Session } from '../session/session'

export type LateWork = () => unknown

/** As long as somebody who has saved waits for mails to leave or files to go. */
const PATIENCE = 10_000

/** Runs all side by side. Resolves when they have ended, or when that takes too long: they go on then. */
export async function runLateWork(works: Iterable<LateWork>, app?: Session): Promise<void> {
  const ended = Promise.all([...works].map((work) => run(work, app)))
  let timer: ReturnType<typeof setTimeout> | undefined
  const timeUp = new Promise<void>((resolve) => (timer = setTimeout(resolve, PATIENCE)))
  await Promise.race([ended, timeUp])
  clearTimeout(timer)
}

/** Never rejects: what is stored stays stored, and the failure goes to the log. */
function run(work: LateWork, app: Session | undefined): Promise<void> {
  return new Promise((resolve) => {
    const routine = async (): Promise<void> => {
      try {
        await work()
      } finally {
        resolve()
      }
    }
    if (app) inBackground(app, routine)
    else routine().catch(throwUncaught)
  })
}

// Work that talks to the outside or can't be undone. It waits until its transaction is stored.

import { throwUncaught } from '../../../common/turns'
import { within } from '../../../common/within'
import { inBackground } from '../../errors/inBackground'
import type { Session } from '../../session/session'

export type LateWork = () => unknown

/** Milliseconds that somebody who has saved waits for this work, such as mails that leave or files that go. */
const PATIENCE = 10_000

/** Runs all work at the same time. Resolves when it has ended, or when it takes too long: then it goes on by itself. */
export async function runLateWork(works: Iterable<LateWork>, app?: Session): Promise<void> {
  await within(PATIENCE, Promise.all([...works].map((work) => run(work, app))))
}

/** Never rejects: the transaction is stored in any case, and the failure goes to the log. */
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

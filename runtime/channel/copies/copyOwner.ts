// Whose a phone's copies are. They belong to one user at a time, though people sign in and out without a network, and in
// several tabs. Who they are only the cloud knows. The phone compares what it has told it, the claim.

import type { Database } from '../../database/database'
import { computeHash } from '../../fs/crypt'
import type { SyncDO } from '../syncDO'
import type { CopyStore, Progress } from './copyStore'
import { strangerTo } from './signedOut'

/** As one tab of the app sees it. */
type Owner =
  | 'user'
  /** Somebody has signed out without a network, or there were none yet. Only what everybody may have is left. */
  | 'nobody'
  /** Somebody else has signed in since, and the cloud hasn't said yet what he may have. */
  | 'formerUser'
  /**
   * Another tab has signed somebody else in since this one has. If both went on to make the copies those of their own user,
   * neither would ever have all of them.
   */
  | 'otherTab'

export class CopyOwner {
  /** What this tab said of its user when it last made the copies his. */
  settled: string | undefined

  constructor(private readonly store: CopyStore) {}

  /** What the phone says of its user. Of somebody who proves nothing, all of it counts. */
  claim(): Promise<string> {
    const { sync } = this.store.plugin
    const proof = sync.app.application.copies?.proofOf?.(sync.connectOptions)
    return proof ? computeHash([proof]) : this.wholeClaim()
  }

  private wholeClaim(): Promise<string> {
    return computeHash(this.store.plugin.sync.claim)
  }

  async of({ claim }: Progress): Promise<Owner> {
    const now = await this.claim()
    // Older versions of the app have stored all that the phone said.
    if (claim === now || claim === (await this.wholeClaim())) return 'user'
    if (claim === '') return 'nobody'
    return this.settled === now ? 'otherTab' : 'formerUser'
  }

  /** How far the copies are. Those of somebody who has signed out without a network go now. */
  progress(outer?: Database): Promise<Progress> {
    const { store } = this
    return store.transaction(async (step) => {
      const { progress } = step
      // While this waited for its turn, somebody may have signed in.
      if ((await this.of(progress)) !== 'formerUser' || isOnline(store.plugin)) return progress
      const left = { ...(await step.takeStanding(strangerTo(progress))), claim: '' }
      await step.advance(left)
      return { ...progress, ...left }
    }, outer)
  }
}

/** Whether the cloud can be asked. */
export function isOnline({ sync }: SyncDO): boolean {
  return sync.connectionStatus === 'connected'
}

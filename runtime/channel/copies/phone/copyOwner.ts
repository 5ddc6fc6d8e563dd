// Whose a phone's copies are. They belong to one user at a time, though people sign in and out without a network, and in
// several tabs. Who they are only the cloud knows. So the copies keep what the phone said of their user, the claim. Each
// transaction begins by comparing it with what the tab says of its own, and all that reads, saves, sends and tells follows that.

import { computeHash } from '../../../fs/crypt'
import type { SyncDO } from '../../syncDO'

/** As one tab of the app sees it. */
export type Owner =
  /** The tab's user. */
  | 'user'
  /** Nobody has signed in, and the phone has no network. What everybody may have is there. */
  | 'everybody'
  /** The cloud has to say first what the tab's user may have. */
  | 'unknown'
  /**
   * Another tab has signed somebody else in since this one has. If both went on to make the copies those of their own user,
   * neither would ever have all of them.
   */
  | 'otherTab'

/** `claim`: that of the copies. `settled`: what this tab said of its user when it last made the copies his. */
export async function findOwner(plugin: SyncDO, claim: string, settled: string | undefined): Promise<Owner> {
  const now = await claimOf(plugin)
  // Older versions of the app have stored all that the phone said.
  if (claim === now || claim === (await wholeClaim(plugin))) return 'user'
  if (claim === '') return isOnline(plugin) ? 'unknown' : 'everybody'
  return settled === now ? 'otherTab' : 'unknown'
}

/** What the phone says of its user, as a hash. Of somebody who proves nothing, all of it counts. */
export function claimOf(plugin: SyncDO): Promise<string> {
  const { sync } = plugin
  const proof = sync.app.application.copies?.proofOf?.(sync.connectOptions)
  return proof ? computeHash([proof]) : wholeClaim(plugin)
}

function wholeClaim({ sync }: SyncDO): Promise<string> {
  return computeHash(sync.claim)
}

/** Whether the cloud can be asked. */
export function isOnline({ sync }: SyncDO): boolean {
  return sync.connectionStatus === 'connected'
}

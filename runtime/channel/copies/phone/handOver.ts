// What happens to a phone's copies when somebody else uses it, or when their user may have other documents than before. The
// former user leaves nothing that others could read. What he hasn't sent yet, and what the app shares with nobody, waits in the
// outbox under a key that only the cloud can give again, and is there when he is back.

import { generateUID24 } from '../../../../common/ids'
import type { Standing } from '../copyKeeper'
import type { Step } from './copyStore'
import { seal, unseal } from './signedOut'

const UNREADABLE = 'The phone can no longer read this change'

/** From now on the copies are those of this user, with what he may have. */
export async function handOver(step: Step, now: Standing): Promise<void> {
  const { user, scopes, forAll, writable, key } = now
  const isOther = user !== step.progress.user
  if (isOther) await leave(step, user)
  const changed = changedClasses(step, now)
  step.advance({ user, scopes, forAll, writable, key })
  for (const name of changed) await step.rows.clear(step.store.classes.get(name)!.schema)
  step.advance({
    toLoad: [
      ...step.progress.toLoad.filter((task) => !changed.includes(task.class)),
      ...changed.filter((name) => name in scopes).map((name) => ({ class: name })),
    ],
  })
  if (!isOther && changed.length === 0) return
  if (isOther) await openChanges(step)
  await step.rows.showChanges(Object.keys(scopes))
  // The cloud may have got something else meanwhile.
  step.renew(await step.rows.changedNames())
  if (isOther) await bringBack(step)
  step.store.hasChanged = true
}

/**
 * Takes away what the former user has changed, or kept to himself, until he is back. `next`: without a network the phone doesn't
 * know whom it serves after somebody has signed out. That is who comes next.
 */
async function leave(step: Step, next: string): Promise<void> {
  const { rows, outbox, progress } = step
  const own = await rows.takeUnshared()
  if (own.length > 0) await outbox.add(progress.user || next, generateUID24(), own, true, { isPutAway: true })
  step.renew(await rows.hideChanges())
  await seal(outbox, progress)
}

/** Their user is back. */
async function openChanges({ outbox, progress }: Step): Promise<void> {
  for (const id of await unseal(outbox, progress))
    await outbox.replace(id, { changed: {}, isList: false, refused: UNREADABLE })
}

/** Puts back what only the phone has. The cloud may have got it while its user was away. */
async function bringBack(step: Step): Promise<void> {
  const { rows, outbox, progress } = step
  for (const entry of await outbox.settled(progress.user)) {
    if (!entry.body.isPutAway) continue
    await rows.putUnshared(entry.body.changed)
    step.renew(Object.keys(entry.body.changed))
    await outbox.remove(entry)
  }
}

/** The classes of which he may have more or fewer documents than before, or other columns. */
function changedClasses({ store, progress: { scopes } }: Step, now: Standing): string[] {
  const classes = [...store.classes]
  // Older versions of the cloud gave copies of several classes over one table. With those of one of them all go.
  const left = classes.filter(([name]) => name in scopes && !(name in now.scopes))
  const cleared = new Set(left.map(([, { schema }]) => schema.dmCode))
  return classes.flatMap(([name, { schema }]) =>
    scopes[name] !== now.scopes[name] || (name in now.scopes && cleared.has(schema.dmCode)) ? name : [],
  )
}

/** What the phone knows of whoever holds it when the cloud can't tell. */
export function strangerTo({ scopes, forAll }: Standing): Standing {
  const isForAll = ([name]: readonly [string, string]): boolean => forAll.includes(name)
  return {
    user: '',
    scopes: Object.fromEntries(Object.entries(scopes).filter(isForAll)),
    forAll,
    writable: [],
  }
}

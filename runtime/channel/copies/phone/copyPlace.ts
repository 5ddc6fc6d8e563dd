// Where documents of copied classes are read and saved: on the phone, or on the cloud alone.
//
// - While the cloud has to say first what the phone's user may have, or another tab has the copies: on the cloud.
// - Without a network, or with all copies of the class: on the phone.
// - While some copies are still missing, or the phone has no space left: on the cloud. What has been changed here before, and the
//   cloud doesn't know yet, is saved on the phone: it would go over a later change that passes it.
// - What the app doesn't share (`syncChanges`), with all that is saved together with it: on the phone, or nowhere.

import type { Document } from '../../../documents/document'
import { isOnline } from './copyOwner'
import type { Step } from './copyStore'
import { concernsCloud } from './outbox'
import { isUnshared, namesOf } from './unshared'

export type Place =
  | 'phone'
  | 'cloud'
  /** On the cloud, until that has said what the user may have here. */
  | 'undecided'
  /** Nowhere: its user may not change documents of this class. Otherwise he would wait for a network, and be refused then. */
  | { readonly forbidden: string }

/** `names`: the classes of the documents. `changed`: those that are saved. */
export async function findPlace(
  step: Step,
  names: readonly string[],
  changed: readonly Document[] = [],
): Promise<Place> {
  const { owner, store, progress } = step
  const { scopes, writable, toLoad } = progress
  if (owner === 'unknown') return 'undecided'
  if (owner === 'otherTab' || !names.every((name) => name in scopes)) return 'cloud'
  const mustBeHere = !isOnline(store.plugin) || changed.some(isUnshared)
  const forbidden = changed.find((one) => concernsCloud(one) && !writable.includes(one.schema.className))
  if (forbidden) return mustBeHere ? { forbidden: forbidden.schema.className } : 'cloud'
  const isComplete = !store.isFull && !toLoad.some((task) => names.includes(task.class))
  return isComplete || mustBeHere || (await isAnyWaiting(step, changed)) ? 'phone' : 'cloud'
}

/** Whether the cloud doesn't know yet what these documents are here. */
export async function isAnyWaiting(step: Step, documents: readonly Document[]): Promise<boolean> {
  if (documents.length === 0) return false
  const names = new Set(documents.flatMap(namesOf))
  const waiting = (await step.outbox.waitingNames(step.progress.user)).flat()
  return [...step.unshared, ...waiting].some((dna) => names.has(dna))
}

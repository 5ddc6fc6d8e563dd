// Documents that only the phone has, because its app doesn't share them (`syncChanges`). The first change of one that it does
// share brings the whole document to the cloud. Until the cloud has stored that, nobody else has it, and the phone keeps its
// name in `Progress.unshared`. While its user is away, it waits in the outbox.

import type { Document } from '../../../documents/document'
import { ALL_LEVELS } from '../../../documents/levels'
import { withDescendants } from '../../../documents/tree/childCollections'
import type { Session } from '../../../session/session'
import { changeOf, namesIn } from '../ownJson'
import type { Step } from './copyStore'
import { concernsCloud } from './outbox'
import type { Entry } from './outbox'

export interface Shares {
  /** The documents that leave for the cloud. The others stay here. */
  readonly sent: readonly Document[]
  /** Whether the cloud needs all of the document, because it hears of it for the first time. */
  readonly isNew: (document: Document) => boolean
}

/** Whether the app doesn't share what has changed in the document. */
export function isUnshared(document: Document): boolean {
  return document.isModified(0) && !document.syncChanges
}

/** Finds out what the cloud gets of documents that are saved. `trees`: each with those below it. */
export async function shareOut(step: Step, trees: readonly (readonly Document[])[]): Promise<Shares> {
  const isOnlyHere = await findOnlyHere(step)
  // Of what only the phone has, the cloud needn't hear that it is gone, or has followed the document above it.
  const concerns = (one: Document): boolean =>
    concernsCloud(one) && !(isOnlyHere(one) && (one.deleted || isOnlyMoved(one)))
  // What the app doesn't share stays here, also when something around it leaves.
  const stays = (one: Document): boolean =>
    !one.syncChanges || (isOnlyHere(one) && !withDescendants(one, ALL_LEVELS).some(concerns))
  const sent = trees
    .filter((tree) => tree.some(concerns))
    .flatMap((tree) => tree.filter((one) => !stays(one)))
  const { unshared } = step
  const own = trees.flat().filter((one) => isIn(unshared, one) || (one.inserted && !sent.includes(one)))
  for (const dna of own.flatMap(namesOf)) unshared.delete(dna)
  for (const one of own) if (!one.deleted) unshared.add(one.getDNA())
  return { sent, isNew: isOnlyHere }
}

/** Tells which documents only the phone has, and no change of them is on its way to the cloud. */
async function findOnlyHere({ unshared, outbox, progress }: Step): Promise<(document: Document) => boolean> {
  const leaving = new Set(unshared.size > 0 ? (await outbox.waitingNames(progress.user)).flat() : [])
  const names = new Set([...unshared].filter((dna) => !leaving.has(dna)))
  return (document) => isIn(names, document)
}

/** The cloud has stored the change. Later ones may have given its documents other names. */
export async function noteShared({ unshared, outbox }: Step, session: Session, stored: Entry): Promise<void> {
  if (unshared.size === 0) return
  const shared = new Set<string>()
  for (const { id, body } of await outbox.waiting(stored.user))
    for (const [dna, change] of id < stored.id ? [] : Object.entries(body.changed)) {
      const names = namesIn(session, { [dna]: change })
      if (id === stored.id || names.some((name) => shared.has(name)))
        for (const name of names) shared.add(name)
    }
  for (const dna of shared) unshared.delete(dna)
}

/** Whether nothing has changed but the key of the document above it, by which it knows that. */
function isOnlyMoved({ inserted, originalValues, collection }: Document): boolean {
  const { parent, index } = collection ?? {}
  const definition = index === undefined ? undefined : parent?.schema.getCollDefinition(index)
  return !inserted && [...(originalValues?.keys() ?? [])].every((name) => definition?.fks.includes(name))
}

function isIn(names: ReadonlySet<string>, document: Document): boolean {
  return names.size > 0 && namesOf(document).some((dna) => names.has(dna))
}

/** The document's name, and the one that it had before its key was changed. */
export function namesOf(document: Document): string[] {
  return namesIn(document.app, { [document.getDNA()]: changeOf(document) })
}

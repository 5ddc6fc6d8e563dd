// Documents that only the phone has, because its app doesn't share them (`syncChanges`). The first change of one that it does
// share brings the whole document to the cloud. Until the cloud has stored that, nobody else has it, and the phone keeps its
// name in `Progress.unshared`. While its user is away, it waits in the outbox.

import { generateUID24 } from '../../../common/ids'
import type { Document } from '../../documents/document'
import { ALL_LEVELS } from '../../documents/levels'
import { withDescendants } from '../../documents/tree/childCollections'
import type { CopiedRows } from './copiedRows'
import type { Step } from './copyStore'
import { concernsCloud } from './outbox'
import type { Outbox } from './outbox'
import { changeOf, namesIn } from './ownJson'

export interface Shares {
  /** The documents that leave for the cloud. The others stay here. */
  readonly sent: readonly Document[]
  /** Whether the cloud needs all of the document, because it hears of it for the first time. */
  readonly isNew: (document: Document) => boolean
  /** The names of all documents that only the phone has then. */
  readonly unshared: readonly string[]
}

/** Finds out what the cloud gets of documents that are saved. `trees`: each with those below it. */
export async function shareOut(
  { progress: { user, unshared }, outbox }: Step,
  trees: readonly (readonly Document[])[],
): Promise<Shares> {
  const waiting = unshared.length > 0 ? await outbox.waiting(user) : []
  const leaving = new Set(waiting.flatMap(({ body }) => Object.keys(body.changed)))
  const kept = unshared.filter((dna) => !leaving.has(dna))
  const isNew = (document: Document): boolean =>
    kept.length > 0 && namesOf(document).some((dna) => kept.includes(dna))
  const isSent = (document: Document): boolean =>
    concernsCloud(document) && !(document.deleted && isNew(document))
  // What the app doesn't share stays here, also when something around it leaves.
  const stays = (document: Document): boolean =>
    !document.syncChanges || (isNew(document) && !withDescendants(document, ALL_LEVELS).some(isSent))
  const sent = trees.filter((tree) => tree.some(isSent)).flatMap((tree) => tree.filter((one) => !stays(one)))
  const own = trees.flat().filter((one) => isNew(one) || (one.inserted && !sent.includes(one)))
  const former = new Set(own.flatMap(namesOf))
  const names = own.filter(({ deleted }) => !deleted).map((document) => document.getDNA())
  return { sent, isNew, unshared: [...unshared.filter((dna) => !former.has(dna)), ...names] }
}

/** Takes them away for somebody else. `user`: whose they are. */
export async function putAway(rows: CopiedRows, outbox: Outbox, user: string): Promise<void> {
  const own = await rows.takeUnshared()
  if (own.length > 0) await outbox.add(user, generateUID24(), own, true, { isPutAway: true })
}

/** Their user is back. Gives their names. */
export async function bringBack(rows: CopiedRows, outbox: Outbox, user: string): Promise<string[]> {
  const entries = (await outbox.entries()).filter((entry) => entry.user === user && entry.body.isPutAway)
  for (const entry of entries) {
    await rows.putUnshared(entry.body.changed)
    await outbox.remove(entry)
  }
  return entries.flatMap(({ body }) => Object.keys(body.changed))
}

/** The document's name, and the one that it had before its key was changed. */
function namesOf(document: Document): string[] {
  return namesIn(document.app, { [document.getDNA()]: changeOf(document) })
}

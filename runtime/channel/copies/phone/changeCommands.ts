// A change as the cloud gets it.

import { parseDNA } from '../../../documents/dna'
import type { DocumentJson } from '../../../documents/json/documentJson'
import { ALL_LEVELS } from '../../../documents/levels'
import type { Command } from '../../syncCmd'
import type { Entry } from './outbox'

/** `apart`: the columns that only the phone has. */
export function commandOf(
  { uid, user, body: { changed, below = {}, isList, isOfHook } }: Entry,
  apart: (className: string) => ReadonlySet<string> | undefined,
): Command {
  const documents = new Map(
    Object.entries(changed).map(([dna, json]) => {
      const names = apart(parseDNA(dna).className)
      const isSent = ([key]: readonly [string, unknown]): boolean => !names?.has(key.replace(/^@[oe]\./, ''))
      return [dna, Object.fromEntries(Object.entries(json).filter(isSent))] as const
    }),
  )
  for (const [dna, [parent, list]] of Object.entries(below)) {
    const above = documents.get(parent)!
    above[list] = [...((above[list] as DocumentJson[] | undefined) ?? []), documents.get(dna)!]
  }
  const coll = [...documents].flatMap(([dna, json]) => (dna in below ? [] : json))
  const sent = isList ? { id: 'remoteSaveCollection', coll } : { id: 'remoteSave', doc: coll[0] }
  // Hooks of the cloud may add documents below them.
  return { ...sent, opts: { childLevel: ALL_LEVELS }, key: uid, user, ...(isOfHook && { isOfHook }) }
}

/** Asks what has become of it. What isn't stored by then never will be under this id. */
export function outcomeCommandOf({ uid, user, body }: Entry): Command {
  const [dna = ''] = Object.keys(body.changed)
  return { id: 'saveOutcome', class: parseDNA(dna).className, key: uid, user }
}

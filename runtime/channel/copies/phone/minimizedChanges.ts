// Makes one change of several that follow each other in the same document, so that less has to leave.

import { isNull } from '../../../../common/values'
import { parseDNA } from '../../../documents/dna'
import type { DocumentJson } from '../../../documents/json/documentJson'
import { asNew } from './outbox'
import type { Entry, EntryBody, Outbox } from './outbox'

/** What may have reached the cloud stays as it is, because it must not be done twice. */
export async function minimizeChanges(outbox: Outbox, user: string): Promise<Record<string, number>> {
  const gone: Record<string, number> = {}
  const open = new Map<string, Entry>()
  for (const entry of await outbox.waiting(user)) {
    const { changed, isList, isSent } = entry.body
    const [[dna, change], ...others] = Object.entries(changed) as [[string, DocumentJson], ...unknown[]]
    if (isList || isSent || others.length > 0) {
      for (const name of Object.keys(changed)) open.delete(name)
      continue
    }
    // The cloud might refuse a record that comes before another one to which it refers.
    for (const [name, { body }] of open)
      if (name !== dna && (refersTo(change, name) || refersTo(body.changed[name]!, dna))) open.delete(name)
    const earlier = open.get(dna)
    const before = earlier?.body.changed[dna]
    open.set(dna, entry)
    if (!earlier || !before || before['@s.deleted'] || change['@s.inserted']) continue
    await outbox.remove(earlier)
    const isNothing = before['@s.inserted'] === true && change['@s.deleted'] === true
    const meanwhile = merged(earlier.body.meanwhile, entry.body.meanwhile)
    const body = {
      ...entry.body,
      isOfHook: earlier.body.isOfHook === true && entry.body.isOfHook === true,
      changed: { [dna]: merge(before, change) },
      ...(meanwhile && { meanwhile }),
    }
    if (isNothing) await outbox.remove(entry)
    else await outbox.update(entry, body)
    if (isNothing) open.delete(dna)
    else open.set(dna, { ...entry, body })
    const { className } = parseDNA(dna)
    gone[className] = (gone[className] ?? 0) + (isNothing ? 2 : 1)
  }
  return gone
}

function refersTo(change: DocumentJson, dna: string): boolean {
  const values = Object.values(change)
  return parseDNA(dna).pks.some((key) => !isNull(key) && values.includes(key))
}

/** What others had written into the properties of one of two changes of the same document. */
function merged(first: EntryBody['meanwhile'], second: EntryBody['meanwhile']): EntryBody['meanwhile'] {
  if (!first || !second) return first ?? second
  const names = new Set([...Object.keys(first), ...Object.keys(second)])
  return Object.fromEntries([...names].map((dna) => [dna, { ...second[dna], ...first[dna] }]))
}

/** The later change with what the first one has begun with. */
function merge(before: DocumentJson, change: DocumentJson): DocumentJson {
  if (before['@s.inserted'] === true) return asNew(change, before['@s.loaded'])
  const originals = (json: DocumentJson) => Object.entries(json).filter(([key]) => key.startsWith('@o.'))
  return { ...change, ...Object.fromEntries([...originals(change), ...originals(before)]) }
}

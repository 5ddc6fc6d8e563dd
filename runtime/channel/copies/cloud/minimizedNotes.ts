// Makes one note of several about the same document, so that phones that come back have less to ask for.

import type { Database } from '../../../database/database'
import { parseDNA } from '../../../documents/dna'
import { BOOKKEEPING_ROW } from '../../messages/messageStore'
import { openMessages } from '../../messages/storedMessages'
import type { SyncDO } from '../../syncDO'
import type { SyncMessage } from '../../types'
import type { Note } from './changeNotes'

/** Gives how many notes have gone of each class. */
export function minimizeNotes(
  { sync, id: handler }: SyncDO,
  database: Database,
): Promise<Record<string, number>> {
  const messages = openMessages(sync, handler, database)
  const gone: Record<string, number> = {}
  /** The last note of each document, and those of them that stand for earlier ones, too. */
  const last = new Map<string, SyncMessage>()
  const merged = new Set<SyncMessage>()
  const take = async (later: SyncMessage): Promise<void> => {
    const { dna, stt } = later.body as Note
    const earlier = last.get(dna)
    last.set(dna, later)
    // Phones that have asked for other topics have to hear of each.
    if (!earlier || stt === 'I' || JSON.stringify(earlier.topics) !== JSON.stringify(later.topics)) return
    await messages.delete({ uid: earlier.uid! })
    merged.delete(earlier)
    merged.add(later)
    later.body = merge(earlier.body as Note, later.body as Note)
    const { className } = parseDNA(dna)
    gone[className] = (gone[className] ?? 0) + 1
  }
  return database.transaction(async () => {
    // Each process of the cloud may do that every night at the same hour.
    await database.lock(`notes of ${handler}`)
    const { settled } = await messages.progress()
    for (let fromId = BOOKKEEPING_ROW + 1; fromId <= settled;) {
      const page = await messages.load({ fromId, toId: settled, top: sync.maxMessages })
      for (const message of page) await take(message)
      fromId = (page.at(-1)?.id ?? settled) + 1
    }
    for (const { id, body } of merged) await messages.update({ id: id!, body })
    return gone
  })
}

/** A document that changes every minute is as a rule the same person's all the time. */
function merge(earlier: Note, later: Note): Note {
  const befores = [earlier.was ?? [], later.was ?? []].flat()
  const was = [...new Map(befores.map((values) => [JSON.stringify(values), values])).values()]
  const stt = earlier.stt === 'I' && later.stt === 'U' ? 'I' : later.stt
  return { ...later, stt, was, isOfHook: earlier.isOfHook === true && later.isOfHook === true }
}

// Deletes the pictures and documents of a record when the record is deleted, and those of its texts.

import type { Collection, Document, SavePhase } from '../../../runtime'
import { RecordFiles } from '../../library/recordFiles'
import type { RecordKind } from '../../library/recordFiles'

/** `testi`: the texts in all languages. They are deleted one by one, so that the files of each are deleted, too. */
export async function deleteTexts(record: Document, phase: SavePhase, testi: Collection): Promise<void> {
  if (phase !== 'beforeSave' || !isGoing(record)) return
  for (const text of Array.from(await testi.load({ reload: true }))) text.deleted = true
}

/** `idApp`: the app whose folder has the files. */
export function deleteFiles(
  record: Document,
  phase: SavePhase,
  kind: RecordKind,
  idApp: string | null | undefined,
  names: readonly (string | null)[],
): void {
  if (phase === 'afterSave' && isGoing(record)) new RecordFiles(record.app, kind, idApp).remove(...names)
}

/**
 * The files that only this text names. One picture may serve all languages, and a copy of the record shows it, too.
 * `columns`: those that the class lacks don't matter.
 */
export async function filesOnlyIn(text: Document, columns: readonly string[]): Promise<string[]> {
  const own = columns.filter((column) => text.schema.columns.has(column))
  const namesIn = (each: Document): string[] =>
    own.flatMap((column) => (each.getColumn(column) as string | null) || [])
  const names = namesIn(text)
  const kept = new Set<string>()
  for (const column of names.length > 0 ? own : [])
    for (const other of await text.class.loadCollection(text.app, { [column]: names }))
      for (const name of namesIn(other)) kept.add(name)
  return names.filter((name) => !kept.has(name))
}

/**
 * Whether a stored record is being deleted. One that was never stored may be a copy, and name the files of its source.
 */
export function isGoing({ deleted, inserted }: Document): boolean {
  return deleted && !inserted
}

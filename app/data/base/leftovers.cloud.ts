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
  const names: string[] = []
  for (const column of own) {
    const name = text.getColumn(column) as string | null
    if (name && !(await isNamed(text, own, name))) names.push(name)
  }
  return names
}

/** One row is enough to know: thousands of texts may show the same picture. */
async function isNamed(text: Document, columns: readonly string[], name: string): Promise<boolean> {
  for (const column of columns) {
    const others = await text.class.loadCollection(text.app, { [column]: name }, { maxRows: 1 })
    if (others.length > 0) return true
  }
  return false
}

/**
 * Whether a stored record is being deleted. One that was never stored may be a copy, and name the files of its source.
 */
export function isGoing({ deleted, inserted }: Document): boolean {
  return deleted && !inserted
}

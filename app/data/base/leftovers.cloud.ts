// Deletes the pictures and documents of a record when the record is deleted, and those of its texts.

import type { Collection, Document, SavePhase } from '../../../runtime'
import { RecordFiles } from '../../library/recordFiles'
import type { RecordKind } from '../../library/recordFiles'

type AppKey = string | null | undefined

/** `testi`: the texts in all languages. They are deleted one by one, so that the files of each are deleted, too. */
export async function deleteTexts(record: Document, phase: SavePhase, testi: Collection): Promise<void> {
  if (phase !== 'beforeSave' || !isGoing(record)) return
  for (const text of Array.from(await testi.load({ reload: true }))) text.deleted = true
}

/**
 * Deletes the files that only this record names. One picture may serve the texts of all languages, and a copy shows it, too.
 * `columns`: those that the class lacks don't matter. `appOf`: gives the app whose folder has the files.
 */
export async function deleteFiles(
  record: Document,
  phase: SavePhase,
  kind: RecordKind,
  columns: readonly string[],
  appOf: () => AppKey | Promise<AppKey>,
): Promise<void> {
  if (phase !== 'afterSave' || !isGoing(record)) return
  const own = columns.filter((column) => record.schema.columns.has(column))
  const names: string[] = []
  for (const column of own) {
    const name = record.getColumn(column) as string | null
    if (name && !(await isNamed(record, own, name))) names.push(name)
  }
  if (names.length > 0) new RecordFiles(record.app, kind, await appOf()).remove(...names)
}

/** One row is enough to know: thousands of texts may show the same picture. */
async function isNamed(record: Document, columns: readonly string[], name: string): Promise<boolean> {
  for (const column of columns) {
    const others = await record.class.loadCollection(record.app, { [column]: name }, { maxRows: 1 })
    if (others.length > 0) return true
  }
  return false
}

/**
 * Whether a stored record is being deleted. One that was never stored may be a copy, and name the files of its source.
 */
function isGoing({ deleted, inserted }: Document): boolean {
  return deleted && !inserted
}

// Records that have pictures or documents: when such a record goes, its files go with it, and those of its texts.

import type { Collection, Document, SavePhase } from '../../runtime'
import { RecordFiles } from '../library/recordFiles'
import type { RecordKind } from '../library/recordFiles'

/** `testi`: in all languages. They are deleted one by one, so that the files of each go too. */
export async function eliminaTesti(record: Document, phase: SavePhase, testi: Collection): Promise<void> {
  if (phase !== 'beforeSave' || !isGoing(record)) return
  for (const text of Array.from(await testi.load({ reload: true }))) text.deleted = true
}

/** `idApp`: in whose folder they lie. */
export function eliminaFile(
  record: Document,
  phase: SavePhase,
  kind: RecordKind,
  idApp: string | null | undefined,
  names: readonly (string | null)[],
): void {
  if (phase === 'afterSave' && isGoing(record)) new RecordFiles(record.app, kind, idApp).remove(...names)
}

/** One that was never stored may still name the files of the record that it was copied from. */
export function isGoing({ deleted, inserted }: Document): boolean {
  return deleted && !inserted
}

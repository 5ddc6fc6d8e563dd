// Keeps records from others while a phone's save changes them.

import { plainText } from '../../../common/texts'
import type { Document } from '../../documents/document'
import { ALL_LEVELS } from '../../documents/levels'
import { lockRows } from '../../documents/saving/statements'
import { ANY_ROW, conditionsFor } from './documentAccess'
import { namedKeys } from './storedRecords'

/**
 * Until a save is stored, nobody else changes what it changes, so that hooks see what they replace. Nor does anybody take a record
 * from its user while he writes below it. Others above aren't kept: operations may write them after what is below.
 *
 * All saves take the records in one order: none waits for another one that waits for it. What stands above comes first, as when an
 * operation of the cloud saves the same documents.
 */
export async function holdRecords(documents: readonly Document[]): Promise<void> {
  const held = new Map<string, Document[]>()
  for (const document of documents) {
    const { app, inserted, schema, class: content } = document
    if (inserted || !schema.dmCode || !document.isModified(isOfUser(document) ? ALL_LEVELS : 0)) continue
    const place = [levelOf(document), schema.dmCode, schema.className].map(plainText).join(' ')
    const rows = namedKeys(document).map((key) => new content(app, key))
    held.set(place, [...(held.get(place) ?? []), ...rows.filter(({ dataStore }) => dataStore)])
  }
  for (const place of [...held.keys()].sort()) await lockRows(held.get(place)!)
}

/** Whether the record itself says who may save it. A company may let the application only read what stands above. */
function isOfUser({ app, schema, dataStore }: Document): boolean {
  const conditions = conditionsFor(app, schema, 'update')
  return !dataStore?.isForeign && conditions.length > 0 && !conditions.includes(ANY_ROW)
}

function levelOf({ parent }: Document): number {
  return parent ? levelOf(parent) + 1 : 0
}

// Brings documents up to date when they come a second time. Nothing of ours needs it yet.

import { isRecord, parseObject } from '../../common/values'
import type { Document } from '../../runtime'

/** Gives a document the values in its newer JSON. They don't count as changes. */
export function copyDocument(oldDoc: Document, newDoc: unknown): void {
  const json = parseObject(newDoc)
  if (!isRecord(json) || json['@s.type'] !== oldDoc.schema.className) return
  const source = oldDoc.class.fromJSON(oldDoc.app, json)
  if (source.getDNA() !== oldDoc.getDNA()) return
  oldDoc.deleted = source.deleted
  for (const { name } of oldDoc.schema.properties) {
    const value = source.getColumn(name)
    if (value === oldDoc.getColumn(name)) continue
    oldDoc.setValue(name, value)
    oldDoc.setOriginalValue(name, value)
  }
}

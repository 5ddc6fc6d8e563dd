// Documents in the form in which a phone keeps their changes, and in which it exchanges them with its own cloud.

import { Document } from '../../documents/document'
import type { DocumentJson } from '../../documents/json/documentJson'
import type { Session } from '../../session/session'

const WHOLE = { skipStatus: false, skipType: false, skipOriginals: false, skipNulls: false, childLevel: 0 }

/** The document with what it held before. */
export function changeOf(document: Document): DocumentJson {
  return document.intoJSON(WHOLE)
}

/** A document as this phone or its cloud has written it. */
export function readOwn(session: Session, json: unknown): Document {
  return Document.fromJSON(session, json, { source: 'own' })
}

export function isSame(one: unknown, other: unknown): boolean {
  return JSON.stringify(one ?? null) === JSON.stringify(other ?? null)
}

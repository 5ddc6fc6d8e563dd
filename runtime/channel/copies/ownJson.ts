// Documents in the form in which a phone keeps their changes, and in which it exchanges them with its own cloud.

import { isNull } from '../../../common/values'
import { parseDNA } from '../../documents/dna'
import { Document } from '../../documents/document'
import { findDocumentClass } from '../../documents/documentClasses'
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

/** The names of the changed documents, and those that they had before their keys were changed. */
export function namesIn(session: Session, changed: Readonly<Record<string, DocumentJson>>): string[] {
  return Object.entries(changed).flatMap(([dna, change]) => {
    const keys = findDocumentClass(session.application, parseDNA(dna).className)?.schema.keys ?? []
    if (keys.every(({ name }) => isNull(change[`@o.${name}`]))) return dna
    const former = readOwn(session, change)
    for (const { name } of keys) former.assignValue(name, former.getOriginalValue(name), false)
    return [dna, former.getDNA()]
  })
}

export function isSame(one: unknown, other: unknown): boolean {
  return JSON.stringify(one ?? null) === JSON.stringify(other ?? null)
}

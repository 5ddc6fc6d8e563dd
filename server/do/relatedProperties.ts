// Related documents, and the properties that are read through them: when the key changes that leads to a document, the
// properties follow.

import { compareValues, isNull } from '../../common/values'
import { toError } from '../session/exceptions'
import { inBackground } from '../session/inBackground'
import type { Document } from './document'
import type { DocumentClass } from './documentClass'
import { findDocumentClass } from './documentClasses'
import type { DocumentLoadOptions } from './documentLoading'
import type { DocumentProperty } from './documentProperty'
import type { RelatedDocDefinition } from './documentSchema'

/** The document that the first relation to the class leads to, and from there on through further classes. */
export async function getRelated(
  document: Document,
  classes: readonly DocumentClass[],
  given: DocumentLoadOptions,
): Promise<Document | null> {
  const options = { cache: true, dataStore: document.dataStore, ...given }
  let related: Document | null = document
  try {
    for (const { schema } of classes) {
      const relation: RelatedDocDefinition | undefined = related.schema.relatedDocs.find(
        (known) => known.class === schema.className,
      )
      related = relation ? await loadRelated(related, relation, options) : null
      if (!related) return null
    }
    return related
  } catch (thrown) {
    warn(document, thrown)
    return null
  }
}

/** Starts to bring properties up to date, if the changed one is a key that leads to some. */
export function refreshRelated(document: Document, name: string): void {
  const { schema, dataStore: store } = document
  if (!schema.hasRelated || !schema.columns.get(name)?.fk || document.isSynchronizing()) return
  const refresh = () => inBackground(document.app, () => document.updateRelatedProperties(name))
  // Nobody waits for it, so it is no part of a transaction, and doesn't see before its end what that has written.
  if (store?.isInTransaction()) store.onTransactionEnd(refresh)
  else refresh()
}

/** `key`: the property that has changed; without it all keys. */
export async function updateRelatedProperties(document: Document, key?: string): Promise<void> {
  const { properties, relatedDocs } = document.schema
  const pending = new Set(properties.filter(({ relatedDoc }) => relatedDoc !== undefined))
  if (document.isSynchronizing()) return
  const changed = relatedDocs.filter(({ fks }) => key === undefined || fks.includes(key))
  await Promise.all(
    changed.map((relation) => {
      const keyValues = relation.fks.map((name) => document.getColumn(name))
      // A key that changes while its document loads has an answer of its own on the way.
      const isCurrent = () =>
        relation.fks.every((name, i) => compareValues(document.getColumn(name), keyValues[i]))
      return follow({ document, pending, isCurrent }, document, [relation])
    }),
  )
}

interface Refresh {
  readonly document: Document
  /** What is still to be read. */
  readonly pending: Set<DocumentProperty>
  isCurrent(): boolean
}

/** Goes from relation to relation as long as one leads to a property that is still to be read. */
async function follow(
  refresh: Refresh,
  base: Document,
  relations: readonly RelatedDocDefinition[],
): Promise<void> {
  const { document, pending } = refresh
  const isWanted = ({ name }: RelatedDocDefinition) =>
    [...pending].some(({ relatedDoc }) => relatedDoc === name)
  for (const relation of relations.filter(isWanted)) {
    try {
      const found = await loadRelated(base, relation, { cache: true, dataStore: document.dataStore })
      if (!refresh.isCurrent()) return
      const related = found ?? blank(document, relation)
      if (!related) continue
      takeValues(refresh, relation, related)
      await follow(refresh, related, related.schema.relatedDocs)
    } catch (thrown) {
      // The old values are better than none.
      warn(document, thrown)
    }
  }
}

function takeValues({ document, pending }: Refresh, relation: RelatedDocDefinition, related: Document): void {
  for (const property of pending) {
    if (property.relatedDoc !== relation.name) continue
    pending.delete(property)
    const source = related.schema.properties.find(({ dmCode }) => dmCode === property.dmCode)
    if (!source) continue
    const value = related.getColumn(source.name) ?? null
    document.setValue(property.name, value, false)
    // It is no change of this document.
    document.setOriginalValue(property.name, value)
  }
}

async function loadRelated(
  document: Document,
  relation: RelatedDocDefinition,
  options: DocumentLoadOptions,
): Promise<Document | null> {
  const related = blank(document, relation)
  if (!related || relation.fks.some((name) => isNull(document.getColumn(name)))) return null
  for (const [i, name] of relation.fks.entries())
    related.assignValue(relation.pks[i]!, document.getColumn(name))
  await related.load(options)
  return related.loaded ? related : null
}

function blank({ app }: Document, relation: RelatedDocDefinition): Document | undefined {
  const RelatedClass = findDocumentClass(app.application, relation.class)
  return RelatedClass && new RelatedClass(app)
}

function warn({ app }: Document, thrown: unknown): void {
  app.dttobj.addWarning('', `A related document could not be loaded: ${toError(thrown).message}`)
}

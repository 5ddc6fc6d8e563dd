// Reads properties that come from related documents. When a key changes, the properties that depend on it are read
// anew.

import { compareValues, isNull } from '../../../common/values'
import { toError } from '../../errors/exceptions'
import { inBackground } from '../../errors/inBackground'
import type { Document } from '../document'
import type { DocumentClass } from '../documentClass'
import { findDocumentClass } from '../documentClasses'
import type { DocumentLoadOptions } from './documentLoading'
import type { DocumentProperty } from '../documentProperty'
import type { RelatedDocDefinition } from '../documentSchema'

/** The document that the first relation to the class leads to. With further classes the way goes on from there. */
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
      if (!relation)
        warn(document, new Error(`${related.schema.className} has no relation to ${schema.className}`))
      related = relation ? await loadRelated(related, relation, options) : null
      if (!related) return null
    }
    return related
  } catch (thrown) {
    warn(document, thrown)
    return null
  }
}

/** Starts to read the properties that depend on the changed one, if it is the key of a relation. */
export function refreshRelated(document: Document, name: string): void {
  const { schema, dataStore: store } = document
  if (!schema.hasRelated || !schema.columns.get(name)?.fk || document.isSynchronizing()) return
  const refresh = () => inBackground(document.app, () => document.updateRelatedProperties(name))
  // Nobody waits for this reading, so it runs outside the transaction. Only after its end can it see what was written.
  if (store?.isInTransaction()) store.onTransactionEnd(refresh)
  else refresh()
}

/** `key`: the property that has changed. Without it all related properties are read. */
export async function updateRelatedProperties(document: Document, key?: string): Promise<void> {
  const { properties, relatedDocs } = document.schema
  const pending = new Set(properties.filter(({ relatedDoc }) => relatedDoc !== undefined))
  if (document.isSynchronizing()) return
  const changed = relatedDocs.filter(({ fks }) => key === undefined || fks.includes(key))
  await Promise.all(
    changed.map((relation) => {
      const keyValues = relation.fks.map((name) => document.getColumn(name))
      // If the key changes again while its document loads, that change starts a reading of its own.
      const isCurrent = () =>
        relation.fks.every((name, i) => compareValues(document.getColumn(name), keyValues[i]))
      return follow({ document, pending, isCurrent }, document, [relation])
    }),
  )
}

interface Refresh {
  readonly document: Document
  /** The properties that are still to be read. */
  readonly pending: Set<DocumentProperty>
  isCurrent(): boolean
}

/** Goes from relation to relation as long as one of them leads to a property that is still to be read. */
async function follow(
  refresh: Refresh,
  base: Document,
  relations: readonly RelatedDocDefinition[],
): Promise<void> {
  const { document, pending } = refresh
  const isWanted = ({ name }: RelatedDocDefinition) =>
    [...pending].some(({ relatedDoc }) => relatedDoc === name)
  for (const relation of relations) {
    // An earlier relation may have brought it: the same name can lead to a record and to its language view.
    if (!isWanted(relation)) continue
    try {
      const found = await loadRelated(base, relation, { cache: true, dataStore: document.dataStore })
      if (!refresh.isCurrent()) return
      const related = found ?? blank(document, relation)
      if (!related) continue
      takeValues(refresh, relation, related)
      await follow(refresh, related, related.schema.relatedDocs)
    } catch (thrown) {
      // The old values stay: they are better than none.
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
    // The new value doesn't count as a change of this document.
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

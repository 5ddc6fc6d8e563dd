// Copies of documents, and values that pass from one copy to another.

import { generateUID } from '../../../common/ids'
import { cloneObject, compareValues } from '../../../common/values'
import { inBackground } from '../../errors/inBackground'
import { hasKeys } from '../dna'
import { childCollections } from './childCollections'
import { connect } from './ownership'
import type { Document } from '../document'
import type { DocumentProperty } from '../documentProperty'
import type { Edits } from '../saving/edits'
import { ALL_LEVELS } from '../levels'

export interface CopyFromOptions {
  childLevel?: number
  /** The source isn't needed afterwards, so its values and children move over instead of being copied. */
  fickle?: boolean
  /** What the user has done to the document since the source was made. It is kept. */
  edits?: Edits | undefined
}

export interface ApplyOptions {
  childLevel?: number
  /** Properties that the new document doesn't have stay as they are. */
  patch?: boolean
}

/** Brings the document to the state of the other one: values, changes, errors and children. */
export function copyFrom(document: Document, source: Document, options: CopyFromOptions): void {
  if (!options.fickle) {
    copyState(document, source, options)
    return
  }
  // The source was just read from the database. Hooks must not take that for changes.
  document.stopEvents()
  try {
    copyState(document, source, options)
  } finally {
    document.startEvents()
  }
}

function copyState(document: Document, source: Document, options: CopyFromOptions): void {
  const { childLevel = ALL_LEVELS, fickle = false, edits } = options
  if (source.intProps.isSent) document.intProps.isSent = true
  // Most documents come from a load, which has only values to give.
  const isPlain = fickle && !edits && hasOnlyValues(source) && hasOnlyValues(document)
  for (const property of document.schema.properties) {
    const { name } = property
    if (isPlain) {
      document.values[name] = source.values[name]
      continue
    }
    const value = source.getColumn(name)
    const before = document.getColumn(name)
    document.assignValue(name, fickle ? value : copyValue(property, value), false)
    // Hooks of the save may have changed the value.
    if (edits && !compareValues(before, value)) document.updateUI((row) => row.updateElement())
    document.setOriginalValue(name, source.getOriginalValue(name))
    document.setError(source.getError(name), name)
  }
  document.setError(source.rowError)
  document.updated = source.updated
  document.inserted = source.inserted
  document.deleted = source.deleted
  document.intProps.isGone = source.intProps.isGone
  if (!edits) {
    // While a save runs, filters of a list may hide and show rows.
    document.hidden = source.hidden
    document.updateUI((row) => row.updateElement())
  }
  document.loaded = source.loaded
  if (childLevel <= 0) return
  for (const [collection, { name }] of childCollections(source))
    document.getColl(name).copyFromCollection(collection, { ...options, childLevel: childLevel - 1 })
}

function hasOnlyValues({ updated, columnsErrors }: Document): boolean {
  return !updated && columnsErrors.size === 0
}

/** Copies dates and bytes. Other objects, such as documents, are shared. */
function copyValue({ datatype }: DocumentProperty, value: unknown): unknown {
  if (value instanceof Date || datatype === 'j') return cloneObject(value)
  if (Array.isArray(value)) return [...(value as unknown[])]
  return value instanceof Uint8Array ? value.slice() : value
}

export function clone(document: Document, childLevel: number): Document {
  const copy = new document.class(document.app)
  copy.copyFrom(document, { childLevel })
  return copy
}

/** A new document like this one, with new keys where the classes let the runtime make them. */
export function duplicate(document: Document, childLevel: number): Document {
  const copy = document.clone(childLevel)
  makeNew(copy, document, { childLevel, given: [], copied: new Map() })
  return copy
}

interface CopyProgress {
  readonly childLevel: number
  /** Properties whose values the parent gives. */
  readonly given: readonly string[]
  /** The copies of stored records, by the originals. Several collections of a document may show the same ones. */
  readonly copied: Map<string, Document>
}

function makeNew(copy: Document, source: Document, { childLevel, given, copied }: CopyProgress): void {
  const originals = childLevel > 0 ? originalsBelow(copy, source) : undefined
  // The copy isn't in the database yet. A save must not write to the record of its source.
  copy.loaded = false
  copy.inserted = true
  for (const { name, datatype, maxlength = 36 } of copy.schema.keys) {
    if (given.includes(name)) continue
    const key = datatype === 'id' ? generateUID(maxlength) : undefined
    if (key || datatype === 'ai') copy.setValue(name, key)
  }
  copy.reconnectFK(0)
  // With the source's key, a save would count as one of the source's record.
  copy.originalValues = undefined
  if (copy.onDuplicate) inBackground(copy.app, () => copy.onDuplicate?.(source))
  if (!originals) return
  for (const [collection, definition] of childCollections(copy)) {
    const { fks, query } = definition
    for (const child of Array.from(collection)) {
      // Hooks may just have added some.
      const original = originals.get(child) ?? child
      if (original.loaded && hasKeys(original)) {
        const dna = original.getDNA()
        const known = copied.get(dna)
        if (known) connect(known, copy, definition)
        // Where only a query names the parent, the new record would belong to the old one.
        if (known || (query && fks.length === 0)) {
          collection.remove(child)
          continue
        }
        copied.set(dna, child)
      }
      makeNew(child, original, { childLevel: childLevel - 1, given: fks, copied })
    }
  }
}

/** The documents of which those in the copy's collections are copies. */
function originalsBelow(copy: Document, source: Document): ReadonlyMap<Document, Document | undefined> {
  const pairs = childCollections(copy).flatMap(([collection, { name }]) => {
    const sources = [...source.getColl(name)]
    return Array.from(collection, (child, i) => [child, sources[i]] as const)
  })
  return new Map(pairs)
}

/** Gives the document the values of the new one. Its original values stay, so that a save writes the difference. */
export function applyChanges(document: Document, changed: Document, options: ApplyOptions): void {
  const { childLevel = ALL_LEVELS, patch = false } = options
  if (changed.intProps.isSent) document.intProps.isSent = true
  for (const { name } of document.schema.properties) {
    const value = changed.getColumn(name)
    if (value !== undefined || !patch) document.setValue(name, value)
  }
  if (childLevel <= 0) return
  const below = { childLevel: childLevel - 1, patch }
  for (const { name } of document.schema.collections) {
    const collection = document.getColl(name)
    const known = new Map(
      [...collection].filter((child) => !child.inserted).map((child) => [child.getDNA(), child]),
    )
    for (const child of Array.from(changed.getColl(name))) {
      const dna = child.getDNA()
      const match = known.get(dna)
      known.delete(dna)
      if (match) match.applyChanges(child, below)
      else {
        child.setInserted(true, childLevel - 1)
        collection.add(child, { takeOwnership: true })
      }
    }
    if (!patch) for (const child of known.values()) child.setDeleted(true, childLevel - 1)
  }
}

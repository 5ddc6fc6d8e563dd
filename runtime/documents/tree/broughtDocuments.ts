// A collection gets documents that a load, an answer of the cloud or a copy has brought. Where it has one of them already, its
// object stays and takes the new values, so that whoever holds or shows it goes on with it.

import type { Collection } from '../collection'
import type { Document } from '../document'
import { hasKeys } from '../dna'
import { ALL_LEVELS } from '../levels'
import type { Edits } from '../saving/edits'
import type { CopyFromOptions } from './documentCopies'
import { sortOthers } from './linkedMaps'

/**
 * Gives the collection these documents, in their order. Where it has one of them already, its object stays and takes
 * the new values.
 */
export function bringTo(
  collection: Collection,
  documents: Iterable<Document>,
  { childLevel = ALL_LEVELS, fickle = false, edits = answeredEdits(collection) }: CopyFromOptions = {},
): void {
  const present = new Set([...collection].map(({ document }) => document))
  const held = edits?.heldBy(collection) ?? present
  const copies = [...documents]
  const known = new KnownDocuments(copies, held, present, edits)
  const wanted: Document[] = []
  for (const document of copies) {
    const match = known.take(document)
    if (match) match.copyFrom(document, { childLevel, fickle, edits })
    // The collection that has the document is thrown away, so nobody there needs to hear of it.
    else if (fickle) document.collection = undefined
    // What the user has moved or removed since the save began stays where it is.
    if (!match || present.has(match) || !held.has(match))
      wanted.push(match ?? (fickle ? document : document.clone(childLevel)))
  }
  const kept = new Set(wanted)
  for (const row of Array.from(collection))
    if (held.has(row.document) && !kept.has(row.document)) collection.remove(row)
  place(collection, wanted, kept)
  // After a save, everything stays where the user sees it.
  if (!edits) sortOthers(collection)
  collection.updateUI((map) => map.updatePageLimit())
}

/** What the user has changed since the save began whose answer is being read. */
export function answeredEdits({ parent, edits }: Collection): Edits | undefined {
  return parent ? [...(parent.intProps.edits ?? [])].find(({ awaitsAnswer }) => awaitsAnswer) : edits
}

/** Finds the documents that others are copies of. */
class KnownDocuments {
  /**
   * New documents that come back from the cloud with the places that they were sent with. Their keys may be new, and those that
   * they had may be others' now.
   */
  private readonly byPlace: Map<number | undefined, Document>
  private readonly byKey: Map<string, Document>
  /** New documents whose keys the database makes. A service gives them in the order in which they were sent. */
  private readonly numbered: Set<Document>

  /** `held`: what the collection had when the save began. The answer knows of nothing else. */
  constructor(
    copies: readonly Document[],
    held: Iterable<Document>,
    present: Iterable<Document>,
    edits: Edits | undefined,
  ) {
    const places = new Set(copies.flatMap(({ intProps: { place } }) => place ?? []))
    const isNew = (each: Document): boolean => edits?.awaitsAnswer === true && each.inserted
    const isPlaced = (each: Document): boolean => isNew(each) && places.has(each.intProps.place ?? -1)
    const isNumbered = (each: Document): boolean => isNew(each) && !hasKeys(each)
    const keyed = [...held, ...present].filter((each) => !isPlaced(each) && !isNumbered(each))
    this.byPlace = new Map([...held].filter(isPlaced).map((each) => [each.intProps.place, each]))
    this.byKey = new Map(keyed.map((each) => [edits?.getDNA(each) ?? each.getDNA(), each]))
    // What has no place in an answer with places was added by the cloud.
    const unplaced = places.size > 0 ? [] : [...held]
    this.numbered = new Set(unplaced.filter((each) => isNumbered(each) && !edits?.wasDeleted(each)))
  }

  /** Gives each document only once. */
  take(copy: Document): Document | undefined {
    const { original, place } = copy.intProps
    const dna = copy.getDNA()
    const [next] = this.numbered
    const found = original ?? this.byPlace.get(place) ?? this.byKey.get(dna) ?? next
    this.byKey.delete(dna)
    if (found) this.numbered.delete(found)
    return found
  }
}

/** Puts the documents into their order. All others keep their places. */
function place(collection: Collection, documents: readonly Document[], placed: ReadonlySet<Document>): void {
  const { rows } = collection
  const isOther = (row: Document | undefined) => row !== undefined && !placed.has(row.document)
  let index = 0
  for (const document of documents) {
    while (isOther(rows[index])) index++
    if (rows[index]?.document !== document)
      collection.add(document, { takeOwnership: true, ...(index < collection.length ? { index } : {}) })
    index++
  }
}

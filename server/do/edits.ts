// A save takes documents as they are when it begins, and their user goes on working. What is done to them from then on is
// noted here, and put back as a new change on top of what the save has brought.

import type { Database } from '../database/database'
import { childCollections, childDocuments, withDescendants } from './childCollections'
import type { Collection } from './collection'
import type { Document } from './document'
import { heldDocuments } from './documentTree'
import { ALL_LEVELS } from './levels'
import { Refusal } from './refusal'

interface Taken {
  readonly dna: string
  /** Where the document belonged, and what it was. */
  readonly collection: Collection | undefined
  readonly wasNew: boolean
  readonly wasDeleted: boolean
  /** The save reaches it, and not only what stands above it. */
  readonly isSaved: boolean
  /** What has been done to it since. */
  readonly values: Map<string, unknown>
  deleted?: boolean
}

/** A save here, one on the cloud, whose answer is read into the documents, or one that may still be undone. */
type Purpose = 'save' | 'remoteSave' | 'undo'

const NOTHING: ReadonlySet<Document> = new Set()

export class Edits {
  private readonly taken = new Map<Document, Taken>()
  private readonly lists = new Map<Collection, ReadonlySet<Document>>()
  /** The save has ended, and nobody knows yet whether it is stored. */
  isOpen = false
  private tellEnd = (): void => {}
  private readonly ended = new Promise<void>((resolve) => (this.tellEnd = resolve))

  /** `childLevel`: levels of children that the save reaches. */
  constructor(
    private readonly roots: readonly Document[],
    childLevel: number,
    readonly purpose: Purpose,
  ) {
    // Another save may have taken one before it was moved here.
    const taken = purpose === 'undo' ? [] : roots.flatMap((root) => withDescendants(root, childLevel))
    if (taken.some(isTaken)) throw new Refusal()
    for (const root of roots) this.take(root, childLevel)
  }

  private take(document: Document, childLevel: number): void {
    if (this.taken.has(document)) return
    const { collection, inserted: wasNew, deleted: wasDeleted, intProps } = document
    const isSaved = childLevel >= 0
    this.taken.set(document, {
      dna: document.getDNA(),
      collection,
      wasNew,
      wasDeleted,
      isSaved,
      values: new Map(),
    })
    ;(intProps.edits ??= new Set()).add(this)
    for (const held of heldDocuments(document)) this.take(held, -1)
    for (const [children] of childCollections(document)) {
      const own = [...children].filter((child) => child.collection === children)
      this.takeList(children, own)
      for (const child of own) this.take(child, childLevel - 1)
    }
  }

  takeList(list: Collection, rows: Iterable<Document>): void {
    this.lists.set(list, new Set([...rows].map(({ document }) => document)))
  }

  isSaving(document: Document): boolean {
    return this.purpose !== 'undo' && !this.isOpen && this.taken.get(document)?.isSaved === true
  }

  /** What the collection held when the save began. One that didn't exist yet held nothing. */
  heldBy(collection: Collection): ReadonlySet<Document> {
    return this.lists.get(collection) ?? NOTHING
  }

  /** The identity that the document had then; its user may change a key. */
  getDNA(document: Document): string | undefined {
    return this.taken.get(document)?.dna
  }

  wasDeleted(document: Document): boolean {
    return this.taken.get(document)?.wasDeleted === true
  }

  /** Documents that the save reaches and that stand elsewhere now, without what stands below them. */
  listMovedAway(): Document[] {
    const present = new Set(this.roots.flatMap((root) => withDescendants(root, ALL_LEVELS)))
    const away = [...this.taken].flatMap(([document, { isSaved }]) =>
      isSaved && !present.has(document) ? [document] : [],
    )
    return away.filter(({ parent }) => !parent || !away.includes(parent))
  }

  noteValue(document: Document, name: string): void {
    this.taken.get(document)?.values.set(name, document.getColumn(name))
  }

  noteDeleted(document: Document): void {
    const taken = this.taken.get(document)
    if (taken) taken.deleted = document.deleted
  }

  /** Waits until a save that may still be undone is, or isn't any more. */
  async outlast(): Promise<void> {
    if (this.purpose === 'undo') await this.ended
  }

  /** Nothing has come over the documents. */
  end(): void {
    this.tellEnd()
    for (const { intProps } of this.taken.keys()) intProps.edits?.delete(this)
    for (const list of this.lists.keys()) if (list.edits === this) list.edits = undefined
  }

  /** `isStored`: the documents are in the database as the save took them. */
  putBack(isStored: boolean): void {
    this.end()
    if (isStored)
      for (const [document, taken] of this.taken) if (taken.isSaved) this.markStored(document, taken)
    for (const [document, taken] of this.taken) {
      document.stopEvents()
      try {
        for (const [name, value] of taken.values) document.setValue(name, value, false)
        if (taken.deleted !== undefined) document.deleted = taken.deleted
        if (isStored) followRecord(document, taken)
        if (taken.deleted) this.deleteNews(document)
      } finally {
        document.startEvents()
      }
    }
  }

  /** What the save has brought below a document that the user has deleted goes with it. */
  private deleteNews(document: Document): void {
    for (const child of childDocuments(document))
      if (!this.taken.has(child) && !child.inserted) child.setDeleted(true)
  }

  private markStored(document: Document, { collection }: Taken): void {
    document.setOriginal({ childLevel: 0, updateRelatedProperties: true })
    if (document.collection !== collection) {
      document.intProps.oldCollection = collection
      document.intProps.oldParent = collection?.parent
    }
    // A list here drops its own when it is saved as a whole.
    if (document.deleted && (this.purpose === 'remoteSave' || !this.roots.includes(document)))
      document.collection?.remove(document)
  }
}

/** What the user has done may not fit the record that is there now, or isn't any more. */
function followRecord(document: Document, { collection, wasNew, wasDeleted, deleted }: Taken): void {
  if (wasDeleted && deleted === false) {
    if (!document.collection) collection?.add(document, { takeOwnership: true })
    document.loaded = false
    document.setInserted(true)
  } else if (wasNew && !document.deleted && collection?.parent && !document.collection) {
    // A new document that was thrown away has been stored meanwhile.
    collection.add(document, { takeOwnership: true })
    document.deleted = true
  }
}

/** By a save of its own, or by one of what holds it. */
export function isBeingSaved(document: Document): boolean {
  return document.intProps.savingLevel !== undefined || isTaken(document)
}

/**
 * What was saved in a transaction that is still open may be undone. Only who is part of it can build on that; others wait.
 */
export async function outlastTransactions(
  documents: readonly Document[],
  store: Database | undefined,
): Promise<void> {
  if (store?.isInTransaction()) return
  for (const { intProps } of documents) for (const edits of intProps.edits ?? []) await edits.outlast()
}

function isTaken(document: Document): boolean {
  return [...(document.intProps.edits ?? [])].some((edits) => edits.isSaving(document))
}

/** A change of the user, who may be working on while saves run. */
export function noteDeleted(document: Document): void {
  for (const edits of document.intProps.edits ?? []) edits.noteDeleted(document)
}

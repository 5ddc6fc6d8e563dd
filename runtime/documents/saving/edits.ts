// What a user does to documents while they are being saved. A save writes the documents as they are when it begins.
// Later changes are noted here, and put back as new changes once the save has ended.

import { childCollections, childDocuments, withDescendants } from '../tree/childCollections'
import type { Collection } from '../collection'
import type { Document } from '../document'
import { heldDocuments } from '../tree/documentTree'
import { ALL_LEVELS } from '../levels'
import { Refusal } from './refusal'
import type { RunningSave } from './runningSaves'

interface Taken {
  readonly dna: string
  /** The collection that the document belonged to, and the state that it had. */
  readonly collection: Collection | undefined
  readonly wasNew: boolean
  readonly wasDeleted: boolean
  /** The save writes the document itself, and not only documents below it. */
  readonly isSaved: boolean
  /** What the user has changed since the save began. `before`: what is stored, as far as the document has heard of it. */
  readonly values: Map<string, { readonly before: unknown; readonly now: unknown }>
  deleted?: boolean
  /** It is stored, whatever becomes of the rest of the save. */
  isStored?: boolean
}

const NOTHING: ReadonlySet<Document> = new Set()
/** In place of levels: the save doesn't write the document. What its user does is noted all the same. */
export const ONLY_NOTES = -1

export class Edits {
  readonly roots: ReadonlySet<Document>
  private readonly taken = new Map<Document, Taken>()
  private readonly endStoring: (() => void)[] = []
  private readonly lists = new Map<Collection, ReadonlySet<Document>>()

  /** `childLevel`: levels of children that the save writes. */
  constructor(
    roots: Iterable<Document>,
    childLevel: number,
    public save: RunningSave,
  ) {
    // A list may show documents of another one.
    this.roots = new Set(Array.from(roots, ({ document }) => document))
    // Another save may have taken a document before it was moved here.
    for (const root of this.roots) if (withDescendants(root, childLevel).some(isTaken)) throw new Refusal()
    for (const root of this.roots) this.take(root, childLevel)
  }

  private take(document: Document, childLevel: number): void {
    if (this.taken.has(document)) return
    const { collection, inserted: wasNew, deleted: wasDeleted, intProps } = document
    const isSaved = childLevel >= 0
    if (isSaved && (wasNew || wasDeleted || document.updated) && document.datamap)
      this.endStoring.push(document.datamap.ownChanges.begin())
    this.taken.set(document, {
      dna: document.getDNA(),
      collection,
      wasNew,
      wasDeleted,
      isSaved,
      values: new Map(),
    })
    ;(intProps.edits ??= new Set()).add(this)
    for (const held of heldDocuments(document)) this.take(held, ONLY_NOTES)
    for (const [children] of childCollections(document)) {
      const own = [...children].filter((child) => child.collection === children)
      this.takeList(children, own)
      for (const child of own) this.take(child, childLevel - 1)
    }
  }

  takeList(list: Collection, rows: Iterable<Document>): void {
    this.lists.set(list, new Set([...rows].map(({ document }) => document)))
  }

  /** An answer is read into all documents, also into those that the save hasn't reached. */
  isSaving(document: Document): boolean {
    const taken = this.taken.get(document)
    return taken !== undefined && (this.awaitsAnswer || (taken.isSaved && this.save.stage !== 'over'))
  }

  /** Whether the documents take what the cloud, or a service, answers to the save. */
  get awaitsAnswer(): boolean {
    return this.save.stage === 'sending'
  }

  /** The documents that the collection held when the save began. */
  heldBy(collection: Collection): ReadonlySet<Document> {
    return this.lists.get(collection) ?? NOTHING
  }

  /** The document's identity when the save began. The user may have changed a key since. */
  getDNA(document: Document): string | undefined {
    return this.taken.get(document)?.dna
  }

  wasDeleted(document: Document): boolean {
    return this.taken.get(document)?.wasDeleted === true
  }

  /** Documents of the save that the user has moved elsewhere since, without their children. */
  listMovedAway(): Document[] {
    const present = new Set([...this.roots].flatMap((root) => withDescendants(root, ALL_LEVELS)))
    const away = [...this.taken].flatMap(([document, { isSaved }]) =>
      isSaved && !present.has(document) ? [document] : [],
    )
    return away.filter(({ parent }) => !parent || !away.includes(parent))
  }

  noteValue(document: Document, name: string, before: unknown): void {
    const values = this.taken.get(document)?.values
    values?.set(name, { before, ...values.get(name), now: document.getColumn(name) })
  }

  /** The document has got other values, such as those of the cloud's answer. */
  noteRead(document: Document): void {
    const values = this.taken.get(document)?.values
    for (const [name, { now }] of values ?? []) values!.set(name, { before: document.getColumn(name), now })
  }

  noteDeleted(document: Document): void {
    const taken = this.taken.get(document)
    if (taken) taken.deleted = document.deleted
  }

  noteStored(document: Document): void {
    const taken = this.taken.get(document)
    if (taken && this.awaitsAnswer) taken.isStored = true
  }

  /** Ends the save without putting anything back: it has changed nothing in the documents. */
  end(): void {
    this.save.end()
    for (const end of this.endStoring.splice(0)) end()
    for (const { intProps } of this.taken.keys()) intProps.edits?.delete(this)
    for (const list of this.lists.keys()) if (list.edits === this) list.edits = undefined
  }

  /** `isStored`: the documents are in the database as they were when the save began. */
  putBack(isStored: boolean): void {
    for (const taken of this.taken.values()) taken.isStored ??= isStored
    const stored = [...this.taken].filter(([, taken]) => taken.isStored && taken.isSaved)
    // Not all have got an answer.
    if (this.awaitsAnswer) for (const [document, taken] of stored) takeBack(document, taken)
    this.end()
    for (const [document, taken] of stored) this.markStored(document, taken)
    for (const [document, taken] of this.taken) {
      document.stopEvents()
      try {
        for (const [name, { now }] of taken.values) document.setValue(name, now, false)
        if (taken.deleted !== undefined) document.deleted = taken.deleted
        if (taken.isStored) followRecord(document, taken)
        if (taken.deleted) this.deleteNews(document)
      } finally {
        document.startEvents()
      }
    }
  }

  /** The user has deleted a document. What the save has added below it goes, too. */
  private deleteNews(document: Document): void {
    for (const child of childDocuments(document))
      if (!this.taken.has(child) && !child.inserted) child.setDeleted(true)
  }

  private markStored(document: Document, { collection }: Taken): void {
    document.intProps.isGone = document.deleted
    document.setOriginal({ childLevel: 0, updateRelatedProperties: true })
    if (document.collection !== collection) {
      document.intProps.oldCollection = collection
      document.intProps.oldParent = collection?.parent
    }
    // Whoever saves the roots knows from which lists they go.
    if (document.deleted && !this.roots.has(document)) document.collection?.remove(document)
  }
}

/** Without an answer, the document still has the user's changes. They would count as stored. */
function takeBack(document: Document, { values, deleted, wasDeleted }: Taken): void {
  for (const [name, { before }] of values) document.assignValue(name, before, false)
  if (!deleted || wasDeleted) return
  document.stopEvents()
  document.deleted = false
  document.startEvents()
}

/** Makes the user's changes fit the record, which the save may have made or deleted. */
function followRecord(document: Document, { collection, wasNew, wasDeleted, deleted }: Taken): void {
  if (wasDeleted && deleted === false) {
    if (!document.collection) collection?.add(document, { takeOwnership: true })
    document.loaded = false
    document.setInserted(true)
  } else if (wasNew && !document.deleted && collection?.parent && !document.collection) {
    // The user has thrown away a new document, but the save has stored it meanwhile. Or a hook has deleted it: so the phone that has
    // sent it is told.
    collection.add(document, { takeOwnership: true })
    document.deleted = true
  }
}

function isTaken(document: Document): boolean {
  return [...(document.intProps.edits ?? [])].some((edits) => edits.isSaving(document))
}

/** Notes that a service has stored the document. Others of the same save may yet fail, and must not bring it again. */
export function noteStored(document: Document): void {
  for (const edits of document.intProps.edits ?? []) edits.noteStored(document)
}

/** Notes that the user has deleted the document, for saves that are running. */
export function noteDeleted(document: Document): void {
  for (const edits of document.intProps.edits ?? []) edits.noteDeleted(document)
}

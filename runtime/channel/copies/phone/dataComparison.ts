// Compares documents that the cloud has sent with those on the phone. Both are sorted by their keys, so going through
// both once finds all differences.

import { dataMapLists } from '../../../values/runtime'
import type { RowValues } from '../../../dataMaps/dataRow'
import { Collection } from '../../../documents/collection'
import type { Document } from '../../../documents/document'
import type { DocumentClass } from '../../../documents/documentClass'
import type { Session } from '../../../session/session'

/** The state of a comparison. It is passed on from one package of a class to the next. */
export interface ComparisonOptions {
  class: DocumentClass
  /** What the phone would have to insert, update and delete. */
  dataDiff?: Collection
  /** How far the phone's documents of the class have been compared. */
  lDM?: LocalDocuments | undefined
}

/** `pageSize`: the number of documents in a full package. */
export async function compareData(
  session: Session,
  received: Collection,
  pageSize: number,
  options: ComparisonOptions,
): Promise<void> {
  const differences = (options.dataDiff ??= new Collection(session))
  const local = (options.lDM ??= new LocalDocuments(session, options.class, pageSize))
  const isLast = received.length !== pageSize || received.partial === false
  const sent = [...received]
  for (;;) {
    const [theirs] = sent
    // The next package may continue after the last document of this one.
    if (!theirs && !isLast) break
    const ours = await local.current()
    if (!theirs && !ours) break
    const order = local.compare(ours, theirs)
    if (ours && order < 0) {
      differences.add(ours.clone(0)).deleted = true
    } else if (ours && theirs && order === 0) {
      takeCopied(ours, theirs)
      if (ours.updated) differences.add(ours.clone(0))
    } else if (theirs) {
      const missing = new options.class(session, theirs)
      missing.inserted = true
      differences.add(missing)
    }
    if (order <= 0) local.next()
    if (order >= 0) sent.shift()
  }
  if (!isLast) return
  options.lDM = undefined
  joinParted(differences)
}

function takeCopied(ours: Document, theirs: Document): void {
  const { schema } = ours
  for (const property of schema.properties)
    if (schema.isCopied(property)) ours.setValue(property.name, theirs.getColumn(property.name))
}

/**
 * The cloud and the phone sort texts in different ways. With such keys a document can seem to be too much at one place and
 * missing at another.
 */
function joinParted(differences: Collection): void {
  const missing = new Map<string, Document>()
  for (const document of differences) if (document.inserted) missing.set(document.getDNA(), document)
  for (const ours of [...differences].filter(({ deleted }) => deleted)) {
    const theirs = missing.get(ours.getDNA())
    if (!theirs) continue
    differences.remove(theirs)
    ours.deleted = false
    takeCopied(ours, theirs)
    if (!ours.updated) differences.remove(ours)
  }
}

/** The phone's documents of a class in the order of their keys. Only one page of them is in memory. */
class LocalDocuments {
  private page: Document[] = []
  private position = 0
  private end: RowValues | undefined
  private isComplete = false
  private readonly order: Collection

  constructor(
    session: Session,
    private readonly documentClass: DocumentClass,
    private readonly pageSize: number,
  ) {
    this.order = this.createPage(session)
  }

  /** Nothing after the last document. */
  async current(): Promise<Document | undefined> {
    if (this.position === this.page.length && !this.isComplete) await this.loadPage()
    return this.page[this.position]
  }

  next(): void {
    this.position++
  }

  /** Below 0 when the first document comes first, or when the second one is missing. */
  compare(first: Document | undefined, second: Document | undefined): number {
    return this.order.compareRows(first, second)
  }

  private async loadPage(): Promise<void> {
    const collection = this.createPage(this.order.app)
    const page = this.end ? 1 : 0
    await collection.load({ page, lastRow: this.end })
    this.page = collection.rows.filter((row) => row !== undefined)
    this.position = 0
    this.end = collection.pages.get(page)?.lastKeys
    this.isComplete = this.page.length < this.pageSize
  }

  private createPage(session: Session): Collection {
    const collection = new Collection(session, this.documentClass)
    collection.remote = false
    collection.dataPagingMode = dataMapLists.dataPagingModes.keyset
    collection.dataPageSize = this.pageSize
    collection.orderBy = this.documentClass.schema.keys.map(({ name }) => name)
    return collection
  }
}

// Shows documents in a list. Each one fills its own copy of an element.

import { Collection, inBackground, whenLoadable } from '../../../runtime'
import type { Document, DocumentClass, View } from '../../../runtime'
import type { Page } from '../../data/base/queries'

/** The list first makes elements for so many rows, and adds as many whenever the user comes near the end. */
interface ListOptions {
  readonly pageSize?: number
}

export function listOn<D extends Document, Element extends NonNullable<Collection<D>['template']>>(
  view: View,
  rowClass: DocumentClass<D>,
  template: Element,
  show: (row: D, element: Element) => void,
  options: ListOptions = {},
): Collection<D> {
  const rows = view.addPart(new Collection<D>(view, { ...options }))
  rows.setRowClass(rowClass)
  rows.onBind = () => {
    rows.template = template
  }
  rows.onRowComposition = show
  return rows
}

/** Loads the documents of a list page by page, the next one before its user reaches the last row. */
export class Pages<D extends Document> {
  private shown: Collection<D> | undefined
  private isComplete = false
  /** The documents whose next ones are on their way. */
  private growing: Collection<D> | undefined
  private readonly size: number

  /**
   * `load`: gives a page, whose documents always come in the same order. `size`: the number of documents in one. `rows`: how
   * many the list shows at first, and then adds.
   */
  constructor(
    private readonly list: Collection<D>,
    private readonly load: (page: Page) => Promise<Collection<D>>,
    { size = 30, rows = 10 }: { readonly size?: number; readonly rows?: number } = {},
  ) {
    this.size = size
    list.pageSize = rows
    // Rows that are there needn't wait for others.
    list.onNextPage = ({ limit }) => inBackground(list.app, () => this.loadMore(limit))
  }

  /** Shows the first page in place of all documents. False when these aren't wanted any more. */
  async begin(isWanted: () => boolean = () => true): Promise<boolean> {
    const found = await this.loadFrom(0)
    if (!isWanted()) return false
    this.shown = found
    this.isComplete = found.length < this.size
    this.list.collection = found
    return true
  }

  private loadFrom(offset: number): Promise<Collection<D>> {
    return this.load({ maxRows: this.size, offset })
  }

  private async loadMore(limit: number): Promise<void> {
    const { shown } = this
    if (!shown || this.isComplete || shown === this.growing || shown.length - limit > this.size / 2) return
    this.growing = shown
    try {
      const next = [...(await this.loadFrom(shown.length))]
      if (shown !== this.shown) return
      this.isComplete = next.length < this.size
      for (const document of next) shown.add(document)
    } catch {
      // Once all rows are shown, the page doesn't ask for others any more.
      whenLoadable(this.list, () => this.loadMore(limit))
    } finally {
      if (shown === this.growing) this.growing = undefined
    }
  }
}

/**
 * Shows these documents in a list that somebody may be reading. Rows that were there before keep their elements, so that
 * the browser can hold them at their place.
 */
export function renewRows<D extends Document>(list: Collection<D>, documents: readonly D[]): void {
  const found = new Collection<D>(list.app, list.rowClass)
  for (const document of documents) found.add(document)
  if (list.innerCollection) {
    list.innerCollection.copyFromCollection(found, { fickle: true })
    list.updateElements()
  } else list.collection = found
}

// Knows the pages of a list since its last full load: which of them are there, where their rows begin, and which records
// they have read. Rows that the app or the user adds or removes move the later pages, so no record is ever missed or shown
// twice. The next full load gives the list another one of these, and what still belongs to this one comes too late.

import type { RowValues } from '../dataRow'
import type { RowSet } from '../rowSet'
import type { SortCriterion } from '../searching/sorting'

/** The cloud gives a phone no more rows at once. */
export const MOST_ROWS = 1000

/** The records of the database that a page reads: those from one place up to another, which isn't among them. */
export interface PageRange {
  from: number
  to: number
  /** It begins with the first record, whatever the page before has ended with. */
  isAnew?: boolean
}

export interface LoadedPage {
  /** Number of rows that came. */
  brought: number
  /** Number of rows that the list has taken. It has had the others already. */
  taken: number
  /** The values of the last row in the columns that order the rows. */
  lastKeys?: RowValues | undefined
}

interface DataPage {
  /** How many places it has in the list, with or without rows. */
  places: number
  /** Its running load. */
  loading?: Promise<void>
  /** The records that it has read, and how many the app had stored by then. Nothing once its rows have been let go. */
  read?: (PageRange & { stored: number }) | undefined
  /** What its last load has brought, also after its rows have been let go. */
  loaded?: LoadedPage
  hasRows: boolean
}

export class DataPages {
  /** The order in which the pages were loaded. The list may have another order by now. */
  sortBy: readonly SortCriterion[] | undefined = undefined
  /** What the rows were asked for, as a text. Only known where somebody can see them. */
  question: string | undefined = undefined
  /** Those that somebody has asked for. */
  private readonly pages = new Map<number, DataPage>()

  constructor(
    private readonly map: RowSet,
    private size = 0,
  ) {}

  /** A page may be loaded before there was any full load. */
  begin(size: number): void {
    if (this.pages.size === 0) this.size = size
  }

  /** The running load of a page. */
  getLoading(page: number): Promise<void> | undefined {
    return this.pages.get(page)?.loading
  }

  noteLoading(page: number, load: Promise<void>): Promise<void> {
    const known = this.at(page)
    return (known.loading = load.finally(() => delete known.loading))
  }

  get(page: number): LoadedPage | undefined {
    return this.pages.get(page)?.loaded
  }

  note(page: number, loaded: LoadedPage): void {
    const known = this.at(page)
    Object.assign(known, { loaded, hasRows: true })
    // A list that is loaded again gets all rows that it had with its first page.
    if (page === 0) known.places = Math.max(known.places, loaded.brought)
  }

  isLoaded(page: number): boolean {
    return this.pages.get(page)?.hasRows === true
  }

  /** The pages whose rows are there. */
  get loadedPages(): number[] {
    return [...this.pages.keys()].filter((page) => this.isLoaded(page))
  }

  /** Whether an earlier page was the last that had rows. */
  endBefore(page: number): boolean {
    for (const [known, { loaded }] of this.pages)
      if (known < page && loaded && loaded.brought < this.size) return true
    return false
  }

  /** The first page whose rows aren't there. Behind the end of the result it stays empty. */
  get firstMissing(): number {
    let page = 0
    while (this.isLoaded(page)) page++
    return page
  }

  /** Whether the page still has exactly the rows that came with it, as many as any other, and would bring them again. */
  isWhole(page: number): boolean {
    const { loaded, places } = this.at(page)
    return this.storedSince(this.pages.get(0)) === 0 && loaded?.taken === this.size && places === this.size
  }

  /** The page's rows have been let go. */
  release(page: number): void {
    Object.assign(this.at(page), { hasRows: false, read: undefined })
  }

  // --- Places in the list ---

  /** Index of the page's first row. */
  start(page: number): number {
    let start = page * this.size
    for (const [known, { places }] of this.pages) if (known < page) start += places - this.size
    return start
  }

  /** The page that the index belongs to. */
  pageOf(index: number): number {
    if (this.size === 0) return 0
    let page = Math.floor(index / this.size)
    while (this.start(page + 1) <= index) page++
    while (page > 0 && this.start(page) > index) page--
    return page
  }

  noteInserted(index: number): void {
    // Once all rows of the first page have gone, the first place belongs to a later one.
    this.move(index > 0 ? this.pageOf(index - 1) : 0, 1)
  }

  noteRemoved(index: number): void {
    this.move(this.pageOf(index), -1)
  }

  setPlaces(page: number, places: number): void {
    this.at(page).places = places
  }

  /** The page has so many places more. */
  private move(page: number, by: number): void {
    if (this.pages.size > 0) this.at(page).places += by
  }

  // --- Records in the database ---

  /**
   * Which records the page reads: those between the pages beside it. Each record that the app has stored since these were read may
   * have moved their ends by one place, and so may one that it is just storing. What the list has already isn't added again.
   */
  range(page: number): PageRange {
    const { size, pages } = this
    const [before, after] = [pages.get(page - 1), pages.get(page + 1)]
    // The first page of a list that was loaded again has more than the others.
    const more = Math.max((pages.get(0)?.loaded?.brought ?? 0) - size, 0)
    const start = before?.read?.to ?? page * size + more
    const from = Math.max(start - this.storedSince(before), 0)
    // By key, a page begins just behind the one before it, wherever that is by now. By number, it reads some records again.
    const end = (before?.loaded?.lastKeys ? from : start) + size
    const to = Math.max(end, (after?.read?.from ?? 0) + this.storedSince(after))
    // What doesn't come with this page is left for the next one.
    return { from, to: Math.min(to, from + Math.max(size, MOST_ROWS)) }
  }

  /** The page is about to read these records. */
  noteRange(page: number, range: PageRange): void {
    this.at(page).read = { ...range, stored: this.ownChanges.done }
  }

  /** How many records the app has stored since the page was read, or is just storing. */
  private storedSince(page: DataPage | undefined): number {
    const { begun, done } = this.ownChanges
    return begun - (page?.read?.stored ?? done)
  }

  private get ownChanges(): RowSet['ownChanges'] {
    return this.map.source.ownChanges
  }

  private at(page: number): DataPage {
    let known = this.pages.get(page)
    if (!known) this.pages.set(page, (known = { places: this.size, hasRows: false }))
    return known
  }
}

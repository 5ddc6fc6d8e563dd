// Knows which data pages of a map are loaded and where their rows begin. Rows that the app or the user adds or removes
// move the later pages. So no record is ever missed or shown twice.

import { nextTurn } from '../../../common/turns'
import type { RowValues } from '../dataRow'
import type { SortCriterion } from '../searching/sorting'

/** The records of the database that a page reads: those from one place up to another, which isn't among them. */
export interface PageRange {
  from: number
  to: number
  /** How many changes the app had stored by then. */
  changes: number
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

export class DataPages {
  /** The number of full loads so far. A page of an earlier one comes too late. */
  fullLoads = 0
  /** The order in which the pages were loaded. The list may have another order by now. */
  sortBy: readonly SortCriterion[] | undefined = undefined
  /** They have come from two places, which may know different values of the same record. */
  areMixed = false
  /** Pages that are being loaded. */
  private readonly loading = new Map<number, Promise<void>>()
  private readonly loaded = new Map<number, LoadedPage>()
  /** What each page has read last. */
  private readonly ranges = new Map<number, PageRange>()
  /** Pages whose rows have been let go. Where they end is still known. */
  private readonly released = new Set<number>()
  /** For each page, how many rows have been added since it was loaded, minus those that were removed. */
  private readonly moved = new Map<number, number>()
  /** How many records the app has added, changed or deleted in the database since the last full load. */
  private changes = 0
  private size = 0
  private readonly waiting: (() => void)[] = []

  /**
   * Resolves on the turn after the running full load has ended. Callers go on in the order in which they have asked.
   */
  fullLoadEnded(): Promise<void> {
    return new Promise((resolve) => this.waiting.push(resolve))
  }

  endFullLoad(): void {
    for (const resolve of this.waiting.splice(0)) nextTurn(resolve)
  }

  /** The running load of a page. */
  getLoading(page: number): Promise<void> | undefined {
    return this.loading.get(page)
  }

  /** Whether single pages are being loaded. */
  get areComing(): boolean {
    return this.loading.size > 0
  }

  noteLoading(page: number, load: Promise<void>): Promise<void> {
    const loading = load.finally(() => {
      if (this.loading.get(page) === loading) this.loading.delete(page)
    })
    this.loading.set(page, loading)
    return loading
  }

  /** A full load begins. */
  restart(size: number): void {
    this.fullLoads++
    this.loading.clear()
    this.loaded.clear()
    this.ranges.clear()
    this.released.clear()
    this.moved.clear()
    this.changes = 0
    this.sortBy = undefined
    this.areMixed = false
    this.size = size
  }

  /** A page may be loaded before there was any full load. */
  begin(size: number): void {
    if (this.loaded.size === 0) this.size = size
  }

  get(page: number): LoadedPage | undefined {
    return this.loaded.get(page)
  }

  note(page: number, loaded: LoadedPage): void {
    this.loaded.set(page, loaded)
    this.released.delete(page)
  }

  isLoaded(page: number): boolean {
    return this.loaded.has(page) && !this.released.has(page)
  }

  /** The pages whose rows are there. */
  get loadedPages(): number[] {
    return [...this.loaded.keys()].filter((page) => !this.released.has(page))
  }

  /** Whether the page still has exactly the rows that came with it, as many as any other, and would bring them again. */
  isWhole(page: number): boolean {
    return this.changes === 0 && this.loaded.get(page)?.taken === this.size && !this.moved.get(page)
  }

  release(page: number): void {
    this.released.add(page)
  }

  /** Whether an earlier page was the last that had rows. */
  endBefore(page: number): boolean {
    for (const [loaded, { brought }] of this.loaded) if (loaded < page && brought < this.size) return true
    return false
  }

  /** The first page whose rows aren't there. Behind the end of the result it stays empty. */
  get firstMissing(): number {
    let page = 0
    while (this.isLoaded(page)) page++
    return page
  }

  /** Index of the page's first row. */
  start(page: number): number {
    return page * this.size + before(page, this.moved)
  }

  /**
   * Which records of the database the page reads: those between the pages beside it. Since these were read, each change that the
   * app has stored may have moved their ends by one place. What the list has already isn't added again.
   */
  range(page: number): PageRange {
    const { size, changes, ranges } = this
    const before = ranges.get(page - 1)
    const after = ranges.get(page + 1)
    const moved = (other: number): number =>
      this.released.has(other) ? 0 : changes - (ranges.get(other)?.changes ?? changes)
    const from = Math.max((before?.to ?? page * size) - moved(page - 1), 0)
    return { from, to: Math.max(from + size, (after?.from ?? 0) + moved(page + 1)), changes }
  }

  /** The page comes from another place than those before it, which has another order. So it reads their records, too. */
  beginAnew(range: PageRange): PageRange {
    this.areMixed = true
    return { ...range, from: 0, isAnew: true }
  }

  /** The page is about to read these records. */
  noteRange(page: number, range: PageRange): void {
    this.ranges.set(page, range)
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

  /** The app has added, changed or deleted a record in the database. */
  noteStored(): void {
    this.changes++
  }

  /** The page has so many places more. */
  move(page: number, by: number): void {
    if (this.loaded.size > 0) this.moved.set(page, (this.moved.get(page) ?? 0) + by)
  }
}

function before(page: number, counts: ReadonlyMap<number, number>): number {
  let sum = 0
  for (const [counted, rows] of counts) if (counted < page) sum += rows
  return sum
}

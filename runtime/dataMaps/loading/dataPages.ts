// Knows which data pages of a map are loaded and where their rows begin. Rows that the app or the user adds or removes
// move the later pages. So no record is ever missed or shown twice.

import { nextTurn } from '../../../common/turns'
import type { RowValues } from '../dataRow'
import type { SortCriterion } from '../searching/sorting'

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
  /** Pages that are being loaded. */
  private readonly loading = new Map<number, Promise<void>>()
  private readonly loaded = new Map<number, LoadedPage>()
  /** Pages whose rows have been let go. Where they end is still known. */
  private readonly released = new Set<number>()
  /** For each page, how many rows have been added since it was loaded, minus those that were removed. */
  private readonly moved = new Map<number, number>()
  /** For each page, how many of its records the database has deleted, or moved, since the first load. */
  private readonly gone = new Map<number, number>()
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
    this.released.clear()
    this.moved.clear()
    this.gone.clear()
    this.sortBy = undefined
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
    if (loaded.taken < loaded.brought) this.move(page, loaded.taken - loaded.brought)
  }

  isLoaded(page: number): boolean {
    return this.loaded.has(page) && !this.released.has(page)
  }

  /** The pages whose rows are there. */
  get loadedPages(): number[] {
    return [...this.loaded.keys()].filter((page) => !this.released.has(page))
  }

  /** Whether the page still has exactly the rows that came with it, and as many as any other. */
  isWhole(page: number): boolean {
    return this.loaded.get(page)?.brought === this.size && !this.moved.get(page)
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
   * How many records the database has before the page. New ones that the app has stored meanwhile don't count, because
   * nobody knows where they are: the page may bring rows again that the list has already.
   */
  offset(page: number): number {
    return Math.max(page * this.size - before(page, this.gone), 0)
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

  /**
   * The database no longer has the record where it was. Must be told before the row is removed. `index`: missing when nobody
   * knows where that was.
   */
  noteGone(index?: number): void {
    const page = index === undefined ? 0 : this.pageOf(index)
    this.gone.set(page, (this.gone.get(page) ?? 0) + 1)
  }

  private move(page: number, by: number): void {
    if (this.loaded.size > 0) this.moved.set(page, (this.moved.get(page) ?? 0) + by)
  }
}

function before(page: number, counts: ReadonlyMap<number, number>): number {
  let sum = 0
  for (const [counted, rows] of counts) if (counted < page) sum += rows
  return sum
}

// Which data pages of a map are there and where their rows begin. Rows that the app or the user adds or removes move the
// pages after them, so that no record is ever missed or shown twice.

import { nextTurn } from '../../common/turns'
import type { RowValues } from './dataRow'
import type { SortCriterion } from './sorting'

export interface LoadedPage {
  /** Number of rows that came. */
  brought: number
  /** What the last of them has in the columns that order the rows. */
  lastKeys?: RowValues | undefined
}

export class DataPages {
  /** Counts the full loads: pages of an earlier one come too late. */
  fullLoads = 0
  /** The order in which the pages follow one another, whatever the list's is by now. */
  sortBy: readonly SortCriterion[] | undefined = undefined
  /** Pages on their way. */
  private readonly loading = new Map<number, Promise<void>>()
  private readonly loaded = new Map<number, LoadedPage>()
  /** Rows that have come to a page since it was loaded, less those that have left it. */
  private readonly moved = new Map<number, number>()
  private size = 0
  private readonly waiting: (() => void)[] = []

  /** Resolves on the turn after the full load that is running has ended, in the order of asking. */
  fullLoadEnded(): Promise<void> {
    return new Promise((resolve) => this.waiting.push(resolve))
  }

  endFullLoad(): void {
    for (const resolve of this.waiting.splice(0)) nextTurn(resolve)
  }

  /** The load of a page that is on its way. */
  getLoading(page: number): Promise<void> | undefined {
    return this.loading.get(page)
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
    this.moved.clear()
    this.sortBy = undefined
    this.size = size
  }

  /** A page may come before any full load. */
  begin(size: number): void {
    if (this.loaded.size === 0) this.size = size
  }

  get(page: number): LoadedPage | undefined {
    return this.loaded.get(page)
  }

  note(page: number, loaded: LoadedPage): void {
    this.loaded.set(page, loaded)
  }

  /** Whether a page before this one was the last that had rows. */
  endBefore(page: number): boolean {
    for (const [loaded, { brought }] of this.loaded) if (loaded < page && brought < this.size) return true
    return false
  }

  /** The last page that was loaded, -1 for none. */
  get last(): number {
    return Math.max(-1, ...this.loaded.keys())
  }

  /** Index of the page's first row. */
  start(page: number): number {
    let start = page * this.size
    for (const [changed, by] of this.moved) if (changed < page) start += by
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
    this.move(this.pageOf(Math.max(0, index - 1)), 1)
  }

  noteRemoved(index: number): void {
    this.move(this.pageOf(index), -1)
  }

  private move(page: number, by: number): void {
    if (this.loaded.size > 0) this.moved.set(page, (this.moved.get(page) ?? 0) + by)
  }
}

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
  /** How often it had begun or ended to store one. */
  saves: number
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

/** What is known of a page, also after its rows have been let go. */
interface DataPage {
  /** Its running load. */
  loading?: Promise<void>
  /** The records that it has read last. */
  range?: PageRange
  loaded?: LoadedPage
  isReleased?: boolean
  /** How many places it has in the list. */
  places: number
}

export class DataPages {
  /** The number of full loads so far. A page of an earlier one comes too late. */
  fullLoads = 0
  /** The order in which the pages were loaded. The list may have another order by now. */
  sortBy: readonly SortCriterion[] | undefined = undefined
  /** What the rows were asked for, as a text. Only known where somebody can see them. */
  question: string | undefined = undefined
  /** They have come from two places, which may know different values of the same record. */
  areMixed = false
  /** Those that somebody has asked for since the last full load. */
  private pages = new Map<number, DataPage>()
  /** How many records the app has added, changed or deleted in the database since the last full load. */
  private changes = 0
  /** How many records the app has ever begun to store, and with how many of them it is done. */
  private begun = 0
  private done = 0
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
    return this.pages.get(page)?.loading
  }

  noteLoading(page: number, load: Promise<void>): Promise<void> {
    const known = this.at(page)
    return (known.loading = load.finally(() => delete known.loading))
  }

  /** A full load begins. Gives what brings back the pages that there were. */
  restart(size: number): () => void {
    const { pages, changes, sortBy, question, areMixed, size: formerSize } = this
    this.fullLoads++
    this.pages = new Map()
    this.changes = 0
    this.sortBy = undefined
    this.question = undefined
    this.areMixed = false
    this.size = size
    return () => Object.assign(this, { pages, changes, sortBy, question, areMixed, size: formerSize })
  }

  /** A page may be loaded before there was any full load. */
  begin(size: number): void {
    if (this.pages.size === 0) this.size = size
  }

  get(page: number): LoadedPage | undefined {
    return this.pages.get(page)?.loaded
  }

  note(page: number, loaded: LoadedPage): void {
    const known = this.at(page)
    Object.assign(known, { loaded, isReleased: false })
    // A list that is loaded again gets all rows that it had with its first page.
    if (page === 0) known.places = Math.max(known.places, loaded.brought)
  }

  isLoaded(page: number): boolean {
    const known = this.pages.get(page)
    return known?.loaded !== undefined && !known.isReleased
  }

  /** The pages whose rows are there. */
  get loadedPages(): number[] {
    return [...this.pages.keys()].filter((page) => this.isLoaded(page))
  }

  /** Whether the page still has exactly the rows that came with it, as many as any other, and would bring them again. */
  isWhole(page: number): boolean {
    const { size, changes } = this
    const { loaded, places } = this.at(page)
    return changes === 0 && loaded?.taken === size && places === size
  }

  release(page: number): void {
    this.at(page).isReleased = true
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

  /** Index of the page's first row. */
  start(page: number): number {
    let start = page * this.size
    for (const [known, { places }] of this.pages) if (known < page) start += places - this.size
    return start
  }

  /**
   * Which records of the database the page reads: those between the pages beside it. Since these were read, each change that the
   * app has stored may have moved their ends by one place, and so may one that it is just storing. What the list has already
   * isn't added again.
   */
  range(page: number): PageRange {
    const { size, changes, pages, begun, done } = this
    const [before, after] = [pages.get(page - 1), pages.get(page + 1)]
    const moved = (other?: DataPage): number =>
      begun - done + (other?.range && !other.isReleased ? changes - other.range.changes : 0)
    // The first page of a list that was loaded again has more than the others.
    const more = Math.max((pages.get(0)?.loaded?.brought ?? 0) - size, 0)
    const from = Math.max((before?.range?.to ?? page * size + more) - moved(before), 0)
    return {
      from,
      to: Math.max(from + size, (after?.range?.from ?? 0) + moved(after)),
      changes,
      saves: begun + done,
    }
  }

  /** The page comes from another place than those before it, which has another order. So it reads their records, too. */
  beginAnew(range: PageRange): PageRange {
    this.areMixed = true
    return { ...range, from: 0, isAnew: true }
  }

  /** The app has stored a record since the range was told, or has begun to. */
  hasMoved({ saves }: PageRange): boolean {
    return saves !== this.begun + this.done
  }

  /** The page is about to read these records. */
  noteRange(page: number, range: PageRange): void {
    this.at(page).range = range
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

  /** The app begins to store a record. Nobody can tell whether a page that is read meanwhile has it. Gives what ends that. */
  beginStoring(): () => void {
    this.begun++
    return () => {
      this.done++
    }
  }

  setPlaces(page: number, places: number): void {
    this.at(page).places = places
  }

  /** The page has so many places more. */
  private move(page: number, by: number): void {
    if (this.pages.size > 0) this.at(page).places += by
  }

  private at(page: number): DataPage {
    let known = this.pages.get(page)
    if (!known) this.pages.set(page, (known = { places: this.size }))
    return known
  }
}

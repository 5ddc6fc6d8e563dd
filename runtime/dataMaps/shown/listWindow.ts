// Lists in window mode have elements only for the rows near the screen, so that a list of a million rows costs no more
// than one of a hundred. The page tells which rows it is about to show. The elements of rows that have gone out of sight
// pass to those that come.

import { nextTurn, turnEnded } from '../../../common/turns'
import { inBackground } from '../../errors/inBackground'
import { dataMapLists } from '../../values/runtime'
import { RemElem } from '../../view/remElem'
import type { DataMap } from '../dataMap'
import type { DataRow } from '../dataRow'
import { whenLoadable } from '../loading/loadable'
import { pageOfPosition } from '../loading/pageLoading'
import { releasePages } from '../loading/pageRelease'
import type { KeptElement } from './keptElements'
import { removeLeftElements } from './listPaging'

const { none, keyset } = dataMapLists.dataPagingModes

/** How many rows get elements before the page has asked for any. It needs some to see how big they are. */
const FIRST_ROWS = 20
/** No screen shows more rows. Anybody can send what a page sends. */
const MOST_ROWS = 2000

/** Places in the list, from `start` up to `end`, which isn't among them. */
export interface Range {
  start: number
  end: number
}

/** What a renderer of the session shows. Guests that may only read scroll by themselves. */
interface ShownRange extends Range {
  client?: string | undefined
}

export class ListWindow {
  /** One for each renderer. The last one that has asked comes first. */
  private ranges: readonly ShownRange[] = [{ start: 0, end: FIRST_ROWS }]
  /** The largest range that a page has asked for. */
  private largest = 0
  /** The rows that have elements. */
  private shown = new Set<DataRow>()
  /** Elements of rows that somebody has scrolled out of sight. Others take them. */
  private readonly free: KeptElement[] = []
  private isLoading = false
  /** All rows have to be loaded in their new order. */
  private isToSort = false
  private isUpdateAsked = false

  constructor(private readonly map: DataMap) {}

  has(position: number): boolean {
    return this.ranges.some((range) => isIn(range, position))
  }

  /** The page is about to show these rows. */
  show(start: unknown, end: unknown): void {
    const { map } = this
    const { cid: client, guests } = map.app
    const [first, last] = [start, end].map((place) =>
      Math.min(Math.max(Math.floor(Number(place)) || 0, 0), map.count),
    )
    const asked = { start: first!, end: Math.min(Math.max(first!, last!), first! + MOST_ROWS) }
    this.largest = Math.max(this.largest, asked.end - asked.start)
    const others = this.ranges.filter((range) => range.client !== client && guests.isOpen(range.client))
    const range = widen(asked, { least: Math.max(this.largest, map.pageSize), count: map.count })
    this.ranges = [{ ...range, client }, ...others]
    this.place(true)
    this.load()
  }

  /** Rows have come or gone. Changes of one turn are shown together. */
  update(): void {
    if (this.isUpdateAsked || this.map.loadingData) return
    this.isUpdateAsked = true
    nextTurn(() => {
      this.isUpdateAsked = false
      if (!this.map.loadingData) this.refresh()
    })
  }

  /** Only the database can tell where the rows belong that aren't here. */
  noteSorted(): void {
    const { map } = this
    this.isToSort = map.uiRows.includes(undefined) && map.getSortConditions().length > 0 && map.canLoadAgain()
  }

  /** A load or sort has changed all rows. */
  refresh(): void {
    const { map } = this
    // When the load has failed, the list has no rows, and still needs them.
    if (map.isInLoadOrder && map.loaded) this.isToSort = false
    const { count } = map
    const least = Math.max(this.largest, map.pageSize, FIRST_ROWS)
    this.ranges = this.ranges.map(({ client, start, end }) => {
      const left = { start: Math.min(start, count), end: Math.min(end, count) }
      return { ...widen(left, { least, count }), client }
    })
    map.updateRowCount()
    this.place()
    this.load()
  }

  /** A load has brought the row's record again, and it has its element already. */
  noteShown(row: DataRow): void {
    this.shown.add(row)
  }

  private place(isScrolled = false): void {
    const { map, shown } = this
    // Until rows come in their new order, their user goes on in those that he sees.
    if (map.loadingData || map.isClosed || !map.listBox || this.mustLoadSorted()) return
    const rows = this.rows()
    this.shown = rows
    for (const row of shown) if (!rows.has(row)) this.leave(row, isScrolled)
    for (const row of rows) {
      if (row.hasElement()) {
        moveElement(row)
        continue
      }
      const kept = row.element ? undefined : this.free.shift()
      if (kept) row.attachElement(kept)
      else row.updateElement()
    }
    // Rows that are still to come take theirs.
    const isComplete = [...this.places()].every((position) => map.uiRows[position])
    if (isComplete) removeLeftElements(map)
    for (const element of [...map.uiRecycleBin.left, ...this.free.map((kept) => kept.element)])
      if (element.visible) element.visible = false
  }

  /**
   * Others only take an element that its user has scrolled out of sight. Otherwise he may just be tapping there. One in which he has
   * entered something stays with its row.
   */
  private leave(row: DataRow, isOutOfSight: boolean): void {
    const isTouched = [...(row.map?.values() ?? [])].some((part) => part instanceof RemElem && part.clid)
    const kept = isOutOfSight && !isTouched && row.hasElement() ? row.detachElement() : undefined
    if (kept) {
      row.map = undefined
      this.free.push(kept)
    } else row.removeElement()
  }

  /** The rows that are loaded. */
  private rows(): Set<DataRow> {
    const rows = new Set<DataRow>()
    for (const position of this.places()) {
      const row = this.map.uiRows[position]
      if (!row) continue
      row.uiProps.lastPosition = position
      rows.add(row)
    }
    return rows
  }

  /** Those on the screen come first, because a slow phone shows their rows one after another. */
  private *places(): Generator<number> {
    const seen = Number(this.map.listBox?.get('firstRec')) || 0
    for (const range of this.ranges) {
      const from = isIn(range, seen) ? seen : range.start
      for (let position = from; position < range.end; position++) yield position
      for (let position = from - 1; position >= range.start; position--) yield position
    }
  }

  // --- Data pages ---

  /** Loads what the window lacks, one page after another. A page that the user has left meanwhile isn't loaded. */
  private load(): void {
    const { map } = this
    if (map.dataPagingMode === none || this.isLoading || map.loadingData) return
    this.isLoading = true
    inBackground(map.app, async () => {
      try {
        while (await this.loadNext()) {
          if (map.isClosed || map.loadingData) return
          this.place()
          releasePages(map, this.ahead())
        }
      } catch {
        // The hook of the map knows the error.
        whenLoadable(map, () => this.load())
      } finally {
        this.isLoading = false
      }
    })
  }

  /** False when nothing is missing. */
  private async loadNext(): Promise<boolean> {
    const { map } = this
    // The app may be about to load by itself.
    if (this.isToSort) await turnEnded()
    if (map.loadingData) return true
    if (this.mustLoadSorted()) {
      await map.reload({ isSearch: true })
      return true
    }
    const page = this.missingPage()
    if (page !== undefined) await loadPage(map, page)
    return page !== undefined
  }

  /** What somebody has changed stays until it is saved. */
  private mustLoadSorted(): boolean {
    return this.isToSort && !this.map.isModified()
  }

  /** The first page that the window needs, or that the user would need next. */
  private missingPage(): number | undefined {
    const { map } = this
    const next = this.ahead().flatMap(({ start, end }) => [end - 1, start])
    for (const position of [...this.places(), ...next]) {
      if (position < 0 || position >= map.count || map.uiRows[position]) continue
      const page = pageOfPosition(map, position)
      if (!map.isPageLoaded(page)) return page
    }
    return undefined
  }

  /** What users may need next. */
  private ahead(): Range[] {
    const { dataPageSize: size } = this.map
    return this.ranges.map(({ start, end }) => ({ start: start - size, end: end + size }))
  }
}

function isIn({ start, end }: Range, position: number): boolean {
  return position >= start && position < end
}

/**
 * Gives the window at least so many rows, half of them before it and half after it. So the number of elements stays the
 * same, and they needn't be hidden and shown again.
 */
export function widen({ start, end }: Range, { least, count }: { least: number; count: number }): Range {
  const missing = Math.max(least - (end - start), 0)
  const first = Math.max(start - Math.ceil(missing / 2), 0)
  return { start: first, end: Math.min(Math.max(end + Math.ceil(missing / 2), first + least), count) }
}

/** Shows the row's element at the row's place. */
export function moveElement({ element, position }: DataRow): void {
  if (!element) return
  if (element.rownum !== position) element.rownum = position
  if (!element.visible) element.visible = true
}

/** A page by key needs the one before it. Far away from all loaded pages it is found by its number. */
async function loadPage(map: DataMap, page: number): Promise<void> {
  const isAlone = map.dataPagingMode === keyset && page > 0 && !map.pages.get(page - 1)
  if (isAlone) await map.load({ page, offset: map.pages.range(page).from })
  else await map.loadPage(page)
}

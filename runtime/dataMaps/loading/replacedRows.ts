// The rows that a full load replaces. Somebody may be reading them, or typing into them. When the load asks for the same again,
// the list stays as long as he has scrolled it, and a load that doesn't come takes nothing from him.

import { isForbidden } from '../../errors/statusError'
import type { QueryObject } from '../../database/query'
import { dataMapLists } from '../../values/runtime'
import type { RowSet } from '../rowSet'
import type { RunningOptions } from './loading'

/** The cloud gives a phone no more rows at once. */
const MOST_ROWS = 1000

/** Collections also have criteria. */
type AskedOptions = RunningOptions & { where?: unknown }

/** What a map gives when it is emptied. */
export interface FormerRows {
  /** How many rows a list had from its start. */
  readonly count: number
  /** The list becomes as long as its user had scrolled it. */
  keepPlace(): void
  bringBack(): void
  /** Nobody needs the rows any more. */
  close(): void
}

export class ReplacedRows {
  private readonly question: string | undefined
  private rows: FormerRows | undefined

  constructor(private readonly map: RowSet) {
    this.question = map.source.pages.question
    this.rows = map.setAside()
  }

  /** The load is about to ask this. */
  compare(query: QueryObject, options: AskedOptions): void {
    const { map, rows } = this
    if (!map.app.hasInterface) return
    map.source.pages.question = questionOf(map, query, options)
    if (!rows || !this.isAskedAgain || map.dataPagingMode === dataMapLists.dataPagingModes.none) return
    const range = options.range ?? map.pages.range(0)
    options.range = { ...range, to: Math.max(range.to, Math.min(rows.count, MOST_ROWS)) }
    map.pages.noteRange(0, options.range)
  }

  /** The new rows are there, and take the places of these. */
  pass(): void {
    if (this.isAskedAgain) this.rows?.keepPlace()
    this.close()
  }

  /** The load has failed. Whoever has no right to the rows any more must not see them. */
  bringBack(failure: Error): void {
    if (!this.isAskedAgain || isForbidden(failure)) return
    this.rows?.bringBack()
    this.rows = undefined
  }

  close(): void {
    this.rows?.close()
    this.rows = undefined
  }

  private get isAskedAgain(): boolean {
    return this.question !== undefined && this.question === this.map.source.pages.question
  }
}

/** In whatever order: the list has sorted its rows by now. */
function questionOf(map: RowSet, { order: _order, ...query }: QueryObject, { where }: AskedOptions): string {
  const filters = [...map.columnsData].map(([name, data]) => [name, data.filters])
  const question = [map.app.sync?.claim, query, filters, where, map.maxRows]
  return JSON.stringify(question, (name, value: unknown) => {
    // A reference has its value, and also names the object that it comes from: it may be a whole screen.
    if (name === 'obj') return undefined
    return typeof value === 'bigint' ? String(value) : value
  })
}

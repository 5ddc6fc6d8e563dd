// A load that replaces all rows. Somebody may be reading them, or typing into them. When the load asks for the same again, he
// finds the rows to which he had scrolled, and a load that doesn't come takes nothing from him.

import { turnEnded } from '../../../common/turns'
import { isForbidden } from '../../errors/statusError'
import type { QueryObject } from '../../database/query'
import type { DataRow } from '../dataRow'
import type { RowSet } from '../rowSet'
import { MOST_ROWS } from './dataPages'
import type { LoadResult, RunningLoad, RunningOptions } from './loading'
import type { NewRows } from './addedRows'

/** Collections also have criteria. */
type AskedOptions = RunningOptions & { where?: unknown }

/** What a map gives when it is emptied. */
export interface FormerRows {
  /** How many rows a list had from its start. */
  readonly count: number
  /** The list again shows as many rows as its user had scrolled through. */
  keepPlace(): void
  bringBack(): void
  /** Nobody needs the rows any more. */
  close(): void
}

export class FullLoad implements RunningLoad {
  private tellShown = (): void => undefined
  /** Resolves as soon as the list has its rows. */
  readonly shown = new Promise<void>((resolve) => (this.tellShown = resolve))
  /** Resolves on the turn after that. By then, whoever has asked for the rows has seen them. */
  readonly ended = this.shown.then(turnEnded)
  private readonly source: RowSet
  private readonly formerQuestion: string | undefined
  private former: FormerRows | undefined

  constructor(
    readonly map: RowSet,
    readonly options: AskedOptions,
  ) {
    this.source = map.source
    this.formerQuestion = map.source.pages.question
  }

  /** The list shows the rows of another one by now, or is being loaded once more. */
  get isLate(): boolean {
    return this.map.source !== this.source || this.map.fullLoad !== this
  }

  begin(): void {
    const { map } = this
    map.fullLoad = this
    map.loadingData = true
    map.reuseElements()
    this.former = map.setAside()
    map.clientRefs.begin()
  }

  async read(query: QueryObject): Promise<LoadResult> {
    const { map, options } = this
    if (map.app.hasInterface) map.source.pages.question = questionOf(map, query, options)
    const range = options.range ?? map.pages.range(0)
    const least = this.isAskedAgain ? Math.min(this.former?.count ?? 0, MOST_ROWS) : 0
    options.range = { ...range, to: Math.max(range.to, least) }
    map.pages.noteRange(0, options.range)
    const result = await map.execQuery(query, options)
    if (!this.isLate) {
      if (this.isAskedAgain) this.former?.keepPlace()
      this.closeFormer()
    }
    return result
  }

  place(rows: DataRow[]): NewRows {
    return { rows }
  }

  end(failure?: Error): void {
    const { map } = this
    try {
      if (failure && !this.isLate) {
        map.loaded = false
        // Whoever has no right to the rows any more must not see them.
        if (this.isAskedAgain && !isForbidden(failure)) this.bringFormerBack()
      }
      this.closeFormer()
      if (this.isLate) return
      map.loadingData = false
      map.showLoaded(false)
    } finally {
      // Others wait for this, whatever has happened.
      if (map.fullLoad === this) map.loadingData = false
      this.tellShown()
    }
  }

  /** Whether it asks for the rows that the list had. */
  private get isAskedAgain(): boolean {
    return this.formerQuestion !== undefined && this.formerQuestion === this.map.source.pages.question
  }

  private bringFormerBack(): void {
    this.former?.bringBack()
    this.former = undefined
  }

  private closeFormer(): void {
    this.former?.close()
    this.former = undefined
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

// While somebody edits a screen, calendars and charts without rows show a few, so that there is something to see.

import type { Client } from '../client'
import type { Element } from '../element/element'
import type { Rows } from '../widgets/kit/rows'
import { isOfWidget } from './nodes'
import { serviceSample } from './serviceSamples'
import type { Sample } from './serviceSamples'

/**
 * In milliseconds, as Date counts.
 */
const HOUR = 3_600_000
const NONE: Sample = { columns: [], data: [] }

const points: Sample = {
  columns: ['Month', 'highValue', 'lowValue'],
  data: [
    ['January', 12, 5],
    ['February', 19, 8],
    ['March', 16, 7],
    ['April', 24, 11],
    ['May', 28, 15],
    ['June', 25, 13],
  ],
}
const places: Sample = {
  columns: ['X', 'Y', 'radius', 'group'],
  data: [
    [10, 20, 8, 0],
    [15, 10, 12, 0],
    [25, 24, 6, 1],
    [30, 12, 10, 1],
    [38, 30, 14, 2],
    [42, 18, 7, 2],
  ],
}
/** Its third column is the group. */
const pairs: Sample = {
  columns: ['X', 'Y', 'group'],
  data: places.data.map(([x, y, , group]) => [x, y, group]),
}

/**
 * Remembers which sample each element got. Whether an element still shows it is told by comparing
 * column names, so rows that arrive later from elsewhere under other columns are left alone.
 */
export class Samples {
  private readonly shown = new Map<Element, { readonly sample: Sample; readonly type: unknown }>()
  /**
   * Built once, so that show() finds the same object again and doesn't update a calendar that
   * already has it.
   */
  private readonly meetings = meetings()

  constructor(private readonly client: Client) {}

  /** `type`: of a chart, if that is new. */
  show(element: Element, type?: unknown): void {
    const before = this.shown.get(element)
    // A call without a type keeps the earlier one: a chart shown as 'bubble' stays with the sample
    // for bubbles.
    const known = type ?? before?.type
    const sample = this.sampleFor(element, known)
    // Columns that aren't from a sample mean the element has rows of its own, and those must not
    // be replaced. Widgets without a sample end here too.
    if (!sample || (this.rowsOf(element).columns.length > 0 && !this.isShown(element))) return
    this.shown.set(element, { sample, type: known })
    // Types may share a sample. Going from one to the other then records the new type but sends no
    // data.
    if (before?.sample !== sample) element.updateElement({ data: sample })
  }

  end(): void {
    // Empties only elements whose id is still known and which still show their sample. Others may
    // be gone or have real rows by now.
    for (const element of this.shown.keys())
      if (this.client.eleMap.has(element.id) && this.isShown(element)) element.updateElement({ data: NONE })
    this.shown.clear()
  }

  private isShown(element: Element): boolean {
    // For an element that never got a sample the left side is undefined, which differs even from
    // the empty text of no columns.
    return this.shown.get(element)?.sample.columns.join() === this.rowsOf(element).columns.join()
  }

  private rowsOf(element: Element): Rows {
    return (element as unknown as { rows: Rows }).rows
  }

  private sampleFor(element: Element, type: unknown): Sample | undefined {
    if (isOfWidget(this.client, element, 'Calendar')) return this.meetings
    if (isOfWidget(this.client, element, 'GoogleCharts')) return serviceSample(type)
    if (!isOfWidget(this.client, element, 'ChartJs')) return undefined
    if (type === 'bubble') return places
    // Every other type, also an unknown or missing one, gets the monthly points.
    return type === 'scatter' ? pairs : points
  }
}

function meetings(): Sample {
  const now = Date.now()
  // Counted from now, so the first meeting starts at once and the second a day later, each one
  // hour long.
  const at = (hours: number): string => new Date(now + hours * HOUR).toISOString()
  return {
    columns: ['id', 'title', 'start', 'end'],
    data: [
      [0, 'Meeting', at(0), at(1)],
      [1, 'Meeting', at(24), at(25)],
    ],
  }
}

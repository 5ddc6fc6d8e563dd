// Turns the rows of a list into what a chart draws.

import type { ChartData } from 'chart.js'
import { plainText } from '../../../common/texts'
import type { Row, Rows } from '../kit/rows'

/** Rows that are points: x, y and, for bubbles, the radius. A last value names the group. */
const POINTS: ReadonlyMap<string, number> = new Map([
  ['scatter', 2],
  ['bubble', 3],
])

export type ChartRows = Pick<Rows, 'columns' | 'rows'> & Partial<Pick<Rows, 'single'>>

export function dataOf(type: string, { columns, rows, single }: ChartRows): ChartData {
  const values = POINTS.get(type) ?? 0
  if (values > 0) return { datasets: groupsOf(rows, values) } as ChartData
  const whole = rows.map((row) => (single?.has(row) ? fromEnd(row, columns.length) : row))
  const series = columns
    .slice(1)
    .map((label, index) => ({ label, data: whole.map((row) => numberOf(row[index + 1])) }))
  return { labels: whole.map(([label]) => label), datasets: series }
}

/** The values of a short row belong to the last series. */
const fromEnd = (row: Row, length: number): Row => [
  ...Array.from({ length: Math.max(0, length - row.length) }, () => ''),
  ...row,
]

/** Where a value is missing the drawing has a gap. */
function numberOf(value: unknown): number | null {
  return value === null || value === undefined || value === '' ? null : Number(value)
}

/** People who don't see the drawing read its numbers in a table. Of a long one only the changed cells are written. */
export function describe(canvas: HTMLCanvasElement, { datasets, labels = [] }: ChartData): void {
  const table = canvas.querySelector('table') ?? canvas.appendChild(document.createElement('table'))
  const head = ['', ...datasets.map(({ label }) => label)]
  const lines = [head, ...labels.map((label, at) => [label, ...datasets.map(({ data }) => data[at])])]
  while (table.rows.length > lines.length) table.deleteRow(-1)
  for (const [at, values] of lines.entries()) {
    const row = table.rows[at] ?? table.insertRow()
    for (const [place, value] of values.entries()) {
      const cell = row.cells[place] ?? row.insertCell()
      const text = plainText(value ?? '')
      if (cell.textContent !== text) cell.textContent = text
    }
  }
}

/** The row of the list that stands at this place of the chart. */
export function rowAt(type: string, rows: readonly Row[], dataset: number, pos: number): number {
  const values = POINTS.get(type) ?? 0
  if (values === 0) return pos
  const places = rows.flatMap((row, at) => (groupOf(row, values) === dataset ? [at] : []))
  return places[pos] ?? -1
}

const groupOf = (row: Row, values: number): number => Math.max(0, Math.trunc(Number(row[values] ?? 0)) || 0)

function groupsOf(rows: readonly Row[], values: number): object[] {
  const last = Math.max(0, ...rows.map((row) => groupOf(row, values)))
  return Array.from({ length: last + 1 }, (_, group) => ({
    label: '',
    data: rows
      .filter((row) => groupOf(row, values) === group)
      .map(([x, y, r]) => ({ x: Number(x), y: Number(y), ...(values === 3 && { r: Number(r) }) })),
  }))
}

// Rows of a list that have the same value in a column by which the list is grouped. Inside, they may be grouped by the
// next column.

import { compareValues, isNull } from '../../../common/values'
import type { RemElem } from '../../view/remElem'
import type { CloneMap } from '../../view/treeNode'
import type { DataMap } from '../dataMap'
import type { DataRow } from '../dataRow'
import { followExpansion } from './groupElements'

/** A span of values. The first one belongs to it, the second doesn't; null leaves an end open. */
export type ClusterRange = readonly [from: unknown, to: unknown]

/** Values of a column that form one group. */
export interface GroupCluster {
  readonly range?: ClusterRange
  readonly label?: string
}

export class DataGroup {
  /** The visible rows, in the order of the list. Where it loads page by page, only those that have come. */
  readonly rows: DataRow[] = []
  /** The groups of the next level. */
  readonly groups: DataGroup[] = []
  header: RemElem | undefined = undefined
  footer: RemElem | undefined = undefined
  /** The elements of header and footer, by the ids of the elements in their templates. */
  map: CloneMap = new Map()
  /** Whether header and footer still have to show the latest values. */
  readonly due = { header: true, footer: true }
  private isExpanded: boolean

  constructor(
    readonly datamap: DataMap,
    /** The group around this one. */
    readonly owner: DataGroup | undefined,
    readonly column: string,
    /** The value that all rows have in the column, or the span of values to which theirs belong. */
    private readonly content: { value: unknown } | GroupCluster,
    isExpanded: boolean,
  ) {
    this.isExpanded = isExpanded
  }

  get value(): unknown {
    return 'value' in this.content ? this.content.value : this.content.range
  }

  get label(): string | undefined {
    return 'value' in this.content ? undefined : this.content.label
  }

  /** The level of the group; 0 for the outermost. */
  get level(): number {
    return this.owner ? this.owner.level + 1 : 0
  }

  get siblings(): readonly DataGroup[] {
    return this.owner ? this.owner.groups : this.datamap.groups
  }

  get index(): number {
    return this.siblings.indexOf(this)
  }

  /** The group's place among all groups. "0/2" is the third group inside the first one. */
  get place(): string {
    return this.chain.map(({ index }) => index).join('/')
  }

  get cardinality(): number {
    return this.rows.length
  }

  get firstRow(): DataRow | undefined {
    return this.rows[0]
  }

  get lastRow(): DataRow | undefined {
    return this.rows.at(-1)
  }

  /** The group itself and those around it, from the outermost. */
  get chain(): DataGroup[] {
    return [...(this.owner?.chain ?? []), this]
  }

  /** A collapsed group shows only its header and footer. */
  get expanded(): boolean {
    return this.isExpanded
  }

  set expanded(expanded: boolean) {
    if (expanded === this.isExpanded) return
    this.isExpanded = expanded
    this.datamap.fitPageLimit(this)
    followExpansion(this)
  }

  /** Whether its rows show. */
  isVisible(): boolean {
    return this.isExpanded && (this.owner?.isVisible() ?? true)
  }

  getGroup(level: number): DataGroup | undefined {
    return this.level === level ? this : this.owner?.getGroup(level)
  }

  matchs(row: DataRow): boolean {
    const value = row.getColumn(this.column)
    return 'value' in this.content
      ? compareValues(this.content.value ?? null, value ?? null)
      : isInCluster(value, this.content)
  }

  // --- Over the rows; one without a value counts as 0 ---

  /** Of the rows that are loaded. Where a list loads page by page, only an operation of the cloud can add up all of them. */
  sum(column: string): number {
    return this.numbers(column).reduce((sum, value) => sum + value, 0)
  }

  min(column: string): number {
    return this.numbers(column).reduce((least, value) => Math.min(least, value), Infinity)
  }

  max(column: string): number {
    return this.numbers(column).reduce((most, value) => Math.max(most, value), -Infinity)
  }

  range(column: string): number {
    return this.max(column) - this.min(column)
  }

  /** The value of the row in the middle of the list. */
  median(column: string): number {
    const values = this.numbers(column)
    const middle = values.length >> 1
    return values.length % 2 === 1 ? values[middle]! : (values[middle - 1]! + values[middle]!) / 2
  }

  average(column: string): number {
    return this.sum(column) / this.rows.length
  }

  variance(column: string): number {
    const average = this.average(column)
    const squares = this.numbers(column).map((value) => (value - average) ** 2)
    return squares.reduce((sum, value) => sum + value, 0) / squares.length
  }

  standardDeviation(column: string): number {
    return Math.sqrt(this.variance(column))
  }

  private numbers(column: string): number[] {
    return this.rows.map((row) => Number(row.getColumn(column) ?? 0))
  }
}

export function isInCluster(value: unknown, { range }: GroupCluster): boolean {
  if (!range || isNull(value)) return false
  const [from, to] = range
  return (
    (isNull(from) || (value as number) >= (from as number)) &&
    (isNull(to) || (value as number) < (to as number))
  )
}

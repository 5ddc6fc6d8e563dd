// The groups of a map's visible rows, with one level for each column of `groupBy`. Rows are added in the order of the
// list.

import { DataGroup } from './dataGroup'
import type { DataMap } from '../dataMap'
import type { DataRow } from '../dataRow'
import { askForGroupUpdates, removeGroupElements, showRow, takeGroupElements } from './groupElements'

export class RowGroups {
  /** The outermost groups. */
  readonly top: DataGroup[] = []
  /** The groups from before a load or sort. They are kept until the new ones are complete. */
  private before: readonly DataGroup[] | undefined
  /** For each new group, the old one with the same content. */
  private readonly same = new Map<DataGroup, DataGroup>()

  constructor(private readonly map: DataMap) {}

  /** The row is visible now. */
  add(row: DataRow): void {
    let owner: DataGroup | undefined
    for (const { column } of this.map.groupColumns) {
      const siblings = owner?.groups ?? this.top
      // In most cases it is the last group.
      let group = siblings.findLast((each) => each.matchs(row))
      if (!group) {
        group = this.create(row, column, owner)
        putInOrder(siblings, group, row.position, ({ firstRow }) => firstRow!.position)
      }
      putInOrder(group.rows, row, row.position, ({ position }) => position)
      owner = group
    }
    row.group = owner
  }

  /** The row isn't visible any more. */
  remove(row: DataRow): void {
    const { group } = row
    if (group) showRow(row, true)
    row.group = undefined
    for (let each = group; each; each = each.owner) {
      each.rows.splice(each.rows.indexOf(row), 1)
      if (each.rows.length > 0) continue
      removeGroupElements(each)
      const siblings = each.owner?.groups ?? this.top
      siblings.splice(siblings.indexOf(each), 1)
    }
    const left = group?.chain.findLast(({ rows }) => rows.length > 0)
    if (left) askForGroupUpdates(left)
  }

  /** All rows are about to be added again. */
  setAside(): void {
    this.removeUnused()
    if (this.top.length === 0) return
    this.before = this.top.splice(0)
    for (const row of this.map.uiRows) if (row) row.group = undefined
  }

  clear(): void {
    for (const group of this.top.splice(0)) removeGroupElements(group)
  }

  /** All rows have been added. Tells whether there were groups before. */
  removeUnused(): boolean {
    const { before = [] } = this
    for (const group of before) removeGroupElements(group)
    this.before = undefined
    this.same.clear()
    return before.length > 0
  }

  private create(row: DataRow, column: string, owner: DataGroup | undefined): DataGroup {
    const { map } = this
    const content = map.findGroupCluster(row, column) ?? { value: row.getColumn(column) ?? null }
    const level = owner ? owner.level + 1 : 0
    const earlier = owner ? this.same.get(owner)?.groups : this.before
    const same = earlier?.find((group) => group.column === column && group.matchs(row))
    const group = new DataGroup(
      map,
      owner,
      column,
      content,
      same?.expanded ?? level <= map.expandedGroupLevels,
    )
    if (same) {
      this.same.set(group, same)
      takeGroupElements(group, same)
    }
    return group
  }
}

/** Puts the item where its place in the list of rows wants it. */
function putInOrder<T>(items: T[], item: T, place: number, placeOf: (item: T) => number): void {
  const last = items.at(-1)
  let high = items.length
  // Most rows come last.
  let low = last !== undefined && placeOf(last) < place ? high : 0
  while (low < high) {
    const middle = (low + high) >> 1
    if (placeOf(items[middle]!) < place) low = middle + 1
    else high = middle
  }
  items.splice(low, 0, item)
}

// The elements of a list whose rows a load replaces. They stay on the page, and pass to the rows that bring the same records
// again.

import { RemElem } from '../../view/remElem'
import type { CloneMap, TreeNode } from '../../view/treeNode'
import type { DataMap } from '../dataMap'
import type { DataRow } from '../dataRow'
import type { ListElements } from './subMaps'

/** An element with what belongs to it. */
export interface KeptElement {
  element: RemElem
  map: CloneMap
  lists: ListElements
}

export class KeptElements {
  private readonly byRecord = new Map<unknown, KeptElement[]>()
  /** The replaced rows in their order, if the load has asked for the same again. */
  former: readonly (DataRow | undefined)[] = []

  add(row: DataRow, kept: KeptElement): void {
    const key = recordKey(row)
    const others = this.byRecord.get(key)
    if (others) others.push(kept)
    else this.byRecord.set(key, [kept])
  }

  /** The element of the row's record. */
  take(row: DataRow): KeptElement | undefined {
    return this.byRecord.size > 0 ? this.byRecord.get(recordKey(row))?.shift() : undefined
  }

  /** Those that no row has taken. */
  get left(): RemElem[] {
    return [...this.byRecord.values()].flat().map(({ element }) => element)
  }

  /** Takes them off the page. Those in which somebody has entered something wait until their records come again. */
  removeLeft(): void {
    for (const [key, all] of this.byRecord) {
      for (const { element } of all) element.parent?.removeChild(element)
      const waiting = all.filter(({ element }) => hasEntries(element))
      if (waiting.length > 0) this.byRecord.set(key, waiting)
      else this.byRecord.delete(key)
    }
  }
}

/** Without a key, only its place tells a record again whose values have changed. */
export function passByPlace({ uiRecycleBin, uiRows }: DataMap): void {
  const { former } = uiRecycleBin
  uiRecycleBin.former = []
  for (const [position, row] of former.entries()) {
    const present = uiRows[position]
    if (!row || !present || present.element || hasKey(row)) continue
    const kept = uiRecycleBin.take(row)
    if (kept) present.attachElement(kept)
  }
}

/** Whether somebody has entered something in the element. Pages also tell how it stands there. */
function hasEntries(element: RemElem): boolean {
  const parts: TreeNode[] = []
  element.allElements(parts)
  return parts.some(
    (part) =>
      part instanceof RemElem &&
      [...(part.clid?.keys() ?? [])].some((name) => part.reportOf(name) === 'input'),
  )
}

/** The row is in the list, in the element of its record if that has one. */
export function showInElement(map: DataMap, row: DataRow): void {
  const kept = row.element ? undefined : map.uiRecycleBin.take(row)
  if (!kept) {
    row.updateElement()
    return
  }
  row.attachElement(kept)
  if (map.useWindow) map.listWindow.noteShown(row)
}

export function isSameRecord(row: DataRow, other: DataRow): boolean {
  if (row === other) return true
  const [around, otherAround] = [row.datamap?.parent, other.datamap?.parent]
  if (around && otherAround && !isSameRecord(around, otherAround)) return false
  // Nobody can tell records without keys apart that have the same values, unless the list has both.
  const { rows = [] } = row.datamap ?? {}
  return recordKey(row) === recordKey(other) && !(rows.includes(row) && rows.includes(other))
}

function hasKey(row: DataRow): boolean {
  return [...(row.getSchema()?.columns.values() ?? [])].some(({ pk }) => pk)
}

/** The same for all rows that show the record. What somebody has entered and not saved yet makes no other one of it. */
function recordKey(row: DataRow): unknown {
  const columns = [...(row.getSchema()?.columns.values() ?? [])]
  const keys = columns.filter(({ pk }) => pk)
  const valueOf = (name: string): unknown => (row.inserted ? row.getColumn(name) : row.getOriginalValue(name))
  const values = (keys.length > 0 ? keys : columns).map(({ name }) => valueOf(name) ?? null)
  // New rows may have no keys yet.
  if (keys.length > 0 && values.includes(null)) return row.intProps
  return JSON.stringify(values, (_name, value: unknown) =>
    typeof value === 'bigint' ? String(value) : value,
  )
}

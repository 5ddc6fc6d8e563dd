// Fields in the rows of a list that show no column, such as an amount to be paid. What somebody enters there belongs to its
// record all the same, and goes with it when the list is sorted or loaded anew.

import { RemElem, showingOf } from '../../view/remElem'
import type { CloneMap, TreeNode } from '../../view/treeNode'
import type { DataMap } from '../dataMap'
import type { DataRow } from '../dataRow'
import { keepEntered, passElement, showTurn, takeEntered } from './passedElements'

interface OwnField {
  /** The part of the template. */
  part: RemElem
  property: string
}

const known = new WeakMap<RemElem, readonly OwnField[]>()

function ownFields(map: DataMap): readonly OwnField[] {
  const { template } = map
  if (!template) return []
  const fields = known.get(template) ?? findOwnFields(map, template)
  known.set(template, fields)
  return fields
}

function findOwnFields(map: DataMap, template: RemElem): OwnField[] {
  // Lists inside the rows may have a form there.
  const maps = [map, ...map.elements.filter((child): child is DataMap => 'columnsData' in child)]
  const linked = new Set<unknown>()
  for (const { columnsData } of maps)
    for (const { elements } of columnsData.values()) for (const { element } of elements) linked.add(element)
  const parts: TreeNode[] = []
  template.allElements(parts)
  return parts.flatMap((part) => {
    if (!(part instanceof RemElem) || linked.has(part)) return []
    const { property } = showingOf(part)
    return part.reportOf(property) === 'input' ? [{ part, property }] : []
  })
}

/** The element that has shown `former` shows another record from now on, or goes. `copies`: its parts. */
export function passOwnFields(map: DataMap, copies: CloneMap, former: DataRow): void {
  for (const { part, property } of ownFields(map)) {
    const copy = copies.get(part.id)
    if (!(copy instanceof RemElem)) continue
    // Until the next record is shown, the field still has the value of the one before.
    const isShown = copy.dataTurn?.isShown !== false
    if (isShown && copy.clid?.has(property)) keepEntered(former, part, copy.get(property))
    passElement(copy, property, former, part)
  }
}

/** The app may have its own ideas of them, so `onRowComposition` comes later. */
export function showOwnFields(row: DataRow): void {
  const { datamap } = row
  for (const { part, property } of datamap ? ownFields(datamap) : []) {
    const copy = row.map?.get(part.id)
    if (!(copy instanceof RemElem)) continue
    const isPassed = copy.dataTurn?.isShown === false
    showTurn(copy, property)
    const entered = takeEntered(row, part)
    if (entered) {
      copy.set(property, entered.value)
      // As if its user had entered it here.
      copy.clid = new Map([[property, { id: '', v: entered.value, edit: undefined, isPassedOn: true }]])
    } else if (isPassed && copy.get(property) !== part.get(property))
      copy.set(property, part.get(property) ?? null)
  }
}

// What somebody has entered for a record that its element doesn't show any more: a load has replaced the row, or a form has gone
// on to the next one.

import { inBackground } from '../../errors/inBackground'
import { unwrap } from '../../view/elementWrapper'
import type { RemElem } from '../../view/remElem'
import type { DataMap } from '../dataMap'
import type { DataRow } from '../dataRow'
import { isSameRecord } from './keptElements'

/** Over a slow line, and while somebody types, an edit can come many records late. */
const REMEMBERED_TURNS = 20

/** The element of a form shows the row from now on, after `former`. */
export function passElement(element: RemElem, property: string, row: DataRow, former: DataRow | null): void {
  if (element.reportOf(property) !== 'input') return
  // The renderer hears of the first one, too. Otherwise a change that is on its way when the next one comes would name none.
  const turn = (element.dataTurn ??= { count: 0, earlier: new Map() })
  if (!former || isSameRecord(row, former)) return
  turn.earlier.set(turn.count, former)
  turn.earlier.delete(turn.count - REMEMBERED_TURNS)
  turn.count++
  element.clid?.clear()
  // The field may hold a text of which nobody knows yet. So it hears of that also when both rows have the same value.
  if (element.obs) element.app.elementChanges.add(unwrap(element), property)
}

/** Whether another row stands for the record, or is about to. */
export function isReplaced(row: DataRow): boolean {
  const { datamap } = row
  return datamap !== undefined && (isBeingLoaded(datamap) || presentRow(row) !== row)
}

/** Changes the row that stands for the record now. `link`: the element by which its map knows the column. */
export function changeRecord(former: DataRow, link: RemElem, property: string, value: unknown): void {
  const busy = former.datamap && findLoading(former.datamap)
  if (busy)
    inBackground(former.app, async () => {
      await busy.fullLoad?.ended
      changeRecord(former, link, property, value)
    })
  else presentRow(former)?.chgProp(link, property, value)
}

/** Whether its rows are about to be replaced, or those around it. */
export function isBeingLoaded({ loadingData, parent }: DataMap): boolean {
  return loadingData || (parent?.datamap !== undefined && isBeingLoaded(parent.datamap))
}

function findLoading(map: DataMap): DataMap | undefined {
  const around = map.parent?.datamap && findLoading(map.parent.datamap)
  const present = around ?? presentMap(map)
  return present?.loadingData ? present : undefined
}

/** The list that stands for the same now: a load makes new ones inside the rows. */
function presentMap(map: DataMap): DataMap | undefined {
  const { parent, template, templateDataMap } = map
  if (!parent?.datamap || !templateDataMap) return map
  return presentRow(parent)?.subDataMaps?.find((other) => other.template === template)
}

/** The row that stands for the same record now: a load makes new ones. */
function presentRow(row: DataRow): DataRow | undefined {
  const { rows = [] } = (row.datamap && presentMap(row.datamap)) ?? {}
  return rows.includes(row) ? row : rows.find((present) => present && isSameRecord(present, row))
}

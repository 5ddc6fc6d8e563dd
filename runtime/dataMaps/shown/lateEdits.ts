// What somebody has entered for a record that its element doesn't show any more: a load has replaced the row, or a form has gone
// on to the next one.

import { compareValues } from '../../../common/values'
import { inBackground } from '../../errors/inBackground'
import { unwrap } from '../../view/elementWrapper'
import type { RemElem } from '../../view/remElem'
import type { DataMap } from '../dataMap'
import type { DataRow } from '../dataRow'
import type { RowSet } from '../rowSet'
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

/** Changes the row that stands for the record now, or after the load. `link`: the element by which its map knows the column. */
export function changeRecord(former: DataRow, link: RemElem, property: string, value: unknown): void {
  const columns = [...(former.getSchema()?.columns.keys() ?? [])]
  const before = new Map(columns.map((name) => [name, former.getOriginalValue(name)]))
  inBackground(former.app, async () => {
    for (let busy = findLoading(former); busy; busy = findLoading(former)) {
      await busy.fullLoad?.shown
      // Lists inside its rows come a turn later.
      if (!presentRow(former)) await busy.fullLoad?.ended
    }
    const present = presentRow(former)
    present?.chgProp(link, property, value)
    if (present) await takeStored(present, former, before)
  })
}

/** A tap may have saved the former row since. The present one still has what was stored `before`. */
async function takeStored(
  present: DataRow,
  former: DataRow,
  before: ReadonlyMap<string, unknown>,
): Promise<void> {
  await Promise.all([former.datamap?.lastSaves.all, former.intProps.save?.ended])
  for (const [name, value] of before) {
    const stored = former.getOriginalValue(name)
    if (compareValues(stored, value) || !compareValues(present.getOriginalValue(name), value)) continue
    if (present.originalValues?.has(name)) present.setOriginalValue(name, stored)
    else {
      present.assignValue(name, stored, false)
      present.updateElement()
    }
  }
}

/** Whether its rows are about to be replaced, or those around it. */
export function isBeingLoaded({ loadingData, parent }: DataMap): boolean {
  return loadingData || (parent?.datamap !== undefined && isBeingLoaded(parent.datamap))
}

/** The list whose load is about to bring the row's record again. */
function findLoading({ datamap }: DataRow): RowSet | undefined {
  if (!datamap) return undefined
  const around = datamap.parent && findLoading(datamap.parent)
  return around ?? presentMap(datamap)?.findLoading()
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

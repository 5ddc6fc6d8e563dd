// Elements pass from record to record: when a list is sorted or loaded anew, and when a form shows another row. What
// somebody has typed for a record must not reach the next one.

import { compareValues, isNull } from '../../../common/values'
import { REMEMBERED_TURNS } from '../../../common/protocol'
import type { PropertyChange } from '../../../common/protocol'
import { inBackground } from '../../errors/inBackground'
import { unwrap } from '../../view/elementWrapper'
import { callClient } from '../../view/clientMethods'
import { RemElem } from '../../view/remElem'
import type { DataTurn } from '../../view/remElem'
import { passToRecord } from '../../view/seenRecords'
import type { CloneMap } from '../../view/treeNode'
import type { DataMap } from '../dataMap'
import type { DataRow } from '../dataRow'
import type { DataGroup } from '../groups/dataGroup'
import { writeValue } from './shownValue'

const MOST_ENTERED = 1000

/** What a user has entered in a field without a column, for a record that isn't shown at present. */
export interface Entered {
  row: DataRow
  part: RemElem
  value: unknown
}

/**
 * The element shows another row than `former` from now on. `link`: the element by which the map knows it: the part of the
 * template, for a copy of it.
 */
export function passElement(element: RemElem, property: string, former: DataRow, link = element): void {
  if (element.reportOf(property) !== 'input') return
  const turn = turnOf(element)
  // Nobody has seen the former one.
  if (!turn.isShown) return
  turn.earlier.set(turn.count, (change) => {
    if (!change.isEcho) changeRecord(former, link, change)
    // A form stays where it is.
    else if (link !== element) passFocus(former, link, change.move)
  })
  turn.earlier.delete(turn.count - REMEMBERED_TURNS)
  turn.count++
  turn.isShown = false
}

/** The same for the fields of a row's element. `copies`: its parts. */
export function passFields({ columnsData }: DataMap, copies: CloneMap, former: DataRow): void {
  for (const { elements } of columnsData.values())
    for (const { element: link, prop, style, template } of elements) {
      const copy = template && !style ? copies.get(link.id) : undefined
      if (copy instanceof RemElem) passElement(copy, prop, former, link)
    }
}

/** Gives the record what its user has entered where it stood before. */
export function changeRecord(former: DataRow, link: RemElem, change: PropertyChange): void {
  const { name, value, move } = change
  const { cid } = former.app
  whenLoaded(former, () => {
    const present = presentRow(former)
    const column = present?.chgProp(link, name, value)
    if (!column) keepEntered(present ?? former, link, value)
    const place = present?.map?.get(link.id)
    if (!present || !(place instanceof RemElem)) return
    if (column) writeValue(present, column, { element: place, property: name, style: false })
    else present.datamap?.rowUpdates.showAtOnce(present)
    if (move !== undefined) moveUser(present, place, cid, move)
  })
}

/** For a field without a column: its record gets the value when it is shown. `part`: that of the template. */
export function keepEntered(row: DataRow, part: RemElem, value: unknown): void {
  const { datamap } = row
  if (!datamap) return
  takeEntered(row, part)
  datamap.entered.push({ row, part, value })
  // Most records that are deleted never come back.
  if (datamap.entered.length > MOST_ENTERED) datamap.entered.shift()
  presentRow(row)?.updateElement()
}

export function takeEntered(row: DataRow, part: RemElem): Entered | undefined {
  const { entered = [] } = row.datamap ?? {}
  const at = entered.findIndex((one) => one.part === part && isSameRecord(row, one.row))
  return at < 0 ? undefined : entered.splice(at, 1)[0]
}

/** Its user is about to type for the record that he has chosen. */
function passFocus(former: DataRow, link: RemElem, move: number | undefined): void {
  const { cid } = former.app
  whenLoaded(former, () => {
    const present = presentRow(former)
    const place = present?.map?.get(link.id)
    if (present && place instanceof RemElem) moveUser(present, place, cid, move)
  })
}

/** He goes on there as if it were the same field, so it must show his record by then. */
function moveUser(row: DataRow, place: RemElem, cid: string | undefined, move: number | undefined): void {
  row.datamap?.rowUpdates.showAtOnce(row)
  row.app.queue.forOne(cid, () => callClient(place, 'focus', [place.dataTurn?.count ?? 0, move]))
}

/** While a list is being loaded, nobody knows which row stands for the record. */
function whenLoaded(row: DataRow, work: () => void): void {
  const busy = row.datamap && findLoading(row.datamap)
  if (!busy) work()
  else
    inBackground(row.app, async () => {
      await busy.pages.fullLoadEnded()
      whenLoaded(row, work)
    })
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
  const around = presentRow(parent)
  // One that has its lists may be about to take another row's element.
  if (!around?.subDataMaps) around?.datamap?.rowUpdates.showAtOnce(around)
  return around?.subDataMaps?.find((other) => other.template === template)
}

/** Whether others stand for the rows of the list by now, or are about to. */
export function isReplaced(map: DataMap): boolean {
  return isBeingLoaded(map) || presentMap(map) !== map
}

/** Must be called when the element gets the value of its present row. Until then the page shows the one before. */
export function showTurn(element: RemElem, property: string): void {
  if (element.reportOf(property) !== 'input') return
  const turn = turnOf(element)
  if (turn.isShown) return
  turn.isShown = true
  const { clid, obs, app } = element
  clid?.clear()
  // The field may hold a text of which nobody knows yet. So it hears of that also when both rows have the same value.
  if (obs) app.elementChanges.add(unwrap(element), property)
}

/** The renderer hears of the first one, too. Otherwise a tap that is on its way when the element passes on would name none. */
function turnOf(element: RemElem): DataTurn {
  return (element.dataTurn ??= { count: 0, isShown: true, earlier: new Map() })
}

/** The row's element shows another row than `former` from now on. `map`: its parts. */
export function passRow(element: RemElem, map: CloneMap, former: DataRow): void {
  passToRecord(element, (part) => {
    const present = presentRow(former)
    if (!present) return undefined
    present.datamap?.rowUpdates.showAtOnce(present)
    return present.hasElement() ? samePart(part, map, present.map) : undefined
  })
}

/** The same for the header or footer of a group. */
export function passGroupElement(element: RemElem, map: CloneMap, former: DataGroup): void {
  passToRecord(element, (part) => {
    // A row inside the header knows its own records.
    if (part.dataRow) return part
    const present = presentGroup(former)
    if (!present?.firstRow) return undefined
    present.datamap.rowUpdates.showAtOnce(present.firstRow)
    return samePart(part, map, present.map)
  })
}

/** What is at the part's place in another copy of the template. */
function samePart(part: RemElem, copies: CloneMap, others: CloneMap | undefined): RemElem | undefined {
  for (const [id, copy] of copies) {
    const other = copy === part ? others?.get(id) : undefined
    if (other instanceof RemElem) return other
  }
  return undefined
}

export function isSameRecord(row: DataRow, other: DataRow): boolean {
  if (row === other) return true
  const [around, otherAround] = [row.datamap?.parent, other.datamap?.parent]
  if (around && otherAround && !isSameRecord(around, otherAround)) return false
  const columns = [...(row.getSchema()?.columns.values() ?? [])]
  const keys = columns.filter(({ pk }) => pk)
  if (keys.length > 0) return keys.every(({ name }) => isSameKey(row.getColumn(name), other.getColumn(name)))
  // Nobody can tell records without keys apart that have the same values, unless the list has both.
  const { rows = [] } = row.datamap ?? {}
  return (
    columns.every(({ name }) => compareValues(row.getColumn(name) ?? null, other.getColumn(name) ?? null)) &&
    !(rows.includes(row) && rows.includes(other))
  )
}

/** New rows may have no keys yet. */
function isSameKey(key: unknown, other: unknown): boolean {
  return !isNull(key) && compareValues(key, other)
}

/** The row that stands for the same record now: a load makes new ones. */
function presentRow(row: DataRow): DataRow | undefined {
  const rows = [...((row.datamap && presentMap(row.datamap)) ?? [])]
  return rows.includes(row) ? row : rows.find((present) => isSameRecord(present, row))
}

function presentGroup({ datamap, chain }: DataGroup): DataGroup | undefined {
  let groups = datamap.groups
  let present: DataGroup | undefined
  for (const group of chain) {
    present = groups.find((other) => isSameGroup(other, group))
    groups = present?.groups ?? []
  }
  return present
}

export function isSameGroup(group: DataGroup, other: DataGroup): boolean {
  return group.column === other.column && compareValues(group.value, other.value)
}

// Elements that show a whole list by themselves: selects, charts, calendars. They first get all rows as a table, and
// then each change.

import { isNull, isRecord } from '../../../common/values'
import type { RemElem } from '../../view/remElem'
import type { NavigateEvent } from '../../view/widgets/container'
import type { ColumnJson } from '../dataColumn'
import type { DataMap } from '../dataMap'
import type { DataRow, RowValues } from '../dataRow'

const ALL = ' '

export interface OutputElement {
  element: RemElem
  /** The property that gets the table. */
  prop: string
  /** The columns in the element's order. An empty name asks for a first column with labels. */
  dcarray: readonly string[]
}

/**
 * The whole table or one change of it. A row without a position is added at the end; a position without a row is
 * removed.
 */
export interface ListElementData {
  columns?: string[]
  data?: unknown[]
  events?: string[]
  schema?: Record<string, ColumnJson>
  /** The time zone of the rows' times, where these come without one. */
  zone?: string
  pos?: number
}

/** What the user does to rows in such an element. */
export interface DataOperation {
  name?: string
  /** The value of the column "id" in the rows concerned. */
  id?: unknown
  filter?: unknown
  data?: unknown
}

export function attachElement(
  map: DataMap,
  element: RemElem,
  prop: string,
  dcarray: readonly string[] = [...(map.schema?.columns.keys() ?? [])],
): void {
  element.set('onNavigate', (event: NavigateEvent) => map.onNavigate(event))
  // The app may have its own way to find choices.
  if (!element.get('onFilter')) element.set('onFilter', () => searchFor(element))
  map.outputElements.push({ element, prop, dcarray })
  element.dataMap = map
  if (map.view?.isOpen) sendTable(map, map.outputElements.at(-1)!)
}

/** The element's present map: a copy of the element shows the rows of its own one. */
function searchFor(element: RemElem): Promise<void> | undefined {
  const filter = element.get('filter')
  // Fields ask for all choices by a blank. An error has already reached the hook of the map.
  return element.dataMap?.search(filter === ALL ? '' : filter).catch(() => undefined)
}

export function holdData(map: DataMap, isHeld: boolean): void {
  map.isDataHeld = isHeld
  if (!isHeld) initElement(map)
}

export function initElement(map: DataMap, id?: string): void {
  // The elements get their rows when the screen opens. Before that they aren't on the page.
  if (!map.view?.isOpen) return
  for (const output of map.outputElements)
    if (id === undefined || targetOf(map, output).id === id) sendTable(map, output)
}

export function addElementsData(map: DataMap, row: DataRow): void {
  if (map.outputElements.length === 0) return
  const isLast = map.uiRows.findLast((other) => other) === row
  for (const output of map.outputElements)
    // This message can't name a place, so the element adds the row at its end.
    if (isLast) send(map, output, { data: valuesOf(map, output, row) })
    else initElement(map, targetOf(map, output).id)
}

export function removeElementsData(map: DataMap, row: DataRow): void {
  for (const output of map.outputElements) send(map, output, { pos: placeOf(map, row) })
}

export function updateElementsData(map: DataMap, row: DataRow): void {
  if (map.outputElements.length === 0 || map.loadingData || row.position < 0) return
  for (const output of map.outputElements)
    send(map, output, { pos: placeOf(map, row), data: valuesOf(map, output, row) })
}

export function changeData(map: DataMap, operation: DataOperation): void {
  // Only these elements can change rows by themselves. The message may come from anybody.
  if (map.outputElements.length === 0 || !isRecord(operation)) return
  const data = isRecord(operation.data) ? columnsOf(map, operation.data) : undefined
  switch (operation.name) {
    case 'delete':
      for (const row of findMeant(map, operation, Boolean(operation.id))) map.remove(row)
      break
    case 'insert':
      if (data) map.insert(data)
      break
    case 'update':
      if (!data) break
      for (const row of findMeant(map, operation, !isNull(operation.id)))
        for (const [name, value] of Object.entries(data)) row.setValue(name, value)
  }
}

function findMeant(map: DataMap, { id, filter }: DataOperation, isById: boolean): DataRow[] {
  if (isById) return map.schema?.columns.has('id') ? map.find({ id }) : []
  return isRecord(filter) ? map.find(filter) : []
}

function columnsOf(map: DataMap, data: RowValues): RowValues {
  return Object.fromEntries(map.selectColumns(Object.keys(data)).map((name) => [name, data[name]]))
}

function sendTable(map: DataMap, output: OutputElement): void {
  const columns = map.selectColumns(output.dcarray)
  const schema = Object.fromEntries(columns.map((name) => [name, map.schema!.columns.get(name)!.toJSON()]))
  send(map, output, {
    columns: hasLabels(output) ? ['', ...columns] : columns,
    data: map.uiRows.flatMap((row) => (row ? [valuesOf(map, output, row)] : [])),
    events: ['onNavigate'],
    schema,
    ...(movesRows(output) && { zone: map.app.locale.timeZone }),
  })
}

function send(map: DataMap, output: OutputElement, data: ListElementData): void {
  if (!map.view?.isOpen || map.isClosed || map.isDataHeld) return
  // The rows must arrive after the description of a new element.
  map.app.sendCommands(
    [{ obj: targetOf(map, output).id, id: 'updateElement', cnt: { [output.prop]: data } }],
    true,
  )
}

function valuesOf(map: DataMap, output: OutputElement, row: DataRow): unknown[] {
  const { locale } = map.app
  const isMoved = movesRows(output)
  const values = map.selectColumns(output.dcarray).map((name) => {
    const value = row.getColumn(name)
    return isMoved && value instanceof Date ? locale.moment(value).format('YYYY-MM-DDTHH:mm:ss') : value
  })
  return hasLabels(output) ? ['', ...values] : values
}

/** Whoever moves a row there tells times of the app's zone, which need not be that of the device. */
function movesRows({ element }: OutputElement): boolean {
  return element.reportOf('rows') !== undefined
}

/** The row's place in the table. Rows that aren't loaded yet have none there. */
function placeOf({ uiRows }: DataMap, { position }: DataRow): number {
  let place = 0
  for (let i = 0; i < position; i++) if (uiRows[i]) place++
  return place
}

function hasLabels({ dcarray }: OutputElement): boolean {
  return dcarray.includes('')
}

/** The map of a single row serves that row's copy of the element. */
function targetOf({ templateDataMap, parentElement, parent }: DataMap, { element }: OutputElement): RemElem {
  if (templateDataMap && templateDataMap.parentElement === element && parentElement)
    return parentElement as RemElem
  return (parent?.map?.get(element.id) as RemElem | undefined) ?? element
}

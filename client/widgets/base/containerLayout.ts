// The properties that every container has. They lay out its children and make it the box of a list, which asks for more
// rows as the user scrolls and keeps the current one in sight.

import { LAYOUTS } from '../../../common/screens'
import type { Layout } from '../../../common/screens'
import type { PropertySet } from '../../element/description'
import type { Container } from './container'
import { reportsAlways } from './containerScroll'

type Apply = (container: Container, value: unknown, props: PropertySet) => void

const DEFAULT_COLUMNS = 2

const ignore = (): void => {}

export const containerProperties: ReadonlyMap<string, Apply> = new Map<string, Apply>([
  ['layout', (container, layout, props) => layout && setLayout(container, layout, props)],
  ['numCols', changeColumns],
  ['numRows', changeColumns],
  ['scrollTop', (container, top) => setScroll(container, 'scrollTop', top)],
  ['scrollLeft', (container, left) => setScroll(container, 'scrollLeft', left)],
  ['scrollDuration', (container, duration) => setScrollDuration(container, duration)],
  ['moreRows', (container, lastId) => container.showMoreRows(lastId)],
  ['position', showPosition],
  [
    'templateName',
    (container, name) => {
      if (typeof name === 'string') container.currentRow.rowName = name
    },
  ],
  ['rowCount', (container, count) => container.showRowCount(Number(count))],
  ['firstRec', showFirstRecord],
  // The first row that another renderer shows is enough to follow it.
  ['lastRec', ignore],
  // Only read when the container is built.
  ['tag', ignore],
])

/** Only the box of a list has one. */
function showPosition(container: Container, row: unknown): void {
  container.textNode.dataset.rows = ''
  container.currentRow.follow(row === null ? null : Number(row))
}

function showFirstRecord(container: Container, record: unknown): void {
  container.firstRecord = Number(record)
  container.window?.follow(container.firstRecord)
}

/** Zero or nothing leaves the last duration. */
export function setScrollDuration(container: Container, duration: unknown): void {
  if (duration) container.scrolling.duration = Number(duration)
}

function setScroll(container: Container, side: 'scrollTop' | 'scrollLeft', place: unknown): void {
  const apply = (): void => {
    container.scrollSetTime = performance.now()
    container.scroller[side] = place as number
  }
  apply()
  // Whoever joins others begins where they are, as soon as the new container has its children.
  if (reportsAlways(container.client) && !container.domObj.isConnected) queueMicrotask(apply)
}

function setLayout(container: Container, layout: unknown, { numCols, numRows }: PropertySet): void {
  const before = container.layout
  container.layout = LAYOUTS.find((known) => known === layout)
  container.domObj.classList.remove(...LAYOUTS.map(layoutClass))
  if (container.layout === 'table') {
    setColumns(container, Number(numCols) || Number(numRows) || DEFAULT_COLUMNS)
    return
  }
  if (container.layout) container.domObj.classList.add(layoutClass(container.layout))
  if (before === 'table') container.changeLayout()
}

function changeColumns(container: Container, count: unknown, { layout, numCols }: PropertySet): void {
  if (!layout && container.layout === 'table' && Number(count))
    setColumns(container, Number(numCols) || container.numCols)
}

function setColumns(container: Container, columns: number | undefined): void {
  container.numCols = columns
  // A new container has no children yet, and text from the same description must stay.
  if (container.elements) container.changeLayout()
}

function layoutClass(layout: Layout): string {
  return `container-${layout}`
}

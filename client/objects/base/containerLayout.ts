// The properties of a container. Other widgets that have the same properties call `updateContainer`, too.

import { LAYOUTS } from '../../../common/screens'
import type { Layout } from '../../../common/screens'
import type { PropertySet } from '../../description'
import type { Element } from '../../element/element'
import { LIST_PROPERTIES, takeListProperties } from './listProperties'

const DEFAULT_COLUMNS = 2

const OWN_PROPERTIES: ReadonlySet<string> = new Set([
  ...LIST_PROPERTIES,
  'scrollTop',
  'scrollLeft',
  'layout',
  'numCols',
  'numRows',
])

export interface ContainerFields {
  layout?: Layout | undefined
  numCols?: number | undefined
  scrollSetTime?: number | undefined
  changeLayout?(): void
}

/** Most updates only change a text or a style. There are many of them, so they needn't take the way of a container. */
export function concernsContainer(props: PropertySet): boolean {
  for (const name of Object.keys(props)) if (OWN_PROPERTIES.has(name)) return true
  return false
}

/** `applyOthers` gets what the container doesn't handle itself. */
export function updateContainer(
  element: Element & ContainerFields,
  props: PropertySet,
  applyOthers: (props: PropertySet) => void,
): void {
  takeListProperties(element, props)
  if (props.scrollTop !== undefined || props.scrollLeft !== undefined)
    element.scrollSetTime = performance.now()
  const { layout, numCols, numRows } = props
  for (const name of ['layout', 'numCols', 'numRows']) delete props[name]
  applyOthers(props)
  const columns = Number(numCols) || Number(numRows)
  if (layout) setLayout(element, layout, columns || DEFAULT_COLUMNS)
  else if (element.layout === 'table' && columns) setColumns(element, Number(numCols) || element.numCols)
}

function setLayout(element: Element & ContainerFields, layout: unknown, columns: number): void {
  const before = element.layout
  element.layout = LAYOUTS.find((known) => known === layout)
  element.domObj.classList.remove(...LAYOUTS.map(layoutClass))
  if (element.layout === 'table') {
    setColumns(element, columns)
    return
  }
  if (element.layout) element.domObj.classList.add(layoutClass(element.layout))
  if (before === 'table') element.changeLayout?.()
}

function setColumns(element: Element & ContainerFields, columns: number | undefined): void {
  element.numCols = columns
  // A new container has no children yet, and text from the same description must stay.
  if (element.elements) element.changeLayout?.()
}

function layoutClass(layout: Layout): string {
  return `container-${layout}`
}

// Marks that the development-time view editor reads off the elements of a running screen.

import type { Element } from './element'

/**
 * Lives in the element's `design` field, which stays undefined until the first mark is stored.
 */
export interface DesignMarks {
  rowPosition?: unknown
  widgetLevel?: unknown
  planDropZones?: unknown
  acceptedDropTargets?: unknown
}

type Apply = (element: Element, value: never) => void

/**
 * The values of pldrp and pldrga must be JSON text, because they are kept parsed. hwat leaves no
 * record, only an attribute on the node, and only the number 1 sets it.
 */
export const DESIGN_PROPERTIES: readonly (readonly [string, Apply])[] = [
  ['rowpos', (element, value: unknown) => (marksOf(element).rowPosition = value)],
  ['wlvl', setWidgetLevel],
  ['pldrp', (element, value: string) => (marksOf(element).planDropZones = JSON.parse(value) as unknown)],
  [
    'pldrga',
    (element, value: string) => (marksOf(element).acceptedDropTargets = JSON.parse(value) as unknown),
  ],
  ['hwat', (element, value: unknown) => element.domObj.toggleAttribute('data-widget-action', value === 1)],
]

/**
 * Level 1 gives data-widget="1"; another level, say 3, gives data-subwidget="3".
 */
function setWidgetLevel(element: Element, level: unknown): void {
  marksOf(element).widgetLevel = level
  if (level === 1) element.domObj.setAttribute('data-widget', '1')
  else element.domObj.setAttribute('data-subwidget', String(level))
}

function marksOf(element: Element): DesignMarks {
  return (element.design ??= {})
}

// Few widgets need this, and no screen of the first page.

import type { WidgetRow } from '../../../common/widgetTable'
import type { Element } from '../../widget'
import { rowProperties } from './tableWidgets'

/** The properties of a row, for a widget that handles all its properties in one place. */
export function takenProperties<Widget extends Element>(
  row: WidgetRow,
  take: (widget: Widget, name: string, value: unknown) => void,
): Record<string, (widget: Widget, value: unknown) => void> {
  const own = Object.keys(row.properties ?? {}).map((name) => [
    name,
    (widget: Widget, value: unknown) => take(widget, name, value),
  ])
  return { ...rowProperties(row), ...Object.fromEntries(own) }
}

// Widgets whose options people can set on the running screen, in a panel of their own.

import type { Element } from '../../element/element'
import type { Editor } from '../editor'
import { isOfWidget } from '../nodes'
import { calendarEditor } from './calendarOptions'
import { chartEditor } from './chartOptions'
import { OptionPanel } from './panel'
import type { PanelParts } from './panel'
import { ServiceDialog } from './serviceChart'

export interface EditedWidget {
  readonly element: Element
  /** What the application side has set. */
  readonly propertyOf: (name: string) => unknown
  readonly change: (name: string, value: unknown) => void
  /** Gives a widget without rows those of a sample. */
  readonly showSample: (type: string) => void
  /** Draws the panel again, with another tab if there is a name. */
  readonly refresh: (tab?: string) => void
}

export type WidgetEditor = (widget: EditedWidget) => PanelParts & { readonly first?: string }

const editors: readonly (readonly [widget: string, edit: WidgetEditor])[] = [
  ['Calendar', calendarEditor],
  ['ChartJs', chartEditor],
]

/** False when the widget has no options that people can set. */
export function openOptions(editor: Editor, element: Element): boolean {
  const { id } = element
  const widget: Omit<EditedWidget, 'refresh'> = {
    element,
    propertyOf: (name) => editor.proxy?.propertyOf(id, name),
    change: (n, v) => editor.send({ id, c: 'changeProp', n, v }),
    showSample: (type) => editor.samples.show(element, type),
  }
  if (isOfWidget(editor.client, element, 'GoogleCharts')) {
    editor.options?.leave()
    editor.options = new ServiceDialog(widget, editor.window)
    return true
  }
  const [, edit] = editors.find(([name]) => isOfWidget(editor.client, element, name)) ?? []
  if (!edit) return false
  if (editor.options instanceof OptionPanel && editor.options.isOpen) return true
  const { first, ...parts } = edit({ ...widget, refresh: (tab) => panel.showTabs(tab) })
  const panel = new OptionPanel(editor.client.root, parts)
  editor.options = panel
  panel.open(first)
  return true
}

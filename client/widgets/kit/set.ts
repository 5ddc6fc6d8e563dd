// Installs a set of widgets that comes with a published style sheet. Each of its nodes carries the set's name, and the
// sheet reaches only those: see `tools/kitSheet.ts`.

import type { WidgetRows } from '../../../common/widgetTable'
import type { Client, PropertySet } from '../../widget'
import type { Container } from '../base/container'
import { registerRows } from './tableWidgets'

type WidgetClass = NonNullable<ReturnType<Client['widgets']['get']>>

export function installSet(
  client: Client,
  kit: string,
  rows: WidgetRows,
  classes: Readonly<Record<string, WidgetClass>> = {},
): void {
  registerRows(client, rows)
  for (const [name, widget] of Object.entries(classes)) client.widgets.register(name, widget)
  for (const name of Object.keys(rows)) client.widgets.register(name, marked(client.widgets.get(name)!, kit))
}

function marked(widget: WidgetClass, kit: string): WidgetClass {
  return class extends (widget as typeof Container) {
    override takeProperties(given: PropertySet): void {
      this.getRootObject().setAttribute('kit', kit)
      super.takeProperties(given)
    }
  }
}

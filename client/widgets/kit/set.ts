// Installs a set of widgets that has a style sheet of its own. Each of its nodes carries the set's name, and the
// sheet reaches only those: see `tools/kitSheet.ts`.

import type { WidgetRows } from '../../../common/widgetTable'
import type { Client, PropertySet } from '../../widget'
import type { Container } from '../base/container'
import { registerRows } from './tableWidgets'
import type { ClassesOf } from './tableWidgets'

type WidgetClass = NonNullable<ReturnType<Client['widgets']['get']>>

export function installSet<const Rows extends WidgetRows>(
  client: Client,
  kit: string,
  rows: Rows,
  classes: ClassesOf<Rows>,
): void {
  registerRows(client, rows, classes)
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

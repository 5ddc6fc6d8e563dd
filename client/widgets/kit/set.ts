// Installs a set of widgets that has a style sheet of its own. Each of its nodes carries the set's name, and the sheet
// reaches only those: see `tools/styles/kitSheet.ts`.

import type { WidgetRow, WidgetRows } from '../../../common/widgetTable'
import { declareProperties } from '../../widget'
import type { Client, Element, ElementDescription, PropertySet, PropertyTable } from '../../widget'
import type { Container } from '../base/container'
import { registerRows, wordsOf } from './tableWidgets'
import type { ClassesOf } from './tableWidgets'

type WidgetClass = NonNullable<ReturnType<Client['widgets']['get']>>

export interface Kit {
  readonly name: string
  /** The properties that all widgets of the set have. */
  readonly common?: Readonly<Record<string, (element: Element, value: unknown) => void>>
}

export function installSet<const Rows extends WidgetRows>(
  client: Client,
  kit: Kit,
  rows: Rows,
  classes: ClassesOf<Rows>,
): void {
  registerRows(client, rows, classes)
  for (const [name, row] of Object.entries(rows))
    client.widgets.register(name, ofKit(client.widgets.get(name)!, row, kit))
}

function ofKit(widget: WidgetClass, { where = {} }: WidgetRow, { name, common = {} }: Kit): WidgetClass {
  let table: PropertyTable | undefined
  return class extends (widget as typeof Container) {
    override get properties(): PropertyTable {
      return (table ??= declareProperties(common, super.properties))
    }

    override takeProperties(given: PropertySet): void {
      for (const node of [this.getRootObject(), this.domObj]) node.setAttribute('kit', name)
      super.takeProperties(given)
    }

    override build(description: ElementDescription): void {
      super.build(description)
      for (const [selector, words] of Object.entries(where))
        if (this.domObj.matches(selector)) this.domObj.classList.add(...wordsOf(words))
    }

    /** What the set's own code has put beside the widget leaves with it. */
    override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
      for (const show of Object.values(common)) show(this, undefined)
      super.close(firstLevel, triggerAnimation)
    }
  }
}

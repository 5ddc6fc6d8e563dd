// Makes the widgets that are rows of a table.

import { plainText } from '../../../common/texts'
import type { Shown, WidgetRow } from '../../../common/widgetTable'
import type { Element } from '../../element/element'
import { declareProperties } from '../../element/properties'
import type { PropertyTable } from '../../element/properties'
import type { WidgetRegistry } from '../../widgetRegistry'
import { Container } from './container'

export function registerRows(registry: WidgetRegistry, rows: Readonly<Record<string, WidgetRow>>): void {
  for (const [name, row] of Object.entries(rows)) registry.register(name, fromRow(row))
}

function fromRow({ tag, words, properties = {} }: WidgetRow): typeof Container {
  const table = declareProperties<Container>(
    Object.fromEntries(
      Object.entries(properties).map(([name, shown]) => [
        name,
        (element: Element, value: unknown) => show(element.domObj, shown, value),
      ]),
    ),
  )
  return class extends Container {
    override get properties(): PropertyTable {
      return table
    }
    protected override createNode(): HTMLElement {
      const node = document.createElement(tag)
      if (words) node.className = words
      return node
    }
  }
}

function show(node: HTMLElement, shown: Shown, value: unknown): void {
  if ('flag' in shown) node.toggleAttribute(shown.flag, value === true)
  else if ('named' in shown) {
    for (const known of shown.values) node.toggleAttribute(shown.named + known, known === value)
  } else if (value === null) node.removeAttribute(shown.attribute)
  else node.setAttribute(shown.attribute, plainText(value))
}

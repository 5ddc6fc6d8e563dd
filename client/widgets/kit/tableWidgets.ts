// Makes widget classes from the rows of the widget table. Also gives other widgets the properties that only set class
// words and attributes.

import { plainText } from '../../../common/texts'
import { COLUMNS } from '../../../common/widgetTable'
import type { Shown, WidgetRow, WidgetRows } from '../../../common/widgetTable'
import { declareProperties, newNode } from '../../widget'
import type { Client, Element, ElementDescription, PropertyTable } from '../../widget'
import { Container } from '../base/container'
import { setWords } from './classWords'

type WidgetClass = NonNullable<ReturnType<Client['widgets']['get']>>

/** The widgets whose rows leave something to a class: a property of their own, an event or a method. */
type WithClass<Rows> = {
  [Name in keyof Rows]: Rows[Name] extends { readonly events: unknown } | { readonly methods: unknown }
    ? Name
    : Rows[Name] extends { readonly properties: infer Properties }
      ? Extract<Properties[keyof Properties], { readonly own: unknown }> extends never
        ? never
        : Name
      : never
}[keyof Rows]

export type ClassesOf<Rows> = Readonly<Record<string, WidgetClass>> & {
  readonly [Name in WithClass<Rows>]: WidgetClass
}

/** `classes`: the widgets that do more than their rows say. */
export function registerRows<const Rows extends WidgetRows>(
  { widgets }: Client,
  rows: Rows,
  classes: ClassesOf<Rows>,
): void {
  for (const [name, row] of Object.entries(rows)) widgets.register(name, fromRow(row))
  for (const [name, widget] of Object.entries(classes)) widgets.register(name, widget)
}

/** The class of a widget that is no more than its row. Those that do more derive from it. */
export function fromRow(row: WidgetRow): typeof Container {
  const table = declareProperties(rowProperties(row))
  return class extends Container {
    override get properties(): PropertyTable {
      return table
    }
    protected override createNode(description: ElementDescription): HTMLElement {
      const { tag } = description
      return rowNode(typeof tag === 'string' && tag ? { ...row, tag } : row, description)
    }
  }
}

export function rowNode(
  { tag, words, role, properties = {} }: WidgetRow,
  given: ElementDescription,
): HTMLElement {
  let chosen = tag
  for (const [name, shown] of Object.entries(properties))
    if ('tags' in shown && shown.tags) chosen = tagOf(shown.tags, given[name]) ?? chosen
  const node = newNode(chosen, tag)
  if (words) node.className = words
  if (role) node.role = role
  if (node instanceof HTMLButtonElement) node.type = 'button'
  return node
}

/**
 * The properties of a row, for `declareProperties`. The screen's class words are added to those of the widget. `nodeOf`:
 * what shows them, if that isn't the element's own node.
 */
export function rowProperties<Widget extends Element>(
  { tag, properties = {} }: WidgetRow,
  nodeOf: (widget: Widget) => HTMLElement = ({ domObj }) => domObj,
): Record<string, Apply<Widget>> {
  const own = Object.entries(properties)
    .filter(([, shown]) => !('own' in shown || 'common' in shown))
    .map(([name, shown]): [string, Apply<Widget>] => [
      name,
      (element, value) => show(element, nodeOf(element), shown, value, tag),
    ])
  return {
    className: (element, value) => setWords(element, 'screen', plainText(value ?? ''), nodeOf(element)),
    ...Object.fromEntries(own),
  }
}

type Apply<Widget> = (element: Widget, value: unknown) => void

function show(element: Element, node: HTMLElement, shown: Shown, value: unknown, usualTag: string): void {
  if ('flag' in shown) node.toggleAttribute(shown.flag, value === true)
  else if ('word' in shown) node.classList.toggle(shown.word, value === true)
  else if ('named' in shown) {
    for (const known of shown.values) node.toggleAttribute(shown.named + known, known === value)
  } else if ('words' in shown) {
    const { words, values, end = '', usual } = shown
    for (const known of values) node.classList.toggle(words + known + end, known === (value ?? usual))
  } else if ('each' in shown) {
    const { each, usual = '' } = shown
    node.classList.remove(...wordsOf([usual, ...Object.values(each)].join(' ')))
    const isKnown = typeof value === 'string' && Object.hasOwn(each, value)
    node.classList.add(...wordsOf(isKnown ? each[value]! : usual))
  } else if ('any' in shown) setWords(element, 'widget', plainText(value ?? ''), node)
  else if ('tags' in shown) element.changeTag(tagOf(shown.tags, value) ?? usualTag)
  else if ('columns' in shown) {
    for (const known of COLUMNS)
      node.toggleAttribute(shown.columns + (known === 'fluid' ? '' : `-${known}`), known === String(value))
  } else if ('attribute' in shown) {
    if (value === null) node.removeAttribute(shown.attribute)
    else node.setAttribute(shown.attribute, plainText(value))
  }
}

function tagOf(tags: Readonly<Record<string, string>>, value: unknown): string | undefined {
  return typeof value === 'string' && Object.hasOwn(tags, value) ? tags[value] : undefined
}

export const wordsOf = (text: string): string[] => text.split(/\s+/).filter((word) => word !== '')

// The choices of a select. They are a list of values with their texts, or rows of a data map. The rows arrive together,
// and later changes one by one.

import type { ListItem } from '../../../common/screens'
import { plainText } from '../../../common/texts'
import type { PropertySet } from '../../element/description'

/** `data` holds rows when there are `columns`, otherwise a single row. A row has a value and a text. */
interface RowPayload {
  columns?: unknown
  data?: unknown[]
  pos?: number
}

/** Removes the choices from the properties and shows them. True when there were any. */
export function takeOptions(node: HTMLElement, props: PropertySet): boolean {
  const { list, data } = props
  delete props.list
  delete props.data
  if (!(node instanceof HTMLSelectElement) || (list === undefined && !data)) return false
  if (list !== undefined) {
    const items = (typeof list === 'string' ? JSON.parse(list || '[]') : (list ?? [])) as ListItem[]
    node.replaceChildren(...items.map(({ v, n }) => createOption(v, n)))
  }
  if (data) applyRows(node, data)
  return true
}

function applyRows(select: HTMLSelectElement, { columns, data, pos }: RowPayload): void {
  if (columns) {
    const rows = (data ?? []) as unknown[][]
    select.replaceChildren(...rows.map(([value, text]) => createOption(value, text)))
  } else if (pos === undefined) {
    if (data) select.append(createOption(data[0], data[1]))
  } else if (data) {
    const before = select.options[pos]
    before?.replaceWith(createOption(data[0], data[1], before.selected))
  } else {
    select.remove(pos)
  }
}

/** The texts come from the app's data, and are never markup. */
function createOption(value: unknown, text: unknown, isSelected = false): HTMLOptionElement {
  return new Option(optionText(text), optionText(value), false, isSelected)
}

function optionText(value: unknown): string {
  return value === undefined || value === null ? '' : plainText(value)
}

// What a field offers to choose from: a list of values with their texts, or the rows of a data map, which come all at once
// and then change one by one.

import type { ListItem } from '../../../common/screens'
import { plainText } from '../../../common/texts'
import type { PropertySet } from '../../widget'

export interface Option {
  readonly value: string
  readonly text: string
}

/** `data` holds rows when `columns` is there, else one row. A row begins with value and text. */
interface Rows {
  columns?: unknown
  data?: unknown[]
  pos?: number
}

/** Takes `list` and `data` out of the set. Nothing when neither was there. */
export function takeOptions(options: readonly Option[], props: PropertySet): readonly Option[] | undefined {
  const { list, data } = props
  delete props.list
  delete props.data
  if (!list && !data) return undefined
  const items = (typeof list === 'string' ? JSON.parse(list) : list) as readonly ListItem[] | undefined
  const listed = items?.map(({ v, n }) => optionOf([v, n])) ?? options
  return data ? withRows(listed, data) : listed
}

function withRows(options: readonly Option[], { columns, data, pos }: Rows): readonly Option[] {
  if (columns) return ((data ?? []) as unknown[][]).map(optionOf)
  if (pos === undefined) return data ? [...options, optionOf(data)] : options
  return options.flatMap((option, at) => (at !== pos ? option : data ? optionOf(data) : []))
}

const optionOf = ([value, text]: readonly unknown[]): Option => ({
  value: plainText(value ?? ''),
  text: plainText(text ?? ''),
})

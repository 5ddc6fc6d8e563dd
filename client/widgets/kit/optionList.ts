// The choices of a field. They are a list of values with their texts, or rows of a data map. The rows arrive together,
// and later changes one by one.

import { plainText } from '../../../common/texts'
import { isRecord } from '../../../common/values'
import type { PropertySet } from '../../widget'
import { givenRecords } from './givenRecord'

export interface Option {
  readonly v: unknown
  readonly n: string
  /** A second line below the text. */
  readonly d?: string
  /** Styles, or class words. */
  readonly s?: string
  /** Address of a picture, or "ion:" and the name of an icon. */
  readonly src?: string
}

/** The places of value, text and further details in a row, which depend on the names of its columns. */
export type Places = Readonly<Record<'v' | 'n', number>> &
  Readonly<Partial<Record<'d' | 's' | 'src', number>>>

/** The value comes first, and then the text. */
const IN_ORDER: Places = { v: 0, n: 1 }

export class OptionList {
  options: readonly Option[] = []
  private places = IN_ORDER

  constructor(private readonly placesIn: (columns: readonly string[]) => Places = () => IN_ORDER) {}

  /** Takes `list` and `data` from the properties. False when there was neither. */
  take(props: PropertySet): boolean {
    const { list, data } = props
    delete props.list
    delete props.data
    if (list !== undefined) this.options = givenRecords(list).map(readItem)
    if (isRecord(data)) this.takeRows(data)
    return list !== undefined || isRecord(data)
  }

  private takeRows({ columns, data, pos }: Readonly<Record<string, unknown>>): void {
    if (Array.isArray(columns)) {
      this.places = this.placesIn(columns.map((name) => plainText(name ?? '')))
      this.options = Array.isArray(data) ? data.map((row) => this.read(row)) : []
    } else if (typeof pos !== 'number') this.options = [...this.options, this.read(data)]
    else if (pos in this.options)
      this.options = this.options.toSpliced(pos, 1, ...(data === undefined ? [] : [this.read(data)]))
  }

  private read(row: unknown): Option {
    const values: readonly unknown[] = Array.isArray(row) ? row : []
    const named = Object.entries(this.places).map(([name, place]) => [name, values[place]])
    return readItem(Object.fromEntries(named))
  }
}

/** A number is the same value as its text. */
export function isSameValue(a: unknown, b: unknown): boolean {
  if (a === b) return true
  if (isEmpty(a) || isEmpty(b)) return false
  const isNumber = typeof a === 'number' || typeof b === 'number'
  return isNumber ? Number(a) === Number(b) : plainText(a) === plainText(b)
}

const isEmpty = (value: unknown): boolean => value === null || value === undefined || value === ''

function readItem({ v, n, d, s, src }: Readonly<Record<string, unknown>>): Option {
  const texts = Object.entries({ d, s, src }).filter(([, text]) => !isEmpty(text))
  const others = Object.fromEntries(texts.map(([name, text]) => [name, plainText(text)]))
  return { v, n: plainText(n ?? ''), ...others }
}

/**
 * Turns the settings of an index into its texts: the given entries, then a range of numbers or of
 * single letters, both ends included.
 */
interface Index {
  readonly list?: readonly unknown[] | string | null
  readonly minValue?: unknown
  readonly maxValue?: unknown
}

/** The given entries, then those from the first to the last value. */
export function entriesOf({ list, minValue, maxValue }: Index): string[] {
  const first = Array.from(list ?? [], String)
  if (!isSet(minValue) || !isSet(maxValue)) return first
  const [from, to] = [String(minValue), String(maxValue)]
  const number = Number.parseInt(from, 10)
  // From '1' to 'x' the end is NaN, which fails the comparison in `range`, so no entries are
  // added.
  if (!Number.isNaN(number)) return [...first, ...range(number, Number.parseInt(to, 10)).map(String)]
  const letters = range(from.charCodeAt(0), to.charCodeAt(0))
  return [...first, ...letters.map((code) => String.fromCharCode(code))]
}

const isSet = (value: unknown): boolean => value !== undefined && value !== null && value !== ''

const range = (from: number, to: number): number[] =>
  to >= from ? Array.from({ length: to - from + 1 }, (_, at) => from + at) : []

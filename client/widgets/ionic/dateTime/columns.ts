// The wheels for a date: which ones a pattern needs, which rows they have, and which date they show.

import type { Moment } from '../../../../common/moment'

/** `date` is the day of the month. `half` is the morning or the afternoon. */
type Part = 'year' | 'month' | 'date' | 'half' | 'hour' | 'hour12' | 'minute' | 'second'

export interface Column {
  readonly part: Part
  readonly rows: readonly { readonly value: number; readonly text: string }[]
}

export interface Bounds {
  readonly min: Moment
  readonly max: Moment
}

export interface Choice {
  readonly date: Moment
  /** The chosen row of each column. */
  readonly selected: readonly number[]
  /** For each column, whether its rows lie inside the bounds. */
  readonly allowed: readonly (readonly boolean[])[]
}

/**
 * For each token of a pattern, the part of the date and the pattern of its rows. Tokens for weekdays stand for the day
 * of the month.
 */
const TOKENS: ReadonlyMap<string, readonly [Part, string]> = new Map([
  ...tokens('Y YY YYYY', 'year'),
  ...tokens('M MM MMM MMMM', 'month'),
  ...tokens('Mo', 'month', 'MM'),
  ...tokens('D d e E', 'date', 'D'),
  ...tokens('Do DD DDD DDDo DDDD do dd ddd dddd', 'date', 'DD'),
  ...tokens('A a', 'half'),
  ...tokens('H HH k kk', 'hour'),
  ...tokens('h hh', 'hour12'),
  ...tokens('m mm', 'minute'),
  ...tokens('s ss', 'second'),
])
/** From the largest part to the smallest. So the month is known when the day is set. */
const ORDER: readonly Part[] = ['year', 'month', 'date', 'half', 'hour', 'hour12', 'minute', 'second']
const DATE_PARTS = new Set<Part>(['year', 'month', 'date'])
/** For a field that names none. */
export const USUAL_PATTERN = 'DD/MM/YYYY'
const YEARS_BACK = 100

/** Which of the browser's own fields has the parts of the pattern. */
export function nativeType(pattern: string): 'date' | 'time' | 'datetime-local' {
  const parts = readPattern(pattern).map(([part]) => part)
  if (parts.every((part) => DATE_PARTS.has(part) || part === 'half')) return 'date'
  return parts.some((part) => DATE_PARTS.has(part)) ? 'datetime-local' : 'time'
}

/** The date that the wheels show first for an empty field. Parts of the day without a wheel are 0. */
export function freshStart(now: Moment, pattern: string): Moment {
  const parts = readPattern(pattern).map(([part]) => part)
  const smallest = (['second', 'minute', 'hour'] as const).find((part) => parts.includes(part))
  return now.clone().startOf(smallest ?? (parts.includes('hour12') ? 'hour' : 'day'))
}

/** The bounds of a field. Without any, it has a hundred years and the first day of the year after them. */
export function boundsFor(start: Moment, { min, max }: Partial<Bounds>): Bounds {
  const year = start.clone().startOf('year')
  return {
    min: min ?? year.clone().subtract(YEARS_BACK, 'years'),
    max: max ?? year.clone().add(1, 'year'),
  }
}

/** The date itself, or the nearest date inside the bounds. */
export function within({ min, max }: Bounds, date: Moment): Moment {
  if (date.isBefore(min)) return min
  return date.isAfter(max) ? max : date
}

/** `step`: minutes between two rows. */
export function columnsOf(pattern: string, bounds: Bounds, step: number): Column[] {
  const wanted = readPattern(pattern)
  const sample = bounds.min.clone().startOf('year')
  return (wanted.length > 0 ? wanted : readPattern(USUAL_PATTERN)).map(([part, token]) => ({
    part,
    rows: valuesOf(part, token, bounds, step).map((value) => ({
      value,
      text: withPart(sample, part, value).format(token === 'Y' ? 'YYYY' : token),
    })),
  }))
}

/** The rows of the wheels for a date, or after the user has turned them. */
export function choose(
  columns: readonly Column[],
  bounds: Bounds,
  start: Moment,
  selected?: readonly number[],
): Choice {
  const wanted = within(bounds, selected ? dateOf(columns, start, selected) : start)
  const allowed = columns.map(({ part, rows }) =>
    rows.map(({ value }) => isWithin(bounds, wanted, part, value)),
  )
  const nearest = columns.map(({ part, rows }, at) => {
    const isOpen = allowed[at] ?? []
    const own = rows.findIndex(({ value }, row) => isOpen[row] && value === valueIn(wanted, part))
    return own < 0 ? Math.max(0, isOpen.indexOf(true)) : own
  })
  return { date: dateOf(columns, wanted, nearest), selected: nearest, allowed }
}

function tokens(names: string, part: Part, pattern?: string): [string, readonly [Part, string]][] {
  return names.split(' ').map((name) => [name, [part, pattern ?? name]])
}

function readPattern(pattern: string): (readonly [Part, string])[] {
  return (pattern.match(/[a-z]+/gi) ?? []).flatMap((token) => {
    const found = TOKENS.get(token)
    return found ? [found] : []
  })
}

function valuesOf(part: Part, token: string, { min, max }: Bounds, step: number): number[] {
  switch (part) {
    case 'year':
      return range(min.year(), Math.max(min.year(), max.year()))
    case 'month':
      return range(0, 11)
    case 'date':
      return range(1, 31)
    case 'half':
      return [0, 1]
    case 'hour':
      return token.startsWith('k') ? [...range(1, 23), 0] : range(0, 23)
    case 'hour12':
      return range(0, 11)
    case 'minute':
      return range(0, 59).filter((minute) => minute % Math.max(1, Math.floor(step)) === 0)
    case 'second':
      return range(0, 59)
  }
}

const range = (from: number, to: number): number[] =>
  Array.from({ length: to - from + 1 }, (_, at) => from + at)

function dateOf(columns: readonly Column[], start: Moment, selected: readonly number[]): Moment {
  return ORDER.reduce((date, part) => {
    const at = columns.findIndex((column) => column.part === part)
    const row = columns[at]?.rows[selected[at] ?? 0]
    return row ? withPart(date, part, row.value) : date
  }, start)
}

function valueIn(date: Moment, part: Part): number {
  if (part === 'half') return date.hour() < 12 ? 0 : 1
  return part === 'hour12' ? date.hour() % 12 : date.get(part)
}

function withPart(date: Moment, part: Part, value: number): Moment {
  const hour = date.hour()
  if (part === 'half') return date.clone().hour((hour % 12) + 12 * value)
  if (part === 'hour12') return date.clone().hour(hour - (hour % 12) + value)
  // The month may be shorter than the day requires.
  return date.clone().set(part, part === 'date' ? Math.min(value, date.daysInMonth()) : value)
}

function isWithin({ min, max }: Bounds, date: Moment, part: Part, value: number): boolean {
  if (part === 'half') return true
  if (part === 'date' && value > date.daysInMonth()) return false
  const chosen = withPart(date, part, value)
  const unit = part === 'hour12' ? 'hour' : part
  return chosen.isSameOrAfter(min, unit) && chosen.isSameOrBefore(max, unit)
}

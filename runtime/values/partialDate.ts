// Partial dates as people type them into filters: "2024", "3/2024", "gen 2024", "gen", "today".

import { moment } from '../../common/moment'
import type { Moment } from '../../common/moment'
import type { Locale, MomentFactory } from './locale'

const RELATIVE_DAYS = new Map([
  ['yesterday', -1],
  ['today', 0],
  ['tomorrow', 1],
])

const MONTH_PATTERNS = ['MM/YYYY', 'M/YYYY', 'MM-YYYY', 'M-YYYY', 'MM.YYYY', 'M.YYYY']

/**
 * The start of the year, month or day that the text names, or null. `amount` moves it by whole years, months or days: 1
 * gives the first moment after the named range.
 */
export function parsePartialDate(text: string, amount = 0, locale?: Locale): Date | null {
  const factory: MomentFactory = locale?.moment ?? plainMoment
  const range = partialRange(text, factory)
  return range?.start.isValid() ? range.start.add(amount, range.unit).toDate() : null
}

function partialRange(
  text: string,
  factory: MomentFactory,
): { start: Moment; unit: 'year' | 'month' | 'day' } | null {
  const year = factory(text, 'YYYY', true)
  if (year.isValid()) return { start: year, unit: 'year' }
  const month = factory(text, MONTH_PATTERNS, true)
  if (month.isValid()) return { start: month, unit: 'month' }
  const days = RELATIVE_DAYS.get(text.toLowerCase())
  if (days !== undefined) return { start: factory().startOf('day').add(days, 'day'), unit: 'day' }
  // Short names of months have 3 characters in most languages. With a year the text has 8.
  if (text.length === 3)
    return { start: factory(`${text} ${factory().year()}`, 'MMM YYYY', true), unit: 'month' }
  if (text.length === 8) return { start: factory(text, 'MMM YYYY', true), unit: 'month' }
  return null
}

const plainMoment: MomentFactory = (input, format, strict) =>
  typeof input === 'string' && format !== undefined
    ? moment(input, typeof format === 'string' ? format : [...format], strict)
    : moment()

// The names of months and days in a language, and how it writes numbers and amounts. All of it is read from samples
// that the browser formats.

import { COUNTRY_CURRENCIES } from './currencies'

export interface NumberPattern {
  /** "#" stands for a digit, "¤" for the currency sign: "#,##0.###". */
  pattern: string
  /** The currency sign, or the decimal separator of plain numbers. */
  symbol: string | undefined
  fraction: number
  rounding: number
  positive: string
  negative: string
  decimal: string | undefined
  grouping: string | undefined
}

const SAMPLE = 1000.12345
const FORMAT = {
  // Some languages only group longer numbers. The sample must show both separators.
  useGrouping: 'always',
  numberingSystem: 'latn',
} as const

export function monthNames(locale: string | undefined): string[] {
  const format = new Intl.DateTimeFormat(tag(locale), { month: 'long' })
  return Array.from({ length: 12 }, (_, month) => format.format(new Date(2020, month, 15)))
}

/** The names of the days, from Sunday. */
export function dayNames(locale: string | undefined): string[] {
  const format = new Intl.DateTimeFormat(tag(locale), { weekday: 'long' })
  // 1 November 2020 was a Sunday.
  return Array.from({ length: 7 }, (_, day) => format.format(new Date(2020, 10, 1 + day)))
}

export function numberPattern(locale: string | undefined): NumberPattern {
  const parts = new Intl.NumberFormat(tag(locale), FORMAT).formatToParts(SAMPLE)
  const fraction = textOf(parts, 'fraction')?.length ?? 0
  return {
    ...separators(parts),
    pattern: pattern(parts, '#'.repeat(fraction)),
    symbol: textOf(parts, 'decimal'),
    fraction,
    rounding: 0,
    positive: '',
    negative: '-',
  }
}

/** How the locale writes amounts in its country's currency. Without a country it is US dollars. */
export function currencyPattern(locale: string | undefined): NumberPattern {
  const country = /_([^_-]+)/.exec(locale ?? '')?.[1]?.toUpperCase() ?? ''
  const currency = COUNTRY_CURRENCIES.get(country) ?? 'USD'
  const parts = new Intl.NumberFormat(tag(locale), { ...FORMAT, style: 'currency', currency }).formatToParts(
    SAMPLE,
  )
  const sign = textOf(parts, 'currency') ?? currency
  const fraction = textOf(parts, 'fraction') ?? ''
  return {
    ...separators(parts),
    pattern: pattern(parts, fraction),
    symbol: sign,
    fraction: fraction.length,
    rounding: 0,
    positive: sign,
    negative: `-${sign}`,
  }
}

function tag(locale = ''): string {
  try {
    return Intl.getCanonicalLocales(locale.replace('_', '-'))[0]!
  } catch {
    // Some browsers have no language, or that of a machine without one: "C".
    return 'en-US'
  }
}

function textOf(parts: Intl.NumberFormatPart[], type: Intl.NumberFormatPartTypes): string | undefined {
  return parts.find((part) => part.type === type)?.value
}

function separators(parts: Intl.NumberFormatPart[]): Pick<NumberPattern, 'decimal' | 'grouping'> {
  return { decimal: textOf(parts, 'decimal'), grouping: textOf(parts, 'group') }
}

/** The sample with "#" for digits that may be missing, and "¤" for the currency sign. */
function pattern(parts: Intl.NumberFormatPart[], fraction: string): string {
  const written: Partial<Record<Intl.NumberFormatPartTypes, (value: string) => string>> = {
    integer: (digits) => digits.replace('1', '#').replace('00', '##'),
    fraction: () => fraction,
    currency: () => '¤',
  }
  return parts.map(({ type, value }) => written[type]?.(value) ?? value).join('')
}

/*
 * Compares names and patterns with literal strings, though the module takes them from Intl, so the
 * outcome also rests on the locale data of the runtime.
 */
import { expect, test } from 'vitest'
import { currencyPattern, dayNames, monthNames, numberPattern } from './locale'

/**
 * Italian amounts have this character before the sign, and a typed space would not match.
 */
const NO_BREAK_SPACE = '\u00A0'

test('names of months and days, Sunday first', () => {
  expect([monthNames('it_IT')[0], dayNames('it_IT')[0], dayNames('it_IT')[1]]).toEqual([
    'gennaio',
    'domenica',
    'lunedì',
  ])
  // Neither value is a valid language tag, so both end in the catch that answers en-US.
  for (const none of [undefined, 'C']) expect(monthNames(none)[11]).toBe('December')
})

test.each([
  ['en_US', '#,##0.###', ',', '.', '¤#,##0.12', '$', 2],
  ['it_IT', '#.##0,###', '.', ',', `#.##0,12${NO_BREAK_SPACE}¤`, '€', 2],
  // A language without a country pays in dollars, a currency without cents has no fraction.
  ['it', '#.##0,###', '.', ',', `#.##0,12${NO_BREAK_SPACE}¤`, 'USD', 2],
  ['ja_JP', '#,##0.###', ',', '.', '¤#,##0', '￥', 0],
])('numbers and amounts of %s', (locale, pattern, grouping, decimal, amount, sign, cents) => {
  // Intl rounds the sample 1000.12345 to three decimals, hence the fraction of 3.
  expect(numberPattern(locale)).toEqual({
    pattern,
    grouping,
    decimal,
    symbol: decimal,
    fraction: 3,
    rounding: 0,
    positive: '',
    negative: '-',
  })
  expect(currencyPattern(locale)).toMatchObject({
    pattern: amount,
    symbol: sign,
    positive: sign,
    negative: `-${sign}`,
    fraction: cents,
  })
})

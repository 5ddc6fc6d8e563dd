// Which wheels a pattern gives, and how they turn each other.

import { expect, test } from 'vitest'
import { moment } from '../../../../common/moment'
import { boundsFor, choose, columnsOf, freshStart, nativeType } from './columns'

const SHOWN = 'YYYY-MM-DD HH:mm:ss'

/** What the wheels show for a value, and the date that they give after some are turned to these texts. */
function turn(
  pattern: string,
  value: string,
  turns: readonly (readonly [column: number, text: string])[] = [],
  { min, max, step = 1 }: { min?: string; max?: string; step?: number } = {},
): { shown: string; date: string; first: string; last: string } {
  // The Italian names in the expected texts, such as "maggio", come from this locale.
  const start = moment(value).locale('it')
  const bounds = boundsFor(start, { min: min ? moment(min) : undefined, max: max ? moment(max) : undefined })
  const columns = columnsOf(pattern, bounds, step)
  // The first choice puts the wheels on the value. Each turn then starts from the date and rows of
  // the choice before it, so turns add up as they do for a user. A text that no row has gives -1,
  // and that part of the date stays as it is.
  let choice = choose(columns, bounds, start)
  for (const [at, text] of turns) {
    const rows = columns[at]!.rows.map((row) => row.text)
    choice = choose(columns, bounds, choice.date, choice.selected.with(at, rows.indexOf(text)))
  }
  const textAt = (find: (allowed: readonly boolean[], at: number) => number): string =>
    columns.map(({ rows }, at) => rows[find(choice.allowed[at]!, at)]?.text).join(' ')
  return {
    shown: textAt((_, at) => choice.selected[at]!),
    date: choice.date.format(SHOWN),
    first: textAt((allowed) => allowed.indexOf(true)),
    last: textAt((allowed) => allowed.lastIndexOf(true)),
  }
}

// "YYYYMMDD" is one run of letters and no known token, so it names no part, just like the empty
// pattern. Both end as a date.
test.each([
  ['DD/MM/YYYY', 'date'],
  ['HH:mm', 'time'],
  ['D MMMM, hh:mm A', 'datetime-local'],
  ['YYYYMMDD', 'date'],
  ['', 'date'],
])('%s is a field for a %s', (pattern, type) => {
  expect(nativeType(pattern)).toBe(type)
})

test('a date keeps what has no wheel', () => {
  // Without bounds the years run from 1926 to 2027. The upper bound is 1 January 2027, but each
  // wheel compares by its own unit, so 2027 is open as a year and December 2027 isn't looked at
  // here.
  expect(turn('DD/MM/YYYY', '2026-05-17T20:30')).toEqual({
    shown: '17 05 2026',
    date: '2026-05-17 20:30:00',
    first: '01 01 1926',
    last: '31 12 2027',
  })
  const fresh = freshStart(moment('2026-05-17T20:30:12'), 'DD/MM/YYYY')
  expect(fresh.format(SHOWN)).toBe('2026-05-17 00:00:00')
  expect(freshStart(moment('2026-05-17T20:30:12'), 'HH:mm').format(SHOWN)).toBe('2026-05-17 20:30:00')
})

test('names follow the language, and any day is one of the month', () => {
  expect(turn('dddd MMMM YY', '2026-05-07').shown).toBe('07 maggio 26')
})

test('the day follows the month, and both stay inside the bounds', () => {
  // The month is set before the day: 31 March becomes 30 April, and the wanted 31 is then cut to
  // the 30 days of April.
  expect(turn('DD/MM/YYYY', '2026-03-31', [[1, '04']]).date).toBe('2026-04-30 00:00:00')
  expect(
    turn('DD/MM/YYYY', '2026-02-10', [
      [1, '03'],
      [0, '31'],
    ]).shown,
  ).toBe('31 03 2026')
  const year = { min: '2026-12-23', max: '2027-12-23' }
  // In December 2026 the days before the 23rd are closed, while the year wheel already offers
  // 2027.
  expect(turn('DD/MM/YYYY', '2026-12-25', [], year)).toMatchObject({
    first: '23 12 2026',
    last: '31 12 2027',
  })
  // The turn gives 25 December 2027, two days after the upper bound, so the wheels go back to the
  // 23rd. In 2027 the earlier months and days are open.
  expect(turn('DD/MM/YYYY', '2026-12-25', [[2, '2027']], year)).toMatchObject({
    shown: '23 12 2027',
    first: '01 01 2026',
    last: '23 12 2027',
  })
  expect(turn('DD/MM/YYYY', '2020-01-01', [], year).date).toBe('2026-12-23 00:00:00')
})

test('minutes go in steps, and the clock has noon', () => {
  const quarters = { step: 15, min: '2026-05-17T18:20', max: '2026-05-17T23:00' }
  // There is no row for minute 7. The first open row is taken then, not the nearest one.
  expect(turn('HH:mm', '2026-05-17T20:07', [], quarters).date).toBe('2026-05-17 20:00:00')
  // At 18 o'clock the rows 00 and 15 lie before 18:20, so 30 is the first open one.
  expect(turn('HH:mm', '2026-05-17T20:30', [[0, '18']], quarters)).toMatchObject({
    shown: '18 30',
    first: '18 30',
  })
  // Noon is row 0 of the twelve hours in the afternoon half, and its text is 12.
  expect(turn('hh:mm A', '2026-05-17T12:05')).toMatchObject({
    shown: '12 05 PM',
    date: '2026-05-17 12:05:00',
  })
  // The half stays PM, so the row 08 means 12 + 8 = 20.
  expect(turn('hh:mm A', '2026-05-17T12:05', [[0, '08']]).date).toBe('2026-05-17 20:05:00')
  expect(turn('kk:mm', '2026-05-17T00:05').shown).toBe('24 05')
})

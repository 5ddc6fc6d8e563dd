/*
 * Pins the date helpers with fixed moments and exact results. Inputs ending in Z are UTC, while
 * texts without an offset are already the town's time, so the two kinds together show the shift to
 * Europe/Rome. One test sets a fake clock, and the hook gives the real one back.
 */
import { afterEach, expect, test, vi } from 'vitest'
import {
  diffBetweenDates,
  formatData,
  formatMinutes,
  getAge,
  getDaysInMonth,
  getStartEndDate,
  getYearWeek,
  isAfter,
  isBefore,
  isBetWeen,
  isSameDay,
  minuteOfDay,
  secondsToMinutes,
} from './dates'

afterEach(() => void vi.useRealTimers())

test('moments are shown by the clock of the town, summer and winter', () => {
  expect(formatData('2024-03-05')).toBe('05/03/2024')
  // 23:30 UTC in winter is 00:30 in Rome, already the 6th. In July the offset is two hours, so
  // 10:00 becomes 12:00.
  expect(formatData(new Date('2024-03-05T23:30:00Z'), 'DD MMMM YYYY')).toBe('06 marzo 2024')
  expect(formatData(new Date('2024-07-05T10:00:00Z'), 'HH:mm')).toBe('12:00')
  expect(formatData('2024-03-05', 'dddd D MMMM', 'en')).toBe('Tuesday 5 March')
  expect(minuteOfDay(new Date('2024-01-01T17:30:00Z'))).toBe(18 * 60 + 30)
  expect(isSameDay(new Date('2024-01-01T23:10:00Z'), '2024-01-02')).toBe(true)
})

test('a period holds its last day whole, and both its ends', () => {
  // The ends carry hours that would shut out 00:00 of the 1st and 23:59 of the 3rd if moments were
  // compared instead of days.
  const inPeriod = (day: string): boolean => isBetWeen(day, '2024-05-01 18:00', '2024-05-03 09:00')
  expect(
    ['2024-04-30 23:59', '2024-05-01 00:00', '2024-05-03 23:59', '2024-05-04 00:00'].map(inPeriod),
  ).toEqual([false, true, true, false])
  expect(isBetWeen('2024-05-02', '2024-05-03', '2024-05-01')).toBe(false)
  expect([isBefore('2024-05-01', '2024-05-01'), isAfter('2024-05-02', '2024-05-01')]).toEqual([false, true])
})

test('months have their days, weeks belong to one year, and people grow older on their birthday', () => {
  expect([getDaysInMonth(2, 2024), getDaysInMonth(2, 2023), getDaysInMonth(0, 2024)]).toEqual([29, 28, 31])
  expect(['2024-12-30', '2024-12-29', '2021-01-01'].map((day) => getYearWeek(day))).toEqual([
    '202501',
    '202452',
    '202153',
  ])
  expect([getAge('2000-03-10', '2024-03-09'), getAge('2000-03-10', '2024-03-10')]).toEqual([23, 24])
  // `getStartEndDate` takes its year from the clock. 2024 is a leap year, so the current month
  // ends on the 29th.
  vi.useFakeTimers({ now: new Date('2024-02-10T12:00:00Z') })
  const days = (month?: number): string[] => getStartEndDate(month).map((date) => date.format('DD/MM/YY HH'))
  expect([days(), days(11)]).toEqual([
    ['01/02/24 00', '29/02/24 00'],
    ['01/12/24 00', '31/12/24 00'],
  ])
})

// Without a mask, `hmin` applies. An unknown mask gives the bare hours as a number, even when the
// unit is asked for.
test.each([
  [60, undefined, undefined, 1],
  [200, 'hmin', undefined, '3h 20min'],
  [180, 'hmin', true, '3h'],
  [119.7, 'hmin', undefined, '1h 60min'],
  [61, 'oremin', undefined, '1ora 1min'],
  [30, 'oremin', undefined, '0ore 30min'],
  [120, 'oremin', true, '2ore'],
  [90, 'other', true, 1],
])('%d minutes as %s', (minutes, mask, withUnit, text) => {
  expect(formatMinutes(minutes, mask, withUnit)).toBe(text)
})

test('seconds are shown as minutes, and the time between two moments is rounded', () => {
  expect([5, 75, 600, 3725].map(secondsToMinutes)).toEqual(['00:05', '01:15', '10:00', '62:05'])
  const [ten, later] = ['2024-05-01 10:00:00', '2024-05-01 10:01:30']
  expect(diffBetweenDates('minutes', ten, later)).toBe(2)
  // -1.5 minutes become -1, because `Math.round` takes halves upwards.
  expect(diffBetweenDates('minutes', later, ten)).toBe(-1)
  expect(diffBetweenDates('seconds', ten, later)).toBe(90)
  expect(diffBetweenDates('hours', ten, later)).toBeUndefined()
})

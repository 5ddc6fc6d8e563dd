/*
 * Checks the ticks for the default range, for negative and fractional ones, and for a range whose
 * two ends are the same.
 */
import { expect, test } from 'vitest'
import { ticksOf } from './gaugeTicks'

test.each([
  [{}, '0 20 40 60 80 100'],
  [{ minValue: 10, maxValue: 35 }, '10 15 20 25 30 35'],
  [{ minValue: -50, maxValue: 0 }, '-50 -40 -30 -20 -10 0'],
  [{ minValue: 0, maxValue: 1 }, '0 0.2 0.4 0.6 0.8 1'],
  [{ minValue: 0, maxValue: 0.02 }, '0 0.004 0.008 0.012 0.016 0.02'],
  [{ minValue: 5, maxValue: 5 }, '5 5 5 5 5 5'],
])('the ticks of %o are %s', (range, ticks) => {
  expect(ticksOf(range).join(' ')).toBe(ticks)
})

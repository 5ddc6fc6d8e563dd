/*
 * Checks both ways of reading a moment, by its digits and through the client library's parser,
 * against the same instant in UTC.
 */
import { expect, test } from 'vitest'
import { readMoment } from './readMoment'

// Digits after the third place are cut, not rounded: ".019999" gives 19 milliseconds. ".5" counts
// as 500.
test.each([
  ['2026-12-24 19:30:00+00', '2026-12-24T19:30:00.000Z'],
  ['2026-12-24 00:30:05.5+01', '2026-12-23T23:30:05.500Z'],
  ['2026-12-24 19:30:00.019999-03', '2026-12-24T22:30:00.019Z'],
  ['2026-12-24 19:30:00.12+05:30', '2026-12-24T14:00:00.120Z'],
  ['1866-12-12 00:00:00+00:49:56', '1866-12-11T23:10:04.000Z'],
  ['0476-09-04 12:00:00+00', '0476-09-04T12:00:00.000Z'],
  ['0044-03-15 12:00:00+00 BC', '-000043-03-15T12:00:00.000Z'],
  ['10000-01-01 00:00:00+00', '+010000-01-01T00:00:00.000Z'],
])('%s', (text, expected) => {
  expect((readMoment(text) as Date).toISOString()).toBe(expected)
})

// Neither text has a dash at place 4, so the library's parser reads both.
test('what lies before or after all moments is endless, and no date', () => {
  expect(['-infinity', 'infinity'].map(readMoment)).toEqual([-Infinity, Infinity])
})

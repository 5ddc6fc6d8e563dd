import { expect, test } from 'vitest'
import { cleanNumberText, isIncomplete, withPoint } from './numberText'
import type { NumberLimits } from './numberText'

const limits = (given: Partial<NumberLimits>): NumberLimits => ({
  step: '',
  min: '',
  max: '',
  maxLength: 10,
  ...given,
})

test.each<[Partial<NumberLimits>, typed: string, cleaned: string]>([
  [{ step: '0.01' }, '12.345', '12.34'],
  [{ step: '0.01' }, '12,3', '12.3'],
  [{}, '12.5', '12'],
  [{}, '1-2', '12'],
  [{}, '--5', '-5'],
  [{}, '1e3 €', '13'],
  [{ step: '0.05' }, '1.07', '1.05'],
  [{ step: '0.05' }, '1234.57', '1234.55'],
  [{ step: '0.05' }, '-1.07', '-1.05'],
  // On the way to 1.25 and to 15.
  [{ step: '0.25' }, '1.2', '1.2'],
  [{ min: '10' }, '1', '1'],
  [{ step: 'any' }, '1.234567', '1.234567'],
  [{ maxLength: 3 }, '1234', '234'],
  [{ maxLength: 3, step: '0.1' }, '12.3', '12.3'],
  [{ step: '0.01' }, '12..', '12'],
  [{ step: '0.01' }, '.5', '.5'],
])('a number field with %o keeps of "%s" while it is typed "%s"', (given, typed, cleaned) => {
  expect(cleanNumberText(typed, limits(given))).toBe(cleaned)
})

test.each<[Partial<NumberLimits>, typed: string, cleaned: string]>([
  [{ step: '0.1', min: '1' }, '0.5', '1'],
  [{ min: '10', max: '20' }, '200', '20'],
  [{ step: '0.25' }, '1.2', '1.00'],
  [{ min: '10' }, '', ''],
])('when the edit of %o is finished, "%s" becomes "%s"', (given, typed, cleaned) => {
  expect(cleanNumberText(typed, limits(given), { isFinal: true })).toBe(cleaned)
})

test('a text that grows too long gives way to the last good one', () => {
  expect(cleanNumberText('1234', limits({ maxLength: 3 }), { accepted: '123' })).toBe('123')
})

test('a number waits for its digits only where they may come', () => {
  expect(isIncomplete('12.', limits({ step: '0.01' }))).toBe(true)
  expect(isIncomplete('12.', limits({}))).toBe(false)
  expect(isIncomplete('-', limits({}))).toBe(true)
})

test.each([
  ['1.234.567', '1234567'],
  ['1.234', '1.234'],
  ['1,234.567', '1234.567'],
  ['1.000,50', '1000.50'],
  ['1,000.50', '1000.50'],
  ['-1.234.567,5', '-1234567.5'],
  ['1,5', '1.5'],
  [',5', '.5'],
  ['12', '12'],
])('a number from elsewhere, "%s", becomes "%s"', (text, expected) => {
  expect(withPoint(text)).toBe(expected)
})

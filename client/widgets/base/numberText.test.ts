import { expect, test } from 'vitest'
import { moveIntoLimits, readNumber } from './numberText'
import type { NumberLimits } from './numberText'

test.each<[text: string, decimals: number, number: string]>([
  ['12', 2, '12'],
  ['1,5', 2, '1.5'],
  [',5', 2, '.5'],
  ['12..', 2, '12'],
  ['12.345', 2, '12.34'],
  ['1.234567', Infinity, '1.234567'],
  ['12.5', 0, '12'],
  // A separator that comes again parts thousands. So does one before three digits where there are no decimals.
  ['1.234.567', 3, '1234567'],
  ['1.234', 3, '1.234'],
  ['45.120', 0, '45120'],
  // A price, in the language of the browser: here a point comes before decimals.
  ['1,250', 2, '1250'],
  ['0,125', 2, '0.12'],
  ['0.125', 0, '0'],
  ['3.14159', 0, '3'],
  ['1,234.567', 0, '1234'],
  // On the way to 1.234.567.
  ['1.234.5', 2, '1234.5'],
  ['1,234.567', 3, '1234.567'],
  ['-1.234.567,5', 2, '-1234567.5'],
  ['€ 1 000,50', 2, '1000.50'],
  ['1e3 €', 0, '13'],
  ['1-2', 0, '12'],
  ['--5', 0, '-5'],
  ['-', 0, ''],
])('"%s" with %d decimals is "%s"', (text, decimals, number) => {
  expect(readNumber(text, decimals)).toBe(number)
})

test.each<[Partial<NumberLimits>, number: string, moved: string]>([
  [{ step: '0.05' }, '1.07', '1.05'],
  [{ step: '0.05' }, '1234.57', '1234.55'],
  [{ step: '0.05' }, '-1.07', '-1.05'],
  [{ step: '0.25' }, '1.2', '1.00'],
  [{ step: 'any' }, '1.234567', '1.234567'],
  [{ step: '0.1', min: '1' }, '0.5', '1'],
  [{ min: '10', max: '20' }, '200', '20'],
  [{ min: '10' }, '', ''],
])('within %o, "%s" becomes "%s"', (given, number, moved) => {
  expect(moveIntoLimits(number, { step: '', min: '', max: '', ...given })).toBe(moved)
})

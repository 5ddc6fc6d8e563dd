/*
 * Checks the entries that a list, numbers and letters give, and that a range which is reversed,
 * mixed or lacks an end adds none.
 */
import { expect, test } from 'vitest'
import { entriesOf } from './indexEntries'

test.each([
  [{ list: ['#'], minValue: 'A', maxValue: 'C' }, '# A B C'],
  [{ list: 'XYZ' }, 'X Y Z'],
  [{ minValue: '8', maxValue: 11 }, '8 9 10 11'],
  [{ minValue: 0, maxValue: 2 }, '0 1 2'],
  [{ minValue: 'Z', maxValue: 'A' }, ''],
  [{ minValue: '1', maxValue: 'x' }, ''],
  [{ minValue: 'A' }, ''],
])('%o gives "%s"', (index, entries) => {
  expect(entriesOf(index).join(' ')).toBe(entries)
})

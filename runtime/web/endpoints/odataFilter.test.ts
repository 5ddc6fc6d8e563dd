import { expect, test } from 'vitest'
import { writeFilter } from './odataFilter'

test.each([
  ['eq', 'S', "Size eq 'Small'"],
  ['eq', null, 'Size eq null'],
  // No document has a value that isn't in the list, not even those without one.
  ['eq', 'X', '(Size eq null) and (Size ne null)'],
  ['in', ['S', 'X'], "(Size eq 'Small') or ((Size eq null) and (Size ne null))"],
] as const)('a column with a list of values that is %s %j', (is, value, filter) => {
  const literal = (_column: string, one: unknown) => (one === 'S' ? "'Small'" : 'null')
  expect(writeFilter({ column: 'Size', is, value }, String, literal)).toBe(filter)
})

/*
 * Checks that `readLiteral` gives back an existing time of day or date unchanged, and fails for
 * hour 24 and for 29 February outside a leap year.
 */
import { expect, test } from 'vitest'
import { openSession } from '../../../test/support/session'
import { DocumentProperty } from '../../documents/documentProperty'
import { readLiteral } from './literals'

const { session } = openSession()

test.each([
  ['ti', '23:59:59.5', true],
  ['ti', '24:00', false],
  ['da', '2024-02-29', true],
  ['da', '2023-02-29', false],
] as const)('a filter may have the %s %s: %s', (type, text, isValue) => {
  const read = () => readLiteral(text, new DocumentProperty(undefined, { name: 'Closes', type }), session)
  if (isValue) expect(read()).toBe(text)
  else expect(read).toThrow('not a valid value')
})

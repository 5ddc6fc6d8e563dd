import { expect, test } from 'vitest'
import { pageSettings, readServiceSettings } from './serviceSettings'

test('pages that still pay with test accounts hear that these are gone', () => {
  const told = pageSettings(readServiceSettings({}), 'https://town.test')
  // Pages keep what they aren't told anew.
  expect(told).toHaveProperty('testAccounts', '')
})

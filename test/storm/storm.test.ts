/*
 * Runs a small storm, 16 orders from 8 phones, and expects no faults.
 */
import { expect, test } from 'vitest'
import { createTestDatabase } from '../support/postgres'
import { runStorm } from './storm'

test('in a storm every customer gets his order once, and pays for it once', async () => {
  const database = await createTestDatabase()
  const { faults, notes } = await runStorm({ seed: 1, phones: 8, ordersOfEach: 2, database, workers: 2 })
  // The notes explain a failure.
  expect(faults, notes).toEqual([])
}, 300_000)

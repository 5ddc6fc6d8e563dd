/*
 * Sends from two addresses through one Pace and measures how long each waits, or which answers it
 * gets. At 1000 a second, ten times 100 is a second's worth, while the other address sends only
 * 200.
 */
import { expect, test } from 'vitest'
import { Pace } from './pace'

test('whoever sends too fast waits, and nobody in another network does', async () => {
  const pace = new Pace(1000)
  const timeFor = async (address: string, times: number): Promise<number> => {
    const start = performance.now()
    await Promise.all(Array.from({ length: times }, () => pace.wait(address, 100)))
    return performance.now() - start
  }
  const [fast, other] = await Promise.all([timeFor('10.0.0.1', 10), timeFor('10.0.0.2', 2)])
  expect(fast).toBeGreaterThan(700)
  expect(other).toBeLessThan(500)
})

test('whoever would have to wait for too long is sent away at once', async () => {
  // With this second argument three of ten are let in and seven refused, and the other address is
  // still let in afterwards.
  const pace = new Pace(1000, 100)
  const answers = await Promise.all(Array.from({ length: 10 }, () => pace.wait('10.0.0.1', 100)))
  expect(answers).toEqual([true, true, true, ...Array<boolean>(7).fill(false)])
  expect(await pace.wait('10.0.0.2', 100)).toBe(true)
})

/*
 * Fake timers show that the limit of a `TurnQueue` counts from the latest turn, not only from a
 * caller's arrival.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { TurnQueue } from './turnQueue'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('a long queue that moves is waited for, a turn that never ends is not', async () => {
  const queue = new TurnQueue()
  const work = (): Promise<void> => new Promise((resolve) => setTimeout(resolve, 20_000))
  // The fourth waits 60 seconds, twice the limit, but a turn begins every 20.
  const moving = Promise.all([queue.run(work), queue.run(work), queue.run(work), queue.run(work)])
  await vi.advanceTimersByTimeAsync(80_000)
  await moving
  // Nobody ends this turn.
  await queue.take()
  const stuck = Promise.allSettled([queue.run(work)])
  await vi.advanceTimersByTimeAsync(30_000)
  expect(await stuck).toMatchObject([{ reason: { message: 'Deadlock timeout' } }])
})

/*
 * Floods one SpareTime from a single address, then checks after turns of the event loop how far it
 * and a newcomer have got. `done` holds the addresses in the order their waits ended.
 */
import { setImmediate as turn } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { SpareTime } from './spareTime'

test('whoever sends masses waits for others, but not while nobody else is there', async () => {
  const spare = new SpareTime(0.001)
  const done: string[] = []
  const send = (address: string): void =>
    void spare.wait(address, 1).then(
      () => done.push(address),
      () => undefined,
    )
  for (let i = 0; i < 100; i++) send('10.0.0.1')
  await turn()
  expect(done.length).toBeLessThan(10)
  // Comes behind more than ninety waiting messages, yet five turns must be enough for it.
  send('10.0.0.2')
  for (let i = 0; i < 5; i++) await turn()
  expect(done).toContain('10.0.0.2')
  for (let i = 0; i < 100; i++) await turn()
  expect(done).toHaveLength(101)
})

/*
 * Checks the order in which waiting networks get a single slot.
 */
import { expect, test } from 'vitest'
import { FairTurns } from './fairTurns'

test('whoever asks for masses waits alone', async () => {
  const turns = new FairTurns(1)
  const order: string[] = []
  const work = async (address: string): Promise<void> => {
    const end = await turns.take(address)
    order.push(address)
    await new Promise((resolve) => setTimeout(resolve))
    end()
  }
  const asked = ['10.0.0.6', '10.0.0.6', '10.0.0.6', '10.0.0.6', '2001:db8::1', '2001:db8::2', '10.0.0.7']
  await Promise.all(asked.map(work))
  // The first runs at once. Then three lines rotate, both IPv6 addresses sharing one: .6, ::1, .7,
  // then .6, ::2, then .6.
  expect(order).toEqual([
    '10.0.0.6',
    '10.0.0.6',
    '2001:db8::1',
    '10.0.0.7',
    '10.0.0.6',
    '2001:db8::2',
    '10.0.0.6',
  ])
})

import { expect, test } from 'vitest'
import { nextTurn, turnEnded } from './turns'

test('turns keep their order, and what a turn asks for waits for the next', async () => {
  const order: string[] = []
  nextTurn(() => {
    order.push('a')
    nextTurn(() => order.push('c'))
  })
  nextTurn(() => order.push('b'))
  await turnEnded()
  expect(order).toEqual(['a', 'b'])
  await turnEnded()
  expect(order).toEqual(['a', 'b', 'c'])
})

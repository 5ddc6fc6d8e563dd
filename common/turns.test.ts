import { AsyncLocalStorage } from 'node:async_hooks'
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

test('each callback runs in the call chain that asked for it', async () => {
  const chain = new AsyncLocalStorage<string>()
  const seen: unknown[] = []
  for (const name of ['one', 'other']) chain.run(name, () => nextTurn(() => seen.push(chain.getStore())))
  nextTurn(() => seen.push(chain.getStore()))
  await turnEnded()
  expect(seen).toEqual(['one', 'other', undefined])
})

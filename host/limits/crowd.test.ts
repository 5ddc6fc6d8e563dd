/*
 * Checks how Crowd admits responses, using real ServerResponse objects on unconnected sockets, so
 * the tests themselves have to emit close or destroy them.
 */
import { IncomingMessage, ServerResponse } from 'node:http'
import { Socket } from 'node:net'
import { expect, test } from 'vitest'
import { Crowd } from './crowd'

const visit = (): ServerResponse => new ServerResponse(new IncomingMessage(new Socket()))

test('whoever finds no room waits for those who go, and not for ever', async () => {
  const crowd = new Crowd(2, 100)
  const [first, second, ...others] = Array.from({ length: 5 }, visit)
  const admit = (response: ServerResponse): Promise<boolean> => crowd.admit('10.0.0.1', response)
  expect([await admit(first!), await admit(second!)]).toEqual([true, true])
  const answers = Promise.all(others.map(admit))
  others[0]!.destroy()
  // Each close wakes one in line. The destroyed one is refused but wakes the next himself, so two
  // closes still bring in the two behind him.
  for (const response of [first!, second!]) response.emit('close')
  expect(await answers).toEqual([false, true, true])
  // Both places are taken again, so this visitor is refused after 100 milliseconds.
  expect([await admit(visit()), await crowd.admit('10.0.0.2', visit())]).toEqual([false, true])
})

test('whoever has left before he is counted takes no room for ever', async () => {
  const crowd = new Crowd(1)
  const response = visit()
  response.destroy()
  expect(await crowd.admit('10.0.0.1', response)).toBe(false)
  expect(crowd.hasRoom('10.0.0.1')).toBe(true)
})

import { IncomingMessage, ServerResponse } from 'node:http'
import { Socket } from 'node:net'
import { expect, test } from 'vitest'
import { Crowd } from './crowd'

test('whoever has left before he is counted takes no room for ever', () => {
  const crowd = new Crowd(1)
  const response = new ServerResponse(new IncomingMessage(new Socket()))
  response.destroy()
  expect(crowd.admit('10.0.0.1', response)).toBe(false)
  expect(crowd.hasRoom('10.0.0.1')).toBe(true)
})

import type { IncomingMessage } from 'node:http'
import { expect, test } from 'vitest'
import { remoteAddressOf } from './remoteAddress'

test.each([
  [true, '1.1.1.1', '1.1.1.1'],
  // The sender has invented the first ones.
  [true, '6.6.6.6, 7.7.7.7, 1.1.1.1', '1.1.1.1'],
  [true, undefined, '10.0.0.1'],
  [false, '6.6.6.6', '10.0.0.1'],
])('behind a proxy: %s, forwarded for: %s', (trustProxy, forwarded, expected) => {
  const request = { headers: { 'x-forwarded-for': forwarded }, socket: { remoteAddress: '10.0.0.1' } }
  expect(remoteAddressOf(request as unknown as IncomingMessage, trustProxy)).toBe(expected)
})

import type { IncomingMessage } from 'node:http'
import { expect, test, vi } from 'vitest'
import { addressReader } from './remoteAddress'

test.each([
  [true, '1.1.1.1', '1.1.1.1'],
  // The sender has invented the first ones.
  [true, '6.6.6.6, 7.7.7.7, 1.1.1.1', '1.1.1.1'],
  [true, undefined, '10.0.0.1'],
  [false, '6.6.6.6', '10.0.0.1'],
])('behind a proxy: %s, forwarded for: %s', (trustProxy, forwarded, expected) => {
  const request = { headers: { 'x-forwarded-for': forwarded }, socket: { remoteAddress: '10.0.0.1' } }
  const logged = vi.spyOn(console, 'log').mockImplementation(() => undefined)
  const addressOf = addressReader(trustProxy)
  for (let i = 0; i < 2; i++) expect(addressOf(request as unknown as IncomingMessage)).toBe(expected)
  expect(logged.mock.calls.map(String).filter((line) => line.includes('TRUST_PROXY'))).toHaveLength(
    trustProxy ? 0 : 1,
  )
})

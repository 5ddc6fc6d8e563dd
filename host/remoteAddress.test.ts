import type { IncomingMessage } from 'node:http'
import { expect, onTestFinished, test, vi } from 'vitest'
import { addressReader } from './remoteAddress'

test.each([
  { trustProxy: true, forwarded: '1.1.1.1', address: '1.1.1.1', warnings: 0 },
  // The sender has invented the first ones.
  { trustProxy: true, forwarded: '6.6.6.6, 7.7.7.7, 1.1.1.1', address: '1.1.1.1', warnings: 0 },
  { trustProxy: true, address: '10.0.0.1', warnings: 0 },
  // The proxy only names the senders of other requests.
  { trustProxy: true, upgrade: 'websocket', address: '10.0.0.1', warnings: 1 },
  { trustProxy: false, upgrade: 'websocket', address: '10.0.0.1', warnings: 0 },
  { trustProxy: false, forwarded: '6.6.6.6', address: '10.0.0.1', warnings: 1 },
])('%j', ({ trustProxy, forwarded, upgrade, address, warnings }) => {
  const headers = { 'x-forwarded-for': forwarded, upgrade }
  const request = { headers, socket: { remoteAddress: '10.0.0.1' } } as unknown as IncomingMessage
  const logged = vi.spyOn(console, 'log').mockImplementation(() => undefined)
  onTestFinished(() => logged.mockRestore())
  const addressOf = addressReader(trustProxy)
  // The second request is there for the warning: a reader gives it once, so two wrong requests
  // still make a count of 1.
  for (let i = 0; i < 2; i++) expect(addressOf(request)).toBe(address)
  // Both warning texts contain this name.
  expect(logged.mock.calls.map(String).filter((line) => line.includes('TRUST_PROXY'))).toHaveLength(warnings)
})

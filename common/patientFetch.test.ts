/*
 * Lets a real local server ignore the first request and answer the second slowly, with only
 * timeouts under the test's control.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, onTestFinished, test, vi } from 'vitest'
import { patientFetch } from './patientFetch'

test('a server that says nothing is asked again, and an answer that comes slowly is read to its end', async () => {
  const server = createServer().listen(0, '127.0.0.1')
  onTestFinished(() => {
    server.closeAllConnections()
    server.close()
  })
  await once(server, 'listening')
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const answer = patientFetch(`http://127.0.0.1:${(server.address() as AddressInfo).port}`)
  await once(server, 'request')
  const next = once(server, 'request') as Promise<[unknown, ServerResponse]>
  // The first try is aborted at 10 s and the next starts about 1 s later, so 20 s stays within the
  // second limit.
  await vi.advanceTimersByTimeAsync(20_000)
  const [, response] = await next
  response.flushHeaders()
  const body = (await answer).text()
  // The answer has arrived and its limit is cleared, so another minute can't abort the body.
  vi.advanceTimersByTime(60_000)
  response.end('slow')
  expect(await body).toBe('slow')
})

import { once } from 'node:events'
import { createServer, get } from 'node:http'
import type { IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { StandIn, pagesOf } from './standIn'
import type { Failure } from './standIn'

let service: StandIn
let done: number

beforeEach(async () => {
  done = 0
  service = await new StandIn(() => ({ status: 201, body: { done: ++done } })).start()
})
afterEach(() => service.stop())

// The outcome is a status or the name of the error from "fetch". The work is how often the failing
// request ran the answer function: "cutAfter" breaks the connection but still counts 1.
test.each<[Failure, outcome: string | number, work: number]>([
  ['slow', 201, 1],
  ['silent', 'AbortError', 0],
  ['cutBefore', 'TypeError', 0],
  ['cutAfter', 'TypeError', 1],
  ['error', 500, 0],
  ['page', 502, 0],
])('a service that fails: %s', async (failure, outcome, work) => {
  const patience = new AbortController()
  // Turns a rejection into a value at once, so the request can stay open while the test goes on.
  const ask = (path: string, signal?: AbortSignal): Promise<string | number> =>
    fetch(service.origin + path, { method: 'POST', body: 'x=1', signal }).then(
      ({ status }) => status,
      (error: Error) => error.name,
    )
  // The request to "/other" doesn't match, so it works and doesn't use up the single failure.
  service.fail(failure, { path: /pay/, times: 1 })
  expect(await ask('/other')).toBe(201)
  const answer = ask('/pay', patience.signal)
  if (failure === 'silent') {
    // Waits until "/pay" is recorded after "/other". If it were aborted earlier, the request might
    // never reach the service.
    await expect.poll(() => service.requests.length).toBe(2)
    patience.abort()
  }
  expect(await answer).toBe(outcome)
  // The 1 is the work for "/other".
  expect(done).toBe(1 + work)
  expect(await ask('/pay')).toBe(201)
  expect(service.requests.map(({ path, body }) => `${path} ${String(body)}`)).toEqual([
    '/other x=1',
    '/pay x=1',
    '/pay x=1',
  ])
})

test('browsers reach only what is meant for them', async () => {
  const handle = pagesOf({ cards: service })
  const host = createServer((request, response) => {
    handle(request, response).then(
      (answered) => answered || response.writeHead(404).end(),
      (error: Error) => response.destroy(error),
    )
  })
  await new Promise<void>((done) => host.listen(0, '127.0.0.1', done))
  onTestFinished(() => void host.close())
  const { port } = host.address() as AddressInfo
  // As it is written: "fetch" would take the steps itself.
  const status = async (path: string): Promise<number | undefined> => {
    const [response] = (await once(get({ port, path }), 'response')) as [IncomingMessage]
    // Discards the body, which would otherwise keep the response from ending.
    response.resume()
    return response.statusCode
  }
  expect(await status('/standIns/cards/script.js?key=1')).toBe(201)
  // Resolves to "/standIns/v1/customers", and there is no service named "v1".
  expect(await status('/standIns/cards/../v1/customers')).toBe(404)
  expect(await status('/standIns/cards/%2e%2e/cards/../v1')).toBe(404)
  // An encoded slash doesn't separate steps, so this stays a single name below "/page/".
  expect(await status('/standIns/cards/..%2f..%2fv1/customers')).toBe(201)
  // Names that every object inherits must not count as services.
  expect(await status('/standIns/constructor/x')).toBe(404)
  expect(service.requests.map(({ path }) => path)).toEqual([
    '/page/script.js',
    '/page/..%2f..%2fv1/customers',
  ])
})

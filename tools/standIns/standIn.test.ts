import { afterEach, beforeEach, expect, test } from 'vitest'
import { StandIn } from './standIn'
import type { Failure } from './standIn'

let service: StandIn
let done: number

beforeEach(async () => {
  done = 0
  service = await new StandIn(() => ({ status: 201, body: { done: ++done } })).start()
})
afterEach(() => service.stop())

test.each<[Failure, outcome: string | number, work: number]>([
  ['slow', 201, 1],
  ['silent', 'TimeoutError', 0],
  ['cutBefore', 'TypeError', 0],
  ['cutAfter', 'TypeError', 1],
  ['error', 500, 0],
  ['page', 502, 0],
])('a service that fails: %s', async (failure, outcome, work) => {
  const ask = (path: string): Promise<string | number> =>
    fetch(service.origin + path, { method: 'POST', body: 'x=1', signal: AbortSignal.timeout(2500) }).then(
      ({ status }) => status,
      (error: Error) => error.name,
    )
  service.fail(failure, { path: /pay/, times: 1 })
  expect(await ask('/other')).toBe(201)
  expect(await ask('/pay')).toBe(outcome)
  expect(done).toBe(1 + work)
  expect(await ask('/pay')).toBe(201)
  expect(service.requests.map(({ path, body }) => `${path} ${String(body)}`)).toEqual([
    '/other x=1',
    '/pay x=1',
    '/pay x=1',
  ])
})

import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, test } from 'vitest'
import { answerBy } from './addresses'
import type { Address } from './addresses'

const says = (path: string, text: string, more: Partial<Address> = {}): Address => ({
  path,
  answer: ({ response }) => void response.end(text),
  ...more,
})

test('the first address answers that leads to the request, takes its method and has something for it', async () => {
  const server = createServer(
    answerBy([
      says('/*', '', { methods: 'all', answer: () => false }),
      says('/orders', 'taken', { methods: ['POST'] }),
      says('/orders', 'shown'),
      says('/files/*', 'file'),
    ]),
  ).listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  const cases: [string, number, string][] = [
    ['POST /orders', 200, 'taken'],
    ['GET /orders/', 200, 'shown'],
    ['GET /orders/1', 404, 'Not found'],
    ['GET /files/a/b', 200, 'file'],
    ['POST /files/a', 405, 'GET, HEAD'],
    ['DELETE /orders', 405, 'POST, GET, HEAD'],
  ]
  for (const [asked, status, said] of cases) {
    const [method, path] = asked.split(' ') as [string, string]
    const response = await fetch(`http://127.0.0.1:${port}${path}`, { method })
    const text = response.headers.get('allow') ?? (await response.text())
    expect([response.status, text], asked).toEqual([status, said])
  }
  server.close()
})

/*
 * Runs endWhenSilent over a real loopback connection while the test moves its interval by hand,
 * first with a client that answers pings, then with one that stops reading.
 */
import { once } from 'node:events'
import type { IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, onTestFinished, test, vi } from 'vitest'
import { WebSocket, WebSocketServer } from 'ws'
import { endWhenSilent } from './liveSocket'

const SECOND = 1000

test('a line without a sign of life is ended, and one with an idle end is kept', async () => {
  // Timeouts stay real, so the short wait in the loop gives pongs time to arrive.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  const server = new WebSocketServer({ port: 0, host: '127.0.0.1' })
  onTestFinished(() => server.close())
  server.on('connection', (socket, { socket: line }: IncomingMessage) => endWhenSilent(socket, line))
  await once(server, 'listening')
  const client = new WebSocket(`ws://127.0.0.1:${(server.address() as AddressInfo).port}`)
  await once(client, 'open')
  // Twenty rounds exceed the limit of 15, so the line survives only because each pong resets the
  // count.
  for (let i = 0; i < 20; i++) {
    const asked = once(client, 'ping')
    vi.advanceTimersByTime(SECOND)
    await asked
    // The answer takes a moment.
    await new Promise((done) => setTimeout(done, 5))
  }
  expect(client.readyState).toBe(WebSocket.OPEN)
  client.pause()
  const closed = once([...server.clients][0]!, 'close')
  // Fifteen ticks ping; the sixteenth makes the count 16 and terminates.
  vi.advanceTimersByTime(16 * SECOND)
  await closed
  client.terminate()
})

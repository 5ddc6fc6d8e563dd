/*
 * Drives Phones with fake sockets and a fake pool, whose whenRunning decides when a process is
 * there. A test emits what a phone would send, then looks at what reached the worker's send or
 * came back on the socket. The order of steps matters, since Phones sends nothing to a worker
 * before whenRunning has resolved.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { FakeSocket } from '../../test/support/fakeSocket'
import { Phones } from './phones'
import type { WorkerPool } from '../processes/workerPool'
import { PATIENCE } from '../../test/support/patience'

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('a phone that gets no answer is let go in time to try again', async () => {
  vi.useFakeTimers()
  vi.spyOn(console, 'log').mockImplementation(() => undefined)
  const sids: string[] = []
  const worker = {
    sessions: 0,
    // push gives the new length, so this is true, which Phones takes for a message that was
    // delivered.
    send: (message: { sid: { sidsrv: string } }) => sids.push(message.sid.sidsrv) > 0,
  }
  const phones = new Phones({ whenRunning: () => Promise.resolve(worker) } as unknown as WorkerPool)
  const [served, waiting] = [new FakeSocket(), new FakeSocket()]
  for (const socket of [served, waiting]) {
    phones.accept(socket.asSocket(), '')
    socket.emit('sync', { cnt: { id: 'connect' } })
  }
  await vi.advanceTimersByTimeAsync(0)
  // Any answer stops the 20-second timer of the first phone. The second phone's timer runs out
  // within the 29 seconds below, and its session is taken off the count again: 2 - 1 = 1.
  phones.deliver(sids[0]!, 'connected', '{}')
  // A phone waits for half a minute, and then gives up for good.
  await vi.advanceTimersByTimeAsync(29_000)
  expect([served.connected, waiting.connected]).toEqual([true, false])
  expect(worker.sessions).toBe(1)
})

test('what a phone sends right behind its connect request reaches the process that was still starting', async () => {
  const sent: string[] = []
  const worker = { sessions: 0, send: ({ cnt }: { cnt: { id: string } }) => sent.push(cnt.id) > 0 }
  let start = (_worker: unknown): void => undefined
  // The executor runs at once, so start is already the resolver when the test calls it.
  const starting = new Promise((resolve) => (start = resolve))
  const phones = new Phones({ whenRunning: () => starting } as unknown as WorkerPool)
  const socket = new FakeSocket()
  phones.accept(socket.asSocket(), '')
  const heard: unknown[] = []
  socket.on('sync', ({ cnt }: { cnt: { id: string } }) => heard.push(cnt.id))
  for (const id of ['connect', 'msg', 'perfLog']) socket.emit('sync', { cnt: { id } })
  socket.emit('sync', { cnt: { id: 'ping' } })
  // Its line is known to work, whatever the process does.
  expect(heard).toContain('pong')
  start(worker)
  await vi.waitFor(() => expect(sent).toEqual(['connect', 'msg', 'perfLog']), PATIENCE)
  // No answer was delivered, so the timer for it still runs. Closing the session clears it.
  socket.disconnect()
})

test('a phone hears that a long message is coming', () => {
  const phones = new Phones({ whenRunning: () => new Promise(() => undefined) } as unknown as WorkerPool)
  const socket = new FakeSocket()
  phones.accept(socket.asSocket(), '')
  socket.emit('sync', { cnt: { id: 'connect' } })
  const heard: unknown[] = []
  socket.on('sync', ({ cnt }: { cnt: unknown }) => heard.push(cnt))
  // Only lengths above 4000 are announced: 500 passes silently, 50,000 is told. The listener is
  // there from the "connect" on, though no process ever starts here.
  for (const length of [500, 50_000]) socket.conn.emit('packetCreate', { data: 'x'.repeat(length) })
  expect(heard).toEqual([{ id: 'coming', params: 50_000 }])
  socket.disconnect()
})

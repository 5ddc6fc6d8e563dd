/*
 * Opens 1501 sessions over fake sockets and one fake worker, lets 1500 browsers go, and checks
 * which sessions the worker is told to end.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import type { MessageToApp } from '../common/hostProtocol'
import { FakeSocket } from '../test/support/fakeSocket'
import { Renderers } from './renderers'
import type { WorkerPool } from './workerPool'

test('of thousands of sessions that browsers have left, the oldest end', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const ended: string[] = []
  const worker = {
    sessions: 0,
    send(message: MessageToApp): boolean {
      if (message.type === 'dcas') ended.push(message.sid)
      return true
    },
  }
  const pool = { whenRunning: () => Promise.resolve(worker) } as unknown as WorkerPool
  const renderers = new Renderers(pool, '/', 'secret')
  onTestFinished(() => renderers.endAll())
  const open = (): { socket: FakeSocket; sid: string } => {
    const socket = new FakeSocket()
    renderers.accept(socket.asSocket(), 'b1', '', {})
    const ids = renderers.admit('b1', null, null)
    socket.emit('asid', ids)
    return { socket, sid: ids.sid }
  }
  const staying = open()
  const left = Array.from({ length: 1500 }, open)
  // They begin one after the other.
  await vi.advanceTimersByTimeAsync(200_000)
  expect(worker.sessions).toBe(1501)
  for (const { socket } of left) socket.disconnect()
  // The promise callbacks behind each disconnect get to run, but no fake time passes. What ends
  // here ends by the limit on their number, not by age.
  await vi.advanceTimersByTimeAsync(0)
  // 1000 may wait, so the 1001st to leave ends the first, and so on: 1500 - 1000 = 500, in the
  // order of leaving.
  expect(ended).toEqual(left.slice(0, 500).map(({ sid }) => sid))
  expect(staying.socket.connected).toBe(true)
  expect(worker.sessions).toBe(1001)
})

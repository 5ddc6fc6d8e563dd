/*
 * Starts a server session while the pool has no process to offer, lets much mocked time pass, then
 * offers one and expects a single message that names the session.
 */
import { setTimeout as delay } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { ServerSessions } from './serverSessions'
import type { AppWorker } from './worker'
import { WorkerPool } from './workerPool'
import { PATIENCE } from '../test/support/patience'

/** Time passes at once. */
vi.mock('node:timers/promises', () => ({ setTimeout: () => new Promise(setImmediate) }))

test('a session begins as soon as a process runs, however long that takes', async () => {
  const pool = new WorkerPool(0, '', () => [], { onMessage() {}, onLost() {} })
  new ServerSessions(pool).start('sweep')
  // Each delay is the mock above and takes one turn of the event loop, so 100 seconds of waiting
  // pass quickly.
  for (let i = 0; i < 1000; i++) await delay(100)
  const send = vi.fn<AppWorker['send']>()
  vi.spyOn(pool, 'leastBusy').mockReturnValue({ send } as unknown as AppWorker)
  await vi.waitFor(() => expect(send).toHaveBeenCalledOnce(), PATIENCE)
  expect(send.mock.lastCall).toMatchObject([{ serverSession: 'sweep' }])
})

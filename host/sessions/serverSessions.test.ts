import { setTimeout as delay } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { msgTypeMap } from '../../common/hostProtocol'
import { ServerSessions } from './serverSessions'
import type { AppWorker } from '../processes/worker'
import { WorkerPool } from '../processes/workerPool'
import { PATIENCE } from '../../test/support/patience'

/** Time passes at once. */
vi.mock('node:timers/promises', () => ({ setTimeout: () => new Promise(setImmediate) }))

test('a session begins as soon as a process runs, however long that takes, and ends with the host', async () => {
  const pool = new WorkerPool(0, '', () => [], { onMessage() {}, onLost() {} })
  const sessions = new ServerSessions(pool)
  sessions.start('sweep')
  for (let i = 0; i < 1000; i++) await delay(100)
  const send = vi.fn<AppWorker['send']>()
  vi.spyOn(pool, 'leastBusy').mockReturnValue({ send } as unknown as AppWorker)
  await vi.waitFor(() => expect(send).toHaveBeenCalledOnce(), PATIENCE)
  expect(send.mock.lastCall).toMatchObject([{ serverSession: 'sweep' }])
  const [{ sid }] = send.mock.lastCall as unknown as [{ sid: string }]
  sessions.endAll()
  expect(send.mock.lastCall).toEqual([{ type: msgTypeMap.deleteChildAppSession, sid }])
})

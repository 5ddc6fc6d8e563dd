import { expect, test, vi } from 'vitest'
import { msgTypeMap } from '../../common/hostProtocol'
import { ServerSessions } from './serverSessions'
import type { AppWorker } from '../processes/worker'
import { WorkerPool } from '../processes/workerPool'
import { PATIENCE } from '../../test/support/patience'

test('a session begins as soon as a process runs, and ends with the host', async () => {
  const pool = new WorkerPool(0, '', () => [], { onMessage() {}, onLost() {} })
  const sessions = new ServerSessions(pool)
  sessions.start('sweep')
  const send = vi.fn<AppWorker['send']>()
  vi.spyOn(pool, 'leastBusy').mockReturnValue({ send } as unknown as AppWorker)
  await pool.renew()
  await vi.waitFor(() => expect(send).toHaveBeenCalledOnce(), PATIENCE)
  expect(send.mock.lastCall).toMatchObject([{ serverSession: 'sweep' }])
  const [{ sid }] = send.mock.lastCall as unknown as [{ sid: string }]
  sessions.endAll()
  expect(send.mock.lastCall).toEqual([{ type: msgTypeMap.deleteChildAppSession, sid }])
})

import { expect, test, vi } from 'vitest'
import { systemClock } from '../../../common/clock'
import { openSession } from '../../../test/support/session'
import { handleMessage } from '../../entry/hostLink'
import type { FileDriver } from '../../fs/driver'
import { innerSocket } from './innerSocket'
import { Sync } from '../sync'
import { PATIENCE } from '../../../test/support/patience'

test('what the screens of a browser ask for reaches their cloud alone, and news reach them only from there', async () => {
  const toCloud = vi.fn()
  const { application, session, toHost } = openSession({
    offline: false,
    register(registered) {
      registered.createSync = (owner) =>
        new Sync(owner, { openSocket: innerSocket(owner, toCloud), clock: systemClock })
    },
  })
  application.parentType = 'master'
  const sync = session.sync!
  const heard = vi.fn()
  Object.assign(sync, { serverUrl: 'cloud', enabled: true, onMessage: heard })
  await sync.sendMessage({ type: 'cmd', class: 'cmdDO', cmd: { id: 'remoteCall', args: ['password'] } })
  await vi.waitFor(() => expect(JSON.stringify(toCloud.mock.calls)).toContain('password'), PATIENCE)
  expect(toHost).toEqual([])

  const news = { type: 'syncBroad' as const, cnt: { sid: 'other', msg: { type: 'news' } } }
  handleMessage(application, news, { createFileDriver: () => ({}) as FileDriver })
  await session.sleep(0)
  expect(heard).not.toHaveBeenCalled()
  sync.enabled = false
})

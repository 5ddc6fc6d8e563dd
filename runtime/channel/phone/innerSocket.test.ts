import { expect, test, vi } from 'vitest'
import { systemClock } from '../../../common/clock'
import { Order, Part, registerOrders } from '../../../test/support/orders'
import { linkPhoneAndCloud } from '../../../test/support/phoneAndCloud'
import { openSession } from '../../../test/support/session'
import { cloudPart, registerCloudParts } from '../../documents/cloudPart'
import { handleMessage } from '../../entry/hostLink'
import type { FileDriver } from '../../fs/driver'
import { cloudSide } from '../cloud/cloudSide'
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

test('a changed document reaches the screens of a browser, if their visitor may see it', async () => {
  const { cloud } = linkPhoneAndCloud({
    register(application) {
      registerOrders(application)
      if (!application.isOffline()) registerCloudParts(application, [cloudPart(Order, { load: 'everybody' })])
    },
  })
  const { createSync } = cloud
  cloud.createSync = (session) => {
    if (session.id !== 'screens') return createSync!(session)
    const openSocket = innerSocket(session, (envelope) =>
      handleMessage(cloud, { type: 'sync', ...envelope }, { createFileDriver: () => ({}) as FileDriver }),
    )
    return new Sync(session, { openSocket, clock: systemClock, cloudSide })
  }
  const [screens, office] = [cloud.createSession('screens'), cloud.createSession('office')]
  Object.assign(screens, { asksCloud: true })
  Object.assign(screens.sync!, { serverUrl: 'cloud', enabled: true })
  await vi.waitFor(() => expect(screens.sync!.connectionStatus).toBe('connected'), PATIENCE)
  const change = (document: Order | Part, values: object): void => {
    Object.assign(document, { loaded: true, ...values })
    document.notifyDocUpdate({ allSessions: true })
  }
  const order = new Order(screens, { Code: '1', Note: 'old' })
  const part = new Part(screens, { Code: '1', State: 1 })
  Object.assign(screens, { order, part })
  change(new Part(office, { Code: '1', State: 1 }), { State: 2 })
  change(new Order(office, { Code: '1', Note: 'old' }), { Note: 'new' })
  await vi.waitFor(() => expect(order.Note).toBe('new'), PATIENCE)
  expect(part.State).toBe(1)
  change(new Order(office, { Code: '1', Note: 'new' }), { Note: null })
  await vi.waitFor(() => expect(order.Note).toBeNull(), PATIENCE)
  expect(order.updated).toBe(false)
  screens.sync!.enabled = false
})

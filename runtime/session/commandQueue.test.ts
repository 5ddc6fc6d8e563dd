/*
 * Checks how queued commands are grouped, ordered and addressed once their turn ends. The tests
 * queue commands through a session, await `sent()`, then compare the commands or the host messages
 * in `toHost`.
 */
import { expect, test, vi } from 'vitest'
import { openSession } from '../../test/support/session'

test('the commands of one turn leave together, method calls last', async () => {
  const { session, sent, toHost } = openSession({ offline: false })
  session.sendCommands([{ obj: '1', id: 'focus' }], true)
  session.sendCommands([{ obj: '1', id: 'updateElement' }])
  session.sendCommands([{ obj: '1', id: 'unknown' }])
  expect((await sent()).map(({ id }) => id)).toEqual(['ue', 'unknown', 'focus'])
  // Plain commands and method calls are queued apart, so even one receiver gets two messages: `ue`
  // with `unknown`, then `focus`.
  expect(toHost).toHaveLength(2)
})

test('each change of the receiver begins a new message', async () => {
  const { session, sent, toHost } = openSession({ offline: false })
  const send = (id: string): void => session.sendCommands([{ id }])
  session.queue.sendOnlyTo('c7')
  send('a')
  // `forAll` puts the earlier route back, so `c` goes to `c7` again, but not into the message of
  // `a`: only neighbours merge.
  session.queue.forAll(() => send('b'))
  send('c')
  session.queue.sendToAll()
  send('d')
  await sent()
  const receivers = toHost.map((message) => message.type === 'pr' && [message.cidr, message.cide])
  expect(receivers).toEqual([
    ['c7', true],
    [undefined, undefined],
    ['c7', true],
    [undefined, undefined],
  ])
})

test('cookies, and what a device keeps for its user, are for the owner of the session alone', async () => {
  const { session, sent, toHost } = openSession({ offline: false })
  session.setCookie('login', 'key')
  session.device.preferences.store('colour', 'red')
  session.device.notification.beep(1)
  await sent()
  const receivers = toHost.map((message) => message.type === 'pr' && [message.cidr, message.content.length])
  expect(receivers).toEqual([
    ['owner', 2],
    [undefined, 1],
  ])
})

test('without a renderer the commands wait for one', async () => {
  const { application, session, sent } = openSession()
  const { proxy } = session
  session.proxy = null
  const log = vi.spyOn(application, 'log').mockReturnValue()
  session.sendCommands([{ id: 'first' }])
  await sent()
  expect(log).toHaveBeenCalledWith('WARN', 'App.Session.sendCmdCache: No proxy set')
  session.proxy = proxy
  // The flush without a proxy kept the queued commands but cleared `isFlushAsked`, so this command
  // can ask for another flush, which takes both in order.
  session.sendCommands([{ id: 'second' }])
  expect(await sent()).toEqual([{ id: 'first' }, { id: 'second' }])
})

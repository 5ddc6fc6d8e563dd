/*
 * Exercises the session's own services: ids, files, shared instances, screens, document updates,
 * cookies, errors and the live trace. The tests open a session of their own and share no state but
 * the empty `Shop` screen. What reaches the renderer is read with `sent()`, and the rest from the
 * session or from spies.
 */
import { expect, test, vi } from 'vitest'
import { turnEnded } from '../../common/turns'
import { PATIENCE } from '../../test/support/patience'
import { openSession } from '../../test/support/session'
import type { FileDriver } from '../fs/driver'
import { box, input, screenOf } from '../view/design'

class Shop extends screenOf('Shop', {}) {}

// Counting starts at 0, so the 36th id is "z" and the 37th is the first with two digits.
test('element ids count in base 36', () => {
  const { session } = openSession()
  const ids = Array.from({ length: 37 }, () => session.generateCounter())
  expect([ids[0], ids[10], ids[35], ids[36]]).toEqual(['0', 'a', 'z', '10'])
})

test('a session that has used the files of its page takes those of the launcher once that is there', () => {
  const { session } = openSession()
  const drivers = [{ getFilePublicUrl: () => 'page' }, { getFilePublicUrl: () => 'phone' }]
  const shown = drivers.map((driver) => {
    // The driver changes between two calls on the same session. A session that kept its first
    // driver would give "page" twice.
    session.application.fileDriver = driver as unknown as FileDriver
    return session.fs.file('photo').publicUrl
  })
  expect(shown).toEqual(['page', 'phone'])
})

test('classes have one shared instance: a screen opens, a database is made', () => {
  const { session } = openSession({
    register({ classes }) {
      classes.register('Shop', Shop)
      // `Date` serves as a class that is no screen: it is made once and shared, but `createView`
      // refuses it.
      classes.register('Data', Date)
    },
  })
  const shop = session.getDefaultInstance('Shop')
  expect(shop).toMatchObject({ isOpen: true })
  expect(session.getDefaultInstance('Shop')).toBe(shop)
  expect(session.getDefaultInstance('Data')).toBe(session.getDefaultInstance('Data'))
  expect(session.getDefaultInstance('Nothing')).toBeUndefined()
  expect(() => session.createView('Data')).toThrow('There is no screen Data')
})

test('a screen that closes itself while it loads leaves nothing behind', () => {
  const { session } = openSession()
  let isWelcome = false
  class Welcome extends screenOf('Welcome', {}) {
    /**
     * The flag is read at each load. While it is false, the screen closes before `show` has
     * returned, so `show` gives null and the session's list of views must stay empty.
     */
    override onLoad(): unknown {
      return isWelcome || this.close()
    }
  }
  session.application.classes.register('Welcome', Welcome)
  expect(Welcome.show(session)).toBeNull()
  expect(session.views).toEqual([])
  isWelcome = true
  expect(Welcome.show(session)?.isOpen).toBe(true)
})

test('a message can be recorded over a screen whose elements are called like the text of a field', async () => {
  class Coupon extends screenOf('Coupon', {
    code: input({ value: 'ROSSO' }),
    minimum: box({ children: { value: box({ text: '10€' }) } }),
  }) {}
  const { session } = openSession()
  session.application.classes.register('Coupon', Coupon)
  Coupon.show(session)
  expect(session.typedTexts()).toEqual(['ROSSO'])
})

test('a changed document reaches each holder once, also when handling it changes another', () => {
  const { session } = openSession()
  const seen: string[] = []
  const [changed, other] = [{ name: 'changed' }, { name: 'other' }]
  const held = {
    handleDocUpdate(document: { name: string }): void {
      // The guard must come before any work. It refuses a holder that has already had this
      // document in the running update, yet lets the nested update of `other` through.
      if (!session.checkDocUpdateLoop(held)) return
      seen.push(document.name)
      if (document === changed) session.handleDocUpdate(other)
    },
  }
  // Two properties hold the same object, so it is reached twice for one change.
  Object.assign(session, { order: held, sameOrder: held })
  session.handleDocUpdate(changed)
  expect(seen).toEqual(['changed', 'other'])
  // Once an update is over, the same document counts as new again, which makes the third entry.
  session.handleDocUpdate(other)
  expect(seen).toHaveLength(3)
})

test('a cookie without a lifetime is forgotten, here and in the renderer', async () => {
  const { session, sent } = openSession()
  session.setCookie('user', 'ada', { exdays: 30 })
  session.setCookie('cart', '7')
  // A lifetime of 0 days removes the cookie, while `cart`, set without options, stays. The removal
  // is sent as well, hence three commands.
  session.setCookie('user', '', { exdays: 0 })
  expect(session.cookies).toEqual({ cart: '7' })
  expect(await sent()).toHaveLength(3)
})

test('an error of nobody goes to the log once, and the app decides whether to go on', async () => {
  const { application, sent } = openSession()
  const log = vi.spyOn(application, 'log').mockReturnValue()
  application.uncaughtExceptionHandler = (options) => {
    // The handler decides by changing the options it is given; its return value isn't used here.
    // The session is then told to terminate.
    options.terminate = true
  }
  application.handleException('out of paper')
  expect(log.mock.calls[0]).toEqual([
    'WARN',
    expect.stringMatching(/^Caught app exception: out of paper - /),
    'App.startServerApp',
    { sid: 'S1' },
  ])
  expect(log).toHaveBeenCalledTimes(2)
  expect(await sent()).toEqual([{ id: 'terminate' }])
})

test('the developer sees what events cause from when he wants to until he has enough', async () => {
  const { session } = openSession()
  const seen: unknown[] = []
  // Collects the records in place of sending them. It is set before debugging is switched on, so
  // no record can go elsewhere.
  session.proxy!.sendDTT = (record) => void seen.push(record)
  const tap = (): void => {
    session.dttobj.beginRequest([{ id: 'onClick' }])
    session.dttobj.endRequest()
  }
  session.debugEnabled = true
  expect(session.debugEnabled).toBe(true)
  // What shows them is loaded first.
  await import('../trace/live/liveTrace')
  await turnEnded()
  tap()
  await vi.waitFor(() => expect(seen).toHaveLength(1), PATIENCE)
  session.debugEnabled = false
  // The array is emptied in place because `sendDTT` keeps writing to this same one.
  seen.length = 0
  tap()
  expect([session.debugEnabled, seen]).toEqual([false, []])
})

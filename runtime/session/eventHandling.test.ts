/*
 * Sends client messages through processAppMessage() into a session that shows one screen, and
 * checks what the app's handlers, the renderers, the host and the log get from them. The variables
 * shop, warnings and test1 are shared: open() gives the session and empties warnings, and
 * ShopSession.onStart() sets shop. So a test has to assign test1 before it calls send(), and has
 * to send a start before it touches shop. What handlers do at once can be checked right after
 * send(), while commands for the renderer are collected with await sent(), which gives those since
 * the last call.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import type { ClientEvent, ClientMessage } from '../../common/protocol'
import type { ClientSettings } from '../../common/screens'
import { openSession } from '../../test/support/session'
import type { TestSession } from '../../test/support/session'
import { box, button, input, timer, screenOf } from '../view/design'
import { call } from '../view/sets/calls'
import { video } from '../view/sets/media'
import { menu } from '../view/widgets/ionic/designs'
import type { FailureOptions } from '../errors/exceptions'
import { Session } from './session'
import { processAppMessage } from '../entry/messageIntake'

/**
 * The menu, the call and the video start hidden because tests below send events to them in that
 * state. The clock isn't enabled, and a forged event must leave it so.
 */
class Shop extends screenOf('Shop', {
  page: box({ children: { buy: button() } }),
  note: input(),
  clock: timer({ interval: 1000 }),
  menu: menu({ visible: false }),
  call: call({ visible: false }),
  bell: video({ visible: false, playing: true }),
}) {}

/**
 * Both events travel in one message. handleEvents() looks for a start only in the first place and
 * passes the rest to processRequest(), so the order matters.
 */
const start: ClientEvent[] = [
  { id: 'onStart', content: { language: 'it-IT', timeZone: 'Europe/Rome', ua: 'chrome99' } },
  { id: 'defineStyle' },
]

let shop: Shop
let warnings: string[]
let test1: TestSession

class ShopSession extends Session {
  /**
   * Tells a renderer that joins a running app, which leaves this at 1, from an app that is started
   * again.
   */
  starts = 0

  override stylePayload() {
    // The variable must be filled in from the session's theme: with primary set to #ffc700, the
    // renderer gets that colour.
    return { css: 'a { color: $primary; }' }
  }

  override onStart(): void {
    this.starts++
    shop = this.show(Shop)
  }
}

function open(offline = true): TestSession {
  // Registered under the name Session, this class is the one that the application makes, so its
  // onStart() runs on a start.
  const opened = openSession({ offline, register: ({ classes }) => classes.register('Session', ShopSession) })
  warnings = []
  // The tests set handlers when they need them, and no page has to tell of them.
  opened.session.dttobj.addWarning = (_id, message) =>
    message.includes('was set after the page') || warnings.push(message)
  return opened
}

function send(content: ClientEvent[], others: Partial<ClientMessage> = {}): void {
  // The fixed sid brings each message to the same session. Without a cid in others, the session
  // has no client while it handles the message.
  processAppMessage(test1.application, { sid: 'S1', content, ...others })
}

describe('a start', () => {
  test('opens the app for its renderer; a second one gets the screens without starting the app again', async () => {
    test1 = open(false)
    const { session, sent, toHost } = test1
    // Set before the start, because the style is worked out while that message is handled.
    session.theme.primary = '#ffc700'
    send(start, {
      cid: 'c1',
      cookies: { $device: { uuid: 'u1' }, $info: { launcherID: 'other' }, user: 'x' },
    })
    const first = await sent()
    expect(first.map(({ id }) => id)).toEqual(['ls', 'setViewport', 'ov', 'setPhDevice'])
    expect(first[0]?.cnt).toMatchObject({ css: 'a { color: #ffc700; }' })
    expect(session.locale.timeZone).toBe('Europe/Rome')
    expect(session.device.uuid).toBe('u1')
    // Only $device is taken out of the cookies, and it fills session.device. What $info says stays
    // a cookie and doesn't reach application.info.
    expect(session.cookies).toEqual({ $info: { launcherID: 'other' }, user: 'x' })
    expect(test1.application.info.launcherID).toBeUndefined()
    expect(toHost.every((message) => message.type !== 'pr' || message.cidr === 'c1')).toBe(true)

    // The next sent() takes away the command for this title. The 'add' expected after the second
    // start is therefore the one repeated for the new renderer.
    session.head.add({ headType: 'title', value: 'Bottega' })
    await sent()
    // As master, the second renderer doesn't join as a guest, so no setClientProperties is among
    // its commands.
    send(start, { cid: 'c2', master: true })
    expect((await sent()).map(({ id }) => id)).toEqual([
      'ls',
      'setViewport',
      'ov',
      'add',
      'updateTheme',
      'historyPush',
      'setPhDevice',
    ])
    expect(session).toMatchObject({ starts: 1 })
  })

  test('of a guest tells it what it may do, and the first renderer that it is the owner, whose cookies stay', async () => {
    test1 = open(false)
    const { session, sent, toHost } = test1
    // Guests.join() reads the settings again after this hook. Changing the object is enough to
    // keep c2 out of the readers, and both renderers are told 'rw' instead of 'ro'.
    session.onConnectingClient = (settings: ClientSettings) => void (settings.clientRole = 'rw')
    send(start, { cid: 'c1', master: true, cookies: { login: 'owner' } })
    await sent()
    // Empties the array in place, as test1 holds the same one. The first two messages after this
    // are then those that the guest's start causes.
    toHost.length = 0
    send(start, { cid: 'c2', master: false, cookies: { login: 'guest' } })
    await sent()
    expect(session.cookies).toEqual({ login: 'owner' })
    const settings = expect.objectContaining({ clientRole: 'rw' }) as unknown
    // The order is that of Guests.join(): first the guest, by its own cid, then the renderers that
    // were there, through forAll() and so without a cid.
    expect(toHost.slice(0, 2)).toMatchObject([
      { cidr: 'c2', content: [{ id: 'setClientProperties', cnt: { client: 'guest', settings } }] },
      { cidr: undefined, content: [{ id: 'setClientProperties', cnt: { client: 'owner', settings } }] },
    ])
    // The owner's page is loaded again.
    send(start, { cid: 'c1', master: true })
    // ownerReturned() sends this only if a guest has joined, which c2 has done.
    expect((await sent())[0]).toMatchObject({ id: 'setClientProperties', cnt: { client: 'owner' } })
  })

  test('of a guest that may only read keeps its edits out, and tells handlers that he has pressed', async () => {
    test1 = open(false)
    const { session } = test1
    send(start, { cid: 'c1' })
    // No master is named, yet the second client joins as a guest. The app has no
    // onConnectingClient here, so its role stays 'ro' and it becomes a reader.
    send(start, { cid: 'c2' })
    const readers: boolean[] = []
    // isReader() goes by session.cid, which handleEvents() clears at the end of the message. A
    // handler has to ask before it waits for anything.
    shop.page.buy.onClick = () => readers.push(session.guests.isReader())
    for (const cid of ['c1', 'c2']) send([{ obj: shop.page.buy.id, id: 'onClick', content: {} }], { cid })
    expect(readers).toEqual([false, true])
    const edit = (cid: string, name: string, value: unknown): void =>
      send([{ obj: shop.note.id, id: 'chgProp', content: { name, value } }], { cid })
    edit('c1', 'value', 'mine')
    edit('c2', 'value', 'theirs')
    edit('c2', 'checked', true)
    expect(shop.note).toMatchObject({ value: 'mine' })
    expect(shop.note.checked).toBeUndefined()
    // One warning for each of the two edits by c2. The owner's edit leaves none.
    expect(warnings).toHaveLength(2)
  })

  test("of a guest that may only read leaves the owner's device and questions to the owner", async () => {
    test1 = open(false)
    const { session, sent } = test1
    send(start, { cid: 'c1' })
    send(start, { cid: 'c2' })
    await sent()
    const answer = session.confirm('Elimino?')
    const [question] = (await sent()).filter(({ id }) => id === 'confirm')
    const { cbId } = question!.cnt as { cbId: string }
    // Tries three ways in one message: an answer to the question, a device event of the session,
    // and a property set on the device by its id.
    const report = (cid: string, res: boolean, language: string): void =>
      send(
        [
          { id: 'popupBoxReturn', content: { cbId, res } },
          { id: 'onSetDeviceProperties', content: { properties: { language } } },
          { obj: session.device.id, id: 'setProp', content: { language } },
        ],
        { cid },
      )
    // The guest has to answer first. A promise settles once, so if his true were taken, the
    // owner's false could no longer change the result below.
    report('c2', true, 'en-US')
    expect(session.device.language).not.toBe('en-US')
    report('c1', false, 'fr-FR')
    expect(session.device.language).toBe('fr-FR')
    expect(await answer).toBe(false)
  })

  test('with unreadable parameters starts the app all the same, and logs no parameter', () => {
    test1 = open()
    const log = vi.spyOn(test1.application, 'log').mockReturnValue()
    // The closing brace is missing, so the text isn't valid JSON. An error that quotes its input
    // would bring the key into the log, which the last check rules out.
    send([{ ...start[0]!, cookies: { app_params: '{"gcmKey":"secret"' } }])
    expect(log).toHaveBeenCalledTimes(1)
    expect(JSON.stringify(log.mock.calls)).toContain('Unable to read app parameters')
    expect(JSON.stringify(log.mock.calls)).not.toContain('gcmKey')
  })
})

describe('events', () => {
  beforeEach(async () => {
    test1 = open()
    send(start)
    // Takes away the commands of the start, so that a later sent() shows only what the test itself
    // has caused.
    await test1.sent()
  })

  test('reach an element by its id, or by the id of its design', () => {
    const clicks: unknown[] = []
    shop.page.buy.onClick = (event) => clicks.push(event)
    send([{ obj: shop.page.buy.id, id: 'onClick', content: { x: 1 } }])
    // No element has this as its id, so processRequest() looks it up with getElementsByPid().
    send([{ obj: 'Shop.page.buy', id: 'onClick', content: { x: 2 } }])
    expect(clicks).toEqual([{ x: 1 }, { x: 2 }])
  })

  test('that one renderer shows are sent to the others, but never a command in disguise', async () => {
    // handleTargetEvent() passes on an event with bc only if it is allowed and its target is a
    // RemElem. Events without obj go to handleSessionEvent(), which doesn't look at bc.
    send([
      { obj: shop.page.id, id: 'onReorder', content: { clid: '7' }, bc: true },
      { obj: 'device-inappbrowser', id: 'open', content: { href: 'x' }, bc: true },
      { obj: 'preview', id: 'anything', bc: true },
      { id: 'onResize', bc: true },
    ])
    expect(await test1.sent()).toEqual([{ obj: shop.page.id, id: 'onReorder', content: { clid: '7' } }])
  })

  // Each row gives the state, the event, the property for chgProp, and whether the handler runs.
  // For example, a readOnly field refuses a new value but takes scrollTop.
  test.each([
    ['hidden', 'onClick', undefined, false],
    ['hidden', 'chgProp', 'scrollTop', false],
    ['hidden', 'onEndAnimation', undefined, true],
    ['disabled', 'onClick', undefined, false],
    ['disabled', 'onFocus', undefined, true],
    ['readOnly', 'onClick', undefined, true],
    ['readOnly', 'onChange', undefined, false],
    ['readOnly', 'chgProp', 'value', false],
    ['disabled', 'chgProp', 'checked', false],
    ['readOnly', 'chgProp', 'scrollTop', true],
  ])('on a %s element: %s %s', (state, id, name, isTaken) => {
    const { note } = shop
    if (state === 'hidden') note.visible = false
    else note.set(state, true)
    const handle = vi.fn<() => void>()
    note.set(id === 'chgProp' ? 'chgProp' : id, handle)
    const event = { obj: note.id, id, content: { name } }
    // The second copy asks for no warning. A refused event thus gives 0 calls and 1 warning, a
    // taken one 2 calls and none.
    send([event, { ...event, warn: false }])
    expect(handle).toHaveBeenCalledTimes(isTaken ? 2 : 0)
    expect(warnings).toHaveLength(isTaken ? 0 : 1)
  })

  test('press a button only while it has the label that the user has seen', () => {
    const { buy } = shop.page
    const handle = vi.fn<() => void>()
    buy.onClick = handle
    buy.set('label', 'Consegnato')
    // The first label is out of date, so that press is dropped. Presses without any label, as in
    // the tests above, do get through.
    for (const label of ['In consegna', 'Consegnato'])
      send([{ obj: buy.id, id: 'onClick', content: { label } }])
    expect(handle).toHaveBeenCalledTimes(1)
  })

  test('bring messages of other pages to the app as they were sent', () => {
    const heard: unknown[] = []
    test1.session.onCommand = ({ query, body }) => heard.push([query?.page, body])
    const messages = ['refresh', { page: 'news', shops: [1, 2] }]
    send(messages.map((query) => ({ id: 'onCommand', content: { query } })))
    expect(heard).toEqual([
      [undefined, 'refresh'],
      ['news', { page: 'news', shops: [1, 2] }],
    ])
  })

  test('close the line to the cloud while nobody sees the page, and not when it only loses the focus', () => {
    const told: string[] = []
    const sync = { onPause: () => told.push('away'), onResume: () => told.push('back') }
    Object.assign(test1.session, { sync })
    send([{ id: 'onPause', content: {} }])
    expect(told).toEqual([])
    // Hiding the page calls onPause() of the line, and showing it calls onResume(). The onPause
    // event before has called neither.
    for (const isHidden of [true, false]) send([{ id: 'onVisibilityChange', content: { isHidden } }])
    expect(told).toEqual(['away', 'back'])
  })

  test('of a hidden menu tell that the user opens it, and closes it again', () => {
    const heard: (boolean | undefined)[] = []
    shop.menu.onVisibilityChange = () => heard.push(shop.menu.visible)
    // The change comes before the event that tells of it, so the handler already reads the new
    // value. In the first round the menu is still hidden when both arrive.
    for (const value of [true, false])
      send([
        { obj: shop.menu.id, id: 'chgProp', content: { name: 'visible', value } },
        { obj: shop.menu.id, id: 'onVisibilityChange' },
      ])
    expect(heard).toEqual([true, false])
  })

  test('of hidden elements tell what others cause: somebody calls, or a film has ended', () => {
    const heard: unknown[] = []
    shop.call.onIncomingCall = () => heard.push(shop.call.peerId)
    const { id: obj } = shop.call
    // Events run in order, so peerId is set by the time the handler for the call reads it.
    send([
      { obj, id: 'chgProp', content: { name: 'peerId', value: 'mine' } },
      { obj, id: 'onIncomingCall', content: {} },
    ])
    expect(heard).toEqual(['mine'])
    send([{ obj: shop.bell.id, id: 'chgProp', content: { name: 'playing', value: false } }])
    expect(shop.bell.playing).toBe(false)
  })

  test('made by hand change nothing and leave one warning each', async () => {
    const { session, application } = test1
    // handleEvents() would catch this failure, but it would also drop the events after it, and
    // their missing warnings would fail the count below.
    shop.note.onUpload = () => expect.unreachable()
    Object.assign(session, { onError: vi.fn<() => void>(), onParameterChange: vi.fn<() => void>() })
    const hostile: ClientEvent[] = [
      { id: 'terminate' },
      { id: 'sendCommands', content: [{ id: 'eval' }] },
      { id: 'onError', content: { terminate: true } },
      { id: 'onParameterChange' },
      { id: 'onStart' },
      { id: 'constructor' },
      { id: '__proto__' },
      { obj: shop.id, id: 'show' },
      { obj: shop.clock.id, id: 'chgProp', content: { name: 'enabled', value: true } },
      { obj: shop.note.id, id: 'onUpload', content: [{ originalName: 'forged' }] },
      { obj: shop.page.id, id: 'removeChild', content: shop.page.buy },
      { obj: 'header-list-ui', id: 'onAdd' },
      { obj: 'device-ui', id: 'takeFields', content: { uuid: 'x' } },
    ]
    const noAnswer = { obj: shop.page.id, id: 'cb' }
    const malformed = [null, 7, { id: 5 }, { obj: {}, id: 'onClick' }, noAnswer] as unknown as ClientEvent[]
    // The malformed entries leave no warning, so the count is that of hostile alone. Here onStart
    // isn't the first event, so it is checked like any other event of the session.
    send([...malformed, ...hostile])
    processAppMessage(application, { sid: 'S1', content: 'text' as unknown as ClientEvent[] })
    expect(warnings).toHaveLength(hostile.length)
    expect(await test1.sent()).toEqual([])
    expect(session.terminating).toBe(false)
    expect(session).toMatchObject({ starts: 1 })
    expect(shop.clock.enabled).toBe(false)
  })

  test('after one whose handler throws are dropped; the app hears of it and can end the session', async () => {
    const { application, session } = test1
    const log = vi.spyOn(application, 'log').mockReturnValue()
    const calls: string[] = []
    shop.page.buy.onFocus = () => calls.push('focus')
    shop.page.buy.onClick = () => {
      throw new Error('sold out')
    }
    shop.page.buy.onBlur = () => calls.push('blur')
    // askApp() reads terminate after this handler has finished. The session is offline, so the
    // renderer gets the command to terminate, and not the host.
    session.onError = (options: FailureOptions) => {
      calls.push(options.exception.message)
      options.terminate = true
    }
    send(['onFocus', 'onClick', 'onBlur'].map((id) => ({ obj: shop.page.buy.id, id })))
    // There is no blur, because the throw ends the loop over the events. The app's onError has
    // already run when send() returns.
    expect(calls).toEqual(['focus', 'sold out'])
    expect(application.session).toBeNull()
    expect(await test1.sent()).toEqual([{ id: 'terminate' }])
    expect(log.mock.calls.map(([, message]) => message)).toEqual([
      'App exception: sold out',
      'Session terminated by the user due to session exception',
    ])
  })

  test('of a handler that fails later are reported once, and hold up nobody', async () => {
    const log = vi.spyOn(test1.application, 'log').mockReturnValue()
    const blur = vi.fn<() => void>()
    shop.page.buy.onClick = async () => {
      await Promise.resolve()
      throw new Error('late')
    }
    shop.page.buy.onBlur = blur
    send([
      { obj: shop.page.buy.id, id: 'onClick' },
      { obj: shop.page.buy.id, id: 'onBlur' },
    ])
    // Checked before anything is awaited: the click's promise is still open, and the next event
    // has been handled all the same.
    expect(blur).toHaveBeenCalledTimes(1)
    await test1.sent()
    expect(log).toHaveBeenCalledTimes(1)
    expect(log.mock.calls[0]?.[1]).toContain('late')
  })

  test("the renderer's own errors reach the log", () => {
    const log = vi.spyOn(test1.application, 'log').mockReturnValue()
    send([
      { id: 'onUpdateElementError', content: { id: 'ue', error: { message: 'FE: no node', stack: '' } } },
    ])
    expect(log.mock.calls.map(([, message]) => message)).toEqual(['Exception: FE: no node'])
  })
})

test('events for a session that is gone make no new one; the host lets the renderer start again', () => {
  test1 = open(false)
  // The message holds no start, so an unknown sid must not create a session. The host is told to
  // delete that sid instead.
  processAppMessage(test1.application, { sid: 'lost', content: [{ obj: '1', id: 'onClick' }] })
  expect(test1.application.sessionMap.has('lost')).toBe(false)
  expect(test1.toHost).toEqual([{ type: 'delses', sid: 'lost' }])
})

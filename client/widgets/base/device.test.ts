// The device object between the session, the native shell and other sites, in Chromium.

import type { Browser, Frame, Page } from 'playwright-core'
import { afterAll, beforeAll, describe, expect, onTestFinished, test } from 'vitest'
import { launchBrowser } from '../../../test/support/browser'
import { startTestServer } from '../../../test/support/httpServer'
import type { TestServer } from '../../../test/support/httpServer'
import { addModule } from '../../../test/support/page'
import type * as DeviceFixture from './device.fixture'

/**
 * This exists only inside the page, where `startDevice` adds the fixture under this name. Code
 * here can use it only within functions that are evaluated in the page.
 */
declare const kit: typeof DeviceFixture
type FixtureOptions = Parameters<typeof DeviceFixture.start>[0]

/**
 * It names Android and a model, so the device counts as mobile. It lacks "like Mac OS X", with
 * which `findShell` would take the page for Safari and look for no shell.
 */
const PHONE =
  'Mozilla/5.0 (Linux; Android 13; Pixel 7; wv) AppleWebKit/537.36 Chrome/114.0 Mobile Safari/537.36'

let browser: Browser
let appServer: TestServer
/**
 * A second server gives a second origin. It plays the foreign site or the page of a native shell,
 * while `appServer` serves the page under test.
 */
let otherServer: TestServer

beforeAll(async () => {
  browser = await launchBrowser()
  appServer = await startTestServer()
  otherServer = await startTestServer()
})

afterAll(async () => {
  await browser.close()
  await appServer.close()
  await otherServer.close()
})

async function openPage(url: string, userAgent?: string): Promise<Page> {
  const page = await browser.newPage({ userAgent })
  // Works only while a test runs, so pages must be opened inside tests and not in `beforeAll`. The
  // page is closed even if the test fails.
  onTestFinished(() => page.close())
  await page.goto(url)
  return page
}

async function startDevice(page: Page | Frame, options: FixtureOptions = {}): Promise<void> {
  await addModule(page, 'client/widgets/base/device.fixture.ts', 'kit')
  // The options are copied into the page, so they can hold only plain data. What is left out gets
  // the defaults of `start`, such as `offline: true`.
  await page.evaluate((given) => kit.start(given), options)
}

/** Calls a plugin, and waits for its answer among what the device reports on its own, as its battery. */
function answerTo(page: Page, obj: string, id: string, cnt?: object): Promise<unknown> {
  return page.evaluate(
    async ([plugin, method, params]) => {
      // Drops the answers to earlier calls. Without it, a second call of the same method would at
      // once find the first one's answer, since the search below goes by method name and not by
      // `cbId`.
      kit.sent.length = 0
      kit.device.processRequest({ obj: plugin, id: method, cnt: params, cbId: 'c' })
      // Has no limit of its own: if the answer never comes, the test's timeout ends the wait.
      for (;;) {
        const answer = kit.sent.find((message) => message.id === `${method}CB`)
        if (answer) return answer.content
        await new Promise((resolve) => setTimeout(resolve, 5))
      }
    },
    [obj, id, cnt] as const,
  )
}

/** A phone's page inside a page of the given origin, which notes the messages that reach it. */
async function openFramed(origin: string, options: FixtureOptions): Promise<{ shell: Page; app: Frame }> {
  // The user agent holds for the frames of the page too, so the framed device sees itself as a
  // phone.
  const shell = await openPage(origin, PHONE)
  await shell.evaluate((address) => {
    const heard: unknown[] = []
    Object.assign(window, { heard })
    window.addEventListener('message', ({ data }) => heard.push(data))
    const frame = document.createElement('iframe')
    frame.src = address
    document.body.append(frame)
    return new Promise((resolve) => frame.addEventListener('load', resolve))
  }, appServer.origin)
  // The first entry is the page's main frame, the second the iframe.
  const app = shell.frames()[1]!
  await startDevice(app, options)
  return { shell, app }
}

/** Posts the messages into the framed page and waits until they have been handled there. */
async function post(shell: Page, app: Frame, messages: unknown[]): Promise<void> {
  // Not awaited yet: the listener must be in place before anything is posted, and the promise
  // resolves only after the posting below.
  const last = app.evaluate(
    () =>
      new Promise<void>((resolve) => {
        // The device added its listener earlier, in `start`, so it has handled a message before
        // this one sees it. Messages arrive in the order of posting, so "last" means that all the
        // others are done.
        window.addEventListener('message', ({ data }) => data === 'last' && resolve())
        Object.assign(window, { listening: true })
      }),
  )
  await app.waitForFunction('window.listening')
  await shell.evaluate((posted) => {
    // In the browser `frames` holds only child windows, so the iframe is number 0 here, but number
    // 1 in Playwright's list.
    for (const message of [...posted, 'last']) frames[0]!.postMessage(message, '*')
  }, messages)
  await last
}

/**
 * Leaves out what the device reports on its own, such as its network state, which carries no
 * source.
 */
const bySource = (events: { source?: string }[]): object[] =>
  events.filter(({ source }) => source === 'shell')

test('a native shell is served and heard, but runs only two commands in the renderer', async () => {
  const { shell, app } = await openFramed(otherServer.origin, { shellOrigins: [otherServer.origin] })
  expect(await app.evaluate(() => kit.device.getProp())).toMatchObject({
    _isInsideShell: true,
    deviceType: 'smartphone',
    model: 'Pixel 7',
  })

  // The `obj` is not `device-ui`, so the device passes the command to the shell unchanged.
  const call = { obj: 'device-camera', id: 'getPicture', cbId: 'c', cnt: {} }
  await app.evaluate((command) => kit.device.processRequest(command), call)
  await shell.waitForFunction('heard.length > 0')
  expect(await shell.evaluate('heard')).toEqual([call])

  const answer = { source: 'shell', obj: 'device-camera', id: 'getPictureCB', content: { cbId: 'c' } }
  const cookies = { source: 'shell', client: true, id: 'startWithCookies', cnt: { a: '1' } }
  const keyboard = { obj: 'device-ui', id: 'setProp', content: { keyboard: true, keyboardHeight: 300 } }
  // Only the first message reaches the session. The second has a wrong source and the third
  // another destination. The next two are in `CLIENT_MESSAGES` and run in the renderer; `eval` is
  // not, and leaves only a warning.
  await post(shell, app, [
    answer,
    { ...answer, source: 'other' },
    { ...answer, destination: 'launcher' },
    cookies,
    { ...keyboard, source: 'shell', client: true },
    { source: 'shell', client: true, id: 'eval', cnt: { jscode: 'alert(1)' } },
  ])
  expect(bySource(await app.evaluate(() => kit.sent))).toEqual([answer])
  // `onMessage` builds a new command from `obj`, `id`, `cnt` and `content`, so `source` and
  // `client` are gone.
  expect(await app.evaluate(() => kit.ran)).toEqual([{ id: 'startWithCookies', cnt: { a: '1' } }, keyboard])
})

test('a site that frames the page is no native shell', async () => {
  // The framing origin is neither the page's own nor in this list, so `findShell` finds nothing
  // and the emulator takes over.
  const { shell, app } = await openFramed(otherServer.origin, { shellOrigins: ['https://shell.example'] })
  await app.evaluate(() => kit.device.processRequest({ obj: 'device-camera', id: 'getPicture' }))
  await post(shell, app, [
    { source: 'shell', id: 'onCommand', content: {} },
    { source: 'shell', client: true, id: 'startWithCookies', cnt: {} },
  ])
  expect(await app.evaluate(() => kit.device.insideShell)).toBe(false)
  expect(await app.evaluate(() => [kit.ran, kit.sent.filter(({ id }) => id === 'onCommand')])).toEqual([
    [],
    [],
  ])
  // The camera call must not leave the page either.
  expect(await shell.evaluate('heard')).toEqual([])
})

test("app parameters come only from a phone's own shell", async () => {
  for (const offline of [true, false]) {
    // The shell has the page's own origin here, which is allowed without being listed.
    const { shell, app } = await openFramed(appServer.origin, { offline })
    const change = { source: 'shell', id: 'handleChangedAppParamOffline', content: { par: 'a', new: 'b' } }
    await post(shell, app, [change])
    expect(bySource(await app.evaluate(() => kit.sent))).toEqual(offline ? [change] : [])
  }
})

test('other pages send commands only where the theme allows it', async () => {
  for (const allowCrossDomainCommands of ['true', 'false']) {
    const page = await openPage(appServer.origin)
    await startDevice(page, { theme: { allowCrossDomainCommands } })
    const commands = await page.evaluate(async (origin) => {
      // Its source is the page's own window, so it must not become a command, even where the theme
      // allows commands.
      window.postMessage({ own: 1 }, '*')
      const frame = document.createElement('iframe')
      frame.src = origin
      document.body.append(frame)
      await new Promise((resolve) => frame.addEventListener('load', resolve))
      // The second message is both a command that isn't an object and the signal that ends the
      // wait.
      const script = 'parent.postMessage({ page: "news" }, "*"); parent.postMessage("last", "*")'
      frame.srcdoc = `<script>${script}</script>`
      await new Promise<void>((resolve) =>
        window.addEventListener('message', ({ data }) => data === 'last' && resolve()),
      )
      return kit.sent.filter(({ id }) => id === 'onCommand').map(({ content }) => content)
    }, otherServer.origin)
    // An object gets `mode: 'client'` added; a string is passed on as it is.
    const expected = [{ query: { page: 'news', mode: 'client' } }, { query: 'last' }]
    expect(commands).toEqual(allowCrossDomainCommands === 'true' ? expected : [])
  }
})

describe('the emulator of the shell', () => {
  test('keeps cookies until they expire', async () => {
    const page = await openPage(appServer.origin)
    await startDevice(page)
    await page.evaluate(() => {
      // An entry with the cookies' prefix that `setCookie` did not write. It must disappear, while
      // the key without the prefix stays.
      localStorage.setItem('lscookie-broken', 'x')
      localStorage.setItem('other', 'x')
      const cookie = (name: string, value: unknown, exdays: number): void =>
        kit.device.processRequest({ obj: 'device-lscookies', id: 'setCookie', cnt: { name, value, exdays } })
      // Lifetimes of 0 and of -1 days both count as expired.
      cookie('old', '1', 0)
      cookie('older', '1', -1)
      cookie('guest', '1', 999)
      // With this mode the cookies arrive as a command for the renderer, and with a `cbId` as an
      // answer to the session. The test waits for both, in whichever order they come.
      const cnt = { mode: 'startWithCookies' }
      kit.device.processRequest({ obj: 'device-lscookies', id: 'getCookies', cnt })
      kit.device.processRequest({ obj: 'device-lscookies', id: 'getCookies', cbId: 'c' })
    })
    await page.waitForFunction(() => kit.ran.length > 0 && kit.sent.some(({ id }) => id === 'getCookiesCB'))
    expect(await page.evaluate(() => kit.ran)).toEqual([{ id: 'startWithCookies', cnt: { guest: '1' } }])
    expect(await page.evaluate(() => kit.sent.find(({ id }) => id === 'getCookiesCB'))).toEqual({
      obj: 'device-lscookies',
      id: 'getCookiesCB',
      content: { result: { guest: '1' }, cbId: 'c' },
    })
    const kept = await page.evaluate(() => Object.keys(localStorage))
    expect(kept.filter((key) => key.startsWith('lscookie-') || key === 'other').sort()).toEqual([
      'lscookie-guest',
      'other',
    ])
  })

  test('answers what it lacks with an error', async () => {
    const page = await openPage(appServer.origin)
    await startDevice(page)
    // Every JavaScript object inherits `constructor` and `toString`, so a plain lookup by name
    // would find them. They must not pass for methods of a plugin.
    const calls = [
      ['device-stampa', 'list'],
      ['device-lscookies', 'constructor'],
      ['device-lscookies', 'toString'],
    ] as const
    await page.evaluate((list) => {
      for (const [obj, id] of list) kit.device.processRequest({ obj, id, cbId: id })
    }, calls)
    await page.waitForFunction(
      (count) => kit.sent.filter(({ id }) => id.endsWith('CB')).length === count,
      calls.length,
    )
    const answers = await page.evaluate(() => kit.sent.filter(({ id }) => id.endsWith('CB')))
    expect(answers.map(({ content }) => content)).toEqual([
      { error: 'Method not found', cbId: 'constructor' },
      { error: 'Method not found', cbId: 'toString' },
      // It is looked for among the plugins that are loaded later.
      { error: 'Plugin not found', cbId: 'list' },
    ])
  })

  test('tells where the device is, if its user agrees', async () => {
    const page = await openPage(appServer.origin)
    await startDevice(page)
    const ask = (): Promise<unknown> => answerTo(page, 'device-geolocation', 'getCurrentPosition')
    // The page has a browser context of its own without this permission, so the first request is
    // refused. The grant below affects no other test.
    expect(await ask()).toEqual({ error: 'User denied the request for Geolocation.', cbId: 'c' })
    await page.context().grantPermissions(['geolocation'])
    await page.context().setGeolocation({ latitude: 44.5, longitude: 10.5 })
    expect(await ask()).toMatchObject({ result: { latitude: 44.5, longitude: 10.5 }, cbId: 'c' })
  })

  test('hands on what the social network says', async () => {
    const page = await openPage(appServer.origin)
    await startDevice(page)
    const call = (id: string, cnt: object): Promise<unknown> => answerTo(page, 'device-facebook', id, cnt)
    // Each call starts a new device with a new emulator, whose theme names the given code as the
    // network's script.
    const useScript = (code: string): Promise<void> =>
      page.evaluate((src) => kit.start({ theme: { facebookScriptUrl: src } }), `data:text/javascript,${code}`)
    await useScript('')
    expect(await call('init', { timeOut: 50 })).toEqual({ error: 'Timeout', cbId: 'c' })
    // The script calls a global function that has to exist before it is loaded. That call
    // completes `init`.
    await useScript('fbAsyncInit()')
    expect(await call('init', {})).toEqual({ cbId: 'c' })
    const permissions = ['public_profile', 'email', 'rerequest']
    // `init` has succeeded, but the page still has no `FB` object, so the login is refused.
    expect(await call('login', { permissions })).toEqual({
      error: 'the plugin was not correctly initialized',
      cbId: 'c',
    })
    await page.evaluate(() => {
      // Hands the options back as the response, so that the test can see what the plugin asks for.
      const login = (answer: (options: object) => void, options: object): void => answer(options)
      const api = (path: string, answer: (response: object) => void): void =>
        answer(path === 'me' ? { id: '7' } : { error: { code: 100 } })
      Object.assign(window, { FB: { login, api } })
    })
    // "rerequest" is no permission: it moves to `auth_type`, and the others are joined with
    // commas.
    const asked = { auth_type: 'rerequest', scope: 'public_profile,email' }
    expect(await call('login', { permissions })).toEqual({ result: asked, cbId: 'c' })
    expect(await call('login', { permissions: [] })).toEqual({ result: {}, cbId: 'c' })
    expect(await call('api', { path: 'me' })).toEqual({ result: { id: '7' }, cbId: 'c' })
    // The whole response becomes the error, hence `error` within `error`.
    expect(await call('api', { path: 'you' })).toEqual({ error: { error: { code: 100 } }, cbId: 'c' })
  })
})

test('the first viewport shows the app; a phone answers with its own', async () => {
  const phone = await openPage(appServer.origin, PHONE)
  const desktop = await openPage(appServer.origin)
  for (const page of [phone, desktop]) {
    await startDevice(page)
    await page.evaluate(() => {
      document.body.style.visibility = 'hidden'
      const command = { obj: 'device-ui', id: 'setViewport' }
      // The origin is the client's own id, so `setViewport` returns before it shows the body.
      kit.device.processRequest({ ...command, cnt: { params: ['tablet', 'vertical', '123456', true] } })
      if (document.body.style.visibility !== 'hidden') throw new Error('shown by the echo of its own report')
      // The first viewport from elsewhere. The phone starts to follow its orientation and reports
      // it; the desktop turns "none" into "desktop" and reports nothing.
      kit.device.processRequest({ ...command, cnt: { params: ['none', undefined, 'server', false] } })
    })
    expect(await page.evaluate(() => document.body.style.visibility)).toBe('visible')
  }
  const reports = (page: Page): Promise<unknown[]> =>
    page.evaluate(() => kit.sent.filter(({ id }) => id === 'onChangeViewport').map(({ content }) => content))
  // An unturned screen has angle 0, and 0 % 180 is not 90, hence "vertical".
  expect(await reports(phone)).toEqual([
    { devicetype: 'smartphone', orientation: 'vertical', origin: '123456', physical: true },
  ])
  expect(await reports(desktop)).toEqual([])
  expect(await desktop.evaluate(() => kit.device.viewportParams)).toEqual({ devicetype: 'desktop' })
})

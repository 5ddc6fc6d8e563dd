// The renderer's start, its command loop and the files that screens need, in Chromium.

import type { Browser } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../test/support/browser'
import { openRendererPage } from '../test/support/rendererPage'
import type * as ClientFixture from './client.fixture'

/**
 * Only a type here. The functions given to evaluate run inside the page, so this name must exist
 * as a global there, and they can use nothing from this module's scope.
 */
declare const kit: typeof ClientFixture

/**
 * One browser serves the whole suite. Each test opens its own page in it, so globals, clocks and
 * loaded files don't leak from one test to the next.
 */
let browser: Browser

beforeAll(async () => {
  browser = await launchBrowser()
})

afterAll(() => browser.close())

test('a phone starts with the stored cookies only, asks for them again, and takes the first answer', async () => {
  const page = await openRendererPage(browser)
  // The clock has to be replaced before the client starts, or its timers would be real ones. Once
  // paused, they fire only during runFor.
  await page.clock.install({ time: 0 })
  await page.clock.pauseAt(1000)
  // The handle keeps the fixture alive in the page. Its functions and live arrays couldn't be
  // passed out as plain values, so each later evaluate goes back to the same object.
  const fixture = await page.evaluateHandle(() => kit.startClient({ offline: true }))
  expect(await fixture.evaluate(({ sent }) => sent)).toEqual([])
  await page.clock.runFor(6500)
  const request = { obj: 'device-lscookies', id: 'getCookies', cnt: { mode: 'startWithCookies' } }
  expect(await fixture.evaluate(({ device }) => device.posted)).toEqual([request, request, request])

  await fixture.evaluate(({ run }) => {
    run([{ id: 'startWithCookies', cnt: { vykUser: 'a' } }])
    // The second answer has no cookies. If it counted, there would be another onStart, or one
    // without vykUser.
    run([{ id: 'startWithCookies', cnt: {} }])
  })
  // As long a wait as the one that brought three requests. The count must still be three, which
  // shows that the answer has ended the asking.
  await page.clock.runFor(6500)
  expect(await fixture.evaluate(({ sent }) => sent)).toEqual([
    { id: 'onStart', content: {}, cookies: { vykUser: 'a' } },
    { id: 'defineStyle' },
  ])
  expect(await fixture.evaluate(({ device }) => device.posted)).toHaveLength(3)
})

test('an older shell answers with an event, which starts the renderer and goes no further', async () => {
  const page = await openRendererPage(browser)
  const sent = await page.evaluate(() => {
    const { client, sent } = kit.startClient({ offline: true })
    const answer = { source: 'shell', id: 'getCookiesCB', content: { result: { a: '1' } } }
    // This goes in the way events usually leave for the application, yet it must not turn up in
    // the sent list. Its result becomes the cookies of onStart instead.
    client.mainFrame.sendEvents([answer])
    return sent
  })
  expect(sent.map(({ id, cookies }) => [id, cookies])).toEqual([
    ['onStart', { a: '1' }],
    ['defineStyle', undefined],
  ])
})

test('a script of the app may take its time to give its value', async () => {
  const page = await openRendererPage(browser)
  const sent = await page.evaluate(async () => {
    const { run, sent } = kit.startClient()
    run([{ id: 'eval', cnt: { jscode: 'Promise.resolve(5)', cbId: 'a' } }])
    // A timer task comes after all pending promise callbacks, so by then the script's promise has
    // given its 5 and the reply has been sent.
    await new Promise((resolve) => setTimeout(resolve))
    return sent
  })
  expect(sent).toContainEqual({ id: 'popupBoxReturn', content: { res: 5, cbId: 'a' } })
})

test('the shell hears once that the app has started, after the first screens stand as far as they can', async () => {
  const page = await openRendererPage(browser)
  await page.clock.install()
  const fixture = await page.evaluateHandle(() => {
    const fixture = kit.startClient()
    for (const id of ['first', 'second']) {
      const elements = [
        { id: `${id}1`, c: 'Box', t: id },
        { id: `${id}2`, c: 'Unknown' },
      ]
      fixture.run([{ id: 'openView', cnt: { id, elements } }])
    }
    // The list is copied at once, because the fixture goes on filling the original. Read later, it
    // could already hold the message that must not be there yet.
    return Object.assign(fixture, { early: [...fixture.device.posted] })
  })
  expect(await fixture.evaluate(({ early }) => early)).toEqual([])
  await page.clock.runFor(1000)
  expect(await fixture.evaluate(({ device }) => device.posted)).toEqual([
    { viewmsg: 'appStarted', params: {} },
  ])
  // The elements of the unknown class add no text, and they don't keep their neighbours or the
  // second screen from being shown.
  expect(await fixture.evaluate(({ client }) => client.root.innerText)).toBe('first\nsecond')
})

test('failing commands are reported once and hold nobody up; members that are no commands stay out of reach', async () => {
  const page = await openRendererPage(browser)
  const result = await page.evaluate(() => {
    const { client, sent, run } = kit.startClient()
    // Emptied in place, since the fixture keeps writing to this same array. That drops the events
    // of the start, so the check below sees only what the commands cause.
    sent.length = 0
    run([{ id: 'openView', cnt: { id: 'view' } }])
    run([
      // A change of the tree keeps the list together, so that there is one report for all of it.
      { obj: 'view', id: 'insertBefore', cnt: { child: { id: '1', c: 'Box', t: 'one' } } },
      { id: 'constructor', cnt: { cbId: 'asked' } },
      { id: 'openView', cnt: { id: 'broken', elements: [{ id: '2', c: 'toString' }] } },
      { obj: '1', id: 'constructor', cnt: {} },
      { obj: '1', id: 'build', cnt: { id: '1' } },
      { obj: '1', id: 'close' },
      { obj: 'unknown', id: 'updateElement', cnt: { innerText: 'x' } },
      { obj: '1', id: 'updateElement', cnt: { __proto__: null, constructor: 'x', innerText: 'changed' } },
    ])
    return { sent, text: client.root.innerText }
  })
  expect(result.text).toBe('changed')
  // toMatchObject lets the error carry further members, but the array must have exactly this
  // length. A second report for the later failures in the list would therefore break the test.
  expect(result.sent).toMatchObject([
    {
      id: 'onUpdateElementError',
      content: { id: 'constructor', error: { message: 'FE: There is no command constructor' } },
    },
    // Whoever has asked learns that no answer comes.
    { id: 'popupBoxReturn', content: { err: 'There is no command constructor', cbId: 'asked' } },
  ])
})

test('a screen that breaks off shows what there is of it, and leaves nothing behind', async () => {
  const page = await openRendererPage(browser)
  const seen = await page.evaluate(() => {
    const { client, run } = kit.startClient()
    const children = [
      { id: '2', c: 'Box', t: 'Shops' },
      { id: '3', c: 'None' },
    ]
    run([{ id: 'openView', cnt: { id: 'view', elements: [{ id: '1', c: 'Box', children }] } }])
    // Read before the view is closed: the box built ahead of the unknown element must be visible,
    // although its parent was never completed.
    const text = client.root.innerText
    run([{ id: 'closeView', cnt: { id: 'view' } }])
    return [text, client.root.innerHTML]
  })
  expect(seen).toEqual(['Shops', ''])
})

test('a running app gets its commands frame by frame, and a list that ends the app brings nothing else', async () => {
  const page = await openRendererPage(browser)
  const texts = await page.evaluate(async () => {
    const { client, run } = kit.startClient()
    run([{ id: 'openView', cnt: { id: 'view', elements: [{ id: '1', c: 'Box', t: 'old' }] } }])
    // From here on commands wait for a frame. The text read directly after processRequest is
    // therefore still "old".
    client.mainFrame.appStarted = true
    client.mainFrame.processRequest([{ obj: '1', id: 'updateElement', cnt: { innerText: 'new' } }])
    const before = client.root.innerText
    // Frame callbacks run in the order in which they were requested, so one that the renderer has
    // asked for earlier is done before this promise resolves.
    await new Promise(requestAnimationFrame)
    const after = client.root.innerText
    client.mainFrame.commands.set('terminate', () => {})
    run([{ obj: '1', id: 'updateElement', cnt: { innerText: 'late' } }, { id: 'terminate' }])
    await new Promise(requestAnimationFrame)
    return [before, after, client.root.innerText]
  })
  expect(texts).toEqual(['old', 'new', 'new'])
})

test('a screen with a slow script is built once, when the script has come', async () => {
  let release = (): void => {}
  // The executor runs at once, so release is the real resolver before the page can ask for the
  // file. The script's answer then hangs until the test calls it.
  const released = new Promise<void>((resolve) => (release = resolve))
  const page = await openRendererPage(browser, {
    files: {
      '/app1/slow.js': async () => {
        await released
        return 'window.loads = (window.loads ?? 0) + 1'
      },
    },
  })
  const fixture = await page.evaluateHandle(() => {
    const fixture = kit.startClient()
    // An element inside asks for the file, and nothing is built before that is there.
    const inner = { id: '2', c: 'Box', req: { 'slow.js': { type: 'jc' } } }
    const elements = [{ id: '1', c: 'Box', t: 'open', children: [{ child: inner }] }]
    fixture.run([{ id: 'openView', cnt: { id: 'view', elements } }])
    // Its element doesn't exist yet. The command must wait behind the paused openView, and neither
    // fail nor get lost; the title in the final markup proves that.
    fixture.run([{ obj: '1', id: 'updateElement', cnt: { title: 'later' } }])
    return fixture
  })
  expect(await fixture.evaluate(({ client }) => client.root.childElementCount)).toBe(0)
  release()
  await page.waitForFunction(({ client }) => client.eleMap.has('2'), fixture)
  // openView runs again from its beginning once the file is there. A part built on the first run
  // would show up here as a second element.
  expect(await fixture.evaluate(({ client }) => client.root.innerHTML)).toBe(
    '<div id="1" title="later">open<div id="2"></div></div>',
  )
  expect(await page.evaluate('window.loads')).toBe(1)
})

test('files that are missing, silent or of no known type keep no screen closed, and are tried again', async () => {
  const page = await openRendererPage(browser, {
    files: {
      '/app1/silent.js': async () => 'window.isSilent = true',
      '/app1/punctual.js': async () => 'window.client.callback()',
    },
  })
  await page.clock.install()
  const asked: string[] = []
  // Listening starts before the client does, so the first request counts too. The pattern cuts
  // everything up to the last slash and leaves the file name with its query.
  page.on('request', (request) => asked.push(request.url().replace(/.*\//, '')))
  const fixture = await page.evaluateHandle(() => {
    const fixture = kit.startClient()
    // The punctual script calls this global while it runs, which is before its load event. The
    // file is then settled from the "loading" state, without a wait for the callback limit.
    Object.assign(window, { client: fixture.client })
    fixture.sent.length = 0
    const req = {
      'missing.js': { type: 'jc' },
      'silent.js?callback=a': { type: 'jc' },
      'odd.file': { type: 'odd' },
    }
    fixture.run([{ id: 'openView', cnt: { id: 'view', req, elements: [{ id: '1', c: 'Box' }] } }])
    // A failed file is forgotten once the command that waited for it has run. Each of these
    // commands thus asks for it anew: one request for the view and two here make the three counted
    // below.
    for (const cbId of ['first', 'second']) {
      fixture.run([{ id: 'loadResources', cnt: { resList: { 'missing.js': { type: 'jc' } }, cbId } }])
    }
    fixture.run([
      {
        id: 'loadResources',
        cnt: { resList: { 'punctual.js?callback=b': { type: 'jc' } }, cbId: 'third' },
      },
    ])
    return fixture
  })
  await page.waitForFunction('window.isSilent')
  // Only this one is waited for. The others take as long as the network does.
  await page.clock.runFor(4000)
  // Polled, because the files come over the network in real time, which the page's clock doesn't
  // control.
  await expect.poll(() => fixture.evaluate(({ sent }) => sent.length)).toBe(3)
  expect(await fixture.evaluate(({ sent }) => sent.map(({ content }) => content))).toEqual([
    { res: false, cbId: 'first' },
    { res: false, cbId: 'second' },
    { res: true, cbId: 'third' },
  ])
  expect(await fixture.evaluate(({ client }) => client.eleMap.has('1'))).toBe(true)
  expect(asked.filter((name) => name === 'missing.js')).toHaveLength(3)
  await fixture.evaluate(({ run }) => {
    const req = { 'odd.file': { type: 'odd' } }
    run([{ id: 'openView', cnt: { id: 'odd', req, elements: [{ id: '3', c: 'Box' }] } }])
  })
  // An unknown type is rejected without any request, but not within the call itself, so the view
  // is built only after the command has run a second time.
  await page.clock.runFor(100)
  expect(await fixture.evaluate(({ client }) => client.eleMap.has('3'))).toBe(true)
  // Another visit doesn't wait for the silent one again.
  const isThere = await fixture.evaluate(({ client, run }) => {
    // The address is still among the known files, so nothing in the list is new and the view is
    // built within this same call. Had it to wait, eleMap would lack the element on the next line.
    const req = { 'silent.js?callback=a': { type: 'jc' } }
    run([{ id: 'openView', cnt: { id: 'again', req, elements: [{ id: '2', c: 'Box' }] } }])
    return client.eleMap.has('2')
  })
  expect(isThere).toBe(true)
})

test('the app style wins over library sheets, and a new one takes its place', async () => {
  const page = await openRendererPage(browser)
  const colors = await page.evaluate(async () => {
    const { client, run } = kit.startClient()
    run([{ id: 'openView', cnt: { id: 'view', elements: [{ id: '1', c: 'Box', cn: 'a' }] } }])
    const color = (): string => getComputedStyle(client.root.firstElementChild!).color
    const style = (css: string, theme = {}): void => run([{ id: 'loadStyle', cnt: { css, theme } }])
    style('.a { color: rgb(1, 1, 1) }', { exitUrl: 'reload' })
    // Both rules have the same weight, so the later sheet in the document wins. Though loaded
    // second, this one must be placed ahead of the app's style, and the colour stays rgb(1, 1, 1).
    await client.mainFrame.loadCss('data:text/css,.a { color: rgb(2, 2, 2) }')
    const first = color()
    style('.a { color: rgb(3, 3, 3) }')
    run([{ id: 'updateTheme', cnt: { theme: { darkMode: 'true' } } }])
    // The theme must hold darkMode alone: exitUrl came with the first style and may not outlast
    // it. A second loadStyle that added its element, and didn't replace the earlier one, would
    // raise the count to three.
    return [first, color(), client.mainFrame.theme, document.querySelectorAll('head style').length]
  })
  expect(colors).toEqual(['rgb(1, 1, 1)', 'rgb(3, 3, 3)', { darkMode: 'true' }, 2])
})

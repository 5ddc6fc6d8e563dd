// Touches, sizes, the way back and the end of the renderer, in Chromium.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { ClientEvent } from '../../common/protocol'
import { launchBrowser } from '../../test/support/browser'
import { openRendererPage } from '../../test/support/rendererPage'
import type * as ClientFixture from '../client.fixture'

/**
 * Exists only in the page. Callbacks given to `page.evaluate` are sent there as source text, so
 * they may use this name, but none of the test's own variables.
 */
declare const kit: typeof ClientFixture
/**
 * Set by `openPhone`, so only tests that begin with it may use this inside `page.evaluate`.
 */
declare const fixture: ClientFixture.Fixture & { edges: string[] }

/** However slow the machine, a swipe on this phone takes no time. */
const PHONE = { hasTouch: true, isMobile: true, viewport: { width: 400, height: 700 }, time: 1_000_000 }

let browser: Browser

beforeAll(async () => {
  browser = await launchBrowser()
})

afterAll(() => browser.close())

async function openPhone(elements: object[]): Promise<Page> {
  const page = await openRendererPage(browser, PHONE)
  await page.evaluate((given) => {
    // Both flags are needed: `watchTouches` adds the gesture of two fingers only for a mobile
    // device inside the shell.
    const started = kit.startClient({}, { isMobile: true, insideShell: true })
    const edges: string[] = []
    started.client.mainFrame.edgeGesture = (side) => edges.push(side)
    started.run([{ id: 'openView', cnt: { id: 'view', elements: given } }])
    // Emptied in place, because the fixture goes on filling this same array. What the start has
    // sent doesn't count.
    started.sent.length = 0
    Object.assign(window, { fixture: { ...started, edges } })
  }, elements)
  return page
}

/** Moves fingers over the screen. The events are the page's own, so that the browser doesn't act on them too. */
async function swipe(page: Page, points: readonly (readonly [number, number])[], fingers = 1): Promise<void> {
  await page.evaluate(
    ([path, count]) => {
      // Like a real touch, the whole movement stays with the element under its first point, even
      // when the finger leaves it. That point must lie within the viewport.
      const target = document.elementFromPoint(...path[0]!)!
      const touchesAt = ([x, y]: readonly [number, number]): Touch[] =>
        Array.from({ length: count }, (_, identifier) => {
          // No two fingers keep their distance.
          const clientX = x + (40 + y / 20) * identifier
          // `screenX` must be given as well, because the edge check reads it instead of `clientX`.
          // The first finger stays exactly at x. A second one is 45 pixels beside it at y = 100,
          // and 55 at y = 300.
          return new Touch({ identifier, target, clientX, clientY: y, screenX: clientX, screenY: y })
        })
      const dispatch = (type: string, touches: Touch[], changedTouches = touches): void => {
        const options = { touches, targetTouches: touches, changedTouches, bubbles: true, view: window }
        target.dispatchEvent(new TouchEvent(type, options))
      }
      for (const [i, point] of path.entries())
        dispatch(i === 0 ? 'touchstart' : 'touchmove', touchesAt(point))
      // At the end no finger is left on the screen, so only `changedTouches` tells where the last
      // ones were.
      dispatch('touchend', [], touchesAt(path.at(-1)!))
    },
    [points, fingers] as const,
  )
}

/**
 * Takes the events out, so each call returns just those since the call before.
 */
const sent = (page: Page): Promise<ClientEvent[]> => page.evaluate(() => fixture.sent.splice(0))

test('a swipe belongs to the innermost open element that listens to it, whatever others listen to', async () => {
  const row = (id: string): object => ({
    id,
    c: 'Box',
    events: ['onSwipe'],
    s: { height: '100px' },
    h: `<p>${id}</p>`,
  })
  const page = await openPhone([
    { id: 'list', c: 'Box', events: ['onSwipe', 'onContextmenu'], children: [row('1'), row('2')] },
    { id: 'map', c: 'Box', events: ['onPan'] },
  ])
  // Begins 100 pixels from the right side, too far in to count as a swipe from the edge.
  const across = (y: number): [number, number][] => [300, 250, 200, 150, 100].map((x) => [x, y])
  await swipe(page, across(50))
  // The lengths must match too, so a second event from the list, which also listens to swipes,
  // would fail here. Direction 2 is Hammer's left.
  expect(await sent(page)).toMatchObject([
    { obj: '1', id: 'onSwipe', content: { type: 'swipe', isFinal: true, offsetDirection: 2, target: '1' } },
  ])
  // Row 2 moves up to where row 1 was, so the same movement now meets the other row.
  await page.evaluate(() => fixture.run([{ obj: 'list', id: 'removeChild', cnt: { id: '1' } }]))
  await swipe(page, across(50))
  expect((await sent(page)).map(({ obj }) => obj)).toEqual(['2'])
})

test('a swipe from the edge is reported once, and only a quick one', async () => {
  const page = await openPhone([{ id: '1', c: 'Box', s: { height: '300px' } }])
  // Begins at 10, within the 30 pixels of the edge. 50 is still too short, 90 exceeds 60 and is
  // reported, and 150 must not be reported again.
  await swipe(page, [
    [10, 50],
    [50, 50],
    [90, 50],
    [150, 50],
  ])
  // From the right the distance counts backwards: 400 - 390 = 10 is at the edge, and 400 - 300 =
  // 100 is far enough.
  await swipe(page, [
    [390, 50],
    [300, 50],
  ])
  // Begins at neither edge, so its 100 pixels report nothing.
  await swipe(page, [
    [200, 50],
    [300, 50],
  ])
  expect(await page.evaluate(() => fixture.edges)).toEqual(['left', 'right'])
})

test('two fingers down the screen end an app, but not the launcher’s own', async () => {
  const page = await openPhone([{ id: '1', c: 'Box', s: { height: '600px' }, events: ['onPinch'] }])
  const down = [100, 150, 200, 250, 300].map((y) => [100, y] as const)
  // `rootApp` is read when the swipe is recognised, so it can be changed between two swipes on the
  // same page.
  await page.evaluate(() => Object.assign(fixture.device, { rootApp: true }))
  await swipe(page, down, 2)
  const posted = (): Promise<unknown> =>
    page.evaluate(() => fixture.device.posted.filter((message) => message === 'appStopped'))
  expect(await posted()).toEqual([])
  await page.evaluate(() => Object.assign(fixture.device, { rootApp: false }))
  await swipe(page, down, 2)
  expect(await posted()).toEqual(['appStopped'])
})

test('a tap that ends a scroll is no click', async () => {
  const page = await openPhone([
    {
      id: '1',
      c: 'Box',
      s: { height: '100px', overflow: 'auto' },
      children: [{ id: '2', c: 'Box', t: 'row', events: ['onClick'], s: { height: '900px' } }],
    },
  ])
  // Setting `scrollTop` fires its event only later. Without waiting for it, the tap could come
  // before the scroll has been noted.
  await page.evaluate(() => {
    fixture.client.root.firstElementChild!.scrollTop = 5
    return new Promise((resolve) => {
      fixture.client.root.addEventListener('scroll', resolve, { capture: true, once: true })
    })
  })
  await page.touchscreen.tap(20, 50)
  expect(await sent(page)).toEqual([])
  // The clock stands still until it is set. One second is beyond both limits after a scroll, 100
  // milliseconds for a touch and 200 for a release.
  await page.clock.setFixedTime(PHONE.time + 1000)
  await page.touchscreen.tap(20, 50)
  expect((await sent(page)).map(({ id }) => id)).toEqual(['onClick'])
})

test('a tap counts that a busy page hears of together with an earlier scroll', async () => {
  const page = await openPhone([
    {
      id: '1',
      c: 'Box',
      s: { height: '100px', overflow: 'auto' },
      children: [{ id: '2', c: 'Box', t: 'row', events: ['onClick'], s: { height: '900px' } }],
    },
  ])
  const tapAfterScroll = (delay: number): Promise<void> =>
    page.getByText('row').evaluate((row, lateBy) => {
      // This event doesn't bubble, but the listener on the root captures it.
      row.parentElement!.dispatchEvent(new Event('scroll'))
      const touch = new TouchEvent('touchstart', { bubbles: true })
      // An event's own time can't be set by its constructor. With 300 the touch lies outside the
      // 100 milliseconds around the scroll and the click counts; with 0 it is prevented.
      Object.defineProperty(touch, 'timeStamp', { value: performance.now() - lateBy })
      row.dispatchEvent(touch)
      ;(row as HTMLElement).click()
    }, delay)
  await tapAfterScroll(300)
  expect((await sent(page)).map(({ id }) => id)).toEqual(['onClick'])
  await tapAfterScroll(0)
  expect(await sent(page)).toEqual([])
})

/** With plain widgets and with the mobile ones, which also use the page's history. */
const RENDERERS = ['client/client.fixture.ts', 'client/widgets/ionic/mobile.fixture.ts']

test.each(RENDERERS)('a burst of resizes is one report; the app hears of steps back: %s', async (fixture) => {
  const page = await openRendererPage(browser, { fixture })
  await page.clock.install({ time: 0 })
  // From here timers run only when the test moves the clock, so the report of the resizes can't
  // come before `runFor`.
  await page.clock.pauseAt(1000)
  const events = await page.evaluate(async () => {
    const { sent, run } = kit.startClient()
    sent.length = 0
    Object.assign(window, { sent })
    for (let i = 0; i < 3; i++) window.dispatchEvent(new Event('resize'))
    run([{ id: 'historyPush', cnt: { title: 'Shop', url: '/app1/shop', step: 7 } }])
    run([{ id: 'historyPush', cnt: { title: 'Cart', url: '/app1/cart' } }])
    // `history.back()` returns before the step is done, so the test waits for the event.
    const popped = new Promise((resolve) => window.addEventListener('popstate', resolve))
    history.back()
    await popped
    return sent
  })
  await page.clock.runFor(200)
  const content = { title: 'Shop', url: '/app1/shop', step: 7 }
  expect(events).toMatchObject([{ id: 'onHistoryPop', content }])
  expect(await page.evaluate('window.sent.map((event) => event.id)')).toEqual(['onHistoryPop', 'onResize'])
  expect(await page.title()).toBe('Cart')
})

test('pictures that a lost network has broken come when it is back', async () => {
  const page = await openPhone([])
  const [lost, come]: string[][] = [[], []]
  let isAway = true
  await page.route('http://town.test/**', (route, request) => {
    const list = isAway ? lost! : come!
    list.push(new URL(request.url()).pathname)
    const body = '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9" />'
    return isAway ? route.abort() : route.fulfill({ contentType: 'image/svg+xml', body })
  })
  const tile = `width: 9px; height: 9px; background-image: url('http://town.test/tile')`
  await page.evaluate((style) => {
    const elements = [
      { id: 'logo', class: 'Box', tag: 'img', src: 'http://town.test/logo' },
      { id: 'tile', class: 'Box', style },
    ]
    fixture.run([{ id: 'openView', cnt: { id: 'shop', elements } }])
  }, tile)
  // Requests come in their own time and in no fixed order, hence the polling and the sorting.
  await expect.poll(() => lost!.toSorted()).toEqual(['/logo', '/tile'])
  isAway = false
  // The browser itself was never offline, only the route refused, so the event must be sent by
  // hand.
  await page.evaluate(() => window.dispatchEvent(new Event('online')))
  await expect.poll(() => come!.toSorted()).toEqual(['/logo', '/tile'])
})

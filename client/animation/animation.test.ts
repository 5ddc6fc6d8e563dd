// Elements that are animated, in Chromium.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../../test/support/browser'
import { openScreen } from '../../test/support/rendererPage'
import type * as ClientFixture from '../client.fixture'

/** Put into the page by `openScreen`. */
declare const fixture: ClientFixture.Fixture

/**
 * Each test opens its own page and leaves it open; closing this shared browser ends them all.
 */
let browser: Browser

beforeAll(async () => {
  browser = await launchBrowser()
})

afterAll(() => browser.close())

/**
 * The function given to `evaluate` runs in the page and can't see this file's variables, so the
 * command travels as an argument.
 */
function run(page: Page, obj: string, id: string, cnt?: unknown): Promise<void> {
  return page.evaluate(([command]) => fixture.run([command]), [{ obj, id, cnt }] as const)
}

/** What is seen of the elements that are in the page, and how many animations run. */
const seen = (page: Page): Promise<unknown> =>
  page.evaluate(() => {
    const nodes = [...fixture.client.root.querySelectorAll<HTMLElement>('[id]')]
    const shown = nodes.filter((node) => node.style.display !== 'none').map(({ id }) => id)
    return [shown.join(), document.getAnimations().length]
  })

/** As if all the time had passed. */
const wait = (page: Page): Promise<void> =>
  page.evaluate(async () => {
    // One round isn't enough: the end of a segment may start the next one, as with `two` below.
    // The timeout gives the page a turn to do so.
    while (document.getAnimations().length > 0) {
      for (const animation of document.getAnimations()) animation.finish()
      await new Promise((resolve) => setTimeout(resolve))
    }
  })

/**
 * Empties the page's list, so each call tells only of what was sent since the one before.
 */
const ended = (page: Page): Promise<unknown[]> =>
  page.evaluate(() =>
    fixture.sent.splice(0).map(({ content }) => {
      const { segment, final, stopped, id } = content as Record<string, unknown>
      // Compared with `false` and the empty text, not by truthiness, because segment 0 must stay
      // in the result.
      return [segment, final && 'final', stopped && 'stopped', id].filter(
        (part) => part !== false && part !== '',
      )
    }),
  )

/** Milliseconds. Such an animation ends only when the test wants it. */
const LONG = 600_000

test('an element plays while it comes and goes, and is gone when that has ended', async () => {
  const fade = { trigger: 'enter', type: 'fade', autoreverse: true, duration: LONG }
  const zoom = { trigger: 'remove', type: 'zoom' }
  const page = await openScreen(browser, [
    { id: '1', c: 'Box', t: 'x', d: true, animations: [JSON.stringify(fade), zoom] },
    { id: '2', c: 'Box', d: true },
  ])
  expect(await seen(page)).toEqual(['1,2', 1])
  await wait(page)
  await run(page, '1', 'updateElement', { visible: false })
  // With `autoreverse`, hiding plays the "enter" fade backwards, and the element stays displayed
  // until that has ended.
  expect(await seen(page)).toEqual(['1,2', 1])
  // The user changes his mind: what hid it must not hide it any more.
  await run(page, '1', 'updateElement', { visible: true })
  await wait(page)
  expect(await seen(page)).toEqual(['1,2', 0])
  await run(page, '1', 'updateElement', { visible: false })
  await wait(page)
  expect(await seen(page)).toEqual(['2', 0])
  await run(page, '1', 'updateElement', { animate: false, visible: true })
  expect(await seen(page)).toEqual(['1,2', 0])
  // The fade out ended at opacity 0. `stateAfter` clears that when an element leaves, or it would
  // be displayed here but invisible.
  expect(await page.evaluate(() => getComputedStyle(fixture.client.root.firstElementChild!).opacity)).toBe(
    '1',
  )
})

test('a row that is removed leaves when its animation has ended; a list that is refreshed drops it at once', async () => {
  const row = (id: string): object => ({
    id,
    c: 'Box',
    d: true,
    animations: [{ trigger: 'remove', type: 'slide', duration: LONG }],
  })
  const page = await openScreen(browser, [{ id: 'list', c: 'Box', children: [row('a'), row('b')] }])
  await run(page, 'list', 'removeChild', { id: 'a', triggerAnimation: true })
  await run(page, 'list', 'removeChild', { id: 'b' })
  // The one animation is the slide of "a". Had "b" played its own, there would be two.
  expect(await seen(page)).toEqual(['list,a', 1])
  await wait(page)
  expect(await seen(page)).toEqual(['list', 0])
})

/**
 * `stylesOf` accepts the `opacity` without "style_" in a segment. In the final state, `setState`
 * takes a name without it, such as `title`, for a property of the element.
 */
const two = {
  id: 'walk',
  repetitions: 2,
  segments: [
    { from: { style_opacity: 1 }, to: { opacity: 0.5 }, duration: 100 },
    { from: { style_opacity: 0.5 }, to: { style_opacity: 0 }, duration: 0, easing: 'nonsense' },
  ],
  finalState: { title: 'over' },
}

test('a commanded animation tells of each segment, also of those that take no time', async () => {
  const page = await openScreen(browser, [{ id: '1', c: 'Box', t: 'x', events: ['onEndAnimation'] }])
  await run(page, '1', 'playAnimation', JSON.stringify(two))
  await wait(page)
  // Two runs of two segments have four ends: 0, 1, 0, and the last is told as -1 with `final`
  // instead of as segment 1.
  expect(await ended(page)).toEqual([
    [0, 'walk'],
    [1, 'walk'],
    [0, 'walk'],
    [-1, 'final', 'walk'],
  ])
  // Both go in one call, because playing backwards begins with the segment of duration 0, which
  // could end by itself between two calls.
  await page.evaluate(() =>
    fixture.run([
      { obj: '1', id: 'revertAnimation' },
      { obj: '1', id: 'stopAnimation' },
    ]),
  )
  // `stop` first ends segment 1 in the ordinary way, which moves the index to 0, and then reports
  // 0 as stopped. Segment 0 never started, so the opacity stays at 0.5, where segment 1 ends when
  // played backwards.
  expect(await ended(page)).toEqual([
    [1, 'walk'],
    [0, 'stopped', 'walk'],
  ])
  expect(await page.evaluate(() => fixture.client.root.innerHTML)).toBe(
    '<div id="1" title="over" style="opacity: 0.5;">x</div>',
  )
  // `reset` applies the `from` states last to first, 0.5 and then 1, so the first segment's value
  // stays.
  await run(page, '1', 'resetAnimation')
  expect(await page.evaluate(() => fixture.client.root.innerHTML)).toContain('opacity: 1')
})

test('a press plays and its end plays back; classes come and go', async () => {
  const page = await openScreen(browser, [
    {
      id: '1',
      c: 'Box',
      t: 'x',
      animations: [
        { trigger: 'active', type: 'zoom', to: 2 },
        { trigger: 'active', type: 'class', addclasses: 'pressed', removeclasses: 'idle' },
        { trigger: 'click', type: 'ripple', duration: LONG },
      ],
    },
  ])
  const node = page.locator('[id="1"]')
  await node.hover()
  await page.mouse.down()
  // Polled, because `changeClasses` works in a timer even when the delay is 0.
  await expect.poll(() => node.getAttribute('class')).toBe('pressed')
  await wait(page)
  expect(await node.getAttribute('style')).toContain('scale(2, 2)')
  await page.mouse.up()
  await expect.poll(() => node.getAttribute('class')).toBe('idle')
  expect(await node.locator('circle').count()).toBe(1)
  await wait(page)
  expect(await node.getAttribute('style')).toContain('scale(1, 1)')
  expect(await node.locator('circle').count()).toBe(0)
  // A ripple makes a node without a position `relative` while it runs, and must put the old value
  // back.
  expect(await node.getAttribute('style')).not.toContain('position')

  const animations = [{ trigger: 'active', type: 'fade', from: 1, to: 0.5 }]
  await run(page, '1', 'updateElement', { animations })
  await page.mouse.down()
  await wait(page)
  // The new list has replaced the zoom and the class change, so this press leaves the scale and
  // the class as they were.
  expect(await node.getAttribute('style')).toMatch(/scale\(1, 1\).*opacity: 0.5/)
  expect(await node.getAttribute('class')).toBe('idle')
})

test('an element that grows under the mouse has its own size again afterwards, however often', async () => {
  const animations = [{ trigger: 'hover', type: 'expand', to: '120%', duration: LONG }]
  const page = await openScreen(browser, [{ id: '1', c: 'Box', t: 'x', s: { width: '100px' }, animations }])
  const point = (event: string): Promise<string> =>
    page.evaluate((name) => {
      const node = document.getElementById('1')!
      node.dispatchEvent(new MouseEvent(name))
      // Some of the way has passed.
      for (const animation of node.getAnimations()) animation.currentTime = 300_000
      // The inline width has its end value as soon as a segment starts; only the computed width is
      // still on its way.
      return node.style.width
    }, event)
  const widths: string[] = []
  // The first pass turns back halfway, and the second begins while that still runs. Measured anew
  // at, say, 110px, 120% would give 132px; `playerOf` therefore reuses the earlier segments.
  for (const pause of [undefined, wait, wait])
    for (const event of ['mouseenter', 'mouseleave']) {
      widths.push(await point(event))
      await pause?.(page)
    }
  expect(widths).toEqual(['120px', '100px', '120px', '100px', '120px', '100px'])
})

test('who wants less motion sees where it ends', async () => {
  const animations = [{ trigger: 'exit', type: 'slide', duration: 60_000, delay: 60_000 }]
  const page = await openScreen(browser, [{ id: '1', c: 'Box', d: true, animations }])
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await run(page, '1', 'updateElement', { visible: false })
  // Delay and duration add up to two minutes, far longer than the poll waits, so this passes only
  // if they are skipped.
  await expect.poll(() => seen(page)).toEqual(['', 0])
})

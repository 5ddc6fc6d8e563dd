/*
 * Plays taps and other gestures to `clickAtOnce` in a real browser and compares the events that
 * reach the page with what is expected. Before each test the page is built anew, and the listeners
 * on its wrapper write clicks and changes into `happened`, which `seen` reads and empties. The
 * first test taps through the browser's own touch input. The others build touch events by hand,
 * because they need exact distances, times and numbers of fingers.
 */
import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { launchBrowser } from '../../test/support/browser'
import { addModule } from '../../test/support/page'
import type * as launcherTaps from './taps'

const PAGE = `<div id="wrapper">
  <input id="name" aria-label="Name"><label for="name">Your name</label>
  <input id="keep" type="checkbox"><label for="keep">Keep</label>
  <button id="send">Send</button>
  <button id="own" class="want-click">Own</button>
  <div click-delay="40"><button id="late"><svg width="40" height="40"><rect width="40" height="40"/></svg></button></div>
</div>`

let browser: Browser
let page: Page
beforeAll(async () => {
  browser = await launchBrowser()
  page = await (await browser.newContext({ hasTouch: true })).newPage()
})
afterAll(() => browser.close())
beforeEach(async () => {
  // A new document has its own `Date.now` and no listeners, so nothing is left of the test before.
  await page.goto('about:blank')
  await page.setContent(PAGE)
  await addModule(page, 'shell/launcher/taps.ts', 'taps')
  await page.evaluate(() => {
    window.happened = []
    // The clock stands still, because a busy machine may take longer for a tap than a finger may stay.
    window.time = 0
    Date.now = () => window.time
    const wrapper = document.querySelector<HTMLElement>('#wrapper')!
    taps.clickAtOnce(wrapper)
    for (const type of ['click', 'change'])
      wrapper.addEventListener(type, ({ target, isTrusted }) => {
        const { id } = (target as Element).closest('[id]')!
        // Clicks that a script dispatches aren't trusted, so the suffix tells the browser's own
        // click from the one that `clickAtOnce` makes.
        happened.push(`${type} ${id}${type === 'click' && isTrusted ? ' by the browser' : ''}`)
      })
  })
})

declare global {
  interface Window {
    happened: string[]
    time: number
  }
  const happened: string[]
  const taps: typeof launcherTaps
}

const seen = (): Promise<string[]> => page.evaluate(() => happened.splice(0))
const focused = (): Promise<string> => page.evaluate(() => document.activeElement!.id)

test('a tap clicks once, focuses the field that it is meant for, or closes the keyboard', async () => {
  await page.tap('label[for=name]')
  expect(await focused()).toBe('name')
  expect(await seen()).toEqual([])
  await page.keyboard.type('Ada')
  await page.tap('#send')
  expect(await focused()).not.toBe('name')
  // The field loses the focus before the click is dispatched, so its change comes first.
  expect(await seen()).toEqual(['change name', 'click send'])

  await page.tap('label[for=keep]')
  expect(await page.isChecked('#keep')).toBe(true)
  // Throws away what the label and its checkbox caused, so that the next check sees one tap only.
  await seen()
  await page.tap('#own')
  expect(await seen()).toEqual(['click own by the browser'])
  await page.tap('svg')
  // The button's parent asks for a delay of 40 milliseconds. That timer runs although `Date.now`
  // stands still, so the click is polled for.
  await expect.poll(seen).toEqual(['click late'])
})

// The cases stand close to the limits in `taps.ts`: 20 pixels still count as a tap and 21 don't,
// and 350 milliseconds are more than the 300 allowed.
test.each([
  ['a little movement', { x: 20 }, ['click send']],
  ['a swipe', { x: 21 }, []],
  ['a long press', { pause: 350 }, []],
  ['a second finger', { fingers: 2 }, []],
  ['a touch that the phone takes away', { end: 'touchcancel' }, []],
])('%s', async (_name, { x = 0, pause = 0, fingers = 1, end = 'touchend' }: Gesture, expected) => {
  await page.evaluate(
    ([distance, milliseconds, count, last]) => {
      const target = document.querySelector('#send')!
      const touch = (identifier: number, screenX: number): Touch => new Touch({ identifier, target, screenX })
      const send = (type: string, touches: Touch[], changedTouches = touches): boolean =>
        target.dispatchEvent(
          new TouchEvent(type, { touches, targetTouches: touches, changedTouches, bubbles: true }),
        )
      const all = Array.from({ length: count }, (_finger, index) => touch(index, 0))
      // Fingers come down one after the other: the first begins a tap, and a second one makes
      // `clickAtOnce` forget it.
      for (const index of all.keys()) send('touchstart', all.slice(0, index + 1))
      send('touchmove', [touch(0, distance), ...all.slice(1)])
      window.time += milliseconds
      send(last, [], [touch(0, distance)])
      // This further end must do nothing: after a tap it would show as a second click, and after a
      // `touchcancel` as a click that shouldn't be.
      send('touchend', [], [touch(0, distance)])
    },
    [x, pause, fingers, end] as const,
  )
  expect(await seen()).toEqual(expected)
})

interface Gesture {
  x?: number
  pause?: number
  fingers?: number
  end?: string
}

// The side menu as a drawer over the page, and beside the page where there is room.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { Fixture } from '../base/widgets.fixture'
import { launchBrowser } from '../../../test/support/browser'
import { openMobileWidgets } from '../../../test/support/widgetsPage'

declare const fixture: Fixture

/**
 * The menu is 304 px wide, so x = 250 lies on it and x = 500 beside it. The rule for `[hidden]` is
 * needed because `display: block` would otherwise show a hidden menu.
 */
const STYLE = `ion-menu, ion-backdrop { position: absolute; inset: 0; display: block }
  ion-menu[hidden] { display: none } .menu-inner { position: absolute; width: 304px; height: 100% }`

let browser: Browser
/**
 * Shared by the tests up to the one with the wide page. That one changes the pane's limit and the
 * size of the window, so it has to stay behind the others.
 */
let page: Page
beforeAll(async () => {
  browser = await launchBrowser()
  const button = (id: string): object => ({ class: 'IonButton', id, label: id })
  const pane = {
    class: 'IonSplitPane',
    id: 'pane',
    events: ['onChange'],
    children: [
      {
        class: 'IonMenu',
        id: 'menu',
        visible: false,
        events: ['onVisibilityChange'],
        children: [button('entry')],
      },
      { class: 'Container', id: 'page', children: [button('opener')] },
    ],
  }
  page = await openMobileWidgets(browser, [pane], {
    stays: true,
    reducedMotion: 'reduce',
    viewport: { width: 600, height: 500 },
  })
  await page.addStyleTag({ content: STYLE })
  // The pane measures its room with the first frame, and tells it.
  await page.waitForFunction(() => fixture.sent.some(({ id }) => id === 'onChange'))
})
afterAll(() => browser.close())

const update = (obj: string, cnt: object): Promise<void> =>
  page.evaluate(([command]) => fixture.run([command]), [{ obj, id: 'updateElement', cnt }] as const)

/** What the application side heard since the last call. */
const heard = (): Promise<string[]> =>
  page.evaluate(() =>
    fixture.sent.splice(0).map(({ obj, id, content }) => {
      const { name, value } = (content ?? {}) as { name?: string; value?: unknown }
      return `${obj} ${name ? `${name} ${String(value)}` : id}`
    }),
  )

/**
 * For Playwright, a menu that has only slid out of sight is still visible. This turns false when
 * the slide has ended and the root is hidden, so tests have to wait for it.
 */
const isOpen = (): Promise<boolean> => page.locator('#entry').isVisible()

// The opener gets the focus first, because the menu notes what has it on opening and returns it
// there. If the test before left the menu open, the update changes nothing. Whatever was sent
// until then is dropped.
beforeEach(async () => {
  await page.locator('#opener').focus()
  await update('menu', { visible: true })
  await expect.poll(isOpen).toBe(true)
  await heard()
})

/**
 * `way` has distances from the start at x = 250, not steps: after -20, -40 and -60 the mouse is at
 * 190.
 */
async function drag(...way: number[]): Promise<void> {
  await page.mouse.move(250, 300)
  await page.mouse.down()
  for (const x of way) await page.mouse.move(250 + x, 300)
  await page.mouse.up()
}

const WAYS: Record<string, () => Promise<void>> = {
  'a press beside it': () => page.mouse.click(500, 300),
  // Works because the open menu holds the focus, as it hears only keys pressed within its own
  // root.
  Escape: () => page.keyboard.press('Escape'),
  'a pull to the side': () => drag(-20, -40, -60),
}

test.each(Object.keys(WAYS))('%s closes the menu, and the focus is where it was', async (way) => {
  // The end of an earlier pull keeps taps away for a moment.
  await expect.poll(() => page.evaluate(() => fixture.client.mainFrame.isClickPrevented(500))).toBe(false)
  expect(await page.locator('#page').evaluate((node: HTMLElement) => node.inert)).toBe(true)
  await WAYS[way]!()
  await expect.poll(isOpen).toBe(false)
  expect(await heard()).toEqual(['menu visible false', 'menu onVisibilityChange'])
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('opener')
})

// A pull closes the menu if it is longer than 40 px and its last move doesn't turn back. 30 px are
// too few. 90 px would do, but they come after 100.
test.each([
  ['a short pull', [-10, -30]],
  ['a pull that turns back', [-60, -100, -90]],
])('%s leaves the menu open', async (_, way) => {
  await drag(...way)
  expect(await heard()).toEqual(['menu visible true', 'menu onVisibilityChange'])
  expect(await isOpen()).toBe(true)
})

test('opened again while it closes, the menu stays', async () => {
  await update('menu', { visible: false })
  await update('menu', { visible: true })
  // The end of the first slide must not hide the menu that the second update has opened. The frame
  // gives a late end the chance to show up.
  await page.evaluate(() => new Promise(requestAnimationFrame))
  expect(await isOpen()).toBe(true)
  expect(await heard()).toEqual([])
})

test('a wide page has the menu beside it', async () => {
  await update('menu', { visible: false })
  // The pane has to be wider than its limit: at 600 px there is room for the menu, at the 599 px
  // set below there no longer is.
  await update('pane', { when: '599px' })
  expect(await heard()).toEqual([
    'menu visible true',
    'menu onVisibilityChange',
    'pane exposed true',
    'pane onChange',
  ])
  expect(await isOpen()).toBe(true)
  expect(await page.locator('#page').evaluate((node: HTMLElement) => node.inert)).toBe(false)
  await drag(-20, -60)
  await page.keyboard.press('Escape')
  await page.evaluate(() => fixture.run([{ obj: 'pane', id: 'isExposed', cnt: { params: ['q'] } }]))
  // The answer to `isExposed` is all that was sent, so neither the pull nor Escape did anything to
  // the menu.
  expect(await heard()).toEqual(['pane cb'])
  await page.setViewportSize({ width: 599, height: 500 })
  await expect.poll(isOpen).toBe(false)
})

test.each([
  ['it closes', { obj: 'menu', id: 'updateElement', cnt: { visible: false } }],
  ['its app takes it away', { obj: 'view', id: 'removeChild', cnt: 'menu' }],
])('a menu that is open from the start keeps the focus until %s', async (_, command) => {
  const opener = { class: 'Container', children: [{ class: 'IonButton', id: 'opener', label: 'Apri' }] }
  const loaded = await openMobileWidgets(browser, [{ class: 'IonMenu', id: 'menu', visible: true }, opener])
  const reach = (): Promise<string | undefined> =>
    loaded.evaluate(() => {
      // An inert node can't take the focus, so it stays with the menu as long as the rest of the
      // page is held.
      document.getElementById('opener')!.focus()
      return document.activeElement?.id
    })
  await expect.poll(reach).toBe('menu')
  await loaded.evaluate((given) => fixture.run([given]), command)
  expect(await reach()).toBe('opener')
})

test('a menu beside its page leaves that usable, also when it is loaded again', async () => {
  const menu = { class: 'IonMenu', visible: true }
  const opener = { class: 'Container', children: [{ class: 'IonButton', id: 'opener', label: 'Apri' }] }
  const pane = { class: 'IonSplitPane', exposed: true, children: [menu, opener] }
  const loaded = await openMobileWidgets(browser, [pane])
  // If the menu held the page here, the opener would be inert and this would have no effect.
  await loaded.locator('#opener').focus()
  expect(await loaded.evaluate(() => document.activeElement?.id)).toBe('opener')
})

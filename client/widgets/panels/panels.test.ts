// Panels that follow the screen, and a menu beside its element.

import type { Browser } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../../../test/support/browser'
import { insert, openWidgets, told, update } from '../../../test/support/widgetsPage'
import type { Fixture } from '../base/widgets.fixture'

/**
 * It exists only in the browser's page, so it can be used just inside functions given to
 * `evaluate`.
 */
declare const fixture: Fixture

let browser: Browser
beforeAll(async () => {
  browser = await launchBrowser()
})
afterAll(() => browser.close())

/**
 * One command for the widget `obj`, where `id` is the command's name. The tuple is readonly, so
 * callers spread it into a new array for `fixture.run`.
 */
const call = (obj: string, id: string, ...params: unknown[]) => [{ obj, id, cnt: { params } }] as const

test('the left panel goes when the screen is turned upright, and lies over the other one when it is asked for', async () => {
  const split = {
    class: 'SplitView',
    id: 'split',
    style: { height: '400px' },
    leftWidth: '20%',
    events: ['onVisibilityChange'],
    children: ['list', 'detail'].map((id) => ({ class: 'Container', id, innerText: id })),
  }
  const page = await openWidgets(browser, [split], {
    fixture: 'client/widgets/others.fixture.ts',
    viewport: { width: 900, height: 600 },
  })
  // The box fills the window, so a new viewport size changes its shape as well.
  await page.addStyleTag({ content: '#app-ui { position: fixed; inset: 0 }' })
  const [list, detail] = [page.getByText('list'), page.getByText('detail')]
  await list.waitFor()
  // The left edge of the right panel's text tells the two layouts apart: it is pushed aside by a
  // panel beside it, and stays near 0 under one that lies over it.
  const left = async () => (await detail.boundingBox())!.x
  await update(page, 'split', { leftWidth: '40%' })
  // 40% of 900 pixels is 360, while the former 20% is 180, so only the new width passes 290.
  await expect.poll(left).toBeGreaterThan(290)
  // With the next frame it notes how wide it is.
  await page.evaluate(() => new Promise(requestAnimationFrame))
  // 500 is less than 800, which makes the screen upright. No `leftVisibility` was given, so 'auto'
  // applies and hides the list.
  await page.setViewportSize({ width: 500, height: 800 })
  await list.waitFor({ state: 'hidden' })
  await page.evaluate((commands) => fixture.run([...commands]), call('split', 'showLeftPanel', true))
  await list.waitFor()
  expect(await left()).toBeLessThan(10)
  // This is the width from when the panels lay side by side, 40% of 900. Measured on the narrow
  // screen, 40% of 500 would be 200.
  expect((await page.locator('.splitview-leftpanel').boundingBox())!.width).toBe(360)
  // At 400 the click lands to the right of the list, which ends at 360, and so reaches the panel
  // below.
  await detail.click({ position: { x: 400, y: 5 } })
  await list.waitFor({ state: 'hidden' })
  // Shown at first, hidden by the turn, shown by the command, hidden by the click.
  expect((await told(page)).filter((one) => one === 'split onVisibilityChange')).toHaveLength(4)
})

test('whoever opens it on an upright screen begins with the list', async () => {
  const text = (id: string): object => ({ class: 'Container', id, innerText: id })
  const split = {
    class: 'SplitView',
    id: 'split',
    leftVisibility: 'device',
    leftWidth: '50%',
    children: [{ type: 'view', id: 'inner', elements: [text('title'), text('list')] }, text('detail')],
  }
  const page = await openWidgets(browser, [split], {
    fixture: 'client/widgets/others.fixture.ts',
    viewport: { width: 400, height: 700 },
  })
  await page.addStyleTag({ content: '#app-ui { position: fixed; inset: 0 }' })
  await page.getByText('list').waitFor()
  // The direct children are the two panels, left before right, so each text shows what has landed
  // in which.
  const texts = await page
    .locator('#split > div')
    .evaluateAll((nodes) => nodes.map((node) => node.textContent))
  // Both elements of the inner view are in the left panel, though it takes more than one node to
  // fill it.
  expect(texts).toEqual(['titlelist', 'detail'])
})

test('a new left panel takes the place of the old one', async () => {
  const panel = (id: string): object => ({ class: 'Container', id, innerText: id })
  const split = { class: 'SplitView', id: 'split', children: ['list', 'detail'].map(panel) }
  const page = await openWidgets(browser, [split], { fixture: 'client/widgets/others.fixture.ts' })
  // The removal has to come first: only an empty left panel takes in what is inserted at position
  // 0. Otherwise 'search' would end up beside 'detail' in the right one.
  await page.evaluate(
    ([child]) =>
      fixture.run([
        { obj: 'split', id: 'removeChild', cnt: { id: 'list' } },
        { obj: 'split', id: 'insertBefore', cnt: { child, sib: 'detail' } },
      ]),
    [panel('search')] as const,
  )
  const texts = await page
    .locator('#split > div')
    .evaluateAll((nodes) => nodes.map((node) => node.textContent))
  expect(texts).toEqual(['search', 'detail'])
})

test('a menu opens beside its element, and closes with a choice, or with a key that the page has for a button', async () => {
  const item = {
    class: 'MenuItem',
    id: 'pizza',
    caption: '<b>Pizza',
    hlpos: 3,
    hllen: 2,
    events: ['onClick'],
  }
  const page = await openWidgets(
    browser,
    [
      { class: 'Button', id: 'button', innerText: 'Apri', cmdKey: 'ESC', events: ['onClick'] },
      { class: 'MenuList', id: 'menu', children: [item] },
    ],
    { fixture: 'client/widgets/others.fixture.ts' },
  )
  const open = () => page.evaluate((commands) => fixture.run([...commands]), call('menu', 'show', 'button'))
  // The highlight splits the caption into three parts, but its name is still the whole text, with
  // the tag as plain characters.
  const choice = page.getByRole('menuitem', { name: '<b>Pizza' })
  await open()
  // Escape is also the button's `cmdKey`. The open menu has to use it up, so the button must not
  // report a click.
  await choice.press('Escape')
  await choice.waitFor({ state: 'hidden' })
  expect(await told(page)).not.toContain('button onClick')
  await open()
  await choice.click()
  await choice.waitFor({ state: 'hidden' })
  expect(await told(page)).toContain('pizza onClick')
})

test('a banner leaves it to Android to open the app or the store, and stays away for as long as the app wants', async () => {
  const banner = {
    class: 'AppBanner',
    id: 'banner',
    gplayAppId: 'test.town',
    argument: 'town://start/1',
    options: { title: 'La città', daysHidden: 2 },
  }
  const page = await openWidgets(browser, [], { fixture: 'client/widgets/others.fixture.ts' })
  // The banner reads the device while it is drawn, so this has to precede the insertion.
  await page.evaluate(() => Object.assign(fixture.device, { operatingSystem: 'android', isMobile: true }))
  const show = (id: string): Promise<void> => insert(page, 'view', { ...banner, id })
  await show('first')
  const link = page.getByRole('link', { name: 'Open' })
  // The argument is split at '://' into the scheme 'town' and the rest 'start/1'.
  expect(await link.getAttribute('href')).toBe('intent://start/1#Intent;scheme=town;package=test.town;end')
  await page.getByText('La città').waitFor()
  await page.getByRole('button', { name: 'Chiudi' }).click()
  // Closing leaves a mark in both storages. Without the session's mark, only the two days of
  // `daysHidden` in `localStorage` can keep the second banner away.
  await page.evaluate(() => sessionStorage.clear())
  await show('second')
  expect(await link.count()).toBe(0)
})

test('a banner for Windows shows on any device, and leads to the store that the page names, or to the app', async () => {
  const page = await openWidgets(browser, [], { fixture: 'client/widgets/others.fixture.ts' })
  const link = page.getByRole('link', { name: 'Open' })
  const show = async (id: string): Promise<string | null> => {
    // `force` takes the place of the device's own system, so the device needn't be a phone or run
    // Windows.
    await insert(page, 'view', { class: 'AppBanner', id, force: 'windows', argument: 'town://start' })
    // The first banner is still on the page when the second is inserted, hence the last link.
    return link.last().getAttribute('href')
  }
  // No tag names a store yet, so the link falls back to the argument.
  expect(await show('first')).toBe('town://start')
  await page.evaluate(() =>
    document.head.insertAdjacentHTML(
      'beforeend',
      '<meta name="msApplication-PackageFamilyName" content="Town_1">',
    ),
  )
  expect(await show('second')).toBe('ms-windows-store://pdp/?PFN=Town_1')
})

test('an iPhone whose user has the app isn’t led to the store without a question', async () => {
  const page = await openWidgets(browser, [], { fixture: 'client/widgets/others.fixture.ts' })
  await page.evaluate(() => Object.assign(fixture.device, { operatingSystem: 'ios', isMobile: true }))
  const banner = {
    class: 'AppBanner',
    id: 'banner',
    itunesAppId: '7',
    argument: 'town://start',
    title: 'Town',
  }
  await insert(page, 'view', banner)
  // The wait begins before the click, so that the dialog can't open unnoticed. It comes when the
  // page is still visible 750 milliseconds after the click.
  const asked = page.waitForEvent('dialog')
  await page.getByRole('link', { name: 'Open' }).click()
  const question = await asked
  expect(question.message()).toBe('Open Town on the App Store?')
  const address = page.url()
  // This answers `confirm` with no, so the page must not leave for the store.
  await question.dismiss()
  expect(page.url()).toBe(address)
})

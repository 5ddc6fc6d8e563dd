// Dialogs in Chromium: where they stand and how they go.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../../../test/support/browser'
import { openWidgets } from '../../../test/support/widgetsPage'
import type * as WidgetsFixture from './widgets.fixture'

/**
 * Exists only inside the page. Code here may use it just within callbacks of page.evaluate, which
 * run there.
 */
declare const fixture: WidgetsFixture.Fixture

/**
 * The expected places follow from this size. A box of 200 × 100 in the middle stands at (360 -
 * 200) / 2 = 80 and (640 - 100) / 2 = 270.
 */
const VIEWPORT = { width: 360, height: 640 }

let browser: Browser

beforeAll(async () => {
  browser = await launchBrowser()
})

afterAll(() => browser.close())

/** A popup of 200 × 100 pixels over a page with an element "ref". */
async function open(options: object, ref: object = {}, isTouch = false): Promise<Page> {
  const style = { position: 'absolute', ...ref }
  // Playwright refuses to tap on a page that was opened without hasTouch.
  const page = await openWidgets(browser, [{ id: 'ref', c: 'Container', s: style }], {
    viewport: VIEWPORT,
    hasTouch: isTouch,
  })
  // The element "ref" must be there first, since the dialog looks it up by its id when it is
  // placed.
  await showPopup(page, options)
  return page
}

function showPopup(page: Page, options: object): Promise<void> {
  // The callback is sent to the page as text and can't see variables of this module, so the
  // options travel as an argument.
  return page.evaluate(
    ([given]) => {
      const content = { id: 'content', c: 'Container', t: 'Hello', s: { width: '200px', height: '100px' } }
      const popup = { id: 'popup', options: { mode: 'popup', ...given }, elements: [content] }
      fixture.run([{ id: 'openView', cnt: popup }])
    },
    [options] as const,
  )
}

/**
 * Measured from the corner of the window, not of the scrolled content, so scrolling changes the
 * result for a dialog that moves along.
 */
async function corner(page: Page): Promise<unknown> {
  const { x, y } = (await page.locator('.dialog-int').boundingBox())!
  return { left: x, top: y }
}

const place = (top: number, left: number, width: number, height: number): object => ({
  top: `${top}px`,
  left: `${left}px`,
  width: `${width}px`,
  height: `${height}px`,
})

// For the element at 600, 100 the popup would end at 630 + 9 + 100 = 739, below the window's 640.
// It goes above, to 600 - 100 - 9 = 491, and is centred at (100 + 180 - 200) / 2 = 40. Near the
// right edge the centred 225 would reach 425, more than 360, so the box ends with the element: 350
// - 200 = 150. With `left` and a whisker, 100 - 200 - 9 is negative and 180 + 9 + 200 = 389 is too
// wide, so the box stays in the middle.
test.each<[name: string, options: object, reference: object, expected: object]>([
  ['in the middle', {}, {}, { left: 80, top: 270 }],
  ['in a corner', { position: 'bottomleft' }, {}, { left: 0, top: 540 }],
  ['at distances', { position: { top: '10px', left: '20px' } }, {}, { left: 20, top: 10 }],
  ['above when there is no room below', { whisker: true }, place(600, 100, 80, 30), { left: 40, top: 491 }],
  ['inside the right edge', {}, place(100, 300, 50, 30), { left: 150, top: 130 }],
  ['further down by an offset', { offset: 5 }, place(100, 100, 80, 30), { left: 40, top: 135 }],
  [
    'in the middle when neither side has room',
    { position: 'left', whisker: true },
    place(600, 100, 80, 30),
    { left: 80, top: 270 },
  ],
  ['to the left', { position: 'left' }, place(10, 250, 50, 30), { left: 50, top: 10 }],
  ['to the right', { position: 'right' }, place(10, 50, 50, 30), { left: 100, top: 0 }],
])('a dialog stands %s', async (_name, options, reference, expected) => {
  // Only references made by `place` have a top. Their options belong to the reference, where
  // `position` means a side of the element. In the other cases it means edges of the window.
  const isBeside = 'top' in reference
  const page = await open(isBeside ? { ref: { id: 'ref', ...options } } : options, reference)
  expect(await corner(page)).toEqual(expected)
  // The one case with both a whisker and a position finds no room on either side, and a dialog
  // that isn't placed beside its element draws no whisker.
  expect(await page.locator('.whisker-ext').count()).toBe(
    'whisker' in options && !('position' in options) ? 1 : 0,
  )
})

test('on a scrolled page a dialog stands in sight; one beside an element scrolls with it', async () => {
  const page = await open({}, place(1000, 100, 80, 30))
  // Makes the content high enough for the root to scroll to 950.
  await page.evaluate(() => {
    fixture.client.root.insertAdjacentHTML('beforeend', '<p style="height: 3000px">')
  })
  const scrollTo = (top: number): Promise<void> =>
    page.evaluate(([to]) => fixture.client.root.scrollTo(0, to), [top] as const)
  // `open` has already shown a popup under this id. It must go before the next one is opened on
  // the scrolled page.
  await page.evaluate(() => fixture.run([{ id: 'closeView', cnt: { id: 'popup' } }]))
  await scrollTo(950)
  await showPopup(page, { modal: true })
  expect(await corner(page)).toEqual({ left: 80, top: 270 })
  await scrollTo(900)
  expect(await corner(page)).toEqual({ left: 80, top: 270 })
  await page.evaluate(() => fixture.run([{ id: 'closeView', cnt: { id: 'popup' } }]))
  // Above the element there is no room that the user could see.
  await scrollTo(950)
  await showPopup(page, { ref: { id: 'ref', position: 'top' } })
  // Scrolled by 950, the element stands at 1000 - 950 = 50, too close to the edge for a box 100
  // high. So the dialog goes below it, at 50 + 30 = 80.
  expect(await corner(page)).toEqual({ left: 40, top: 80 })
  await scrollTo(900)
  // Scrolling back by 50 moves the element and the dialog down by as much: 80 + 50 = 130.
  expect(await corner(page)).toEqual({ left: 40, top: 130 })
})

test.each([true, false])(
  'a press outside asks once to close the view, each time (touch: %s)',
  async (isTouch) => {
    const page = await open({ autoclose: true }, {}, isTouch)
    // Browsers follow a tap with emulated mouse events. If a tap counted once as touch and once as
    // mouse, too many requests would be sent.
    const press = (x: number, y: number): Promise<void> =>
      isTouch ? page.touchscreen.tap(x, y) : page.mouse.click(x, y)
    // The middle of the window lies in the box, which spans 80 to 280 and 270 to 370. This press
    // must send nothing, so just the two at 5, 5 count.
    await press(180, 320)
    await press(5, 5)
    // The application side may have refused the first time.
    await press(5, 5)
    const close = { obj: 'popup', id: 'close', content: {} }
    expect(await page.evaluate(() => fixture.sent)).toEqual([close, close])
    // Sending the request doesn't close the dialog; this command does. The press after it must add
    // nothing, which shows that the dialog no longer listens.
    await page.evaluate(() => fixture.run([{ id: 'closeView', cnt: { id: 'popup' } }]))
    await press(5, 5)
    expect(
      await page.evaluate(() => [fixture.sent.length, fixture.client.eleMap.has('popup-modal')]),
    ).toEqual([2, false])
    expect(await page.locator('.dialog-ext').count()).toBe(0)
  },
)

test('only a modal dialog takes the presses beside it', async () => {
  // Looks up what a press at 5, 5, beside the box, would hit: the backdrop of a modal dialog, or
  // the screen below one that isn't modal.
  const under = (page: Page): Promise<string | undefined> =>
    page.evaluate(() => document.elementFromPoint(5, 5)?.className)
  expect(await under(await open({ modal: true, extcls: 'dark' }))).toBe('dialog-ext-modal dark')
  expect(await under(await open({}))).not.toContain('dialog')
})

test('keys stay in a modal dialog, and go on in the screen below when it has closed', async () => {
  const button = (id: string, cmdKey?: string): object => ({
    id,
    c: 'Button',
    t: id,
    events: ['onClick'],
    cmdKey,
  })
  const page = await openWidgets(browser, [button('send', 'ENTER'), button('other')])
  // splice empties the list, so each call returns only the clicks since the one before.
  const clicks = (): Promise<unknown[]> => page.evaluate(() => fixture.sent.splice(0).map(({ obj }) => obj))
  const focused = (): Promise<string> => page.evaluate(() => document.activeElement!.id)
  // Right from the start.
  await page.keyboard.press('Enter')
  expect(await clicks()).toEqual(['send'])
  // Gives the dialog a focus to take and, once closed, to return.
  await page.locator('#other').focus()
  await page.evaluate(
    ([elements]) =>
      fixture.run([
        { id: 'openView', cnt: { id: 'popup', options: { mode: 'popup', modal: true }, elements } },
      ]),
    [[button('yes', 'ENTER'), button('no', 'ESC')]] as const,
  )
  // ENTER belongs to "send" on the screen below as well as to "yes" in the dialog. Only the
  // dialog's button may react.
  for (const key of ['Enter', 'Escape']) await page.keyboard.press(key)
  expect(await clicks()).toEqual(['yes', 'no'])
  const visited = []
  // Four steps are more than the dialog's two buttons, so the focus would reach the screen below
  // if that weren't locked.
  for (let i = 0; i < 4; i++) {
    await page.keyboard.press('Tab')
    visited.push(await focused())
  }
  expect(visited).not.toContain('send')
  await page.evaluate(() => fixture.run([{ id: 'closeView', cnt: { id: 'popup' } }]))
  expect(await focused()).toBe('other')
  // Removes the button that has the focus and closes a view that was never opened. Neither may
  // keep ENTER from reaching "send" afterwards.
  await page.evaluate(() =>
    fixture.run([
      { obj: 'view', id: 'removeChild', cnt: 'other' },
      { id: 'closeView', cnt: { id: 'none' } },
    ]),
  )
  await page.keyboard.press('Enter')
  expect(await clicks()).toEqual(['send'])
})

test('a dialog with a time-out goes by itself and tells the session', async () => {
  const page = await open({ timeout: 50 })
  await page.locator('.dialog-int').waitFor({ state: 'detached' })
  // No closeView was sent here. The dialog asks the session and then closes without waiting for an
  // answer.
  expect(await page.evaluate(() => fixture.client.eleMap.has('popup'))).toBe(false)
  expect(await page.evaluate(() => fixture.sent)).toEqual([{ obj: 'popup', id: 'close', content: {} }])
})

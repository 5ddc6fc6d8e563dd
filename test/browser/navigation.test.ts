// A user who opens pages, dialogs and questions, and goes back by every way there is, faster than they come and go.

import type { Browser, BrowserContext, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startPages } from '../support/appPages'
import type { PageServer } from '../support/appPages'
import { randomNumbers } from '../support/randomNumbers'
import { launchBrowser } from '../support/browser'

/**
 * Walks the gallery's navigation pages at random but repeatably: a seed decides which of WAYS
 * comes next and how long the walk waits after it. Meanwhile `watchForWhite` counts, inside the
 * page, the frames without anything of the app in the middle of the screen. `settle` waits until
 * `openThings` and the number of animations stand still, and only then are the counts compared.
 * The other tests go single steps: back from the first page, onto paper, and by keyboard. They
 * share one browser context, but each opens and closes a page of its own.
 */
const STEPS = 60
/**
 * Milliseconds. It bounds the random pause between steps, and it is also the distance between two
 * looks in `settle`.
 */
const LONGEST_WAIT = 700
/** What is seen of the pages. */
const SHOWN = 'nav-pages > ion-nav > ion-page:visible'
const SIZE = { width: 390, height: 844 }

let browser: Browser
let context: BrowserContext
let server: PageServer
beforeAll(async () => {
  ;[browser, server] = await Promise.all([launchBrowser(), startPages({ development: true })])
  // Without `hasTouch` Playwright refuses the taps on its touchscreen, on which `tap` relies.
  context = await browser.newContext({ viewport: SIZE, hasTouch: true })
})
afterAll(async () => {
  await browser.close()
  await server.close()
})

/**
 * A way that isn't open at the moment, such as 'Ok' without a question, passes without an error,
 * so any order of them is a valid walk. Their order counts: a seed yields indexes, and moving an
 * entry changes what each seed walks.
 */
const WAYS: readonly ((page: Page) => Promise<unknown>)[] = [
  (page) => tap(page, 'Avanti'),
  (page) => tap(page, 'In una finestra'),
  (page) => tap(page, 'Chiedi'),
  (page) => tap(page, 'Ok'),
  (page) => tap(page, 'Indietro'),
  (page) => page.evaluate(() => history.back()),
  (page) => page.evaluate(() => history.forward()),
  (page) => page.keyboard.press('Escape'),
  swipeFromEdge,
]

test.each([1, 2, 3])('walk %i never shows no page or two, and nothing stays over them', async (seed) => {
  const page = await context.newPage()
  const errors: unknown[] = []
  page.on('pageerror', (error) => errors.push(error))
  await page.goto(`${server.origin}/client/gallery.html?group=Navigation&platform=md&dark=true`)
  await page.getByText('Pagina 1').waitFor()
  // The watch begins once the first page is there, so the empty frames of loading don't count.
  await page.evaluate(watchForWhite)
  const next = randomNumbers(seed)
  const walked: number[] = []
  for (let i = 0; i < STEPS; i++) {
    // With nine ways, 0.5 gives 4.5 and so index 4, 'Indietro'. The number has to stay below 1, or
    // the index would lie past the end.
    const way = Math.floor(next() * WAYS.length)
    walked.push(way)
    await WAYS[way]!(page)
    await page.waitForTimeout(next() * LONGEST_WAIT)
  }
  await settle(page)
  // `walked` stands on both sides, so it can't fail the test, but a failure prints the steps that
  // led to it.
  expect({ walked, errors, white: await page.evaluate(() => whiteFrames) }).toEqual({
    walked,
    errors: [],
    white: 0,
  })

  // Back to the first page, one thing at a time.
  for (let left = await openThings(page); left > 1; left--) {
    await page.evaluate(() => history.back())
    // Each step back has to close exactly one thing: with three open, the counts are 2 and then 1.
    // A step that closed two, or none, would fail here.
    await expect.poll(() => openThings(page)).toBe(left - 1)
    await settle(page)
  }
  expect(await page.locator(SHOWN).count()).toBe(1)
  await tap(page, 'Avanti')
  await expect.poll(() => page.locator(`${SHOWN} .toolbar-title`).allTextContents()).toEqual(['Pagina 2'])
  // The page before it waits as it is: laid out anew, it would take too long to come back.
  const waiting = page.locator('nav-pages > ion-nav').first()
  await expect.poll(() => waiting.evaluate((node) => getComputedStyle(node).contentVisibility)).toBe('hidden')
  // A height above zero tells a page whose content is merely skipped from one taken out of the
  // layout with `display: none`.
  expect(await waiting.evaluate((node: HTMLElement) => node.offsetHeight)).toBeGreaterThan(0)
  await page.close()
})

test('a step back from the first page stays in the app', async () => {
  const page = await context.newPage()
  // Two loads leave the 'Texts' gallery in the history before this one. A step back that the app
  // doesn't catch would lead there.
  for (const group of ['Texts', 'Navigation'])
    await page.goto(`${server.origin}/client/gallery.html?group=${group}&platform=md&dark=true`)
  // Chromium passes over history entries that a page has added without a gesture of the user, so a
  // click comes before the steps back.
  await page.getByText('Pagina 1').click()
  for (let i = 0; i < 3; i++) {
    await page.evaluate(() => history.back())
    await page.waitForTimeout(LONGEST_WAIT)
    expect(await page.getByText('Pagina 1').isVisible()).toBe(true)
  }
  await page.close()
})

test('paper shows all of a page that scrolls', async () => {
  const page = await context.newPage()
  // The sheet is as low as the window, so text that has to be scrolled needs a second sheet.
  const low = { width: SIZE.width, height: 200 }
  await page.setViewportSize(low)
  await page.goto(`${server.origin}/client/gallery.html?group=Texts&platform=md&dark=true`)
  await page.locator('scroll-content').last().waitFor()
  const paper = await page.pdf({ width: `${low.width}px`, height: `${low.height}px` })
  // Latin-1 turns each byte into one character, so binary parts do no harm. The `\b` keeps the
  // `/Pages` node of the PDF from being counted as a page.
  expect(paper.toString('latin1').match(/\/Type\s*\/Page\b/g)!.length).toBeGreaterThan(1)
  await page.close()
})

test('whoever can’t see the next page hears its title, and on the way back what he had pressed', async () => {
  const page = await context.newPage()
  await page.goto(`${server.origin}/client/gallery.html?group=Navigation&platform=md&dark=true`)
  const focused = () => page.evaluate(() => document.activeElement?.textContent)
  await page.getByText('Pagina 1').waitFor()
  await page.locator(SHOWN).getByRole('button', { name: 'Avanti' }).focus()
  await page.keyboard.press('Enter')
  await expect.poll(focused).toBe('Pagina 2')
  await page.evaluate(() => history.back())
  await expect.poll(focused).toBe('Avanti')
  await page.close()
})

declare let whiteFrames: number

/**
 * Playwright sends this function to the page as text, so it may use only what exists there, and
 * nothing from this module.
 */
function watchForWhite(): void {
  Object.assign(window, { whiteFrames: 0 })
  const look = (): void => {
    const shown = document.elementFromPoint(innerWidth / 2, innerHeight / 2)
    // `closest` also accepts what lies deep inside a page or dialog. Where nothing is found at the
    // point, `shown` is null and the frame counts as white.
    if (!shown?.closest('nav-pages > ion-nav, ion-alert, ion-modal, ion-menu')) whiteFrames++
    requestAnimationFrame(look)
  }
  look()
}

/** On a busy machine answers take their time. */
async function settle(page: Page): Promise<void> {
  // The start values differ so that the loop runs at least once. It ends when two looks in a row
  // give the same number.
  for (let [before, now] = [-1, 0]; before !== now;) {
    before = now
    await page.waitForTimeout(LONGEST_WAIT)
    // Two counts in one number: 2 things and 3 animations make 2.003. An animation that runs for
    // ever doesn't block this, since only a change of the count does.
    now = (await openThings(page)) + (await page.evaluate(() => document.getAnimations().length)) / 1000
  }
}

/** Pages, dialogs, questions and the menu, which a step back would leave. */
function openThings(page: Page): Promise<number> {
  return page.evaluate(() => {
    const things = [...document.querySelectorAll('nav-pages > ion-nav, ion-modal, ion-alert, ion-menu')]
    // A menu counts only while it is visible. The others count as soon as they are in the
    // document.
    return things.filter((thing) => thing.tagName !== 'ION-MENU' || thing.checkVisibility()).length
  })
}

/** Where the button is now, if it can be pressed. */
async function tap(page: Page, name: string): Promise<void> {
  const place = await page.evaluate((wanted) => {
    for (const button of document.querySelectorAll('button')) {
      if ((button.ariaLabel ?? button.textContent) !== wanted) continue
      const { left, top, width, height } = button.getBoundingClientRect()
      const [x, y] = [left + width / 2, top + height / 2]
      // The button's centre has to show the button or something inside it. One that is covered or
      // outside the window is passed over, and the next of the same name gets its chance.
      if (button.contains(document.elementFromPoint(x, y))) return { x, y }
    }
    return undefined
  }, name)
  if (place) await page.touchscreen.tap(place.x, place.y)
}

async function swipeFromEdge(page: Page): Promise<void> {
  // Playwright's touchscreen can only tap, so the swipe goes through the DevTools protocol. It
  // runs from 4 to 130 pixels, a third of the window's width of 390.
  const devTools = await context.newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: { x: number; y: number }[]) =>
    devTools.send('Input.dispatchTouchEvent', { type, touchPoints })
  await touch('touchStart', { x: 4, y: 500 })
  await touch('touchMove', { x: 60, y: 500 })
  await touch('touchMove', { x: 130, y: 500 })
  await touch('touchEnd')
  await devTools.detach()
}

/*
 * Draws small pages in a real browser and judges the picture by its bytes. The tests share one
 * page, which gets the module as `drawing` before they start; each drawing replaces the body,
 * while routes and styles stay. What must remain hidden is proved by comparison: two drawings that
 * differ only in the text have to be equal.
 */
import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../../test/support/browser'
import { addModule } from '../../test/support/page'
import type * as Screenshot from './screenshot'

declare const drawing: typeof Screenshot

let browser: Browser
let page: Page

beforeAll(async () => {
  browser = await launchBrowser()
  page = await browser.newPage({ viewport: { width: 300, height: 100 } })
  await addModule(page, 'client/feedback/screenshot.ts', 'drawing')
})
afterAll(() => browser.close())

function draw(markup: string): Promise<string> {
  return page.evaluate(async (html) => {
    document.body.innerHTML = html
    const picture = await drawing.drawScreen(document.body, document.head)
    return new Uint8Array(await picture.arrayBuffer()).join()
  }, markup)
}

test.each<[string, string, boolean]>([
  ['what people write', '<input value="?">', true],
  ['no password', '<input type="password" value="?">', false],
  ['no password that is being shown', '<input autocomplete="new-password" value="?">', false],
  ['no number of a card', '<input autocomplete="cc-number" value="?">', false],
  ['no field of the card service', '<iframe srcdoc="?"></iframe>', false],
])('the picture shows %s', async (_case, markup, isShown) => {
  // For the card number, `value=""` and `value="4242 4242"` are drawn; both end up blank, so the
  // strings match.
  const [empty, typed] = [await draw(markup.replace('?', '')), await draw(markup.replace('?', '4242 4242'))]
  // Two failed, empty pictures would be equal too. The length counts the characters of the joined
  // numbers.
  expect(empty.length).toBeGreaterThan(1000)
  expect(typed !== empty).toBe(isShown)
})

test('the picture comes without its letters when the network is silent', async () => {
  const asked: string[] = []
  // The route is neither fulfilled nor aborted, so the request stays open.
  await page.route('https://silent.test/**', (route) => void asked.push(route.request().url()))
  await page.addStyleTag({
    content: '@font-face { font-family: Silent; src: url("https://silent.test/a.woff2") }',
  })
  // The page has them, the picture would load them again.
  await page.evaluate(() => {
    const known = [...document.fonts][0]!
    // An own property hides the getter that the prototype has.
    Object.defineProperty(known, 'status', { value: 'loaded' })
  })
  expect((await draw('<p>Non va</p>')).length).toBeGreaterThan(1000)
  expect(asked).toHaveLength(1)
})

// Pictures, links and frames: what they report, how they arrive, and that nothing in their texts runs.

import { setTimeout as wait } from 'node:timers/promises'
import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../../../test/support/browser'
import { openWidgets } from '../../../test/support/widgetsPage'
import type * as WidgetsFixture from './widgets.fixture'

declare const fixture: WidgetsFixture.Fixture

let browser: Browser
beforeAll(async () => {
  browser = await launchBrowser()
})
afterAll(() => browser.close())

/**
 * Twice as wide as high, so a width of 10 without a height must give a height of 5.
 */
const PICTURE = '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="20"/>'
/**
 * The markup is encoded because characters such as "#" and quotes would otherwise break the
 * address. A data address also needs no request to a server.
 */
const AT_HAND = `data:image/svg+xml,${encodeURIComponent(PICTURE)}`

/**
 * `cnt` holds just the attributes that change. The tests use null to take one away.
 */
function update(page: Page, obj: string, cnt: object): Promise<void> {
  return page.evaluate(([command]) => fixture.run([command]), [{ obj, id: 'updateElement', cnt }] as const)
}

test('a picture tells its sizes once for each address', async () => {
  const page = await openWidgets(browser, [
    { id: 'x', class: 'Image', events: ['onLoad'], width: 10, height: '', src: AT_HAND },
  ])
  const sent = (): Promise<unknown[]> =>
    page.evaluate(() =>
      fixture.sent.map(({ id, content }) => {
        // Reports of a size carry a name and a value and are listed as "width 10". Events such as
        // onLoad have no name and are listed by their id.
        const { name, value } = content as { name?: string; value?: unknown }
        return name ? `${name} ${String(value)}` : id
      }),
    )
  const report = ['width 10', 'height 5', 'naturalWidth 40', 'naturalHeight 20', 'onLoad']
  await expect.poll(sent).toEqual(report)
  await update(page, 'x', { src: null })
  // The fragment makes this a different address for the same picture, so the whole report is due
  // again. Taking the address away must add nothing, or the list would be longer than two reports.
  await update(page, 'x', { src: `${AT_HAND}#2` })
  await expect.poll(sent).toEqual([...report, ...report])
  await update(page, 'x', { width: null })
  // Without a width of its own the picture falls back to its natural 40.
  expect(await page.locator('#x').evaluate((node: HTMLImageElement) => node.width)).toBe(40)
})

test('only a picture that lets itself be waited for is seen to arrive', async () => {
  const fade = { trigger: 'load', type: 'fade', id: 'fade' }
  const page = await openWidgets(browser, [
    { id: 'x', class: 'Image', events: ['onEndAnimation'], animations: [fade] },
  ])
  let arrive = (): void => undefined
  // The promise runs its function at once, so `arrive` already holds the real resolve before the
  // route can need it.
  const arrived = new Promise<void>((resolve) => (arrive = resolve))
  // Holds the answer back until the test calls `arrive`. Otherwise the picture might be there
  // before its hidden state can be seen.
  await page.route('**/slow.svg', async (route) => {
    await arrived
    await route.fulfill({ contentType: 'image/svg+xml', body: PICTURE })
  })
  const image = page.locator('#x')
  await update(page, 'x', { src: '/slow.svg' })
  // A picture that comes at once isn't waited for, so it must not come earlier.
  await page.waitForSelector('#x.is-awaited', { state: 'attached' })
  expect(await image.isVisible()).toBe(false)
  arrive()
  await expect.poll(() => image.isVisible()).toBe(true)
  // The fade has ended once, which sends the one onEndAnimation.
  await expect.poll(() => page.evaluate(() => fixture.sent.length)).toBe(1)
  await update(page, 'x', { src: AT_HAND })
  await expect.poll(() => image.evaluate((node: HTMLImageElement) => node.complete)).toBe(true)
  // An absent event can't be waited for. The pause gives a second fade time to start and report
  // itself before the count is checked.
  await wait(100)
  expect(await image.isVisible()).toBe(true)
  expect(await page.evaluate(() => fixture.sent.length)).toBe(1)
})

test('a frame shows what it was given last, and nothing when that was taken away', async () => {
  const page = await openWidgets(browser, [{ id: 'x', class: 'Iframe', innerHTML: 'testo' }])
  const shown = (): Promise<string> => page.frameLocator('#x').locator('html').innerText()
  await expect.poll(shown).toBe('testo')
  // The route must stand before the address is set, or the request would go past it.
  await page.route('**/page.html', (route) => route.fulfill({ contentType: 'text/html', body: 'pagina' }))
  await update(page, 'x', { src: '/page.html' })
  await expect.poll(shown).toBe('pagina')
  await update(page, 'x', { src: null })
  // Taking the address away leaves the frame empty. The earlier text "testo" doesn't come back.
  await expect.poll(shown).toBe('')
})

test('no address and no text runs a script', async () => {
  // Inside a frame `parent` is the page, and in the page itself it is the page's own window. One
  // check of `hit` therefore covers the frames and the other elements.
  const script = 'javascript:parent.hit=1'
  // Carries two ways to run code, a handler for a picture that fails to load and a script element,
  // beside a harmless text to wait for.
  const markup = '<p>testo</p><img src="x" onerror="parent.hit=1"><script>parent.hit=1</script>'
  const page = await openWidgets(browser, [
    { id: 'link', class: 'Link', href: script, innerText: markup },
    { id: 'frame', class: 'Iframe', src: script },
    { id: 'text', class: 'Iframe', innerHTML: markup },
    { id: 'span', class: 'Span', innerHTML: markup },
    { id: 'image', class: 'Image', src: script, alt: markup },
  ])
  // The address of a link is only followed on a click, so without this the link would prove
  // nothing.
  await page.locator('#link').click()
  // Shows that the frame has taken in the markup. The pause after it leaves time for the picture's
  // error handler, which would run later than the text appears.
  await page.frameLocator('#text').getByText('testo').waitFor()
  await wait(100)
  expect(await page.evaluate(() => 'hit' in window)).toBe(false)
})

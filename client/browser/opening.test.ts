// Addresses that the app opens, in Chromium.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../../test/support/browser'
import { openRendererPage } from '../../test/support/rendererPage'
import type * as ClientFixture from '../client.fixture'

/**
 * Exists only inside the page, so only functions that are handed to the page can use it.
 */
declare const kit: typeof ClientFixture

/**
 * openAddress goes to the shell only when both are set.
 */
const IN_SHELL = { isMobile: true, insideShell: true }

let browser: Browser

beforeAll(async () => {
  browser = await launchBrowser()
})

afterAll(() => browser.close())

// After the name come the device, the address that the app asks for, and the target and address
// that must come out.
test.each([
  ['a mail, on a phone', { ...IN_SHELL }, 'mailto:a@b.it', '_system', 'mailto:a@b.it'],
  ['a mail, in a browser', {}, 'mailto:a@b.it', '_self', 'mailto:a@b.it'],
  [
    'a place, on Android',
    { ...IN_SHELL, operatingSystem: 'android' },
    'http://maps.apple.com/?q=Roma',
    '_system',
    'geo:0,0?q=Roma',
  ],
  ['a place, in a browser', {}, 'geo:0,0?q=Roma', '_self', 'https://maps.apple.com/?q=Roma'],
  ['a page, on a phone', { ...IN_SHELL }, 'https://shop/', undefined, 'https://shop/'],
  ['a page, in a browser', {}, 'https://shop/', undefined, 'https://shop/'],
])('%s', async (_name, device, href, target, opened) => {
  const page = await openRendererPage(browser)
  const { calls, answer } = await page.evaluate(
    ([given, address]) => {
      const calls: unknown[] = []
      // Must be replaced before the command runs. It gives back a window because openWindow takes
      // nothing for a refusal, and the answer would then lack its true result.
      window.open = (href, target) => {
        calls.push({ href, target })
        return window
      }
      const fixture = kit.startClient({}, given)
      // Drops what was sent at the start, so that only the answer to the command is left to
      // compare.
      fixture.sent.length = 0
      fixture.run([{ id: 'open', cnt: { href: address, cbId: 'c' } }])
      // The shell gets a message where a browser opens a window. Both go into one list, so an
      // address that was opened both ways would show up twice.
      for (const message of fixture.device.posted) {
        const { href, target } = (message as { cnt: { href: string; target?: string } }).cnt
        calls.push({ href, target })
      }
      return { calls, answer: fixture.sent }
    },
    [device, href] as const,
  )
  expect(calls).toEqual([{ href: opened, target }])
  expect(answer).toEqual([{ id: 'popupBoxReturn', content: { res: true, cbId: 'c' } }])
})

test('a mail for the outside opens no window of its own in a browser', async () => {
  const page = await openRendererPage(browser)
  const targets = await page.evaluate(() => {
    const targets: unknown[] = []
    window.open = (_href, target) => {
      targets.push(target)
      return window
    }
    const fixture = kit.startClient()
    // Both ask for the same target. Only the mail matches STAYS and is turned to "_self", while
    // the web page keeps "_system".
    for (const href of ['mailto:a@b.it', 'https://shop/'])
      fixture.run([{ id: 'open', cnt: { href, target: '_system' } }])
    return targets
  })
  expect(targets).toEqual(['_self', '_system'])
})

test('scripts are not opened, a file that is missing is not printed, and a new window gets no ids', async () => {
  const page = await openRendererPage(browser)
  const fixture = await page.evaluateHandle(() => {
    // Stands for the ids of this client, which a new window must not inherit.
    sessionStorage.setItem('sid', 'S')
    const fixture = kit.startClient()
    fixture.sent.length = 0
    // The script is refused and the window opened at once, while printing answers through a
    // promise. That is why the print answer comes last, though it was asked for second.
    fixture.run([
      { id: 'open', cnt: { href: 'javascript:document.body.remove()', cbId: 'script' } },
      { id: 'open', cnt: { href: 'missing.pdf', options: 'print', cbId: 'print' } },
      { id: 'open', cnt: { href: '/app1/', target: 'other', cbId: 'window' } },
    ])
    // As a handle, the fixture stays alive in the page, and later steps see the messages that have
    // come since.
    return fixture
  })
  await page.waitForFunction(({ sent }) => sent.length === 3, fixture)
  expect(await fixture.evaluate(({ sent }) => sent.map(({ content }) => content))).toEqual([
    { res: false, cbId: 'script' },
    { res: true, cbId: 'window' },
    { res: false, cbId: 'print' },
  ])
  // The storage is emptied while the window opens and filled again by a timer, so the id may come
  // back a little later.
  await page.waitForFunction(() => sessionStorage.getItem('sid') === 'S')
  // A function, so that each poll counts the pages anew.
  const pages = (): Page[] => page.context().pages()
  await expect.poll(pages).toHaveLength(2)
  const other = pages()[1]!
  await other.waitForLoadState()
  expect(await other.evaluate(() => sessionStorage.length)).toBe(0)
  // The window is found by the name it was opened under. The address isn't used for closing, but a
  // request without one is refused before it gets that far.
  await fixture.evaluate(({ run }) =>
    run([{ id: 'open', cnt: { href: '/', target: 'other', options: 'close' } }]),
  )
  await expect.poll(pages).toHaveLength(1)
})

test('whoever prints a file that a browser can only save hears of it', async () => {
  const page = await openRendererPage(browser)
  const answer = await page.evaluate(async () => {
    const fixture = kit.startClient()
    fixture.sent.length = 0
    // A browser saves a file of this type instead of showing it, so there is no page to print.
    const href = URL.createObjectURL(new Blob(['a;b'], { type: 'text/csv' }))
    fixture.run([{ id: 'open', cnt: { href, options: 'print', cbId: 'print' } }])
    // Without an answer this would go on until the test runs out of time.
    while (fixture.sent.length === 0) await new Promise((resolve) => setTimeout(resolve, 10))
    return fixture.sent[0]!.content
  })
  expect(answer).toEqual({ res: false, cbId: 'print' })
})

test('a site that is opened beside the app can’t replace the app by another page', async () => {
  const page = await openRendererPage(browser)
  // Set for the whole context, because the site opens in a page of its own, which a route on the
  // first page wouldn't reach.
  await page.context().route('http://shop.test/', (route) =>
    route.fulfill({
      contentType: 'text/html',
      body: `<title>Shop</title><script>if (opener) opener.location = 'http://shop.test/sign-in'; document.title = 'Ready'</script>`,
    }),
  )
  // Waiting begins before the window is opened, or the event could be missed. It is awaited only
  // further down.
  const opened = page.context().waitForEvent('page')
  await page.evaluate(() =>
    kit.startClient().run([{ id: 'open', cnt: { href: 'http://shop.test/', target: '_blank' } }]),
  )
  const shop = await opened
  // The site's script sets this title last, so by then it has already tried to reach the app.
  await shop.waitForFunction(() => document.title === 'Ready')
  expect(await shop.evaluate(() => opener === null)).toBe(true)
})

test.each([
  ['text/html', '<title>Carta</title><p>Pizza'],
  ['image/png', Buffer.from('89504e470d0a1a0a', 'hex')],
])(
  'a printed file of type %s has the title and the heading that the app gives it',
  async (contentType, body) => {
    const page = await openRendererPage(browser)
    await page.route('**/menu', (route) => route.fulfill({ contentType, body }))
    const printed: string[] = []
    // Carries the text out of the page into the list that the test holds.
    await page.exposeFunction('tell', (text: string) => printed.push(text))
    // Runs in documents that load from now on, frames included. The page that is already open
    // keeps its own print function.
    await page.addInitScript(() => {
      window.print = () => {
        const { title, body } = document
        ;(top as unknown as { tell(text: string): void }).tell(
          `${title}: ${body.querySelector('h1')?.textContent}`,
        )
        // A real print ends with this event. The replacement must send it itself, for code that
        // waits until printing is over.
        dispatchEvent(new Event('afterprint'))
      }
    })
    const fixture = await page.evaluateHandle(() => {
      const fixture = kit.startClient()
      fixture.sent.length = 0
      // For printing, the target holds the options as JSON. The heading has a tag in it: put in as
      // markup, it would vanish from the text that is compared below.
      const target = JSON.stringify({ documentTitle: 'Menu', header: 'Sera <b>' })
      fixture.run([{ id: 'open', cnt: { href: '/menu', target, options: 'print', cbId: 'print' } }])
      return fixture
    })
    await page.waitForFunction(({ sent }) => sent.length === 1, fixture)
    // One entry means that it was printed once. "Menu" has also taken the place of the title
    // "Carta" that the HTML file brings along.
    await expect.poll(() => printed).toEqual(['Menu: Sera <b>'])
  },
)

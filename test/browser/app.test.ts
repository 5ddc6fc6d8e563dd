// The fixture app in one web page: what a person does with it, in real time.

import type { Browser, BrowserContextOptions, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import type { Client } from '../../client/client'
import type { ClientEvent } from '../../common/protocol'
import { startPages } from '../support/appPages'
import type { PageServer } from '../support/appPages'
import { launchBrowser } from '../support/browser'

/**
 * This only tells the compiler what the callbacks of page.evaluate find on window. It creates
 * nothing: the app itself has to put its client there, so those callbacks work only once the app
 * has started.
 */
declare global {
  interface Window {
    Client: Client
  }
}

/**
 * Playwright refuses to tap in a context without hasTouch, so every test that taps has to open its
 * page with these options.
 */
const PHONE = { hasTouch: true, isMobile: true, viewport: { width: 400, height: 800 } }

/** A native shell as far as the start goes: it hands over the cookies and notes what the app shows when it says so. */
const SHELL = `<iframe src="/client/offlineLocal.html" style="width: 100%; height: 700px"></iframe><script>
addEventListener('message', ({ source, data }) => {
  if (data.id === 'getCookies')
    source.postMessage({ id: 'startWithCookies', cnt: {}, client: true, source: 'shell', destination: 'app' }, '*')
  if (data.viewmsg === 'appStarted') {
    const title = source.document.querySelector('h1')
    document.body.dataset.shown = title?.checkVisibility({ visibilityProperty: true }) ? title.innerText : ''
  }
})
</script>`

/**
 * Shared by all tests below. Each test still starts with empty storage, because browser.newPage
 * gives every page a context of its own.
 */
let server: PageServer
let browser: Browser

beforeAll(async () => {
  server = await startPages()
  browser = await launchBrowser()
})

// The browser goes first, so that no open page still asks the server for anything while it closes.
afterAll(async () => {
  await browser.close()
  await server.close()
})

/**
 * Call it only from a running test, because onTestFinished ties the closing of the page to that
 * test. The options come after the locale and may override it.
 */
async function newPage(options?: BrowserContextOptions): Promise<Page> {
  const page = await browser.newPage({ locale: 'it-IT', ...options })
  onTestFinished(() => page.close())
  return page
}

/**
 * Waiting for the greeting keeps the first press of a test from coming before the screen stands.
 * Tests that must prepare the page before it loads, with a route, a clock or a script, call
 * newPage and go to the address themselves.
 */
async function openApp(options?: BrowserContextOptions): Promise<Page> {
  const page = await newPage(options)
  await page.goto(server.origin)
  await page.getByText('Buongiorno!').waitFor()
  return page
}

test('a click whose handler waits changes a text', async () => {
  const page = await openApp()
  await page.getByTitle('Nome').click()
  await page.keyboard.type('Ada')
  await page.keyboard.press('Enter')
  await page.getByText('Piacere, Ada.').waitFor()
})

test('a browser that keeps nothing shows the app all the same', async () => {
  const page = await newPage()
  // An init script runs before the page's own scripts, so it has to be added before goto. The
  // getters throw as soon as a name is touched: even reading window.localStorage fails, not just a
  // call of getItem.
  await page.addInitScript(`for (const name of ['localStorage', 'sessionStorage', 'indexedDB'])
    Object.defineProperty(window, name, { get() { throw new DOMException('', 'SecurityError') } })`)
  await page.goto(server.origin)
  await page.getByText('Buongiorno!').waitFor()
})

test('touches do what clicks do', async () => {
  const page = await openApp(PHONE)
  await page.getByRole('button', { name: 'Spesa' }).tap()
  await page.getByTitle('Articolo').tap()
  await page.keyboard.type('Latte')
  await page.getByRole('button', { name: 'Aggiungi' }).tap()
  await page.getByText('3 articoli nel cesto').waitFor()
  // The basket held two articles and got a third. Taking away the first, the bread, leaves
  // Basilico and Latte. The comparison below checks their number and order as well.
  await page.getByTitle('Togli').first().tap()
  await page.getByText('2 articoli nel cesto').waitFor()
  await expect
    .poll(() => page.locator('li').allInnerTexts())
    .toEqual([expect.stringContaining('Basilico'), expect.stringContaining('Latte')])
})

test('a dialog that opens from a scrolled page stands in sight', async () => {
  const page = await openApp(PHONE)
  await page.getByRole('button', { name: 'Spesa' }).tap()
  await page.getByText('Pane di casa').waitFor()
  // Only 250 pixels of height make the short list overflow, so that there is something to scroll
  // before the dialog opens.
  await page.setViewportSize({ width: 400, height: 250 })
  await page.locator('li').last().scrollIntoViewIfNeeded()
  // A tap that ends a scroll would be none.
  await page.getByText('Basilico').click({ delay: 300 })
  const heading = page.getByText('Cambia articolo')
  // boundingBox gives null while the heading isn't visible. Then y falls back to -1, which counts
  // as out of sight, and the poll goes on. A heading at y = 40 passes, one at y = 300 lies below
  // the 250 pixels of the window.
  const isInSight = async (): Promise<boolean> => {
    const { y = -1 } = (await heading.boundingBox()) ?? {}
    return y > 0 && y < 250
  }
  await expect.poll(isInSight).toBe(true)
})

test('a dialog changes the row it was opened from; a press outside or a question refused changes nothing', async () => {
  const page = await openApp()
  await page.getByRole('button', { name: 'Spesa' }).click()
  // A double click must open one dialog, not two. With two, the title below would match two
  // fields, and Playwright refuses to fill when a locator isn't unique.
  await page.getByText('Pane di casa').dblclick()
  await page.getByTitle('Nuovo articolo').fill('Focaccia')
  await page.getByRole('button', { name: 'Salva' }).click()
  // It fades out, and would stand beside the next one.
  await page.getByText('Cambia articolo').waitFor({ state: 'detached' })
  await page.getByText('Focaccia').click()
  await page.getByText('Cambia articolo').waitFor()
  // Until then, a press beside the dialog counts as a second one on the row.
  await page.waitForTimeout(700)
  await page.mouse.click(5, 5)
  await page.getByText('Cambia articolo').waitFor({ state: 'detached' })

  // Refused first, then granted. After the refusal both rows, Focaccia and Basilico, must still be
  // there. They are counted once the question is gone, when a wrong removal would have had time to
  // show.
  await page.getByRole('button', { name: 'Svuota' }).click()
  await page.getByRole('button', { name: 'Cancel' }).click()
  await page.getByText('Vuoi davvero').waitFor({ state: 'detached' })
  expect(await page.locator('li').count()).toBe(2)
  await page.getByRole('button', { name: 'Svuota' }).click()
  await page.getByRole('button', { name: 'Ok' }).click()
  await page.getByText('0 articoli nel cesto').waitFor()
})

test('fields of every kind bring what is typed or chosen to the application', async () => {
  const page = await openApp()
  await page.getByRole('button', { name: 'Consegna' }).click()
  // Reads what the application holds, not what the field shows: the page lists the values as dt
  // and dd pairs. text-is compares the whole text, so a label that merely contains the name isn't
  // taken.
  const known = (field: string) => page.locator(`dt:text-is("${field}") + dd`).innerText()
  // Takes key names, not a string, so that 'Control+a' can select the old value before it is
  // replaced. The Tab at the end leaves the field, which finishes the input.
  const type = async (field: string, ...keys: string[]) => {
    // A click would choose the part of a date that lies under the pointer.
    await page.getByLabel(field, { exact: true }).focus()
    for (const key of keys) await page.keyboard.press(key)
    await page.keyboard.press('Tab')
  }
  // The values before anybody types. A chosen shop reads as a number, a yes as 'sì' and a missing
  // date as a dash.
  expect(await Promise.all(['Ospiti', 'Negozio', 'In contanti', 'Giorno'].map(known))).toEqual([
    '4',
    '0',
    'sì',
    '—',
  ])

  await type('Nome', 'A', 'd', 'a')
  await expect.poll(() => known('Nome')).toBe('Ada')
  await type('Parola segreta', 'x', 'y', 'z')
  await expect.poll(() => known('Parola segreta')).toBe('3 caratteri')
  await type('Mele (kg)', '1', '.', '7', '5')
  await expect.poll(() => known('Mele (kg)')).toBe('1.75')
  // Zero has to arrive as the number 0 and not count as an empty field.
  await type('Mele (kg)', 'Control+a', '0')
  await expect.poll(() => known('Mele (kg)')).toBe('0')
  // Beyond the most, which counts only once the number is finished.
  await type('Ospiti', 'Control+a', '2', '5')
  await expect.poll(() => known('Ospiti')).toBe('20')
  // Reads the same whether the browser puts the day or the month first.
  await type('Giorno', '1', '2', '1', '2', '2', '0', '2', '6')
  await expect.poll(() => known('Giorno')).toBe('2026-12-12')
  // Emptying a field is a change, too: the dash from the beginning has to come back.
  await page.getByLabel('Giorno').fill('')
  await expect.poll(() => known('Giorno')).toBe('—')
  // fill wants the value in this ISO form, whatever way the browser's locale displays it.
  await page.getByLabel('Ora precisa').fill('2026-12-24T19:30')
  await expect.poll(() => known('Ora precisa')).toBe('2026-12-24T19:30')
  await page.getByLabel('Negozio').selectOption('Forno Rossi')
  await expect.poll(() => known('Negozio')).toBe('1')
  await page.getByLabel('Negozio').selectOption('Il più vicino')
  await expect.poll(() => known('Negozio')).toBe('0')
  // No digit is typed here. The key Home alone brings the value to 0.
  await type('Mancia', 'Home')
  await expect.poll(() => known('Mancia')).toBe('0')
  await page.getByLabel('Consegna al piano').click()
  await expect.poll(() => known('Consegna al piano')).toBe('sì')
  // One click changes two values: cash was 'sì' at the start and has to become 'no'. Both are read
  // in the same round of the poll.
  await page.getByLabel('Con carta').click()
  await expect.poll(() => Promise.all(['In contanti', 'Con carta'].map(known))).toEqual(['no', 'sì'])
  // In this field Enter has to make a new line. Only the Tab that type adds ends the input.
  await type('Note', 'a', 'Enter', 'b')
  await expect.poll(() => known('Note')).toBe('a\nb')
})

test('the native shell hears that the app has started once its screen stands', async () => {
  const page = await newPage(PHONE)
  // The server has no part in this page: the route answers in its place and must be set before
  // goto. Its address lies under the server's origin, since the shell reads the document inside
  // its iframe, which browsers allow only within one origin.
  await page.route('**/shell.html', (route) => route.fulfill({ contentType: 'text/html', body: SHELL }))
  await page.goto(`${server.origin}/shell.html`)
  // Waits for the key, not for a text. If the heading was hidden when the app reported its start,
  // the key holds an empty string, and the comparison below fails at once instead of running into
  // a timeout.
  await page.waitForFunction(() => 'shown' in document.body.dataset)
  expect(await page.evaluate(() => document.body.dataset.shown)).toBe('Buongiorno!')
})

test('a screen opens although its scripts are late, missing or never ready', async () => {
  const page = await newPage()
  // From here on the timers of the page stand under the test's control. This has to happen before
  // goto, so that the app never gets hold of the real ones.
  await page.clock.install()
  const asked: string[] = []
  // Three ways to answer: 'slow' gets an empty script after 300 milliseconds, 'missing' a 404, and
  // 'silent' an empty script at once, which never reports anything. The delay runs in the test's
  // own process, so the page's clock has no influence on it.
  await page.route(/mode=rest/, async (route) => {
    const script = new URL(route.request().url()).searchParams.get('script') ?? ''
    asked.push(script)
    if (script === 'slow') await new Promise((resolve) => setTimeout(resolve, 300))
    if (script === 'missing') await route.fulfill({ status: 404 })
    else await route.fulfill({ contentType: 'text/javascript', body: '' })
  })
  await page.goto(server.origin)
  await page.getByRole('button', { name: 'Script' }).click()
  await expect.poll(() => asked).toEqual(['slow', 'missing', 'silent'])
  await expect
    .poll(async () => {
      // Each round moves the page's clock on by five seconds and fires the timers that fall due.
      // So the app's patience runs out without the test waiting that long.
      await page.clock.runFor(5000)
      return page.getByText('Eccoci lo stesso').isVisible()
    })
    .toBe(true)
})

test('events made by hand change nothing and leave one warning each', async () => {
  const page = await openApp()
  const warnings: string[] = []
  page.on('console', (message) => {
    if (message.text().includes('WARN')) warnings.push(message.text())
  })
  // Taken before the first event and compared after the last one, so that even a small change of
  // the markup shows.
  const shown = await page.locator('body').innerHTML()
  const button = (await page.getByRole('button', { name: 'Saluta' }).getAttribute('id')) ?? ''
  const view = await page.evaluate(() => window.Client.mainFrame.views[0]?.id)
  // Builds the event that reports a changed property of the button, with an empty object as its
  // value. The names it gets below are handlers, links to other objects, or names that every
  // JavaScript object inherits.
  const change = (name: string): ClientEvent => ({ obj: button, id: 'chgProp', content: { name, value: {} } })
  const hostile: ClientEvent[] = [
    { id: 'terminate' },
    { id: 'constructor' },
    { id: 'show', content: {} },
    { obj: view, id: 'removeChild', content: '0' },
    { obj: button, id: 'build', content: {} },
    { obj: button, id: '__proto__' },
    { obj: 'device-ui', id: 'constructor' },
    ...['onClick', 'app', 'view', 'close', '__proto__', 'constructor', 'parent', 'id'].map(change),
    { obj: button, id: 'chgProp' },
  ]
  for (const event of hostile)
    await page.evaluate((sent) => window.Client.mainFrame.sendEvents([sent]), event)
  // Seven events, eight made by change and one without content make 16 warnings. Fewer would mean
  // that one passed unnoticed, more that one was reported twice.
  await expect.poll(() => warnings).toHaveLength(hostile.length)
  expect(await page.locator('body').innerHTML()).toBe(shown)
  // A real click still has to work, so the events before it haven't stopped the client.
  await page.getByRole('button', { name: 'Saluta' }).click()
  await page.getByText('Piacere!').waitFor()
})

test('a list from the database grows as it is scrolled, and a change shows everywhere and stays', async () => {
  const page = await openApp()
  const rows = page.locator('.list li')
  // Also used after the reload. Without exact, 'Premi' would match each button 'Premio …' as well,
  // because names are otherwise compared by a part of them.
  const openRewards = async (): Promise<void> => {
    await page.getByRole('button', { name: 'Premi', exact: true }).click()
    await page.getByText('Premio 19', { exact: true }).waitFor()
  }
  await openRewards()
  // The database's engine runs beside the page, and has loaded its file there.
  expect(
    await page.workers()[0]!.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name)),
  ).toEqual([expect.stringContaining('.wasm')])
  // Rows come in portions of 20: scrolling to the 20th brings 40, scrolling to the 40th the
  // remaining 5. The scroll at 45 finds nothing more, and the check below shows that no row is
  // missing, doubled or out of place.
  for (const count of [20, 40, 45]) {
    await expect.poll(() => rows.count()).toBe(count)
    await rows.last().scrollIntoViewIfNeeded()
  }
  expect(await rows.locator('button').allInnerTexts()).toEqual(
    Array.from({ length: 45 }, (_, i) => `Premio ${i + 1}`),
  )
  // Right after a scroll the page takes no presses: it could have been meant as the scroll's end.
  const press = (name: string, shown: string): Promise<void> =>
    expect
      .poll(async () => {
        await page.getByRole('button', { name }).click()
        return page.locator('.card > .line, .card > .answer').filter({ hasText: shown }).count()
      })
      .toBe(1)
  const chosen = page.getByTitle('Punti del premio scelto')
  await press('Premio 44', 'Premio 44')
  await chosen.fill('5')
  await chosen.press('Tab')
  // The card and the list show the same reward, so the 5 has to appear in its row before anything
  // is saved.
  await expect.poll(() => rows.filter({ hasText: 'Premio 44' }).locator('input').inputValue()).toBe('5')
  await press('Salva', 'Salvato.')
  // Reloading drops all that the page held in memory. Premio 44 can stand first afterwards only if
  // the change was stored.
  await page.reload()
  await page.getByText('Buongiorno!').waitFor()
  await openRewards()
  expect(await rows.first().innerText()).toContain('Premio 44')
})

test('a list of a million people is scrolled, sorted through by keys and changed like one of ten', async () => {
  const page = await openApp()
  await page.getByRole('button', { name: 'Rubrica' }).click()
  const list = page.locator('ul')
  // A share of 1 asks for more than can be scrolled, and the browser stops at the bottom.
  const scrollTo = (share: number): Promise<void> =>
    list.evaluate((node, to) => void (node.scrollTop = to * node.scrollHeight), share)
  /** The people that are seen whole, from above. */
  const seen = (): Promise<string[]> =>
    list.evaluate((node) => {
      const box = node.getBoundingClientRect()
      // toJSON is needed because the sides of a DOMRect are getters of its prototype, which a
      // spread wouldn't copy.
      const rows = Array.from(node.querySelectorAll('li'), (row) => ({
        row,
        ...row.getBoundingClientRect().toJSON(),
      }))
      // Rows without height are left out, and one pixel of tolerance allows for fractions. Sorting
      // by position matters because rows may stand in the document in another order than on the
      // screen.
      return rows
        .filter(({ top, bottom, height }) => height > 0 && top >= box.top - 1 && bottom <= box.bottom + 1)
        .sort((one, other) => one.top - other.top)
        .map(({ row }) => `${row.querySelector('button')?.innerText} ${row.querySelector('input')?.value}`)
    })
  // The \D after the number keeps row(2) from matching person 20 or 200.
  const row = (number: number) => page.locator('li').filter({ hasText: new RegExp(`^${number}\\D`) })

  await page.getByTitle('Nome').nth(1).fill('Zoe')
  // What was typed belongs to the second person, whoever gets the field now.
  await scrollTo(1)
  await expect.poll(async () => (await seen()).at(-1)).toBe('1000000 Ada Rossi')
  // A number belongs to its person, not to the position: once 999999 is gone, 999998 stands right
  // before 1000000.
  await row(999_999).getByTitle('Togli').click()
  await expect
    .poll(async () => (await seen()).slice(-2))
    .toEqual(['999998 Marco Marini', '1000000 Ada Rossi'])
  await scrollTo(0.5)
  // While no row is seen whole, parseInt gives NaN, which is greater than nothing, so the poll
  // tries again.
  await expect.poll(async () => Number.parseInt((await seen())[0] ?? '')).toBeGreaterThan(490_000)
  await scrollTo(0)
  await expect.poll(async () => (await seen()).slice(0, 2)).toEqual(['1 Ada Bianchi', '2 Zoe'])

  await row(2).getByTitle('Scegli').click()
  // The keys need the focus in a field of the list. They have to carry it on to another person,
  // although most people have no row in the page.
  await row(2).getByTitle('Nome').focus()
  for (const key of ['ArrowDown', 'ArrowDown', 'PageDown']) await page.keyboard.press(key)
  await expect
    .poll(() => page.evaluate(() => (document.activeElement as HTMLInputElement).value))
    .toBe('Marco Rossi')
  await page.keyboard.press('Control+End')
  await expect.poll(() => page.locator('.chosen').innerText()).toContain('1000000')
})

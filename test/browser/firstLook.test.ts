// The page shows the home screen and its shops before the app runs, or the shop of a town that has only one. Whoever changes one of these screens also changes its look
// (app/screens/catalogue/homeLook.ts, shopLook.ts), until both look the same here again.

import { isDeepStrictEqual } from 'node:util'
import pg from 'pg'
import type { Browser, BrowserContext, BrowserContextOptions, Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, describe, expect, onTestFinished, test } from 'vitest'
import { FILLING } from '../../common/screens'
import { LAUNCHER } from '../../app/served/town/tenant'
import { installTown } from '../support/borgochiaro'
import { launchBrowser } from '../support/browser'
import { startTestHost } from '../support/host'
import type { TestHost } from '../support/host'
import { startRelay } from '../support/relay'

/**
 * What the devices with a touch screen share. The laptop doesn't take it over, so a test that runs
 * on all devices has to click: Playwright refuses to tap without touch.
 */
const PHONE = { viewport: { width: 390, height: 780 }, hasTouch: true, isMobile: true, locale: 'it-IT' }
/**
 * The keys appear in the names of the tests. The laptop and the tablet give no user agent, so they
 * keep that of the launched browser.
 */
const DEVICES = {
  Android: {
    ...PHONE,
    userAgent: 'Mozilla/5.0 (Linux; Android 15; Pixel 9) Chrome/140.0.0.0 Mobile Safari/537.36',
  },
  iPhone: {
    ...PHONE,
    userAgent:
      'Mozilla/5.0 (iPhone; CPU iPhone OS 18_0 like Mac OS X) Version/18.0 Mobile/15E148 Safari/604.1',
  },
  'a laptop': { viewport: { width: 1280, height: 800 }, locale: 'it-IT' },
  'a tablet': { ...PHONE, viewport: { width: 768, height: 1024 } },
}
/**
 * The look that the page shows before the app runs, and below it the place where the app itself
 * puts its screen. The tests compare what is seen in one with what is seen in the other.
 */
const LOOK = '#first-look'
const SCREEN = '#app-ui > ion-split-pane ion-page ion-page'
/** Milliseconds between two glances at a screen. */
const INTERVAL = 100
/** After so many glances at a screen that waits for nothing, it stays as it is. They take longer on a busy machine. */
const MOST_GLANCES = 50

let host: TestHost
let browser: Browser

beforeAll(async () => {
  host = await startTown()
  browser = await launchBrowser()
})
afterAll(async () => {
  await browser.close()
  await host.stop()
})

/** `changes`: statements that make another town of it. */
function startTown(changes = ''): Promise<TestHost> {
  // The changes run in the same call as the update, separated by semicolons. That works because
  // the query has no parameters; with some, PostgreSQL would accept only one statement.
  const install = async (databaseUrl: string): Promise<void> => {
    await installTown(databaseUrl)
    const sql = new pg.Client(databaseUrl)
    await sql.connect()
    // Shops deliver next at the same time all day. Otherwise that could change between a look and its screen.
    await sql.query(`update "FasciaOraria" set "Dalle" = '00:00'; ${changes}`)
    await sql.end()
  }
  return startTestHost({ app: 'app', install, environment: { LAUNCHER_ID: LAUNCHER } })
}

/**
 * The host asks the application for the look when a visitor comes, and sends the page without it if that takes long. One that
 * is a minute old isn't shown any more, so each visit gets a new one.
 */
async function lookIsReady(town: TestHost): Promise<void> {
  // Once is enough: it drops the old pages, and the requests of the loop then make the host ask
  // for a new look. The loop has no limit of its own, so without a look the test runs into its
  // timeout.
  town.host.renewPages()
  while (!(await (await fetch(town.origin)).text()).includes('id="first-look"'))
    await new Promise((resolve) => setTimeout(resolve, 500))
}

/**
 * The default town is read when the function is called, after beforeAll has set it. Whoever passes
 * another town here must also give its origin to openLook. Call it only within a running test,
 * since it closes the context when that test ends.
 */
async function openPhone(
  options: BrowserContextOptions = DEVICES.Android,
  town = host,
): Promise<BrowserContext> {
  await lookIsReady(town)
  const context = await browser.newContext(options)
  onTestFinished(() => context.close())
  return context
}

/** Opens the page, and gives a function that lets the app start. */
async function openLook(
  context: BrowserContext,
  origin = host.origin,
): Promise<{ page: Page; start: () => void }> {
  const page = await context.newPage()
  // The function is replaced at once, because a promise runs its executor immediately. From then
  // on, calling it resolves the promise that the held scripts wait for.
  let start = (): void => undefined
  const started = new Promise<void>((resolve) => (start = resolve))
  // The app can't run without all of its scripts.
  const [, parts = ''] = / data-parts="([^"]+)"/.exec(await (await fetch(origin)).text())!
  // The names are separated by spaces. All routes wait for the same promise, so one call of start
  // lets all scripts go, and those requested later pass without waiting.
  for (const part of parts.split(' '))
    await page.route(`**/${part}`, async (route) => {
      await started
      await route.continue()
    })
  // Waiting for the load event could last forever: it may need the held scripts, and the caller
  // gets the function that frees them only after this line.
  await page.goto(origin, { waitUntil: 'domcontentloaded' })
  return { page, start }
}

/** What people see in the part of the page: texts, fields and pictures with their places, sizes and colours. */
async function seenIn(page: Page, root: string): Promise<unknown[]> {
  // The function runs in the page and can't see the variables of the test, so the selector is
  // handed over. Fonts come first, because other letters would change sizes and places.
  await page.evaluate(async (part) => {
    await document.fonts.ready
    // Before they have come, pictures have no height.
    const pictures = document.querySelectorAll<HTMLImageElement>(`${part} img[src]`)
    // A picture that can't be decoded rejects, and the test fails here instead of comparing an
    // empty place.
    await Promise.all(Array.from(pictures, (picture) => picture.decode()))
  }, root)
  return page
    .locator(root)
    .last()
    .evaluate((node) =>
      [...node.querySelectorAll<HTMLElement>('*')]
        .filter((one) => one.checkVisibility({ opacityProperty: true, visibilityProperty: true }))
        .flatMap((one) => {
          const { x, y, width, height } = one.getBoundingClientRect()
          // The lower edge of what is in sight: that of the scrolling part around the element, or
          // of the document if there is none. What begins below it is left out, since the look
          // needn't hold rows that nobody sees yet.
          const { bottom } = (
            one.closest('scroll-content') ?? document.documentElement
          ).getBoundingClientRect()
          const style = getComputedStyle(one)
          // Takes the element's own text without that of its children, so no text is listed twice.
          // "Da <b>Gino</b>" gives "Da" for the outer element and "Gino" for the inner one.
          const text = [...one.childNodes]
            .map((child) => (child instanceof Text ? child.data.trim() : ''))
            .join('')
          const shown = [
            text,
            one.getAttribute('placeholder'),
            one.getAttribute('src'),
            style.backgroundImage,
          ]
          // An element counts if it has a size, begins in sight and shows something itself. On a
          // phone 390 wide, a banner that begins at 390 is left out, one at 389 is kept. Wrappers
          // without text or picture drop out, so the two sides may be nested differently.
          const isSeen =
            width > 0 &&
            height > 0 &&
            x < innerWidth &&
            y < bottom &&
            shown.some((part) => part && part !== 'none')
          // Whole pixels, so that 15.6 and 16.2 are the same place.
          const place = [x, y, width, height].map(Math.round)
          // The colour counts only where there is text. The outer brackets are taken off by
          // flatMap, which leaves one row for each element seen and none for the others.
          return isSeen
            ? [[...shown, place.join(), text && style.color, style.font, style.backgroundColor]]
            : []
        }),
    )
}

/** The last rows may come after the look has gone. */
async function mustLookLike(page: Page, look: readonly unknown[]): Promise<void> {
  let seen = await seenIn(page, SCREEN)
  // The counter is raised in the body, and only when nothing on the page is marked as still
  // filling. So a slow list doesn't use up the glances, while a settled screen gets 50 of them, at
  // least 50 × 100 ms = 5 seconds.
  for (let glances = 0; glances < MOST_GLANCES && !isDeepStrictEqual(seen, look);) {
    await page.waitForTimeout(INTERVAL)
    if ((await page.locator(`.${FILLING}`).count()) === 0) glances++
    seen = await seenIn(page, SCREEN)
  }
  // Compares once more, so that a failure prints the rows that differ.
  expect(seen).toEqual(look)
}

test.each(Object.entries(DEVICES))(
  'the first look is that of the home screen on %s',
  async (_name, device) => {
    const { page, start } = await openLook(await openPhone(device))
    // The measuring waits only for pictures that already have an address, so the first one must be
    // there before it.
    await page.locator(`${LOOK} img[src]`).first().waitFor()
    // Must come before the start, because the app takes the look away.
    const look = await seenIn(page, LOOK)
    start()
    await page.locator(LOOK).waitFor({ state: 'detached' })
    // Two empty lists would also be equal. The lower bound makes sure that there was something to
    // compare.
    expect(look.length).toBeGreaterThan(20)
    await mustLookLike(page, look)
  },
)

test.each(Object.entries(DEVICES))(
  'a tapped shop has its look at once on %s, which is that of its screen',
  async (_name, device) => {
    const { page, start } = await openLook(await openPhone(device))
    // A click and not a tap, since the laptop among these devices has no touch.
    await page.locator(LOOK).getByText('Da Gino').click()
    // Its pictures only come once they are in sight.
    await page.locator(`${LOOK} > ion-page`).last().locator('img[src]').first().waitFor()
    // The shop lies as a further page beside the home screen in the look, and the last one is
    // measured.
    const look = await seenIn(page, `${LOOK} > ion-page`)
    start()
    await page.locator(LOOK).waitFor({ state: 'detached' })
    expect(look.length).toBeGreaterThan(15)
    await mustLookLike(page, look)
  },
)

test.each(['localhost', '127.0.0.1'])(
  'a tap on the look of a shop counts as soon as the app of %s runs, and no offer comes before it',
  async (name) => {
    // Only the name changes, the port stays. Both names lead to the same host, but for the browser
    // they are two origins.
    const { page, start } = await openLook(
      await openPhone(),
      host.origin.replace(/localhost|127\.0\.0\.1/, name),
    )
    await page.locator(LOOK).getByText('Da Gino').tap()
    await page.locator(LOOK).getByText('Fritti').tap()
    // The second category takes the place of the first: below, one step back leads to the shop and
    // the next one to the home screen, with none for "Fritti".
    await page.locator(LOOK).getByText('Pizze classiche').tap()
    start()
    await page.getByText('Margherita').filter({ visible: true }).first().waitFor()
    await page.goBack()
    await expect.poll(() => page.locator('#app-ui').innerText()).toMatch(/^Da Gino/)
    await page.goBack()
    await expect.poll(() => page.locator('#app-ui').innerText()).toMatch(/Attività in evidenza/)
    // Checked at the end, when the home screen is open again, where an offer would otherwise greet
    // a visitor.
    expect(await page.locator('ion-alert').count()).toBe(0)
  },
)

test('whoever steps back from the look of a shop is on the home screen again, and can open another one', async () => {
  const { page, start } = await openLook(await openPhone())
  // The page has been loaded only when its scripts have come.
  const stepBack = (): Promise<unknown> => page.goBack({ waitUntil: 'commit' })
  // Opens and leaves screens in both ways, by the browser's step back and by the button in the
  // look. None of them may leave an entry behind: after the start, a single step back from the
  // shop must reach the home screen.
  await page.locator(LOOK).getByText('Pizzerie').tap()
  await stepBack()
  await page.locator(LOOK).getByText('Burger Borgo').tap()
  await page.locator(LOOK).getByLabel('Indietro').tap()
  await page.locator(LOOK).getByText('Da Gino').tap()
  await stepBack()
  await page.locator(LOOK).getByText('Da Gino').tap()
  start()
  await page.locator(LOOK).waitFor({ state: 'detached' })
  await expect.poll(() => page.locator('#app-ui').innerText()).toMatch(/^Da Gino/)
  await page.goBack()
  await expect.poll(() => page.locator('#app-ui').innerText()).toMatch(/Attività in evidenza/)
})

test('two quick taps on the look are one', async () => {
  const { page, start } = await openLook(await openPhone())
  const tapTwice = async (what: Locator): Promise<void> => {
    await what.waitFor()
    // Somebody looks first.
    await page.waitForTimeout(500)
    // The second tap finds what the first one has brought there. From outside, a busy machine would tap too late.
    await what.evaluate((node) => {
      // The place is measured once, before the first click. The element there is looked up anew
      // for each click, so the second one hits whatever has come to that place. A button at 10
      // with a width of 40 is hit at 10 + 40 / 2 = 30.
      const { x, y, width, height } = node.getBoundingClientRect()
      for (let i = 0; i < 2; i++)
        (document.elementFromPoint(x + width / 2, y + height / 2) as HTMLElement).click()
    })
  }
  await page.locator(LOOK).getByText('Da Gino').tap()
  // A second step back would leave the app.
  await tapTwice(page.locator(LOOK).getByLabel('Indietro'))
  // Waits until nothing in the look is marked as busy, so that the next double tap doesn't fall
  // into the time after the last one.
  await page.locator(`${LOOK} [aria-busy]`).waitFor({ state: 'detached' })
  // A category of the shop comes in this place.
  await tapTwice(page.locator(`${LOOK} .shop-tile`, { hasText: 'Enoteca Gallo' }))
  start()
  await page.locator(LOOK).waitFor({ state: 'detached' })
  await expect.poll(() => page.locator('#app-ui').innerText()).toMatch(/^Enoteca Gallo/)
  // One step must be enough to leave the shop. If the second tap had opened something in it, this
  // step would end there.
  await page.goBack()
  await expect.poll(() => page.locator('#app-ui').innerText()).toMatch(/^Bar\n/)
})

test('the look of a shop stays until a slow network has brought its screen', async () => {
  // The page is opened through the relay's port, so its requests take the slow way. The waiting
  // for the look in openPhone still asks the host directly.
  const relay = await startRelay(() => Number(new URL(host.origin).port), 2000)
  onTestFinished(() => relay.close())
  const { page, start } = await openLook(await openPhone(), `http://127.0.0.1:${relay.port}`)
  await page.locator(LOOK).getByText('Da Gino').tap()
  // Not awaited yet: the observer has to be in place before the app starts, or it could miss the
  // moment when the look goes.
  const next = page.evaluate(
    (look) =>
      new Promise<string>((resolve) => {
        const ui = document.getElementById('app-ui')!
        // Reads the text at the first change of the children of #app-ui that finds the look gone.
        // A later reading could miss a screen that was empty for a moment.
        new MutationObserver(() => {
          if (!document.querySelector(look)) resolve(ui.innerText)
        }).observe(ui, { childList: true })
      }),
    LOOK,
  )
  start()
  // In JavaScript, [^] also matches line breaks, which a dot wouldn't. The name and a category
  // must both be there at that moment.
  expect(await next).toMatch(/^Da Gino[^]*Fritti/)
})

test('the way to a shop opens before the app runs', async () => {
  const context = await openPhone()
  // Answers the map's address with an empty page, so the test needs no outside service. The route
  // belongs to the context because the map opens in a new page, which a route of the first page
  // wouldn't cover.
  await context.route(/daddr=/, (route) => route.fulfill({ body: '' }))
  const { page } = await openLook(context)
  await page.locator(LOOK).getByText('Da Gino').tap()
  // The wait begins before the tap, otherwise the new page could open unnoticed. Nobody calls
  // start here, so the scripts of the app stay held all the time.
  const opened = context.waitForEvent('page')
  await page.locator(LOOK).getByText('Via Roma 12').tap()
  await (await opened).waitForURL(/daddr=Via%20Roma%2012/)
})

test('a tap counts whose finger is lifted when the screen is ready', async () => {
  const { page, start } = await openLook(await openPhone())
  const { x, y } = (await page.getByText('Da Gino').boundingBox())!
  // Playwright's tap puts the finger down and lifts it at once. The protocol of the developer
  // tools sends the two separately, so the app can start in between.
  const devTools = await page.context().newCDPSession(page)
  await devTools.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x, y }] })
  start()
  // Counted from 0, so this is the twelfth tile. Once it is attached, the screen is there while
  // the finger still rests on the look.
  await page.locator(`${SCREEN} .shop-tile`).nth(11).waitFor({ state: 'attached' })
  // The protocol wants an empty list of points when the last finger is lifted.
  await devTools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  await page.getByText('Info e costi').filter({ visible: true }).waitFor()
})

test('a tap counts while the app holds back taps for a wait that nobody sees yet', async () => {
  const { page, start } = await openLook(await openPhone())
  await page.evaluate(() => {
    // Plays the app that holds back a tap: the listener on the window catches the click on its way
    // down, so no element below hears it. It removes itself after this one click.
    addEventListener('click', (event) => event.stopPropagation(), { capture: true, once: true })
  })
  await page.getByText('Da Gino').tap()
  start()
  await page.getByText('Info e costi').filter({ visible: true }).waitFor()
})

test('the banners move once the network is back that has lost their script', async () => {
  const page = await (await openPhone()).newPage()
  // Listens before the page is opened, since the request may fail before the next line runs.
  const lost = page.waitForEvent('requestfailed')
  await page.route('**/chunks/library-*.js', (route) => route.abort('internetdisconnected'))
  await page.goto(host.origin, { waitUntil: 'commit' })
  await lost
  // From here the script can be loaded. The page isn't opened again, so the app itself has to make
  // another attempt.
  await page.unrouteAll()
  // The slider gives its slides names of its own, and a screen reader still says what opens.
  await page
    .locator(`${SCREEN} .swiper-initialized`)
    .getByRole('button', { name: 'Gelato a domicilio' })
    .waitFor()
})

test('the cross on the banner closes all banners', async () => {
  const { page, start } = await openLook(await openPhone())
  // There are several crosses, one for each banner. Tapping the first must count for all of them
  // once the app has taken over.
  await page.locator(LOOK).getByTitle('Chiudi').first().tap()
  start()
  await page.locator(LOOK).waitFor({ state: 'detached' })
  // An element that isn't there at all also counts as hidden.
  await page.locator(`${SCREEN} ion-footer`).waitFor({ state: 'hidden' })
})

test.each([
  ['network', 'chunks/*.js'],
  ['network', 'configuration.json'],
  ['network', 'ionic/md.css'],
  ['server', 'chunks/*.js'],
  ['server', 'configuration.json'],
])('the app follows the tap once the %s is back that has lost %s', async (lost, file) => {
  const page = await (await openPhone()).newPage()
  await page.route(`**/client/${file}`, (route) =>
    // A proxy answers when the server behind it doesn't.
    lost === 'server' ? route.fulfill({ status: 503 }) : route.abort('internetdisconnected'),
  )
  // Goes on as soon as the page begins to arrive. The tap below has to come while the files are
  // still missing.
  await page.goto(host.origin, { waitUntil: 'commit' })
  await page.locator(LOOK).getByText('Da Gino').tap()
  // The notice proves that the app has met the loss. Giving the network back earlier could let the
  // test pass without any failure.
  await page.getByText('Connessione in corso...').first().waitFor()
  // No reload follows: the app must fetch the lost file by itself and then still open the tapped
  // shop.
  await page.unrouteAll()
  await page.locator(LOOK).waitFor({ state: 'detached' })
  await page.getByText('Info e costi').filter({ visible: true }).waitFor()
  // Counts hidden notices too, so none may be left in the page.
  await expect.poll(() => page.getByText('Connessione in corso...').count()).toBe(0)
  // The sheet of the widgets hides what a screen reader alone reads, and places the pages.
  const position = (): Promise<string> =>
    page
      .locator('ion-page')
      .last()
      .evaluate((node) => getComputedStyle(node).position)
  // Without the sheet, the position would not be absolute. That shows for the row with md.css that
  // the sheet was fetched again and not just skipped.
  await expect.poll(position).toBe('absolute')
})

test('what was typed and scrolled stays, and a search that was sent is made', async () => {
  const context = await openPhone()
  const first = await openLook(context)
  // Letters that come later would move what has been scrolled.
  await first.page.evaluate(async () => {
    await document.fonts.ready
  })
  // Leaves the word unfinished and the focus in the field, so the rest can be typed after the app
  // has taken over.
  await first.page.getByRole('searchbox').pressSequentially('piz')
  await first.page.locator(`${LOOK} ion-content > scroll-content`).evaluate((node) => node.scrollTo(0, 120))
  first.start()
  await first.page.locator(LOOK).waitFor({ state: 'detached' })
  const field = first.page.getByRole('searchbox')
  expect(await field.evaluate((node) => node === document.activeElement)).toBe(true)
  // Goes to whatever has the focus, without naming the field. "piz" and "za" give "pizza" only if
  // both text and cursor have moved to the field of the screen.
  await first.page.keyboard.type('za')
  expect(await field.inputValue()).toBe('pizza')
  expect(
    await first.page.locator(`${SCREEN} ion-content > scroll-content`).evaluate((node) => node.scrollTop),
  ).toBe(120)
  const second = await openLook(context)
  await second.page.getByRole('searchbox').fill('pizza')
  // The search is sent while the app can't run yet, so it must be remembered until the start.
  await second.page.keyboard.press('Enter')
  second.start()
  await second.page.getByText('Da Gino').filter({ visible: true }).waitFor()
  // The home screen shows such tiles. None in sight means that the results have taken its place,
  // not that the shop was found on the home screen.
  await expect.poll(() => second.page.locator('.shop-tile').filter({ visible: true }).count()).toBe(0)
})

/** Noted by the page itself: a little later the screen may already have taken the place of a look. */
async function noteLook(page: Page): Promise<void> {
  // Runs in each page load that follows, before the scripts of the page. So it must be called
  // before the visit or reload that it shall watch.
  await page.addInitScript((look) => {
    let wasSeen = false
    const glance = (): void => {
      const tile = document.querySelector(`${look} .shop-tile`)
      // Stays true once a tile was visible, even if the look is removed right after. Without a
      // tile the value stays as it was.
      wasSeen ||= tile?.checkVisibility({ visibilityProperty: true }) ?? false
    }
    // Watches the whole document, because the look doesn't exist yet when this runs.
    new MutationObserver(glance).observe(document, { childList: true, subtree: true })
    addEventListener('DOMContentLoaded', () => {
      // Two answers: whether the look is still there when the page has been parsed, and whether it
      // was visible at any glance until then.
      Object.assign(window, { look: { stays: document.querySelector(look) !== null, wasSeen } })
    })
  }, LOOK)
}

test('an iPad that says it is a Mac sees no look of Android', async () => {
  const userAgent = 'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) Version/18.0 Safari/605.1.15'
  // The user agent is that of a Mac, but the device keeps the touch screen and size of the tablet.
  const page = await (await openPhone({ ...DEVICES['a tablet'], userAgent })).newPage()
  await noteLook(page)
  await page.goto(host.origin, { waitUntil: 'domcontentloaded' })
  // Given as text, because the types know no such property of the window. Both must be false: the
  // look may not even flash up before it is removed.
  expect(await page.evaluate('window.look')).toEqual({ stays: false, wasSeen: false })
})

test('whoever was on another screen, or reads another language, sees no wrong first look', async () => {
  const context = await openPhone()
  const { page, start } = await openLook(context)
  await page.getByText('Da Gino').tap()
  start()
  await page.locator(LOOK).waitFor({ state: 'detached' })
  await page.getByText('Info e costi').filter({ visible: true }).waitFor()
  await noteLook(page)
  const lookAfterReload = async (): Promise<unknown> => {
    // The server must have a look ready before the reload. Otherwise its absence could come from
    // the server and would say nothing about the page's decision.
    await lookIsReady(host)
    await page.reload({ waitUntil: 'domcontentloaded' })
    return page.evaluate('window.look')
  }
  const none = { stays: false, wasSeen: false }
  expect(await lookAfterReload()).toEqual(none)
  await page.getByText('Info e costi').filter({ visible: true }).waitFor()
  await page.evaluate(() => localStorage.clear())
  // The counter-check: with the storage emptied, the same reload shows the look. So it was the
  // remembered screen that kept it away before.
  expect(await lookAfterReload()).toEqual({ stays: true, wasSeen: true })
  await page.locator(LOOK).waitFor({ state: 'detached' })
  const cookie = JSON.stringify({ value: 'ENG', expiry: Date.now() })
  // Stored in the form in which the app keeps its values, with a language other than that of the
  // page. The screen is the home screen now, so the language alone decides.
  await page.evaluate((kept) => localStorage.setItem('lscookie-vykOtherLanguage', kept), cookie)
  expect(await lookAfterReload()).toEqual(none)
})

test('somebody whose password was changed elsewhere comes in as a guest', async () => {
  const { page, start } = await openLook(await openPhone())
  const user = (): Promise<string | null> => page.evaluate(() => localStorage.getItem('lscookie-vykUser'))
  // The storage belongs to the origin, so the page must be open, and the app must not have started
  // yet, or it would read the values too late. The time is handed over from the test.
  await page.evaluate((expiry) => {
    for (const name of ['vykUser', 'vykPwd'])
      localStorage.setItem(`lscookie-${name}`, JSON.stringify({ value: 'ada', expiry }))
  }, Date.now())
  start()
  // An emptied name shows that the app has given up the stored sign-in. The look must then go as
  // it does for a guest.
  await expect.poll(user).toContain('"value":""')
  await page.locator(LOOK).waitFor({ state: 'detached' })
})

describe('in a town with only one shop', () => {
  let town: TestHost
  beforeAll(async () => {
    // A host with a database of its own, so the other tests keep their many shops. In the second
    // statement the first equals sign assigns and the second compares: "Attivo" becomes true for
    // "Da Gino" and false for the others.
    town = await startTown(
      `update "App" set "MonoNegozio" = true; update "Negozio" set "Attivo" = "Nome" = 'Da Gino'`,
    )
  })
  afterAll(() => town.stop())

  test.each(Object.entries(DEVICES))('the first look is that of its page on %s', async (_name, device) => {
    // The town is needed twice: for the look that must be ready, and for the address to open.
    const { page, start } = await openLook(await openPhone(device, town), town.origin)
    await page.locator(`${LOOK} img[src]`).first().waitFor()
    // Here the look itself is the page of the shop, so it is measured from its root and not from a
    // further page on top.
    const look = await seenIn(page, LOOK)
    start()
    await page.locator(LOOK).waitFor({ state: 'detached' })
    expect(look.length).toBeGreaterThan(15)
    await mustLookLike(page, look)
  })

  test('a tap on it counts, and no offer comes before it', async () => {
    // Passing undefined takes the default device, the Android phone, which has the touch that the
    // tap needs.
    const { page, start } = await openLook(await openPhone(undefined, town), town.origin)
    await page.locator(LOOK).getByText('Pizze classiche').tap()
    start()
    await page.getByText('Margherita').filter({ visible: true }).first().waitFor()
    // In this town the shop is the first screen, so one step back from the category ends there.
    await page.goBack()
    await expect.poll(() => page.locator('#app-ui').innerText()).toMatch(/^Da Gino/)
    expect(await page.locator('ion-alert').count()).toBe(0)
  })
})

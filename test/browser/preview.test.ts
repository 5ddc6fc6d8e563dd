// The development page, as a developer uses it.

import { readFile } from 'node:fs/promises'
import { request } from 'node:http'
import type { OutgoingHttpHeaders } from 'node:http'
import type { Browser, BrowserContextOptions, FrameLocator, Locator, Page } from 'playwright-core'
import { io } from 'socket.io-client'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Element } from '../../client/element/element'
import { PREVIEW_PAGE } from '../../tools/dev/previewPage'
import { pageScript } from '../../tools/standIns/pageScript'
import { LAUNCHER } from '../../app/served/town/tenant'
import { installTown } from '../support/borgochiaro'
import { launchBrowser } from '../support/browser'
import { newWindow, openDevelopmentPage, reloadApp } from '../support/developmentPage'
import { startTestHost } from '../support/host'
import type { TestHost } from '../support/host'

/** Each with a text that it shows once all is there. A long list draws its rows one page after the other. */
const SCREENS = {
  Home: 'Dolce Vita',
  NegoziLista: 'Dolce Vita',
  Login: 'Password dimenticata?',
  Registrazione: 'Italiano',
  RecuperaPassword: 'Invia email',
  Contatti: 'info@borgochiaro.test',
  Info: 'Quarantacinque negozi',
  NewsLista: 'Fattorini in bicicletta',
  PrivacyCondizioni: 'entro quattordici giorni',
  OrariConsegna: '22:30 - 23:00',
}
/**
 * Taking the last class or style off an element can leave an empty attribute behind. It changes
 * nothing on the screen, so it is cut out before two states are compared.
 */
const EMPTY_ATTRIBUTES = / (style|class)=""/g

let server: TestHost
let browser: Browser

beforeAll(async () => {
  browser = await launchBrowser()
  server = await startTestHost({
    development: true,
    app: 'app',
    workers: 1,
    install: installTown,
    environment: { LAUNCHER_ID: LAUNCHER },
  })
})
afterAll(async () => {
  await browser.close()
  await server.stop()
})

/**
 * Reduced motion is the default for these tests. A caller can override it, because its options are
 * spread last.
 */
const newPage = (options: BrowserContextOptions = {}): Promise<Page> =>
  newWindow(browser, { reducedMotion: 'reduce', ...options })

/** The offer of the day covers the app until somebody closes it. */
async function openTown(page: Page, panel = 'Use'): Promise<FrameLocator> {
  const app = await openDevelopmentPage(page, server.origin, { panel })
  await app.getByText('Chiudi').click()
  // The click only begins the closing. Until the alert has left the document, it could catch the
  // next click of a test.
  await app.locator('ion-alert').waitFor({ state: 'detached' })
  return app
}

const choose = (page: Page, mode: 'Use' | 'Edit' | 'Plan'): Promise<void> =>
  page.getByRole('button', { name: mode, exact: true }).click()

test('a click names the line that draws the element', async () => {
  const page = await newPage()
  const app = await openTown(page, 'Edit')
  await app.getByText('Vedi tutto').click()
  // The pattern is anchored at both ends, so only an element that shows nothing but a path and a
  // line number fits.
  const place = await page.getByText(/^app\/screens\/catalogue\/home\.ts:\d+$/).innerText()
  const [file = '', line] = place.split(':')
  const lines = (await readFile(file, 'utf8')).split('\n')
  // Lines are counted from 1 and the array from 0, so a place that ends in ':120' means
  // `lines[119]`.
  expect(lines[Number(line) - 1]).toContain('btnVediTutti: button({')
})

/**
 * One set of gestures for mouse and touch, so that a test is written once and runs with both. All
 * places are in the coordinates of the outer page, also for what lies in the app's frame.
 */
interface Hand {
  tap(page: Page, x: number, y: number): Promise<void>
  /** `look`: resolves when people see where it can go. */
  drag(page: Page, from: Place, to: Place, look?: () => Promise<unknown>): Promise<void>
}

interface Place {
  x: number
  y: number
}

const STEPS = 5
/** Pixels after which it is clear that something is dragged. */
const FIRST_STEP = 10

const hands: Record<string, Hand> = {
  mouse: {
    tap: (page, x, y) => page.mouse.click(x, y),
    async drag(page, from, to, look) {
      await page.mouse.move(from.x, from.y)
      await page.mouse.down()
      // A small move with the button held down starts the drag. Targets that appear only then can
      // be awaited in `look` before the pointer goes on.
      await page.mouse.move(from.x, from.y - FIRST_STEP)
      await look?.()
      await page.mouse.move(to.x, to.y, { steps: STEPS })
      await page.mouse.up()
    },
  },
  finger: {
    tap: (page, x, y) => page.touchscreen.tap(x, y),
    async drag(page, from, to, look) {
      // Playwright's touchscreen has only a tap, so the finger's drag is sent as single touch
      // events through the DevTools protocol.
      const touch = await page.context().newCDPSession(page)
      const send = (type: 'touchStart' | 'touchMove' | 'touchEnd', touchPoints: Place[]): Promise<unknown> =>
        touch.send('Input.dispatchTouchEvent', { type, touchPoints })
      await send('touchStart', [from])
      await send('touchMove', [{ x: from.x, y: from.y - FIRST_STEP }])
      await look?.()
      for (let step = 1; step <= STEPS; step++) {
        const part = step / STEPS
        // Each place is reckoned from the start and not from the one before. From 2 to 358 the
        // five steps are 73.2, 144.4, 215.6, 286.8 and 358, so the last one meets the target.
        await send('touchMove', [{ x: from.x + (to.x - from.x) * part, y: from.y + (to.y - from.y) * part }])
      }
      // At the end of a touch the list of points is empty, because no finger is left on the glass.
      await send('touchEnd', [])
      await touch.detach()
    },
  },
}

// Each screen goes through the same round: select, draw a rectangle, tap in plan mode, and return
// to use. Its markup before and after has to be equal, so whatever a mode adds has to be taken off
// again.
test.for(Object.entries(hands))(
  'with the %s people select, draw a rectangle and plan on ten screens, which then are as before',
  { timeout: 300_000 },
  async ([name, hand]) => {
    const page = await newPage({ hasTouch: name === 'finger' })
    const app = await openTown(page)
    const markup = (): Promise<string> =>
      page.evaluate(() => {
        // The removals below work on a copy. Done on the living page, they would break the app
        // that is being tested.
        const copy = window.Preview.frame.client!.root.cloneNode(true) as HTMLElement
        // The slider at the foot of the home screen moves by itself, and a long list marks its end at any time.
        for (const moving of copy.querySelectorAll('[class*=swiper], .more-rows')) moving.remove()
        // One tag on each line lets a failed comparison show the few lines that differ and not one
        // endless text.
        return copy.outerHTML.replaceAll('>', '>\n')
      })
    // Selected elements are marked by either of two classes, so both are counted together.
    const selected = (): Promise<number> =>
      page.evaluate(
        () => window.Preview.frame.window.document.querySelectorAll('.hilightClass, .widget-selected').length,
      )
    // Taps are given in the outer page's coordinates, so the frame's own corner has to be added to
    // each place in the app.
    const area = (await page.locator('#simulator-iframe').boundingBox())!
    for (const [screen, text] of Object.entries(SCREENS)) {
      // The app starts on the home screen. Pushing it again would put a second one on top.
      if (screen !== 'Home') await openScreen(page, screen)
      // Opened screens lie over each other in the document, and the newest is the last.
      await app.locator('ion-page').last().getByText(text).first().waitFor()
      // The poll below compares each reading with the one before and stores it. The first meets
      // the empty text and fails, so the screen passes only after two equal readings half a second
      // apart.
      let before = ''
      // Its entry may still be under way.
      await expect.poll(async () => before === (before = await markup()), { interval: 500 }).toBe(true)

      await choose(page, 'Edit')
      await hand.tap(page, area.x + 180, area.y + 300)
      await expect.poll(selected, { message: `${screen}: selected` }).toBe(1)
      // The rectangle covers nearly the whole width of the phone, which is 360 pixels, so several
      // elements lie inside it on each of the screens.
      await hand.drag(page, { x: area.x + 2, y: area.y + 64 }, { x: area.x + 358, y: area.y + 600 })
      await expect.poll(selected, { message: `${screen}: in the rectangle` }).toBeGreaterThan(1)
      await choose(page, 'Plan')
      await hand.tap(page, area.x + 180, area.y + 300)
      await choose(page, 'Use')
      // A soft expectation lets the round go on, so one run tells all screens that were changed.
      expect
        .soft((await markup()).replace(EMPTY_ATTRIBUTES, ''), screen)
        .toBe(before.replace(EMPTY_ATTRIBUTES, ''))
    }
  },
)

/**
 * Puts a screen on the app's stack directly, without the taps that would lead there. This reaches
 * screens by name and doesn't depend on the menu.
 */
async function openScreen(page: Page, name: string): Promise<void> {
  await page.evaluate(async (screen) => {
    const { session } = window.Preview.frame.client!.proxy as unknown as { session: TownSession }
    // The classes of all screens are loaded first, so the push finds the one it names even if
    // nobody has opened it before.
    await session.application.classes.loadAll()
    session.getDefaultInstance('Main').stack.push(screen, {})
  }, name)
}

/**
 * Names only the parts of the app's session that these tests use. The casts to it go through
 * `unknown`, so the compiler won't notice when the session changes.
 */
interface TownSession {
  /** The offer of the day has been shown. */
  bOffertaLetta: boolean
  application: { classes: { loadAll(): Promise<void> } }
  getDefaultInstance(name: string): { stack: { push(screen: string, options: object): void } }
}

test.for(Object.entries(hands))(
  'with the %s an element moves on the running screen, works there, and is back after a load',
  async ([name, hand]) => {
    const page = await newPage({ hasTouch: name === 'finger' })
    const app = await openTown(page)
    const [button, title] = [app.getByText('Vedi tutto'), app.getByText('Attività in evidenza')]
    const isFirst = async (): Promise<boolean> =>
      (await button.boundingBox())!.x < (await title.boundingBox())!.x
    await choose(page, 'Edit')
    // Both places are measured before the drag, because the move itself shifts the elements.
    const [from, to] = [(await button.boundingBox())!, (await title.boundingBox())!]
    // The button is held 20 pixels from its left edge and dropped 3 pixels inside the title's left
    // edge, which puts it before the title.
    await hand.drag(page, { x: from.x + 20, y: from.y + 8 }, { x: to.x + 3, y: to.y + to.height / 2 })
    await expect.poll(isFirst).toBe(true)

    await choose(page, 'Use')
    // After the move each element that the client knows still has to be in a node with the same
    // id. Those that don't are collected by id, so a failure names them.
    const withoutId = await page.evaluate(() =>
      [...window.Preview.frame.client!.eleMap.values()].flatMap((object) =>
        'updateElement' in object && (object as Element).domObj.id !== object.id ? [object.id] : [],
      ),
    )
    expect(withoutId).toEqual([])
    // A click after the move shows that the button still has its handler and wasn't only drawn at
    // the new place.
    await button.click()
    await app.getByText('Al Vicolo Stretto').waitFor()
    await reloadApp(page)
    await app.getByText('Al Vicolo Stretto').waitFor()
    await app.locator('.back-button').last().click()
    await button.waitFor()
    // The load kept the open screen but not the move: the button stands behind the title again.
    expect(await isFirst()).toBe(false)
  },
)

test('a text moves like a button', async () => {
  const page = await newPage()
  const app = await openTown(page, 'Edit')
  const [title, button] = [
    app.getByText('Attività in evidenza'),
    app.getByRole('button', { name: 'Vedi tutto' }),
  ]
  const [from, to] = [(await title.boundingBox())!, (await button.boundingBox())!]
  // Two pixels inside the button's right edge mean a drop behind it, the mirror image of a drop
  // near the left edge.
  const end = { x: to.x + to.width - 2, y: to.y + to.height / 2 }
  await hands.mouse!.drag(page, { x: from.x + 20, y: from.y + from.height / 2 }, end)
  await expect.poll(async () => (await title.boundingBox())!.x > (await button.boundingBox())!.x).toBe(true)
})

test.for(Object.entries(hands))(
  'with the %s people pull the edge of a selected element to resize it, until the next load',
  async ([name, hand]) => {
    const page = await newPage({ hasTouch: name === 'finger' })
    const app = await openTown(page)
    const button = app.getByText('Vedi tutto')
    // The words may lie in an inner node without an id. `ancestor-or-self` counts from the inside
    // out, so `[1]` is the nearest node that has one.
    const element = button.locator('xpath=ancestor-or-self::*[@id][1]')
    await choose(page, 'Edit')
    const before = (await element.boundingBox())!
    // Eight pixels inside the lower right corner, where both edges are near enough to be pulled at
    // once.
    const corner = { x: before.x + before.width - 8, y: before.y + before.height - 8 }
    const target = { x: corner.x - 30, y: corner.y + 25 }
    // The element has to be selected first, since only then does a drag at its edge resize it and
    // not move it.
    await hand.tap(page, before.x + before.width / 2, before.y + before.height / 2)
    await hand.drag(page, corner, target)
    const size = async (): Promise<number[]> => {
      const { width, height } = (await element.boundingBox())!
      // The size is given as the difference from the first one. The corner is pulled 30 pixels
      // left and 25 down, so -30 and 25 are expected, and after the load 0 and 0.
      return [Math.round(width - before.width), Math.round(height - before.height)]
    }
    await expect.poll(size).toEqual([-30, 25])
    await choose(page, 'Use')
    await reloadApp(page)
    await expect.poll(size).toEqual([0, 0])
  },
)

test.for(Object.entries(hands))(
  'with the %s a widget moves beside another one in plan mode, and its parts are selected one after the other',
  async ([name, hand]) => {
    // So high that all of the screen is in sight.
    const page = await newPage({ hasTouch: name === 'finger', viewport: { width: 1300, height: 1800 } })
    const app = await openTown(page)
    await page.getByRole('button', { name: 'Desktop' }).click()
    const [title, category] = [app.getByText('Attività in evidenza'), app.getByText('Enoteche')]
    await choose(page, 'Plan')
    // A widget can be moved, and has its place, once the targets around it are there. They show when a drag has begun.
    const isReady = (part: Locator): Promise<void> =>
      part.locator('xpath=ancestor::*[contains(@class, "plan_drop_target_parent")]').first().waitFor()
    const seeTargets = (): Promise<void> =>
      app.locator('.plan_accept_drop').filter({ visible: true }).first().waitFor()
    for (const part of [title, category]) await isReady(part)
    // The places are read once the targets are there, because a reading taken earlier could be out
    // of date when the drag begins.
    const { x, y } = (await title.boundingBox())!
    const { y: top } = (await app.locator('ion-content').last().boundingBox())!
    // The drag starts ten pixels above the title's text, so that it takes hold of the widget
    // around the text. It ends just below the upper edge of the content.
    await hand.drag(page, { x, y: y - 10 }, { x, y: top + 5 }, seeTargets)
    const isAbove = async (): Promise<boolean> =>
      (await title.boundingBox())!.y < (await category.boundingBox())!.y
    await expect.poll(isAbove).toBe(true)
    // The moved widget has to have its targets again before the next drag can count on them.
    await isReady(title)
    const { x: right, y: below } = (await category.boundingBox())!
    // Dropping the category at the same spot puts it above the title. The order turns round, which
    // also shows that a widget can be moved after another one was.
    await hand.drag(page, { x: right + 5, y: below + 5 }, { x, y: top + 5 }, seeTargets)
    await expect.poll(isAbove).toBe(false)
    await isReady(category)

    const { x: left, y: height } = (await title.boundingBox())!
    // Three taps at the same point go one level deeper each: the widget, the row in it, and the
    // text in the row. Each wait makes sure that a tap has been taken before the next follows.
    for (const part of ['Attivita', 'title', 'lblAttivitaEvidenza']) {
      await hand.tap(page, left + 5, height + 5)
      await page.locator('.path button:last-child', { hasText: part }).waitFor()
    }
  },
)

test.for(Object.entries(hands))(
  'with the %s people open the options of a chart, and what they set changes it until the next load',
  async ([name, hand]) => {
    const page = await newPage({ hasTouch: name === 'finger' })
    const app = await openTown(page, 'Edit')
    const chart = app.locator('.chartjs-container')
    await dropTool(page, app, hand, 'Chart')
    const { x, y } = (await chart.boundingBox())!
    const type = app.getByLabel('Chart type')
    // The mouse has a double click of its own. A finger needs two taps, and these are repeated
    // until the dialog shows.
    if (name === 'mouse') await page.mouse.dblclick(x + 100, y + 60)
    else
      // On a busy machine the second tap may come too late.
      do for (const _ of ['first', 'second']) await hand.tap(page, x + 100, y + 60)
      while (!(await type.isVisible()))

    await type.selectOption('line')
    await app.getByRole('tab', { name: 'Serie 2' }).click()
    await app.getByRole('button', { name: 'Choose borderColor' }).click()
    // The short form doubles each digit: A becomes AA, which is 170. That is why the check below
    // expects rgb(0,170,0).
    await app.getByRole('textbox', { name: 'hexa' }).fill('#0A0')
    await app.getByRole('textbox', { name: 'hexa' }).press('Enter')
    await app.getByRole('button', { name: 'Set color' }).click()
    // Without `exact` the name would also fit 'Set color'.
    await app.getByRole('button', { name: 'Set', exact: true }).click()
    // Reads the chart from the app's session and not from the picture. The options are kept there
    // as JSON text and have to be parsed first.
    const set = (): Promise<object> =>
      page.evaluate(() => {
        const { session } = window.Preview.frame.client!.proxy as unknown as {
          session: { eleMap: Map<string, { class: string; type: string; options: string }> }
        }
        const { type, options } = [...session.eleMap.values()].find((node) => node.class === 'ChartJs')!
        return { type, series: JSON.parse(options).datasets }
      })
    // The empty object matches whatever the first series holds. Only the second one has to have
    // the new colour.
    await expect.poll(set).toMatchObject({ type: 'line', series: [{}, { borderColor: 'rgb(0,170,0)' }] })
    await reloadApp(page)
    await app.getByText('Attività in evidenza').waitFor()
    // The title shows that the screen is drawn again, so a count of zero means that the dropped
    // chart is gone and not just late.
    expect(await chart.count()).toBe(0)
  },
)

test('options of a calendar change alone, go when their fields are emptied, and nonsense does no harm', async () => {
  const page = await newPage()
  const app = await openTown(page, 'Edit')
  const calendar = app.locator('.calendar')
  await dropTool(page, app, hands.mouse!, 'Calendar')
  // Each option gets a dialog of its own: open by double click, fill one field, confirm. What an
  // earlier call has set must therefore survive the later ones.
  const set = async (name: string, value: string): Promise<void> => {
    await calendar.dblclick({ position: { x: 100, y: 60 } })
    await app.getByLabel(name, { exact: true }).fill(value)
    await app.getByRole('button', { name: 'Set', exact: true }).click()
  }
  const [title, firstDay] = [calendar.getByRole('heading'), calendar.getByRole('columnheader').first()]
  await set('headerToolbar.end', '')
  // The button for today stood at the end of the toolbar and goes with it. The title, which has
  // another place there, has to stay.
  await calendar.getByRole('button', { name: 'Oggi' }).waitFor({ state: 'detached' })
  await title.waitFor()
  // Days are counted from Sunday as 0, so 3 is Wednesday, in Italian 'mercoledì' with an M.
  // Emptying the field later brings Monday back, the L.
  await set('firstDay', '3')
  await expect.poll(() => firstDay.innerText()).toContain('M')
  // The library can't draw a calendar without days.
  await set('hiddenDays', '0, 1, 2, 3, 4, 5, 6')
  await title.waitFor({ state: 'detached' })
  // Once the days are back, the calendar has to be drawn again. The check of the first column
  // below can only pass if it is.
  await set('hiddenDays', '')
  await set('firstDay', '')
  await expect.poll(() => firstDay.innerText()).toContain('L')

  // Somebody uses only keys, and leaves without a change.
  await calendar.click({ position: { x: 100, y: 60 } })
  // Enter opens the options of the element that the click has selected, so the dialog can be
  // reached without a double click.
  await page.keyboard.press('Enter')
  await app.getByRole('tab', { name: 'Event options' }).press('Enter')
  await page.keyboard.press('Escape')
  await app.getByRole('dialog').waitFor({ state: 'detached' })
})

test('however often people ask for it, a chart of a service has one dialog, which goes with the mode', async () => {
  const page = await newPage()
  const app = await openTown(page, 'Edit')
  // `pageScript` gives a function that answers requests. It is called once here, and its body is
  // handed to the page by the route below.
  const { body } = await pageScript(new URL('../../tools/standIns/charts/page.ts', import.meta.url))()
  await page.route('**/charts.js', (route) =>
    route.fulfill({ contentType: 'text/javascript', body: body as string }),
  )
  await page.evaluate(() => {
    const { mainFrame } = window.Preview.frame.client!
    // The address of the script has to be in the theme before the chart is dropped. The theme is
    // replaced by a copy with one more entry, so the others stay.
    mainFrame.theme = { ...mainFrame.theme, chartsScriptUrl: '/charts.js' }
  })
  await dropTool(page, app, hands.mouse!, 'Service chart')
  const chart = app.locator('.service-chart')
  // The drawing shows that the script has loaded and run, and gives the double clicks something to
  // meet.
  await chart.locator('svg').waitFor()
  const { x, y } = (await chart.boundingBox())!
  // The second double click comes while the first may still be opening the dialog. The count of
  // one below shows that they don't each bring one.
  for (const _ of ['first', 'second']) await page.mouse.dblclick(x + 50, y + 50)
  const dialog = app.getByRole('dialog')
  await dialog.waitFor()
  expect(await dialog.count()).toBe(1)
  await choose(page, 'Use')
  await dialog.waitFor({ state: 'detached' })
})

/**
 * Drags a tool from the outer page into the app's home screen, so that it lands beside the title
 * of the featured shops.
 */
async function dropTool(page: Page, app: FrameLocator, hand: Hand, name: string): Promise<void> {
  // `exact` is needed: 'Chart' would also fit 'Service chart', and two hits are an error for
  // Playwright.
  const tool = page.getByRole('button', { name, exact: true })
  // Playwright measures from the corner of the outer page, also inside a frame. Tool and target
  // can therefore be used in one drag without reckoning in the frame's place.
  const [from, to] = [await tool.boundingBox(), await app.getByText('Attività in evidenza').boundingBox()]
  await hand.drag(page, { x: from!.x + 9, y: from!.y + 9 }, { x: to!.x + 40, y: to!.y + 8 })
}

test('while a recording pauses, people choose the words of a row, and not only the row', async () => {
  const page = await newPage()
  const app = await openTown(page)
  const press = (name: string): Promise<void> => page.getByRole('button', { name, exact: true }).click()
  await press('Record')
  // The button for the pause shows that the recording is running. Steps made earlier would not
  // belong to it.
  await page.getByRole('button', { name: 'Pause', exact: true }).waitFor()
  // `openTown` has closed the offer once already. It has to be closed again here, because the
  // recording begins with the app at its start.
  await app.getByText('Chiudi').click()
  await openScreen(page, 'Contatti')
  await press('Pause')
  await app.getByText('0000 100100').click()
  // The offered choice names the property and its value, so it is the text of the row that was
  // taken and not only the row.
  await page.getByText('innerText: 0000 100100').waitFor()
})

test('whoever calls a number in the app still has the app', async () => {
  const page = await newPage()
  const app = await openTown(page)
  await openScreen(page, 'Contatti')
  const number = app.getByText('0000 100100')
  await number.waitFor()
  // An earlier tap would be meant for what stood there before.
  await page.waitForTimeout(1000)
  const loads: string[] = []
  // The listener comes after the screen is in place, so the list holds only navigations that the
  // tap has caused, in whatever frame.
  page.on('framenavigated', (frame) => loads.push(frame.url()))
  await number.click()
  // A navigation would begin a little after the click. Without the pause, the empty list would
  // prove nothing.
  await page.waitForTimeout(500)
  expect(loads).toEqual([])
})

test('what the app has asked at its start is not asked again after a load', async () => {
  const page = await newPage()
  const app = await openTown(page)
  await reloadApp(page)
  const isOfferDue = (): Promise<boolean> =>
    page.evaluate(() => {
      const { session } = window.Preview.frame.client!.proxy as unknown as { session: TownSession }
      return !session.bOffertaLetta
    })
  // The app may still be starting after the load, so the flag is polled until the session has it.
  await expect.poll(isOfferDue).toBe(false)
  // An offer that came in spite of the flag would need a moment to appear. The pause gives it that
  // time before the count.
  await page.waitForTimeout(500)
  expect(await app.locator('ion-alert').count()).toBe(0)
})

test('an error of the app pops up, and several are counted', async () => {
  const page = await newPage()
  await openDevelopmentPage(page, server.origin)
  // The page reads them itself, since they go by themselves.
  const texts = await page.evaluate(async () => {
    const { client, window: app } = window.Preview.frame
    // Waits until the notification's text differs from `from` and returns the new one. Called
    // without an argument, it waits for the first notification, since the text is undefined while
    // there is none.
    const change = async (from?: string): Promise<string | undefined> => {
      const read = (): string | undefined => document.querySelector('.notification-negative')?.textContent
      while (read() === from) await new Promise((resolve) => setTimeout(resolve))
      return read()
    }
    // The text runs as a script in the app's own window. Its error is caught by nobody and ends up
    // where any error of the app does.
    app.setTimeout('throw new Error("Something is wrong")')
    const first = await change()
    // Another page may send what it likes.
    window.postMessage({ type: 'exception', cnt: { txt: 'Not from the app' } }, '*')
    // The page's message has been delivered when this resolves. Had it been counted, the last
    // notification would speak of three and not of two.
    await new Promise((resolve) => addEventListener('message', resolve, { once: true }))
    const cnt = { txt: 'Nobody reads this' }
    client!.mainFrame.processRequest([{ obj: 'preview', id: 'notifyClientError', type: 'warning', cnt }])
    return [first, await change(first)]
  })
  expect(texts).toEqual([expect.stringContaining('Something is wrong'), '2 Errors / Warnings'])
})

test('whoever has opened the page for a course hears how its step has ended', async () => {
  const page = await newPage()
  await page.goto(server.origin)
  // The wait begins before the window is opened, so the popup can't slip past it.
  const opened = page.waitForEvent('popup')
  await page.evaluate((address) => {
    // The opening page writes each message it gets into its title, where the test can read it from
    // outside.
    addEventListener('message', ({ data }) => (document.title = JSON.stringify(data)))
    // Opened by a script, the new window has an opener to which it can report.
    window.open(address)
  }, `${PREVIEW_PAGE}?course=play`)
  const course = await opened
  // The client has to have started before the course is told to begin, since the later steps use
  // its main frame.
  await course.waitForFunction(() => window.Preview?.frame.client?.mainFrame.appStarted)
  await course.evaluate(() =>
    window.Preview.startCoursePreview({
      previewTitle: 'Step 1',
      buttonTitle: '<b>Begin</b>',
      backbutton: 'Back',
    }),
  )
  await course.getByRole('button', { name: 'Begin' }).click()
  await course.evaluate(() => {
    const { client } = window.Preview.frame
    // Plays the app's verdict that the step isn't solved yet. This is what the report to the
    // opening page says at the end with 'ko'.
    client!.mainFrame.processRequest([{ obj: 'app-academy', id: 'verifyKO', txt: 'No button yet' }])
  })
  await course.getByText('No button yet').waitFor()
  // The button closes the page, which can take the click's own answer along.
  const closed = course.waitForEvent('close')
  await course
    .getByRole('button', { name: 'Back' })
    .click()
    .catch(() => closed)
  await expect.poll(() => page.title()).toBe('{"type":"verify-preview","result":"ko"}')
  await closed
})

test('the app learns which device it is shown on, and a reload keeps the choice', async () => {
  const page = await newPage()
  await openDevelopmentPage(page, server.origin)
  // Gives what the app was told together with the real size of its frame, so the test notices when
  // only one of the two changes.
  const viewport = (): Promise<unknown> =>
    page.evaluate(() => {
      const { client, node } = window.Preview.frame
      return [client?.mainFrame.device.viewportParams, node.offsetWidth, node.offsetHeight]
    })
  await expect.poll(viewport).toEqual([{ devicetype: 'smartphone', orientation: 'vertical' }, 360, 640])
  await page.getByRole('button', { name: 'Tablet, sideways' }).click()
  const tablet = [{ devicetype: 'tablet', orientation: 'horizontal' }, 1024, 768]
  // No poll here: the choice has to take effect at once, for the app as well as for the frame.
  expect(await viewport()).toEqual(tablet)
  await openDevelopmentPage(page, server.origin)
  // The page was loaded anew in the same browser context, so the tablet can only come from what
  // was stored there.
  await expect.poll(viewport).toEqual(tablet)
})

test('whoever is not at this machine, or comes from the page of another site, finds nothing', async () => {
  const { port } = new URL(server.origin)
  // Always connects to this machine, whatever the host header says. So a single client can play a
  // foreign name, a proxy or another site by its headers alone.
  const ask = (path: string, headers: OutgoingHttpHeaders = {}): Promise<number | undefined> =>
    new Promise((resolve, reject) => {
      request(
        { port, host: '127.0.0.1', path, headers: { host: `localhost:${port}`, ...headers } },
        (response) => {
          // The body isn't read, but it has to be drained, or the response would never end and
          // would hold its connection.
          response.resume()
          resolve(response.statusCode)
        },
      )
        .on('error', reject)
        .end()
    })
  // Even the app's own page is refused under a foreign name. Plain addresses as hosts are accepted
  // below.
  expect(await ask('/', { host: `evil.example:${port}` })).toBe(404)
  for (const host of [`127.0.0.1:${port}`, `[::1]:${port}`, '192.168.1.7'])
    expect(await ask('/', { host }), host).toBe(200)
  for (const path of [PREVIEW_PAGE, '/client/preview.js', '/dev/line']) {
    // First the proof that the path exists when asked for properly. Otherwise the 404 below could
    // simply mean a wrong path.
    expect(await ask(path), path).toBe(200)
    // Each set of headers changes one thing against the request that was just answered, so each
    // has to be enough for a refusal alone.
    for (const headers of [
      { host: `evil.example:${port}` },
      { 'x-forwarded-for': '192.0.2.1' },
      { origin: 'https://evil.example' },
      { 'sec-fetch-site': 'cross-site' },
      // A page at another port of this machine.
      { 'sec-fetch-site': 'same-site' },
    ])
      expect(await ask(path, headers), `${path} ${JSON.stringify(headers)}`).toBe(404)
  }
})

test('the page of another site neither reads tickets nor votes', async () => {
  const ask = async (command: object): Promise<unknown> => {
    const body = JSON.stringify(command)
    return (await fetch(`${server.origin}/?mode=rest&msgType=feedback`, { method: 'POST', body })).json()
  }
  // Adding a ticket is allowed from outside and gives a real id. The vote below therefore isn't
  // refused for want of a ticket.
  const { res } = (await ask({ op: 'addticket', description: 'Da fuori' })) as { res: { fid: string } }
  const vote = { op: 'updateticket', type: 'addvote', id: res.fid, act: '{"AuthorID":"x"}' }
  // A refusal is told by the missing `res`, which the accepted command had.
  for (const command of [{ op: 'gettickets' }, vote]) expect(await ask(command)).not.toHaveProperty('res')

  // Resolves with a word in both cases and never rejects, so a refusal can be expected like any
  // other result. Without reconnection, the first answer is the last one.
  const connect = (origin: string, host = new URL(server.origin).host): Promise<string> =>
    new Promise((resolve) => {
      const socket = io(server.origin, {
        forceNew: true,
        reconnection: false,
        transports: ['websocket'],
        extraHeaders: { origin, host },
      })
      // Makes the handler for either event. The socket is closed before the answer is given, so
      // none stays open after the test.
      const end = (how: string) => () => {
        socket.close()
        resolve(how)
      }
      socket.on('connect', end('open')).on('connect_error', end('refused'))
    })
  // The second origin is that of an app that Capacitor runs on a phone, where the page comes from
  // the phone itself.
  for (const origin of [server.origin, 'capacitor://localhost']) expect(await connect(origin)).toBe('open')
  // Another port on this machine is another origin. Browsers send the word 'null' for pages
  // without an origin of their own, such as sandboxed frames.
  for (const origin of ['https://evil.example', 'http://localhost:1', 'null'])
    expect(await connect(origin), origin).toBe('refused')
  // Its owner has led the name of his site to this machine.
  expect(await connect('http://evil.example', 'evil.example')).toBe('refused')
})

test('the frame shows no page of another server, whatever the address says', async () => {
  const page = await newPage()
  for (const address of [
    '//evil.example/x/run',
    '/%5Cevil.example/x/run',
    'https://evil.example/run',
    '/x/run',
  ]) {
    await page.goto(`${server.origin}${PREVIEW_PAGE}?appUrl=${address}`)
    const shown = await page.locator('#simulator-iframe').getAttribute('src')
    // All four addresses have to fall back to the app's own page, also the encoded backslash,
    // which browsers read like a slash. The query is cut off, since only the path decides which
    // page is shown.
    expect(shown?.split('?')[0], address).toBe('/')
  }
})

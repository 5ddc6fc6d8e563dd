// Where the built style sheet puts widgets, and what can be seen of them.

import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../../../test/support/browser'
import { openMobileWidgets } from '../../../test/support/widgetsPage'
import { writeWidgetSheets } from '../../../tools/styles/widgetSheets'
import type { Fixture } from '../../client.fixture'

/**
 * Measures the mobile widgets in a running browser, once the freshly built style sheet has been
 * added to their page. The browser and the text of both sheets are made once and shared by the
 * tests. A test gets its page from open(), changes it with commands through run(), and reads
 * places in whole pixels with edges() or colours with style(). Functions given to evaluate run
 * inside the page: they can use fixture, which exists only there, but variables of the test must
 * be handed over as arguments.
 */
declare const fixture: Fixture

/**
 * An upright phone. Tests for a phone held sideways swap the two numbers. Where a test computes
 * WIDTH minus a distance from the right edge, the result is a position only if its viewport has
 * this width.
 */
const [WIDTH, HEIGHT] = [390, 844]
const LONG = 'Un testo che non sta in una riga di un telefono, e nemmeno in due'

let browser: Browser
let sheet: string
let iosSheet: string
// Both sheets are kept as text, so the folder can go before the first test starts.
beforeAll(async () => {
  browser = await launchBrowser()
  const folder = await mkdtemp(join(tmpdir(), 'sheets-'))
  await writeWidgetSheets(folder)
  sheet = await readFile(join(folder, 'client/ionic/md.css'), 'utf8')
  iosSheet = await readFile(join(folder, 'client/ionic/ios.css'), 'utf8')
  await rm(folder, { recursive: true })
})
afterAll(() => browser.close())

/**
 * The options come last in the spread, so a viewport given by a test replaces the default one as a
 * whole. The sheet is added after the widgets have been opened, and the extra rule stretches their
 * root over the screen, so that distances from the screen’s edges are also distances from the
 * app’s.
 */
async function open(elements: object[], options: object = {}): Promise<Page> {
  const viewport = { width: WIDTH, height: HEIGHT }
  const page = await openMobileWidgets(browser, elements, { reducedMotion: 'reduce', viewport, ...options })
  await page.addStyleTag({ content: `${sheet} #app-ui { position: fixed; inset: 0 }` })
  return page
}

/**
 * The command is serialized on its way into the page, so it must be plain data. The promise
 * doesn’t wait for placing that the widgets put off to a later frame; tests that depend on such
 * placing poll for it.
 */
const run = (page: Page, id: string, cnt: object): Promise<void> =>
  page.evaluate((command) => fixture.run([command]), { id, cnt })

/** The distances of a box from the edges of the screen: left, top, right, bottom. */
const edges = (page: Page, selector: string): Promise<number[]> =>
  page.locator(selector).evaluate((node) => {
    // The locator is strict: a selector that matches two elements fails. That is why tests with
    // several boxes choose the last one or open a second page.
    const { left, top, right, bottom } = node.getBoundingClientRect()
    // Right and bottom are counted inwards from the opposite edges. On a screen 1000 wide, a box
    // from 300 to 1000 gives 300 at the left and 0 at the right. A negative number means that the
    // box sticks out of the screen.
    return [left, top, innerWidth - right, innerHeight - bottom].map(Math.round)
  })

/**
 * Computed colours have one notation, however the sheet writes them, so their strings can be
 * compared.
 */
const style = (page: Page, selector: string, name: 'color' | 'backgroundColor'): Promise<string> =>
  page.locator(selector).evaluate((node, property) => getComputedStyle(node)[property], name)

// Each row builds the name and the content of a command. Called without an argument it names no
// place, and called with one it puts the place where that kind of box expects it: position for a
// view, rect for a menu.
test.each([
  ['a box', (place?: string) => ['openView', { id: 'box', options: { mode: 'popup', position: place } }]],
  ['a menu', (rect?: string) => ['popup', { options: { type: 'menu', items: [{ title: 'Sì' }], rect } }]],
] as const)(
  '%s without an element beside it stands in the middle, or at the sides it names',
  async (_, ask) => {
    const page = await open([])
    const [id, { ...cnt }] = ask() as [string, { id?: string }]
    await run(page, id, { elements: [{ class: 'IonLabel', innerText: 'Dentro' }], cbId: 'q', ...cnt })
    const [left, top, right, bottom] = (await edges(page, '.popover-content')) as [
      number,
      number,
      number,
      number,
    ]
    // In the middle, opposite distances are equal. The sum of both differences may reach 3 pixels,
    // which allows for rounding.
    expect(Math.abs(left - right) + Math.abs(top - bottom)).toBeLessThan(4)
    // A box as wide as the screen would pass the check above as well.
    expect(left).toBeGreaterThan(0)

    // A second page, because the first box is still open and the selector would then match two.
    const corner = await open([])
    const [, named] = ask('bottomright') as [string, object]
    await run(corner, id, { elements: [{ class: 'IonLabel', innerText: 'Dentro' }], cbId: 'q', ...named })
    // Only right and bottom are compared, as left and top depend on the size of the content.
    expect((await edges(corner, '.popover-content')).slice(2)).toEqual([0, 0])
  },
)

test('what isn’t a menu stands beside the page, too, where there is room', async () => {
  const children = [
    { class: 'Container', id: 'side', innerText: 'Gli ordini' },
    { class: 'IonPage', id: 'main' },
  ]
  const page = await open([{ class: 'IonSplitPane', sidePaneMaxWidth: 300, children }], {
    viewport: { width: 1000, height: HEIGHT },
  })
  // The side pane takes its 300 pixels, so 700 remain to its right, and the main page begins
  // exactly where it ends.
  expect([await edges(page, '#side'), await edges(page, '#main')]).toEqual([
    [0, 0, 700, 0],
    [300, 0, 0, 0],
  ])
  // The same page is narrowed, which shows that the pane also goes when the window changes and not
  // only when it opens so.
  await page.setViewportSize({ width: WIDTH, height: HEIGHT })
  await page.locator('#side').waitFor({ state: 'hidden' })
})

test('a page in the frame of the app ends where the keyboard begins', async () => {
  const content = { class: 'IonContent', id: 'text' }
  const inner = { class: 'IonPage', children: [content] }
  const frame = { class: 'IonPage', children: [{ class: 'IonContent', children: [inner] }] }
  const page = await open([frame])
  // No real keyboard opens here, so the test sets the height that the sheet reads from this
  // property.
  await page.evaluate(() => fixture.client.root.style.setProperty('--keyboard-height', '300px'))
  // The inner page lies within the outer one. If both took the keyboard off their height, the
  // distance would be 600.
  expect((await edges(page, '#text')).at(-1)).toBe(300)
})

test('a page in a box fills the box, not the screen', async () => {
  const page = await open([])
  const elements = [
    { class: 'IonPage', id: 'page', children: [{ class: 'IonContent', innerText: 'Dentro' }] },
  ]
  const options = { mode: 'popup', width: 300, height: 400 }
  await run(page, 'openView', { id: 'box', options, elements })
  // Compared with the box itself, since a page that filled the screen would give four zeros.
  expect(await edges(page, '#page')).toEqual(await edges(page, '.popover-content'))
})

test('a menu beside the page leaves it most of the room, and needs no button', async () => {
  const bar = { class: 'IonNavBar', menuButton: true }
  const pane = {
    class: 'IonSplitPane',
    children: [{ class: 'IonMenu' }, { class: 'IonPage', id: 'page', children: [bar] }],
  }
  const page = await open([pane], { viewport: { width: 1200, height: HEIGHT } })
  // 336 of 1200 pixels are 28 percent, which leaves the page up to 864.
  expect((await edges(page, '#page'))[0]).toBe(336)
  // The bar asks for the button, yet it mustn’t be seen beside an open menu. This check doesn’t
  // wait, and is also false if there is no such element.
  expect(await page.locator('.bar-button-menutoggle').isVisible()).toBe(false)
})

test.each([
  ['the bar below a page', (page: object) => page],
  [
    'a row of tabs',
    (page: object) => ({
      class: 'IonTabs',
      placement: 'bottom',
      children: [{ class: 'IonTab', title: 'Casa', children: [page] }],
    }),
  ],
])('on a phone held sideways, %s leaves its room to the field that is typed in', async (_, around) => {
  // The fixed height makes it plain in the result whether the bar still takes room.
  const bar = { class: 'IonFooter', style: { height: '60px' } }
  const content = { class: 'IonContent', id: 'text', children: [{ class: 'IonInput', id: 'field' }] }
  const page = await open([around({ class: 'IonPage', children: [bar, content] })], {
    viewport: { width: HEIGHT, height: WIDTH },
  })
  // The field must have the focus before the keyboard is announced, as on a real phone.
  await page.locator('#field').focus()
  await page.evaluate(() => {
    const { root } = fixture.client
    root.classList.add('keyboard-open')
    root.style.setProperty('--keyboard-height', '250px')
  })
  // If the footer kept its 60 pixels, this would be 310, and of a screen 390 high only 80 would be
  // left for the text.
  expect((await edges(page, '#text')).at(-1)).toBe(250)
})

test('on Android, tabs stand below the bar of their page, also if it comes or grows later, or another page covers it', async () => {
  // The view around a page has an id of its own, with View at its end. The stack holds views, so
  // that is the id by which a page is removed below.
  const pageOf = (id: string, ...children: object[]): object => ({
    type: 'view',
    id: `${id}View`,
    elements: [{ class: 'IonPage', id, children }],
  })
  const stack = { class: 'IonNavController', id: 'stack', children: [pageOf('page')] }
  const tabs = [
    { class: 'IonTab', title: 'Casa', children: [stack] },
    { class: 'IonTab', title: 'Altro', children: [pageOf('other')] },
  ]
  const page = await open([{ class: 'IonTabs', id: 'tabs', children: tabs }])
  const bar = { class: 'IonHeader', id: 'bar', children: [{ class: 'IonToolbar' }] }
  // The distance from the lower edge of the last header to the top of the tabs. The header’s
  // fourth number counts from the bottom of the screen, so it is taken from HEIGHT to get a
  // position from the top. Zero means that they touch; a negative number, that the tabs cover the
  // header.
  const gap = async (): Promise<number> => {
    const parts = ['ion-header >> nth=-1', 'ion-tabbar'].map((part) => edges(page, part))
    const [header, buttons] = await Promise.all(parts)
    return buttons![1]! - (HEIGHT - header![3]!)
  }
  // First the page gets a bar, then this bar grows by a second row, and at last a new page with
  // its own bar covers the first. The order matters, as each step builds on the one before.
  for (const [obj, child, selectedPage] of [
    ['page', bar, 0],
    ['bar', { class: 'IonToolbar' }, 0],
    ['stack', pageOf('next', { ...bar, id: 'nextBar' }), 1],
  ] as const) {
    await page.evaluate(
      (commands) => fixture.run(commands),
      [
        { obj, id: 'insertBefore', cnt: { child } },
        { obj: 'stack', id: 'updateElement', cnt: { selectedPage } },
      ],
    )
    // The tabs may follow the header only some frames after the commands.
    await expect.poll(gap).toBe(0)
  }
  // Somebody turns the tabs on a page without a bar, and then leaves it.
  await page.evaluate(
    (child) =>
      fixture.run([
        { obj: 'stack', id: 'insertBefore', cnt: { child } },
        ...[1, 0].map((selectedPage) => ({ obj: 'tabs', id: 'updateElement', cnt: { selectedPage } })),
        { obj: 'stack', id: 'removeChild', cnt: { id: 'plainView' } },
      ]),
    pageOf('plain'),
  )
  // The page without a bar is gone, so the last header is again that of the page beneath it. Here
  // the place is read once, without polling.
  expect(await gap()).toBe(0)
})

test('where only a low window tells of a keyboard, the bar below the page leaves its room to the field, too', async () => {
  const bar = { class: 'IonFooter', style: { height: '60px' } }
  const content = { class: 'IonContent', id: 'text', children: [{ class: 'IonInput', id: 'field' }] }
  // Neither the class nor the height of a keyboard is set in this test: only the 130 pixels of the
  // window tell of it.
  const page = await open([{ class: 'IonPage', children: [bar, content] }], {
    viewport: { width: HEIGHT, height: 130 },
  })
  // Without a focused field, a low window alone doesn’t take the bar away. This also proves that
  // the 0 below comes from the focus.
  expect((await edges(page, '#text')).at(-1)).toBe(60)
  await page.locator('#field').focus()
  expect((await edges(page, '#text')).at(-1)).toBe(0)
})

test('choices end where the keyboard begins, also if it opens after them', async () => {
  // All nine names begin with the text typed below, so the list is long enough to reach into the
  // keyboard’s room.
  const list = Array.from({ length: 9 }, (_, v) => ({ v, n: `Via ${v}` }))
  const field = { class: 'IonAutoComplete', id: 'street', list }
  const page = await open([{ class: 'IonPage', children: [{ class: 'IonContent', children: [field] }] }])
  await page.locator('#street').fill('via')
  // The list must first reach lower than the coming keyboard’s upper edge; otherwise the last
  // check could pass though nothing had moved.
  expect((await edges(page, '[role=listbox]'))[3]).toBeLessThan(500)
  await page.evaluate(() => fixture.client.root.style.setProperty('--keyboard-height', '500px'))
  await expect.poll(async () => (await edges(page, '[role=listbox]'))[3]).toBe(500)
})

/** At the end of a narrow phone's page. */
async function openOnPhone(field: object): Promise<Page> {
  // 700 of the screen’s 844 pixels are filled, so the field comes to stand where keys or a
  // keyboard would cover it.
  const above = { class: 'IonText', innerText: 'Sopra', style: { display: 'block', height: '700px' } }
  const content = { class: 'IonContent', children: [above, { class: 'IonItem', children: [field] }] }
  const page = await open([{ class: 'IonPage', children: [content] }], {
    viewport: { width: 320, height: HEIGHT },
  })
  // Every property asked of the device now gets the same answer. It is set before the tests touch
  // the field, since they open its keys or wheels afterwards.
  await page.evaluate(() => Object.assign(fixture.device, { getProp: () => ({ deviceType: 'smartphone' }) }))
  return page
}

test('on a phone, number keys leave their field in sight', async () => {
  const page = await openOnPhone({ class: 'IonInput', id: 'count', numPad: 2 })
  await page.locator('#count').click()
  const [field, keys] = await Promise.all(['#count', '.num-keyboard-body'].map((part) => edges(page, part)))
  // Both sides count from the bottom of the screen: the room below the field must be at least as
  // high as the keys reach up.
  expect(field![3]).toBeGreaterThanOrEqual(HEIGHT - keys![1]!)
})

test('choices stay beside a field that its phone scrolls above the keyboard', async () => {
  const list = [{ v: 1, n: 'Via Roma' }]
  const page = await openOnPhone({ class: 'IonAutoComplete', id: 'street', openOnFocus: true, list })
  await page.locator('#street').click()
  // The height changes first and the scrolling follows three frames later, so choices that were
  // placed only once, at the first change, would be left behind.
  await page.evaluate(async () => {
    fixture.client.root.style.setProperty('--keyboard-height', '300px')
    // Browsers do so some frames later.
    for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame)
    document.querySelector('#street')!.scrollIntoView()
  })
  // Choices may stand below the field or above it, so the nearer pair of edges counts. Both boxes
  // are read in one call, or the page could scroll between them.
  const distance = (): Promise<number> =>
    page.evaluate(() => {
      const [choices, field] = ['[role=listbox]', '.item:has(#street)'].map((part) =>
        document.querySelector(part)!.getBoundingClientRect(),
      ) as [DOMRect, DOMRect]
      return Math.min(Math.abs(choices.top - field.bottom), Math.abs(choices.bottom - field.top))
    })
  await expect.poll(distance).toBeLessThan(2)
})

test.each([
  ['a date with its time', 'D MMMM YYYY HH:mm:ss', '100%'],
  ['a date in large letters', 'D MMMM YYYY', '200%'],
])('a phone shows all wheels of %s', async (_, displayFormat, fontSize) => {
  const page = await openOnPhone({ class: 'IonDateTime', id: 'date', displayFormat, usePicker: 2 })
  // Sizes that depend on the root’s letters double at 200%, while the screen stays 320 wide.
  await page.addStyleTag({ content: `:root { font-size: ${fontSize} }` })
  await page.locator('#date').click()
  // If neither the first column sticks out at the left nor the last at the right, those between
  // them are in sight as well.
  expect((await edges(page, '.picker-col:first-child'))[0]).toBeGreaterThanOrEqual(0)
  expect((await edges(page, '.picker-col:last-child'))[2]).toBeGreaterThanOrEqual(0)
})

test.each([
  [
    'the value of a field',
    { class: 'IonSelect', label: LONG, list: [{ v: 1, n: 'Sì' }], value: 1 },
    '.select-text',
  ],
  [
    'the button that takes a choice away',
    { class: 'IonSelect', multiple: true, useChips: true, list: [{ v: 1, n: LONG }], value: 1 },
    'ion-chip .button',
  ],
  ['the bar of a range', { class: 'IonRange', leftLabel: LONG }, '.range-slider'],
  [
    'the text beside a note',
    [
      { class: 'IonLabel', innerText: 'Data' },
      { class: 'IonNote', innerText: LONG },
    ],
    '.input-wrapper',
  ],
])('a long text leaves room for %s', async (_, elements, part) => {
  // A row may give one element or a list of them; flat() makes a list of both.
  const page = await open([{ class: 'IonItem', children: [elements].flat() }])
  const [left, , right] = (await edges(page, part)) as [number, number, number]
  // A part pushed out of the screen by the text would have a negative distance here.
  expect(right).toBeGreaterThanOrEqual(0)
  // What the two distances leave of the screen is the width of the part. It must be more than 40
  // pixels, so a part squeezed to a sliver fails.
  expect(WIDTH - left - right).toBeGreaterThan(40)
})

test('on an iPhone, a title is in the middle of its bar, but never under the buttons', async () => {
  const page = await open([])
  // This sheet comes on top of the one that open() has added, so its rules win where both are
  // equally specific.
  await page.addStyleTag({ content: iosSheet })
  await run(page, 'loadStyle', { theme: { ionPlatform: 'ios' } })
  const buttons = { class: 'IonButtons', children: [{ class: 'IonButton', label: 'Salva adesso' }] }
  const bar = (innerText: string): object => ({
    class: 'IonToolbar',
    children: [{ class: 'IonTitle', innerText }, buttons],
  })
  await run(page, 'openView', { id: 'bars', elements: [bar('Profilo'), bar(LONG)] })
  // Equal distances mean the middle of the screen, and one pixel is allowed for rounding. The
  // buttons stand on one side only, so a title centred in the remaining room would fail.
  const middle = async (): Promise<boolean> => {
    const [left, , right] = await edges(page, 'ion-toolbar:first-child .toolbar-title')
    return Math.abs(left! - right!) <= 1
  }
  await expect.poll(middle).toBe(true)
  const [title, button] = await Promise.all(
    ['.toolbar-title', 'ion-buttons'].map((part) => edges(page, `ion-toolbar:last-child ${part}`)),
  )
  // The right edge of the long title, counted from the left, may not pass the left edge of the
  // buttons.
  expect(WIDTH - title![2]!).toBeLessThanOrEqual(button![0]!)
})

test('the button of a toast and the choice that keys have reached can be seen', async () => {
  const page = await open([])
  await run(page, 'popup', { options: { type: 'toast', message: 'Salvato', showCloseButton: true } })
  // The message is readable on the toast’s ground, so a button of the same colour is too.
  expect(await style(page, '.toast-button', 'color')).toBe(await style(page, '.toast-message', 'color'))
  const inputs = ['Roma', 'Bari'].map((label) => ({ id: label, type: 'radio', label }))
  await run(page, 'popup', { options: { type: 'alert', canFilter: true, inputs }, cbId: 'q' })
  await page.keyboard.press('ArrowDown')
  const grounds = await Promise.all(
    ['Roma', 'Bari'].map((name) => style(page, `.alert-radio:has-text("${name}")`, 'backgroundColor')),
  )
  // The arrow key has reached one of the two choices, and its ground must differ from the other’s.
  // Which one it is doesn’t matter here.
  expect(new Set(grounds).size).toBe(2)
})

test.each([
  ['in the middle', {}],
  ['at a place', { rect: { left: 20, top: 500, width: 300 } }],
])(
  'while hundreds of choices come, a box %s stays as it is, with all its text and buttons',
  async (_, place) => {
    const page = await open([])
    const inputs = Array.from({ length: 300 }, (_, at) => ({
      id: `n${at}`,
      type: 'radio',
      label: `Via ${at}`,
    }))
    // Six sentences need several lines, so a box that shrank the message would cut some of them
    // off.
    const message = 'Scegli la via in cui abiti. '.repeat(6)
    const options = { type: 'alert', message, inputs, buttons: ['Annulla'], ...place }
    // All of this happens in one call inside the page. The first measurement follows the command
    // without a pause, before later frames can add more choices; from the test’s side, some of
    // them might already have come.
    const [first, last] = await page.evaluate(
      async (cnt) => {
        // For each part its top, its visible height and the height of its whole content.
        const parts = (): number[][] =>
          ['.alert-wrapper', '.alert-message', '.alert-button'].map((selector) => {
            const node = document.querySelector(selector)!
            const { top, height } = node.getBoundingClientRect()
            return [top, height, node.scrollHeight].map(Math.round)
          })
        fixture.run([{ id: 'popup', cnt }])
        const atFirst = parts()
        while (document.querySelectorAll('[role=radio]').length < 300)
          await new Promise(requestAnimationFrame)
        return [atFirst, parts()] as const
      },
      { options, cbId: 'q' },
    )
    expect(last).toEqual(first)
    // Of the message only the two heights are taken. They are equal when none of its text is cut
    // off.
    const [, [, seen, whole]] = first as [unknown, [number, number, number]]
    expect(seen).toBe(whole)
    expect((await edges(page, '.alert-button'))[3]).toBeGreaterThan(0)
  },
)

test('a question stands whole on a page that somebody has enlarged', async () => {
  // Enlarging a page leaves it fewer CSS pixels, which a small viewport imitates.
  const page = await open([], { viewport: { width: 206, height: 420 } })
  const inputs = [{ id: 'cash', type: 'radio', label: 'Contanti' }]
  await run(page, 'popup', { options: { type: 'alert', title: 'Pagamento', inputs }, cbId: 'q' })
  const [left, , right] = await edges(page, '.alert-wrapper')
  expect(Math.min(left!, right!)).toBeGreaterThan(0)
})

test('under more fields than the screen has room for, the buttons can be seen', async () => {
  const page = await open([], { viewport: { width: WIDTH, height: 400 } })
  const inputs = ['Nome', 'Cognome', 'Telefono', 'Via', 'Paese'].map((label) => ({ id: label, label }))
  await run(page, 'popup', { options: { type: 'alert', inputs, buttons: ['Ok'] }, cbId: 'q' })
  const [box, button] = [await edges(page, '.alert-wrapper'), await edges(page, '.alert-button')]
  // Both numbers count from the bottom of the screen, so the larger one is higher up: the button
  // ends inside the box and not below its edge.
  expect(button[3]).toBeGreaterThan(box[3]!)
})

test.each(['alert', 'actionsheet'])('an %s has all its buttons, however many', async (type) => {
  const page = await open([], { viewport: { width: HEIGHT, height: WIDTH } })
  const buttons = Array.from({ length: 12 }, (_, at) => `Tavolo ${at + 1}.`)
  await run(page, 'popup', { options: { type, title: 'Dove?', buttons }, cbId: 'q' })
  // After scrolling, the topmost element at the middle of the text must be the text itself or lie
  // within it. If something covers that point, or it is still outside the screen, the answer is
  // false.
  const canBeSeen = (name: string): Promise<boolean> =>
    page.getByText(name, { exact: true }).evaluate((label) => {
      label.scrollIntoView()
      const { x, y, width, height } = label.getBoundingClientRect()
      return label.contains(document.elementFromPoint(x + width / 2, y + height / 2))
    })
  for (const name of buttons) await expect.poll(() => canBeSeen(name)).toBe(true)
})

/** Draws a finger over the page. */
async function pull(
  page: Page,
  from: readonly [number, number],
  to: readonly [number, number],
): Promise<void> {
  // Touches are sent through the DevTools protocol, which Playwright offers for Chromium only.
  const finger = await page.context().newCDPSession(page)
  // The part is the share of the way done, from 0 to 1. From 100 to 390, a part of 0.25 gives
  // 172.5. Without a part there are no touch points, as the end of a touch requires.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', part?: number): Promise<unknown> => {
    const at = (axis: 0 | 1): number => from[axis] + (to[axis] - from[axis]) * part!
    return finger.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: part === undefined ? [] : [{ x: at(0), y: at(1) }],
    })
  }
  await touch('touchStart', 0)
  // Twenty small moves, so that the page sees a finger on its way and not a jump.
  for (let step = 1; step <= 20; step++) await touch('touchMove', step / 20)
  await touch('touchEnd')
}

test('a finger pulls the knob of a range to the end', async () => {
  const page = await open([{ class: 'IonRange', id: 'range', min: 0, max: 100, value: 0 }], {
    hasTouch: true,
  })
  const knob = (await page.locator('.range-knob-handle').boundingBox())!
  const [x, y] = [knob.x + knob.width / 2, knob.y + knob.height / 2]
  // The finger goes on to the edge of the screen, so the value must stop at the maximum of 100.
  await pull(page, [x, y], [WIDTH, y])
  await expect.poll(() => page.locator('.range-knob-handle').getAttribute('aria-valuenow')).toBe('100')
})

test('a finger that scrolls from the corner of a long text leaves its field as high as it is', async () => {
  const text = { class: 'IonInput', type: 'textarea', id: 'notes', style: { height: '120px' } }
  const page = await open([{ class: 'IonItem', children: [text] }], { hasTouch: true, isMobile: true })
  const field = page.locator('#notes')
  const { x, y, width, height } = (await field.boundingBox())!
  // Four pixels inside the lower right corner, where browsers put the handle that resizes a text
  // area. A finger that caught it would make the field up to 60 pixels lower.
  await pull(page, [x + width - 4, y + height - 4], [x + width - 4, y + height - 64])
  expect((await field.boundingBox())!.height).toBe(height)
})

test('with large letters, the icon of a row stands beside its text', async () => {
  const row = [
    { class: 'IonIcon', id: 'icon', icon: 'ion:star', itemLeft: true },
    { class: 'IonLabel', id: 'label', innerText: 'Via Roma' },
  ]
  const page = await open([{ class: 'IonItem', children: row }])
  // Twice the usual 16 pixels.
  await page.addStyleTag({ content: ':root { font-size: 32px }' })
  const [icon, label] = [(await edges(page, '#icon'))[0]!, (await edges(page, '#label'))[0]!]
  const size = await page.locator('#icon').evaluate((node) => parseFloat(getComputedStyle(node).fontSize))
  // An icon is about as wide as its letter size, so the text must begin farther from the icon’s
  // left edge than that.
  expect(label - icon).toBeGreaterThan(size)
})

test('pictures of the options behind a row are as small as icons', async () => {
  const options = { class: 'IonSwipe', id: 'options', commands: [{ v: 1, src: 'svg:star' }] }
  const page = await open([{ class: 'IonItem', children: [options] }])
  // The row must be open before measuring, as hidden options have no box.
  await page.evaluate(() => fixture.run([{ obj: 'options', id: 'show', cnt: { params: [true] } }]))
  expect((await page.locator('#options svg').boundingBox())!.width).toBe(24)
})

test('a row that is open makes room for other options, and closes without them', async () => {
  const commands = ['Elimina', 'Modifica', 'Altro'].map((n, v) => ({ n, v }))
  const options = { class: 'IonSwipe', id: 'options', commands: commands.slice(2) }
  const page = await open([{ class: 'IonItem', id: 'row', children: [options] }])
  await page.evaluate(() => fixture.run([{ obj: 'options', id: 'show', cnt: { params: [true] } }]))
  // The left edge of the first option minus the right edge of the row. With a row slid 90 pixels
  // to the left, both must be at 300.
  const gap = async (): Promise<number> => {
    const [row, first] = await Promise.all(
      ['#row', '#options button:first-child'].map((part) => edges(page, part)),
    )
    return first![0]! - (WIDTH - row![2]!)
  }
  // From one option to three and back to two: the open row must move both farther aside and back.
  for (const count of [1, 3, 2]) {
    await page.evaluate((cnt) => fixture.run([{ obj: 'options', id: 'updateElement', cnt }]), {
      commands: commands.slice(0, count),
    })
    await expect.poll(gap).toBe(0)
  }
  // Without options there is nothing to stay open for, so the row must return to its place.
  await page.evaluate(() => fixture.run([{ obj: 'row', id: 'removeChild', cnt: { id: 'options' } }]))
  await expect.poll(async () => (await edges(page, '#row'))[0]).toBe(0)
})

test('a box points to its element, with a whisker of the wanted size', async () => {
  const page = await open([{ class: 'IonButton', id: 'opener', label: 'Apri' }])
  const sizes: unknown[] = []
  // The first box names no size and gets the usual whisker. Both boxes stay open, so the last
  // match is always the one just opened.
  for (const [id, whiskerSize] of [['usual'], ['large', 28]] as const) {
    const options = { mode: 'popup', ref: { id: 'opener', whisker: true, whiskerSize } }
    await run(page, 'openView', { id, options, elements: [{ class: 'IonLabel', innerText: 'Dentro' }] })
    const pointer = page.locator('.popover-arrow').last()
    // The whisker gets its place after the box has opened; measured earlier, it could still be
    // elsewhere.
    await expect.poll(() => pointer.getAttribute('style')).toContain('left')
    const [top, bottom] = await page.evaluate(() =>
      ['.popover-content', '#opener'].map((selector, i) => {
        const { top, bottom } = [...document.querySelectorAll(selector)].at(-1)!.getBoundingClientRect()
        return i ? bottom : top
      }),
    )
    const { y, width, height } = (await pointer.boundingBox())!
    // The whisker begins where the button ends and ends where the box begins, without a gap or an
    // overlap.
    expect([y, y + height]).toEqual([bottom, top])
    sizes.push([width, height])
  }
  // A wanted size of 28 gives a whisker 40 wide and 20 high; as with the usual one, the width is
  // twice the height.
  expect(sizes).toEqual([
    [20, 10],
    [40, 20],
  ])
})

test.each(['left', 'right'])(
  'a whisker fills the room between an element and the box %s of it',
  async (side) => {
    // The margins leave 160 pixels at either side, enough for a box 100 wide and its whisker.
    const opener = { class: 'IonButton', id: 'opener', label: 'Apri', style: { margin: '200px 160px' } }
    const page = await open([opener])
    const options = { mode: 'popup', width: 100, ref: { id: 'opener', whisker: true, position: side } }
    await run(page, 'openView', { id: 'box', options, elements: [{ class: 'IonLabel', innerText: 'Sì' }] })
    await expect.poll(() => page.locator('.popover-arrow').getAttribute('style')).toContain('left')
    const [box, whisker, element] = await Promise.all(
      ['.popover-content', '.popover-arrow', '#opener'].map((selector) => edges(page, selector)),
    )
    // Ordered from left to right, so one comparison serves both sides.
    const [one, other] = side === 'left' ? [box!, element!] : [element!, box!]
    // The whisker’s left edge must meet the right edge of the left one, and its right edge the
    // left edge of the other.
    expect([whisker![0], whisker![2]]).toEqual([WIDTH - one[2]!, WIDTH - other[0]!])
  },
)

test('a menu for which neither side of its element has room can be seen whole', async () => {
  // On a screen 390 high, this leaves 160 pixels above the button and less than 230 below it.
  const opener = { class: 'IonButton', id: 'opener', label: 'Apri', style: { marginTop: '160px' } }
  const page = await open([opener], { viewport: { width: HEIGHT, height: WIDTH } })
  const items = ['Pizza', 'Pane', 'Torte', 'Fiori', 'Vino'].map((title) => ({ title }))
  await run(page, 'popup', { options: { type: 'menu', refObj: 'opener', items }, cbId: 'q' })
  // The smallest of the four distances is positive only if no side of the menu touches or leaves
  // the screen.
  await expect.poll(async () => Math.min(...(await edges(page, '.popover-content')))).toBeGreaterThan(0)
})

test('beside its field, a date with its time shows all its wheels', async () => {
  const field = { class: 'IonDateTime', id: 'date', displayFormat: 'D MMMM YYYY HH:mm', usePicker: 2 }
  const page = await open([{ class: 'IonItem', children: [field] }], {
    viewport: { width: 1000, height: HEIGHT },
  })
  await page.locator('#date').click()
  const [box, first, last] = await Promise.all(
    ['.picker-columns', '.picker-col:first-child', '.picker-col:last-child'].map((part) => edges(page, part)),
  )
  // The columns are compared with the box that holds them, not with the screen: on a wide screen a
  // wheel could be cut off by the box and still be within the window.
  expect(first![0]).toBeGreaterThanOrEqual(box![0]!)
  expect(last![2]).toBeGreaterThanOrEqual(box![2]!)
})

test('a box keeps its offset on an iPhone only if the app has asked for the whisker', async () => {
  const page = await open([{ class: 'IonButton', id: 'opener', label: 'Apri' }])
  const gaps: number[] = []
  for (const [ionPlatform, whisker] of [['md'], ['ios'], ['ios', true]] as const) {
    await run(page, 'loadStyle', { theme: { ionPlatform } })
    // Each box needs its own id, since the earlier ones stay open.
    const id = `${ionPlatform}-${whisker}`
    const options = { mode: 'popup', ref: { id: 'opener', whisker, offset: 30 } }
    await run(page, 'openView', { id, options, elements: [{ class: 'IonLabel', innerText: 'Dentro' }] })
    await expect.poll(() => page.locator('.popover-content').last().getAttribute('style')).toContain('top')
    gaps.push(
      await page.evaluate(() => {
        // The wrapper holds the box and, if there is one, its whisker. The higher of their tops
        // counts, so the gap is measured from the button to whatever comes first.
        const parts = [...document.querySelectorAll('.popover-wrapper')].at(-1)!.children
        const tops = [...parts].map((part) => part.getBoundingClientRect().top)
        return Math.min(...tops) - document.querySelector('#opener')!.getBoundingClientRect().bottom
      }),
    )
  }
  // With md the offset of 30 holds without a whisker. With ios it is dropped unless the whisker
  // was asked for.
  expect(gaps).toEqual([30, 0, 30])
})

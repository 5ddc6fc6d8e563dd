// Items that are swiped aside, and tabs.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest'
import type { Fixture } from '../base/widgets.fixture'
import { launchBrowser } from '../../../test/support/browser'
import { insert, openMobileWidgets, remove, update } from '../../../test/support/widgetsPage'

/**
 * Drives swiped rows, menus behind rows and tabs in a browser page, and checks both what is seen
 * there and which events are sent. One browser serves all the tests, while page is replaced
 * whenever a group or a test opens a new one. The tests of the first group share a page, so each
 * starts from the rows as the one before left them. Where speed matters, the events are made by
 * hand with their own times.
 */
declare const fixture: Fixture

let browser: Browser
let page: Page
beforeAll(async () => {
  browser = await launchBrowser()
})
afterAll(() => browser.close())

/**
 * Reads and empties the list inside the page in one step, so each call returns just what was sent
 * since the last one.
 */
const heard = (): Promise<unknown[]> =>
  page.evaluate(() => fixture.sent.splice(0).map(({ obj, id, content }) => [obj, id, content]))

describe('an item with options behind it', () => {
  // Fixed sizes make the distances predictable: two buttons of 50 pixels are the 100 by which an
  // open row is shifted.
  const STYLE = `ion-item-sliding { display: block; position: relative; width: 320px; overflow: hidden; user-select: none }
    .item { display: block; height: 52px } .active-slide .item { position: relative; z-index: 2; background: white }
    ion-item-options { position: absolute; top: 0; right: 0; display: none } .active-slide ion-item-options { display: flex }
    ion-item-options[side=left] { right: auto; left: 0 }
    ion-item-options .button { width: 50px; height: 52px; padding: 0; border: 0 }`
  // The label contains tags on purpose; the test of the sheet looks for them as plain text.
  const item = (id: string, ...options: object[]): object => ({
    class: 'IonItem',
    id,
    events: ['onClick'],
    children: [
      { class: 'IonLabel', id: `${id}-label`, innerText: `<b>${id}</b>` },
      { class: 'IonSwipe', id: `${id}-right`, events: ['onSwipeSelected'], commands: options },
    ],
  })
  const edit = { label: 'Modifica', code: 3 }
  // Written with the short keys, while the option above uses label and code; both forms must work.
  // Inside this group the name hides the imported remove function.
  const remove = { n: 'Elimina', v: 'x', s: 'danger default' }

  beforeAll(async () => {
    page = await openMobileWidgets(
      browser,
      [item('a', edit, { label: 'Altro', code: 4 }), item('b', edit, remove)],
      {
        stays: true,
        reducedMotion: 'reduce',
      },
    )
    await page.addStyleTag({ content: STYLE })
  })
  // A slide or a long press keeps clicks blocked for a while. A test that began during that time
  // would lose its own click.
  beforeEach(async () => {
    await expect.poll(() => page.evaluate(() => fixture.client.mainFrame.isClickPrevented())).toBe(false)
  })

  /** Slowly, so that the distance counts. The events carry their own times: the machine's speed plays no part. */
  function slide(id: string, ...way: number[]): Promise<void> {
    // The numbers in way are pixels from a starting point 280 into the row, which is 320 wide.
    // Negative ones lead to the left.
    return page.locator(`#${id}`).evaluate(async (node: HTMLElement, places) => {
      const { x, y } = node.getBoundingClientRect()
      let timeStamp = performance.now()
      const send = (type: string, at: number): void => {
        const place = { clientX: x + 280 + at, clientY: y + 26 }
        const event = new MouseEvent(type, { ...place, bubbles: true, cancelable: true })
        // An event's own timeStamp can't be assigned, so a property of the same name is laid over
        // it. Each event is 110 milliseconds after the last, whatever the real time.
        node.dispatchEvent(Object.defineProperty(event, 'timeStamp', { value: timeStamp }))
        timeStamp += 110
      }
      send('mousedown', 0)
      for (const at of places) send('mousemove', at)
      // Somebody looks before he lets go, and the browser takes that for a click.
      await new Promise((resolve) => setTimeout(resolve, 400))
      send('mouseup', places.at(-1)!)
      // Events made by hand don't lead to a click, so it is sent separately.
      node.click()
    }, way)
  }
  /** With a finger that stays for a while. */
  const press = (id: string): Promise<void> =>
    page.locator(`#${id}`).evaluate(async (node: HTMLElement) => {
      node.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
      await new Promise((resolve) => setTimeout(resolve, 400))
      node.dispatchEvent(new PointerEvent('pointerup', { bubbles: true }))
      // As after a slide, the click that a browser would add has to be sent here.
      node.click()
    })
  // The horizontal shift in pixels, negative to the left. A row without a transform gives 0.
  const place = (id: string): Promise<number> =>
    page.locator(`#${id}`).evaluate((node) => new DOMMatrix(getComputedStyle(node).transform).e)

  test('opens when it is slid far enough, and closes with a choice or a press elsewhere', async () => {
    // 45 pixels are too few, so the row springs back; the 60 of the next slide are enough, and it
    // then rests at the full width of its options.
    await slide('a', -20, -45)
    expect(await place('a')).toBe(0)
    await slide('a', -20, -60)
    expect(await place('a')).toBe(-100)
    await expect.poll(() => page.evaluate(() => fixture.client.mainFrame.isClickPrevented())).toBe(false)
    await press('b')
    expect(await place('a')).toBe(0)
    // The press only closes the open row. Row b asks for onClick, yet must not report one.
    expect(await heard()).toEqual([])
    // The command opens the row without a finger, so what follows doesn't depend on another slide.
    await page.evaluate(() => fixture.run([{ obj: 'a-right', id: 'show', cnt: { params: [true] } }]))
    expect(await place('a')).toBe(-100)
    await expect.poll(() => page.evaluate(() => fixture.client.mainFrame.isClickPrevented())).toBe(false)
    await page.getByRole('button', { name: 'Modifica' }).click()
    // The code was given as the number 3 and arrives as text.
    expect(await heard()).toEqual([['a-right', 'onSwipeSelected', '3']])
    expect(await place('a')).toBe(0)
  })

  test('takes its default option when it is slid all the way, unless the finger comes back', async () => {
    // The finger gets as far as 175 pixels but returns to 140 before it lets go, so the default
    // option must not be taken.
    await slide('b', -20, -170, -175, -140)
    expect(await heard()).toEqual([])
    // Closes the row, so that the next slide starts from its resting place.
    await page.evaluate(() => fixture.run([{ obj: 'b-right', id: 'show', cnt: { params: [false] } }]))
    await expect.poll(() => page.evaluate(() => fixture.client.mainFrame.isClickPrevented())).toBe(false)
    // The same way without coming back takes the option marked as default, and the row closes by
    // itself.
    await slide('b', -20, -170, -180, -190, -200)
    expect(await heard()).toEqual([['b-right', 'onSwipeSelected', 'x']])
    expect(await place('b')).toBe(0)
  })

  test('offers the same in a sheet after a long press', async () => {
    const { x, y } = (await page.locator('#b').boundingBox())!
    // The mouse stays still after it is pressed, as a movement would count as a slide.
    await page.mouse.move(x + 5, y + 5)
    await page.mouse.down()
    // The title shows the label's tags as they are written, so they were not taken for markup.
    await page.locator('.action-sheet-title').filter({ hasText: '<b>b</b>' }).waitFor()
    await page.mouse.up()
    // The long press blocks clicks as well; a choice made too early would be swallowed.
    await expect.poll(() => page.evaluate(() => fixture.client.mainFrame.isClickPrevented())).toBe(false)
    await page.locator('.action-sheet-destructive').click()
    expect(await heard()).toEqual([['b-right', 'onSwipeSelected', 'x']])
  })

  test('offers nothing to a finger of whose movement a busy phone tells late', async () => {
    await page.locator('#b').evaluate(async (node) => {
      const fire = (type: string, clientX: number): boolean =>
        node.dispatchEvent(new PointerEvent(type, { clientX, bubbles: true }))
      fire('pointerdown', 200)
      // This timer is set before the loop blocks the page, so the movement is told only once the
      // 700 milliseconds are over, together with whatever else fell due meanwhile.
      const told = new Promise((resolve) => {
        setTimeout(() => {
          fire('pointermove', 100)
          setTimeout(resolve, 100)
        }, 601)
      })
      const start = performance.now()
      // Empty on purpose: it keeps the page's only thread busy, so no timer can run.
      while (performance.now() - start < 700);
      await told
      fire('pointerup', 100)
    })
    // A movement of 100 pixels means that the finger was not resting, even if it is told late.
    expect(await page.locator('.action-sheet-title').count()).toBe(0)
  })
})

test('a hidden row with options behind it appears when it is shown', async () => {
  const swipe = { class: 'IonSwipe', id: 'swipe', commands: [{ label: 'Elimina' }] }
  const label = { class: 'IonLabel', id: 'label', innerText: 'Pane' }
  page = await openMobileWidgets(browser, [
    { class: 'IonItem', id: 'row', visible: false, children: [label, swipe] },
  ])
  expect(await page.getByText('Pane').isVisible()).toBe(false)
  // Only the row is named in the update. Whatever the options have put around it must become
  // visible too.
  await page.evaluate(() => fixture.run([{ obj: 'row', id: 'updateElement', cnt: { visible: true } }]))
  expect(await page.getByText('Pane').isVisible()).toBe(true)
})

test('a menu stands behind any row, and tells when it is opened and what was chosen', async () => {
  const menu = {
    class: 'SwipeMenu',
    id: 'menu',
    events: ['onSwipeSelected'],
    // A busy machine may hold the mouse still for so long before it moves.
    longPress: false,
    commands: [{ n: 'Togli', v: 5, src: 'svg:trash' }],
  }
  const row = { class: 'Container', id: 'row', innerText: 'Pane', children: [menu] }
  // The rows here are plain containers, which need another fixture than the one used by default.
  page = await openMobileWidgets(browser, [{ class: 'Container', id: 'list', children: [row] }], {
    fixture: 'client/widgets/others.fixture.ts',
    reducedMotion: 'reduce',
  })
  const { x, y, width } = (await page.locator('#row').boundingBox())!
  await page.mouse.move(x + width - 10, y + 5)
  await page.mouse.down()
  // The movement is split into five steps, so the menu sees a pull and not a single jump from edge
  // to edge.
  await page.mouse.move(x + 10, y + 5, { steps: 5 })
  await page.mouse.up()
  // Other fields of the change are left open; only the name and the value are compared.
  const changed = (value: boolean): unknown[] => [
    'menu',
    'chgProp',
    expect.objectContaining({ name: 'swipeMenuOpen', value }),
  ]
  expect(await heard()).toEqual([changed(true)])
  expect(await page.locator('ion-item-options use').getAttribute('href')).toBe('#trash')
  await expect.poll(() => page.evaluate(() => fixture.client.mainFrame.isClickPrevented())).toBe(false)
  await page.getByRole('button', { name: 'Togli' }).click()
  // The choice is told before the menu reports that it has closed. The value stays a number here.
  expect(await heard()).toEqual([['menu', 'onSwipeSelected', 5], changed(false)])
  const set = (cnt: object): Promise<void> =>
    page.evaluate((given) => fixture.run([{ obj: 'menu', id: 'updateElement', cnt: given }]), cnt)
  await set({ default: 'Togli' })
  // The default is named by its label and was set earlier. It must still hold when the list of
  // commands is replaced.
  await set({ commands: [{ n: 'Copia' }, { n: 'Togli', s: 'color: red' }] })
  expect(await page.locator('.button-expandable').allInnerTexts()).toEqual(['Togli'])
  await set({ commands: [{ n: 'Copia', src: 'ion:copy' }] })
  // The keyboard can't pull a row aside, so Enter offers the options in a sheet.
  await page.locator('#row').press('Enter')
  expect(await page.locator('.action-sheet-icon').getAttribute('class')).toContain('ion-md-copy')
  // The button behind the row may have the same name; the one in the sheet comes later in the
  // document.
  await page.getByRole('button', { name: 'Copia' }).last().click()
  // The menu has changed what surrounds the row's content. A child added afterwards must still end
  // up in the row.
  await insert(page, 'row', { class: 'Container', id: 'price', innerText: '2 €' }, 'menu')
  expect(await page.locator('#row').innerText()).toContain('2 €')
  await remove(page, 'list', 'row')
  // The wrapper was made for the row and must go with it.
  expect(await page.locator('ion-item-sliding').count()).toBe(0)
  await insert(page, 'list', { ...row, children: [{ ...menu, swipeMenuOpen: true }] })
  // A menu that is created open has its row shifted to the left from the start, beyond the edge of
  // the window.
  expect((await page.locator('#row').boundingBox())!.x).toBeLessThan(0)
  // One is open at a time.
  const next = { ...row, id: 'next', children: [{ ...menu, id: 'second', swipeMenuOpen: true }] }
  await insert(page, 'list', next)
  expect((await page.locator('#next').boundingBox())!.x).toBeLessThan(0)
  // Opening the second menu closes the first. The check is repeated because the row may take a
  // moment to return.
  await expect.poll(async () => (await page.locator('#row').boundingBox())!.x).toBeGreaterThanOrEqual(0)
})

describe('tabs', () => {
  // What is given in more replaces the usual settings of the same name, even the children.
  const tab = (id: string, more: object = {}): object => ({
    class: 'IonTab',
    id,
    title: id,
    children: [{ class: 'IonText', id: `${id}-text`, innerText: `Pagina ${id}` }],
    ...more,
  })
  // Hides every page but the chosen one. Searching by role skips hidden nodes, so the texts found
  // for tabpanel are those of the visible pages.
  const STYLE = 'ion-tab { display: none } ion-tab.show-tab { display: block }'

  test('are turned by a press or by keys, and tell so', async () => {
    page = await openMobileWidgets(browser, [
      {
        class: 'IonTabs',
        id: 'tabs',
        events: ['onChangePage'],
        children: [
          // Only tabs are counted.
          { class: 'IonText', innerText: 'Sopra' },
          tab('A'),
          tab('B', { events: ['onClick'], badge: '3' }),
          tab('C', { disabled: true }),
          tab('D'),
        ],
      },
    ])
    await page.addStyleTag({ content: STYLE })
    const shown = (): Promise<string[]> => page.getByRole('tabpanel').allInnerTexts()
    expect(await shown()).toEqual(['Pagina A'])
    await page.getByRole('tab', { name: 'B' }).click()
    expect(await shown()).toEqual(['Pagina B'])
    const change = expect.objectContaining({ name: 'selectedPage', value: 1 }) as object
    // The order matters: first the click on the tab, then the changed property, then the event
    // about the page.
    expect(await heard()).toEqual([
      ['B', 'onClick', expect.anything()],
      ['tabs', 'chgProp', change],
      ['tabs', 'onChangePage', { oldPage: 0, newPage: 1 }],
    ])
    // From B the arrow passes over C, which is disabled, and reaches D. Enter then chooses it.
    await page.keyboard.press('ArrowRight')
    await page.keyboard.press('Enter')
    expect(await shown()).toEqual(['Pagina D'])
    expect(await page.getByRole('tab', { selected: true }).allInnerTexts()).toEqual(['D'])
    // Both commands run in one batch, and the second removes the tab that is chosen at that time.
    await page.evaluate((child) => {
      fixture.run([
        { obj: 'tabs', id: 'insertBefore', cnt: { child, sib: 'A' } },
        { obj: 'tabs', id: 'removeChild', cnt: { id: 'D' } },
      ])
    }, tab('0'))
    // The badge is part of the tab's text, hence B3.
    await expect.poll(() => page.getByRole('tab').allInnerTexts()).toEqual(['0', 'A', 'B3', 'C'])
    await page.getByRole('tab', { name: 'B' }).click()
    // With A gone, B moves from index 2 to 1. It must stay chosen although its number changes.
    await remove(page, 'tabs', 'A')
    await expect.poll(() => page.getByRole('tab', { selected: true }).allInnerTexts()).toEqual(['B3'])
    expect(await shown()).toEqual(['Pagina B'])
    // Removes the rest, chosen tab included. The first tab added to the empty bar must then be
    // chosen without a press.
    for (const id of ['0', 'B', 'C']) await remove(page, 'tabs', id)
    await insert(page, 'tabs', tab('E'))
    expect(await page.getByRole('tab', { selected: true }).allInnerTexts()).toEqual(['E'])
  })

  test('count one that comes later, and show a page as soon as the chosen one has it, unless that is hidden', async () => {
    // A starts without a page of its own, while B has one from the beginning.
    const children = [{ class: 'IonTab', id: 'A', title: 'A' }, tab('B')]
    page = await openMobileWidgets(browser, [{ class: 'IonTabs', id: 'tabs', children }])
    await page.addStyleTag({ content: STYLE })
    // The page arrives after its tab was chosen and must appear without another press.
    await insert(page, 'A', { class: 'IonText', id: 'late', innerText: 'Pagina A' })
    await insert(page, 'tabs', tab('C'))
    expect(await page.getByRole('tabpanel').allInnerTexts()).toEqual(['Pagina A'])
    // The line that marks the chosen one has its width.
    const count = page.getByRole('tablist').evaluate((bar) => bar.style.getPropertyValue('--tabs'))
    // A style property is read as text. The tab inserted later has to be included.
    expect(await count).toBe('3')
    // Hiding the chosen tab takes its page away without showing another one instead.
    await update(page, 'A', { visible: false })
    expect(await page.getByRole('tabpanel').allInnerTexts()).toEqual([])
  })

  test('tell a change that is seen again at its end; one without a page leaves the last one', async () => {
    const animations = [{ trigger: 'change', type: 'slide', duration: 20, id: 'turn' }]
    const children = [tab('A'), tab('B'), { class: 'IonTab', id: 'C', title: 'C' }]
    const events = ['onChangePage', 'onEndAnimation']
    page = await openMobileWidgets(browser, [{ class: 'IonTabs', id: 'tabs', animations, events, children }])
    await page.addStyleTag({ content: STYLE })
    await page.getByRole('tab', { name: 'B' }).click()
    // Unlike heard, this leaves the list as it is, so the counts below run from the opening of the
    // page.
    const names = (): Promise<string[]> => page.evaluate(() => fixture.sent.map(({ id }) => id))
    const change = ['chgProp', 'onChangePage']
    // The pair is sent when the page begins to turn and again when it has turned, followed by the
    // end of the animation.
    await expect.poll(names).toEqual([...change, ...change, 'onEndAnimation'])
    await page.evaluate(() => fixture.run([{ obj: 'tabs', id: 'updateElement', cnt: { selectedPage: 2 } }]))
    // C has no page, so that of B stays in view although C is marked as chosen.
    expect(await page.getByRole('tabpanel').allInnerTexts()).toEqual(['Pagina B'])
    expect(await page.getByRole('tab', { selected: true }).allInnerTexts()).toEqual(['C'])
    // Still the five from before: a selection made by a command adds no events of its own here.
    expect(await names()).toHaveLength(5)
  })

  // Each row gives the part of the width that the finger covers, the milliseconds it takes and the
  // page that must remain. Speed turns the page in the first case, distance in the last; the
  // second has neither.
  test.each([
    ['a short flick', 0.15, 150, 'Pagina B'],
    ['a slow drag that ends before the middle', 0.4, 4000, 'Pagina A'],
    ['a slow drag over the middle', 0.6, 4000, 'Pagina B'],
  ])('after %s the right page stays', async (_what, part, duration, last) => {
    const animations = [{ trigger: 'swipe', type: 'slide' }]
    // A finger passes over the tabs that nobody can press.
    const closed = [tab('C', { visible: false }), tab('D', { disabled: true })]
    const children = [{ class: 'IonText', innerText: 'Sopra' }, tab('A'), ...closed, tab('B')]
    page = await openMobileWidgets(browser, [{ class: 'IonTabs', id: 'tabs', animations, children }])
    await page.addStyleTag({ content: STYLE })
    const arriving = await page.evaluate(
      ([way, time]) => {
        const pages = document.querySelector('.tab-pages')!
        const width = pages.clientWidth
        const fire = (type: string, at: number): void => {
          // The finger starts at the right edge and moves left. With a width of 400 and a part of
          // 0.4 it ends at 240.
          const event = new MouseEvent(type, {
            clientX: width - at * way * width,
            clientY: 50,
            bubbles: true,
          })
          // The times are made up, so a drag of 4000 milliseconds is slow for the widget but not
          // for the test.
          Object.defineProperty(event, 'timeStamp', { value: 1000 + at * time })
          pages.dispatchEvent(event)
        }
        fire('mousedown', 0)
        // A hundred small steps give an even speed up to the release.
        for (let step = 1; step <= 100; step++) fire('mousemove', step / 100)
        // Read before the finger lets go: the neighbouring page has to be visible during the drag,
        // even if it doesn't stay. It is B, because the tabs between are hidden or disabled.
        const seen = document.getElementById('B')!.checkVisibility()
        fire('mouseup', 1)
        return seen
      },
      [part, duration] as const,
    )
    expect(arriving).toBe(true)
    // Repeated until the pages have come to rest, as two may be visible while they turn.
    await expect.poll(() => page.getByRole('tabpanel').allInnerTexts()).toEqual([last])
  })
})

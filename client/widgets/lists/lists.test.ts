// People put a list in order with the mouse or the keyboard, and slide over an index.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../../../test/support/browser'
import { call, insert, openWidgets, told, update } from '../../../test/support/widgetsPage'
import type { Fixture } from '../base/widgets.fixture'

/**
 * Exists only in the page. The functions given to `evaluate` run there, so they can use it, but
 * the code around them can't.
 */
declare const fixture: Fixture

let browser: Browser
// The tests share one browser, and each opens its own page in it, so no list or report is left
// over from the test before.
beforeAll(async () => {
  browser = await launchBrowser()
})
afterAll(() => browser.close())

/**
 * A row 50 pixels high, on which the distances in the tests below rest. The ids of its text and
 * its handle are made from its name.
 */
const row = (name: string): object => ({
  class: 'Container',
  id: name,
  style: { height: '50px', display: 'flex' },
  children: [
    { class: 'Container', id: `${name}-text`, innerText: name },
    { class: 'ListSorter', id: `${name}-handle`, src: 'svg:lines', events: ['onReorder'] },
  ],
})

async function openList(): Promise<Page> {
  // As that of a data map, whose arrows choose the current row.
  const events = ['onNavigate']
  const list = { class: 'Container', id: 'list', events, children: ['pane', 'latte', 'uova'].map(row) }
  return openWidgets(browser, [list], { fixture: 'client/widgets/others.fixture.ts' })
}

const order = (page: Page): Promise<string[]> =>
  page.locator('#list > *').evaluateAll((nodes) => nodes.map(({ id }) => id))
/**
 * Takes the reports out of the page, so each call gives only those since the last one. The content
 * is spread beside `obj` and `bc` to keep the expectations flat.
 */
const reports = (page: Page): Promise<unknown[]> =>
  page.evaluate(() =>
    fixture.sent.splice(0).map(({ obj, content, bc }) => ({ obj, bc, ...(content as object) })),
  )

test('a row goes where it is dragged, and the other clients put it there, too', async () => {
  const page = await openList()
  const at = async (id: string) => (await page.locator(id).boundingBox())!
  const [handle, last] = [await at('#pane-handle'), await at('#uova')]
  await page.mouse.move(handle.x + 10, handle.y + 10)
  await page.mouse.down()
  await expect
    .poll(async () => {
      // The rows make way while somebody drags, not when he arrives.
      await page.mouse.move(last.x + 20, last.y + 30)
      await page.mouse.move(last.x + 20, last.y + 45)
      return order(page)
    })
    .toEqual(['latte', 'uova', 'pane'])
  await page.mouse.up()
  // The row was first and is now last of three. No row follows it, so the id of the next one is
  // empty.
  const place = { newIndex: 2, originalIndex: 0, nextElementID: '' }
  const report = { obj: 'pane-handle', bc: true, ...place }
  expect(await reports(page)).toMatchObject([report])
  // The order is now latte, uova, pane. The arrow takes uova from 1 to 0, and latte comes after
  // it.
  await page.locator('#uova-handle').press('ArrowUp')
  expect(await reports(page)).toMatchObject([{ newIndex: 0, originalIndex: 1, nextElementID: 'latte' }])
  // The report of another client: its `clid` isn't the id of this one, so `onReorder` moves the
  // row. Pane goes from the end to place 0.
  await page.evaluate(() =>
    fixture.run([{ obj: 'pane-handle', id: 'onReorder', cnt: { newIndex: 0, clid: 'other' } }]),
  )
  expect(await order(page)).toEqual(['pane', 'uova', 'latte'])
  // A move that came from another client isn't reported again. Otherwise the clients would send it
  // to each other without end.
  expect(await reports(page)).toEqual([])
})

// Both commands arrive while the mouse button is down. The first calls `cancel` of the handle,
// which puts pane back before latte. The second takes the dragged row itself away, so only the
// other two may remain.
test.each([
  ['the app ends the drag', 'pane-handle', 'cancel', undefined, ['pane', 'latte', 'uova']],
  ['the app removes the row', 'list', 'removeChild', { id: 'pane' }, ['latte', 'uova']],
])('a row that is dragged leaves the finger when %s', async (_when, obj, id, cnt, wanted) => {
  const page = await openList()
  // An error thrown in the page wouldn't fail the test by itself. They are gathered here and must
  // be none at the end.
  const failures: Error[] = []
  page.on('pageerror', (error) => failures.push(error))
  const at = async (id: string) => (await page.locator(id).boundingBox())!
  const [handle, next] = [await at('#pane-handle'), await at('#latte')]
  await page.mouse.move(handle.x + 10, handle.y + 10)
  await page.mouse.down()
  const drag = async (): Promise<string[]> => {
    for (const way of [30, 45]) await page.mouse.move(next.x + 20, next.y + way)
    return order(page)
  }
  // The drag must really have begun and moved the row before the command comes, or the test would
  // pass without showing anything.
  await expect.poll(drag).toEqual(['latte', 'pane', 'uova'])
  await page.evaluate((command) => fixture.run([command]), { obj, id, cnt })
  // The mouse goes on moving with its button down, and the row must no longer follow it.
  expect(await drag()).toEqual(wanted)
  await page.mouse.move(next.x + 20, next.y + 80, { steps: 4 })
  await page.mouse.up()
  expect(await order(page)).toEqual(wanted)
  // A drag that was ended this way is no choice of the user, so letting go of the button reports
  // nothing.
  expect(await reports(page)).toEqual([])
  expect(failures).toEqual([])
})

test('a finger drags a row by its handle at once, and one without a handle after it has rested there', async () => {
  const list = { class: 'Container', id: 'list', children: ['pane', 'latte', 'uova'].map(row) }
  const page = await openWidgets(browser, [list], {
    fixture: 'client/widgets/others.fixture.ts',
    hasTouch: true,
    userAgent: 'Android Chrome',
  })
  // Hiding the handle marks its whole row as one that can be dragged. The other two rows keep
  // their handles.
  await update(page, 'uova-handle', { showIcon: false })
  // Playwright's own touchscreen can only tap. Touches that move have to be sent through the
  // browser's protocol.
  const finger = await page.context().newCDPSession(page)
  const drag = async (id: string, down: number, wanted: string[], rests = false): Promise<void> => {
    const { x, y } = (await page.locator(id).boundingBox())!
    // Each number is the finger's distance in pixels from where it came down. With none, as at
    // `touchEnd`, the list of touches is empty: no finger is left on the screen.
    const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...ways: number[]): Promise<unknown> =>
      finger.send('Input.dispatchTouchEvent', {
        type,
        touchPoints: ways.map((way) => ({ x: x + 9, y: y + 9 + way })),
      })
    await touch('touchStart', 0)
    if (rests) {
      // Fingers tremble.
      await touch('touchMove', 3)
      // The library sets this class when the delay is over and the row is held. The 3 pixels
      // before it are less than the 8 that would count as scrolling.
      await page.locator('.sortable-chosen').waitFor()
    }
    // Ten equal steps, as of a real finger: for a way of 50 pixels they are at 5, 10 and so on up
    // to 50.
    for (let part = 1; part <= 10; part++) await touch('touchMove', (part * down) / 10)
    // The rows make way some moments after the finger has come. What it holds is drawn behind them.
    await expect.poll(async () => (await order(page)).slice(0, 3)).toEqual(wanted)
    await touch('touchEnd')
    expect(await order(page)).toEqual(wanted)
  }
  await drag('#pane-handle', 50, ['latte', 'pane', 'uova'])
  // One row up from the end, uova changes places with pane, which the first drag has put in the
  // middle.
  await drag('#uova', -50, ['latte', 'uova', 'pane'], true)
})

test('rows that can be dragged anywhere stay where they are while the app hides their handles', async () => {
  const page = await openList()
  const drag = async (wanted: string[]): Promise<void> => {
    const { x, y } = (await page.locator('#uova').boundingBox())!
    await page.mouse.move(x + 5, y + 25)
    await page.mouse.down()
    await page.mouse.move(x + 5, y - 40, { steps: 10 })
    await expect
      .poll(async () => {
        // The library only looks for a new place when the pointer moves, so each try goes back and
        // forth by 5 pixels.
        for (const way of [-35, -40]) await page.mouse.move(x + 5, y + way)
        return order(page)
      })
      .toEqual(wanted)
    await page.mouse.up()
    expect(await order(page)).toEqual(wanted)
  }
  // Without its icon the row could be dragged from anywhere, but a handle that isn't visible makes
  // the filter refuse it. So the same drag first changes nothing, and works once `visible` is true
  // again.
  await update(page, 'uova-handle', { showIcon: false, visible: false })
  await drag(['pane', 'latte', 'uova'])
  await update(page, 'uova-handle', { visible: true })
  await drag(['pane', 'uova', 'latte'])
})

test('a row of a long list tells its place among all rows, and waits there for its new number', async () => {
  // Only four of the 1000 rows are there. Their place among the children, 0 to 3, differs from
  // their number, so a report that used the wrong one would show.
  const children = [500, 501, 502, 503].map((rownum) => ({ ...row(`r${rownum}`), rownum }))
  const list = { class: 'Container', id: 'list', rowCount: 1000, style: { height: '300px' }, children }
  const page = await openWidgets(browser, [list], { fixture: 'client/widgets/others.fixture.ts' })
  await page.locator('.window-scroller').waitFor({ state: 'attached' })
  // Such a list may also send events of its own, for instance about scrolling. Only the reports of
  // a move have a new index.
  const moves = async (): Promise<unknown[]> =>
    (await reports(page)).filter((one) => 'newIndex' in (one as object))
  await page.locator('#r502-handle').press('ArrowDown')
  // Row 504 would come next, but the list doesn't have it, so its id is empty.
  expect(await moves()).toMatchObject([{ newIndex: 503, originalIndex: 502, nextElementID: '' }])
  // Rows are 50 pixels high and stand where their number says, so this brings row 500 to the top
  // of the list.
  await page.locator('#list').evaluate((node) => (node.scrollTop = 500 * 50))
  const [from, to] = [
    await page.locator('#r502-handle').boundingBox(),
    await page.locator('#r500').boundingBox(),
  ]
  await page.mouse.move(from!.x + 10, from!.y + 10)
  await page.mouse.down()
  // Up by two rows. The middle of the dragged row is then over row 500, whose number becomes the
  // new one. For a move upwards, the row that was there is also the next.
  await page.mouse.move(from!.x + 10, to!.y + 10, { steps: 4 })
  await page.mouse.up()
  expect(await moves()).toMatchObject([{ newIndex: 500, originalIndex: 502, nextElementID: 'r500' }])
  // When the drag ends, the row loses its shift and is back in its old place, as no new number has
  // come.
  expect((await page.locator('#r502-handle').boundingBox())!.y).toBe(from!.y)
})

test('a row of a long list without a handle is dragged by a finger that has rested on it, and scrolls under others', async () => {
  const children = [0, 1, 2, 3, 4, 5].map((rownum) => ({
    ...row(`r${rownum}`),
    rownum,
    children: [{ class: 'ListSorter', id: `r${rownum}-handle`, showIcon: false }],
  }))
  const list = { class: 'Container', id: 'list', style: { height: '250px' }, children }
  const page = await openWidgets(browser, [list], {
    fixture: 'client/widgets/others.fixture.ts',
    hasTouch: true,
  })
  // The application side tells it with the first rows.
  await update(page, 'list', { rowCount: 1000 })
  await page.locator('.window-scroller').waitFor({ state: 'attached' })
  const fingers = await page.context().newCDPSession(page)
  const drag = async (rest: number): Promise<unknown[]> => {
    // However slow the machine, the finger rests so long and no longer.
    let time = Date.now()
    // Each touch carries a time of its own, one millisecond after the last. The browser then
    // reckons the speed of the finger from these and not from how fast the test runs.
    const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...places: number[]): Promise<unknown> =>
      fingers.send('Input.dispatchTouchEvent', {
        type,
        touchPoints: places.map((y) => ({ x: 60, y })),
        timestamp: time++ / 1000,
      })
    await touch('touchStart', 175)
    // The page's own timer for the rest runs in real time, so the test has to wait as well as move
    // its clock on.
    await page.waitForTimeout(rest)
    time += rest
    // From 175 to 75 the finger goes up 100 pixels, which is two rows. The middle of row 3, at
    // 175, comes to 75, within row 1.
    for (let y = 170; y >= 75; y -= 5) await touch('touchMove', y)
    await touch('touchEnd')
    return (await reports(page)).filter((one) => 'newIndex' in (one as object))
  }
  expect(await drag(400)).toMatchObject([{ obj: 'r3-handle', newIndex: 1, originalIndex: 3 }])
  expect(await page.locator('#list').evaluate((node) => node.scrollTop)).toBe(0)
  // A finger that moves at once drags no row. The list scrolls instead, which the next line waits
  // for.
  expect(await drag(0)).toEqual([])
  await expect.poll(() => page.locator('#list').evaluate((node) => node.scrollTop)).toBeGreaterThan(50)
})

test('whoever slides over an index chooses what is under his finger when he lifts it', async () => {
  const index = {
    class: 'IndexScrollbar',
    id: 'index',
    minValue: 'A',
    maxValue: 'D',
    style: { flexDirection: 'column', width: '30px', height: '200px' },
    events: ['onChange'],
  }
  const page = await openWidgets(browser, [index], { fixture: 'client/widgets/others.fixture.ts' })
  const place = (letter: string) => page.getByRole('option', { name: letter }).boundingBox()
  const [a, c] = [await place('A'), await place('C')]
  await page.mouse.move(a!.x + 5, a!.y + 5)
  await page.mouse.down()
  // The mouse ends 200 pixels to the right of C, far outside the bar of 30 pixels. Only its height
  // chooses the entry.
  await page.mouse.move(c!.x + 200, c!.y + 5, { steps: 5 })
  // The widget asks only for `onChange`, so nothing is sent while the mouse button is still down.
  expect(await told(page)).toEqual([])
  await page.mouse.up()
  // The value comes before the event, so that whoever handles the event already finds the new
  // value.
  expect(await told(page)).toEqual([['index.value', 'C'], 'index onChange'])
  expect(await page.getByRole('option', { selected: true }).textContent()).toBe('C')
})

test('content that is pulled down far enough is asked for anew, once', async () => {
  const content = {
    class: 'ScrollContainer',
    id: 'scroll',
    style: { height: '300px' },
    snap: true,
    events: ['onPullRefresh'],
    children: [
      { class: 'Container', id: 'wait', className: 'pulltemplate', innerText: 'Aggiorno' },
      ...['uno', 'due', 'tre'].map((id) => ({
        class: 'Container',
        id,
        innerText: id,
        style: { height: '300px' },
      })),
    ],
  }
  const page = await openWidgets(browser, [content], { fixture: 'client/widgets/others.fixture.ts' })
  const pull = async (way: number): Promise<void> => {
    await page.mouse.move(100, 50)
    await page.mouse.down()
    await page.mouse.move(100, 50 + way, { steps: 5 })
    await page.mouse.up()
  }
  // Too short a pull asks for nothing. The one of 120 pixels is far enough.
  await pull(40)
  expect(await told(page)).toEqual([])
  await pull(120)
  await page.getByText('Aggiorno').waitFor()
  const place = (): Promise<string> =>
    page.locator('.scroll-container__view').evaluate((node) => node.style.translate)
  const before = await place()
  // A second pull while the first is still being answered must neither send the event again nor
  // move the content.
  await pull(120)
  expect(await told(page)).toEqual(['scroll onPullRefresh'])
  expect(await place()).toBe(before)
  await call(page, 'scroll', 'hidePullTemplate')
  await page.getByText('Aggiorno').waitFor({ state: 'hidden' })
  await call(page, 'scroll', 'nextPage')
  await expect.poll(async () => (await page.getByText('due').boundingBox())!.y).toBeLessThan(20)
  // Two pages of 300 pixels, which brings the third to the top.
  await update(page, 'scroll', { scrollTop: 600 })
  expect((await page.getByText('tre').boundingBox())!.y).toBeLessThan(20)
})

test('small pages are turned one by one, and a template above them stays out of sight', async () => {
  const card = (id: string): object => ({
    class: 'Container',
    id,
    className: 'card',
    innerText: id,
    style: { height: '120px' },
  })
  const search = { class: 'Container', id: 'search', className: 'revealtemplate', innerText: 'Cerca' }
  const content = {
    class: 'ScrollContainer',
    id: 'scroll',
    style: { height: '300px' },
    snap: '.card',
    children: [search, card('uno'), card('due')],
  }
  const page = await openWidgets(browser, [content], { fixture: 'client/widgets/others.fixture.ts' })
  const top = async (id: string): Promise<number> => (await page.locator(`#${id}`).boundingBox())!.y
  await expect.poll(() => top('uno')).toBe(0)
  // These cards come after the container was built, and must count as pages too. With only two of
  // 120 pixels, the content would be too short to bring the second to the top of 300.
  for (const id of ['tre', 'quattro', 'cinque', 'sei']) await insert(page, 'scroll', card(id))
  // Each call goes on by one card of 120 pixels, though more than two fit in the container.
  for (const id of ['due', 'tre']) {
    await call(page, 'scroll', 'nextPage')
    await expect.poll(() => top(id)).toBe(0)
  }
})

test('a template above the content stays out of sight on a tab that is opened later', async () => {
  const text = (id: string, className = ''): object => ({ class: 'Container', id, className, innerText: id })
  const content = {
    class: 'ScrollContainer',
    id: 'scroll',
    style: { height: '300px' },
    children: [text('Cerca', 'revealtemplate'), text('Pane')],
  }
  // In a hidden tab nothing has a height, so the container can't know at first how far to scroll
  // past its template.
  const tab = { class: 'Container', id: 'tab', style: { display: 'none' }, children: [content] }
  const page = await openWidgets(browser, [tab], { fixture: 'client/widgets/others.fixture.ts' })
  await update(page, 'tab', { style: { display: '' } })
  await expect.poll(async () => (await page.locator('#Pane').boundingBox())?.y).toBe(0)
})

test('a long list begins below such a template, and keeps its rows whatever layout it is given', async () => {
  const list = {
    class: 'ScrollContainer',
    id: 'scroll',
    layout: 'table',
    rowCount: 1000,
    style: { height: '300px' },
    children: [{ class: 'Container', id: 'search', className: 'revealtemplate', style: { height: '40px' } }],
  }
  const page = await openWidgets(browser, [list], { fixture: 'client/widgets/others.fixture.ts' })
  const first = async (): Promise<number | undefined> => (await page.locator('#r0').boundingBox())?.y
  await page.locator('.window-list').waitFor()
  // Row 7 comes before row 6, which is then inserted in front of it, so the list can't count on
  // getting its rows in order.
  for (const rownum of [0, 1, 2, 3, 4, 5, 7, 6])
    await insert(page, 'scroll', { ...row(`r${rownum}`), rownum }, rownum === 6 ? 'r7' : undefined)
  await expect.poll(first).toBe(0)
  await call(page, 'scroll', 'showRevealTemplate')
  // The first row makes way for the template, which is 40 pixels high.
  await expect.poll(first).toBe(40)
})

test('a long list in such a container tells how far it is scrolled, and asks for its rows', async () => {
  const children = Array.from({ length: 10 }, (_, rownum) => ({ ...row(`r${rownum}`), rownum }))
  const list = {
    class: 'ScrollContainer',
    id: 'scroll',
    rowCount: 1000,
    style: { height: '300px' },
    events: ['onScroll'],
    children,
  }
  const page = await openWidgets(browser, [list], { fixture: 'client/widgets/others.fixture.ts' })
  await page.locator('.window-scroller').waitFor({ state: 'attached' })
  // Takes away what was sent while the page opened, so that only the answers to the wheel are
  // left.
  await told(page)
  await page.mouse.move(100, 100)
  // With rows of 50 pixels, this leads to about row 100, far beyond the ten that the list has.
  await page.mouse.wheel(0, 5000)
  const heard: unknown[] = []
  await expect
    .poll(async () => heard.push(...(await told(page))) && heard)
    .toEqual(
      expect.arrayContaining([['scroll.scrollTop', 5000], 'scroll onScroll', 'scroll onMissingRecord']),
    )
})

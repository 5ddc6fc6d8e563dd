// A list with elements for some of its rows, as Chromium shows it. The test answers its requests.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../../../../test/support/browser'
import { openWidgets, update } from '../../../../test/support/widgetsPage'
import type * as WidgetsFixture from '../widgets.fixture'

/**
 * This name exists only in the page. The functions given to `evaluate` run there and can use it,
 * but the test's own code outside of them can't.
 */
declare const fixture: WidgetsFixture.Fixture

let browser: Browser
beforeAll(async () => {
  browser = await launchBrowser()
})
afterAll(() => browser.close())

const size = (width: string, height: string): object => ({ style: { width, height } })
const row = (rownum: number, more: object = {}): object => ({
  id: `r${rownum}`,
  c: 'Container',
  rownum,
  ...more,
})

/**
 * The constructor of `ListWindow` adds the node with this class, so waiting for it shows that the
 * rows are in a window. It comes also for a hidden list, which has measured nothing by then.
 */
async function open(list: object, rows: object[]): Promise<Page> {
  const children = rows
  const page = await openWidgets(browser, [{ id: 'list', c: 'Container', ...list, children }])
  await page.waitForFunction(() => document.querySelector('.window-scroller'))
  return page
}

/** What the list has asked for since the last call. */
async function requests(page: Page): Promise<unknown[]> {
  // A frame's callbacks run before its layout, and the `ResizeObserver` after it. The timeout set
  // in the frame therefore ends when the list has measured its rows and the microtask of `resize`
  // has asked.
  await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve))))
  return page.evaluate(() =>
    fixture.sent.splice(0).flatMap(({ id, content }) => (id === 'onMissingRecord' ? [content] : [])),
  )
}

/**
 * Counts from the list's own corner, so the numbers match `translate` only as long as the list
 * isn't scrolled.
 */
const placeOf = (page: Page, id: string): Promise<number[]> =>
  page.evaluate((wanted) => {
    const [list, node] = ['list', wanted].map((each) =>
      document.getElementById(each)!.getBoundingClientRect(),
    )
    return [node!.left - list!.left, node!.top - list!.top]
  }, id)

test('a list learns from its first row how big all are, also when it is shown later, and asks for others', async () => {
  const rows = [row(0, size('', '48px')), row(1, size('', '48px'))]
  const page = await open({ rowCount: 1000, d: false, ...size('320px', '480px') }, rows)
  expect(await requests(page)).toEqual([])
  await page.evaluate(() => fixture.run([{ obj: 'list', id: 'updateElement', cnt: { visible: true } }]))
  // Ten rows of 48 pixels fill 480. The margin is 1.33 screens, rounded down to 13 rows, so the
  // range ends at 10 + 13 = 23. Its start would be -13 and is held at 0.
  expect(await requests(page)).toEqual([{ start: 0, end: 23 }])
  expect(await placeOf(page, 'r1')).toEqual([0, 48])
  for (const [top, asked] of [
    [96, []],
    [240, [{ start: 0, end: 28 }]],
  ] as const) {
    // A fast list asks for more.
    await page.waitForTimeout(350)
    // The pause is longer than `RESTS`, so the speed counts as 0. At 96 the wanted end is 25, only
    // 2 beyond the 23 asked for, and the patience is 4 rows. At 240 it is 28, which is 5 more, so
    // the list asks.
    await page.evaluate((to) => (document.getElementById('list')!.scrollTop = to), top)
    expect(await requests(page)).toEqual(asked)
  }
  // Another renderer of the session has scrolled. On its smaller screen the last rows may come first.
  for (const [firstRec, top] of [
    [500, 24_000],
    [995, 47_520],
  ] as const) {
    // Row 995 would stand at 47,760, but the list ends at 48,000 - 480 = 47,520, with row 990
    // first. `follow` notes the row that really stands there, and `ask` is silent for it.
    await page.evaluate((cnt) => fixture.run([{ obj: 'list', id: 'updateElement', cnt }]), { firstRec })
    expect(await requests(page)).toEqual([])
    expect(await page.evaluate(() => document.getElementById('list')!.scrollTop)).toBe(top)
  }
})

test('a list that another renderer scrolls asks for nothing, also when somebody has just scrolled it here', async () => {
  const rows = [row(0, size('', '48px')), row(1, size('', '48px'))]
  const page = await open({ rowCount: 1000, ...size('320px', '480px') }, rows)
  await requests(page)
  await page.evaluate(async () => {
    const list = document.getElementById('list')!
    const usual: unknown = Reflect.get(window, 'setTimeout')
    const waiting: (() => void)[] = []
    // Holds back the timer by which the list notices that it rests, so that the test can run it at
    // the worst moment.
    Object.assign(window, { setTimeout: (run: () => void) => waiting.push(run) })
    list.scrollTop = 96
    // The list listens on the window in the capture phase, before this listener on the node. Its
    // timer is therefore set when the promise resolves.
    await new Promise((resolve) => list.addEventListener('scroll', resolve, { once: true }))
    // `show` sets `last.time` to 0, by which the late timer sees that its place is old. If it
    // asked for 96 all the same, `followed` would be dropped, and the scroll event at row 500
    // would ask for 487 to 523.
    fixture.run([{ obj: 'list', id: 'updateElement', cnt: { firstRec: 500 } }])
    // A busy page hears late that it has moved.
    for (const run of waiting) run()
    // `requests` waits with a timeout of the page, which would not come while the replacement is
    // there.
    Object.assign(window, { setTimeout: usual })
  })
  expect(await requests(page)).toEqual([])
})

test('a list that was hidden asks again: the app may not have heard the last question', async () => {
  const page = await open({ rowCount: 1000, ...size('320px', '480px') }, [row(0, size('', '48px'))])
  const asked = [await requests(page)]
  for (const visible of [false, true]) {
    await update(page, 'list', { visible })
    asked.push(await requests(page))
  }
  expect(asked).toEqual([[{ start: 0, end: 23 }], [], [{ start: 0, end: 23 }]])
  // It is back at once, and has more rows.
  const height = await page.evaluate(() => {
    const changes = [{ visible: false }, { rowCount: 2000 }, { visible: true }]
    // No frame passes between these changes, so the `ResizeObserver` can't help. `resize` does
    // nothing while the list is hidden, yet the new length has to count at once: 2000 * 48 =
    // 96,000.
    for (const cnt of changes) fixture.run([{ obj: 'list', id: 'updateElement', cnt }])
    return document.getElementById('list')!.scrollHeight
  })
  expect(height).toBe(96_000)
})

test('rows that were hidden when the page was loaded stand in their places once they are shown', async () => {
  // Only row 0 is visible at first and gives the size. Hidden elements are placed too, so row 2
  // stands at 2 * 48 = 96 as soon as it appears.
  const rows = [0, 1, 2].map((i) => row(i, { d: i === 0, ...size('', '48px') }))
  const page = await open({ rowCount: 1, ...size('320px', '480px') }, rows)
  await requests(page)
  await update(page, 'r2', { visible: true })
  expect(await placeOf(page, 'r2')).toEqual([0, 96])
})

test.each(['vertical', 'horizontal'])('a %s layout takes nothing from the size of a row', async (layout) => {
  const rows = [0, 1, 2].map((i) => row(i, { t: 'Ada', style: { width: '200px', lineHeight: '48px' } }))
  const page = await open({ rowCount: 1000, layout, ...size('320px', '100px') }, rows)
  // Three rows are touched by 100 pixels, but only two fit whole. The margin is thus floor(2 *
  // 1.33) = 2, and the range ends at 3 + 2 = 5.
  expect(await requests(page)).toEqual([{ start: 0, end: 5 }])
  expect(await placeOf(page, 'r1')).toEqual([0, 48])
  await page.setViewportSize({ width: 500, height: 400 })
  await requests(page)
  expect(await placeOf(page, 'r2')).toEqual([0, 96])
})

test('rows stand beside each other where they fit, and the page may scroll the list', async () => {
  const rows = Array.from({ length: 10 }, (_, i) => row(i, size('240px', '100px')))
  const page = await open({ rowCount: 50, ...size('1000px', '') }, rows)
  await requests(page)
  // The row's own styles leave it there.
  for (const style of ['width: 240px; height: 100px; color: red', { transform: 'rotate(0deg)' }])
    await update(page, 'r9', { style })
  expect(await placeOf(page, 'r9')).toEqual([240, 200])
  expect(await page.evaluate(() => document.getElementById('list')!.offsetHeight)).toBe(1300)
})

test('whoever writes in a row goes on there when those above it go', async () => {
  const rows = [0, 1, 2, 3].map((at) => row(at, size('', '48px')))
  const children = [{ id: 'note', c: 'Input' }]
  const page = await open({ rowCount: 5, ...size('320px', '480px') }, [...rows, row(4, { children })])
  await page.locator('#note').click()
  await page.evaluate(() => {
    const gone = ['r0', 'r1'].map((id) => ({ obj: 'list', id: 'removeChild', cnt: { id } }))
    // The list hears of its length before the rows hear of their numbers.
    const length = { obj: 'list', id: 'updateElement', cnt: { rowCount: 3 } }
    // Row 4 becomes row 2. If the list asked for 0 to 3 while the old number still held,
    // `leaveFields` would take the focus out of the field. That is why `resize` asks in a
    // microtask.
    const numbers = [2, 3, 4].map((at) => ({
      obj: `r${at}`,
      id: 'updateElement',
      cnt: { rownum: at - 2 },
    }))
    fixture.run([...gone, length, ...numbers])
  })
  await requests(page)
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('note')
})

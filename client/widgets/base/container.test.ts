// Containers and buttons in Chromium: the layouts, the cells of tables, and what scrolling and pressing tells.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../../../test/support/browser'
import { openWidgets, told } from '../../../test/support/widgetsPage'
import type * as WidgetsFixture from './widgets.fixture'

/**
 * The fixture exists in the page, not in the test's own process, so it can only be reached inside
 * callbacks that Playwright runs there.
 */
declare const fixture: WidgetsFixture.Fixture

let browser: Browser

beforeAll(async () => {
  browser = await launchBrowser()
})

afterAll(() => browser.close())

const open = (elements: object[], options?: Parameters<typeof openWidgets>[2]): Promise<Page> =>
  openWidgets(browser, elements, options)

/**
 * The callback runs in the page and can't see this function's variables. The command therefore
 * travels as an argument and has to be serializable.
 */
function run(page: Page, obj: string, id: string, cnt: unknown): Promise<void> {
  return page.evaluate(([command]) => fixture.run([command]), [{ obj, id, cnt }] as const)
}

/**
 * The text is the id, so a test can tell from the visible text which element stands where. `more`
 * comes last and wins: boxes that should show nothing but their children pass an empty `t`.
 */
const box = (id: string, more: object = {}): object => ({ id, c: 'Container', t: id, ...more })

/** The table's rows, each cell as the text that a user sees in it. */
function cells(page: Page): Promise<string[][]> {
  // A cell that isn't displayed is dropped instead of read as an empty string. Thus `['a']` means
  // that one cell is visible, and `['a', '']` that an empty one stands beside it.
  return page.locator('tr').evaluateAll((rows) =>
    rows.map((row) =>
      Array.from(row.children)
        .filter((cell) => getComputedStyle(cell).display !== 'none')
        .map((cell) => (cell as HTMLElement).innerText),
    ),
  )
}

const table = (ids: string[], more: object = {}): object => ({
  id: 'table',
  c: 'Container',
  layout: 'table',
  numCols: 2,
  children: ids.map((id) => box(id)),
  ...more,
})

test('layouts place the children, and the layout class survives a change of classes', async () => {
  const page = await open([box('row', { t: '', layout: 'horizontal', children: [box('a'), box('b')] })])
  const isBeside = (): Promise<boolean> =>
    page.evaluate(() => {
      const [a, b] = ['a', 'b'].map((id) => document.getElementById(id)!.getBoundingClientRect())
      return a!.top === b!.top && a!.right <= b!.left
    })
  expect(await isBeside()).toBe(true)
  await run(page, 'row', 'updateElement', { className: 'wide' })
  expect(await isBeside()).toBe(true)
  // Neither layout is a table, so `setLayout` just swaps the class and doesn't lay the children
  // out again. The exact attribute below shows that the horizontal class has gone and `wide` has
  // stayed.
  await run(page, 'row', 'updateElement', { layout: 'vertical' })
  expect(await isBeside()).toBe(false)
  expect(await page.locator('#row').getAttribute('class')).toBe('wide container-vertical')
})

test('a table fills its rows, leaves no hole for hidden elements and closes up behind removed ones', async () => {
  const page = await open([table(['a', 'b', 'c', 'd'])])
  expect(await cells(page)).toEqual([
    ['a', 'b'],
    ['c', 'd'],
  ])
  // `b` is hidden after the table was laid out. Its row gets shorter, but `c` doesn't move up from
  // the second one.
  await run(page, 'b', 'updateElement', { visible: false })
  expect(await cells(page)).toEqual([['a'], ['c', 'd']])
  await run(page, 'b', 'updateElement', { visible: true })
  // With `d` and then `c` gone, the second row is empty and has to disappear itself, otherwise an
  // empty list would follow `['a', 'b']`.
  await run(page, 'table', 'removeChild', { id: 'd' })
  await run(page, 'table', 'removeChild', { id: 'c' })
  expect(await cells(page)).toEqual([['a', 'b']])
  // Without a sibling the child goes to the end: `e` finds the first row full and starts another.
  // `f` goes before `a` and pushes the rest on by one cell, which takes a new layout of the whole
  // table.
  await run(page, 'table', 'insertBefore', { child: box('e') })
  await run(page, 'table', 'insertBefore', { child: box('f'), sib: 'a' })
  expect(await cells(page)).toEqual([
    ['f', 'a'],
    ['b', 'e'],
  ])
  await run(page, 'table', 'updateElement', { numCols: 3 })
  expect(await cells(page)).toEqual([['f', 'a', 'b'], ['e']])
  // Leaving the table layout also lays the children out again. The selector matches direct
  // children of the node, so it would find nothing if rows and cells were still around them.
  await run(page, 'table', 'updateElement', { layout: 'vertical' })
  expect(await page.locator('#table > div').allInnerTexts()).toEqual(['f', 'a', 'b', 'e'])
})

// Unlike an element hidden later, one that is hidden from the start is passed over when cells are
// given out. If it took the second column, `b` would begin the next row.
test('hidden children take no column', async () => {
  const page = await open([
    table([], { children: [box('a'), box('hidden', { d: false }), box('b'), box('c')] }),
  ])
  expect(await cells(page)).toEqual([['a', 'b'], ['c']])
})

test('cells are added, joined, filled and emptied by command; what was removed stays away', async () => {
  const page = await open([table(['a', 'b', 'c', 'd']), box('other')])
  const command = (id: string, ...params: unknown[]): Promise<void> => run(page, 'table', id, { params })
  await command('addTableColumn', 1)
  // Just one of these two calls adds a row: null stands for the end, while 9 lies beyond the last
  // row. Hence three rows below, not four.
  await command('addTableRow', null)
  await command('addTableRow', 9)
  await command('setCellContent', 'other', 2, 0)
  expect(await cells(page)).toEqual([
    ['a', '', 'b'],
    ['c', '', 'd'],
    ['other', '', ''],
  ])
  // Joined cells swallow their neighbours along with the content. The first call covers the empty
  // cell and `b`, the second covers the cell of `other` in the row below.
  await command('setColSpan', 0, 0, 3)
  await command('setRowSpan', 1, 0, 2)
  // There is no such cell, and the command must pass without effect.
  await command('removeCellContent', 7, 7)
  expect(await cells(page)).toEqual([['a'], ['c', '', 'd'], ['', '']])
  expect(await page.evaluate(() => ['b', 'other'].map((id) => fixture.client.eleMap.has(id)))).toEqual([
    false,
    false,
  ])
  // The new layout starts from the list of children, which is now `a`, `c` and `d`. Spans and
  // added empty cells are lost with it, and the swallowed elements don't return.
  await run(page, 'table', 'updateElement', { numCols: 2 })
  expect(await cells(page)).toEqual([['a', 'c'], ['d']])
})

test("scrolling is told with what has changed, but not the application side's own", async () => {
  const list = box('list', {
    t: '',
    events: ['onScroll'],
    s: { height: '100px', overflow: 'auto' },
    children: [box('long', { s: { height: '1000px' } })],
  })
  const page = await open([list])
  await page.clock.install({ time: 0 })
  // With the clock standing still, the scroll event comes 0 ms after `scrollSetTime`, however slow
  // the machine is, and so falls within `ECHO_TIME`.
  await page.clock.pauseAt(1000)
  await page.evaluate(() => {
    // The listener is added before the command so that the event can't be missed. The container's
    // own listener was added earlier to the same node, so it has already run when this promise
    // resolves.
    const scrolled = new Promise((resolve) => {
      document.getElementById('list')!.addEventListener('scroll', resolve)
    })
    fixture.run([{ obj: 'list', id: 'updateElement', cnt: { scrollTop: 50 } }])
    return scrolled.then(() => true)
  })
  expect(await page.evaluate(() => fixture.sent.length)).toBe(0)
  // Moves the clock well past the 100 ms of `ECHO_TIME`, so that the next scroll counts as the
  // user's.
  await page.clock.runFor(1000)
  await page.locator('#list').hover()
  await page.mouse.wheel(0, 30)
  await page.waitForFunction(() => fixture.sent.length > 0)
  // `report` puts changed positions before `onScroll`, so the application side knows the new place
  // when it handles the event. `scrollLeft` hasn't changed and isn't sent.
  const [position, scroll] = await page.evaluate(() =>
    fixture.sent.map(({ id, content }) => ({ id, content })),
  )
  expect(position).toMatchObject({ id: 'chgProp', content: { name: 'scrollTop' } })
  expect(scroll).toMatchObject({ id: 'onScroll' })
})

test('those who share a session see its boxes where one of them has scrolled them', async () => {
  const list = (id: string, more: object = {}): object =>
    box(id, {
      t: '',
      s: { height: '100px', overflow: 'auto' },
      children: [box(`${id}Text`, { s: { height: '1000px', width: '2000px' } })],
      ...more,
    })
  const page = await open([list('mine')])
  const scroll = (top: number): Promise<void> =>
    page.evaluate(async (to) => {
      const node = document.getElementById('mine')!
      node.scrollTo(20, to)
      await new Promise((resolve) => node.addEventListener('scroll', resolve, { once: true }))
    }, top)
  // The session isn't shared yet and the box doesn't ask for `onScroll`, so this scroll isn't
  // reported when it happens. It is made up for when others join.
  await scroll(50)
  const view = { id: 'joined', elements: [list('theirs', { scrollTop: 30, scrollLeft: 10 })] }
  // The order matters: the client has to count as shared before the view is built. Only then does
  // `setScroll` set the place a second time, once the children are there; a box without content
  // can't be scrolled.
  await page.evaluate(
    (cnt) =>
      fixture.run([
        { id: 'setClientProperties', cnt: { client: 'owner' } },
        { id: 'openView', cnt },
      ]),
    view,
  )
  const places = await page.evaluate(() => {
    const { scrollLeft, scrollTop } = document.getElementById('theirs')!
    return [scrollLeft, scrollTop]
  })
  expect(places).toEqual([10, 30])
  expect(await told(page)).toEqual([
    ['mine.scrollTop', 50],
    ['mine.scrollLeft', 20],
  ])
  // The left side stays at 20, so only the top is told, followed by `onScroll`.
  await scroll(80)
  await page.waitForFunction(() => fixture.sent.length > 0)
  expect(await told(page)).toEqual([['mine.scrollTop', 80], 'mine onScroll'])
})

test('a list asks for more rows once for each page, when the last one comes near', async () => {
  const rows = (from: number, to: number): object[] =>
    Array.from({ length: to - from }, (_, i) => box(`row${from + i}`, { s: { height: '50px' } }))
  const list = box('list', {
    t: '',
    s: { height: '100px', overflow: 'auto' },
    children: rows(0, 10),
    moreRows: 'row9',
  })
  const page = await open([list])
  // `splice(0)` empties the queue, so a call returns what was sent since the last one, and waiting
  // for a length above 0 means waiting for something new.
  const asked = (): Promise<unknown[]> =>
    page.evaluate(() => fixture.sent.splice(0).map(({ id, content }) => [id, content]))
  await page.waitForSelector('.more-rows')
  // Ten rows of 50 px make 500 px, and the last begins at 450. At 250 the box shows the part down
  // to 350, which leaves 100 px to that row: too far. At 310 it is 40 px, and the list asks.
  await page.evaluate(() => document.getElementById('list')!.scrollTo(0, 250))
  // Two frames, in which the page would have noticed that the row is near.
  await page.evaluate(() => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))))
  expect(await asked()).toEqual([])
  await page.evaluate(() => document.getElementById('list')!.scrollTo(0, 310))
  await page.waitForFunction(() => fixture.sent.length > 0)
  // Still the same page of rows, so coming even closer must not lead to a second request.
  await page.evaluate(() => document.getElementById('list')!.scrollTo(0, 330))
  await page.evaluate(() => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))))
  expect(await asked()).toEqual([
    ['chgProp', expect.objectContaining({ name: 'scrollTop', value: 310 })],
    ['onNextPage', { pos: 310 }],
  ])
  // Inserting a row takes the mark away. The list asks again only after it has been told its new
  // last row.
  for (const child of rows(10, 12)) await run(page, 'list', 'insertBefore', { child })
  expect(await page.locator('.more-rows').count()).toBe(0)
  await run(page, 'list', 'updateElement', { moreRows: 'row11' })
  // Twelve rows are 600 px high and the box shows 100, so the browser stops at 500, the end of the
  // list.
  await page.evaluate(() => document.getElementById('list')!.scrollTo(0, 600))
  await page.waitForFunction(() => fixture.sent.length > 0)
  await run(page, 'list', 'updateElement', { moreRows: null })
  expect(await page.locator('#list').innerText()).toBe(
    Array.from({ length: 12 }, (_, i) => `row${i}`).join('\n'),
  )
})

test('a list goes on when its last row is hidden, or when it was hidden itself', async () => {
  const page = await open([
    box('list', {
      t: '',
      d: false,
      s: { height: '100px', overflow: 'auto' },
      children: [...Array.from({ length: 40 }, (_, i) => box(`row${i}`)), box('last', { d: false })],
    }),
  ])
  await run(page, 'list', 'updateElement', { moreRows: 'last' })
  // Leaves the page some time with the list hidden, so that it becomes visible only after paging
  // has started without any size to go by.
  await page.waitForTimeout(50)
  await run(page, 'list', 'updateElement', { visible: true })
  await page.waitForSelector('.more-rows')
  await page.evaluate(() => document.getElementById('list')!.scrollTo(0, 9999))
  await page.waitForFunction(() => fixture.sent.some(({ id }) => id === 'onNextPage'))
  // 9999 is beyond the end. The place actually reached depends on the height of the text rows, so
  // it is read from the page and not written down here.
  const { scrollTop } = await page.evaluate(() => ({ scrollTop: document.getElementById('list')!.scrollTop }))
  const asked = await page.evaluate(() => fixture.sent.find(({ id }) => id === 'onNextPage')?.content)
  expect(asked).toEqual({ pos: scrollTop })
})

test('a list looks for what scrolls it in its own app, whatever the page around that does', async () => {
  const page = await open([box('list', { children: [box('row0')] })])
  await page.evaluate(() => {
    fixture.client.root.id = 'second-app'
    // Makes the document itself scrollable and moves it by 5 px. The request must name 0, the
    // position within the app; 5 would mean that the list had taken the surrounding page for its
    // scroller.
    document.body.style.height = '3000px'
    document.documentElement.scrollTop = 5
  })
  expect(await page.evaluate(() => document.documentElement.scrollTop)).toBe(5)
  await run(page, 'list', 'updateElement', { moreRows: 'row0' })
  await page.waitForFunction(() => fixture.sent.some(({ id }) => id === 'onNextPage'))
  expect(await page.evaluate(() => fixture.sent.at(-1)?.content)).toEqual({ pos: 0 })
})

test('a button changes its text, keeps its icon and is pressed by finger and by key', async () => {
  const icon = { id: 'icon', c: 'Container', tag: 'i', t: '★' }
  const page = await open(
    [
      box('form', {
        t: '',
        tag: 'form',
        children: [
          { id: 'field', c: 'Input' },
          { id: 'save', c: 'Button', cmdKey: 'f5', t: 'Save', events: ['onClick'], children: [icon] },
        ],
      }),
    ],
    { hasTouch: true },
  )
  // Only the button's own text is replaced. The icon is a child element and must still follow it.
  await run(page, 'save', 'updateElement', { innerText: 'OK' })
  expect(await page.locator('#save').innerText()).toBe('OK★')
  await page.locator('#save').tap()
  // The focus is in another field, so F5 has to reach the button through its `cmdKey`. Had the key
  // reloaded the page, the tap recorded before it would be gone from `fixture.sent`.
  await page.locator('#field').focus()
  await page.keyboard.press('F5')
  expect(await page.evaluate(() => fixture.sent.map(({ obj, id }) => `${obj} ${id}`))).toEqual([
    'save onClick',
    'save onClick',
  ])
})

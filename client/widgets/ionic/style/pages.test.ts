// Where pages, their bars and tabs stand, also while a keyboard takes its room.

import { expect, test } from 'vitest'
import type { Fixture } from '../../../client.fixture'
import { edges, HEIGHT, LONG, openStyled, run, sheetOf, WIDTH } from '../../../../test/support/styledPage'
import { insert, update } from '../../../../test/support/widgetsPage'

/**
 * Opens pages with the full style sheet in a real browser and measures where their parts stand.
 * The measuring rests on edges, which gives the distances of a part from the left, top, right and
 * bottom of the window, in this order. A test opens its own page with openStyled, then changes the
 * window, the elements or the variable that holds the height of the keyboard, and compares the
 * distances. Places that may settle a little later are polled. The fixture lives in the browser,
 * so it is merely declared here and used inside page.evaluate.
 */
declare const fixture: Fixture

test('what isn’t a menu stands beside the page, too, where there is room', async () => {
  const children = [
    { class: 'Container', id: 'side', innerText: 'Gli ordini' },
    { class: 'IonPage', id: 'main' },
  ]
  const page = await openStyled([{ class: 'IonSplitPane', sidePaneMaxWidth: 300, children }], {
    viewport: { width: 1000, height: HEIGHT },
  })
  const places = (): Promise<number[][]> => Promise.all(['#side', '#main'].map((part) => edges(page, part)))
  // The side takes 300 of the 1000 pixels, so 700 remain to its right, and the main page begins at
  // 300.
  await expect.poll(places).toEqual([
    [0, 0, 700, 0],
    [300, 0, 0, 0],
  ])
  // The same page in a narrow window: there is no room for both now, so the side has to go.
  await page.setViewportSize({ width: WIDTH, height: HEIGHT })
  await page.locator('#side').waitFor({ state: 'hidden' })
})

test('a page in the frame of the app ends where the keyboard begins', async () => {
  const content = { class: 'IonContent', id: 'text' }
  const inner = { class: 'IonPage', children: [content] }
  const frame = { class: 'IonPage', children: [{ class: 'IonContent', children: [inner] }] }
  const page = await openStyled([frame])
  // No real keyboard opens here. The variable on the root element stands for it.
  await page.evaluate(() => fixture.client.root.style.setProperty('--keyboard-height', '300px'))
  // One page lies inside the other, but the height may be taken off just once: the text ends 300
  // above the lower edge, not 600.
  expect((await edges(page, '#text')).at(-1)).toBe(300)
})

test('a page in a box fills the box, not the screen', async () => {
  const page = await openStyled([])
  const elements = [
    { class: 'IonPage', id: 'page', children: [{ class: 'IonContent', innerText: 'Dentro' }] },
  ]
  const options = { mode: 'popup', width: 300, height: 400 }
  await run(page, 'openView', { id: 'box', options, elements })
  // All four distances are compared, so a page that measured itself by the window would fail on
  // some side.
  expect(await edges(page, '#page')).toEqual(await edges(page, '.popover-content'))
})

test('a menu beside the page leaves it most of the room, and needs no button', async () => {
  const bar = { class: 'IonNavBar', menuButton: true }
  const pane = {
    class: 'IonSplitPane',
    children: [{ class: 'IonMenu' }, { class: 'IonPage', id: 'page', children: [bar] }],
  }
  const page = await openStyled([pane], { viewport: { width: 1200, height: HEIGHT } })
  // The first distance is the left one: the menu takes 336 of 1200 pixels and leaves 864 to the
  // page.
  await expect.poll(async () => (await edges(page, '#page'))[0]).toBe(336)
  // The bar asks for a menu button, but a menu that is in sight already makes it needless.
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
  const bar = { class: 'IonFooter', style: { height: '60px' } }
  const content = { class: 'IonContent', id: 'text', children: [{ class: 'IonInput', id: 'field' }] }
  // Width and height are swapped, which turns the phone on its side. The function from the table
  // puts the page into tabs or leaves it as it is.
  const page = await openStyled([around({ class: 'IonPage', children: [bar, content] })], {
    viewport: { width: HEIGHT, height: WIDTH },
  })
  await page.locator('#field').focus()
  // The class and the height are set by hand, after the focus, as there is no keyboard in the test
  // browser.
  await page.evaluate(() => {
    const { root } = fixture.client
    root.classList.add('keyboard-open')
    root.style.setProperty('--keyboard-height', '250px')
  })
  // Exactly the keyboard's height: if the footer kept its 60 pixels, the text would end 310 above
  // the lower edge.
  expect((await edges(page, '#text')).at(-1)).toBe(250)
})

test('on Android, tabs stand below the bar of their page, also if it comes or grows later, or another page covers it', async () => {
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
  const page = await openStyled([{ class: 'IonTabs', id: 'tabs', children: tabs }])
  const bar = { class: 'IonHeader', id: 'bar', children: [{ class: 'IonToolbar' }] }
  // The room between the lower edge of the last header in the document and the top of the tabs. A
  // header's fourth distance counts from below, so it is taken from HEIGHT first: with a HEIGHT of
  // 600 and a header 544 above the lower edge, the header ends at 56, and tabs that begin at 56
  // give 0.
  const gap = async (): Promise<number> => {
    const parts = ['ion-header >> nth=-1', 'ion-tabbar'].map((part) => edges(page, part))
    const [header, buttons] = await Promise.all(parts)
    return buttons![1]! - (HEIGHT - header![3]!)
  }
  // The page first gets a bar, then the bar gets a second toolbar and grows, then a page with its
  // own bar comes on top of the stack.
  for (const [obj, child, selectedPage] of [
    ['page', bar, 0],
    ['bar', { class: 'IonToolbar' }, 0],
    ['stack', pageOf('next', { ...bar, id: 'nextBar' }), 1],
  ] as const) {
    // Both commands go in one run, so the new page is inserted and selected together.
    await page.evaluate(
      (commands) => fixture.run(commands),
      [
        { obj, id: 'insertBefore', cnt: { child } },
        { obj: 'stack', id: 'updateElement', cnt: { selectedPage } },
      ],
    )
    await expect.poll(gap).toBe(0)
  }
  // A page without a bar begins below the tabs, which are at the top then, also after somebody has turned them there.
  const select = (obj: string, selectedPage: number): Promise<void> => update(page, obj, { selectedPage })
  await insert(page, 'stack', pageOf('plain'))
  await select('stack', 2)
  // The way back to the first tab counts too, as the place of the tabs has to be found anew after
  // each turn.
  for (const tab of [0, 1, 0]) {
    await select('tabs', tab)
    const [, top, , bottom] = await edges(page, 'ion-tabbar')
    // The tabs touch the top of the window, and the page begins where they end. HEIGHT minus their
    // distance from below is that lower edge.
    expect([top, (await edges(page, tab === 0 ? '#plain' : '#other'))[1]]).toEqual([0, HEIGHT - bottom!])
  }
  await select('stack', 1)
  expect(await gap()).toBe(0)
  // A stack inside a page has no bar at the top.
  await insert(page, 'other', { ...bar, id: 'otherBar' })
  // The inner stack comes after the bar of its page and has none itself, so the tabs must still go
  // by the outer bar.
  await insert(page, 'other', { class: 'IonNavController', id: 'inner', children: [pageOf('step')] })
  await select('tabs', 1)
  expect(await gap()).toBe(0)
})

test('where only a low window tells of a keyboard, the bar below the page leaves its room to the field, too', async () => {
  const bar = { class: 'IonFooter', style: { height: '60px' } }
  const content = { class: 'IonContent', id: 'text', children: [{ class: 'IonInput', id: 'field' }] }
  // The window is just 130 high, and neither the class nor the variable of a keyboard is set.
  const page = await openStyled([{ class: 'IonPage', children: [bar, content] }], {
    viewport: { width: HEIGHT, height: 130 },
  })
  // Without the focus in the field, the footer keeps its 60 pixels.
  expect((await edges(page, '#text')).at(-1)).toBe(60)
  await page.locator('#field').focus()
  expect((await edges(page, '#text')).at(-1)).toBe(0)
})

test('on an iPhone, a title is in the middle of its bar, but never under the buttons', async () => {
  const page = await openStyled([])
  // The sheet and the platform have to be there before the bars are opened, as the page starts out
  // with neither.
  await page.addStyleTag({ content: await sheetOf('ios') })
  await run(page, 'loadStyle', { theme: { ionPlatform: 'ios' } })
  const buttons = { class: 'IonButtons', children: [{ class: 'IonButton', label: 'Salva adesso' }] }
  const bar = (innerText: string): object => ({
    class: 'IonToolbar',
    children: [{ class: 'IonTitle', innerText }, buttons],
  })
  await run(page, 'openView', { id: 'bars', elements: [bar('Profilo'), bar(LONG)] })
  const middle = async (): Promise<boolean> => {
    const [left, , right] = await edges(page, 'ion-toolbar:first-child .toolbar-title')
    // A title in the middle is as far from the left as from the right. One pixel is left for
    // rounding.
    return Math.abs(left! - right!) <= 1
  }
  const overlap = async (): Promise<number> => {
    const parts = ['.toolbar-title', 'ion-buttons'].map((part) =>
      edges(page, `ion-toolbar:last-child ${part}`),
    )
    const [title, button] = await Promise.all(parts)
    // The right edge of the title minus the left edge of the buttons. In a window of 360, a title
    // that ends 100 before the right edge reaches 260; buttons that begin at 270 give -10, so
    // nothing overlaps.
    return WIDTH - title![2]! - button![0]!
  }
  await expect.poll(overlap).toBeLessThanOrEqual(0)
  expect(await middle()).toBe(true)
})

test('a bar at the bottom has room for its title', async () => {
  const bar = { class: 'IonToolbar', id: 'bar', children: [{ class: 'IonTitle', innerText: 'Totale' }] }
  const footer = { class: 'IonFooter', children: [bar] }
  const page = await openStyled([{ class: 'IonPage', children: [{ class: 'IonContent' }, footer] }])
  expect((await page.locator('#bar').boundingBox())?.height).toBe(44)
})

test('the cells of a row stand at the height that it says', async () => {
  const children = [{ class: 'IonCol', id: 'cell', innerText: 'Pizza' }]
  const page = await openStyled([{ class: 'IonRow', id: 'row', style: { height: '200px' }, children }])
  const room = (): Promise<number[]> =>
    page.evaluate(() => {
      const [row, cell] = ['row', 'cell'].map((id) => document.getElementById(id)!.getBoundingClientRect())
      // Just the signs of the gaps above and below the cell are kept, so the test doesn't depend
      // on the height of the text. A 0 means that the cell touches the row there.
      return [cell!.top - row!.top, row!.bottom - cell!.bottom].map(Math.sign)
    })
  // The same row goes through all four. The null at the end takes the alignment away again, and
  // the cell fills the height.
  for (const [verticalAlign, expected] of [
    ['top', [0, 1]],
    ['center', [1, 1]],
    ['bottom', [1, 0]],
    [null, [0, 0]],
  ] as const) {
    await update(page, 'row', { verticalAlign })
    expect(await room()).toEqual(expected)
  }
})

// Where boxes, menus and questions stand, and that all of them can be seen.

import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { Fixture } from '../../../client.fixture'
import { edges, HEIGHT, openStyled, run, WIDTH } from '../../../../test/support/styledPage'

/**
 * Exists in the browser page, not in the test's own process, so only functions handed to
 * page.evaluate may use it. The declaration gives them its type.
 */
declare const fixture: Fixture

/**
 * The callback runs in the page and can't see this function's variables, so the name of the
 * property is passed along as an argument.
 */
const style = (page: Page, selector: string, name: 'color' | 'backgroundColor'): Promise<string> =>
  page.locator(selector).evaluate((node, property) => getComputedStyle(node)[property], name)

// Each row builds a command. Called without an argument it names no place, and called with
// 'bottomright' it names two sides.
test.each([
  ['a box', (place?: string) => ['openView', { id: 'box', options: { mode: 'popup', position: place } }]],
  ['a menu', (rect?: string) => ['popup', { options: { type: 'menu', items: [{ title: 'Sì' }], rect } }]],
] as const)(
  '%s without an element beside it stands in the middle, or at the sides it names',
  async (_, ask) => {
    const page = await openStyled([])
    // The first part is the name of the command, the second its content. For the box, the content
    // still carries its own id.
    const [id, { ...cnt }] = ask() as [string, { id?: string }]
    await run(page, id, { elements: [{ class: 'IonLabel', innerText: 'Dentro' }], cbId: 'q', ...cnt })
    const [left, top, right, bottom] = (await edges(page, '.popover-content')) as [
      number,
      number,
      number,
      number,
    ]
    // The four numbers are distances from the edges of the screen, so a centred box has equal
    // pairs. Distances of 50 and 51 at the sides and 200 and 202 above and below add up to 3,
    // which passes.
    expect(Math.abs(left - right) + Math.abs(top - bottom)).toBeLessThan(4)
    // A box as wide as the screen would also have equal sides, so there must be some room beside
    // it.
    expect(left).toBeGreaterThan(0)

    // A fresh page, so that the selector finds one box and not the centred one as well.
    const corner = await openStyled([])
    const [, named] = ask('bottomright') as [string, object]
    await run(corner, id, { elements: [{ class: 'IonLabel', innerText: 'Dentro' }], cbId: 'q', ...named })
    // The last two distances are right and bottom, and both are 0 when the box touches that
    // corner.
    expect((await edges(corner, '.popover-content')).slice(2)).toEqual([0, 0])
  },
)

test('a whole page in a box can be seen', async () => {
  const page = await openStyled([])
  const content = { class: 'IonContent', children: [{ class: 'IonLabel', innerText: 'Dentro' }] }
  const elements = [{ class: 'IonPage', children: [content] }]
  await run(page, 'openView', { id: 'box', options: { mode: 'popup' }, elements })
  // A trial click does all of Playwright's checks without pressing. It fails if the text has no
  // size, or if something else would receive the click.
  await page.getByText('Dentro').click({ trial: true })
})

test('a button can be pressed that stands in an item before its switch', async () => {
  const children = [
    { class: 'IonLabel', innerText: 'Do' },
    { class: 'IonButton', label: 'Ascolta' },
    { class: 'IonCheckbox' },
  ]
  const page = await openStyled([{ class: 'IonList', children: [{ class: 'IonItem', children }] }])
  // The switch of the row must not cover the button, or the trial click would wait for it until
  // the timeout and fail.
  await page.getByText('Ascolta').click({ trial: true, timeout: 3000 })
})

test('the button of a toast and the choice that keys have reached can be seen', async () => {
  const page = await openStyled([])
  await run(page, 'popup', { options: { type: 'toast', message: 'Salvato', showCloseButton: true } })
  // Compared with the message, whose colour is meant to be read on the same ground, so no colour
  // has to be written down here.
  expect(await style(page, '.toast-button', 'color')).toBe(await style(page, '.toast-message', 'color'))
  const inputs = ['Roma', 'Bari'].map((label) => ({ id: label, type: 'radio', label }))
  await run(page, 'popup', { options: { type: 'alert', canFilter: true, inputs }, cbId: 'q' })
  // The key moves to one of the two choices. The set below then holds two colours, while an
  // unmarked choice would leave just one.
  await page.keyboard.press('ArrowDown')
  const grounds = await Promise.all(
    ['Roma', 'Bari'].map((name) => style(page, `.alert-radio:has-text("${name}")`, 'backgroundColor')),
  )
  expect(new Set(grounds).size).toBe(2)
})

test.each([
  ['in the middle', {}],
  ['at a place', { rect: { left: 20, top: 500, width: 300 } }],
])(
  'while hundreds of choices come, a box %s stays as it is, with all its text and buttons',
  async (_, place) => {
    const page = await openStyled([])
    const inputs = Array.from({ length: 300 }, (_, at) => ({
      id: `n${at}`,
      type: 'radio',
      label: `Via ${at}`,
    }))
    const message = 'Scegli la via in cui abiti. '.repeat(6)
    const options = { type: 'alert', message, inputs, buttons: ['Annulla'], ...place }
    // The command and the first measurement share one call into the page. Two calls would leave
    // time for more choices to arrive, and the first state would be missed.
    const [first, last] = await page.evaluate(
      async (cnt) => {
        const parts = (): number[][] =>
          ['.alert-wrapper', '.alert-message', '.alert-button'].map((selector) => {
            const node = document.querySelector(selector)!
            const { top, height } = node.getBoundingClientRect()
            // The place, the visible height and the height of the whole content, rounded so that
            // fractions of a pixel don't count as a change.
            return [top, height, node.scrollHeight].map(Math.round)
          })
        fixture.run([{ id: 'popup', cnt }])
        const atFirst = parts()
        // Waits frame by frame until all 300 choices are there, then measures the same three parts
        // again.
        while (document.querySelectorAll('[role=radio]').length < 300)
          await new Promise(requestAnimationFrame)
        return [atFirst, parts()] as const
      },
      { options, cbId: 'q' },
    )
    expect(last).toEqual(first)
    // Picks the message, the second of the three parts, and skips its top. If its visible height
    // equals its scroll height, none of its text is cut off.
    const [, [, seen, whole]] = first as [unknown, [number, number, number]]
    expect(seen).toBe(whole)
    expect((await edges(page, '.alert-button'))[3]).toBeGreaterThan(0)
  },
)

test('a question stands whole on a page that somebody has enlarged', async () => {
  // Enlarging a page leaves it fewer CSS pixels, so a very small viewport has the same effect.
  const page = await openStyled([], { viewport: { width: 206, height: 420 } })
  const inputs = [{ id: 'cash', type: 'radio', label: 'Contanti' }]
  await run(page, 'popup', { options: { type: 'alert', title: 'Pagamento', inputs }, cbId: 'q' })
  const [left, , right] = await edges(page, '.alert-wrapper')
  // The smaller of the two side distances decides. It would be 0 or less if the box touched or
  // crossed an edge.
  expect(Math.min(left!, right!)).toBeGreaterThan(0)
})

// Text begins 16 pixels below the edge, whether plain or in markup with margins of its own. A
// picture goes right up to the edge.
test.each([
  ['Salvato', 16],
  ['Salvato<p>Arriva domani</p>', 16],
  ['<h3>Salvato</h3>', 16],
  ['<img alt="Pizza">', 0],
])('without a title, the message %s stands %i pixels below the edge of its box', async (message, room) => {
  const page = await openStyled([])
  await run(page, 'popup', { options: { type: 'alert', message }, cbId: 'q' })
  const [, box] = await edges(page, '.alert-wrapper')
  const text = await page.locator('.alert-message').evaluate((node) => {
    // A range measures the content itself. The rectangle of the element would include its padding,
    // which is part of the room in question.
    const range = new Range()
    range.selectNodeContents(node)
    return range.getBoundingClientRect().top
  })
  // With the box at 300 and the text at 318, a room of 16 leaves a difference of 2, which is
  // within the limit.
  expect(Math.abs(text - box! - room)).toBeLessThan(5)
})

test('under more fields than the screen has room for, the buttons can be seen', async () => {
  // Five fields are more than a height of 400 can hold, so they have to scroll while the buttons
  // keep their place.
  const page = await openStyled([], { viewport: { width: WIDTH, height: 400 } })
  const inputs = ['Nome', 'Cognome', 'Telefono', 'Via', 'Paese'].map((label) => ({ id: label, label }))
  await run(page, 'popup', { options: { type: 'alert', inputs, buttons: ['Ok'] }, cbId: 'q' })
  const [box, button] = [await edges(page, '.alert-wrapper'), await edges(page, '.alert-button')]
  // Both are distances from the bottom of the screen, so the larger one means that the button ends
  // above the lower edge of the box.
  expect(button[3]).toBeGreaterThan(box[3]!)
})

test.each(['alert', 'actionsheet'])('an %s has all its buttons, however many', async (type) => {
  // Width and height are swapped, which leaves little height for twelve buttons.
  const page = await openStyled([], { viewport: { width: HEIGHT, height: WIDTH } })
  const buttons = Array.from({ length: 12 }, (_, at) => `Tavolo ${at + 1}.`)
  await run(page, 'popup', { options: { type, title: 'Dove?', buttons }, cbId: 'q' })
  const canBeSeen = (name: string): Promise<boolean> =>
    page.getByText(name, { exact: true }).evaluate((label) => {
      label.scrollIntoView()
      const { x, y, width, height } = label.getBoundingClientRect()
      // Whatever lies at the middle of the button's text must belong to it. Outside the screen
      // nothing is found, and contains(null) is false.
      return label.contains(document.elementFromPoint(x + width / 2, y + height / 2))
    })
  // One after the other, since each check scrolls and would move the buttons of a check beside it.
  for (const name of buttons) await expect.poll(() => canBeSeen(name)).toBe(true)
})

test('a screen that a menu opens in a dialog lies over the menu', async () => {
  const menu = { class: 'IonMenu', visible: true, children: [{ class: 'IonLabel', innerText: 'Voce' }] }
  // With 'never' the pane doesn't show the menu beside the page at any width, so the menu lies
  // over it.
  const page = await openStyled([
    { class: 'IonSplitPane', when: 'never', children: [menu, { class: 'Container' }] },
  ])
  await page.getByText('Voce').waitFor()
  const elements = [{ class: 'IonLabel', innerText: 'Dentro' }]
  await run(page, 'openView', { id: 'screen', options: { mode: 'popup', modal: true }, elements })
  // What lies below a dialog is inert, and the browser doesn't find it.
  const top = (): Promise<boolean> =>
    page.evaluate(() => {
      for (const node of document.querySelectorAll<HTMLElement>('[inert]')) node.inert = false
      // Climbs from the topmost element at this point, and is true only if that belongs to the
      // dialog.
      return Boolean(document.elementFromPoint(20, 300)?.closest('ion-modal'))
    })
  await expect.poll(top).toBe(true)
})

test('a box points to its element, with a whisker of the wanted size', async () => {
  const page = await openStyled([{ class: 'IonButton', id: 'opener', label: 'Apri' }])
  const sizes: unknown[] = []
  // The first round gives no size and shows the usual one, 20 by 10. The second asks for 28 and
  // gets 40 by 20.
  for (const [id, whiskerSize] of [['usual'], ['large', 28]] as const) {
    const options = { mode: 'popup', ref: { id: 'opener', whisker: true, whiskerSize } }
    await run(page, 'openView', { id, options, elements: [{ class: 'IonLabel', innerText: 'Dentro' }] })
    // The box of the first round stays open, so the newest whisker is the last one.
    const pointer = page.locator('.popover-arrow').last()
    // The whisker has its place only once its style names a left, and measuring before that would
    // give wrong numbers.
    await expect.poll(() => pointer.getAttribute('style')).toContain('left')
    const [top, bottom] = await page.evaluate(() =>
      ['.popover-content', '#opener'].map((selector, i) => {
        const { top, bottom } = [...document.querySelectorAll(selector)].at(-1)!.getBoundingClientRect()
        // The first selector yields the top of the newest box, the second the bottom of the
        // button. These are the two edges that the whisker has to join.
        return i ? bottom : top
      }),
    )
    const { y, width, height } = (await pointer.boundingBox())!
    expect([y, y + height]).toEqual([bottom, top])
    sizes.push([width, height])
  }
  expect(sizes).toEqual([
    [20, 10],
    [40, 20],
  ])
})

test.each(['left', 'right'])(
  'a whisker fills the room between an element and the box %s of it',
  async (side) => {
    // The margins leave room on both sides of the button, so the box can stand where it is asked
    // to.
    const opener = { class: 'IonButton', id: 'opener', label: 'Apri', style: { margin: '200px 160px' } }
    const page = await openStyled([opener])
    const options = { mode: 'popup', width: 100, ref: { id: 'opener', whisker: true, position: side } }
    await run(page, 'openView', { id: 'box', options, elements: [{ class: 'IonLabel', innerText: 'Sì' }] })
    await expect.poll(() => page.locator('.popover-arrow').getAttribute('style')).toContain('left')
    const [box, whisker, element] = await Promise.all(
      ['.popover-content', '.popover-arrow', '#opener'].map((selector) => edges(page, selector)),
    )
    // Puts the two in order from left to right, so that one comparison serves both sides.
    const [one, other] = side === 'left' ? [box!, element!] : [element!, box!]
    // The third distance counts from the right, so WIDTH minus it is a position from the left. If
    // WIDTH were 400 and the left one ended 250 from the right, the whisker would have to begin at
    // 150.
    expect([whisker![0], whisker![2]]).toEqual([WIDTH - one[2]!, WIDTH - other[0]!])
  },
)

test('a menu for which neither side of its element has room can be seen whole', async () => {
  const opener = { class: 'IonButton', id: 'opener', label: 'Apri', style: { marginTop: '160px' } }
  // The swapped sides make the screen low, and the margin puts the button far enough down that
  // five items fit neither above nor below it.
  const page = await openStyled([opener], { viewport: { width: HEIGHT, height: WIDTH } })
  const items = ['Pizza', 'Pane', 'Torte', 'Fiori', 'Vino'].map((title) => ({ title }))
  await run(page, 'popup', { options: { type: 'menu', refObj: 'opener', items }, cbId: 'q' })
  // The smallest of the four distances is above 0 only if the menu is inside the screen on all
  // sides.
  await expect.poll(async () => Math.min(...(await edges(page, '.popover-content')))).toBeGreaterThan(0)
})

test('a box keeps its offset on an iPhone only if the app has asked for the whisker', async () => {
  const page = await openStyled([{ class: 'IonButton', id: 'opener', label: 'Apri' }])
  const gaps: number[] = []
  // The platform changes on the same page between the boxes. Each box gets an id of its own, as
  // the earlier ones stay open.
  for (const [ionPlatform, whisker] of [['md'], ['ios'], ['ios', true]] as const) {
    await run(page, 'loadStyle', { theme: { ionPlatform } })
    const id = `${ionPlatform}-${whisker}`
    const options = { mode: 'popup', ref: { id: 'opener', whisker, offset: 30 } }
    await run(page, 'openView', { id, options, elements: [{ class: 'IonLabel', innerText: 'Dentro' }] })
    await expect.poll(() => page.locator('.popover-content').last().getAttribute('style')).toContain('top')
    gaps.push(
      await page.evaluate(() => {
        // Takes the highest of all parts in the newest wrapper, so a whisker above the box would
        // count as the beginning of what is shown.
        const parts = [...document.querySelectorAll('.popover-wrapper')].at(-1)!.children
        const tops = [...parts].map((part) => part.getBoundingClientRect().top)
        return Math.min(...tops) - document.querySelector('#opener')!.getBoundingClientRect().bottom
      }),
    )
  }
  // An offset of 30 is kept on 'md' without a whisker. On 'ios' it is dropped to 0, unless the
  // whisker is asked for.
  expect(gaps).toEqual([30, 0, 30])
})

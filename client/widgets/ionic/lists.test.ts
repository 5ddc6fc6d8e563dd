// Lists and their items: where children stand in a row, and what taps, keys and radio buttons do.

import type { Browser } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Fixture } from '../base/widgets.fixture'
import { launchBrowser } from '../../../test/support/browser'
import { insert, openMobileWidgets, update } from '../../../test/support/widgetsPage'

declare const fixture: Fixture

let browser: Browser
beforeAll(async () => {
  browser = await launchBrowser()
})
afterAll(() => browser.close())

const label = { class: 'IonLabel', id: 'label', innerText: 'testo' }
const icon = (side?: string): object => ({ class: 'IonIcon', icon: 'home', itemSide: side })
const badge = { class: 'IonBadge', itemSide: 'left wrapper' }
const input = { class: 'Container', tag: 'ion-input' }

/** The children of an item, and the text of its boxes: [before the text] (item-inner: (input-wrapper) [behind]). */
const PLACES: [string, object[], string][] = [
  ['an icon in front of the text', [icon(), label], 'icon((label))'],
  ['an icon behind it', [label, icon()], '((label)icon)'],
  ['an icon behind a field', [icon(), input, icon()], 'icon((input)icon)'],
  ['the side that a child asks for', [label, icon('left'), icon('right inner')], 'icon((label)icon)'],
  ['a child beside the text', [label, icon('wrapper')], '((labelicon))'],
  ['several beside a text', [icon('left wrapper'), badge, label], '((iconbadgelabel))'],
  ['a child around all', [icon('outer'), label, icon('outer')], 'icon((label))icon'],
]

test('children stand before, in and behind the middle of their item, whichever of them or of their sides comes later', async () => {
  const inserted: object[] = []
  // Each row of PLACES is tried several times, with something else coming late. With -2 the
  // children get their sides by a later update, with -1 all is given at once, and a number from 0
  // up is the place of the child that is inserted afterwards. A row with two children thus makes
  // four items, for -2, -1, 0 and 1.
  const cases = PLACES.flatMap(([, given, places]) =>
    [-2, -1, ...given.keys()].map((late) => [given, late, places] as const),
  )
  const items = cases.map(([given, late], at) => {
    const id = `item${at}`
    // Copies, because `label`, `badge` and `input` are shared by several cases and a side is
    // deleted below. The new id comes last, so it replaces the "label" of the shared object, which
    // would otherwise occur many times in the page.
    const children = given.map((child, place) => ({ ...child, id: `${id}-${place}` }))
    if (late >= 0) {
      const [child] = children.splice(late, 1)
      // After the splice, `children[late]` is the child that followed the one taken out. In the
      // first row's third item, "item2-0" is taken out and "item2-1" is its sibling. The last
      // child has none, so `sib` is undefined.
      inserted.push({ obj: id, id: 'insertBefore', cnt: { child, sib: children[late]?.id } })
    }
    if (late === -2)
      for (const child of children as { id: string; itemSide?: string }[]) {
        // Read before it is deleted, since the update below brings it back.
        const { itemSide } = child
        delete child.itemSide
        inserted.push({ obj: child.id, id: 'updateElement', cnt: { itemSide } })
      }
    return { class: 'IonItem', id, children }
  })
  const page = await openMobileWidgets(browser, items)
  await page.evaluate((commands) => fixture.run(commands as never), inserted)
  const shown = await page.evaluate(() => {
    // Writes a box as parentheses around its children, and any other node as its tag without
    // "ION-", so ION-ICON gives "icon". A label in two nested boxes gives "((label))".
    const read = (node: Element): string => {
      const inside = [...node.children].map(read).join('')
      return node.tagName === 'DIV' ? `(${inside})` : node.tagName.slice(4).toLowerCase()
    }
    return [...document.querySelectorAll('.item')].map((item) => [...item.children].map(read).join(''))
  })
  expect(shown).toEqual(cases.map(([, , places]) => places))
})

test('an item that changes its kind keeps its looks, its children and its taps', async () => {
  const page = await openMobileWidgets(browser, [
    { class: 'IonItem', id: 'x', events: ['onClick'], color: 'danger', detail: 'none', children: [label] },
  ])
  for (const [type, tag] of [
    ['header', 'ION-LIST-HEADER'],
    ['button', 'BUTTON'],
    [null, 'ION-ITEM'],
  ]) {
    await page.evaluate((cnt) => fixture.run([{ obj: 'x', id: 'updateElement', cnt }]), { type })
    const item = page.locator('#x')
    // A node can't change its tag, so each kind needs a new node. Looks or listeners that stayed
    // on the old one would be missing here or at the click below. Further attributes are allowed.
    expect(await item.evaluate((node) => [node.tagName, node.getAttributeNames().toSorted()])).toEqual([
      tag,
      expect.arrayContaining(['danger', 'detail-none', 'click-delay']),
    ])
    await item.click()
  }
  expect(await page.evaluate(() => fixture.sent.map(({ id }) => id))).toEqual([
    'onClick',
    'onClick',
    'onClick',
  ])
})

test('a tap beside a field gives it the focus', async () => {
  const field = { class: 'Container', tag: 'ion-input', children: [{ class: 'Input', id: 'field' }] }
  const page = await openMobileWidgets(browser, [{ class: 'IonItem', id: 'x', children: [label, field] }])
  await page.locator('#label').click()
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('field')
})

test('rows are pressed by keys too, beside the buttons inside', async () => {
  const page = await openMobileWidgets(browser, [
    {
      class: 'IonItem',
      id: 'row',
      events: ['onClick'],
      children: [label, { class: 'IonButton', id: 'more', label: 'Vedi', events: ['onClick'] }],
    },
    { class: 'IonItem', id: 'plain', events: ['onClick'], children: [{ ...label, id: 'other' }] },
    // Without a text, it would be a stop that has no name.
    { class: 'IonItem', events: ['onClick'], children: [{ ...input, children: [{ class: 'Input' }] }] },
  ])
  // Enter presses the row, Tab goes to the button inside it, Enter presses that, Tab goes on to
  // the plain row and Space presses it. If a key on the inner button reached its row too, "row"
  // would be sent twice.
  await page.getByRole('button').first().focus()
  for (const key of ['Enter', 'Enter', 'Space']) {
    await page.keyboard.press(key)
    await page.keyboard.press('Tab')
  }
  expect(await page.evaluate(() => fixture.sent.map(({ obj }) => obj))).toEqual(['row', 'more', 'plain'])
  // Screen readers wouldn't tell of one inside another.
  expect(await page.getByRole('button').allInnerTexts()).toEqual(['testo', 'Vedi', 'testo'])
  // The first part would find a button nested in another, the second an item with a field that is
  // a stop of its own for the Tab key.
  expect(await page.locator('[role=button] button, .item:has(input)[tabindex]').count()).toBe(0)
})

const row = (at: number): object => ({
  class: 'IonItem',
  id: `row${at}`,
  events: ['onClick'],
  style: { display: 'block', height: '52px' },
  children: [{ class: 'IonLabel', innerText: `Riga ${at}` }],
})

test('each tap on a long list shows in the next frame and arrives, while more rows do', async () => {
  const list = { class: 'IonList', id: 'list', children: Array.from({ length: 500 }, (_, at) => row(at)) }
  const page = await openMobileWidgets(browser, [list], { hasTouch: true })
  const pressed = await page.evaluateHandle(() => {
    const ids: (string | undefined)[] = []
    // Takes the first pressed row of the document. If row 3 were still marked when row 4 is
    // touched, it would be noted again and the comparison below would fail.
    const look = (): void => void ids.push(document.querySelector('.activated')?.id)
    // In the capture phase of the window, this asks for its frame before listeners on the rows
    // can. A row that waited for a frame of its own to show the tap would be missed.
    addEventListener('touchstart', () => requestAnimationFrame(look), true)
    return ids
  })
  const session = await page.context().newCDPSession(page)
  const taps = [3, 4, 3, 9, 1, 0, 7]
  for (const [at, tapped] of taps.entries()) {
    const { x, y } = (await page.locator(`#row${tapped}`).boundingBox())!
    const touchPoints = [{ x: x + 30, y: y + 26 }]
    await session.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints })
    await expect.poll(() => pressed.evaluate((ids) => ids.length)).toBe(at + 1)
    // The list grows while the finger is down, and the tap must still arrive at the row where it
    // began.
    await insert(page, 'list', row(500 + at))
    await session.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  }
  const rows = taps.map((at) => `row${at}`)
  expect(await pressed.jsonValue()).toEqual(rows)
  await expect.poll(() => page.evaluate(() => fixture.sent.map(({ obj }) => obj))).toEqual(rows)
})

test('the radio buttons of a list exclude each other, and the list has their value', async () => {
  const radio = (value: unknown, id: string): object => ({ class: 'IonRadio', id, value })
  const page = await openMobileWidgets(browser, [
    { class: 'IonList', id: 'list', radioGroup: true, value: 1, events: ['onChange'] },
  ])
  // 1 and '1' are different values. A comparison that converts them would check both "a" and "b".
  const children = [radio(1, 'a'), radio('1', 'b'), radio(2, 'c')]
  await page.evaluate((list) => {
    fixture.run(list.map((child) => ({ obj: 'list', id: 'insertBefore', cnt: { child } })))
  }, children)
  const checked = (): Promise<unknown> =>
    page.getByRole('radio').evaluateAll((nodes) => nodes.map(({ ariaChecked }) => ariaChecked === 'true'))
  const choose = (value: unknown): Promise<void> => update(page, 'list', { value })
  // The list starts with 1, and `choose` shows and sends nothing for a value that it already has.
  // Going to 2 first makes the 1 below a change.
  await choose(2)
  await expect.poll(checked).toEqual([false, false, true])
  await choose(1)
  await expect.poll(checked).toEqual([true, false, false])
  // `showChoice` sends these three together, so the last three belong to the change back to 1.
  // They are echoes because the value came by an update and not from a tap.
  expect(await page.evaluate(() => fixture.sent.slice(-3).map(({ id, content }) => [id, content]))).toEqual([
    ['chgProp', expect.objectContaining({ name: 'errorText', value: '', isEcho: true })],
    ['chgProp', expect.objectContaining({ name: 'value', value: 1, isEcho: true })],
    ['onChange', undefined],
  ])
})

test('a page tells how far its content was scrolled, and scrolls as the application side wants', async () => {
  const page = await openMobileWidgets(browser, [
    {
      class: 'IonContent',
      id: 'content',
      events: ['onScroll'],
      children: [{ class: 'Container', id: 'long', style: { height: '3000px' } }],
    },
  ])
  // Without a limited height, the area would grow with its content of 3000 px and have nothing to
  // scroll.
  await page.addStyleTag({ content: 'scroll-content { display: block; height: 300px; overflow: auto }' })
  const area = page.locator('scroll-content')
  await area.hover()
  await page.mouse.wheel(0, 100)
  await page.mouse.wheel(0, 200)
  const scrolled = (): Promise<unknown> =>
    page.evaluate(() => fixture.sent.filter(({ id }) => id === 'chgProp').at(-1)?.content)
  // The two turns of the wheel add up to 300. Positions told on the way don't matter, since only
  // the latest is read.
  await expect.poll(scrolled).toMatchObject({ name: 'scrollTop', value: 300 })
  await page.evaluate(() => {
    fixture.run([{ obj: 'content', id: 'updateElement', cnt: { scrollTop: 40 } }])
  })
  await expect.poll(() => area.evaluate((node) => node.scrollTop)).toBe(40)
})

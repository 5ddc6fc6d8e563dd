// Fields and rows with all that belongs to them: their choices, wheels and keys, and long texts.

import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { Fixture } from '../../../client.fixture'
import { edges, HEIGHT, LONG, openStyled, sheetOf, WIDTH } from '../../../../test/support/styledPage'
import { call, remove, update } from '../../../../test/support/widgetsPage'

/**
 * Lives in the browser page, so it can be used just inside functions that page.evaluate sends
 * there.
 */
declare const fixture: Fixture

test('choices end where the keyboard begins, also if it opens after them', async () => {
  const list = Array.from({ length: 9 }, (_, v) => ({ v, n: `Via ${v}` }))
  const field = { class: 'IonAutoComplete', id: 'street', list }
  const page = await openStyled([
    { class: 'IonPage', children: [{ class: 'IonContent', children: [field] }] },
  ])
  await page.locator('#street').fill('via')
  // The list must first end lower than 500 pixels above the bottom. Otherwise the 500 expected
  // later would not show that it has moved.
  expect((await edges(page, '[role=listbox]'))[3]).toBeLessThan(500)
  // No real keyboard opens in the test. Setting the height on the root stands for one that appears
  // while the choices are open.
  await page.evaluate(() => fixture.client.root.style.setProperty('--keyboard-height', '500px'))
  await expect.poll(async () => (await edges(page, '[role=listbox]'))[3]).toBe(500)
})

/** At the end of a narrow phone's page. */
async function openOnPhone(field: object): Promise<Page> {
  // The tall text pushes the field down to where a keyboard or number keys would cover it.
  const above = { class: 'IonText', innerText: 'Sopra', style: { display: 'block', height: '700px' } }
  const content = { class: 'IonContent', children: [above, { class: 'IonItem', children: [field] }] }
  const page = await openStyled([{ class: 'IonPage', children: [content] }], {
    viewport: { width: 320, height: HEIGHT },
  })
  // Makes the client take its device for a phone. This has to happen before a test taps the field
  // and opens something.
  await page.evaluate(() => Object.assign(fixture.device, { getProp: () => ({ deviceType: 'smartphone' }) }))
  return page
}

test('on a phone, number keys leave their field in sight', async () => {
  const page = await openOnPhone({ class: 'IonInput', id: 'count', numPad: 2 })
  await page.locator('#count').click()
  const [field, keys] = await Promise.all(['#count', '.num-keyboard-body'].map((part) => edges(page, part)))
  // HEIGHT minus the top of the keys is the room they take from the bottom. If HEIGHT were 800 and
  // the keys began at 500, the field would need at least 300 below it.
  expect(field![3]).toBeGreaterThanOrEqual(HEIGHT - keys![1]!)
})

test('choices stay beside a field that its phone scrolls above the keyboard', async () => {
  const list = [{ v: 1, n: 'Via Roma' }]
  const page = await openOnPhone({ class: 'IonAutoComplete', id: 'street', openOnFocus: true, list })
  await page.locator('#street').click()
  await page.evaluate(async () => {
    fixture.client.root.style.setProperty('--keyboard-height', '300px')
    // Browsers do so some frames later.
    for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame)
    // The field moves after the keyboard's height is known and some frames have passed, so the
    // choices must follow the scrolling and not just the new height.
    document.querySelector('#street')!.scrollIntoView()
  })
  const distance = (): Promise<number> =>
    page.evaluate(() => {
      const [choices, field] = ['[role=listbox]', '.item:has(#street)'].map((part) =>
        document.querySelector(part)!.getBoundingClientRect(),
      ) as [DOMRect, DOMRect]
      // The choices may stand below the field or above it, so the smaller of the two gaps counts.
      // A list that ends at 398 above a field that begins at 399 has a distance of 1.
      return Math.min(Math.abs(choices.top - field.bottom), Math.abs(choices.bottom - field.top))
    })
  await expect.poll(distance).toBeLessThan(2)
})

// One case has many wheels, six with the seconds. The other has three, but with letters of double
// size.
test.each([
  ['a date with its time', 'D MMMM YYYY HH:mm:ss', '100%'],
  ['a date in large letters', 'D MMMM YYYY', '200%'],
])('a phone shows all wheels of %s', async (_, displayFormat, fontSize) => {
  const page = await openOnPhone({ class: 'IonDateTime', id: 'date', displayFormat, usePicker: 2 })
  // Sizes given in rem follow the font size of the root, so this enlarges them as a phone's own
  // setting for letters would.
  await page.addStyleTag({ content: `:root { font-size: ${fontSize} }` })
  await page.locator('#date').click()
  // The distance of the first wheel from the left and of the last from the right. Either would be
  // negative if the wheel went over the edge.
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
  [
    'the text beside a button',
    [
      { class: 'IonLabel', innerText: 'Data' },
      { class: 'IonButton', label: LONG },
    ],
    '.input-wrapper',
  ],
  [
    'the text beside a switch',
    [
      { class: 'IonLabel', id: 'name', innerText: 'Mensa' },
      { class: 'IonToggle', label: LONG },
    ],
    '#name',
  ],
])('a long text leaves room for %s', async (_, elements, part) => {
  // A case gives either one element or a list of them, and flat turns both into a plain list of
  // children.
  const page = await openStyled([{ class: 'IonItem', children: [elements].flat() }])
  const [left, , right] = (await edges(page, part)) as [number, number, number]
  expect(right).toBeGreaterThanOrEqual(0)
  // What remains of the width between both distances is the width of the part itself. If WIDTH
  // were 400, distances of 150 and 200 would leave 50, which is enough.
  expect(WIDTH - left - right).toBeGreaterThan(40)
})

test('beside its field, a date with its time shows all its wheels', async () => {
  const field = { class: 'IonDateTime', id: 'date', displayFormat: 'D MMMM YYYY HH:mm', usePicker: 2 }
  const page = await openStyled([{ class: 'IonItem', children: [field] }], {
    viewport: { width: 1000, height: HEIGHT },
  })
  await page.locator('#date').click()
  const [box, first, last] = await Promise.all(
    ['.picker-columns', '.picker-col:first-child', '.picker-col:last-child'].map((part) => edges(page, part)),
  )
  // Measured against the box of the wheels and not the screen, since on a wide screen a wheel
  // could be cut off by its box and still lie inside the page.
  expect(first![0]).toBeGreaterThanOrEqual(box![0]!)
  expect(last![2]).toBeGreaterThanOrEqual(box![2]!)
})

/** Draws a finger over the page. */
async function pull(
  page: Page,
  from: readonly [number, number],
  to: readonly [number, number],
): Promise<void> {
  // Playwright's touchscreen can only tap, so the drag is sent as raw touch events through a
  // session of the browser's own protocol, which Chromium offers.
  const finger = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', part?: number): Promise<unknown> => {
    // The place after a part of the way. From 100 to 300, a quarter of the way gives 150.
    const at = (axis: 0 | 1): number => from[axis] + (to[axis] - from[axis]) * part!
    return finger.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: part === undefined ? [] : [{ x: at(0), y: at(1) }],
    })
  }
  await touch('touchStart', 0)
  // Twenty steps of 5% each make a movement that the page can follow, where one jump could skip
  // what happens on the way.
  for (let step = 1; step <= 20; step++) await touch('touchMove', step / 20)
  await touch('touchEnd')
}

test.each(['IonSelect', 'IonDateTime'])('outside a row, %s covers nothing else', async (field) => {
  const button = { class: 'IonButton', id: 'above', label: 'Ordina', events: ['onClick'] }
  const content = { class: 'IonContent', children: [button, { class: field, id: 'field' }] }
  const page = await openStyled([{ class: 'IonPage', children: [content] }])
  // The trial click fails if the field, which has no row around it to hold it, spreads over the
  // button above.
  await page.locator('#above').click({ trial: true })
})

test('a finger pulls the knob of a range to the end', async () => {
  const page = await openStyled([{ class: 'IonRange', id: 'range', min: 0, max: 100, value: 0 }], {
    hasTouch: true,
  })
  const knob = (await page.locator('.range-knob-handle').boundingBox())!
  const [x, y] = [knob.x + knob.width / 2, knob.y + knob.height / 2]
  // Starts at the middle of the knob and stays at its height up to the right edge of the screen,
  // where the value must be the largest, 100.
  await pull(page, [x, y], [WIDTH, y])
  await expect.poll(() => page.locator('.range-knob-handle').getAttribute('aria-valuenow')).toBe('100')
})

test('a finger that scrolls from the corner of a long text leaves its field as high as it is', async () => {
  const text = { class: 'IonInput', type: 'textarea', id: 'notes', style: { height: '120px' } }
  const page = await openStyled([{ class: 'IonItem', children: [text] }], { hasTouch: true, isMobile: true })
  const field = page.locator('#notes')
  const { x, y, width, height } = (await field.boundingBox())!
  // Begins 4 pixels inside the lower right corner, where browsers let a text field be resized, and
  // goes 60 pixels up. If that resized the field, its height would change.
  await pull(page, [x + width - 4, y + height - 4], [x + width - 4, y + height - 64])
  expect((await field.boundingBox())!.height).toBe(height)
})

test('a row’s own text keeps the blanks around its markup, and stands where others do', async () => {
  // Both rows show the same words, one with markup and one without, so the plain row tells how the
  // other should look.
  const page = await openStyled([
    { class: 'IonItem', innerHTML: '<b>Riga</b> con <i>html</i>' },
    { class: 'IonItem', innerText: 'Riga con html' },
  ])
  for (const platform of ['md', 'ios'] as const) {
    // The rows stay while a platform's sheet is added, and the later sheet comes after the earlier
    // one, so its rules win where they are equally strong.
    await page.addStyleTag({ content: await sheetOf(platform) })
    const [marked, plain] = await page.locator('.item').evaluateAll((rows: HTMLElement[]) =>
      rows.map((row) => {
        const text = document.createRange()
        text.selectNodeContents(row.querySelector('.input-wrapper')!)
        const [{ top, left }, from] = [text.getBoundingClientRect(), row.getBoundingClientRect()]
        // The text would read "Rigacon" if the blanks were lost. Both positions count from the
        // row's own corner, since the two rows stand one below the other.
        return [row.innerText, row.offsetHeight, left - from.left, Math.round(top - from.top)]
      }),
    )
    expect(marked).toEqual(plain)
  }
})

test('with large letters, the icon of a row stands beside its text', async () => {
  const row = [
    { class: 'IonIcon', id: 'icon', icon: 'ion:star', itemLeft: true },
    { class: 'IonLabel', id: 'label', innerText: 'Via Roma' },
  ]
  const page = await openStyled([{ class: 'IonItem', children: row }])
  // Twice the browser's usual 16 pixels, so that an icon growing with the letters would run into a
  // label with a fixed place.
  await page.addStyleTag({ content: ':root { font-size: 32px }' })
  const [icon, label] = [(await edges(page, '#icon'))[0]!, (await edges(page, '#label'))[0]!]
  const size = await page.locator('#icon').evaluate((node) => parseFloat(getComputedStyle(node).fontSize))
  // From left edge to left edge there must be more than the icon's size, or the label would begin
  // on top of it.
  expect(label - icon).toBeGreaterThan(size)
})

test('pictures of the options behind a row are as small as icons', async () => {
  const options = { class: 'IonSwipe', id: 'options', commands: [{ v: 1, src: 'svg:star' }] }
  const page = await openStyled([{ class: 'IonItem', children: [options] }])
  await call(page, 'options', 'show', true)
  expect((await page.locator('#options svg').boundingBox())!.width).toBe(24)
})

test('a row that is open makes room for other options, and closes without them', async () => {
  const commands = ['Elimina', 'Modifica', 'Altro'].map((n, v) => ({ n, v }))
  const options = { class: 'IonSwipe', id: 'options', commands: commands.slice(2) }
  const page = await openStyled([{ class: 'IonItem', id: 'row', children: [options] }])
  await call(page, 'options', 'show', true)
  const gap = async (): Promise<number> => {
    const [row, first] = await Promise.all(
      ['#row', '#options button:first-child'].map((part) => edges(page, part)),
    )
    // The row's right edge, counted from the left, against the left edge of the first option. If
    // the open row has moved 80 to the left, the option must begin at WIDTH minus 80, which gives
    // 0.
    return first![0]! - (WIDTH - row![2]!)
  }
  // Goes from one option to three and back to two, so the open row has to move both further and
  // back.
  for (const count of [1, 3, 2]) {
    await update(page, 'options', { commands: commands.slice(0, count) })
    await expect.poll(gap).toBe(0)
  }
  await remove(page, 'row', 'options')
  // Without options nothing is left to show, so the row must return to the left edge by itself.
  await expect.poll(async () => (await edges(page, '#row'))[0]).toBe(0)
})

test('a handle can be reached in an item that belongs to a checkbox', async () => {
  const children = [
    { class: 'IonCheckbox', id: 'done' },
    { class: 'ListSorter', id: 'handle' },
  ]
  const list = { class: 'IonList', id: 'list', children: [{ class: 'IonItem', id: 'task', children }] }
  const page = await openStyled([list], { fixture: 'client/widgets/others.fixture.ts' })
  const isOnTop = page.locator('#handle').evaluate((node) => {
    const { left, top } = node.getBoundingClientRect()
    // Looks up what lies on top inside the handle. The checkbox of the row may spread over the
    // item, but not over this point.
    return node.contains(document.elementFromPoint(left + 20, top + 20))
  })
  expect(await isOnTop).toBe(true)
})

test.each([
  ['IonToggle', 'IonItem'],
  ['IonCheckbox', 'IonItem'],
  ['IonCheckbox', 'Container'],
])('of several switches in a row, a tap on its text reaches each: %s in %s', async (kind, around) => {
  const texts = ['Mail', 'SMS']
  const children = texts.map((label) => ({ class: kind, id: label, label }))
  const page = await openStyled([{ class: around, children }])
  for (const name of texts) {
    const text = (await page.getByText(name).boundingBox())!
    // Taps the text, not the switch. If the first switch took all taps in the row, the second one
    // would stay unchecked and fail below.
    await page.mouse.click(text.x + 5, text.y + 5)
    expect(await page.locator(`#${name} button`).getAttribute('aria-checked')).toBe('true')
  }
})

test.each([
  ['IonCheckbox', 'IonCheckbox'],
  ['IonRadio', 'IonCheckbox'],
  ['IonInput', 'IonCheckbox'],
  ['IonDateTime', 'IonDateTime'],
  ['IonInput', 'IonCheckbox', 'Altro'],
])('a tap on %s reaches it in a row with %s', async (kind, other, label?: string) => {
  // The label is undefined except in the last case, where the other element brings a text of its
  // own.
  const children = [
    { class: 'IonLabel', id: 'text', innerText: 'Dal' },
    { class: kind, id: 'first' },
    { class: other, id: 'other', label },
  ]
  const page = await openStyled([{ class: 'IonList', children: [{ class: 'IonItem', children }] }])
  const isOnTop = page.locator('#first').evaluate((node) => {
    const { x, y, width, height } = node.getBoundingClientRect()
    // Whatever lies at the middle of the first element must be inside it, so the other one may not
    // cover it to catch taps for the whole row.
    return node.contains(document.elementFromPoint(x + width / 2, y + height / 2))
  })
  expect(await isOnTop).toBe(true)
})

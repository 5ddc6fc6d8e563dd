// The field that suggests what could be meant.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../../../test/support/browser'
import { openMobileWidgets, told, update } from '../../../test/support/widgetsPage'

let browser: Browser
beforeAll(async () => {
  browser = await launchBrowser()
})
afterAll(() => browser.close())

/**
 * v is the value, n the name and d a second line. "mel" fits two names, and the brackets in the
 * other show whether typed text is taken literally.
 */
const FRUIT = [
  { v: 1, n: 'Mela' },
  { v: 2, n: 'Pera (bio)', d: 'di stagione' },
  { v: 3, n: 'Melone' },
]

/** The field "x", and below it a button that takes the focus. */
async function open(properties: object = {}, options: object = {}): Promise<Page> {
  // The properties come last, so a test can replace the class, the events or the label.
  const field = { class: 'IonAutoComplete', id: 'x', label: 'Frutta', events: ['onChange'], ...properties }
  const page = await openMobileWidgets(
    browser,
    [
      { class: 'IonItem', id: 'item', children: [field] },
      { class: 'IonButton', id: 'other', label: 'Altro' },
    ],
    { reducedMotion: 'reduce', ...options },
  )
  // The root gets the height of the window. With border-box, padding added later counts within
  // that height, as in the test where the list opens upwards.
  await page.evaluate(() => {
    Object.assign(document.querySelector<HTMLElement>('#app-ui')!.style, {
      height: '100vh',
      boxSizing: 'border-box',
    })
  })
  return page
}

/**
 * This reads at once and doesn't wait for options, so tests poll it where a list comes with an
 * update.
 */
const offered = (page: Page): Promise<string[]> => page.getByRole('option').allInnerTexts()
const shown = (page: Page): Promise<string> => page.getByLabel('Frutta').inputValue()

test('what is typed finds choices anywhere and literally; a tap takes one and leaves the focus in the field', async () => {
  const page = await open({ list: FRUIT }, { hasTouch: true })
  await page.getByLabel('Frutta').fill('mel')
  expect(await offered(page)).toEqual(['Mela', 'Melone'])
  // As a pattern, an open bracket would be an error. The capital B also shows that case doesn't
  // matter.
  await page.getByLabel('Frutta').fill('(B')
  expect(await offered(page)).toEqual([expect.stringMatching(/^Pera \(bio\)\s+di stagione$/)])
  await page.getByRole('option').tap()
  // The value and its name come before the event, all in one list.
  expect(await told(page)).toEqual([['x.value', 2], ['x.selectedText', 'Pera (bio)'], 'x onChange'])
  expect([await shown(page), await offered(page)]).toEqual(['Pera (bio)', []])
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('x')
})

test('keys choose, and take the text back', async () => {
  const page = await open({ list: FRUIT, value: 2 })
  // The name must be there before typing starts, or Escape would have nothing to bring back.
  await expect.poll(() => shown(page)).toBe('Pera (bio)')
  await page.getByLabel('Frutta').fill('mel')
  await page.keyboard.press('Escape')
  expect([await shown(page), await offered(page), await told(page)]).toEqual(['Pera (bio)', [], []])
  await page.getByLabel('Frutta').fill('mel')
  // Nothing is marked at first, so the first ArrowDown marks Mela and the second Melone.
  for (const key of ['ArrowDown', 'ArrowDown', 'Enter']) await page.keyboard.press(key)
  expect([await shown(page), (await told(page))[0]]).toEqual(['Melone', ['x.value', 3]])
})

test('whoever clears the field is offered nothing until he types, unless it opens by itself', async () => {
  for (const [openOnFocus, count] of [
    [false, 0],
    [true, FRUIT.length],
  ] as const) {
    const page = await open({ list: FRUIT, value: 2, clear: true, openOnFocus })
    await expect.poll(() => shown(page)).toBe('Pera (bio)')
    // The event is sent directly, since a real click would wait until the icon can be seen and
    // hit.
    await page.locator('.text-input-clear-icon').dispatchEvent('click')
    expect([await shown(page), await offered(page)]).toEqual(['', expect.objectContaining({ length: count })])
  }
})

test('the application side finds the choices; whoever has left before they came gets the first one', async () => {
  // No list is given, so every choice here comes from an update that answers onFilter.
  const page = await open({ events: ['onChange', 'onFilter'], autoAccept: true })
  await page.getByLabel('Frutta').fill('verde')
  expect(await told(page)).toEqual([['x.filter', 'verde'], ['x.selectedText', 'verde'], 'x onFilter'])
  await update(page, 'x', { list: FRUIT })
  await expect.poll(() => offered(page)).toHaveLength(3)
  await page.getByLabel('Frutta').fill('rossa')
  // An empty answer leaves autoAccept nothing to take when the focus goes away.
  await update(page, 'x', { list: [] })
  await expect.poll(() => offered(page)).toEqual([])
  await page.getByRole('button', { name: 'Altro' }).focus()
  // Throws away the reports so far, so that the next call holds just what the late list causes.
  await told(page)
  await update(page, 'x', { list: FRUIT })
  await expect.poll(() => shown(page)).toBe('Mela')
  // The list came after the user had left, and its first entry is still taken and told like a
  // choice of his own.
  expect(await told(page)).toEqual([['x.value', 1], ['x.selectedText', 'Mela'], 'x onChange'])
  await page.getByLabel('Frutta').fill('aspra')
  await told(page)
  await page.keyboard.press('Escape')
  // Going back to Mela tells the filter again, but without onFilter, so the application side isn't
  // asked to search.
  expect([await shown(page), await told(page)]).toEqual(['Mela', [['x.filter', 'Mela']]])
})

test('whoever goes on before there are choices for his last letters gets none of those for the earlier ones', async () => {
  const ways = [
    [['Enter'], 'Melone'],
    [['Tab'], 'Melone'],
    // He has selected it himself.
    [['ArrowDown', 'Enter'], 'Pera (bio)'],
  ] as const
  // Each way starts with choices for "me" on the screen while those for "melo" are still to come.
  for (const [keys, taken] of ways) {
    const page = await open({ events: ['onChange', 'onFilter'], autoAccept: true })
    await page.getByLabel('Frutta').fill('me')
    await update(page, 'x', { list: FRUIT })
    await expect.poll(() => offered(page)).toHaveLength(3)
    await page.getByLabel('Frutta').fill('melo')
    // Enter and Tab must wait for the new answer, or they would take Mela. With autoAccept the
    // first choice is already marked, so a single ArrowDown reaches Pera (bio), and that stays
    // although the later answer lacks it.
    for (const key of keys) await page.keyboard.press(key)
    await update(page, 'x', { list: FRUIT.slice(2) })
    await expect.poll(() => shown(page)).toBe(taken)
    // The late answer must not open the list again.
    expect(await offered(page)).toEqual([])
  }
})

test('whoever leaves a field for which nothing was found reaches the page behind it', async () => {
  const cleared = (page: Page): Promise<void> => page.locator('.text-input-clear-icon').dispatchEvent('click')
  const typed = (page: Page): Promise<void> => page.getByLabel('Frutta').fill('xyz')
  // Here the application side has answered, but with nothing.
  const asked = async (page: Page): Promise<void> => {
    await typed(page)
    await update(page, 'x', { list: [] })
  }
  const events = ['onChange', 'onFilter']
  // In the first two ways the field returns to the name it had. In the third there is no name to
  // return to, and the typed text stays.
  const ways = [
    [{ list: FRUIT }, typed, 'Pera (bio)'],
    [{ events, filter: 'Pera' }, cleared, 'Pera'],
    // The app may still find something, or look it up itself.
    [{ events }, asked, 'xyz'],
  ] as const
  for (const [properties, act, left] of ways) {
    const page = await open({ value: 2, clear: true, autoAccept: true, ...properties })
    await page.getByLabel('Frutta').focus()
    await act(page)
    // The panel is there even without choices. Waiting for it makes sure that the count of 0 below
    // means removed, not yet to come.
    await page.locator('.ion-autocomplete-cmp').waitFor({ state: 'attached' })
    await page.getByRole('button', { name: 'Altro' }).focus()
    // Counted once, without polling: the panel must be gone as soon as the focus has moved, or it
    // would cover what lies behind.
    expect(await page.locator('.ion-autocomplete-cmp').count()).toBe(0)
    expect(await shown(page)).toBe(left)
  }
  const page = await open({ list: FRUIT, openOnFocus: true })
  await typed(page)
  expect(await offered(page)).toEqual([])
  await page.getByLabel('Frutta').click()
  // A click offers the whole list again, though "xyz" fits none of it.
  expect(await offered(page)).toHaveLength(FRUIT.length)
})

test('new values and the empty one, where they are allowed', async () => {
  const page = await open({ list: FRUIT, acceptNewValues: true, allowNull: true, openOnFocus: true })
  await page.getByLabel('Frutta').click()
  // Three fruits and the empty choice that allowNull adds.
  expect(await offered(page)).toHaveLength(4)
  await page.getByLabel('Frutta').fill('Kiwi')
  // The plus marks a value that is on no list. It is part of the offer, not of the value.
  expect(await offered(page)).toEqual(['+Kiwi'])
  await page.keyboard.press('Enter')
  expect([await shown(page), (await told(page))[0]]).toEqual(['Kiwi', ['x.value', 'Kiwi']])
  await page.getByLabel('Frutta').fill('')
  await page.keyboard.press('Enter')
  // The empty choice is told as null, not as an empty text.
  expect([await shown(page), (await told(page))[0]]).toEqual(['', ['x.value', null]])
  // After a new one he takes a known one, and leaves it at that.
  for (const [text, key, left] of [
    ['Kiwi', 'Enter', 'Kiwi'],
    ['Mela', 'Enter', 'Mela'],
    ['Ki', 'Escape', 'Mela'],
  ] as const) {
    // In the last round Escape must bring back Mela, the value taken last, and not the new value
    // before it.
    await page.getByLabel('Frutta').fill(text)
    await page.keyboard.press(key)
    expect(await shown(page)).toBe(left)
  }
})

test('whoever has opened all choices keeps them while the app brings them anew', async () => {
  const page = await open({ list: FRUIT, value: 1, openOnFocus: true })
  await page.getByLabel('Frutta').click()
  await update(page, 'x', { list: [...FRUIT, { v: 4, n: 'Uva' }] })
  // The field holds "Mela", which would fit one entry. All four must stay, since the user opened
  // the list and typed nothing.
  await expect.poll(() => offered(page)).toHaveLength(4)
})

test('near the end of the page the list opens upwards, and the keys turn with it', async () => {
  const page = await open({ list: FRUIT }, { viewport: { width: 390, height: 600 } })
  // The field starts 580px down in a window of 600px, so there is no room for a list below it.
  await page.addStyleTag({
    content:
      'ion-item, ion-list { display: block } #app-ui { padding-top: 580px } .ion-autocomplete-cmp { position: absolute }',
  })
  await page.getByLabel('Frutta').fill('mel')
  expect(await page.locator('.ion-autocomplete-cmp.is-above').count()).toBe(1)
  // Upwards, the first key press marks the last of the two matches, Melone, where ArrowDown would
  // start with Mela.
  for (const key of ['ArrowUp', 'Enter']) await page.keyboard.press(key)
  expect(await shown(page)).toBe('Melone')
})

test('the next record never shows the name of the one before, also if its own is still to come', async () => {
  const page = await open({ list: FRUIT, value: 1 })
  await expect.poll(() => shown(page)).toBe('Mela')
  await update(page, 'x', { value: 4 })
  // Read without polling: no moment may pass in which value 4 stands under the name Mela.
  expect(await shown(page)).toBe('')
  await update(page, 'x', { list: [...FRUIT, { v: 4, n: 'Uva' }] })
  await expect.poll(() => shown(page)).toBe('Uva')
})

test('after a search in a data map the next record’s value still has its name, and no other', async () => {
  const page = await open()
  // Answers in the form of a data map: the names of the columns, then one array for each row.
  const answer = (...data: unknown[][]): Promise<void> =>
    update(page, 'x', { data: { columns: ['id', 'name'], data } })
  const next = async (value: number): Promise<string> => {
    await update(page, 'x', { value })
    return shown(page)
  }
  await answer([1, 'Mela'], [2, 'Pera'], [3, 'Melone'])
  // Two rounds, because the second search starts from what the first one has left behind.
  for (const text of ['per', 'pera']) {
    await page.getByLabel('Frutta').fill(text)
    await answer([2, 'Pera'])
    await expect.poll(() => offered(page)).toHaveLength(1)
    await page.getByRole('option').click()
    // The search left one row, yet 1 and 3 keep their names from the first answer. No answer has
    // held 4, so it shows nothing.
    expect([await next(1), await next(3), await next(4)]).toEqual(['Mela', 'Melone', ''])
  }
  // He chooses before the answer for his last letter comes.
  await page.getByLabel('Frutta').fill('per')
  await answer([2, 'Pera'])
  await expect.poll(() => offered(page)).toHaveLength(1)
  await page.getByLabel('Frutta').fill('pera')
  await page.getByRole('option').click()
  // The answer for "pera" comes when the choice is already made. It still belongs to the search
  // and must not replace the full list, or value 1 would lose its name.
  await answer([2, 'Pera'])
  expect(await next(1)).toBe('Mela')
  // The rows of something else.
  await answer([4, 'Pane'])
  // No search is running now, so these rows replace the list: 4 has a name and 1 has lost its own.
  expect([await next(4), await next(1)]).toEqual(['Pane', ''])
})

test('a page that is loaded again shows the name of the present value, not what was found for an earlier one', async () => {
  // The filter and the text are left over from an earlier value. Value 1 is Mela, so the Pera
  // given here must give way once the rows arrive.
  const page = await open({ value: 1, filter: ' ', selectedText: 'Pera' })
  await update(page, 'x', {
    data: {
      columns: ['id', 'name'],
      data: [
        [1, 'Mela'],
        [2, 'Pera'],
      ],
    },
  })
  await expect.poll(() => shown(page)).toBe('Mela')
})

test('rows of a data map are choices, by the names of their columns', async () => {
  const page = await open()
  const data = [
    ['Da Gino', 'Via Roma', 'a'],
    ['Vesuvio', 'Corso Italia', 'b'],
  ]
  await update(page, 'x', { data: { columns: ['Name', 'Detail', 'Code'], data } })
  // A single row without columns, followed by its position. It takes the place of Vesuvio, as
  // positions count from 0.
  await update(page, 'x', { data: { data: ['Sakura', 'Via Po', 'c'] } })
  await update(page, 'x', { data: { pos: 1 } })
  await update(page, 'x', { value: 'c' })
  await expect.poll(() => shown(page)).toBe('Sakura')
  // The field is left and entered again, so ArrowDown opens the whole list and not a search for
  // "Sakura".
  await page.keyboard.press('Tab')
  await page.getByLabel('Frutta').press('ArrowDown')
  expect(await offered(page)).toEqual(
    ['Da Gino', 'Sakura'].map((name) => expect.stringContaining(name) as string),
  )
})

test('a general combo box takes what was typed when its user leaves it, and opens for nobody while it is closed in any way', async () => {
  const page = await open(
    { class: 'Autocomplete', list: FRUIT, acceptNewValues: true },
    { fixture: 'client/widgets/others.fixture.ts' },
  )
  // Returns the first report after the focus has moved on, or undefined if there was none.
  const leaveWith = async (text: string): Promise<unknown> => {
    await page.getByLabel('Frutta').fill(text)
    await page.getByRole('button', { name: 'Altro' }).focus()
    return (await told(page))[0]
  }
  expect(await leaveWith('Kiwi')).toEqual(['x.value', 'Kiwi'])
  // A typed name that is on the list gives the value of its entry, not the text.
  expect(await leaveWith('Mela')).toEqual(['x.value', 1])
  // The same name again changes nothing, so nothing is told.
  expect([await leaveWith('Mela'), await shown(page)]).toEqual([undefined, 'Mela'])
  // Without allowNull the cleared field tells an empty text, unlike the null in the test of new
  // values.
  expect(await leaveWith('')).toEqual(['x.value', ''])
  await page.getByLabel('Frutta').fill('mel')
  for (const key of ['ArrowDown', 'Enter']) await page.keyboard.press(key)
  expect((await told(page))[0]).toEqual(['x.value', 1])
  await update(page, 'x', { disabled: true })
  // Lifting one lock must not lift the other: the field is still disabled.
  await update(page, 'x', { readonly: false })
  expect(await page.getByLabel('Frutta').isDisabled()).toBe(true)
})

test('a general combo box looks like its value, marks what was typed, and opens for a text of the application side', async () => {
  const page = await open(
    {
      class: 'Autocomplete',
      list: [{ v: 1, n: 'Mela', src: 'svg:apple', s: 'color: red' }, ...FRUIT.slice(1)],
      value: 1,
      rowClass: 'big',
      rightImage: 'cls:star',
    },
    { fixture: 'client/widgets/others.fixture.ts' },
  )
  await expect.poll(() => shown(page)).toBe('Mela')
  // The src of the chosen entry becomes the field's picture; "svg:apple" points to the symbol
  // #apple.
  expect(await page.locator('ion-input use').getAttribute('href')).toBe('#apple')
  const look = (): Promise<string[]> =>
    page.locator('.combo-box').evaluate(({ style, title }: HTMLElement) => [style.color, title])
  // The colour comes from the entry's s. The title is empty because this entry has no d.
  expect(await look()).toEqual(['red', ''])
  await page.locator('.star').dispatchEvent('click')
  // The image at the right tells its own click and doesn't open the list.
  expect([await told(page), await offered(page)]).toEqual([['x onClick'], []])
  await update(page, 'x', { filter: 'LO' })
  expect(await page.locator('.big').allInnerTexts()).toEqual(['Melone'])
  // The filter was "LO", but the mark keeps the letters as the name writes them.
  expect(await page.locator('mark').allInnerTexts()).toEqual(['lo'])
  await update(page, 'x', { filter: null })
  expect(await offered(page)).toEqual([])
  await update(page, 'x', { value: 2 })
  // Pera (bio) has no style of its own, so the red must go, and its d becomes the title.
  expect(await look()).toEqual(['', 'di stagione'])
  // The next record has one that is on no list.
  await update(page, 'x', { value: 77 })
  // This class shows an unknown value itself, where IonAutoComplete leaves the field empty.
  expect(await shown(page)).toBe('77')
})

test('the search of a general combo box ends with its list, and the value keeps its name', async () => {
  const page = await open({ class: 'Autocomplete' }, { fixture: 'client/widgets/others.fixture.ts' })
  const answer = (...data: unknown[][]): Promise<void> =>
    update(page, 'x', { data: { columns: ['id', 'name'], data } })
  const search = async (text: string, ...found: unknown[][]): Promise<void> => {
    await page.getByLabel('Frutta').fill(text)
    await answer(...found)
    await expect.poll(() => offered(page)).toHaveLength(found.length)
  }
  // Leaves out the reports of the typed text, which would hide the order of the others. String
  // turns a pair into "x.selectedText,pe", so its start can be compared.
  const news = async (): Promise<unknown[]> =>
    (await told(page)).filter((one) => !String(one).startsWith('x.selectedText'))
  await answer([1, 'Mela'])
  await search('pe', [2, 'Pera'])
  await page.getByRole('option').click()
  // How a search is told. A filter of null ends it and lets the application side send the full
  // list again.
  const asked = (text: string | null): unknown[] => [['x.filter', text], 'x onFilter']
  // The search ends before the new value is told.
  expect(await news()).toEqual([...asked('pe'), ...asked(null), ['x.value', 2], 'x onChange'])
  // The first rows of many.
  await answer([1, 'Mela'])
  await search('me', [1, 'Mela'])
  await page.keyboard.press('Escape')
  // Giving up with Escape ends the search in the same way as choosing does.
  expect((await news()).slice(-2)).toEqual(asked(null))
  // The rows now hold nothing but Mela. The name of value 2 must have been kept from the moment it
  // was chosen.
  expect(await shown(page)).toBe('Pera')
})

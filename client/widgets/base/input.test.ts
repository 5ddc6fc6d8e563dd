// Fields in Chromium, edited by real key presses and touches.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { PropertyChange } from '../../../common/protocol'
import { launchBrowser } from '../../../test/support/browser'
import {
  insert,
  openMobileWidgets,
  openWidgets,
  remove,
  told,
  update,
} from '../../../test/support/widgetsPage'
import type * as WidgetsFixture from './widgets.fixture'

/**
 * Drives fields in a real browser and compares what they show with what they tell the application
 * side. Each test opens its own page in one shared browser, then mixes acts of the user with
 * updates that play the part of the application side. Messages come back in the order of sending:
 * a changed property as a pair like ['f.value', 15], an event as a string like 'f onInput'.
 * Reading them also empties the list, so a later check sees just what came since, and some tests
 * read them merely to drop them.
 */
declare const fixture: WidgetsFixture.Fixture

/**
 * Set before the first test runs, so it can be read inside tests and helpers but not while the
 * tables of cases are built.
 */
let browser: Browser

beforeAll(async () => {
  browser = await launchBrowser()
})

// The tests leave their pages open; closing the browser ends those too.
afterAll(() => browser.close())

/** A list with a row for each field. */
const listOf = (...fields: { id: string; c: string; [property: string]: unknown }[]): object => ({
  id: 'list',
  c: 'Container',
  position: 0,
  children: fields.map((field) => ({ id: `row-${field.id}`, c: 'Container', children: [field] })),
})

/** The list is sorted, and the field's row is the last one now. */
const moveRow = (page: Page, id: string): Promise<void> =>
  page.evaluate((child) => fixture.run([{ obj: 'list', id: 'insertBefore', cnt: { child } }]), {
    id: `row-${id}`,
  })

const open = (elements: object[], options?: Parameters<typeof openWidgets>[2]): Promise<Page> =>
  openWidgets(browser, elements, options)

// The keys go in one by one, and the value is what is told once the field is left. Without a
// decimal step a dot before three digits marks thousands, so "45.120" is 45120, while "12,50" is
// cut to 12. With a step of 0.01 the third decimal of "-12.345" is dropped. A 5 below the minimum
// 10 becomes 10, a lone minus gives back the old 5, and an emptied number is null, not 0. Selects
// and ranges tell strings, number fields tell numbers.
test.each<[properties: object, keys: string[], name: string, value: unknown]>([
  [{ type: 'text', v: 'ab' }, ['End', 'c'], 'value', 'abc'],
  [{ type: 'password', maxLength: 12, v: '§§§§§§§§' }, ['p', 'w'], 'value', 'pw'],
  [{ type: 'number', v: 7 }, ['Backspace', '0'], 'value', 0],
  [{ type: 'number', v: 0 }, ['Backspace'], 'value', null],
  [{ type: 'number', step: 0.25 }, ['1', '.', '2', '5'], 'value', 1.25],
  [{ type: 'number', step: 0.25 }, ['1', ',', '7', '5'], 'value', 1.75],
  [{ type: 'number', step: 0.01 }, ['-', '1', '2', '.', '3', '4', '5'], 'value', -12.34],
  [{ type: 'number', step: 0.01 }, '1.000,50'.split(''), 'value', 1000.5],
  [{ type: 'number', step: 0.01 }, '1.234.567'.split(''), 'value', 1_234_567],
  [{ type: 'number', step: 0.01 }, '1.234.567,89'.split(''), 'value', 1_234_567.89],
  [{ type: 'number', step: 0.001 }, '1.234.567,891'.split(''), 'value', 1_234_567.891],
  [{ type: 'number', step: 0.01 }, '12.345,5'.split(''), 'value', 12345.5],
  [{ type: 'number', step: 0.01, v: 1.5 }, ['End', '0', ',', '0', '5'], 'value', 1.5],
  [{ type: 'number' }, '45.120'.split(''), 'value', 45_120],
  [{ type: 'number' }, '12,50'.split(''), 'value', 12],
  [{ type: 'number' }, ['1', '2', ',', '5', '0', 'Control+a', '1', '3'], 'value', 13],
  [{ type: 'number', maxLength: 3 }, ['1', '2', '3', '4'], 'value', 123],
  [{ type: 'number', step: 0.01, pattern: '[0-9]*' }, ['1', '.', '5'], 'value', 1.5],
  [{ type: 'number', v: 5 }, ['Control+a', '-'], 'value', 5],
  [{ type: 'number', step: 0.25, v: 1.5 }, ['ArrowUp', 'ArrowUp', 'ArrowDown'], 'value', 1.75],
  [{ type: 'number', min: 10 }, ['1', '5'], 'value', 15],
  [{ type: 'number', min: 10, max: 20 }, ['5'], 'value', 10],
  [{ type: 'date' }, ['1', '2', '2', '4', '2', '0', '2', '6'], 'value', '2026-12-24'],
  [
    { type: 'date', v: '2026-12-24T00:00:00' },
    ['Backspace', 'ArrowRight', 'Backspace', 'ArrowRight', 'Backspace'],
    'value',
    '',
  ],
  [
    { type: 'datetime-local', v: '2026-12-24 18:30' },
    ['ArrowRight', 'ArrowRight', 'ArrowRight', '7'],
    'value',
    '2026-12-24T19:30',
  ],
  [{ type: 'textarea', v: 'a' }, ['Control+End', 'Enter', 'b'], 'value', 'a\nb'],
  [
    {
      type: 'select',
      v: 0,
      list: [
        { n: 'One', v: 1 },
        { n: 'None', v: 0 },
        { n: 'Two', v: 2 },
      ],
    },
    ['T'],
    'value',
    '2',
  ],
  [{ type: 'checkbox' }, ['Space'], 'checked', true],
  [{ type: 'range', min: 100, max: 200, v: 150 }, ['ArrowRight'], 'value', '151'],
])('a field with %o takes %j', async (properties, keys, name, value) => {
  const page = await open([{ id: 'f', c: 'Input', ...properties }])
  await page.locator('#f').focus()
  // Single presses matter for dates: they fill one part after the other. In the field with 18:30,
  // three steps to the right reach the hour, and 7 gives 19:30 because the afternoon half stays as
  // it was.
  for (const key of keys) await page.keyboard.press(key)
  // Leaving the field ends the edit. Without an 'onInput' event, this is when a typed text is
  // told.
  await page.evaluate(() => (document.activeElement as HTMLElement).blur())
  // How many messages come earlier depends on the kind of field, so just the last two count: the
  // error is cleared first, then the value follows.
  expect((await told(page)).slice(-2)).toEqual([
    ['f.errorText', ''],
    [`f.${name}`, value],
  ])
})

test('a whole number that is pasted with its thousands is taken as a whole', async () => {
  const page = await open([{ id: 'f', c: 'Input', type: 'number', v: 7 }])
  await page.locator('#f').selectText()
  // The text arrives in one piece, without key presses, so a filter on keys alone would let the
  // currency sign and the dot through. No step is given, so the dot before three digits is read as
  // thousands.
  await page.keyboard.insertText('€ 1.234')
  expect(await page.inputValue('#f')).toBe('1234')
})

test('the mouse wheel over a number that is typed moves the page, not the number', async () => {
  const children = [
    { id: 'f', c: 'Input', type: 'number' },
    { id: 'long', c: 'Container', s: { height: '1000px' } },
  ]
  // The list is 100 pixels high and holds a child of 1000, so there is something to scroll.
  const page = await open([
    { id: 'list', c: 'Container', s: { height: '100px', overflow: 'auto' }, children },
  ])
  // A click, not a scripted focus, because the mouse has to be over the field when the wheel
  // turns.
  await page.locator('#f').click()
  await page.keyboard.type('9625')
  await page.mouse.wheel(0, 30)
  // The browser scrolls a moment after the wheel event, hence the repeated look.
  await expect.poll(() => page.evaluate(() => document.getElementById('list')!.scrollTop)).toBeGreaterThan(0)
  // The digit lands at the end of 9625, which shows that the field kept its focus, its number and
  // its caret through the scrolling.
  await page.keyboard.type('0')
  expect(await page.inputValue('#f')).toBe('96250')
  // He may do both at once.
  await page.evaluate(() => {
    const turn = (): unknown => document.getElementById('f')!.dispatchEvent(new WheelEvent('wheel'))
    // Capturing at the window runs before the handlers of the field itself, so the wheel turns in
    // the middle of the key press. The digit of that same press must still arrive.
    window.addEventListener('keydown', turn, { capture: true, once: true })
  })
  await page.keyboard.type('1')
  expect(await page.inputValue('#f')).toBe('962501')
})

test('a number stays as its user types it until he has finished, and takes nothing else', async () => {
  const page = await open([{ id: 'f', c: 'Input', type: 'number', step: 0.01, v: 12.34 }])
  await page.locator('#f').focus()
  // Two steps left of the end the caret is right after "12.". The 9 and the 5 go in there, the
  // minus and the letter are refused, which makes 12.9534. Four decimals are tolerated while the
  // edit lasts, and Enter shortens them to the two that the step allows.
  for (const key of ['End', 'ArrowLeft', 'ArrowLeft', '9', '-', 'a', '5']) await page.keyboard.press(key)
  expect(await page.inputValue('#f')).toBe('12.9534')
  await page.keyboard.press('Enter')
  expect(await page.inputValue('#f')).toBe('12.95')
})

test('the caret stays where the user types while the application side rewrites the text', async () => {
  const page = await open([{ id: 'f', c: 'Input', v: 'AB', events: ['onInput'] }])
  await page.locator('#f').focus()
  await page.keyboard.press('Home')
  await page.keyboard.press('ArrowRight')
  for (const key of 'xyz') {
    await page.keyboard.press(key)
    // Plays an application side that answers each key with capitals. After x the field holds "AxB"
    // and gets "AXB". If the caret jumped to the end with that, y would land behind the B.
    await update(page, 'f', { value: (await page.inputValue('#f')).toUpperCase() })
  }
  expect(await page.inputValue('#f')).toBe('AXYZB')
  // Whoever comes by the Tab key replaces all of it.
  await page.locator('#f').selectText()
  // The whole text was selected before this update, so the whole new text has to be selected after
  // it. Otherwise n would be added to it instead of replacing it.
  await update(page, 'f', { value: 'another text' })
  await page.keyboard.press('n')
  expect(await page.inputValue('#f')).toBe('n')
})

test('every key press is told when asked for, and the end of the edit only if it changes something', async () => {
  const page = await open([{ id: 'f', c: 'Input', type: 'number', min: 10, events: ['onInput'] }])
  await page.locator('#f').focus()
  await page.keyboard.type('15')
  // The wording of the message belongs to the browser and its language, so it is taken from a
  // plain field with the same limit and the same value, 1.
  const tooSmall = await page.evaluate(() => {
    const probe = Object.assign(document.createElement('input'), { type: 'number', min: '10', value: '1' })
    return probe.validationMessage
  })
  const events = await told(page)
  // The 1 on the way to 15 is below the minimum, yet it is told together with its error. The
  // second digit clears the error again.
  expect(events).toEqual([
    ['f.errorText', tooSmall],
    ['f.value', 1],
    'f onInput',
    ['f.errorText', ''],
    ['f.value', 15],
    'f onInput',
  ])
  // 15 has already been told and fits the limits, so ending the edit has nothing to add.
  await page.keyboard.press('Enter')
  expect(await told(page)).toEqual([])
  // Leaves "1" in the field. Its messages are dropped by the next line, so that what Enter causes
  // stands alone.
  await page.keyboard.press('Backspace')
  await told(page)
  await page.keyboard.press('Enter')
  // Ending the edit lifts 1 to the minimum 10. That is a change the user did not type, so it is
  // told like one, with the error cleared.
  expect(await told(page)).toEqual([['f.errorText', ''], ['f.value', 10], 'f onInput'])
})

test('touching a radio field tells that the others of its group are off', async () => {
  const radio = (id: string, radioGroup = 'pay'): object => ({
    id: `label-${id}`,
    c: 'Container',
    tag: 'label',
    children: [{ id, c: 'Input', type: 'radio', radioGroup, events: ['onChange'] }],
  })
  // Three fields share the group 'pay' and the fourth has another one, so nothing may be told
  // about 'd'. The page needs touch support for the tap.
  const page = await open([radio('a'), radio('b'), radio('c'), radio('d', 'other')], { hasTouch: true })
  await page.locator('#b').tap()
  // A browser fires no event at the radio fields that go off, so the field that goes on tells for
  // them. All states come before the event, so a handler of 'onChange' finds the group up to date.
  expect(await told(page)).toEqual([
    ['b.errorText', ''],
    ['b.checked', true],
    ['a.checked', false],
    ['c.checked', false],
    'b onChange',
  ])
})

test('half a date is an error once the user leaves it, and not before', async () => {
  const page = await open([{ id: 'f', c: 'Input', type: 'date' }])
  await page.locator('#f').focus()
  // Fills the month and nothing else. The browser then reports an empty value, which must not be
  // mistaken for a date that was deleted.
  await page.keyboard.type('12')
  expect(await told(page)).toEqual([])
  await page.keyboard.press('Enter')
  await page.evaluate(() => (document.activeElement as HTMLElement).blur())
  // Skips the first two messages and takes the third. Its text is the browser's own, so it is
  // enough that there is one.
  const [, , [property, message]] = (await told(page)) as [unknown, unknown, [string, string]]
  expect(property).toBe('f.errorText')
  expect(message).not.toBe('')
})

test('nobody hears of half a date, and its user types on when the list is sorted meanwhile', async () => {
  const page = await open([
    listOf({ id: 'f', c: 'Input', type: 'date', v: '2022-01-26' }, { id: 'g', c: 'Input' }),
  ])
  await page.locator('#f').focus()
  await page.keyboard.type('12')
  // The row moves while the caret is in the day, right after the month. The next digits must go
  // into the day and then the year, not start again at the month.
  await moveRow(page, 'f')
  await page.keyboard.type('072027')
  // Keeps the second half of each pair and drops empty ones, such as cleared errors. This works
  // because the field asks for no events, which would come as strings instead of pairs.
  const values = (await told(page)).flatMap((one) => (one as [string, string])[1] || [])
  // One value for each finished part: month, day, year. The years 2, 20 and 202 on the way to 2027
  // are not told.
  expect(values).toEqual(['2022-12-26', '2022-12-07', '2027-12-07'])
})

test('a value keeps its choice when the list comes later, also 0, and the user keeps his when it comes again', async () => {
  const page = await open([{ id: 'f', c: 'Input', type: 'select', v: 0 }])
  const list = [
    { n: '<b>One</b>', v: 1 },
    { n: 'None', v: 0 },
  ]
  // The list may come as JSON text or, as further down, as an array. The value 0 was set while
  // there was nothing to choose from and has to be remembered, although it is falsy.
  await update(page, 'f', { list: JSON.stringify(list) })
  expect(await page.inputValue('#f')).toBe('0')
  // The label is found with its angle brackets, so names are shown as text and not read as markup.
  await page.selectOption('#f', { label: '<b>One</b>' })
  // The new first row pushes the chosen one from place 0 to place 1. The choice has to be kept by
  // value; by place it would turn into "Two".
  await update(page, 'f', { list: [{ n: 'Two', v: 2 }, ...list] })
  expect(await page.inputValue('#f')).toBe('1')
})

test('a select without a value shows none of the choices that come later', async () => {
  const page = await open([{ id: 'f', c: 'Input', type: 'select', v: null }])
  await update(page, 'f', { list: [{ n: 'One', v: 1 }] })
  // By itself a browser selects the first choice of such a list. That would show "One" although
  // nobody has chosen it and the application side knows nothing of it.
  expect(await page.inputValue('#f')).toBe('')
  await page.selectOption('#f', '1')
  expect(await told(page)).toContainEqual(['f.value', '1'])
})

test('the choices follow the rows of a data map', async () => {
  const page = await open([{ id: 'f', c: 'Input', type: 'select', v: 'c' }])
  const choices = (): Promise<unknown> =>
    page
      .locator('option')
      .evaluateAll((all) => all.map((option) => [option.getAttribute('value'), option.textContent]))
  await update(page, 'f', {
    data: {
      columns: ['id', 'name'],
      data: [
        ['a', 'Anna'],
        ['b', null],
      ],
    },
  })
  // A single row without a position is added at the end. It brings the choice for 'c', the value
  // the field has had from the start.
  await update(page, 'f', { data: { data: ['c', 'Carla'] } })
  expect(await page.inputValue('#f')).toBe('c')
  // With a position and a row, that place is replaced; the next update, with a position alone,
  // removes the row there. From a, b, c this leaves b with its new name, and c.
  await update(page, 'f', { data: { pos: 1, data: ['b', 'Bruno'] } })
  await update(page, 'f', { data: { pos: 0 } })
  expect(await choices()).toEqual([
    ['b', 'Bruno'],
    ['c', 'Carla'],
  ])
})

test('a field whose type changes keeps its text and tooltip, and goes on telling', async () => {
  const page = await open([
    {
      id: 'f',
      c: 'Input',
      cn: 'wide',
      placeholder: 'Note',
      tooltip: 'Citofono',
      events: ['onChange', 'onClick'],
    },
  ])
  await page.locator('#f').fill('ab')
  // A text area is another kind of node, so id, class, placeholder, text, tooltip and listeners
  // all have to reach the new one.
  await update(page, 'f', { type: 'textarea' })
  await told(page)
  // Matches only if tag, id, class and placeholder are right on one and the same node.
  const notes = page.locator('textarea#f.wide[placeholder=Note]')
  await notes.hover()
  await page.getByText('Citofono').waitFor()
  await notes.click()
  await page.keyboard.type('c')
  await page.evaluate(() => (document.activeElement as HTMLElement).blur())
  expect(await told(page)).toEqual(['f onClick', ['f.errorText', ''], ['f.value', 'abc'], 'f onChange'])
})

test("the application side's error stands until the value changes", async () => {
  const page = await open([{ id: 'f', c: 'Input', v: 'x', usePopupError: true }])
  await update(page, 'f', { errorText: 'Già preso' })
  await page.locator('#f').click()
  await page.getByText('Già preso').waitFor()
  await page.keyboard.type('y')
  await page.getByText('Già preso').waitFor({ state: 'detached' })
  // Brings back "x", the very value that was refused, so the error applies again without a word
  // from the application side.
  await page.keyboard.press('Backspace')
  await page.locator('.element-invalid').waitFor()
  await page.keyboard.type('y')
  await page.keyboard.press('Enter')
  // The field asks for no events, so the detour over "x" stays untold and Enter tells just the
  // final text.
  expect(await told(page)).toEqual([
    ['f.errorText', ''],
    ['f.value', 'xy'],
  ])
})

test('a field takes every text once its pattern is gone', async () => {
  const page = await open([{ id: 'f', c: 'Input', pattern: '\\d+', v: 'x' }])
  // The attribute has to go altogether. If null were written into it as a text, "x" would still
  // not match.
  await update(page, 'f', { pattern: null })
  expect(await page.locator('#f:valid').count()).toBe(1)
})

test('a range shows its value when its limits come later', async () => {
  // A browser cuts the value of a range to its limits, here 40 to 5. The wanted 40 must therefore
  // be kept apart from the node, to be set again when the maximum grows.
  const page = await open([{ id: 'f', c: 'Input', type: 'range', max: 5, v: 40 }])
  await update(page, 'f', { max: 100 })
  expect(await page.locator('#f').inputValue()).toBe('40')
})

test("another user's edit shows, and one's own echo leaves the caret alone", async () => {
  const page = await open([{ id: 'f', c: 'Input', v: 'abcd' }])
  const own = await page.evaluate(() => fixture.client.id)
  await page.locator('#f').focus()
  for (const key of ['Home', 'x']) await page.keyboard.press(key)
  // An echo of the user's own earlier value. Showing it would take away the x he has typed since.
  await update(page, 'f', { value: 'abcd', clid: { value: own } })
  // From somebody else, but equal to what the field shows already. Setting it anyway could move
  // the caret, and y would no longer land right after x.
  await update(page, 'f', { value: 'xabcd', clid: { value: 'other' } })
  await page.keyboard.press('y')
  expect(await page.inputValue('#f')).toBe('xyabcd')
  await update(page, 'f', { value: 'new', clid: { value: 'other' } })
  expect(await page.inputValue('#f')).toBe('new')
})

test('what somebody has entered shows again when the app had set another value before it heard of that', async () => {
  const page = await open([
    { id: 'f', c: 'Input' },
    { id: 'g', c: 'Input', type: 'checkbox' },
  ])
  const own = await page.evaluate(() => fixture.client.id)
  await page.locator('#f').fill('mine')
  await page.locator('#g').check()
  await update(page, 'f', { value: 'theirs' })
  await update(page, 'g', { checked: false })
  // Here the echo has to be shown, because "theirs" replaced the text in between. An echo may be
  // skipped just as long as the field still shows what its user entered.
  await update(page, 'f', { value: 'mine', clid: { value: own } })
  await update(page, 'g', { checked: true, clid: { checked: own } })
  expect([await page.inputValue('#f'), await page.locator('#g').isChecked()]).toEqual(['mine', true])
})

test('what somebody has entered in a row that leaves the page and comes back at once shows there again', async () => {
  const field = { id: 'f', c: 'Input' }
  const page = await open([{ id: 'row', c: 'Container', children: [field] }])
  const own = await page.evaluate(() => fixture.client.id)
  await page.locator('#f').fill('mine')
  await remove(page, 'row', 'f')
  // The same id comes back with an empty field. What was known about the entered text must not
  // make the new field skip the echo that follows.
  await insert(page, 'row', field)
  await update(page, 'f', { value: 'mine', clid: { value: own } })
  expect(await page.inputValue('#f')).toBe('mine')
})

test('an answer to an earlier edit leaves alone what the user has typed since', async () => {
  const page = await open([{ id: 'f', c: 'Input', events: ['onInput'] }])
  const clid = await page.evaluate(() => fixture.client.id)
  await page.locator('#f').focus()
  await page.keyboard.type('abc')
  // With 'onInput' each key press counts as an edit, so "abc" is edit 3. An answer to edit 2 is
  // out of date and is dropped; the one to edit 3 is shown.
  await update(page, 'f', { value: 'AB', replaced: { value: { clid, edit: 2 } } })
  expect(await page.inputValue('#f')).toBe('abc')
  await update(page, 'f', { value: 'ABC', replaced: { value: { clid, edit: 3 } } })
  expect(await page.inputValue('#f')).toBe('ABC')
})

test('a text that is no number yet stays until its user leaves the field', async () => {
  const page = await open([{ id: 'f', c: 'Input', v: '5', events: ['onInput'] }])
  const clid = await page.evaluate(() => fixture.client.id)
  await page.locator('#f').selectText()
  await page.keyboard.type('-')
  // This answers the latest edit, so by its number it would be shown. The mark for an unfinished
  // text holds the 5 back until the field is left; otherwise nobody could type "-3".
  await update(page, 'f', { value: 5, replaced: { value: { clid, edit: 1, isUnfinished: true } } })
  expect(await page.inputValue('#f')).toBe('-')
  await page.keyboard.press('Tab')
  expect(await page.inputValue('#f')).toBe('5')
})

test('an answer to a change leaves alone what is typed into the field before the next change', async () => {
  const page = await open([{ id: 'f', c: 'Input', v: 'old' }])
  const clid = await page.evaluate(() => fixture.client.id)
  await page.locator('#f').fill('')
  // Filling a field fires just an input event, so the change is fired by hand. It tells the empty
  // text while the focus stays in the field.
  await page.locator('#f').dispatchEvent('change')
  await page.waitForFunction(() => fixture.sent.length > 0)
  // The number is read from the message itself, so that the answer refers to exactly that change.
  const edit = await page.evaluate(() => (fixture.sent.at(-1)!.content as PropertyChange).edit)
  await page.keyboard.type('new')
  // No later edit has been told, so the number alone makes this answer look current. The field
  // also has to notice that its text is no longer the one it told.
  await update(page, 'f', { value: '', replaced: { value: { clid, edit } } })
  expect(await page.inputValue('#f')).toBe('new')
})

test('somebody types on while others change the value, and finds theirs when he leaves it as it was', async () => {
  const page = await open([{ id: 'f', c: 'Input', type: 'number', v: 18 }])
  await page.locator('#f').focus()
  await page.keyboard.type('7')
  // Waits behind the "187" being typed. Two deletions bring 1875 back to 18, the value at the
  // start, so leaving the field counts as no edit and the waiting 210 appears.
  await update(page, 'f', { value: 210 })
  await page.keyboard.type('5')
  expect(await page.inputValue('#f')).toBe('1875')
  for (const key of ['Backspace', 'Backspace', 'Tab']) await page.keyboard.press(key)
  expect(await page.inputValue('#f')).toBe('210')
})

test.each([{}, { events: ['onInput'] }])(
  'whoever types in a form goes on in its next record as soon as that is shown: %o',
  async (events) => {
    const page = await open([{ id: 'f', c: 'Input', dataTurn: 0, ...events }])
    await page.locator('#f').focus()
    await page.keyboard.type('a')
    // Another 'dataTurn' means another record. The text so far belongs to the old one, so the new
    // value replaces it even in the middle of typing, and the caret goes behind it.
    await update(page, 'f', { dataTurn: 1, value: 'next ' })
    await page.keyboard.type('b')
    expect(await page.inputValue('#f')).toBe('next b')
    const changes = await page.evaluate(() =>
      fixture.sent.map(({ content }) => content as PropertyChange).filter(({ name }) => name === 'value'),
    )
    // The "a" has to be told with the turn it was typed in, or it would end up in the next record.
    // With 'onInput' that happens at the key press, without it at the switch at the latest.
    expect(changes[0]).toMatchObject({ value: 'a', dataTurn: 0 })
  },
)

test('whoever types in a form before its first record comes keeps his text', async () => {
  const page = await open([{ id: 'f', c: 'Input' }])
  await page.locator('#f').focus()
  await page.keyboard.type('a')
  // The field had no turn before, so this is not a switch between records, and the typed text wins
  // over the value that comes.
  await update(page, 'f', { dataTurn: 0, value: 'first' })
  await page.keyboard.type('b')
  expect(await page.inputValue('#f')).toBe('ab')
})

test('what somebody types into a row that goes is told', async () => {
  const page = await open([listOf({ id: 'a', c: 'Input', v: '1' })])
  await page.locator('#a').focus()
  await page.keyboard.type('7')
  // The row goes before the edit has ended, so the field has to tell its text on the way out or it
  // would be lost.
  await page.evaluate(() => fixture.run([{ obj: 'list', id: 'removeChild', cnt: { id: 'row-a' } }]))
  expect((await told(page)).at(-1)).toEqual(['a.value', '17'])
})

test.each([
  ['Input', openWidgets, 'a'],
  ['IonInput', openMobileWidgets, 'b'],
])('Enter ends an edit in an %s also when its list has been sorted', async (c, openPage, next) => {
  const fields = ['b', 'a'].map((id) => ({ id, c, events: ['onChange'] }))
  const page = await openPage(browser, [listOf(...fields)])
  await page.locator('#a').focus()
  await page.keyboard.type('7')
  // Turns the order b, a into a, b. Now 'b' comes after the field being edited, and the mobile
  // field goes there on Enter, while the plain one keeps the focus.
  await moveRow(page, 'b')
  await page.keyboard.press('Enter')
  const changed = await page.evaluate(() =>
    fixture.sent.flatMap(({ obj, id }) => (id === 'onChange' ? [obj] : [])),
  )
  expect([changed, await page.evaluate(() => document.activeElement?.id)]).toEqual([['a'], next])
})

test('whoever types into a list that goes as a whole is at the next button', async () => {
  const dialog = { id: 'dialog', c: 'Container', children: [listOf({ id: 'a', c: 'Input' })] }
  const page = await open([{ id: 'page', c: 'Container', children: [dialog, { id: 'next', c: 'Button' }] }])
  await page.locator('#a').focus()
  await page.keyboard.type('7')
  // Removes the dialog with the focused field inside. The focus would fall back to the page as a
  // whole; it has to reach the next element that can take it.
  await page.evaluate(() => fixture.run([{ obj: 'page', id: 'removeChild', cnt: { id: 'dialog' } }]))
  await page.waitForFunction(() => document.activeElement?.id === 'next')
})

const price = { type: 'number', step: 0.01 }
// The row moves between the two groups of keys. What must survive is more than the value: an open
// "17,", a selection of the whole text, the half-typed "45.1", and a caret in the middle, where 7
// and then 5 before the 1 make "751".
test.each<[properties: object, before: string[], after: string[], value: unknown]>([
  [price, ['7', ','], ['5'], 17.5],
  [price, ['Control+a'], ['9'], 9],
  [{ type: 'number' }, ['Control+a', '4', '5', '.', '1'], ['2', '0'], 45_120],
  [{ type: 'text' }, ['ArrowLeft', '7'], ['5'], '751'],
])(
  'whoever types into a field with %o is still there when its list has been sorted: %j, %j',
  async (properties, before, after, value) => {
    const field = { c: 'Input', ...properties, v: 1 }
    const page = await open([listOf({ ...field, id: 'a' }, { ...field, id: 'b' }, { ...field, id: 'c' })])
    // Writes each focus and blur of the field into the title. A single "focus" at the end proves
    // that the move caused neither event, so handlers do not take it for the end of an edit.
    await page.evaluate(() => {
      for (const type of ['focus', 'blur'])
        document.getElementById('b')!.addEventListener(type, () => (document.title += type))
    })
    await page.locator('#b').focus()
    for (const key of before) await page.keyboard.press(key)
    await moveRow(page, 'b')
    for (const key of after) await page.keyboard.press(key)
    expect(await page.title()).toBe('focus')
    // Makes sure that the row really moved; without that the test would pass for nothing.
    const ids = await page.locator('#list > *').evaluateAll((rows) => rows.map(({ id }) => id))
    expect(ids).toEqual(['row-a', 'row-c', 'row-b'])
    await page.evaluate(() => (document.activeElement as HTMLElement).blur())
    expect((await told(page)).at(-1)).toEqual(['b.value', value])
  },
)

test('a text area of height "auto" grows with its text, until it gets a height', async () => {
  const page = await open([{ id: 'f', c: 'Input', type: 'textarea', s: { height: 'auto' } }])
  const height = async (): Promise<number> => (await page.locator('#f').boundingBox())!.height
  const before = await height()
  await page.locator('#f').fill('a\n'.repeat(9))
  expect(await height()).toBeGreaterThan(2 * before)
  // With 'border-box' the 70 pixels include padding and border, as does the measured box, so the
  // two can be compared directly.
  await update(page, 'f', { style: { height: '70px', boxSizing: 'border-box' } })
  await page.locator('#f').fill('a\n'.repeat(20))
  expect(await height()).toBe(70)
})

test('the selection is read, set and told', async () => {
  const page = await open([{ id: 'f', c: 'Input', v: 'hello', events: ['onSelectionChange'] }])
  await page.locator('#f').focus()
  await page.evaluate(() => {
    // Both calls run in one go. The browser reports a changed selection later, so the answer to
    // the question comes before the event. The end is exclusive: 1 to 4 of "hello" is "ell".
    fixture.run([
      { obj: 'f', id: 'setSelection', cnt: { params: [1, 4] } },
      { obj: 'f', id: 'getSelection', cnt: { params: ['c1'] } },
    ])
  })
  await page.waitForFunction(() => fixture.sent.length === 2)
  const selection = { start: 1, end: 4, text: 'ell' }
  expect(await page.evaluate(() => fixture.sent)).toEqual([
    { obj: 'f', id: 'cb', content: { res: selection, cbId: 'c1' } },
    { obj: 'f', id: 'onSelectionChange', content: selection },
  ])
})

test('chosen files go to the application side, and a refusal shows at the field', async () => {
  const page = await open([{ id: 'f', c: 'Input', type: 'file', multiple: true, events: ['onUpload'] }])
  const files = ['a.txt', 'b.txt'].map((name) => ({
    name,
    mimeType: 'text/plain',
    buffer: Buffer.from(name),
  }))
  const answers = [200, 413]
  const posts: (string | null)[] = []
  await page.route('**/?mode=rest*', async (route) => {
    const request = route.request()
    // Notes the query and how many files the body holds. Files chosen together have to travel in
    // one request, so two requests with 2 and 1 files are expected.
    posts.push(`${new URL(request.url()).search} ${request.postData()?.match(/name="file"/g)?.length}`)
    await route.fulfill({ status: answers.shift()!, contentType: 'text/plain', body: 'Too large' })
  })
  await page.setInputFiles('#f', files)
  await page.setInputFiles('#f', files[0]!)
  await page.getByText('Too large').waitFor()
  expect(posts).toEqual([
    '?mode=rest&sid=&msgType=input-upload&objId=f 2',
    '?mode=rest&sid=&msgType=input-upload&objId=f 1',
  ])
  expect((await told(page)).at(-1)).toEqual(['f.errorText', 'Too large'])
})

test('a file waits until the one that was chosen before it has arrived', async () => {
  const page = await open([{ id: 'f', c: 'Input', type: 'file', events: ['onUpload'] }])
  const sent = await page.evaluateHandle(() => {
    const names: string[] = []
    // Replaced at each request by the function that ends it, so the test decides when an upload is
    // over.
    let answer: (response: Response) => void = () => {}
    window.fetch = (_, init) => {
      names.push(((init!.body as FormData).get('file') as File).name)
      return new Promise((resolve) => (answer = resolve))
    }
    // The arrow function looks up the current 'answer' when it is called. Handing out the variable
    // itself would keep the empty function from the start.
    return { names, answer: () => answer(new Response()) }
  })
  for (const name of ['large', 'small'])
    await page.setInputFiles('#f', { name, mimeType: 'text/plain', buffer: Buffer.from(name) })
  expect(await sent.evaluate(({ names }) => names)).toEqual(['large'])
  await sent.evaluate(({ answer }) => answer())
  await expect.poll(() => sent.evaluate(({ names }) => names)).toEqual(['large', 'small'])
})

test('a file that was refused can be chosen again', async () => {
  const page = await open([{ id: 'f', c: 'Input', type: 'file', events: ['onUpload'] }])
  await page.route('**/?mode=rest*', (route) => route.fulfill({ status: 413 }))
  // A browser reports no change when the same file is chosen twice in a row. Unless the field
  // forgets the refused file, the second round waits for a request that does not come.
  for (let i = 0; i < 2; i++) {
    // The waiting starts before the click, since the chooser could otherwise open unnoticed.
    const [chooser] = await Promise.all([page.waitForEvent('filechooser'), page.locator('#f').click()])
    await Promise.all([page.waitForResponse('**/?mode=rest*'), chooser.setFiles('package.json')])
  }
})

test('Enter in the only field of a form leaves the app where it is', async () => {
  const page = await open([{ id: 'form', c: 'Container', tag: 'form', children: [{ id: 'f', c: 'Input' }] }])
  await page.evaluate(() => {
    // The event reaches the window last, so by then it shows whether a handler further in has
    // stopped the form from being sent. Sending it would load a new page and end the app.
    window.addEventListener('submit', (event) => (document.title = `stays: ${event.defaultPrevented}`))
  })
  await page.locator('#f').focus()
  await page.keyboard.press('Enter')
  await page.waitForFunction(() => document.title === 'stays: true')
})

test('a scripted text is typed letter by letter', async () => {
  const page = await open([{ id: 'f', c: 'Input', events: ['onInput', 'onChange'] }])
  await page.evaluate(() =>
    fixture.run([{ obj: 'f', id: 'setProperty', cnt: { propName: 'value', propValue: 'abc' } }]),
  )
  // Property changes come as pairs, so keeping the strings leaves the events: one 'onInput' for
  // each of the three letters, then a single 'onChange'.
  expect((await told(page)).filter((event) => typeof event === 'string')).toEqual([
    'f onInput',
    'f onInput',
    'f onInput',
    'f onChange',
  ])
})

// Numbers that are not typed: the keypad, and the bar with its knobs. And the buttons of a segment.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { launchBrowser } from '../../../test/support/browser'
import { openMobileWidgets, told, update } from '../../../test/support/widgetsPage'

/**
 * All tests share one page, and only the list of events is emptied between them. Values, labels
 * and the focus stay as the test before has left them.
 */
let browser: Browser
let page: Page
beforeAll(async () => {
  browser = await launchBrowser()
  page = await openMobileWidgets(
    browser,
    [
      {
        class: 'IonItem',
        id: 'item',
        children: [
          {
            class: 'IonInput',
            id: 'amount',
            label: 'Quanti',
            type: 'number',
            numPad: 2,
            min: 10,
            max: 300,
            step: 0.5,
          },
        ],
      },
      { class: 'IonInput', id: 'pin', label: 'PIN', type: 'password', numPad: 2 },
      { class: 'IonRange', id: 'one', min: 0, max: 10, events: ['onInput', 'onChange'], value: 2 },
      {
        class: 'IonRange',
        id: 'two',
        min: 5,
        max: 105,
        step: 10,
        dualKnobs: true,
        leftLabel: 'Prezzo',
        events: ['onChange'],
        value: { lower: 25, upper: 65 },
      },
      {
        class: 'IonSegment',
        id: 'segment',
        value: 'b',
        events: ['onChange'],
        children: [
          { class: 'IonSegmentButton', id: 'a', label: 'Oggi', value: 'a' },
          { class: 'IonSegmentButton', id: 'b', label: 'Domani', value: 'b' },
        ],
      },
    ],
    { stays: true, reducedMotion: 'reduce' },
  )
  // The sizes are fixed so that a place on the bar can be turned into a value. At 200 px, the bar
  // from 0 to 10 has 20 px for each unit, and the one from 5 to 105 has 20 px for each step of 10.
  // The negative margin puts the middle of a knob on its value.
  await page.addStyleTag({
    content: `ion-range, .range-slider { display: block; position: relative; width: 200px; height: 40px }
      [range-left] { position: absolute }
      .range-knob-handle { position: absolute; width: 10px; height: 40px; margin-left: -5px }`,
  })
  await page.locator('#two').waitFor()
})
afterAll(() => browser.close())
// Reading the events also empties the list, so each test begins with none.
beforeEach(() => told(page))

const pad = () => page.getByRole('dialog', { name: 'Quanti' })
/**
 * The name must match exactly, or "Mancia in euro" would also find the knob "Mancia in euro a".
 */
const knob = (name: string) => page.getByRole('slider', { name, exact: true })

/**
 * Types on the keypad of the amount, finishes, and returns the value that the app was told last.
 * The field keeps its value between calls, so the keys act on what the call before has left.
 */
async function type(keys: string): Promise<unknown> {
  await page.getByLabel('Quanti').click()
  // Whoever has found the first key doesn't look for long at the others.
  for (const [at, key] of keys.split('').entries())
    await pad()
      .getByRole('button', {
        name: { '±': 'Cambia segno', C: 'Cancella', '.': 'Punto' }[key] ?? key,
        exact: true,
      })
      .click({ force: at > 0 })
  await pad().getByRole('button', { name: 'Fine' }).click()
  await page.locator('.num-keyboard-body').waitFor({ state: 'detached' })
  const events = await told(page)
  // Exactly one event may come before the value, the one that clears the error text. A second
  // report of the value would fail here.
  expect(events.slice(0, -1)).toEqual([['amount.errorText', '']])
  return (events.at(-1) as [string, unknown])[1]
}

test('a secret code isn’t shown while it is typed, and may begin with 0', async () => {
  await page.getByLabel('PIN').click()
  for (const key of '07') await page.keyboard.press(key)
  // The keypad is still open at this point, and the field must not have become readable for it.
  expect(await page.locator('#pin').getAttribute('type')).toBe('password')
  await page.keyboard.press('Enter')
  await page.locator('.num-keyboard-body').waitFor({ state: 'detached' })
  // The value is told as text, since a number would lose the 0 at its beginning.
  expect((await told(page)).at(-1)).toEqual(['pin.value', '07'])
})

test('a text that is no number stays when the number keys close', async () => {
  await update(page, 'pin', { value: '+39 055' })
  await page.getByLabel('PIN').click()
  // No key was pressed before, so closing must not turn the text into a number or empty it.
  await page.keyboard.press('Enter')
  await page.locator('.num-keyboard-body').waitFor({ state: 'detached' })
  expect(await page.getByLabel('PIN').inputValue()).toBe('+39 055')
})

test('a press on the bar brings the knob there, and each step on its way is told', async () => {
  const { x, y } = (await page.locator('#one').boundingBox())!
  // 100 px is the middle of the bar, so the press gives 5. The pointer then goes 100 px past the
  // right end, where the value stops at 10. Letting go tells 10 once more, now with onChange.
  await page.mouse.move(x + 100, y + 20)
  await page.mouse.down()
  await page.mouse.move(x + 300, y + 20)
  await page.mouse.up()
  expect(await told(page)).toEqual([
    ['one.value', 5],
    'one onInput',
    ['one.value', 10],
    'one onInput',
    ['one.value', 10],
    'one onChange',
  ])
  for (const value of [9, 8]) {
    // The key goes to whatever has the focus. The second round therefore also shows that the knob
    // keeps it when the app updates the bar. A key has no release to wait for, so each press tells
    // both events.
    await page.keyboard.press('ArrowLeft')
    expect(await told(page)).toEqual([['one.value', value], 'one onInput', 'one onChange'])
    // The app may show the value beside the bar.
    await update(page, 'one', { color: 'danger' })
  }
})

test('of two knobs the nearer one follows the finger and hands over to the other', async () => {
  const { x, y } = (await page.locator('#two').boundingBox())!
  // The knobs stand at 40 px (25) and 120 px (65). A press at 60 px is nearer to the lower one and
  // brings it to 35. At 160 px the upper one is nearer, so it moves to 85 and the lower one stays
  // at 35.
  await page.mouse.move(x + 60, y + 20)
  await page.mouse.down()
  await page.mouse.move(x + 160, y + 20)
  // This bar asks only for onChange, so nothing is told while the finger is down.
  expect(await told(page)).toEqual([])
  await page.mouse.up()
  expect(await told(page)).toEqual([['two.value', { lower: 35, upper: 85 }], 'two onChange'])
  expect(await knob('Prezzo a').getAttribute('aria-valuenow')).toBe('85')
  // Five presses bring the lower knob from 35 to 85, where the upper one stands. The other two
  // must not carry it past.
  for (let times = 0; times < 7; times++) await knob('Prezzo da').press('ArrowUp')
  expect((await told(page)).at(-2)).toEqual(['two.value', { lower: 85, upper: 85 }])
})

test('a knob has the name that the app has given last', async () => {
  // The changes add up: the second name still has the right label from the first, and the third
  // has both labels, with "a" for the upper knob. Without any label a general name is left.
  for (const [change, name] of [
    [{ rightLabel: 'in euro' }, 'in euro'],
    [{ leftLabel: 'Mancia' }, 'Mancia in euro'],
    [{ dualKnobs: true }, 'Mancia in euro a'],
    [{ leftLabel: null, rightLabel: null, dualKnobs: false }, 'Valore'],
  ] as const) {
    await update(page, 'one', change)
    expect(await knob(name).count()).toBe(1)
  }
})

test('one button of a segment is chosen', async () => {
  const chosen = page.getByRole('radio', { checked: true })
  expect(await chosen.allTextContents()).toEqual(['Domani'])
  await page.getByRole('radio', { name: 'Oggi' }).click()
  await expect.poll(() => chosen.allTextContents()).toEqual(['Oggi'])
  expect(await told(page)).toEqual([['segment.value', 'a'], 'segment onChange'])
  // A tap on the button that is already chosen changes nothing, so the app isn't told.
  await page.getByRole('radio', { name: 'Oggi' }).click()
  expect(await told(page)).toEqual([])
})

test('the keypad writes a number, whose bounds count once it is finished', async () => {
  // The bounds are 10 and 300. While typing, 7 may stand in the field, and 12.5 may become
  // negative, but both end as 10, and what is above 300 ends as 300. The second and third rows
  // both give 10, so a value is told even when it is the same as before.
  for (const [keys, number] of [
    ['25', 25],
    ['C.', 10],
    ['CC07', 10],
    ['CC12.5', 12.5],
    ['±', 10],
    ['999', 300],
  ] as const)
    expect(await type(keys), keys).toBe(number)
  await update(page, 'amount', { value: 12.5 })
  await page.getByLabel('Quanti').click()
  // The button adds a whole 1 to 12.5, although the step of the field is 0.5.
  await page.getByRole('button', { name: 'Uno in più' }).click()
  await page.keyboard.press('Enter')
  expect(await told(page)).toEqual([
    ['amount.errorText', ''],
    ['amount.value', 13.5],
  ])
  await page.locator('.num-keyboard-body').waitFor({ state: 'detached' })
})

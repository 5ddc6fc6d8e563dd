// The field with a box to choose from.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { launchBrowser } from '../../../test/support/browser'
import { openMobileWidgets, told, update } from '../../../test/support/widgetsPage'

/**
 * The item around the field gets an id of its own, such as `sexItem`, so that a test can tap
 * beside the field.
 */
const select = (id: string, properties: object = {}): object => ({
  class: 'IonItem',
  id: `${id}Item`,
  children: [{ class: 'IonSelect', id, events: ['onChange'], okText: 'Conferma', ...properties }],
})
/**
 * One name contains a comma. Whoever got the chosen names by splitting the joined text would find
 * one too many.
 */
const TOPPINGS = [
  { v: 1, n: 'Funghi' },
  { v: 2, n: 'Olive, verdi' },
  { v: 3, n: 'Rucola' },
]

let browser: Browser
let page: Page
beforeAll(async () => {
  browser = await launchBrowser()
  page = await openMobileWidgets(
    browser,
    [
      select('sex', {
        label: 'Sesso',
        placeholder: 'Scegli',
        clear: true,
        list: [
          { v: 'M', n: 'Maschio' },
          { v: 'F', n: 'Femmina' },
        ],
      }),
      select('language', { title: 'Lingua', value: 2 }),
      select('toppings', {
        title: 'Aggiunte',
        multiple: true,
        useChips: true,
        list: TOPPINGS,
        value: '3,1,2',
      }),
    ],
    { stays: true, reducedMotion: 'reduce' },
  )
})
afterAll(() => browser.close())
// Drops the messages of the test before, as the page is shared.
beforeEach(() => told(page))

/**
 * The accessible name is made of the label or title and the shown text, so finding 'Sesso Femmina'
 * also proves what the field shows.
 */
const field = (name: string) => page.getByRole('button', { name, exact: true })

test('the user chooses, changes his mind, and empties the field', async () => {
  await field('Sesso Scegli').click()
  await page.getByRole('alertdialog', { name: 'Sesso' }).getByRole('radio', { name: 'Femmina' }).click()
  await page.getByRole('button', { name: 'Conferma' }).click()
  // The value goes first, then its text, then the event, so a handler finds both up to date.
  expect(await told(page)).toEqual([['sex.value', 'F'], ['sex.selectedText', 'Femmina'], 'sex onChange'])

  await field('Sesso Femmina').press('Space')
  expect(await page.getByRole('radio', { checked: true }).textContent()).toBe('Femmina')
  await page.getByRole('radio', { name: 'Maschio' }).click()
  // Escape closes the box without confirming, so the tap on 'Maschio' must have no effect.
  await page.keyboard.press('Escape')
  // The focus and the messages are only final once the box has left the page.
  await page.locator('ion-alert').waitFor({ state: 'detached' })
  expect(await told(page)).toEqual([])
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('sex-button')

  await page.locator('#sex').getByRole('button', { name: 'Cancella' }).click()
  expect(await told(page)).toEqual([['sex.value', ''], ['sex.selectedText', ''], 'sex onChange'])
  await field('Sesso Scegli').waitFor()
})

// The field starts with the value 2 and no choices. A row with `pos` and `data` replaces, `pos`
// alone removes, `data` alone adds. Removing row 0 first takes 'Italiano' and leaves the text as
// it is. Removing row 0 again takes 'Tedesco', and the text becomes empty.
test('the choices can come after the value, from a data map, and change one by one', async () => {
  const rows: [object, string][] = [
    [
      {
        columns: ['Codice', 'Nome'],
        data: [
          [1, 'Italiano'],
          [2, 'Deutsch'],
        ],
      },
      'Deutsch',
    ],
    [{ pos: 1, data: [2, 'Tedesco'] }, 'Tedesco'],
    [{ pos: 0 }, 'Tedesco'],
    [{ pos: 0 }, ''],
    [{ data: [2, 'Deutsch'] }, 'Deutsch'],
  ]
  for (const [data, text] of rows) {
    await update(page, 'language', { data })
    expect(await page.locator('#language .select-text').textContent()).toBe(text)
  }
  // Five updates give four messages, because the third one doesn't alter the text. The value stays
  // 2 throughout and is never reported.
  expect(await told(page)).toEqual(
    ['Deutsch', 'Tedesco', '', 'Deutsch'].map((text) => ['language.selectedText', text]),
  )
})

test.each(['IonSelect', 'IonAutoComplete', 'Input'])(
  '%s has no choices once its list is null',
  async (name) => {
    // The properties are a mixture for all three widgets: `type` is there for the Input,
    // `openOnFocus` for one that opens with the focus.
    const alone = await openMobileWidgets(browser, [
      { class: name, id: 'x', type: 'select', openOnFocus: true, list: TOPPINGS },
    ])
    // The widgets show their choices in different kinds of nodes, so the locator accepts each of
    // them.
    const choices = alone.locator('[role=radio], [role=option], option')
    const open = (): Promise<void> => alone.locator('#x').click()
    await open()
    await expect.poll(() => choices.count()).toBe(3)
    await alone.keyboard.press('Escape')
    await update(alone, 'x', { list: null })
    await open()
    await expect.poll(() => choices.count()).toBe(0)
  },
)

test('a chip takes its own value away, whatever the order and the commas', async () => {
  await page.getByRole('button', { name: 'Togli Olive, verdi' }).click()
  // '3,1,2' without 2 is '3,1': the value keeps its order, while the text follows the list and
  // gives 'Funghi, Rucola'.
  expect((await told(page))[0]).toEqual(['toppings.value', '3,1'])
  await field('Aggiunte Funghi, Rucola').click()
  const checked = page.getByRole('checkbox', { checked: true })
  expect(await checked.allTextContents()).toEqual(['Funghi', 'Rucola'])
  // The last checked box is 'Rucola' with the value 3, so confirming leaves '1'.
  await checked.last().click()
  await page.getByRole('button', { name: 'Conferma' }).click()
  expect(await told(page)).toEqual([
    ['toppings.value', '1'],
    ['toppings.selectedText', 'Funghi'],
    'toppings onChange',
  ])
})

test('an error stays until the user chooses something else; a disabled field opens nothing', async () => {
  // Value and error come in one update. A new value removes an old error, so this also proves that
  // the new error is applied after the value.
  await update(page, 'sex', { value: 'M', errorText: 'Non va' })
  expect(await page.getByRole('alert').textContent()).toBe('Non va')
  await update(page, 'sex', { disabled: true })
  // Forced, because Playwright would otherwise wait for the disabled field to become usable.
  await page.locator('#sexItem').click({ force: true })
  expect(await page.locator('ion-alert:not([inert])').count()).toBe(0)
  // The application sets the value here, but it goes through the same `take` as a choice of the
  // user, and that removes the error.
  await update(page, 'sex', { disabled: false, value: 'F' })
  expect(await page.getByRole('alert').count()).toBe(0)
})

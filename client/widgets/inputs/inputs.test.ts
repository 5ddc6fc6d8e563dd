// What the user chooses on a colour picker, a slider, a clock or a switch reaches the application side once.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../../../test/support/browser'
import { call, openWidgets, told, update } from '../../../test/support/widgetsPage'
import type { Fixture } from '../base/widgets.fixture'

/**
 * A global of the page, not of the test process, so it can be used only inside page.evaluate.
 */
declare const fixture: Fixture

let browser: Browser
beforeAll(async () => {
  browser = await launchBrowser()
})
afterAll(() => browser.close())

async function open(description: object): Promise<Page> {
  // The description comes last, so a test can replace the events or the style.
  const widget = { id: 'field', style: { width: '320px' }, events: ['onChange'], ...description }
  const page = await openWidgets(browser, [widget], { fixture: 'client/widgets/others.fixture.ts' })
  // The picker and the slider import their libraries on demand, so the field counts as open when
  // nothing in it is marked busy.
  await page.locator('#field:not(:has([aria-busy]))').waitFor()
  return page
}

test('a saved colour is told, and the panel closes', async () => {
  const page = await open({ class: 'ColorPicker', type: 'full', value: '#123456' })
  await page.getByRole('button', { name: 'Scegli un colore' }).click()
  await page.getByRole('textbox', { name: 'Testo del colore' }).fill('#FF0000')
  await page.getByRole('button', { name: 'Salva e chiudi' }).click()
  // The value goes before the event in one batch, so whoever handles onChange has the new colour.
  expect(await told(page)).toEqual([['field.value', '#FF0000'], 'field onChange'])
  await page.getByRole('dialog', { name: 'Scelta del colore' }).waitFor({ state: 'hidden' })
})

test('a colour that the app sets is not told', async () => {
  // It asks for onInput, because without that the picker's change handler is silent anyway and the
  // test would prove nothing.
  const page = await open({ class: 'ColorPicker', events: ['onInput'] })
  await update(page, 'field', { value: '#00ff00' })
  const button = page.getByRole('button', { name: 'Scegli un colore' })
  await expect.poll(() => button.getAttribute('style')).toContain('0, 255, 0')
  expect(await told(page)).toEqual([])
})

test('a panel that stands in the page comes back when the app opens its field again', async () => {
  // Disabling hides the inline panel, which has no button to open it, so Picker.change must show
  // it again itself.
  const page = await open({ class: 'ColorPicker', inline: true, disabled: true })
  const panel = page.locator('.color-picker-obj')
  await panel.waitFor({ state: 'attached' })
  await update(page, 'field', { disabled: false })
  await panel.waitFor()
})

test('a picker that stands in a row with others is seen', async () => {
  const row = {
    class: 'Container',
    style: { display: 'flex' },
    children: [{ class: 'ColorPicker', id: 'field' }],
  }
  const page = await openWidgets(browser, [row], { fixture: 'client/widgets/others.fixture.ts' })
  await page.getByRole('button', { name: 'Scegli un colore' }).waitFor()
})

test('a picker on a tab that nobody has opened yet answers with its colour', async () => {
  const picker = { class: 'ColorPicker', id: 'field', value: '#123456' }
  const tab = { class: 'Container', id: 'tab', visible: false, children: [picker] }
  const page = await openWidgets(browser, [tab], { fixture: 'client/widgets/others.fixture.ts' })
  // The last argument comes back as cbId, which ties the answer to its question.
  await call(page, 'field', 'getColor', 'hexa', 'question')
  const heard = (): Promise<unknown> => page.evaluate(() => fixture.sent.at(-1)?.content)
  await expect.poll(heard).toEqual({ res: '#123456', cbId: 'question' })
})

// The last column is what the second handle shows once the value is null. With start [10, 20] it
// goes back to 20.0. Without a start the slider takes one zero for each handle, so it shows 0.0.
test.each([
  [{ start: [10, 20] }, {}, '20.0'],
  [{}, { value: [10, 20] }, '0.0'],
])('a slider tells what the user has chosen, not what the app has set, %j', async (start, given, empty) => {
  const options = JSON.stringify({ ...start, step: 5, range: { min: 0, max: 50 } })
  const page = await open({ class: 'NoUiSlider', options, ...given })
  const last = page.getByRole('slider', { name: 'Valore a' })
  await last.press('ArrowRight')
  // One key press moves the handle by the step of 5, from 20 to 25. Values are told as texts with
  // two decimals, while aria-valuenow has one.
  expect(await told(page)).toEqual([['field.value', ['10.00', '25.00']], 'field onChange'])
  await update(page, 'field', { value: [0, 50] })
  const shown = (): Promise<string | null> => last.getAttribute('aria-valuenow')
  await expect.poll(shown).toBe('50.0')
  // The next row has no value.
  await update(page, 'field', { value: null })
  await expect.poll(shown).toBe(empty)
  // The earlier call of told has used up the user's change, so the app's two updates would show
  // here if they were reported.
  expect(await told(page)).toEqual([])
})

test.each([
  ['ClockPicker', (page: Page) => page.locator('#field').fill('19:30'), ['field.value', '19:30']],
  ['Switch', (page: Page) => page.getByRole('switch').click(), ['field.checked', true]],
])('%s tells its value', async (widget, choose, value) => {
  const page = await open({ class: widget })
  await choose(page)
  // The focus leaves first, so that a report which waits for this is counted too.
  await page.locator('#field').blur()
  const events = await told(page)
  // Other events may stand around the value, but onChange must be the last.
  expect(events).toContainEqual(value)
  expect(events.at(-1)).toBe('field onChange')
})

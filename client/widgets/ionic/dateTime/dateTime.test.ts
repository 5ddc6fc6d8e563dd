// The field for dates, with its wheels and as the browser's own.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { Fixture } from '../../../client.fixture'
import { launchBrowser } from '../../../../test/support/browser'
import { openMobileWidgets, remove, told, update } from '../../../../test/support/widgetsPage'

/**
 * Functions given to `page.evaluate` run inside the browser page, where this global exists. The
 * test process knows just its type.
 */
declare const fixture: Fixture

/**
 * Each field sits in an item whose id ends in "Item", so a test can tap the row around the field
 * as well. The given properties come last and can replace the defaults, as `displayFormat: null`
 * does.
 */
const field = (id: string, properties: object): object => ({
  class: 'IonItem',
  id: `${id}Item`,
  children: [
    {
      class: 'IonDateTime',
      id,
      events: ['onChange'],
      displayFormat: 'DD/MM/YYYY',
      placeholder: 'gg/mm/aaaa',
      cancelText: 'Annulla',
      doneText: 'Ok',
      ...properties,
    },
  ],
})
/** What the wheels need of the style sheet. */
const SHEET = `
  .picker-columns { display: flex }
  .picker-col { height: 220px; box-sizing: border-box; padding: 88px 0; overflow: auto; scroll-snap-type: y mandatory }
  .picker-opt { display: block; height: 44px; scroll-snap-align: center }`

let browser: Browser
let page: Page
beforeAll(async () => {
  browser = await launchBrowser()
  // The tests share this page and run in order, and a value left by one is what the next finds.
  // The time zone explains the offsets below: +02:00 in May and +01:00 in December.
  page = await openMobileWidgets(
    browser,
    [
      field('day', { label: 'Data', usePicker: 2, min: '2026-03-10', max: '2027-03-10', clear: true }),
      field('native', { label: 'Nascita', usePicker: 0, max: '2020-12-31', value: '2000-02-03T20:30' }),
      field('end', { label: 'Fine', usePicker: 2, displayFormat: null, value: '2031-03-31' }),
      field('time', { label: 'Ora', usePicker: 0, displayFormat: 'HH:mm' }),
    ],
    { stays: true, reducedMotion: 'reduce', timezoneId: 'Europe/Rome', locale: 'it-IT' },
  )
  await page.addStyleTag({ content: SHEET })
})
afterAll(() => browser.close())
// Each call of `told` gives what was reported since the last one, so this drops what an earlier
// test left behind.
beforeEach(() => told(page))

/**
 * Wheels are found by the names that people hear, which are the Italian labels in the picker.
 */
const wheel = (name: string) => page.getByRole('listbox', { name })
const chosen = (name: string) => wheel(name).getByRole('option', { selected: true })
/**
 * A closed panel leaves the document. Waiting for that keeps the next step from meeting the old
 * wheels.
 */
const sheet = (): Promise<void> => page.locator('.picker').waitFor({ state: 'detached' })

test('wheels are turned by taps, keys, scrolling and the mouse, and only "Ok" counts', async () => {
  await update(page, 'day', { value: '2026-05-17T20:30' })
  await page.getByRole('button', { name: 'Data 17/05/2026' }).click()
  await wheel('Giorno').getByRole('option', { name: '18' }).click()
  await wheel('Mese').press('ArrowDown')
  await wheel('Anno').hover()
  // One row is 44 pixels high in the style sheet above, so this turns the year by one, to 2027.
  // With 18 June that lies after the upper bound, and the choice becomes 10 March 2027.
  await page.mouse.wheel(0, 44)
  // The months after the last one are closed, and the wheels go back to it.
  await expect.poll(() => chosen('Mese').textContent()).toBe('03')
  await expect.poll(() => chosen('Giorno').textContent()).toBe('10')
  const { x, y } = (await chosen('Giorno').boundingBox())!
  await page.mouse.move(x + 5, y)
  await page.mouse.down()
  // The pull is much longer than the rows above the chosen day, so the wheel ends at its first
  // one.
  await page.mouse.move(x + 5, y + 500, { steps: 3 })
  await page.mouse.up()
  await expect.poll(() => chosen('Giorno').textContent()).toBe('01')
  // The end of a pull keeps taps away for a moment.
  await expect.poll(() => page.evaluate(() => fixture.client.mainFrame.isClickPrevented())).toBe(false)
  await page.getByRole('button', { name: 'Annulla' }).click()
  await sheet()
  expect(await told(page)).toEqual([])

  // The button still shows the old date, since leaving by "Annulla" has dropped the turns.
  await page.getByRole('button', { name: 'Data 17/05/2026' }).click()
  await wheel('Giorno').press('End')
  await page.keyboard.press('Enter')
  await sheet()
  // The time has no wheel, so 20:30 survives the change of the day.
  const value = '2026-05-31T20:30:00+02:00'
  expect(await told(page)).toEqual([['day.value', value], 'day onChange'])
  await page.getByRole('button', { name: 'Data 31/05/2026' }).waitFor()
})

test('whoever goes on tapping below the chosen day turns the wheel day by day', async () => {
  const day = field('day', { label: 'Data', usePicker: 2, value: '2026-05-17' })
  // This test has a page of its own, because a clock that stands still would also stop the timers
  // of the shared one.
  const page = await openMobileWidgets(browser, [day], { reducedMotion: 'reduce' })
  await page.addStyleTag({ content: SHEET })
  await page.clock.install({ time: 0 })
  await page.clock.pauseAt(3_600_000)
  await page.locator('#day-button').click({ force: true })
  const chosen = page.getByRole('listbox', { name: 'Giorno' }).getByRole('option', { selected: true })
  // The chosen row comes to rest at the same place after each turn. So it is measured once, and
  // each tap lands five pixels inside the row below it.
  const { x, y, height } = (await chosen.boundingBox())!
  for (const next of ['18', '19', '20']) {
    // A tap on a wheel that still turns only stops it.
    const hasTurned = (): boolean => fixture.client.mainFrame.lastScrollEvent?.timeStamp === Date.now()
    await expect.poll(() => page.evaluate(hasTurned)).toBe(true)
    await page.clock.runFor(500)
    await page.mouse.click(x + 5, y + height + 5)
    expect(await chosen.textContent()).toBe(next)
  }
})

test('the way back, Escape and a tap beside it leave the value as it is; an empty field begins today', async () => {
  await update(page, 'day', { value: null })
  // Each way gets a newly opened panel in the loop below. None of them may report a value, and the
  // focus has to be back on the button at the end.
  const ways: (() => Promise<unknown>)[] = [
    () => page.keyboard.press('Escape'),
    () => page.goBack(),
    () => page.locator('.picker-cmp > ion-backdrop, .popover-cmp > ion-backdrop').dispatchEvent('click'),
  ]
  for (const leave of ways) {
    await page.getByRole('button', { name: 'Data gg/mm/aaaa' }).click()
    await wheel('Giorno').waitFor()
    await leave()
    await sheet()
  }
  expect(await told(page)).toEqual([])
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('day-button')
})

test('an error stays until another date comes; a disabled field opens nothing; the cross empties the field', async () => {
  await update(page, 'day', { value: '2026-05-17', errorText: 'Siamo chiusi' })
  expect(await page.getByRole('alert').textContent()).toBe('Siamo chiusi')
  await update(page, 'day', { disabled: true })
  // The item around the field is tapped, too, since it could pass the tap on.
  await page.locator('#dayItem').click({ force: true })
  expect(await page.locator('.picker').count()).toBe(0)
  // The error text isn't given again or emptied here. The new value alone takes the message away.
  await update(page, 'day', { disabled: false, value: '2026-05-18' })
  expect(await page.getByRole('alert').count()).toBe(0)
  // The field stays empty after this, which the last test relies on when it looks for the
  // placeholder in the button's name.
  await page.locator('#day').getByRole('button', { name: 'Cancella' }).click()
  expect(await told(page)).toEqual([['day.value', ''], 'day onChange'])
  await page.getByRole('button', { name: 'Data gg/mm/aaaa' }).waitFor()
})

test('the browser has its own fields, which stay inside the bounds too', async () => {
  const native = page.getByLabel('Nascita')
  expect(await native.inputValue()).toBe('2000-02-03')
  await native.fill('1999-12-31')
  // The browser's date field knows no time of day, so the 20:30 of the first value is gone and
  // midnight is sent.
  expect(await told(page)).toEqual([['native.value', '1999-12-31T00:00:00+01:00'], 'native onChange'])
  // This day lies after the upper bound. The change isn't reported while the field has the focus,
  // and leaving the field brings the date back to the bound.
  await native.fill('2021-05-05')
  expect(await told(page)).toEqual([])
  await native.blur()
  expect(await native.inputValue()).toBe('2020-12-31')
  // The corrected date was reported on leaving. It is taken out here, so that the next check sees
  // the emptying alone.
  await told(page)
  await native.fill('')
  expect(await told(page)).toEqual([['native.value', ''], 'native onChange'])

  await page.getByLabel('Ora').fill('19:45')
  const [[, time]] = (await told(page)) as [[string, string]]
  // A time alone is read as a time of today, so the date and the summer or winter offset depend on
  // the day of the run.
  expect(time).toMatch(/^\d{4}-\d\d-\d\dT19:45:00\+0[12]:00$/)
})

test('a date whose field names no format reads as its wheels do', async () => {
  // With `displayFormat: null` the field falls back to the usual pattern of day, month and year.
  await page.getByRole('button', { name: 'Fine 31/03/2031', exact: true }).waitFor()
})

test('a field that leaves the page takes its wheels along', async () => {
  await page.getByRole('button', { name: 'Data gg/mm/aaaa' }).click()
  await wheel('Giorno').waitFor()
  // Nobody closes the panel here. It has to go because the element closes it on its own way out.
  await remove(page, 'dayItem', 'day')
  await sheet()
})

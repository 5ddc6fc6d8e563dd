// A calendar shows the rows of a list, whose columns may have any names, and tells the list what changes.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Fixture } from '../base/widgets.fixture'
import { launchBrowser } from '../../../test/support/browser'
import { call, insert, openWidgets, update } from '../../../test/support/widgetsPage'

/**
 * Works a calendar in a browser page and compares what it shows with what it sends. `fixture`
 * exists only in that page, so it can be used just inside functions given to `evaluate`. The tests
 * act by mouse or by `call`, play the part of the list by sending rows with `update`, and read the
 * reported changes with `changes`. They share one browser, and the fixed date and time zone keep
 * the expected days the same whenever they run.
 */
declare const fixture: Fixture

let browser: Browser
beforeAll(async () => {
  browser = await launchBrowser()
})
afterAll(() => browser.close())

const calendar = {
  class: 'Calendar',
  id: 'calendar',
  events: ['onDateClick', 'onUnselect'],
  calendarOptions: { editable: true, selectable: true, initialDate: '2027-03-01' },
  style: { width: '700px', height: '600px' },
}
/**
 * In early March Rome is one hour ahead of UTC, so 23:00Z is midnight at the start of the next
 * day. The expected days below depend on this.
 */
const options = { fixture: 'client/widgets/calendar/calendar.fixture.ts', timezoneId: 'Europe/Rome' }

async function open(...rows: unknown[][]): Promise<Page> {
  const page = await openWidgets(browser, [calendar], options)
  // The first four columns count by their place as key, title, start and end. The fifth is known
  // by its name.
  const columns = ['Codice', 'Titolo', 'Dal', 'Al', 'backgroundColor']
  await update(page, 'calendar', { data: { columns, data: rows } })
  return page
}

const changes = (page: Page): Promise<unknown[]> =>
  page.evaluate(() => fixture.sent.filter(({ id }) => id === 'chgData').map(({ content }) => content))

test('a calendar speaks the language of its page', async () => {
  // The page starts without a calendar, so that its language can be set before the calendar is
  // made.
  const page = await openWidgets(browser, [{ class: 'Container', id: 'box' }], options)
  await page.evaluate(() => (document.documentElement.lang = 'en'))
  await insert(page, 'box', calendar)
  await update(page, 'calendar', { data: { columns: ['Codice', 'Titolo', 'Dal', 'Al'], data: [] } })
  await page.getByText('March 2027').waitFor()
  // Now the language changes while the calendar stands, which has to follow without being built
  // again by the test.
  await page.evaluate(() => (document.documentElement.lang = 'de'))
  await page.getByText('Heute').waitFor()
  // The week begins with Monday there.
  await page.locator('[data-date="2027-03-01"]').waitFor()
  // 1 March 2027 is a Monday. If the week began with Sunday, the first day shown would be 28
  // February.
  expect(await page.locator('[data-date]').first().getAttribute('data-date')).toBe('2027-03-01')
})

// One of them always has another day than the device.
test.each(['Pacific/Kiritimati', 'Pacific/Pago_Pago'])(
  'today is the day in %s, where the events are',
  async (zone) => {
    // Swedish dates are written as "2027-03-01", the form of `data-date`. The two zones lie 25
    // hours apart, so they never share a date.
    const today = (): string => new Date().toLocaleDateString('sv', { timeZone: zone })
    // The empty options take away the fixed first date, so the calendar opens on the present
    // month.
    const page = await openWidgets(browser, [{ ...calendar, calendarOptions: {} }], options)
    const before = today()
    await update(page, 'calendar', { data: { columns: ['Codice', 'Titolo', 'Dal', 'Al'], data: [], zone } })
    const shown = await page.locator('[data-date][aria-current="date"]').getAttribute('data-date')
    // Midnight may pass in that zone during the test, so the day before and the day after the
    // reading both count.
    expect([before, today()]).toContain(shown)
  },
)

test('an event that is moved while its list gets new rows is moved all the same', async () => {
  const page = await openWidgets(browser, [{ ...calendar, events: ['onEventDrop'] }], options)
  const rows = { columns: ['Codice', 'Titolo', 'Dal', 'Al'], data: [[7, 'Sagra', '2027-03-08', null]] }
  await update(page, 'calendar', { data: rows })
  await page.getByText('Sagra').hover()
  await page.mouse.down()
  await page.locator('[data-date="2027-03-17"]').hover()
  // The same rows arrive while the button is held down. The calendar must put them off until the
  // drag ends, and the pause gives them time to get there.
  await update(page, 'calendar', { data: rows })
  await page.waitForTimeout(100)
  await page.mouse.up()
  const heard = (): Promise<unknown[]> => page.evaluate(() => fixture.sent.map(({ id }) => id))
  // The order is part of the test: the change of the row goes out first, then the notice of the
  // drop.
  await expect.poll(heard).toEqual(['chgData', 'onEventDrop'])
  expect(await changes(page)).toMatchObject([{ name: 'update', data: { Dal: '2027-03-17' } }])
})

test('an event that the user moves is a change of its row', async () => {
  // Columns of dates send the beginning of a day.
  const page = await open([7, 'Sagra', '2027-03-07T23:00:00.000Z', '2027-03-09T23:00:00.000Z'])
  // The event runs from 8 to 10 March, the end not included, so its middle lies where two days
  // meet. Taking it near the left edge holds its first day. Nine days on, it runs from 17 to 19
  // March.
  await page
    .getByText('Sagra')
    .dragTo(page.locator('[data-date="2027-03-17"]'), { sourcePosition: { x: 5, y: 5 } })
  // The filter has the number 7, although the library keeps keys as texts: the key is looked up
  // again in the rows.
  await expect
    .poll(() => changes(page))
    .toEqual([
      {
        name: 'update',
        filter: { Codice: 7 },
        data: { Dal: '2027-03-17', Al: '2027-03-19', allDay: true },
      },
    ])
})

test('rows come and go while the user stays in his month', async () => {
  const page = await open(['7', 'Sagra', '2027-03-08', null])
  await page.getByText('Sagra').waitFor()
  await call(page, 'calendar', 'next')
  // A single row in place of a list of rows is added to those there. Below, `pos: 1` takes away
  // the second row, which is this one.
  await update(page, 'calendar', { data: { data: ['8', 'Fiera', '2027-04-02', null] } })
  await page.getByText('Fiera').waitFor()
  await update(page, 'calendar', { data: { pos: 1 } })
  await page.getByText('Fiera').waitFor({ state: 'detached' })
  await call(page, 'calendar', 'addEvent', '9', 'Mercato', '2027-04-05')
  // The list answers with the new row.
  await update(page, 'calendar', { data: { data: ['9', 'Mercato', '2027-04-05', null] } })
  // The calendar has already drawn the event by itself, so the row in the list's answer must
  // replace it and not stand beside it.
  await expect.poll(() => page.getByText('Mercato').count()).toBe(1)
  expect(await changes(page)).toMatchObject([{ name: 'insert', data: { Codice: '9', Dal: '2027-04-05' } }])
})

test('the app changes an event by the names of its columns', async () => {
  const page = await open([7, 'Sagra', '2027-03-08', null])
  const data = { Titolo: 'Fiera', Dal: '2027-03-09T10:00', backgroundColor: '#ff0000' }
  await call(page, 'calendar', 'updateEvent', 7, data)
  await page.getByText('Fiera').waitFor()
  // The names go out as they came in, though the calendar turns `Titolo` and `Dal` into its own
  // fields in between.
  expect(await changes(page)).toEqual([{ name: 'update', filter: { Codice: 7 }, data }])
  await call(page, 'calendar', 'searchEvents', { id: 7 }, 'question')
  // The event now starts at 10:00 and not at midnight, so it no longer fills the day.
  // `backgroundColor` comes back under the library's name `color`, and the time has seconds but no
  // zone.
  const found = { id: 7, title: 'Fiera', start: '2027-03-09T10:00:00', allDay: false, color: '#ff0000' }
  expect(await page.evaluate(() => fixture.sent.at(-1)?.content)).toMatchObject({ res: [found] })
})

test('a tap on a day tells the day, and the end of a choice tells the month that is shown', async () => {
  // Without rows there is no event that could catch the click on the day.
  const page = await open()
  await page.locator('[data-date="2027-03-17"]').click()
  const heard = (): Promise<unknown> => page.evaluate(() => fixture.sent.at(-1))
  await expect
    .poll(heard)
    .toMatchObject({ id: 'onDateClick', content: { start: '2027-03-17', allDay: true } })
  // The click has chosen the day because the calendar is `selectable`, so there is a choice to
  // end.
  await call(page, 'calendar', 'unselect')
  expect(await heard()).toMatchObject({
    id: 'onUnselect',
    content: { calendarView: { title: 'marzo 2027', currentStart: '2027-03-01' } },
  })
})

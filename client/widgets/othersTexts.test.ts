// Texts that strangers can have typed run no scripts, also where a published component takes them as markup.

import type { Browser } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../../test/support/browser'
import { openWidgets } from '../../test/support/widgetsPage'

let browser: Browser
beforeAll(async () => {
  browser = await launchBrowser()
})
afterAll(() => browser.close())

/**
 * Put into markup, the quote and bracket would end an attribute and its tag. The image then fails
 * to load, and its handler sets the page's title to 1.
 */
const SCRIPT = '"><img src="data:," onerror="document.title=1">'
/**
 * The values follow the order of `columns` below, so the last one is the event's url. Browsers
 * drop the space in front of an address, so a comparison with its very beginning would miss the
 * scheme.
 */
const event = ['1', 'Sagra', '2027-03-08', null, ' javascript:document.title=1']

test('no text of a zone, a picker or a calendar runs a script', async () => {
  const widgets = [
    { class: 'DropZone', id: 'zone', addRemoveLinks: true, defaultMessage: SCRIPT, removeFileText: SCRIPT },
    { class: 'ColorPicker', id: 'picker', inline: true, saveString: SCRIPT, cancelString: SCRIPT },
    {
      class: 'Calendar',
      id: 'calendar',
      calendarOptions: { initialDate: '2027-03-01' },
      data: { columns: ['Codice', 'Titolo', 'Dal', 'Al', 'url'], data: [event] },
      style: { width: '700px', height: '600px' },
    },
  ]
  const page = await openWidgets(browser, widgets, { fixture: 'client/widgets/others.fixture.ts' })
  const file = { name: 'pane.txt', mimeType: 'text/plain', buffer: Buffer.from('Pane') }
  await page.locator('input[type=file]').setInputFiles(file)
  await page.locator('.dz-remove').waitFor()
  // A script in the event's address could only run with this click, so the title is read after it.
  await page.getByText('Sagra').click()
  expect(await page.locator('.pcr-save').inputValue()).toBe(SCRIPT)
  expect(await page.title()).toBe('')
})

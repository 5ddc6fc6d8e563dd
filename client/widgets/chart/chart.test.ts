// People who don't see a chart read its numbers in a table, which follows the rows. Others read its scales.

import { expect, test } from 'vitest'
import { launchBrowser } from '../../../test/support/browser'
import { openWidgets, update } from '../../../test/support/widgetsPage'

const fixture = 'client/widgets/others.fixture.ts'

test('the numbers of a chart can be read, also after its rows have changed', async () => {
  const browser = await launchBrowser()
  const chart = { class: 'ChartJs', id: 'takings', type: 'bar', style: { width: '400px', height: '200px' } }
  const page = await openWidgets(browser, [chart], { fixture })
  // The table lies inside the canvas. Its cells are read as texts, head first, so the numbers are
  // compared as strings.
  const numbers = (): Promise<string[][]> =>
    page
      .locator('canvas tr')
      .evaluateAll((rows) => rows.map((row) => [...row.children].map(({ textContent }) => textContent)))
  const head = ['', 'Incasso']
  const rows = [
    ['Ven', 340],
    ['Sab', 510],
  ]
  await update(page, 'takings', { data: { columns: ['Giorno', 'Incasso'], data: rows } })
  await expect.poll(numbers).toEqual([head, ['Ven', '340'], ['Sab', '510']])
  // A position with a row replaces that row: Sab goes from 510 to 600. The columns stay, so the
  // standing chart can take it.
  await update(page, 'takings', { data: { pos: 1, data: ['Sab', 600] } })
  await expect.poll(numbers).toEqual([head, ['Ven', '340'], ['Sab', '600']])
  // A position without data removes the row: Ven leaves place 0 and the table must lose a line.
  await update(page, 'takings', { data: { pos: 0 } })
  await expect.poll(numbers).toEqual([head, ['Sab', '600']])
  // A new column name can't be taken by the standing chart, so this covers the other way, and no
  // old number may remain.
  await update(page, 'takings', { data: { columns: ['Giorno', 'Ordini'], data: [['Sab', 31]] } })
  await expect.poll(numbers).toEqual([
    ['', 'Ordini'],
    ['Sab', '31'],
  ])
  await browser.close()
})

test('a chart writes numbers as the page does', async () => {
  const browser = await launchBrowser()
  const page = await openWidgets(browser, [{ class: 'ChartJs', id: 'weights', type: 'bar' }], { fixture })
  const texts = await page.evaluateHandle(() => {
    // createChart() reads the language when a chart is made, so it has to be set before the update
    // brings new columns.
    document.documentElement.lang = 'de'
    const drawn: string[] = []
    // From here on texts are collected instead of drawn, whichever canvas they are for.
    Object.assign(CanvasRenderingContext2D.prototype, { fillText: (text: string) => drawn.push(text) })
    return drawn
  })
  await update(page, 'weights', { data: { columns: ['Monat', 'kg'], data: [['Mai', 12_000]] } })
  // German puts a point between thousands, so 12000 on the scale reads 12.000.
  await expect.poll(() => texts.jsonValue()).toContain('12.000')
  await browser.close()
})

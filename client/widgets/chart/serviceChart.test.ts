// Charts of a service outside, whose script the test plays.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../../../test/support/browser'
import { openWidgets, told, update } from '../../../test/support/widgetsPage'
import type { Fixture } from '../base/widgets.fixture'

/**
 * It exists in the page and not in the test's process, so only functions given to page.evaluate()
 * may use it.
 */
declare const fixture: Fixture

let browser: Browser
// Both tests share this browser, but each opens a page of its own.
beforeAll(async () => {
  browser = await launchBrowser()
})
afterAll(() => browser.close())

/** Writes what it would draw. */
const SERVICE = `
window.google = {
  charts: {
    load() {},
    setOnLoadCallback: (ready) => setTimeout(ready),
    Bar: { convertOptions: ({ title }) => ({ chart: { title } }) },
  },
  visualization: {
    arrayToDataTable: (rows) => rows,
    events: { addListener: (target, event, hear) => (target['on' + event] = hear) },
    ChartWrapper: class {
      constructor({ container }) { this.container = container; container.onclick = () => this.onselect() }
      setChartType(type) { this.type = type }
      setOptions(options) { this.options = options }
      setDataTable(table) { this.table = table }
      draw() { this.container.textContent = this.type + ' ' + JSON.stringify([this.options, this.table]) }
      getChart() {
        return {
          getSelection: () => [{ row: 0, column: 1 }],
          clearChart: () => this.container.replaceChildren(),
        }
      }
    },
  },
}`

/**
 * The container is opened first and the chart is put into it later, because a chart reads the
 * script's address from the theme as soon as it is made.
 */
async function open(chartsScriptUrl: string): Promise<Page> {
  const page = await openWidgets(browser, [{ class: 'Container', id: 'place' }], {
    fixture: 'client/widgets/others.fixture.ts',
    files: { '/charts.js': () => Promise.resolve(SERVICE) },
  })
  const chart = {
    class: 'GoogleCharts',
    id: 'chart',
    type: 'ColumnChart',
    options: { title: 'Ordini' },
    events: ['onSelect', 'onError'],
  }
  // The function runs in the page and can't see the variables here, so the address and the chart
  // are handed over as arguments.
  await page.evaluate(
    ([address, child]) => {
      fixture.client.mainFrame.theme = { ...fixture.client.mainFrame.theme, chartsScriptUrl: address }
      fixture.run([{ obj: 'place', id: 'insertBefore', cnt: { child } }])
    },
    [chartsScriptUrl, { ...chart, style: { width: '300px', height: '200px' } }] as const,
  )
  return page
}

test('rows that come before the service are drawn, and a tap names one', async () => {
  const page = await open('/charts.js')
  const data = [
    ['Giorno', 'Ordini'],
    ['Ven', 34],
  ]
  // Nothing is drawn while either the rows or the service are missing, so the text can appear only
  // once both have come.
  await update(page, 'chart', { data })
  const chart = page.getByText(`ColumnChart ${JSON.stringify([{ title: 'Ordini' }, data])}`)
  await chart.waitFor()
  // The played service answers a click with row 0 and column 1. The chart didn't ask for
  // onNavigate, so onSelect is told alone.
  await chart.click()
  expect(await told(page)).toEqual(['chart onSelect'])
  await update(page, 'chart', { material: true, seriesNames: ['Giorno', 'Pizze'] })
  // With `material` a ColumnChart is drawn as Bar and its options go through convertOptions(),
  // which puts the title under `chart`. The names replace only the heads, so the row of Ven stays
  // as it was.
  const newer = [{ chart: { title: 'Ordini' } }, [['Giorno', 'Pizze'], data[1]]]
  const drawn = page.getByText(`Bar ${JSON.stringify(newer)}`)
  await drawn.waitFor()
  // Without names and a type it has the usual ones.
  await update(page, 'chart', { material: false, seriesNames: null, type: null })
  // The nulls take the settings away: the type falls back to LineChart and the heads to the list's
  // own columns.
  const usual = page.getByText(`LineChart ${JSON.stringify([{ title: 'Ordini' }, data])}`)
  await usual.waitFor()
  // The last row leaves.
  await update(page, 'chart', { data: { pos: 0 } })
  // A list without rows clears the chart, and its text leaves the page.
  await usual.waitFor({ state: 'detached' })
  const hours = { columns: ['Ora', 'Ordini'], data: [['19:30:00', 5]], schema: { Ora: { dt: 'ti' } } }
  await update(page, 'chart', { data: hours })
  // The date is made in the page, so that it has the same time zone as the one the chart makes. A
  // value of kind 'ti' has no day and gets the first of January 1970.
  const time = await page.evaluate(() => new Date(1970, 0, 1, 19, 30).toJSON())
  await page.getByText(`[["Ora","Ordini"],["${time}",5]]`).waitFor()
})

test('without a service the app is told', async () => {
  const page = await open('')
  // The failure comes out of a promise after the chart was made, so the test has to poll for it.
  await expect.poll(() => told(page)).toEqual(['chart onError'])
})

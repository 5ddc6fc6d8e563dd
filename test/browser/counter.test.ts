// The sample's counter with its calendar, charts, list, editor, signature and pictures. Whoever looks later sees the same.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../support/browser'
import { startTestHost } from '../support/host'
import type { TestHost } from '../support/host'

let server: TestHost
let browser: Browser
beforeAll(async () => {
  server = await startTestHost()
  browser = await launchBrowser()
})
afterAll(async () => {
  await browser.close()
  await server.stop()
})

/**
 * Each call opens a page in a context of its own. The second visitor shares nothing with the first
 * but the host, so what he sees must have been stored there.
 */
async function open(): Promise<Page> {
  const page = await browser.newPage({ viewport: { width: 1200, height: 1000 } })
  await page.goto(server.origin)
  await page.getByText('Buongiorno!').waitFor()
  await page.getByRole('button', { name: 'Banco' }).click()
  await page.getByText('Pulire il forno').waitFor()
  return page
}

test('what somebody changes on the counter is there for the next one', async () => {
  const page = await open()
  await page.getByText('Anna al banco').waitFor()
  // The handle of the last task is moved by key. One step up puts 'Pulire il forno' before
  // 'Chiamare il mugnaio', the order expected below.
  await page.getByRole('button', { name: 'Sposta' }).last().press('ArrowUp')
  // The caret has to stand at the end first, or the words would land inside the text.
  await page.getByRole('textbox', { name: 'Testo' }).press('Control+End')
  await page.keyboard.type(' E il lievito!')
  const paper = page.locator('.signature-pad canvas')
  // What stands above it may still be drawn, and moves it. These wait until it stands still.
  await paper.hover({ position: { x: 30, y: 30 } })
  await page.mouse.down()
  // The button stays down between these moves, so they draw one line. Positions count from the
  // corner of the canvas.
  for (const [x, y] of [
    [60, 50],
    [100, 60],
    [130, 90],
  ] as const)
    await paper.hover({ position: { x, y } })
  await page.mouse.up()
  // PICTURE is declared further down, which works because the test runs only after the whole
  // module has been evaluated.
  await page
    .locator('input[type=file]')
    .setInputFiles({ name: 'pane.png', mimeType: 'image/png', buffer: PICTURE })
  // Saving has to wait until the picture has an address.
  await page.locator('section img[src*=".png"]').waitFor()
  await page.getByRole('button', { name: 'Salva il banco' }).click()
  await page.getByText('Salvato').waitFor()

  const other = await open()
  await other.getByText('E il lievito!').waitFor()
  const tasks = await other.getByText(/pane$|mugnaio$|forno$/).allInnerTexts()
  expect(tasks).toEqual(['Sfornare il pane', 'Pulire il forno', 'Chiamare il mugnaio'])
  const widths = (): Promise<number[]> =>
    other
      .locator('section img:visible')
      .evaluateAll((all) => all.map((one) => (one as HTMLImageElement).naturalWidth))
  // naturalWidth is 0 for an image that is still loading or broken, so this counts only pictures
  // that really arrived.
  await expect.poll(async () => (await widths()).filter((width) => width > 0)).toHaveLength(2)
})

/** One red dot. */
const PICTURE = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==',
  'base64',
)

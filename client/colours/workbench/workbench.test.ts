/*
 * Runs the whole workbench with its compiled stylesheet in a real browser and follows one colour
 * through it: typed into the picker, varied in a palette, dragged to the board, changed there by
 * the picker and finally removed. `open` prepares the page, and `drag` does with the mouse what a
 * hand would do.
 */
import { build } from 'esbuild'
import type { Locator, Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { launchBrowser } from '../../../test/support/browser'
import { compileSheet } from '../../../tools/styles/sheets'

async function open(): Promise<Page> {
  const { outputFiles } = await build({
    stdin: {
      contents: `import { makeWorkbench } from './workbench'; document.body.append(makeWorkbench())`,
      resolveDir: import.meta.dirname,
    },
    bundle: true,
    write: false,
  })
  const browser = await launchBrowser()
  // Registered right after the launch, so the browser is also closed when a later step or the test
  // fails.
  onTestFinished(() => browser.close())
  const page = await browser.newPage({ viewport: { width: 420, height: 1100 } })
  const { css } = compileSheet(`${import.meta.dirname}/workbench.scss`)
  // Every request is answered here, so the address below needs no server.
  await page.route('**', (route) =>
    route.fulfill({
      contentType: 'text/html; charset=utf-8',
      body: `<!doctype html><style>i{}${css}</style>`,
    }),
  )
  await page.goto('http://colours.test/')
  // The script appends to the body, so the page has to be loaded first.
  await page.evaluate(outputFiles[0]!.text)
  return page
}

/** In steps, as a hand does it. The browser takes the first for the beginning. */
async function drag(page: Page, from: Locator, to: Locator): Promise<void> {
  await from.hover()
  await page.mouse.down()
  const { x, y } = (await from.boundingBox())!
  await page.mouse.move(x + 5, y + 5, { steps: 3 })
  // The button is still down, so this carries the dragged thing over the target, and its release
  // drops it.
  await to.hover()
  await page.mouse.up()
}

test('colours near the chosen one can be collected, and one of these follows the picker', async () => {
  const page = await open()
  const hexa = page.getByRole('textbox', { name: 'hexa', exact: true })
  const type = async (colour: string): Promise<void> => {
    await hexa.fill(colour)
    await hexa.press('Enter')
  }
  const collected = page.locator('.picker-samples .sample')
  await type('#00F')
  const [hues, saturations] = [page.locator('.palette').first(), page.locator('.palette').nth(1)]
  // Blue has a hue of 240. Four steps of 30 degrees make 360, which is 0 again: red.
  await drag(page, hues.locator('.sample').nth(4), collected.nth(2))
  await collected.nth(2).click()
  expect(await hexa.inputValue()).toBe('#FF0000')
  // The third sample is active now and takes this colour, while the first keeps the blue it got
  // when it was active.
  await type('#FFB3B3')
  expect([
    await collected.nth(0).getAttribute('title'),
    await collected.nth(2).getAttribute('title'),
  ]).toEqual(['#0000FF', '#FFB3B3'])
  // With a saturation of 29 % there are two weaker ones.
  expect(await saturations.locator('.sample:not([data-hidden])').count()).toBe(3)
  // The plus button has the class of a sample and is counted too, so only differences are
  // compared.
  const before = await collected.count()
  await drag(page, collected.nth(2), page.locator('.trash-can'))
  expect(await collected.count()).toBe(before - 1)
  // The samples have moved up, so this is the one that stood after the removed sample.
  await collected.nth(2).press('Delete')
  expect(await collected.count()).toBe(before - 2)
})

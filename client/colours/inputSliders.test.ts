// Sliders in a real page, since they are pulled.

import { build } from 'esbuild'
import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../../test/support/browser'
import type { InputSliders } from './inputSliders'

/**
 * Bundles the slider class, runs it in pages of a real browser and reads what the text field shows
 * after attributes, typing, clicks and pulls. The browser and the bundled script are made once and
 * shared, while each call of `open` gets its own page. This name exists inside the page, where the
 * script puts it on `window`, so the tests reach it through `evaluate`.
 */
declare const sliders: InputSliders

let browser: Browser
let script: string
beforeAll(async () => {
  browser = await launchBrowser()
  const { outputFiles } = await build({
    stdin: {
      contents: `import { InputSliders } from './inputSliders'; window.sliders = new InputSliders(); sliders.init(document)`,
      resolveDir: import.meta.dirname,
    },
    bundle: true,
    write: false,
  })
  script = outputFiles[0]!.text
})
afterAll(() => browser.close())

async function open(attributes = ''): Promise<Page> {
  const page = await browser.newPage()
  await page.setContent(`<div class="ui-input-slider" data-topic="size" ${attributes}></div>`)
  // The markup must be there first, because `init` builds only the sliders that it finds when it
  // runs.
  await page.evaluate(script)
  return page
}

const shown = (page: Page): Promise<string> => page.getByRole('textbox').inputValue()

// With bounds of 10 and 5 the value is first cut to 5 and then raised to 10.
test.each([
  ['', '0'],
  ['data-value="3.14159" data-precision="2" data-unit="px"', '3.14px'],
  ['data-value="150"', '100'],
  ['data-min="10" data-max="5"', '10'],
])('one with %s shows %s', async (attributes, text) => {
  expect(await shown(await open(attributes))).toBe(text)
})

test('people type, click and pull', async () => {
  const page = await open('data-value="10"')
  const arrow = page.getByRole('button', { name: 'More' })
  const { x, y } = (await arrow.boundingBox())!
  // 23 pixels at 5 a step make 4.6, cut to 4 steps: 10 becomes 14, and the second pull goes from
  // there back to 10. The click after a pull must not add a step.
  for (const [pixels, value] of [
    [23, '14'],
    [-23, '10'],
  ] as const) {
    await page.mouse.move(x + 5, y + 5)
    await page.mouse.down()
    await page.mouse.move(x + 5 + pixels, y + 5)
    await page.mouse.up()
    expect(await shown(page)).toBe(value)
  }
  await arrow.click()
  expect(await shown(page)).toBe('11')
  // Text without a leading number makes the slider write its present value back.
  await page.getByRole('textbox').fill('none')
  await page.getByRole('textbox').press('Enter')
  expect(await shown(page)).toBe('11')
})

test('a step that the precision hides rounds up, but not down', async () => {
  const page = await open('data-value="3"')
  await page.evaluate(() => sliders.setStep('size', 0.5))
  // 2.5 rounds back to 3, while 3.5 rounds to 4.
  await page.getByRole('button', { name: 'Less' }).click()
  expect(await shown(page)).toBe('3')
  await page.getByRole('button', { name: 'More' }).click()
  expect(await shown(page)).toBe('4')
})

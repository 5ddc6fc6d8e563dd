// Progress, signatures and codes, as people see and use them.

import jsQR from 'jsqr'
import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../../../test/support/browser'
import { call, openWidgets, told, update } from '../../../test/support/widgetsPage'
import type { Fixture } from '../base/widgets.fixture'

/**
 * Belongs to the page, so it can be used only in functions that run there.
 */
declare const fixture: Fixture

let browser: Browser
beforeAll(async () => {
  browser = await launchBrowser()
})
afterAll(() => browser.close())

/**
 * Shows a single widget with the id `drawn`, in a box of 320 by 200 unless the description brings
 * its own style.
 */
async function open(description: object): Promise<Page> {
  const widget = { id: 'drawn', style: { width: '320px', height: '200px' }, ...description }
  const page = await openWidgets(browser, [widget], { fixture: 'client/widgets/others.fixture.ts' })
  // Widgets that load their library late are marked as busy until then, and a test that began
  // earlier would find nothing drawn.
  await page.locator('#drawn:not(:has([aria-busy]))').waitFor()
  return page
}

/** The answer to the last question. */
const answer = (page: Page): Promise<unknown> =>
  page.evaluate(() => (fixture.sent.findLast(({ id }) => id === 'cb')?.content as { res: unknown })?.res)

test('progress tells when it has arrived, and how far it came when it was stopped', async () => {
  const page = await open({
    class: 'ProgressBar',
    maxValue: 10,
    value: 1,
    duration: 50,
    textValue: '@ di 10',
  })
  await update(page, 'drawn', { value: 5 })
  // The `@` in the text stands for the value, shown here with one decimal.
  await page.getByText('5.0 di 10').waitFor()
  await expect.poll(() => told(page)).toEqual(['drawn endAnimation'])
  // From 5 to 10 in a minute is slow enough that the stop comes close to the start. That is why
  // the value told must lie below 6.
  await update(page, 'drawn', { duration: 60_000, value: 10 })
  await call(page, 'drawn', 'stop')
  // The value reached is told first, as a pair of name and number, and the end of the animation
  // after it.
  const [value, end] = await told(page)
  expect(end).toBe('drawn endAnimation')
  expect((value as [string, number])[1]).toBeLessThan(6)
})

test('a countdown that is over starts again from where it is set', async () => {
  const page = await open({ class: 'ProgressBar', value: 1 })
  // Both changes are made in one go inside the page, so no picture is drawn between them. The bar
  // must still start from the 0 it was set to, not from the 1 it showed before.
  const begun = await page.evaluate(() => {
    const bar = fixture.client.eleMap.get('drawn') as unknown as { updateElement(change: object): void }
    bar.updateElement({ duration: 0, value: 0 })
    bar.updateElement({ duration: 60_000, value: 1 })
    const shown = document.querySelector('[role=progressbar]')!
    // 100 of 60 000 milliseconds move the bar hardly at all, so anything near 1 would mean that it
    // had gone on from the old value.
    return new Promise((done) => setTimeout(() => done(Number(shown.ariaValueNow)), 100))
  })
  expect(begun).toBeLessThan(0.1)
})

test.each(['', '12px'])(
  'the same value is another part of another whole, and its text covers nothing, with the height "%s"',
  async (height) => {
    const value = { maxValue: 6, value: 3, strokeWidth: 2, textValue: '@ fatti' }
    const bar = { class: 'ProgressBar', id: 'bar', style: { height }, ...value }
    const next = { class: 'Container', id: 'next', innerText: 'Altro' }
    const page = await openWidgets(browser, [bar, next], { fixture: 'client/widgets/others.fixture.ts' })
    const shown = page.getByRole('progressbar')
    await shown.waitFor()
    // Only the whole changes: 3 of 6 was half, 3 of 3 is full, and the dash of `1 1` says so. A
    // bar that redraws only for a new value would fail here.
    await update(page, 'bar', { maxValue: 3 })
    expect(await shown.locator('path').getAttribute('stroke-dasharray')).toBe('1 1')
    const [text, below] = [
      await page.getByText('3.0 fatti').boundingBox(),
      await page.locator('#next').boundingBox(),
    ]
    // The container below must begin where the text ends or further down, even when the bar is
    // just 12 pixels high.
    expect(below!.y).toBeGreaterThanOrEqual(text!.y + text!.height)
    const line = await shown.locator('svg').boundingBox()
    expect(line!.height).toBeGreaterThanOrEqual(12)
  },
)

test('whoever edits the screen can play the shape to its end and back', async () => {
  const page = await open({ class: 'ProgressBar', value: 0.25, duration: 50, textValue: '@' })
  const shown = await page.evaluate(async () => {
    const bar = fixture.client.eleMap.get('drawn') as unknown as { showEditor(): void }
    const text = document.querySelector<HTMLElement>('.progress-shape__text')!
    const seen = new Set<string>()
    // Notes each text as it changes, since looking once per frame could miss the moment at 100.
    const watch = new MutationObserver(() => seen.add(text.innerText))
    watch.observe(text, { childList: true, characterData: true, subtree: true })
    bar.showEditor()
    // Waits for the end to have been seen and for the text to be back at 25, which is how the
    // value 0.25 is shown.
    while (!seen.has('100') || text.innerText !== '25') await new Promise(requestAnimationFrame)
    return text.innerText
  })
  expect(shown).toBe('25')
  // Playing for the editor is no change of the value, so the app must hear nothing of it.
  expect(await told(page)).toEqual([])
})

test('a signature survives another size of the pad and another pen, until it is cleared', async () => {
  const page = await open({ class: 'SignaturePad', events: ['onBegin', 'onEnd'] })
  await call(page, 'drawn', 'isEmpty', 'first')
  expect(await answer(page)).toBe(true)
  await page.mouse.move(40, 40)
  await page.mouse.down()
  await page.mouse.move(160, 120, { steps: 10 })
  await page.mouse.up()
  expect(await told(page)).toEqual(['drawn cb', 'drawn onBegin', 'drawn onEnd'])
  // A canvas loses its picture when its size is set, so the strokes have to be drawn again
  // afterwards.
  await update(page, 'drawn', { penColor: '#ff0000', style: { width: '240px' } })
  // The new width takes effect some time after the update, and counting earlier would look at the
  // old canvas.
  await expect.poll(() => page.locator('canvas').evaluate((canvas) => canvas.clientWidth)).toBeLessThan(250)
  const dark = (): Promise<number> =>
    page.locator('canvas').evaluate((canvas) => {
      const { data } = (canvas as HTMLCanvasElement).getContext('2d')!.getImageData(0, 0, 238, 190)
      // Each pixel has four bytes and the fourth is its opacity, so this counts the pixels that
      // have any ink, whatever its colour.
      return data.filter((value, at) => at % 4 === 3 && value > 0).length
    })
  expect(await dark()).toBeGreaterThan(100)
  // Not awaited yet, because it is fulfilled only by the upload that the call below sets off.
  // `fetch` is replaced, so nothing leaves the page.
  const upload = page.evaluate(
    () =>
      new Promise((resolve) => {
        window.fetch = async (_address, request) => {
          const file = (request!.body as FormData).get('file') as File
          // Fails if the bytes aren't a picture, so the name and the type alone don't satisfy the
          // test.
          const { width } = await createImageBitmap(file)
          resolve([file.name, file.type, width > 0])
          return new Response()
        }
      }),
  )
  await call(page, 'drawn', 'uploadSignature', 'jpeg')
  expect(await upload).toEqual(['signature.jpeg', 'image/jpeg', true])
  await call(page, 'drawn', 'clear')
  expect(await dark()).toBe(0)
})

test('a code can be read, in any colours', async () => {
  const page = await open({
    class: 'QRCode',
    text: 'Perché no? 7,50 €',
    colorDark: '#123a6b',
    correctLevel: 2,
  })
  const picture = await page.locator('#drawn svg').evaluate(async (svg) => {
    const image = new Image()
    // Encoding is needed because the `#` of a colour would otherwise end the address of the
    // picture.
    image.src = `data:image/svg+xml,${encodeURIComponent(new XMLSerializer().serializeToString(svg))}`
    await image.decode()
    const context = new OffscreenCanvas(256, 256).getContext('2d')!
    context.drawImage(image, 0, 0, 256, 256)
    // Copied into a plain list to pass from the browser to the test, which turns it back into the
    // bytes that the reader expects.
    return [...context.getImageData(0, 0, 256, 256).data]
  })
  // Read by another library than the one that draws it, accents and the euro sign included.
  expect(jsQR(Uint8ClampedArray.from(picture), 256, 256)?.data).toBe('Perché no? 7,50 €')
})

test('a gauge without a value points at none', async () => {
  const page = await open({ class: 'CanvasGauge', value: null, animation: false })
  // The whole picture as text, so that two drawings are equal only if their pixels are.
  const drawn = (): Promise<string> =>
    page.locator('canvas').evaluate((canvas: HTMLCanvasElement) => canvas.toDataURL())
  const empty = await drawn()
  await update(page, 'drawn', { value: 0 })
  // Zero has to look different from no value, so a gauge that took null for 0 would fail here.
  await expect.poll(drawn).not.toBe(empty)
  await update(page, 'drawn', { value: null })
  // Taking the value away must bring back the very picture from the beginning.
  await expect.poll(drawn).toBe(empty)
})

// A list that follows its current row, in Chromium.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../../../test/support/browser'
import { openWidgets, told } from '../../../test/support/widgetsPage'
import type * as WidgetsFixture from './widgets.fixture'

declare const fixture: WidgetsFixture.Fixture

/** In milliseconds, the list looks for its row in this time. */
const RETRY_DELAY = 100

let browser: Browser

beforeAll(async () => {
  browser = await launchBrowser()
})

afterAll(() => browser.close())

const row = (i: number): object => ({
  id: `row${i}`,
  n: 'row',
  c: 'Container',
  d: true,
  s: { height: '50px' },
  children: ['a', 'b'].map((name) => ({ id: `${name}${i}`, c: 'Input', v: `${name}${i}` })),
})

async function open(count: number, properties: object = {}): Promise<Page> {
  const children = Array.from({ length: count }, (_, i) => row(i))
  const list = {
    id: 'list',
    c: 'Container',
    s: { height: '100px', overflow: 'auto' },
    children,
    ...properties,
  }
  return openWidgets(browser, [{ id: 'around', c: 'Container', d: true, children: [list] }])
}

const run = (page: Page, obj: string, id: string, cnt: unknown): Promise<void> =>
  page.evaluate(([command]) => fixture.run([command]), [{ obj, id, cnt }] as const)

const goTo = (page: Page, position: number): Promise<void> => run(page, 'list', 'updateElement', { position })

const top = (page: Page): Promise<number> => page.evaluate(() => document.getElementById('list')!.scrollTop)

const focused = (page: Page): Promise<string> =>
  page.evaluate(() => {
    const field = document.activeElement as HTMLInputElement
    return `${field.id} ${field.selectionStart}`
  })

test('the current row is scrolled into sight, as little as needed, once it is there and shown', async () => {
  const page = await open(10)
  await goTo(page, 5)
  await expect.poll(() => top(page)).toBe(200)
  await goTo(page, 4)
  await goTo(page, 1)
  await expect.poll(() => top(page)).toBe(50)
  // All at once: the list doesn't look for its row for ever.
  await page.evaluate(
    (rows) =>
      fixture.run([
        { obj: 'around', id: 'updateElement', cnt: { visible: false } },
        { obj: 'list', id: 'updateElement', cnt: { position: 11 } },
        ...rows.map((child) => ({ obj: 'list', id: 'insertBefore', cnt: { child } })),
      ]),
    [row(10), row(11)],
  )
  await page.waitForTimeout(RETRY_DELAY)
  await run(page, 'around', 'updateElement', { visible: true })
  await expect.poll(() => top(page)).toBe(500)
})

test('a list that is filled below or above another one draws nobody to it', async () => {
  const upper = { id: 'upper', c: 'Container', children: [row(0), row(1)] }
  const lower = { id: 'lower', c: 'Container', children: [row(3), row(4)] }
  const page = await open(3, { children: [upper, row(2), lower] })
  await run(page, 'lower', 'updateElement', { position: 0 })
  await run(page, 'lower', 'updateElement', { position: 0 })
  await page.evaluate(() => new Promise((resolve) => setTimeout(resolve, 100)))
  expect(await top(page)).toBe(0)
  await run(page, 'lower', 'updateElement', { position: 1 })
  await expect.poll(() => top(page)).toBe(150)
  await run(page, 'upper', 'updateElement', { position: 0 })
  await page.evaluate(() => new Promise((resolve) => setTimeout(resolve, 100)))
  expect(await top(page)).toBe(150)
})

/** From now on the page's time only passes when the test lets it. */
async function stopClock(page: Page): Promise<void> {
  await page.clock.install({ time: 0 })
  await page.clock.pauseAt(1000)
}

test('a list can take its time to scroll, unless the user wants less motion', async () => {
  const page = await open(40, { scrollDuration: 400 })
  await stopClock(page)
  await goTo(page, 39)
  await page.clock.runFor(200)
  const half = await top(page)
  expect(half).toBeGreaterThan(0)
  expect(half).toBeLessThan(1900)
  await page.clock.runFor(400)
  expect(await top(page)).toBe(1900)
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await goTo(page, 0)
  await page.clock.runFor(50)
  expect(await top(page)).toBe(0)
})

test('keys go through the fields of a row and on to the next one, and out of the list at its ends', async () => {
  const page = await open(3, { events: ['onNavigate'] })
  // The focus follows the keys for two seconds only.
  await stopClock(page)
  const goAndLook = async (position: number): Promise<void> => {
    await goTo(page, position)
    await page.clock.runFor(50)
  }
  const commands = (): Promise<{ cmd: string }[]> =>
    page.evaluate(() =>
      fixture.sent
        .splice(0)
        .filter(({ id }) => id === 'onNavigate')
        .map(({ content }) => content as { cmd: string }),
    )
  await page.locator('#a0').focus()
  await page.keyboard.press('Tab')
  expect(await focused(page)).toBe('b0 0')
  await page.keyboard.press('Tab')
  expect(await commands()).toEqual([{ cmd: 'next', columns: 1, rows: 2, type: 'navigate' }])
  await goAndLook(1)
  expect(await focused(page)).toBe('a1 0')
  await page.keyboard.press('ArrowLeft')
  await goAndLook(0)
  expect(await focused(page)).toBe('b0 2')
  for (const key of ['ArrowLeft', 'PageDown', 'End', 'Control+End']) await page.keyboard.press(key)
  expect((await commands()).map(({ cmd }) => cmd)).toEqual(['prev', 'pagedown', 'last'])
  // The app makes the row current in which somebody has pressed a field.
  await page.locator('#b2').click()
  await goAndLook(2)
  expect(await focused(page)).toMatch('b2')
  await page.keyboard.press('Tab')
  expect(await commands()).toEqual([])
  expect(await page.evaluate(() => document.activeElement!.id)).not.toBe('b2')
})

test('whoever comes to a number by a key types another one in its place', async () => {
  const number = (id: string): object => ({ id, c: 'Input', type: 'number', v: 34 })
  const children = [{ id: 'row', c: 'Container', children: [number('first'), number('second')] }]
  const page = await open(0, { events: ['onNavigate'], children })
  await page.locator('#first').press('Tab')
  await page.keyboard.type('5')
  expect(await page.inputValue('#second')).toBe('5')
})

test('Enter presses a row once', async () => {
  const children = [{ id: 'row', c: 'Container', v: 'Pane', events: ['onClick'] }]
  const page = await open(0, { events: ['onNavigate'], children })
  await page.locator('#row').press('Enter')
  expect(await told(page)).toEqual(['row onClick'])
})

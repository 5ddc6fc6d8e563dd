// Pages in Chromium: which one shows, and how they take each other's place.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { ClientEvent } from '../../../common/protocol'
import { launchBrowser } from '../../../test/support/browser'
import { openWidgets, update } from '../../../test/support/widgetsPage'
import type * as WidgetsFixture from './widgets.fixture'

declare const fixture: WidgetsFixture.Fixture

let browser: Browser

beforeAll(async () => {
  browser = await launchBrowser()
})

afterAll(() => browser.close())

const SIZE = { width: '400px', height: '300px' }

const pageOf = (name: string, more: object = {}): object => ({
  id: name,
  c: 'Container',
  t: name,
  d: true,
  s: { height: '300px' },
  ...more,
})

/** A screen inside the container, whose second element the application side has hidden. */
const screenOf = (name: string): object => ({
  id: name,
  type: 'view',
  elements: [pageOf(`${name}1`), pageOf(`${name}2`, { d: false })],
})

async function open(children: object[], properties: object = {}, options: object = {}): Promise<Page> {
  const pages = { id: 'pages', c: 'AltContainer', s: SIZE, events: ['onChangePage'], children, ...properties }
  const page = await openWidgets(browser, [pages], { viewport: { width: 400, height: 600 }, ...options })
  await page.evaluate(() => fixture.sent.splice(0))
  return page
}

function run(page: Page, id: string, cnt: unknown): Promise<void> {
  return page.evaluate(([command]) => fixture.run([command]), [{ obj: 'pages', id, cnt }] as const)
}

const select = (page: Page, selectedPage: unknown): Promise<void> =>
  run(page, 'updateElement', { selectedPage })

const shown = (page: Page): Promise<string> =>
  page.evaluate(() => fixture.client.root.innerText.trim().replace(/\s+/g, ' '))

const told = async (page: Page): Promise<unknown[]> =>
  (JSON.parse(await page.evaluate(() => JSON.stringify(fixture.sent.splice(0)))) as ClientEvent[]).map(
    ({ id, content }) => {
      const { name, value, oldPage, newPage, final } = content as Record<string, unknown>
      return id === 'chgProp' ? [name, value] : id === 'onChangePage' ? [oldPage, newPage] : [id, final]
    },
  )

test('one page shows; others come and go around it', async () => {
  const page = await open([pageOf('a'), pageOf('b'), screenOf('c')], { selectedPage: 'abc' })
  expect(await shown(page)).toBe('a')
  await select(page, 0)
  // What the application side shows on other pages comes with them.
  for (const visible of [false, true]) for (const id of ['b', 'c1']) await update(page, id, { visible })
  for (const visible of [true, false]) await update(page, 'c2', { visible })
  expect(await shown(page)).toBe('a')
  await select(page, 2)
  expect(await shown(page)).toBe('c1')
  expect(await told(page)).toEqual([[0, 2]])
  await run(page, 'insertBefore', { child: pageOf('x'), sib: 'b' })
  expect(await shown(page)).toBe('c1')
  expect(await told(page)).toEqual([])
  await run(page, 'removeChild', { id: 'a' })
  await select(page, 1)
  await select(page, 2)
  expect(await shown(page)).toBe('c1')
  await run(page, 'removeChild', { id: 'c' })
  expect(await shown(page)).toBe('')
  await run(page, 'insertBefore', { child: pageOf('y') })
  expect(await shown(page)).toBe('y')
  await run(page, 'removeChild', { id: 'y' })
  await run(page, 'insertBefore', { child: pageOf('z'), sib: 'x' })
  expect(await shown(page)).toBe('b')
})

test('the page that is removed while it shows makes room for the next one', async () => {
  const page = await open([pageOf('a'), pageOf('b')], { selectedPage: 0 })
  await run(page, 'removeChild', { id: 'a' })
  await expect.poll(() => shown(page)).toBe('b')
})

const left = (page: Page, name: string): Promise<number> =>
  page.evaluate(([id]) => document.getElementById(id)!.getBoundingClientRect().left, [name] as const)

/** Milliseconds. No machine is so slow that it has ended before the test looks. */
const LONG = 600_000

async function half(page: Page): Promise<void> {
  await page.evaluate((time) => {
    for (const animation of document.getAnimations()) {
      animation.pause()
      animation.currentTime = time
    }
  }, LONG / 2)
}

const play = (page: Page): Promise<void> =>
  page.evaluate(async () => {
    for (const animation of document.getAnimations()) animation.finish()
    await new Promise((resolve) => setTimeout(resolve))
  })

test('pages move over each other, forwards and back, and one that is interrupted ends at once', async () => {
  const change = { trigger: 'change', type: 'parallax', duration: LONG, easing: 'linear' }
  const page = await open([pageOf('a'), pageOf('b'), pageOf('c')], {
    selectedPage: 0,
    animations: [change],
    events: ['onEndAnimation'],
  })
  await select(page, 1)
  await half(page)
  expect([await left(page, 'a'), await left(page, 'b')]).toEqual([-66, 200])
  // Both stand at the top, though one follows the other in the page.
  expect(await page.evaluate(() => document.getElementById('b')!.getBoundingClientRect().top)).toBe(0)
  await select(page, 2)
  expect(await told(page)).toEqual([['onEndAnimation', true]])
  await half(page)
  expect([await left(page, 'b'), await left(page, 'c')]).toEqual([-66, 200])
  await play(page)
  expect(await shown(page)).toBe('c')
  await select(page, 0)
  await half(page)
  expect([await left(page, 'a'), await left(page, 'c')]).toEqual([-66, 200])
  await play(page)
  expect(await shown(page)).toBe('a')
  await run(page, 'updateElement', { animate: false, selectedPage: 1 })
  expect(await shown(page)).toBe('b')
})

test.each(['easeTo', 'bounce'])(
  'pages also change with the easing "%s", as designs call it',
  async (easing) => {
    const animations = [{ trigger: 'change', type: 'slide', easing, duration: LONG }]
    const page = await open([pageOf('a'), pageOf('b')], { selectedPage: 0, animations })
    await select(page, 1)
    await play(page)
    expect(await shown(page)).toBe('b')
  },
)

test.each([
  [
    'turn when they are pulled far enough',
    100,
    'b',
    [
      ['selectedPage', 1],
      [0, 1],
    ],
  ],
  ['go back otherwise', 60, 'a', []],
  ['resist at the first one', -100, 'a', []],
])('pages follow the finger and %s', async (_what, way, last, events) => {
  const animations = [{ trigger: 'swipe', type: 'slide' }]
  const page = await open([pageOf('a'), pageOf('b')], { selectedPage: 0, animations })
  await page.mouse.move(200, 100)
  await page.mouse.down()
  await page.mouse.move(200 - way / 2, 100)
  await page.mouse.move(200 - way, 100)
  expect(await left(page, 'a')).toBe(way < 0 ? -way / 2 : -way)
  if (way > 0) expect(await left(page, 'b')).toBe(400 - way)
  await page.mouse.up()
  await expect.poll(() => page.evaluate(() => document.getAnimations().length)).toBe(0)
  await expect.poll(() => shown(page)).toBe(last)
  expect(await left(page, last)).toBe(0)
  expect(await told(page)).toEqual(events)
})

test('a flip by the mouse shows the next page as long as the mouse is there', async () => {
  const page = await open([pageOf('a'), pageOf('b')], {
    selectedPage: 0,
    animations: [{ trigger: 'hover', type: 'flip' }],
  })
  // Until it moves, the mouse lies on the corner of the page, and Chromium may say so at any time.
  await page.mouse.move(200, 500)
  await expect.poll(() => shown(page)).toBe('a')
  await told(page)
  await page.mouse.move(200, 100)
  await expect.poll(() => shown(page)).toBe('b')
  await page.mouse.move(200, 500)
  await expect.poll(() => shown(page)).toBe('a')
  expect(await told(page)).toEqual([
    ['selectedPage', 1],
    [0, 1],
    ['selectedPage', 0],
    [1, 0],
  ])
})

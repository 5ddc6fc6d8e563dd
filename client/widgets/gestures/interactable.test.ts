// People drag and resize elements, drop them, and change their minds.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../../../test/support/browser'
import { call, openWidgets, remove, told } from '../../../test/support/widgetsPage'

let browser: Browser
beforeAll(async () => {
  browser = await launchBrowser()
})
afterAll(() => browser.close())

/**
 * A square of 80 pixels at a fixed place. With left at 20 it covers 20 to 100 across and 50 to 130
 * down, so its middle is at 60, 90.
 */
const box = (id: string, left: number, className: string): object => ({
  class: 'Container',
  id,
  className,
  style: { position: 'absolute', left: `${left}px`, top: '50px', width: '80px', height: '80px' },
})

async function open(settings: object): Promise<Page> {
  const gestures = { class: 'Interactable', id: 'gestures', ...settings }
  return openWidgets(browser, [box('pizza', 20, 'food'), box('oven', 300, 'place'), gestures], {
    fixture: 'client/widgets/others.fixture.ts',
  })
}

/**
 * Measured on the screen, so it includes whatever a drag has added to the style.
 */
const left = async (page: Page): Promise<number> => (await page.locator('#pizza').boundingBox())!.x

/**
 * Leaves the button pressed, so that a test can look at the element or press a key before it lets
 * go.
 */
async function drag(
  page: Page,
  [fromX, fromY]: [number, number],
  [toX, toY]: [number, number],
): Promise<void> {
  await page.mouse.move(fromX, fromY)
  await page.mouse.down()
  // Several small moves, because one jump wouldn't show how the element follows.
  await page.mouse.move(toX, toY, { steps: 8 })
}

test('an element that is dropped on a place is told with it', async () => {
  const page = await open({
    dragAcceptedElements: 'food',
    dropAcceptedElements: 'place',
    events: ['onDragStart', 'onDrop', 'onDragEnd'],
  })
  // The pointer ends at 330, 100, inside the oven, which reaches from 300 to 380. The pizza moves
  // by 270 pixels.
  await drag(page, [60, 90], [330, 100])
  await page.mouse.up()
  expect(await told(page)).toEqual(['gestures onDragStart', 'gestures onDrop', 'gestures onDragEnd'])
  expect(await left(page)).toBeGreaterThan(250)
})

test('an element is drawn to a place that is near, and to none that is hidden', async () => {
  const page = await open({ dragAcceptedElements: 'food', dropAcceptedElements: 'place', dragType: 'drag' })
  // A hidden element has an empty rectangle at 0, 0. That is about 58 pixels from the pizza at 30,
  // 50, so it would draw the pizza if it weren't left out.
  await page.evaluate(() => document.body.insertAdjacentHTML('beforeend', '<p class="place" hidden>'))
  await drag(page, [60, 90], [70, 90])
  await page.mouse.up()
  // The oven is 270 pixels away, too far to draw the pizza, so it stays where the mouse left it.
  expect(await left(page)).toBe(30)
  await drag(page, [70, 90], [320, 100])
  await page.mouse.up()
  // The mouse alone would bring it to 280. The oven's corner is then near enough and pulls it to
  // 300.
  expect(await left(page)).toBe(300)
})

test('a picture of which a copy stays behind goes as far as it is dragged', async () => {
  const page = await open({ dragAcceptedElements: 'food', dragType: 'copy' })
  await page.evaluate(() => {
    const picture = new Image(80, 80)
    picture.src = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg"/>'
    document.querySelector('#pizza')!.append(picture)
    // The picture has to be ready before the drag, since the browser's own dragging of pictures is
    // what could end it.
    return picture.decode()
  })
  await drag(page, [60, 90], [160, 90])
  await page.mouse.up()
  // The whole 100 pixels from 20. The copy has no id, so this finds the element itself.
  expect(await left(page)).toBe(120)
  // The copy comes right after the element in the document, so it is the last with this class.
  expect((await page.locator('.food').last().boundingBox())!.x).toBe(20)
})

test('a finger drags an element and not the page', async () => {
  const gestures = { class: 'Interactable', id: 'gestures', dragAcceptedElements: 'food' }
  const page = await openWidgets(browser, [box('pizza', 20, 'food'), gestures], {
    fixture: 'client/widgets/others.fixture.ts',
    hasTouch: true,
  })
  // Playwright's mouse sends no touches, so they go through the browser's debugging protocol.
  const fingers = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...places: number[]): Promise<unknown> =>
    fingers.send('Input.dispatchTouchEvent', { type, touchPoints: places.map((y) => ({ x: 60, y })) })
  await touch('touchStart', 90)
  // The finger goes down by 200 pixels in steps of 10. If the browser took it for scrolling, it
  // would cancel the pointer and the pizza would stop early.
  for (let y = 100; y <= 290; y += 10) await touch('touchMove', y)
  // No places are given, because no finger is left on the screen.
  await touch('touchEnd')
  expect((await page.locator('#pizza').boundingBox())!.y).toBeGreaterThan(200)
})

test('elements that two widgets name can still be dragged when one of them has gone', async () => {
  const gestures = (id: string): object => ({
    class: 'Interactable',
    id,
    dragAcceptedElements: 'food',
    events: ['onDragEnd'],
  })
  // Both name the class 'food', so they share one target in the library. Closing one takes that
  // away, and the other has to set it up again.
  const children = [gestures('below'), gestures('above')]
  const page = await openWidgets(
    browser,
    [box('pizza', 20, 'food'), { class: 'Container', id: 'box', children }],
    {
      fixture: 'client/widgets/others.fixture.ts',
    },
  )
  await remove(page, 'box', 'above')
  await drag(page, [60, 90], [160, 90])
  await page.mouse.up()
  // Exactly one event: the widget that has gone no longer hears the drag.
  expect(await told(page)).toEqual(['below onDragEnd'])
  expect(await left(page)).toBe(120)
})

test('Escape puts a dragged element back, and ends the drag', async () => {
  const page = await open({ dragAcceptedElements: 'food', events: ['onDragEnd'] })
  const before = await left(page)
  await drag(page, [60, 90], [200, 100])
  expect(await left(page)).toBeGreaterThan(before + 100)
  await page.keyboard.press('Escape')
  // The button is still down after Escape, and neither this move nor letting go may move the
  // element again.
  await page.mouse.move(250, 100)
  await page.mouse.up()
  expect(await left(page)).toBe(before)
  // The end is told once, although both Escape and the button could have ended the drag.
  expect(await told(page)).toEqual(['gestures onDragEnd'])
  // Outside a drag, Escape must leave what the app has moved.
  await call(page, 'gestures', 'moveElement', 'pizza', 100, 0)
  await page.keyboard.press('Escape')
  expect(await left(page)).toBe(before + 100)
})

test('an element is made wider at its edge, in steps', async () => {
  const page = await open({
    resizeAcceptedElements: 'food',
    resizeSnapGrid: { x: 50, y: 50 },
    resizeEdges: { right: true },
    events: ['onResizeEnd'],
  })
  // The right edge is at 100, so 98 is close enough to take hold of it. Pulling by 62 makes the
  // width 142, and the nearest step of 50 is 150.
  await drag(page, [98, 90], [160, 90])
  await page.mouse.up()
  expect((await page.locator('#pizza').boundingBox())!.width).toBe(150)
  expect(await told(page)).toEqual(['gestures onResizeEnd'])
})

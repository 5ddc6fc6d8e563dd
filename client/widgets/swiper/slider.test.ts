// Sliders: their slides come and go as rows of a list do, and the application side knows which one is shown.

import type { Browser, Page } from 'playwright-core'
import type { Swiper } from 'swiper/types'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Fixture } from '../base/widgets.fixture'
import { launchBrowser } from '../../../test/support/browser'
import { openWidgets } from '../../../test/support/widgetsPage'

/**
 * Drives sliders in a real browser through the commands that the application side would send. The
 * browser is shared, and each test opens its own page. Tests change the slider with `run`, then
 * compare the slides in sight, measured by `shown`, or the messages in `fixture.sent`. That list
 * exists in the page, so it is read inside `page.evaluate`. Turning and loading take time, hence
 * the polls.
 */
declare const fixture: Fixture

const FIXTURE = 'client/widgets/swiper/slider.fixture.ts'

let browser: Browser
beforeAll(async () => {
  browser = await launchBrowser()
})
afterAll(() => browser.close())

/**
 * The id is also the text, so a slide can be recognised in both ways.
 */
const slide = (id: string): object => ({ class: 'Container', id, innerText: id, className: 'photo' })

/**
 * Opens a page with one slider of 300 pixels. Reduced motion is asked for here; the tests of
 * autoplay open their pages without it.
 */
async function open(description: object): Promise<Page> {
  const slider = { class: 'Swiper', id: 'slider', events: ['onChange'], style: { width: '300px' } }
  const page = await openWidgets(browser, [{ ...slider, ...description }], {
    fixture: FIXTURE,
    reducedMotion: 'reduce',
  })
  // The library is loaded late, and its class on the node tells that the slider is ready.
  await page.locator('.swiper-initialized').waitFor()
  return page
}

const run = (page: Page, id: string, cnt: object, obj = 'slider'): Promise<void> =>
  page.evaluate(([command]) => fixture.run([command]), [{ obj, id, cnt }] as const)

/** The slides that are in sight. */
const shown = (page: Page): Promise<string[]> =>
  page.locator('.swiper-slide').evaluateAll((slides) => {
    const { left, right } = document.querySelector('.swiper')!.getBoundingClientRect()
    // One pixel of tolerance absorbs rounding. Sorting by position gives the order that people
    // see, which in a circle may differ from the order of the nodes.
    return slides
      .map((node) => ({ id: node.id, box: node.getBoundingClientRect() }))
      .filter(({ box }) => box.left >= left - 1 && box.right <= right + 1)
      .toSorted((one, other) => one.box.left - other.box.left)
      .map(({ id }) => id)
  })

test('slides are turned, come, move and go', async () => {
  const page = await open({ pagination: 'bullets', index: 1, children: [slide('a'), slide('b')] })
  expect(await shown(page)).toEqual(['b'])
  await run(page, 'insertBefore', { child: slide('d') })
  // "d" went to the end, and "c" goes before it, so the order is now a, b, c, d.
  await run(page, 'insertBefore', { child: slide('c'), sib: 'd' })
  const bullets = page.locator('.swiper-pagination-bullet')
  await expect.poll(() => bullets.count()).toBe(4)
  // `nth` counts from 0, so this is the bullet of "c".
  await bullets.nth(2).click()
  await expect.poll(() => shown(page)).toEqual(['c'])
  // One turn gives two messages, the changed property and then the event. The slides that came
  // behind the shown one have caused none.
  expect(await page.evaluate(() => fixture.sent)).toEqual([
    { obj: 'slider', id: 'chgProp', content: expect.objectContaining({ name: 'index', value: 2 }) },
    { obj: 'slider', id: 'onChange', content: { realIndex: 2, activeIndex: 2, previousIndex: 1 } },
  ])
  // A new class name must not drop the library's own class, by which `shown` finds the slides.
  await run(page, 'updateElement', { className: 'other' }, 'c')
  // "c" moves from place 2 to place 1 and has to stay in sight.
  await run(page, 'removeChild', { id: 'b' })
  await expect.poll(() => bullets.count()).toBe(3)
  await expect.poll(() => shown(page)).toEqual(['c'])
  // `disabled` stops people from dragging, while the application side can still turn the slider.
  await run(page, 'updateElement', { index: 0, disabled: true })
  await expect.poll(() => shown(page)).toEqual(['a'])
})

test('with other settings it keeps its size, and hides what was hidden', async () => {
  const hidden = { ...slide('b'), visible: false }
  const page = await open({ children: [slide('a'), hidden, { ...slide('c'), style: { height: '90px' } }] })
  const look = (): Promise<object> =>
    page.evaluate(() => {
      // A node that isn't displayed has an offset height of 0.
      const heightOf = (id: string): number => document.getElementById(id)!.offsetHeight
      return { width: document.getElementById('slider')!.offsetWidth, b: heightOf('b'), c: heightOf('c') }
    })
  expect(await look()).toEqual({ width: 300, b: 0, c: 90 })
  await run(page, 'updateElement', { pagination: 'bullets' })
  // The bullets show that the new settings are in force, so the second look can't measure the old
  // state.
  await page.locator('.swiper-pagination-bullet').first().waitFor()
  expect(await look()).toEqual({ width: 300, b: 0, c: 90 })
})

test('slides that stood in two rows fill the slider when it has one', async () => {
  const page = await open({ slidesPerColumn: 2, style: { height: '90px' }, children: ['a', 'b'].map(slide) })
  const height = async (): Promise<number | undefined> => (await page.locator('#a').boundingBox())?.height
  // Two rows share the height of 90 pixels, 45 for each.
  await expect.poll(height).toBe(45)
  await run(page, 'updateElement', { slidesPerColumn: 1 })
  await expect.poll(height).toBe(90)
})

test('people turn to a slide that was hidden at first', async () => {
  const page = await open({
    pagination: 'bullets',
    children: [slide('a'), { ...slide('b'), visible: false }],
  })
  await run(page, 'updateElement', { visible: true }, 'b')
  // With a single slide to show, the library locks the pagination. Waiting for the unlocked one
  // makes sure that the second slide counts.
  await page.locator('.swiper-pagination:not(.swiper-pagination-lock) > :nth-child(2)').click()
  await expect.poll(() => shown(page)).toEqual(['b'])
})

test('it turns to a slide that has only just come, and before anybody has seen the slider', async () => {
  const slider = {
    class: 'Swiper',
    id: 'slider',
    style: { width: '300px' },
    children: ['a', 'b', 'c'].map(slide),
  }
  const page = await openWidgets(browser, [], { fixture: FIXTURE, reducedMotion: 'reduce' })
  // Both commands come in one run, so the slider is told to turn before its library can have set
  // it up. The wish has to be kept until then.
  await page.evaluate((child) => {
    fixture.run([
      { obj: 'view', id: 'insertBefore', cnt: { child } },
      { obj: 'slider', id: 'slideTo', cnt: { params: [2] } },
    ])
  }, slider)
  await expect.poll(() => shown(page)).toEqual(['c'])
  // Here the slider exists, but "d" arrives in the same run as the turn to its place 3.
  await page.evaluate((child) => {
    fixture.run([
      { obj: 'slider', id: 'insertBefore', cnt: { child } },
      { obj: 'slider', id: 'slideTo', cnt: { params: [3] } },
    ])
  }, slide('d'))
  await expect.poll(() => shown(page)).toEqual(['d'])
})

test('in a circle slides keep their order, and a change of settings the place', async () => {
  const page = await open({ loop: true, slidesPerView: 2, children: ['a', 'b', 'c', 'd'].map(slide) })
  await run(page, 'slideTo', { params: [3] })
  // Place 3 is the last of four, so the circle puts "a" beside "d".
  await expect.poll(() => shown(page)).toEqual(['d', 'a'])
  await run(page, 'insertBefore', { child: slide('e') })
  // "e" comes at the end, which is between "d" and "a".
  await expect.poll(() => shown(page)).toEqual(['d', 'e'])
  // These settings change the layout and add buttons, yet "d" must remain the first slide in
  // sight.
  await run(page, 'updateElement', { slidesPerView: 1, spaceBetween: 10, navigation: true })
  const next = page.locator('.swiper-button-next')
  await next.waitFor()
  await expect.poll(() => shown(page)).toEqual(['d'])
  await next.click()
  await expect.poll(() => shown(page)).toEqual(['e'])
})

test('it turns by itself until somebody stops it', async () => {
  const slider = { class: 'Swiper', id: 'slider', style: { width: '300px' }, autoPlayDelay: 50 }
  const page = await openWidgets(browser, [{ ...slider, children: [slide('a'), slide('b')] }], {
    fixture: FIXTURE,
  })
  // More than one message shows that it turns without anybody's touch.
  await expect.poll(() => page.evaluate(() => fixture.sent.length)).toBeGreaterThan(1)
  await run(page, 'stopAutoplay', {})
  await run(page, 'isAutoplayRunning', { params: ['q'] })
  // The last turn may still end after the answer.
  const answer = await page.evaluate(() => fixture.sent.find(({ id }) => id === 'cb')?.content)
  expect(answer).toEqual({ res: false, cbId: 'q' })
})

test('a slider that turns by itself stands still while another page covers it', async () => {
  // With a delay of a minute no turn is due during the test, so just the timer's state is
  // compared.
  const slider = { class: 'Swiper', id: 'slider', autoPlayDelay: 60_000, style: { width: '300px' } }
  const covered = {
    class: 'Container',
    id: 'page',
    children: [{ ...slider, children: ['a', 'b'].map(slide) }],
  }
  const page = await openWidgets(browser, [covered], { fixture: FIXTURE })
  const isTurning = (): Promise<boolean> =>
    page
      .locator('.swiper-initialized')
      .evaluate((node) => (node as unknown as { swiper: Swiper }).swiper.autoplay.running)
  const cover = (isCovered: boolean): Promise<void> =>
    run(
      page,
      'updateElement',
      {
        style: isCovered
          ? { contentVisibility: 'hidden', clipPath: 'inset(100%)' }
          : { contentVisibility: '', clipPath: '' },
      },
      'page',
    )
  await expect.poll(isTurning).toBe(true)
  await cover(true)
  await expect.poll(isTurning).toBe(false)
  // The timer rests while the page is covered, but the answer is still true: covering is a pause,
  // not the stop that `stopAutoplay` asks for.
  await run(page, 'isAutoplayRunning', { params: ['question'] })
  expect(await page.evaluate(() => fixture.sent.at(-1)?.content)).toMatchObject({ res: true })
  await cover(false)
  await expect.poll(isTurning).toBe(true)
})

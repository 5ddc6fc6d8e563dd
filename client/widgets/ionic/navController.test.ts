// Where people who use keys or a screen reader are when another page opens, and when they come back.

import type { Browser } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Fixture } from '../../client.fixture'
import { launchBrowser } from '../../../test/support/browser'
import { cover, openMobileWidgets, told, update } from '../../../test/support/widgetsPage'

declare const fixture: Fixture

let browser: Browser
beforeAll(async () => {
  browser = await launchBrowser()
})
afterAll(() => browser.close())

const button = (id: string): object => ({ class: 'IonButton', id, label: id })

// Once without any motion and once with a short slide, since the focus has to move in both cases.
test.each([{ animations: [] }, { animations: [{ trigger: 'change', type: 'slide', duration: 20 }] }])(
  'a page begins with its title, also behind a question, and goes on where its user has left it: %j',
  async ({ animations }) => {
    const bar = { class: 'IonNavBar', children: [{ class: 'IonTitle', id: 'title', innerText: 'Cassa' }] }
    // The footer stands before the content here, yet the Tab key must reach the content first.
    const second = [
      { class: 'IonHeader', children: [bar] },
      { class: 'IonFooter', children: [button('send')] },
      { class: 'IonContent', children: [button('choose')] },
    ]
    // This page has no title. If the pressed button weren't remembered, the focus would go to the
    // first button on coming back, which is "other" and not "open".
    const children = [
      { class: 'IonPage', children: [button('other'), button('open')] },
      { class: 'IonPage', children: second },
    ]
    const page = await openMobileWidgets(browser, [
      { class: 'IonNavController', id: 'pages', selectedPage: 0, animations, children },
    ])
    // The focus may be on a node inside a widget that has no id of its own, so the nearest id
    // around it is taken.
    const focused = (): Promise<string | undefined> =>
      page.evaluate(() => document.activeElement?.closest('[id]')?.id)
    // Many iPhones don't have it.
    await page.evaluate(() => Reflect.deleteProperty(Element.prototype, 'checkVisibility'))
    await page.locator('#open').focus()
    // Enter on a button also makes a click, and from that click the controller notes what was
    // pressed on this page.
    await page.keyboard.press('Enter')
    await page.evaluate(() => {
      fixture.run([{ id: 'popup', cnt: { options: { type: 'alert', title: 'Inviato', buttons: ['Ok'] } } }])
    })
    await update(page, 'pages', { selectedPage: 1 })
    // The turn has to be over while the question still covers the page. Otherwise this wouldn't
    // show that the focus was kept for the title below.
    await page.locator('#open').waitFor({ state: 'hidden' })
    await page.keyboard.press('Escape')
    await expect.poll(focused).toBe('title')
    // The title has tabindex -1: a script can focus it, but it is no stop for the Tab key, which
    // goes on from there to the content.
    await page.keyboard.press('Tab')
    expect(await focused()).toBe('choose')
    await page.keyboard.press('Tab')
    expect(await focused()).toBe('send')
    await update(page, 'pages', { selectedPage: 0 })
    await expect.poll(focused).toBe('open')
  },
)

test('whoever taps "back" again because a slow phone still shows the page goes back once', async () => {
  const bar = { class: 'IonNavBar', backButton: true }
  const page = await openMobileWidgets(browser, [
    { class: 'IonPage', children: [{ class: 'IonHeader', children: [bar] }] },
  ])
  const stepsAfterTapAt = async (time: number): Promise<number> => {
    await page.evaluate((now) => {
      // Each event now claims to have happened at the given time, so no test has to wait for
      // seconds. The property must stay configurable, or the next call couldn't define it again.
      Object.defineProperty(Event.prototype, 'timeStamp', { configurable: true, get: () => now })
      // Steps are only counted, one letter for each, since a real one would leave the page.
      history.back = () => void (document.body.dataset.steps += 'I')
      document.body.dataset.steps ??= ''
    }, time)
    // A forced click goes to the place of the button even if something lies over it, as the cover
    // does further down.
    await page.locator('.back-button').click({ force: true })
    return page.evaluate(() => document.body.dataset.steps!.length)
  }
  const start = 1_000_000
  // The bar has no onBackButton event, so the longer limit of 2500 ms holds. The tap after 1500 ms
  // is dropped and doesn't start the time anew, so the one after 3000 ms counts.
  expect(await stepsAfterTapAt(start)).toBe(1)
  expect(await stepsAfterTapAt(start + 1500)).toBe(1)
  // By now the step was refused, and he may try again.
  expect(await stepsAfterTapAt(start + 3000)).toBe(2)

  // The same where a cover lay over the page for the first tap, and has gone since.
  await cover(page, { canGoBack: true })
  await page.locator('ion-loading').waitFor()
  expect(await stepsAfterTapAt(start + 6000)).toBe(3)
  await cover(page, { dismiss: true })
  await page.locator('ion-loading').waitFor({ state: 'detached' })
  // Only 1000 ms have passed since the tap on the cover. Had that one not been noted, the last
  // known tap would be 4000 ms old and this one would count as a fourth step.
  expect(await stepsAfterTapAt(start + 7000)).toBe(3)
})

test('a tap on a page that a slow phone is still turning away does nothing', async () => {
  const open = { ...button('open'), events: ['onClick'], style: { display: 'block' } }
  const animations = [{ trigger: 'change', type: 'slide' }]
  const children = [{ class: 'IonPage', children: [open] }, { class: 'IonPage' }]
  const page = await openMobileWidgets(browser, [
    { class: 'IonNavController', id: 'pages', selectedPage: 0, animations, children },
  ])
  await page.clock.install({ time: 0 })
  // From here the page's timers stand still until runFor moves them on, however slow the machine
  // is.
  await page.clock.pauseAt(3_600_000)
  await update(page, 'pages', { selectedPage: 1 })
  await page.evaluate(() => {
    // The slide is held, so the old page still shows and can be hit when the tap comes.
    for (const animation of document.getAnimations()) animation.pause()
  })
  // Taps are ignored for at most 1000 ms after a turn begins, so at 800 ms this one must still be
  // refused.
  await page.clock.runFor(800)
  await page.locator('#open').click({ force: true })
  await page.evaluate(() => {
    // Ending the slide by hand lets the controller finish its turn, which also ends the time in
    // which taps are ignored.
    for (const animation of document.getAnimations()) animation.finish()
  })
  await page.locator('#open').waitFor({ state: 'hidden' })
  await update(page, 'pages', { selectedPage: 0 })
  await page.locator('#open').waitFor()
  // This is asked only after the way back, so a click that was merely delayed would be found as
  // well.
  expect(await told(page)).not.toContain('open onClick')
})

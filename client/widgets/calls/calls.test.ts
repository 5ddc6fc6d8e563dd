// Phones find each other, whoever calls at the same moment, and whichever page is closed.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { launchBrowser } from '../../../test/support/browser'
import { addModule } from '../../../test/support/page'
import { openWidgets, told } from '../../../test/support/widgetsPage'
import type { Fixture } from '../base/widgets.fixture'
import type * as Calls from './calls.fixture'

/**
 * Both are globals of the browser's page, so they can be used only inside functions that are
 * handed to evaluate.
 */
declare const kit: typeof Calls
declare const fixture: Fixture

/** Browsers have cameras only for pages that came safely. */
const SITE = 'https://calls.test/'

let browser: Browser
// The flags give a made-up camera and grant access to it without asking, so no test waits for a
// user.
beforeAll(async () => {
  browser = await launchBrowser('--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream')
})
afterAll(() => browser.close())

/**
 * A phone's number is its place among the owners. Each call opens a fresh page, so the fixture's
 * list of phones starts empty.
 */
async function openPhones(...owners: string[]): Promise<Page> {
  const context = await browser.newContext()
  onTestFinished(() => context.close())
  // Must stand before goto, which would otherwise look for the site on the network.
  await context.route(SITE, (route) => route.fulfill({ contentType: 'text/html', body: '<!doctype html>' }))
  const page = await context.newPage()
  await page.goto(SITE)
  await addModule(page, 'client/widgets/calls/calls.fixture.ts', 'kit')
  await page.evaluate((names) => names.forEach((name) => kit.openPhone(name)), owners)
  return page
}

/**
 * Compares all phones at once, in the order of their numbers: the last word each told its app, and
 * whether a picture has arrived.
 */
const mustShow = (page: Page, ...wanted: string[]): Promise<void> =>
  expect.poll(() => page.evaluate(() => kit.shown())).toEqual(wanted)

test('two who call each other at the same moment talk', async () => {
  const page = await openPhones('Ada', 'Eva')
  // Signals are held back until both sides have begun to set an offer, so the offers are sure to
  // cross.
  await page.evaluate(() => kit.callAtOnce())
  await mustShow(page, 'onStartCall picture', 'onStartCall picture')
})

test('a second customer reaches the phone that is still free, also when another one is closed while it rings', async () => {
  const page = await openPhones('Ada', 'Eva', 'Bakery', 'Bakery', 'Bakery')
  await page.evaluate(() => {
    kit.call(0, 'Bakery')
  })
  await mustShow(page, 'quiet', 'quiet', 'onIncomingCall', 'onIncomingCall', 'onIncomingCall')
  // Phone 2 leaves without a word to its own app, so its last word stays. Phone 3 takes Ada, who
  // rang first. Phone 4 then loses Ada but rings again for Eva, who is still waiting.
  await page.evaluate(() => {
    kit.call(1, 'Bakery')
    kit.closePage(2)
    kit.tell(3, 'startCall')
  })
  const first = 'onStartCall picture'
  await mustShow(page, first, 'quiet', 'onIncomingCall', first, 'onIncomingCall')
  await page.evaluate(() => kit.tell(4, 'startCall'))
  await mustShow(page, first, first, 'onIncomingCall', first, first)
})

test('who turns his camera on later is seen', async () => {
  const page = await openPhones('Ada', 'Eva')
  // Without video from the start, the call opens with sound only, and onStartCall comes without a
  // picture.
  await page.evaluate(() => {
    for (const phone of [0, 1]) kit.change(phone, { sendVideo: false })
    kit.call(0, 'Eva')
  })
  await mustShow(page, 'quiet', 'onIncomingCall')
  await page.evaluate(() => kit.tell(1, 'startCall'))
  await mustShow(page, 'onStartCall', 'onStartCall')
  // Only the other phone's entry changes, because shown looks at the remote picture and not at the
  // own one.
  await page.evaluate(() => kit.change(0, { sendVideo: true }))
  await mustShow(page, 'onStartCall', 'onStartCall picture')
  await page.evaluate(() => kit.change(1, { sendVideo: true }))
  await mustShow(page, 'onStartCall picture', 'onStartCall picture')
})

test('who calls too often hears why, and a shop that its pass has ended, also while it talks', async () => {
  const page = await openPhones('Ada', 'Eva', 'Bakery')
  await page.evaluate(() => kit.call(0, 'Bakery'))
  await mustShow(page, 'quiet', 'quiet', 'onIncomingCall')
  // The cloud's word has to come after Eva's call has begun, as it ends only a call that isn't
  // connected yet. The error is told after the end and so is her last word.
  await page.evaluate(() => {
    kit.tell(2, 'startCall')
    kit.call(1, 'Bakery')
    kit.hearCloud(1, { hasRungTooOften: true })
  })
  const talks = 'onStartCall picture'
  await mustShow(page, talks, 'Called too often', talks)
  // An ended pass is only reported. The connection stays, and with it the picture.
  await page.evaluate(() => kit.hearCloud(2, { hasPassEnded: true }))
  await mustShow(page, talks, 'Called too often', 'onPassEnd picture')
})

test('a call that is made anew reaches the same side, whoever else waits meanwhile', async () => {
  const page = await openPhones('Ada', 'Eva', 'Bakery')
  const talks = 'onStartCall picture'
  await page.evaluate(() => kit.call(0, 'Bakery'))
  await mustShow(page, 'quiet', 'quiet', 'onIncomingCall')
  await page.evaluate(() => kit.tell(2, 'startCall'))
  await mustShow(page, talks, 'quiet', talks)
  await page.evaluate(() => kit.call(1, 'Ada'))
  // Ada is talking, so Eva's call is kept silently and shows nowhere. The test must therefore ask
  // whether it has got through before it goes on.
  await expect.poll(() => page.evaluate(() => kit.hasCalled(1))).toBe(true)
  // Restoring calls the remembered name, Bakery, and not Eva, though she is first in line. Hanging
  // up clears Ada's picture but tells her app nothing, so her last word remains onStartCall.
  await page.evaluate(() => kit.tell(0, 'restoreCall'))
  await mustShow(page, 'onStartCall', 'quiet', 'onIncomingCall')
  await page.evaluate(() => kit.tell(2, 'startCall'))
  await mustShow(page, talks, 'quiet', talks)
})

// The number is the height expected of the picture. In a place of 100 pixels, 56 are left above a
// button of 44.
test.each([
  ['100px', 56],
  ['', 150],
])(
  'the picture of a shared session leaves room to hang up in a place with the height "%s"',
  async (given, height) => {
    const style = { position: 'relative', width: '700px', height: given }
    const place = { class: 'Container', id: 'place', style }
    const page = await openWidgets(browser, [place], { fixture: 'client/widgets/others.fixture.ts' })
    await page.evaluate(() => {
      const settings = { guestStream: 'av', webRTCsettings: { parent: 'place' } }
      fixture.run([
        { id: 'setClientProperties', cnt: { client: 'guest', settings } },
        // The app has taken its own settings away.
        { id: 'setWebRTCProperties', cnt: null },
      ])
    })
    expect(await told(page)).not.toContainEqual(expect.stringContaining('onUpdateElementError'))
    // As when the other side's picture comes.
    await page.locator('.rtc-popup-custom').evaluate((box: HTMLElement) => (box.hidden = false))
    expect(await page.locator('.call__remote').boundingBox()).toMatchObject({ width: 700, height })
    // The button's top equals the picture's height, so it begins just where the picture ends and
    // covers none of it.
    const end = page.getByRole('button', { name: 'Chiudi la chiamata' })
    expect(await end.boundingBox()).toMatchObject({ y: height, height: 44 })
  },
)

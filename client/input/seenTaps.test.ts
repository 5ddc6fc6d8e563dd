// What taps and presses of Enter do on a page that changes meanwhile, in Chromium.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../../test/support/browser'
import { cover, insert, openMobileWidgets, remove, told, update } from '../../test/support/widgetsPage'
import type { Fixture } from '../client.fixture'

/**
 * It exists in the page alone. The callbacks of `page.evaluate` run there, so the declaration
 * gives them the type without making a value for the test process.
 */
declare const fixture: Fixture

/**
 * The tests share one browser, but each opens pages of its own, so no clock and no list of events
 * passes from one test to the next.
 */
let browser: Browser
beforeAll(async () => {
  browser = await launchBrowser()
})
afterAll(() => browser.close())

/**
 * The fixed size is what the tests aim at. Buttons below each other in a plain box cover y 0 to
 * 40, 40 to 80 and 80 to 120, so y = 20, 60 and 100 hit the first, second and third.
 */
const button = (id: string, label: string): object => ({
  class: 'IonButton',
  id,
  label,
  events: ['onClick'],
  style: { display: 'block', height: '40px', width: '200px' },
})

/** The page has a clock of its own, which only goes on where a test says so. */
async function open(
  children: object[] = [button('next', 'Inizia'), button('other', 'Cambia stato')],
  box: object = { class: 'Container' },
): Promise<Page> {
  const page = await openMobileWidgets(browser, [{ id: 'box', ...box, children }])
  // The clock must be installed before it can be paused. The jump to 3,600,000 ms puts an hour
  // between the opening of the page and the first step of a test. From then on time passes only
  // through `runFor`.
  await page.clock.install({ time: 0 })
  await page.clock.pauseAt(3_600_000)
  return page
}

/** Rows with a button each, which all say the same. */
function openRows(what: string, label: string): Promise<Page> {
  // The button's id joins both words, so "first" and "Drop" give "firstDrop", and its click is
  // told as "firstDrop onClick".
  const row = (id: string): object => ({ class: 'Container', id, children: [button(id + what, label)] })
  return open(['first', 'second', 'third'].map(row), { class: 'Container', position: 0 })
}

/** Normally in the middle of the first button. */
async function tap(page: Page, x = 50, y = 20): Promise<void> {
  // These 50 ms add to every pause that a test makes itself: `runFor(200)` followed by a tap puts
  // the click 250 ms after the last step.
  await page.clock.runFor(50)
  await page.mouse.click(x, y)
}

/**
 * The names complete the titles of the tests below, and "moves down" is also looked up by name
 * further on. After each change something else stands at y = 20: the same button with another
 * label, the button "other", or the button "new".
 */
const CHANGES: Record<string, (page: Page) => Promise<unknown>> = {
  'gets another label': (page) => update(page, 'next', { label: 'Consegnato' }),
  'makes room for the next one': (page) => update(page, 'next', { visible: false }),
  'moves down': (page) =>
    page.evaluate(
      (child) => {
        // This runs in the page, where `button` from this file doesn't exist. So the child is
        // built outside and handed over as an argument.
        fixture.run([{ obj: 'box', id: 'insertBefore', cnt: { child, sib: 'next' } }])
      },
      button('new', 'Nuovo'),
    ),
}

test.each(Object.entries(CHANGES))(
  'a tap does nothing when its button %s just before, or since the first of several taps',
  async (_name, change) => {
    const page = await open()
    await change(page)
    await tap(page)
    // The next click comes 600 ms after the change and 550 ms after the ignored one. An ignored
    // tap thus doesn't make the following one count.
    await page.clock.runFor(500)
    // He is still tapping on what he saw at first.
    await tap(page)
    expect(await told(page)).toEqual([])

    const second = await open()
    await tap(second)
    await change(second)
    // The clicks follow each other after 50, 250 and 450 ms. The last one comes 750 ms after the
    // change and is still ignored, since the tapping has not paused for long enough.
    for (const pause of [0, 200, 400]) {
      await second.clock.runFor(pause)
      await tap(second)
    }
    expect(await told(second)).toEqual(['next onClick'])
    // By now he has seen what stands there.
    await second.clock.runFor(800)
    await tap(second)
    // The number is compared and not the name, because the button under the finger depends on the
    // change: next, other or new.
    expect(await told(second)).toHaveLength(1)
  },
)

test('a tap does nothing when the row that its user has read has just moved on', async () => {
  const rows = [button('next', 'Ordine 1'), button('other', 'Ordine 2')]
  const page = await open(rows, { class: 'IonList', renews: true })
  await CHANGES['moves down']!(page)
  // With the 50 ms of `tap`, the click comes 650 ms after the move. The one that counts follows
  // 1050 ms later and reaches "new", which has taken the place at the top.
  await page.clock.runFor(600)
  await tap(page)
  expect(await told(page)).toEqual([])
  await page.clock.runFor(1000)
  await tap(page)
  expect(await told(page)).toEqual(['new onClick'])
})

// The last two columns are the height of the tap and the row that is there after the change.
// Without a sibling, `insertBefore` puts the first row at the end. The order is then second,
// third, first, so y = 20 meets the second and y = 100 the first.
test.each([
  ['its row has just gone', 'removeChild', { id: 'first' }, 20, 'second'],
  ['the list was just sorted', 'insertBefore', { child: { id: 'first' } }, 20, 'second'],
  ['his eye has just followed its row', 'insertBefore', { child: { id: 'first' } }, 100, 'first'],
])('a tap on a button that all rows have does nothing when %s', async (_what, id, cnt, y, now) => {
  const page = await openRows('Drop', '×')
  await page.evaluate((change) => fixture.run([{ obj: 'box', ...change }]), { id, cnt })
  await tap(page, 50, y)
  // The ignored clicks come 50 and 350 ms after the change. The one that counts follows after
  // another 750 ms.
  await page.clock.runFor(250)
  await tap(page, 50, y)
  expect(await told(page)).toEqual([])
  // Whoever has paused means the row that stands there now.
  await page.clock.runFor(700)
  await tap(page, 50, y)
  expect(await told(page)).toEqual([`${now}Drop onClick`])
})

test.each([
  [270, 'removed two rows one after the other need not wait for the next one', ['third']],
  [600, 'paused before he doubles his tap removes one row with it', []],
])('after %i ms, whoever has %s', async (pause, _what, more) => {
  const page = await openRows('Drop', '×')
  await tap(page)
  await remove(page, 'box', 'first')
  // The pause before the second tap is the only difference between the cases: 320 or 650 ms from
  // the first click to the second. The third click comes 50 ms after the second in both. It counts
  // after the short pause, as part of a steady rhythm, and is ignored after the long one.
  await page.clock.runFor(pause)
  await tap(page)
  await remove(page, 'box', 'second')
  await tap(page)
  expect(await told(page)).toEqual(['first', 'second', ...more].map((id) => `${id}Drop onClick`))
})

test('whoever taps "+" several times reaches no other row when his own moves away meanwhile', async () => {
  const page = await openRows('More', '+')
  await tap(page)
  await tap(page)
  await insert(page, 'box', { id: 'first' })
  // The second row now lies under the finger, with the same "+". The clicks come after 50, 350 and
  // 350 ms, and none of them may reach it.
  for (const pause of [0, 300, 300]) {
    await page.clock.runFor(pause)
    await tap(page)
  }
  expect(await told(page)).toEqual(['firstMore onClick', 'firstMore onClick'])
})

test('a tap on a card counts while a clock runs on it, and so does the next one', async () => {
  const clock = { class: 'Container', id: 'clock', innerText: 'Chiude tra 0:10' }
  const page = await open([clock], { class: 'Container', events: ['onClick'] })
  // The text changes 50 ms before each click, but only in its number. That doesn't make it
  // something else to tap on.
  for (const left of [9, 8]) {
    await update(page, 'clock', { innerText: `Chiude tra 0:0${left}` })
    await tap(page, 50, 5)
  }
  expect(await told(page)).toEqual(['box onClick', 'box onClick'])
})

test('taps and keys count on a button that shows a clock, or how often it was pressed', async () => {
  const page = await open([button('next', 'Annulla (4)')])
  await page.locator('#next').focus()
  for (const left of [3, 2, 1]) {
    await update(page, 'next', { label: `Annulla (${left})` })
    await tap(page)
    await page.keyboard.press('Enter')
  }
  // Three rounds with a tap and an Enter each make six.
  expect(await told(page)).toEqual(Array(6).fill('next onClick'))
})

test('a tap does nothing when the suggested address has just got another number', async () => {
  const page = await open([{ class: 'IonAutoComplete', id: 'place', events: ['onChange', 'onFilter'] }])
  const suggest = (n: string): Promise<void> => update(page, 'place', { list: [{ v: n, n }] })
  await page.locator('#place').fill('Via Roma')
  await suggest('Via Roma 1')
  const first = page.getByRole('option')
  // The place is measured on the first suggestion and used again for the second, which stands in
  // the same spot. Unlike the number in a countdown, the one in an address makes it another
  // choice.
  const { x, y, height } = (await first.boundingBox())!
  await page.clock.runFor(500)
  await suggest('Via Roma 12')
  await tap(page, x + 20, y + height / 2)
  // The field listens to `onFilter`, too, so the test looks for the one event and doesn't compare
  // the whole list.
  expect(await told(page)).not.toContain('place onChange')
  await page.clock.runFor(800)
  await tap(page, x + 20, y + height / 2)
  expect(await told(page)).toContain('place onChange')
})

test('quick taps on a button that stays the same all count, and so do those on its neighbour', async () => {
  const page = await open()
  for (let times = 0; times < 3; times++) await tap(page)
  await tap(page, 50, 60)
  // The neighbour changes right after it was tapped. The next tap goes to the first button, which
  // has stayed the same, and so it counts.
  await update(page, 'other', { label: 'Altro' })
  await tap(page)
  expect(await told(page)).toEqual([...Array(3).fill('next onClick'), 'other onClick', 'next onClick'])
})

test.each([
  ['the page', []],
  ['the row around it', ['onClick']],
])('whoever has hit %s beside a button can tap again at once', async (_what, events) => {
  const row = {
    class: 'Container',
    id: 'row',
    events,
    style: { padding: '10px' },
    children: [button('more', '+')],
  }
  const page = await open([row])
  await page.clock.runFor(500)
  // The padding of 10 px puts y = 7 beside the button and y = 13 on it. The mouse clicks directly,
  // without `tap`, so no time passes on the page's clock between the two.
  for (const y of [7, 13]) await page.mouse.click(50, y)
  expect(await told(page)).toContain('more onClick')
})

test('a doubled tap on what closes by itself presses nothing below it, and chooses no place on a map', async () => {
  const page = await open()
  await page.evaluate(() => {
    const [map, question] = [document.createElement('div'), document.createElement('button')]
    // Both fill the window, and the later one lies on top. So the first tap meets the question,
    // and the second the map, which the question has uncovered.
    for (const node of [map, question]) node.style.cssText = 'position: fixed; inset: 0'
    // The finger comes down on the edge of a street.
    map.innerHTML = '<svg><path d="M0 10H200" stroke="black" stroke-width="40" /></svg>'
    // The node is no widget, so it reports its click itself. Otherwise the test couldn't notice a
    // place chosen by mistake.
    map.onclick = () => fixture.client.mainFrame.sendEvents([{ obj: 'map', id: 'onClick' }])
    question.textContent = 'Ok'
    question.onclick = () => question.remove()
    question.setAttribute('click-delay', '40')
    fixture.client.root.append(map, question)
  })
  await tap(page)
  await tap(page)
  expect(await told(page)).toEqual([])
})

test('a button that opens what still waits for a script is pressed once', async () => {
  const page = await open()
  await tap(page)
  const wait = (paused: boolean): Promise<void> =>
    page.evaluate((is) => void (fixture.client.mainFrame.requirements.paused = is), paused)
  await wait(true)
  // The clicks come 650, 2050 and 2050 ms apart. Elsewhere 850 ms are enough for a tap to count
  // again, but not while the requirements are paused.
  for (const pause of [600, 2000, 2000]) {
    await page.clock.runFor(pause)
    await tap(page)
  }
  await wait(false)
  expect(await told(page)).toEqual(['next onClick'])
})

test('whoever corrects his place on a map at once is heard, whatever lies below it', async () => {
  const page = await open()
  await page.evaluate(() => {
    const map = document.createElement('div')
    map.style.cssText = 'position: fixed; inset: 0'
    map.onclick = () => fixture.client.mainFrame.sendEvents([{ obj: 'map', id: 'onClick' }])
    fixture.client.root.append(map)
  })
  await tap(page)
  // The change concerns a button that the map covers. Both taps land on the map itself, so what
  // happens below must not cost the second one.
  await update(page, 'other', { label: 'Via Mazzini' })
  await tap(page)
  expect(await told(page)).toEqual(['map onClick', 'map onClick'])
})

test('whoever closes a menu with a tap beside it can press what he sees elsewhere at once', async () => {
  const page = await open()
  await page.evaluate(() => {
    const backdrop = document.createElement('ion-backdrop')
    backdrop.style.cssText = 'position: fixed; inset: 0'
    backdrop.onclick = () => backdrop.remove()
    fixture.client.root.append(backdrop)
  })
  // This tap is far from the button, at y = 400, and the next one at y = 20. The distance tells it
  // from a doubled tap, which would hit the same place.
  await tap(page, 50, 400)
  await tap(page)
  expect(await told(page)).toEqual(['next onClick'])
})

test('whoever taps on a cover presses nothing that has come below it unseen', async () => {
  const page = await open([])
  await cover(page)
  // Waiting for the locator doesn't move the page's paused clock, so the time must run first.
  await page.clock.runFor(500)
  await page.locator('ion-loading').waitFor()
  await tap(page)
  await insert(page, 'box', button('next', 'Inizia'))
  await cover(page, { dismiss: true })
  // The click comes 250 ms after the cover was dismissed and is ignored. Another 850 ms later the
  // same tap counts.
  await page.clock.runFor(200)
  await tap(page)
  expect(await told(page)).not.toContain('next onClick')
  await page.clock.runFor(800)
  await tap(page)
  expect(await told(page)).toContain('next onClick')
})

test('whoever goes on tapping on a cover does not press what the button below has become', async () => {
  const page = await open()
  await cover(page)
  await page.clock.runFor(500)
  await page.locator('ion-loading').waitFor()
  await tap(page)
  await page.clock.runFor(100)
  await update(page, 'next', { label: 'Consegnato' })
  await cover(page, { dismiss: true })
  // The click comes 500 ms after the new label and 600 ms after the tap on the cover. A tap that
  // landed on the cover thus counts as part of the same tapping.
  await page.clock.runFor(450)
  await tap(page)
  const isPressed = async (): Promise<boolean> => (await told(page)).includes('next onClick')
  expect(await isPressed()).toBe(false)
  await page.clock.runFor(800)
  await tap(page)
  expect(await isPressed()).toBe(true)
})

test('whoever doubles his tap on the way back under a cover goes back once', async () => {
  // Both pages fill the same area with the second on top, and their back buttons look alike. Once
  // the second page is hidden, the button of the first is at the very same place.
  const pages = ['first', 'second'].map((id) => ({
    class: 'IonPage',
    id: `${id}Page`,
    style: { position: 'absolute', inset: '0' },
    children: [{ ...button(id, 'Indietro'), className: 'back-button' }],
  }))
  const page = await open(pages)
  await cover(page, { canGoBack: true })
  await page.clock.runFor(500)
  await page.locator('ion-loading').waitFor()
  await tap(page)
  await cover(page, { dismiss: true })
  await update(page, 'secondPage', { visible: false })
  await page.clock.runFor(500)
  await tap(page)
  const heard = await told(page)
  expect(heard).toContain('second onClick')
  expect(heard).not.toContain('first onClick')
})

test('whoever taps a card or a label also reaches the button and the field in there', async () => {
  const field = { class: 'Input', id: 'field', type: 'checkbox', events: ['onClick'] }
  const label = { class: 'Container', tag: 'label', id: 'label', innerText: 'Accetto', children: [field] }
  const page = await open([button('next', 'Inizia'), label], { class: 'Container', events: ['onClick'] })
  // At x = 300 the tap misses the button, which is 200 px wide, and hits the card alone. The third
  // one, at y = 50, lands below the button in the label.
  await tap(page, 300)
  await tap(page)
  await tap(page, 10, 50)
  const taps = ['box onClick', 'next onClick', 'box onClick', 'field onClick']
  // Only the beginning is compared: a click on a label makes the browser click its field as well,
  // so more events can follow.
  expect((await told(page)).slice(0, 4)).toEqual(taps)
})

test('Enter twice presses a button once, if that means something else by then', async () => {
  const page = await open()
  await page.locator('#next').focus()
  await page.keyboard.press('Enter')
  await page.keyboard.press('Enter')
  // Both presses so far count, because the button has stayed the same. The third one comes after
  // the new label and must not.
  await update(page, 'next', { label: 'Consegnato' })
  await page.keyboard.press('Enter')
  expect(await told(page)).toEqual(['next onClick', 'next onClick'])
})

test('whoever goes on with Tab can press the next button at once, also when the first one has lost the focus', async () => {
  const page = await open()
  await page.locator('#next').focus()
  await page.keyboard.press('Enter')
  // Without a focused element, Chromium goes on with Tab from where the focus was last, so it
  // still reaches the second button.
  await page.locator('#next').blur()
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  expect(await told(page)).toEqual(['next onClick', 'other onClick'])
})

test('whoever writes gets all his blanks and lines, however quickly they come', async () => {
  const page = await open()
  const text = page.locator('#box')
  await text.evaluate((node) => {
    node.setAttribute('contenteditable', 'plaintext-only')
    node.textContent = ''
    node.focus()
  })
  for (const key of ['a', 'Enter', 'Enter', ' ', ' ', 'b']) await page.keyboard.press(key)
  // Browsers may write blanks in a row as non-breaking spaces, so these are replaced before the
  // comparison.
  expect((await text.innerText()).replace(/\u00a0/g, ' ')).toBe('a\n\n  b')
})

test('whoever taps on and on is heard at last', async () => {
  const page = await open()
  await tap(page)
  await update(page, 'next', { label: 'Consegnato' })
  // The clicks come 400 ms apart, 2800 ms in all. Such short pauses alone would keep the new label
  // out of reach for good, so there must be a limit. Exactly one of the seven counts.
  for (let times = 0; times < 7; times++) {
    await page.clock.runFor(350)
    await tap(page)
  }
  expect(await told(page)).toEqual(['next onClick', 'next onClick'])
})

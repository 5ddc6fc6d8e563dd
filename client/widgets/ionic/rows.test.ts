// Widgets that are rows of the table, as the page gets them.

import type { Browser } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Fixture } from '../base/widgets.fixture'
import { launchBrowser } from '../../../test/support/browser'
import { insert, openMobileWidgets, update } from '../../../test/support/widgetsPage'

/**
 * Only declared here: the object lives in the browser page, so it can be used solely inside
 * functions given to `page.evaluate`.
 */
declare const fixture: Fixture

let browser: Browser
beforeAll(async () => {
  browser = await launchBrowser()
})
afterAll(() => browser.close())

/** A description, a later change, and the node before and after it. */
const CASES: [string, object, object, string, string][] = [
  [
    'IonRow',
    { alignItems: 'center', className: 'mt-5 row', noWrap: true },
    { alignItems: 'end', className: 'mb-1', noWrap: false },
    '<ion-row class="row mt-5" id="x" align-items-center="" nowrap=""></ion-row>',
    '<ion-row class="row mb-1" id="x" align-items-end=""></ion-row>',
  ],
  [
    'IonText',
    { type: 'h2', textColor: 'danger', alignment: 'center', className: 'mt-5', innerText: '<b>' },
    { type: 'span', textColor: null },
    '<h2 id="x" class="text-danger text-center mt-5">&lt;b&gt;</h2>',
    '<span id="x" class="text-center mt-5">&lt;b&gt;</span>',
  ],
  [
    'IonLabel',
    { color: 'primary' },
    { color: 'onclick' },
    '<ion-label id="x" primary=""></ion-label>',
    '<ion-label id="x"></ion-label>',
  ],
  [
    // Every container has a `position`, too. The widget's own one counts.
    'IonButtons',
    { position: 'start' },
    { position: 'end' },
    '<ion-buttons class="show-page" id="x" start=""></ion-buttons>',
    '<ion-buttons class="show-page" id="x" end=""></ion-buttons>',
  ],
]

// Each case goes through the life of one widget: built, changed, tapped. The click comes after the
// change on purpose. For IonText the change turns the `h2` into a `span`, so the listener has to
// be found on the new node as well.
test.each(CASES)('%s', async (widget, description, change, before, after) => {
  const page = await openMobileWidgets(browser, [
    { class: widget, id: 'x', events: ['onClick'], ...description },
  ])
  // A locator looks the node up again at each use, so it still works once the change has put
  // another element in its place.
  const node = page.locator('#x')
  // Attributes that the cases don't care about are cut out together with the space before them, so
  // the rest compares as plain text.
  const shown = (): Promise<string> =>
    node.evaluate((at: HTMLElement) =>
      at.outerHTML.replace(/ (style|click-delay|tabindex|role)="[^"]*"/g, ''),
    )
  expect(await shown()).toBe(before)
  await update(page, 'x', change)
  expect(await shown()).toBe(after)
  await node.dispatchEvent('click')
  expect(await page.evaluate(() => fixture.sent.map(({ id }) => id))).toEqual(['onClick'])
})

test.each(['IonContent', 'IonItem', 'IonToolbar'])(
  '%s has its children beside a text of its own',
  async (widget) => {
    // A label shows its own id, so the expected texts below can be read off the ids.
    const label = (id: string): object => ({ class: 'IonLabel', id, innerText: id })
    const page = await openMobileWidgets(browser, [
      { class: widget, id: 'x', innerText: 'Ordini: ', children: [label('uno')] },
      { class: widget, id: 'y' },
    ])
    const texts = (): Promise<(string | null)[]> =>
      page.evaluate(() => ['x', 'y'].map((id) => document.getElementById(id)!.textContent))
    // The second widget gets its text and its child only after it was built, the first one has
    // both from the start. Both ways must end with the text in front of the child.
    await update(page, 'y', { innerText: 'Altri: ' })
    await insert(page, 'y', label('due'))
    expect(await texts()).toEqual(['Ordini: uno', 'Altri: due'])
  },
)

test('guests of a shared session read nothing that its app hides from them', async () => {
  // The select and the autocomplete have only the value 1. They get the name from this list, which
  // must stay hidden just like a text that is set directly.
  const list = [{ v: 1, n: 'Anna' }]
  const shown = {
    IonTitle: { innerText: 'Anna' },
    IonSelect: { list, value: 1 },
    IonAutoComplete: { list, value: 1 },
    IonDateTime: { displayFormat: 'YYYY', value: '1970-01-01' },
  }
  // Each key serves as class and as id, which is how `#IonDateTime` and `#IonAutoComplete` are
  // found below.
  const widgets = Object.entries(shown).map(([id, more]) => ({ class: id, id, ds: true, ...more }))
  const page = await openMobileWidgets(browser, [])
  // The page begins empty so that the client is already a guest when the widgets come.
  await page.evaluate(() => fixture.run([{ id: 'setClientProperties', cnt: { client: 'guest' } }]))
  await insert(page, 'view', { class: 'IonContent', id: 'all', children: widgets })
  // `allTextContents` doesn't wait for anything, so the last widget has to be there first.
  await page.locator('#IonDateTime').waitFor()
  const texts = page.locator('.toolbar-title, .select-text, .datetime-text')
  // Three texts for four widgets: the autocomplete shows its text in an input, whose value isn't
  // part of the text content.
  expect(await texts.allTextContents()).toEqual(['****', '****', '****'])
  expect(await page.locator('#IonAutoComplete').inputValue()).toBe('****')
})

test('buttons of a bar stand on the side of its title on which they come, also later', async () => {
  const buttons = (id: string, more: object = {}): object => ({ class: 'IonButtons', id, ...more })
  const title = { class: 'IonTitle', id: 'title' }
  const page = await openMobileWidgets(browser, [
    { class: 'IonToolbar', id: 'bar', children: [title, buttons('last')] },
  ])
  // Attribute names are properties of the attribute map, so `in` finds an `end` without a value,
  // too.
  const shown = (): Promise<string[]> =>
    page.evaluate(() =>
      [...document.querySelectorAll('ion-buttons')].map(({ id, attributes }) =>
        'end' in attributes ? `${id} at the end` : id,
      ),
    )
  // The last argument names the sibling to insert before. After these three calls the bar holds
  // first, own, title, next, last. Only `own` is at the end by its own position, since it stands
  // before the title.
  await insert(page, 'bar', buttons('first'), 'title')
  await insert(page, 'bar', buttons('own', { position: 'end' }), 'title')
  await insert(page, 'bar', buttons('next'), 'last')
  expect(await shown()).toEqual(['first', 'own at the end', 'next at the end', 'last at the end'])
  // Inserting an id that the bar already has moves it: `last` is listed once, now before the
  // title, and loses its `end`.
  await insert(page, 'bar', buttons('last'), 'first')
  expect(await shown()).toEqual(['last', 'first', 'own at the end', 'next at the end'])
  // Here the title itself moves to the front, so buttons that weren't touched have to change
  // sides.
  await insert(page, 'bar', title, 'last')
  expect(await shown()).toEqual(['last', 'first', 'own', 'next'].map((id) => `${id} at the end`))
})

// What the Bootstrap widgets do with taps and keys, and what the application side hears of it.

import type { Browser, Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { launchBrowser } from '../../../test/support/browser'
import { insert, openMobileWidgets, told, update } from '../../../test/support/widgetsPage'
import type { Fixture } from '../base/widgets.fixture'

declare const fixture: Fixture

/**
 * All commands of one call reach the page together, without a round trip to the test between them.
 * Some tests depend on this, because they change a widget several times before it can be drawn.
 */
const run = (...commands: object[]): Promise<void> =>
  page.evaluate((given) => fixture.run(given as never), commands)
/** What the events since the last call have brought. */
const contents = (): Promise<unknown[]> =>
  page.evaluate(() => fixture.sent.splice(0).map(({ content }) => content))

/**
 * The id is also the text, so tests can find a link by its role and name and read the same word in
 * the events.
 */
const link = (id: string, properties: object = {}): object => ({
  class: 'BSNavLink',
  id,
  innerText: id,
  ...properties,
})
/**
 * The children come after `properties`, so a caller can't replace them. The heading shows the id
 * and the body `Di` with the id, by which a test tells whether a panel is open.
 */
const panel = (id: string, properties: object): object => ({
  class: 'BSPanel',
  id,
  collapsible: true,
  ...properties,
  children: [
    { class: 'BSPanelSection', id: `${id}Head`, type: 'heading', innerText: id },
    { class: 'BSPanelSection', id: `${id}Body`, type: 'body', innerText: `Di ${id}` },
  ],
})
const button = (id: string, properties: object = {}): object => ({
  class: 'BSButton',
  id,
  label: id,
  ...properties,
})

let browser: Browser
/**
 * All tests but those that open a page of their own share this one, and each goes on from the
 * state the one before has left. The slides above all depend on this order: a removed or hidden
 * slide stays so.
 */
let page: Page
beforeAll(async () => {
  browser = await launchBrowser()
  // Each group of widgets here belongs to one or several of the tests below. `Preferito` and
  // `Trova` have the same key on purpose: one lies on the page and the other in the box.
  page = await openMobileWidgets(
    browser,
    [
      {
        class: 'BSGroup',
        id: 'taste',
        type: 'btn-radio',
        children: [button('Dolce', { active: true }), button('Salato'), button('Amaro', { disabled: true })],
      },
      button('Preferito', { toggleable: true, cmdKey: 'F2', events: ['onClick'] }),
      {
        class: 'BSDropDown',
        id: 'actions',
        children: [
          button('Azioni'),
          {
            class: 'BSDDMenu',
            id: 'menu',
            children: [
              { class: 'BSDDMenuItem', id: 'print', innerText: 'Stampa', events: ['onClick'] },
              { class: 'BSDDMenuItem', id: 'send', innerText: 'Invia', events: ['onClick'] },
            ],
          },
        ],
      },
      {
        class: 'BSDropDown',
        id: 'ways',
        children: [
          {
            class: 'BSDDMenu',
            id: 'before',
            children: [{ class: 'BSDDMenuItem', id: 'onFoot', innerText: 'A piedi' }],
          },
          button('Come'),
        ],
      },
      {
        class: 'BSGroup',
        id: 'panels',
        type: 'panel',
        children: [panel('Orari', {}), panel('Luogo', { collapsed: true })],
      },
      { class: 'BSNav', id: 'tabs', type: 'tab', children: [link('Pizze', { active: true }), link('Dolci')] },
      {
        class: 'BSContainer',
        id: 'pages',
        tag: 'section',
        className: 'tab-content',
        children: [
          { class: 'BSWell', id: 'one', className: 'tab-pane active', innerText: 'Margherita' },
          { class: 'BSWell', id: 'two', className: 'tab-pane', innerText: 'Cannoli' },
        ],
      },
      {
        class: 'BSCarousel',
        id: 'slides',
        controls: true,
        indicators: true,
        events: ['onChangePage'],
        children: ['a', 'b', 'c'].map((id) => ({ class: 'BSText', id, innerText: `Pagina ${id}` })),
      },
      {
        class: 'BSModal',
        id: 'box',
        visible: false,
        closeButton: true,
        children: [
          {
            class: 'BSGroup',
            id: 'head',
            type: 'modalheader',
            children: [{ class: 'BSText', id: 'title', tag: 'h4', innerText: 'Indirizzo' }],
          },
          button('Trova', { cmdKey: 'F2', events: ['onClick'] }),
          button('Altro'),
          {
            class: 'BSDDMenu',
            id: 'inner',
            children: [{ class: 'BSDDMenuItem', id: 'copy', innerText: 'Copia' }],
          },
        ],
      },
      {
        class: 'BSForm',
        id: 'form',
        events: ['onSubmit'],
        children: [
          {
            class: 'BSInput',
            id: 'street',
            label: 'Via',
            helpText: 'Con il numero',
            formGroup: true,
            events: ['onChange'],
          },
          {
            class: 'BSInput',
            id: 'day',
            label: 'Giorno',
            type: 'date',
            datePicker: true,
            pickerOptions: '{"minDate":"2027-03-01"}',
          },
          {
            class: 'BSInput',
            id: 'delivery',
            label: 'Consegna',
            type: 'date',
            datePicker: true,
            pickerOptions: {
              minDate: '2027-03-03',
              viewDate: '2027-03-05',
              daysOfWeekDisabled: [0],
              enabledDates: false,
            },
          },
          { class: 'BSInput', id: 'news', label: 'Novità' },
          button('Salva', { type: 'submit' }),
        ],
      },
    ],
    { fixture: 'client/widgets/others.fixture.ts', stays: true },
  )
  await page.getByRole('button', { name: 'Preferito' }).waitFor()
})
afterAll(() => browser.close())
// Takes away the events of the test before, so that each test compares only its own.
beforeEach(() => told(page))

test('of a group one button is chosen that is not disabled, and a button alone is switched', async () => {
  // Playwright would wait for a disabled button to become enabled. With `force` the click goes out
  // at once, and no event of `Amaro` may be among those told below.
  await page.locator('#Amaro').click({ force: true })
  await page.getByRole('radio', { name: 'Salato' }).click()
  // The button that was chosen is told first, so the app doesn't hear of two active ones in
  // between.
  expect(await told(page)).toEqual([
    ['Dolce.active', false],
    ['Salato.active', true],
  ])
  await page.getByRole('button', { name: 'Preferito' }).press('Enter')
  // The new state comes before the click, and the app knows it when it handles `onClick`.
  expect(await told(page)).toEqual([['Preferito.active', true], 'Preferito onClick'])
})

test('a menu opens beside its button, can be used with keys, and closes with a choice, a press elsewhere and its button', async () => {
  const actions = page.getByRole('button', { name: 'Azioni' })
  const menu = page.getByRole('menu')
  await update(page, 'Azioni', { cmdKey: 'CTRL-M' })
  // The key is pressed in a field of the form, so it has to work wherever the focus is. The menu
  // then has the focus on its first item, and one arrow down leads to `send`.
  await page.getByLabel('Via').press('Control+m')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  expect(await told(page)).toEqual(['send onClick'])
  await menu.waitFor({ state: 'hidden' })
  await actions.click()
  const [above, below] = [await actions.boundingBox(), await menu.boundingBox()]
  expect(below!.x).toBeCloseTo(above!.x, 0)
  // The menu begins 2 pixels below the button. With 0 digits `toBeCloseTo` allows less than half a
  // pixel of difference.
  expect(below!.y).toBeCloseTo(above!.y + above!.height + 2, 0)
  // This press is also one outside of the menu. It must not close the menu as such and then open
  // it again as a click on the button.
  await actions.click()
  await menu.waitFor({ state: 'hidden' })
  await actions.click()
  await page.mouse.click(300, 5)
  await menu.waitFor({ state: 'hidden' })
})

test('a menu may stand before its button', async () => {
  // In `ways` the menu is the first child and the button the second, so the button has to find its
  // menu whatever the order.
  await page.getByRole('button', { name: 'Come' }).click()
  await page.getByRole('menuitem', { name: 'A piedi' }).click()
  await page.getByRole('menu').waitFor({ state: 'hidden' })
})

test('the arrow beside a button is hidden with it', async () => {
  const arrow = page.getByRole('button', { name: 'Menu', exact: true })
  await update(page, 'Come', { split: true })
  await arrow.waitFor()
  await update(page, 'Come', { visible: false })
  // `getByRole` passes over hidden nodes. The count is 0 whether the arrow has been removed or is
  // only not displayed.
  expect(await arrow.count()).toBe(0)
})

test('a field that becomes a choice stands before its text, and after it when it is a field again', async () => {
  const places = (): Promise<[isChoice: boolean, fieldIsFirst: boolean]> =>
    page.getByLabel('Novità').evaluate((field) => {
      const label = document.querySelector(`label[for="${field.id}"]`)!
      const order = field.compareDocumentPosition(label)
      // The constant means that the label comes after the field. The comparison is exact, so a
      // label that contained the field would not pass: its position has other bits.
      return [!field.matches('.form-control'), order === Node.DOCUMENT_POSITION_FOLLOWING]
    })
  expect(await places()).toEqual([false, false])
  await update(page, 'news', { type: 'checkbox' })
  expect(await places()).toEqual([true, true])
  await update(page, 'news', { type: 'text' })
  expect(await places()).toEqual([false, false])
})

test('of several panels one is open', async () => {
  await page.getByRole('button', { name: 'Luogo' }).press('Space')
  // `Orari` was open, since only `Luogo` began collapsed. The panel that was pressed is told
  // first, then the one that closes for it.
  expect(await told(page)).toEqual([
    ['Luogo.collapsed', false],
    ['Orari.collapsed', true],
  ])
  await page.getByText('Di Luogo').waitFor()
  expect(await page.getByText('Di Orari').isVisible()).toBe(false)
})

test('a tab shows the page of its number', async () => {
  await page.getByRole('button', { name: 'Dolci' }).click()
  // `Dolci` is the second tab and `Cannoli` the text of the second page. Nothing but their numbers
  // connects them. Looking only in the `section` keeps other texts out.
  await page.locator('section').getByText('Cannoli').waitFor()
  expect(await page.getByText('Margherita').isVisible()).toBe(false)
  expect(await told(page)).toEqual([
    ['Pizze.active', false],
    ['Dolci.active', true],
  ])
  // The app can lead people back.
  await update(page, 'Dolci', { active: false })
  // The app sets both tabs itself, one after the other. The page must follow these changes as it
  // follows a press.
  await update(page, 'Pizze', { active: true })
  await page.getByText('Margherita').waitFor()
  expect(await page.locator('section').getByText('Cannoli').isVisible()).toBe(false)
})

test.each([{ type: 'header' }, {}])('the header of a bar shows the part after it, %o', async (first) => {
  const head = { class: 'BSNavSection', id: 'head', ...first }
  const part = { class: 'BSNavSection', id: 'part', children: [link('Pizze')] }
  // These bars get a page of their own, as narrow as a phone, where the part after the header is
  // folded away behind a button.
  const alone = await openMobileWidgets(browser, [{ class: 'BSNavBar', children: [head, part] }], {
    fixture: 'client/widgets/others.fixture.ts',
    viewport: { width: 390, height: 844 },
  })
  // In the second case the section becomes a header only now, so its button has to come with a
  // change too. The new text after it must not remove that button.
  await update(alone, 'head', { type: 'header' })
  await update(alone, 'head', { innerText: 'Da Gino' })
  for (const expanded of [false, true, false]) {
    // `expanded` is the state before the click, and the search by it also checks what screen
    // readers are told. From false the click opens the part, which then has the class `in`; from
    // true it closes it.
    await alone.getByRole('button', { name: 'Menu', expanded }).click()
    expect(await alone.locator('#part.in').count()).toBe(expanded ? 0 : 1)
  }
})

const turned = async (): Promise<unknown> => {
  // A turn is told some time after its cause. The poll only looks at the number of events, and
  // `contents` then takes them all, so a second turn among them would be noticed.
  await expect.poll(() => page.evaluate(() => fixture.sent.length)).toBeGreaterThan(0)
  return contents()
}

test('slides are turned by button, key and command, and stay in place when the last one leaves', async () => {
  await page.getByRole('button', { name: 'Successiva' }).click()
  // The direction is that in which the slides move: going on to page 1 moves them to the left,
  // going back to page 0 to the right.
  expect(await turned()).toEqual([{ direction: 'left', page: 1 }])
  await page.getByRole('button', { name: 'Successiva' }).press('ArrowLeft')
  expect(await turned()).toEqual([{ direction: 'right', page: 0 }])
  // In a field of a slide the arrows move the cursor.
  const note = { class: 'BSInput', id: 'note', label: 'Nota', value: 'ab' }
  // The field is put into slide `b`, while slide `a` is the one in sight.
  await run({ obj: 'b', id: 'insertBefore', cnt: { child: note } })
  await page.getByLabel('Nota').press('End')
  // To press a key there, Playwright gives the field the focus, and the slides turn to the page
  // that contains it. The key itself puts the cursor after `ab`, at 2.
  expect(await turned()).toEqual([{ direction: 'left', page: 1 }])
  await page.getByLabel('Nota').press('ArrowLeft')
  // The cursor has gone from 2 to 1. That the slides stayed shows below, where `goto` is the only
  // turn told, and it leads from page 1 to page 2.
  expect(await page.getByLabel('Nota').evaluate((field: HTMLInputElement) => field.selectionStart)).toBe(1)
  await run({ obj: 'b', id: 'removeChild', cnt: { id: 'note' } })
  await run({ obj: 'slides', id: 'goto', cnt: { params: [2] } })
  expect(await turned()).toEqual([{ direction: 'left', page: 2 }])
  await run({ obj: 'slides', id: 'removeChild', cnt: { id: 'c' } })
  // Page 2 was in sight and is gone. The slides fall back to the last one that is left, and the
  // app hears of it.
  expect(await turned()).toEqual([{ direction: 'right', page: 1 }])
})

test('slides can be turned before they are seen, and a hidden one is passed over', async () => {
  // There are three slides again: `a`, `b` and `d`, with the numbers 0, 1 and 2.
  await insert(page, 'slides', { class: 'BSText', id: 'd', innerText: 'Pagina d' })
  // Also when there is no time to draw the page in between.
  await run(
    { obj: 'slides', id: 'updateElement', cnt: { visible: false } },
    { obj: 'slides', id: 'goto', cnt: { params: [0] } },
    { obj: 'slides', id: 'updateElement', cnt: { visible: true } },
  )
  // The turn asked for while the slides were hidden isn't lost. It is told with the page it has
  // reached.
  expect(await turned()).toEqual([{ direction: 'right', page: 0 }])
  await update(page, 'b', { visible: false })
  await page.getByRole('button', { name: 'Successiva' }).click()
  // A hidden slide keeps its number. From page 0 the button leads past `b`, which is 1, to `d`,
  // which is 2.
  expect(await turned()).toEqual([{ direction: 'left', page: 2 }])
})

test('a page whose hidden slides are to be turned comes to rest', async () => {
  await update(page, 'slides', { visible: false })
  await run({ obj: 'slides', id: 'goto', cnt: { params: [0] } })
  // Browsers tell when something is measured again and again.
  const notices = await page.evaluate(async () => {
    let count = 0
    const note = (): void => {
      count++
    }
    // When a `ResizeObserver` causes changes of size that can't be delivered in the same frame,
    // the browser reports it as an `error` event on the window. A widget that waits for its size
    // by measuring in a loop would raise the count.
    window.addEventListener('error', note)
    // A loop would show in each of several frames, so the test lets five pass while the slides are
    // hidden and their turn is still waiting.
    for (let frame = 0; frame < 5; frame++) await new Promise(requestAnimationFrame)
    window.removeEventListener('error', note)
    return count
  })
  await update(page, 'slides', { visible: true })
  expect(notices).toBe(0)
  expect(await turned()).toEqual([{ direction: 'right', page: 0 }])
})

test('slides go on by themselves after a press on one of them, and wait while the mouse is there', async () => {
  const elsewhere = page.getByRole('button', { name: 'Pizze' })
  await update(page, 'slides', { interval: 200, controls: false, indicators: false })
  await elsewhere.click()
  // After this click the mouse rests on the slides. They must wait because of it, but the press
  // itself must not stop them for good.
  await page.locator('.carousel-inner').click()
  await run({ obj: 'slides', id: 'cycle', cnt: { params: [] } })
  await told(page)
  // Three intervals of 200 milliseconds pass. Without the mouse there, at least one turn would
  // have been told.
  await page.waitForTimeout(600)
  expect(await told(page)).toEqual([])
  // Only the mouse leaves; nothing is pressed. The slides have to go on from this alone.
  await elsewhere.hover()
  await expect.poll(() => told(page)).toContain('slides onChangePage')
  await run({ obj: 'slides', id: 'pause', cnt: { params: [] } })
  // The last slide may still be on its way, and would tell the next test when it has come.
  await update(page, 'slides', { visible: false })
})

test('the box of a screen opens again after the user has left it', async () => {
  const box = page.getByRole('dialog', { name: 'Indirizzo', exact: true })
  for (const leave of ['button', 'Escape']) {
    await update(page, 'box', { visible: true })
    await box.waitFor()
    if (leave === 'button') await box.getByRole('button', { name: 'Chiudi' }).press('Enter')
    else await page.keyboard.press(leave)
    await box.waitFor({ state: 'detached' })
    // The app hears that the user has closed the box. Both sides then agree that it is hidden, and
    // the next `visible: true` is a change again.
    expect(await told(page)).toEqual([['box.visible', false]])
  }
  await update(page, 'box', { visible: true })
  await box.getByRole('button', { name: 'Altro' }).press('Enter')
  await page.getByText('Copia').waitFor()
  // The menu in the box is the innermost thing that is open, so the first Escape belongs to it and
  // the box stays.
  await page.keyboard.press('Escape')
  await page.getByText('Copia').waitFor({ state: 'hidden' })
  expect(await box.isVisible()).toBe(true)
  await update(page, 'box', { visible: false })
  // This time the app has closed the box itself, and its own change isn't told back to it.
  expect(await told(page)).toEqual([])
})

test('keys of the app work in a box, reach nothing below it, and leave Enter to the button with the focus', async () => {
  // The keys go to the button that closes the box, so the focus is inside the box in each round.
  const closer = page.getByRole('dialog', { name: 'Indirizzo' }).getByRole('button', { name: 'Chiudi' })
  // `F2` also belongs to `Preferito` on the page below, which must stay silent. `ESC` as a key of
  // the app goes before closing the box. With `ENTER` the focused button wins: it closes the box,
  // and `Trova` hears nothing.
  for (const [cmdKey, key, events] of [
    ['F2', 'F2', ['Trova onClick']],
    ['ESC', 'Escape', ['Trova onClick']],
    ['ENTER', 'Enter', [['box.visible', false]]],
  ] as const) {
    await update(page, 'Trova', { cmdKey })
    // The first two rounds leave the box open, so this changes something only in the first. The
    // last round closes it.
    await update(page, 'box', { visible: true })
    await closer.press(key)
    expect(await told(page)).toEqual(events)
  }
})

test('a screen that is only a box closes with it', async () => {
  await run({
    id: 'openView',
    cnt: { id: 'alone', elements: [{ class: 'BSModal', id: 'only', innerText: 'Solo' }] },
  })
  await page.getByText('Solo').waitFor()
  await page.keyboard.press('Escape')
  // Without its box the view would have nothing to show. The box is told first, then the view asks
  // to be closed.
  expect(await told(page)).toEqual([['only.visible', false], 'alone close'])
  // The app has the last word and takes the view away. On the shared page it would otherwise still
  // be there for the next tests.
  await run({ id: 'closeView', cnt: { id: 'alone' } })
})

test('an error takes the place of the help text while it lasts, and a form never leaves the page', async () => {
  const street = page.getByLabel('Via')
  await update(page, 'street', { errorText: 'Manca il numero' })
  await page.getByRole('alert').getByText('Manca il numero').waitFor()
  // Screen readers learn from this attribute that the field is wrong. The text alone would reach
  // only those who see it.
  expect(await street.getAttribute('aria-invalid')).toBe('true')
  await update(page, 'street', { errorText: '' })
  // An empty text counts as no error, so the help text comes back.
  await page.getByText('Con il numero').waitFor()
  await street.fill('Roma 1')
  await street.press('Enter')
  // Enter in the field first brings its value and its `onChange`, then the form's `onSubmit`, so
  // the app has the street when it handles the form. The events can still be read here because the
  // browser hasn't sent the form, which would have loaded another page.
  expect(await told(page)).toEqual([
    ['street.errorText', ''],
    ['street.value', 'Roma 1'],
    'street onChange',
    'form onSubmit',
  ])
})

test('a press on a date opens its picker, which knows the first day', async () => {
  const day = page.getByLabel('Giorno')
  // The browser's own picker lies outside of the document, where a test can't read it. The
  // replacement writes the earliest day allowed into `data-picked` at the moment the field asks
  // for the picker.
  await day.evaluate(
    (field: HTMLInputElement) => (field.showPicker = () => (field.dataset.picked = field.min)),
  )
  await day.click()
  // The options of this field are a string of JSON, those of `delivery` an object. Both forms have
  // to work.
  expect(await day.getAttribute('data-picked')).toBe('2027-03-01')
})

test('a picker of days knows which ones can not be chosen', async () => {
  const field = page.getByLabel('Consegna', { exact: true })
  const day = (date: string): Locator => page.locator(`[data-day="${date}"]`)
  await field.press('Enter')
  // The 2nd is before `minDate`, and the 7th is a Sunday, which `daysOfWeekDisabled` closes with
  // 0.
  for (const closed of ['2027-03-02', '2027-03-07']) expect(await day(closed).isDisabled()).toBe(true)
  // `viewDate` decides where the focus begins. The keys below go to whatever has the focus, so
  // they must wait until this day has it.
  await page.locator('[data-day="2027-03-05"]:focus').waitFor()
  // They pass over the closed day.
  for (const step of ['Right', 'Right', 'Down', 'Left', 'Left']) await page.keyboard.press(`Arrow${step}`)
  // From the 5th the keys lead to the 6th, past Sunday the 7th to the 8th, a week down to the
  // 15th, past the 14th to the 13th, and to the 12th.
  await page.keyboard.press('Enter')
  await day('2027-03-12').waitFor({ state: 'hidden' })
  expect(await told(page)).toContainEqual(['delivery.value', '2027-03-12'])
  await update(page, 'delivery', { readOnly: true })
  await field.press('ArrowDown')
  // The picker has no days in the document while it is closed, so the count shows that a field
  // which can only be read doesn't open it.
  expect(await day('2027-03-12').count()).toBe(0)
})

test('questions have the look of the set, and each gets its own answer', async () => {
  // All three are asked at once and lie on top of each other. They are answered from the last to
  // the first, and `cbId` tells the app which answer belongs to which question.
  await run(
    { id: 'confirm', cnt: { txt: 'Ordine|Lo <b>annulliamo</b>?', cbId: 'first' } },
    { id: 'prompt', cnt: { txt: 'Nome?', def: 'Anna', cbId: 'second' } },
    {
      id: 'popup',
      cnt: {
        options: { type: 'dialog', message: 'Quando?', buttons: { now: { label: 'Subito' } } },
        cbId: 'third',
      },
    },
  )
  await page.getByRole('button', { name: 'Subito' }).press('Enter')
  // The answer of such a dialog is the key of the button, `now`, and not its label.
  expect(await contents()).toEqual([{ res: 'now', cbId: 'third' }])
  // Nothing is clicked before typing, so the focus has to pass to the next question when the one
  // above it closes. The field begins with `Anna`, and `End` puts the cursor after it.
  await page.keyboard.press('End')
  await page.keyboard.type('!')
  await page.keyboard.press('Enter')
  expect(await contents()).toEqual([{ res: 'Anna!', cbId: 'second' }])
  // The part of the text before the bar becomes the title, from which the dialog gets its name.
  // The rest may contain markup, so `b` is a node and not text.
  const question = page.getByRole('alertdialog', { name: 'Ordine' })
  expect(await question.locator('b').textContent()).toBe('annulliamo')
  await page.keyboard.press('Escape')
  // Leaving a question with Escape answers it with false, so the app doesn't wait for an answer in
  // vain.
  expect(await contents()).toEqual([{ res: false, cbId: 'first' }])
  // Nobody can leave this one, but the app can take it back.
  const options = { type: 'confirm', message: 'Resta?', onEscape: false }
  await run({ id: 'popup', cnt: { options, cbId: 'stays' } })
  await page.keyboard.press('Escape')
  // With `onEscape: false` the key does nothing, and no answer is sent.
  expect(await contents()).toEqual([])
  await run({ id: 'closePopup', cnt: 'stays' })
  // A question the app takes back is answered as well, as if it had been declined.
  expect(await contents()).toEqual([{ res: false, cbId: 'stays' }])
  // The mobile set answers what only it knows.
  await run({ id: 'popup', cnt: { options: { type: 'actionsheet', buttons: ['Chiama'] }, cbId: 'fourth' } })
  await page.getByRole('button', { name: 'Chiama' }).press('Enter')
  // A button of an action sheet that is given as a mere text is known by its number, here 0. The
  // answer may come a little after the press, hence the poll.
  await expect.poll(contents).toEqual([{ res: 0, cbId: 'fourth' }])
})

test.each([
  ['blockquote', 'blockquote'],
  ['sale-price', 'sale-price'],
  ['IFRAME', 'span'],
  ['style', 'span'],
  ['title', 'span'],
])('a text with the tag %s is a %s', async (tag, node) => {
  // Names of plain text nodes and those with a hyphen are kept, while a tag that would load, style
  // or name something becomes a `span`. `IFRAME` in capitals shows that case makes no difference.
  // The text has to survive each change of the node.
  await run({ obj: 'a', id: 'updateElement', cnt: { tag } })
  expect(await page.locator('#a').evaluate(({ localName, textContent }) => [localName, textContent])).toEqual(
    [node, 'Pagina a'],
  )
})

test('on a phone, cells and slides of all kinds take the whole width, a long menu can be scrolled, and all days be seen', async () => {
  // `md` gives a cell a third of the row from a medium width on. At 320 pixels it doesn't apply
  // yet.
  const cell = (id: string): object => ({ class: 'BSCell', id, md: 4, innerText: id })
  // Thirty items are higher than the 568 pixels of this page, so the menu has to stay lower than
  // its content.
  const items = Array.from({ length: 30 }, (_, at) => ({
    class: 'BSDDMenuItem',
    id: `item${at}`,
    innerText: `Via ${at}`,
  }))
  const phone = await openMobileWidgets(
    browser,
    [
      { class: 'BSRow', children: [cell('Mare'), cell('Monti')] },
      {
        class: 'BSCarousel',
        id: 'pictures',
        children: ['first', 'second'].map((id) => ({ class: 'Container', id, innerText: id })),
      },
      {
        class: 'BSDropDown',
        children: [button('Vie'), { class: 'BSDDMenu', id: 'streets', children: items }],
      },
      { class: 'BSInput', id: 'day', type: 'date', datePicker: true, pickerOptions: { showClear: true } },
      { class: 'BSGroup', children: [button('long', { label: 'Aggiungi un nuovo cliente alla rubrica' })] },
      {
        class: 'BSForm',
        horizontal: true,
        children: [{ class: 'BSInput', id: 'note', label: 'Note', xs: 8, helpText: 'Solo per noi' }],
      },
    ],
    { fixture: 'client/widgets/others.fixture.ts', viewport: { width: 320, height: 568 } },
  )
  const box = async (id: string): Promise<{ x: number; width: number; height: number }> =>
    (await phone.locator(`#${id}`).boundingBox())!
  await phone.getByRole('button', { name: 'Vie' }).click()
  const whole = (await box('pictures')).width
  expect((await box('first')).width).toBe(whole)
  // A Bootstrap row reaches beyond what is around it by negative margins, so a cell may be a
  // little wider than the slides.
  expect((await box('Mare')).width).toBeGreaterThanOrEqual(whole)
  expect((await box('streets')).height).toBeLessThan(568)
  // Bootstrap keeps the label of a button in one line. A long one has to be broken here, or it
  // would reach beyond the page.
  expect((await box('long')).width).toBeLessThanOrEqual(whole)
  // In a horizontal form the label stands beside the field. The help text belongs below the field,
  // so both begin at the same place.
  expect((await box('note-help')).x).toBe((await box('note')).x)
  // The open menu could lie over the date field and catch the click.
  await phone.keyboard.press('Escape')
  await phone.locator('#day').click()
  // All seven days of a week must fit beside each other on the narrow page.
  expect((await phone.locator('.date-picker').boundingBox())!.width).toBeLessThan(320)
})

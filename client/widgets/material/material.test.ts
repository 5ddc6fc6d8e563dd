// What the Material widgets do with taps and keys, and what the application side hears of it.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { launchBrowser } from '../../../test/support/browser'
import { insert, openMobileWidgets, remove, told, update } from '../../../test/support/widgetsPage'
import type { Fixture } from '../base/widgets.fixture'

/**
 * It lives in the browser page, so only functions handed to `page.evaluate` can use it. Here it is
 * no more than a type.
 */
declare const fixture: Fixture

const run = (...commands: object[]): Promise<void> =>
  page.evaluate((given) => fixture.run(given as never), commands)

/**
 * The id is also the visible text. Properties come last, so that they win over both.
 */
const text = (id: string, properties: object = {}): object => ({
  class: 'MDText',
  id,
  innerText: id,
  ...properties,
})
const links = (...ids: string[]): object[] => ids.map((id) => ({ class: 'MDLink', id, innerText: id }))
/**
 * `type` is spread first, so it can't replace the id, the state or the text. A panel with the id
 * `pizza` reads "Di pizza", which is what the tests look for.
 */
const panel = (type: object, id: string, isShown = false): object => ({
  ...type,
  id,
  default: isShown,
  children: [text(`Di ${id}`)],
})
/**
 * The text of its only cell gives the row the name by which `getByRole` finds it, while news of it
 * carries the id of the row.
 */
const tableRow = (id: string): object => ({
  class: 'MDTableRow',
  id,
  children: [{ class: 'MDTableCell', id: `${id}Cell`, innerText: id }],
})

let browser: Browser
let page: Page
// One page serves all tests but the one with tabs of its own. They run in order, and each finds
// the values, the inserted widgets and the window size that those before it have left.
beforeAll(async () => {
  browser = await launchBrowser()
  page = await openMobileWidgets(
    browser,
    [
      {
        class: 'MDLayout',
        id: 'layout',
        style: { height: '300px' },
        children: [
          {
            class: 'MDHeader',
            id: 'header',
            children: [{ class: 'MDHeaderRow', id: 'bar', tabBar: true, children: links('Pizze', 'Dolci') }],
          },
          { class: 'MDDrawer', id: 'drawer', children: links('Orari') },
          {
            class: 'MDContent',
            id: 'main',
            type: 'main',
            children: [
              panel({ class: 'MDContent', type: 'section' }, 'pizza', true),
              panel({ class: 'MDContent', type: 'section' }, 'dolce'),
            ],
          },
        ],
      },
      {
        class: 'MDListItem',
        id: 'row',
        events: ['onClick'],
        children: [
          { class: 'MDButton', id: 'more', innerText: 'Azioni' },
          {
            class: 'MDMenu',
            id: 'menu',
            children: [{ class: 'MDMenuItem', id: 'print', innerText: 'Stampa', events: ['onClick'] }],
          },
        ],
      },
      {
        class: 'MDDataTable',
        id: 'table',
        selectable: true,
        children: [
          { class: 'MDTableSection', id: 'head', type: 'head', children: [tableRow('Nome')] },
          {
            class: 'MDTableSection',
            id: 'body',
            type: 'body',
            children: [tableRow('Anna'), tableRow('Ugo')],
          },
        ],
      },
      {
        class: 'MDToggle',
        id: 'cash',
        type: 'radio',
        group: 'pay',
        label: 'Contanti',
        checked: 'true',
        events: ['onChange'],
      },
      { class: 'MDToggle', id: 'card', type: 'radio', group: 'pay', label: 'Carta', events: ['onChange'] },
      { class: 'MDToggle', id: 'kind', label: 'local_pizza' },
      { class: 'MDInput', id: 'street', label: 'Via', floatingLabel: true, events: ['onChange'] },
      { class: 'MDSlider', id: 'tip', min: 0, max: 10, value: 4, events: ['onChange'] },
      { class: 'MDSnackBar', id: 'snack', events: ['onClick'] },
      {
        class: 'MDDialog',
        id: 'box',
        visible: false,
        children: [{ class: 'MDDialogTitle', id: 'title', innerText: 'Indirizzo' }],
      },
    ],
    { fixture: 'client/widgets/others.fixture.ts', stays: true },
  )
  // The links get the role of a tab only when the layout has tied the bar to its sections, so from
  // here on they can be pressed.
  await page.getByRole('tab', { name: 'Pizze' }).waitFor()
})
afterAll(() => browser.close())
// `told` gives what has come since it was last called. This call throws away what an earlier test
// has caused.
beforeEach(() => told(page))

test('each tab shows the section of its number', async () => {
  expect(await page.getByText('Di dolce').isVisible()).toBe(false)
  // The arrow key goes on to the next link, and Enter presses it.
  await page.getByRole('tab', { name: 'Pizze' }).press('ArrowRight')
  await page.keyboard.press('Enter')
  await page.getByText('Di dolce').waitFor()
  expect(await page.getByText('Di pizza').isVisible()).toBe(false)
  // Only sections whose state changes are reported, in the order of the page and not of the
  // change: the one that is left stands first here because it is number 0.
  expect(await told(page)).toEqual([
    ['pizza.default', false],
    ['dolce.default', true],
  ])
  // The app can lead people back.
  await update(page, 'dolce', { default: false })
  await update(page, 'pizza', { default: true })
  await page.getByRole('tab', { name: 'Pizze', selected: true }).waitFor()
  // Links count by their place. With `Tutto` in front, it has number 0 and belongs to `pizza`,
  // which is shown, while `Pizze` moves on to the hidden `dolce`. Taking it away turns this round
  // again.
  await insert(page, 'bar', links('Tutto')[0]!, 'Pizze')
  await page.getByRole('tab', { name: 'Tutto', selected: true }).waitFor()
  await remove(page, 'bar', 'Tutto')
  await page.getByRole('tab', { name: 'Pizze', selected: true }).waitFor()
  // As a grid, `pizza` is no page any more: only the hidden `dolce` is left, so there is one panel
  // and no selected tab. As a section it counts again and is still shown, which makes two panels
  // and one selected tab.
  for (const [type, selected] of [
    ['grid', 0],
    ['section', 1],
  ] as const) {
    await update(page, 'pizza', { type })
    expect(await page.getByRole('tab', { selected: true }).count()).toBe(selected)
    // Hidden panels must be included, since at most one of them is visible.
    expect(await page.getByRole('tabpanel', { includeHidden: true }).count()).toBe(1 + selected)
  }
})

test('links that come after their pages turn them, too', async () => {
  const pages = [panel({ class: 'MDTabPanel' }, 'pane', true), panel({ class: 'MDTabPanel' }, 'latte')]
  const tabs = await openMobileWidgets(browser, [{ class: 'MDTab', id: 'tabs', children: pages }], {
    fixture: 'client/widgets/others.fixture.ts',
  })
  const child = { class: 'MDTabBar', id: 'links', children: links('Pane', 'Latte') }
  // The tabs were built without a bar, so `build` has found none to tie to the pages. The
  // insertion has to make up for it.
  await insert(tabs, 'tabs', child, 'pane')
  await tabs.getByRole('tab', { name: 'Latte', selected: false }).click()
  expect(await told(tabs)).toEqual([
    ['pane.default', false],
    ['latte.default', true],
  ])
})

test('the drawer opens with its button and by command, and closes with a press elsewhere', async () => {
  const inside = page.getByText('Orari')
  await page.getByRole('button', { name: 'Menu' }).click()
  await inside.waitFor()
  // The point lies outside the drawer, so the browser closes it as it does with every automatic
  // popover.
  await page.mouse.click(600, 200)
  await inside.waitFor({ state: 'hidden' })
  await run({ obj: 'drawer', id: 'show', cnt: { params: [true] } })
  await inside.waitFor()
  // The state is given and not just switched over, so the same command may come twice without
  // harm.
  await run({ obj: 'drawer', id: 'show', cnt: { params: [false] } })
  await inside.waitFor({ state: 'hidden' })
})

test('a menu belongs to what stands before it, and not to the row around both', async () => {
  await page.getByRole('button', { name: 'Azioni' }).press('Enter')
  // The menu has a single item, so the arrow key can't land on another one.
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  // The row has asked for `onClick`, too. That the list holds nothing else shows that neither the
  // press on the button nor the one in the menu has reached it.
  expect(await told(page)).toEqual(['print onClick'])
  await page.getByRole('menu').waitFor({ state: 'hidden' })
})

test('rows of a table are chosen one by one or all together', async () => {
  await page.getByRole('row', { name: 'Ugo' }).getByRole('checkbox').check()
  expect(await told(page)).toEqual([['Ugo.selected', true]])
  await page.getByRole('checkbox', { name: 'Tutti' }).check()
  // Ugo was chosen before and is reported once more: the box for all tells the state of each row,
  // not only of those that change.
  expect(await told(page)).toEqual([
    ['Anna.selected', true],
    ['Ugo.selected', true],
  ])
})

test('of radio buttons the one that is left is reported, too; fields report like all others', async () => {
  await page.getByRole('radio', { name: 'Carta' }).check()
  // Both buttons have asked for `onChange`, but only the one that was pressed sends it. The other
  // just gets its new value reported.
  expect(await told(page)).toEqual([
    ['card.errorText', ''],
    ['card.checked', true],
    ['cash.checked', false],
    'card onChange',
  ])
  await page.getByLabel('Via').fill('Roma')
  // Browsers fire `change` for a text field when the focus leaves it, which the Tab key brings
  // about.
  await page.getByLabel('Via').press('Tab')
  expect(await told(page)).toEqual([['street.errorText', ''], ['street.value', 'Roma'], 'street onChange'])
  await page.getByRole('slider').press('ArrowRight')
  // One step from 4 leads to 5, which arrives as a string. Other news may stand beside it.
  expect(await told(page)).toContainEqual(['tip.value', '5'])
})

test('a toggle has the look and the role of its type, also of a later one', async () => {
  // The first round changes nothing and shows what a toggle without a type is. For an icon toggle
  // the label names the icon, and its accessible name has a space in place of the underscore.
  for (const [type, role, name] of [
    [undefined, 'checkbox', 'local_pizza'],
    ['switch', 'switch', 'local_pizza'],
    ['icon-toggle', 'checkbox', 'local pizza'],
    ['radio', 'radio', 'local_pizza'],
  ] as const) {
    if (type) await update(page, 'kind', { type })
    const toggle = page.getByRole(role, { name, exact: true })
    await toggle.check()
    // The whole attribute is compared, so that a class left over from the type before would be
    // noticed.
    expect(await toggle.locator('..').getAttribute('class')).toBe(`mdl-toggle mdl-${type ?? 'checkbox'}`)
  }
})

test('messages come one after the other, and each can be answered', async () => {
  // The first two stay far longer than the test runs, so only an answer can make room for the next
  // one. The last has no button and must go by itself.
  const messages = [
    { message: 'Tolto', actionText: 'Annulla', timeout: 600_000 },
    { message: 'Salvato', actionText: 'Bene', timeout: 600_000 },
    { message: 'Inviato', timeout: 100 },
  ]
  // All three are sent at once, so two of them have to wait for their turn.
  await run(...messages.map((message) => ({ obj: 'snack', id: 'show', cnt: { params: [message] } })))
  await page.getByRole('button', { name: 'Annulla' }).click()
  expect(await told(page)).toEqual(['snack onClick'])
  await page.getByText('Salvato').waitFor()
  await page.getByRole('button', { name: 'Bene' }).click()
  await page.getByText('Inviato').waitFor({ state: 'hidden' })
})

test('an answered question leaves the dialog of a screen alone', async () => {
  await update(page, 'box', { visible: true })
  const box = page.getByRole('dialog', { name: 'Indirizzo' })
  await box.waitFor()
  await run({ id: 'confirm', cnt: { txt: 'Salvo?', cbId: 'first' } })
  await page.getByRole('alertdialog', { name: 'Salvo?' }).getByRole('button', { name: 'OK' }).press('Enter')
  // The first command names a question that has been answered already, the second names none.
  // Neither may take the dialog of the screen for a question.
  await run({ id: 'closePopup', cnt: 'first' }, { id: 'closePopup' })
  expect(await box.isVisible()).toBe(true)
  // Drops what has come so far, so that the news after Escape stands alone.
  await told(page)
  await page.keyboard.press('Escape')
  expect(await told(page)).toEqual([['box.visible', false]])
})

test('a field that is for large windows only has no place in a small one', async () => {
  // This is the element two levels above the input. Looking at the input alone would not show
  // whether the space around it has gone, too.
  const place = page.locator('div:has(> * > #street)')
  await update(page, 'street', { screenSize: 'large' })
  expect(await place.isVisible()).toBe(true)
  // The small window stays for the tests that follow.
  await page.setViewportSize({ width: 400, height: 720 })
  expect(await place.isVisible()).toBe(false)
})

test('a question has its place on a narrow phone', async () => {
  await page.setViewportSize({ width: 320, height: 720 })
  await run({ id: 'confirm', cnt: { txt: 'Salvo?', cbId: 'narrow' } })
  const { x, width } = (await page.locator('.mdl-dialog', { hasText: 'Salvo?' }).boundingBox())!
  // The place is measured before this key answers the question. Since the comparison comes after
  // it, a failure leaves no question standing over the page for later tests.
  await page.keyboard.press('Enter')
  // 12 pixels stay free on either side: 320 - 2 * 12 = 296.
  expect([x, width]).toEqual([12, 296])
})

test('a wave is only seen while its widget is pressed', async () => {
  const button = page.getByRole('button', { name: 'Azioni' })
  const usual = await button.screenshot()
  await update(page, 'more', { ripple: true })
  // The images are compared byte by byte, so even a faint trace of the wave on a button at rest
  // would count.
  expect((await button.screenshot()).equals(usual)).toBe(true)
})

test('a press on its icon opens a search field that then needs a line of its own', async () => {
  // The test before has left the window at 320 pixels.
  await page.setViewportSize({ width: 400, height: 720 })
  await insert(page, 'view', { class: 'MDInput', id: 'find', label: 'Cerca', expandIcon: 'search' }, 'street')
  await page.getByRole('button', { name: 'Cerca' }).click()
  // The keys go to whatever has the focus, so the text only arrives if the press has also put the
  // cursor into the field.
  await page.keyboard.type('Pane')
  expect(await page.locator('#find').inputValue()).toBe('Pane')
})

test('the label of an empty field gives way to its placeholder', async () => {
  const label = page.getByText('Via', { exact: true })
  // Earlier tests have filled the field and confined it to large windows, and the window is small
  // by now. Without this the label could be hidden for other reasons.
  await update(page, 'street', { value: '', floatingLabel: false, screenSize: 'every' })
  // The second round takes the placeholder away again and must bring the label back.
  for (const placeholder of ['Roma 1', null]) {
    await update(page, 'street', { placeholder })
    expect(await label.isVisible()).toBe(placeholder === null)
  }
})

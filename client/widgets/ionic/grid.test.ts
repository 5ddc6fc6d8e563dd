// Keys in a grid of cells.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Fixture } from '../base/widgets.fixture'
import { launchBrowser } from '../../../test/support/browser'
import { openMobileWidgets } from '../../../test/support/widgetsPage'

/**
 * Presses keys in one real page and checks two things after each: the move that the grid reports
 * and the cell that has the focus. All cases share that page, so each one sets the focus and
 * empties the list of sent messages itself.
 */
declare const fixture: Fixture

let browser: Browser
let page: Page
beforeAll(async () => {
  browser = await launchBrowser()
  const cell = (id: string, field?: object): object => ({
    class: 'IonCol',
    id,
    innerText: id,
    ...(field && { children: [{ class: 'Input', id: `${id}-field`, ...field }] }),
  })
  const row = (id: string, ...children: object[]): object => ({ class: 'IonRow', id, children })
  // Moves skip the hidden row: its cells have no width, so down from a2 leads to b2.
  const rows = [
    row('head', cell('h1'), cell('h2')),
    row('first', cell('a1'), cell('a2', { type: 'number', v: 12 }), cell('a3')),
    { ...row('hidden', cell('x1')), visible: false },
    row('second', cell('b1', { readOnly: true }), cell('b2', { type: 'textarea' })),
  ]
  // The 1 leaves out the row "head", so up from a1 stays at a1.
  page = await openMobileWidgets(
    browser,
    [{ class: 'IonGrid', id: 'grid', navigation: 1, events: ['onNavigation'], children: rows }],
    { stays: true },
  )
  // The code for the keys is loaded on demand. It sets tabindex just before it starts to listen,
  // so an earlier key could get lost.
  await page.locator('#a1[tabindex]').waitFor()
})
afterAll(() => browser.close())

// Null means that the field keeps the key. The second row has no third cell, so down from a3 ends
// at its last one, b2.
test.each([
  ['a1', 'ArrowUp', 'a1 up'],
  ['a1', 'ArrowRight', 'a2 next'],
  ['a2', 'ArrowLeft', null],
  ['a2', 'Enter', 'a3 next'],
  ['a2', ' ', null],
  ['a2', 'ArrowDown', 'b2 down'],
  ['a3', 'ArrowDown', 'b2 down'],
  ['a3', 'Tab', 'b1 next'],
  ['b1', 'Shift+Tab', 'a3 prev'],
  ['b1', ' ', 'b1 edit'],
  ['b1', 'Escape', 'b1 abort'],
  ['b2', 'Enter', null],
  ['b2', 'ArrowUp', null],
  ['b2', 'Tab', 'b2 next'],
])('in the cell %s the key %j means %j', async (from, key, expected) => {
  await page.evaluate((id) => {
    fixture.sent.length = 0
    const cell = document.getElementById(id)!
    ;(cell.querySelector<HTMLElement>('input, textarea') ?? cell).focus()
  }, from)
  await page.keyboard.press(key)
  const moves = await page.evaluate(() =>
    fixture.sent.flatMap(({ id, content }) =>
      id === 'onNavigation' ? [content as Record<string, string>] : [],
    ),
  )
  expect(moves.map(({ to, dir }) => `${to} ${dir}`)).toEqual(expected ? [expected] : [])
  const focused = await page.evaluate(() => document.activeElement?.closest('ion-col')?.id)
  expect(focused).toBe(expected?.split(' ')[0] ?? from)
})

test('whoever goes to a field with a key writes over its number', async () => {
  await page.locator('#a1').focus()
  // Enter selects the 12 in a2. Otherwise the 7 would be added to it.
  for (const key of ['Enter', '7']) await page.keyboard.press(key)
  expect(await page.locator('#a2 input').inputValue()).toBe('7')
})

// Somebody uses keys or a screen reader, and what he has just pressed goes.

import type { Browser } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { ClientCommand } from '../../common/protocol'
import { launchBrowser } from '../../test/support/browser'
import { openScreen } from '../../test/support/rendererPage'
import type { Fixture } from '../client.fixture'

declare const fixture: Fixture

let browser: Browser
beforeAll(async () => {
  browser = await launchBrowser()
})
afterAll(() => browser.close())

const remove = (list: string, id: string): ClientCommand => ({ obj: list, id: 'removeChild', cnt: { id } })
const hide = (obj: string): ClientCommand => ({ obj, id: 'updateElement', cnt: { visible: false } })

test('he goes on from what comes next, or before it, but never in a field', async () => {
  // The field stands before the button, so a search that took fields too would stop there first.
  const row = (id: string): object => ({
    id,
    c: 'Box',
    children: [
      { id: `${id}-note`, c: 'Box', tag: 'input' },
      { id: `${id}-delete`, c: 'Box', tag: 'button', t: 'Elimina' },
    ],
  })
  const page = await openScreen(browser, [
    { id: 'back', c: 'Box', tag: 'button', t: 'Indietro' },
    { id: 'list', c: 'Box', children: ['one', 'two', 'three'].map(row) },
  ])
  // Many iPhones don't have it.
  await page.evaluate(() => Reflect.deleteProperty(Element.prototype, 'checkVisibility'))
  await page.locator('#two-delete').focus()
  // The focus is read in the same call that runs the command. Each step starts from where the one
  // before left it.
  const after = (command: ClientCommand): Promise<string | undefined> =>
    page.evaluate((given) => {
      fixture.run([given])
      return document.activeElement?.id
    }, command)
  // The focused button is still shown, so nothing moves.
  expect(await after(remove('list', 'one'))).toBe('two-delete')
  // Row two was at index 0 by now. Row three has taken that index, and its field is passed over.
  expect(await after(remove('list', 'two'))).toBe('three-delete')
  // Neither row three nor the list has another button to offer, so the search goes up a level and
  // back from the list.
  expect(await after(hide('three-delete'))).toBe('back')
})

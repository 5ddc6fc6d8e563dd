// Sets of widgets that come later leave the look of everything else alone.

import type { Browser } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Fixture } from './base/widgets.fixture'
import { launchBrowser } from '../../test/support/browser'
import { openScreen } from '../../test/support/rendererPage'

declare const fixture: Fixture

let browser: Browser
beforeAll(async () => {
  browser = await launchBrowser()
})
afterAll(() => browser.close())

const box = (id: string, ...children: object[]): object => ({ class: 'Container', id, children })

/** Words that several kits know. */
const WORDS = ['btn', 'row', 'container', 'panel', 'badge', 'label', 'close', 'active', 'mdl-card']

// `BSPanel` and `MDCard` find their sets by the first two letters, the others by their full names.
test.each(['BSPanel', 'MDCard', 'Calendar', 'ChartJs', 'CanvasGauge', 'ColorPicker', 'NoUiSlider'])(
  '%s',
  async (widget) => {
    // The words go in turn to an Ionic text and a plain container, so that rules for either would
    // show.
    const others = WORDS.map((className, index) => ({
      class: index % 2 ? 'Container' : 'IonText',
      id: `other${index}`,
      className,
      innerText: className,
    }))
    const screen = [{ class: 'IonButton', id: 'button', label: 'Ordina' }, ...others, box('place')]
    const page = await openScreen(browser, screen, { fixture: 'client/widgets/others.fixture.ts' })
    // Notes every computed property of the page itself, the button with its parts and the words.
    const looks = (): Promise<object[]> =>
      page.evaluate(() => {
        const nodes = [
          document.documentElement,
          document.body,
          ...document.querySelectorAll('#button, #button *, [id^=other]'),
        ]
        return nodes.map((node) => {
          const style = getComputedStyle(node)
          // Variables may be added, as long as they change nothing that is seen.
          const names = Array.from(style).filter((name) => !name.startsWith('--'))
          return Object.fromEntries(names.map((name) => [name, style.getPropertyValue(name)]))
        })
      })
    // Taken before the insertion, since a set is loaded only when one of its widgets is named.
    const before = await looks()
    // Fixed, it takes no room in the page. Otherwise the heights around it would change without
    // any foreign rule.
    const child = { class: widget, id: 'new', style: { position: 'fixed', width: '300px', height: '300px' } }
    await page.evaluate(
      ([given]) => fixture.run([{ obj: 'place', id: 'insertBefore', cnt: { child: given } }]),
      [child] as const,
    )
    // Waits until the widget is visible and nothing in it is busy. A comparison made earlier could
    // pass before the styles of the set have come.
    await page.locator('#new:not(:has([aria-busy]))').waitFor()
    expect(await looks()).toEqual(before)
  },
)

test('fields have their lines, and handles their sign, in a page without the sheet of the mobile widgets', async () => {
  const screen = [{ class: 'BSInput', id: 'field' }, box('row', { class: 'ListSorter', id: 'handle' })]
  const page = await openScreen(browser, screen, { fixture: 'client/widgets/others.fixture.ts' })
  await page.locator('.listhandle > ion-icon').waitFor({ state: 'attached' })
  // `part` is a pseudo-element such as `::before`, or null for the node itself.
  const styleOf = (selector: string, part: string | null, name: string): Promise<string> =>
    page
      .locator(selector)
      .evaluate((node, [of, property]) => getComputedStyle(node, of).getPropertyValue(property), [
        part,
        name,
      ] as const)
  // Polled, because the field can be there before its styles.
  await expect.poll(() => styleOf('#field', null, 'border-top-style')).toBe('solid')
  // The computed value keeps the quotes of the CSS string, so they belong to what is expected.
  expect(await styleOf('.listhandle > ion-icon', '::before', 'content')).toBe('"≡"')
})

// Where bars of the Bootstrap set stand that stay at an edge.

import { expect, test } from 'vitest'
import type { Fixture } from '../../client.fixture'
import { edges, openStyled } from '../../../test/support/styledPage'
import { update } from '../../../test/support/widgetsPage'

declare const fixture: Fixture

/**
 * A bar takes its children through one section. Without children it is an empty bar, which is
 * enough where only its level counts.
 */
const bar = (id: string, type: string, children: object[] = []): object => ({
  class: 'BSNavBar',
  id,
  type,
  children: [{ class: 'BSNavSection', children }],
})

test('a bar stays at the edge of a mobile page, has its fields in one line, and lies below boxes', async () => {
  const find = {
    class: 'BSForm',
    children: [
      { class: 'BSInput', id: 'what', label: 'Nome' },
      { class: 'BSButton', id: 'find', label: 'Cerca' },
    ],
  }
  const long = { class: 'BSWell', id: 'long', style: { height: '3000px' } }
  // The well is higher than the page, so the content has something to scroll below the bar.
  const content = { class: 'IonContent', id: 'content', children: [bar('top', 'ftop', [find]), long] }
  const header = { class: 'IonHeader', children: [{ class: 'IonNavBar' }] }
  const page = await openStyled(
    [
      { class: 'IonPage', children: [header, content] },
      bar('bottom', 'fbot'),
      { class: 'BSModal', id: 'box', visible: false, innerText: 'Indirizzo' },
    ],
    { fixture: 'client/widgets/others.fixture.ts', viewport: { width: 1000, height: 700 } },
  )
  // The second of the edges is the upper one.
  const top = async (id: string): Promise<number> => (await edges(page, `#${id}`))[1]!
  // The well's parent is the node that scrolls. After 500 pixels a bar that went along would stand
  // far above the content's upper edge.
  await page.locator('#long').evaluate((node) => node.parentElement!.scrollTo(0, 500))
  expect(await top('top')).toBe(await top('content'))
  // Label, field and button differ a little in height, so a few pixels are allowed. Fields below
  // each other would be much further apart.
  expect(Math.abs((await top('what')) - (await top('find')))).toBeLessThan(5)
  await update(page, 'box', { visible: true })
  // The browser passes over a locked bar when it looks for what is seen at a place.
  const level = (selector: string): Promise<number> =>
    page.locator(selector).evaluate((node) => Number(getComputedStyle(node).zIndex))
  expect(await level('#bottom')).toBeLessThan(await level('.screen-box'))
  // A view opened as a modal popup is a second kind of box, an `ion-modal`, with a level of its
  // own. The bar has to lie below both.
  const dialog = { id: 'openView', cnt: { id: 'map', options: { mode: 'popup', modal: true }, elements: [] } }
  await page.evaluate((command) => fixture.run([command]), dialog)
  expect(await level('#bottom')).toBeLessThan(await level('ion-modal'))
})

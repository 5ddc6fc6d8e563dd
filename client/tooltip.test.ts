// The texts beside elements, for those who have no pointer that could rest on them.

import { expect, onTestFinished, test } from 'vitest'
import { launchBrowser } from '../test/support/browser'
import { openWidgets, update } from '../test/support/widgetsPage'

test('a tap shows the text of what does nothing else, until the next one', async () => {
  const browser = await launchBrowser()
  onTestFinished(() => browser.close())
  // An object without `text` is taken as options as it stands, so the delay of 500 replaces both
  // default delays.
  const hint = (id: string, properties: object): object => ({
    id,
    class: 'Container',
    innerText: id,
    tooltip: { content: id, delay: 500 },
    ...properties,
  })
  const elements = [hint('quiet', {}), hint('busy', { events: ['onClick'] })]
  const page = await openWidgets(browser, elements, { hasTouch: true, isMobile: true })
  const shown = page.getByRole('tooltip')
  // The node has no click handler of its own, so the tap shows the text at once instead of waiting
  // for the delay.
  await page.locator('#quiet').tap()
  await shown.getByText('quiet').waitFor()
  await page.locator('#busy').tap()
  // The touch itself removes the first bubble, through the listener on the document, and this tap
  // must not leave another.
  await shown.waitFor({ state: 'detached' })
})

test('what comes under a finger that has left the page shows no text', async () => {
  const browser = await launchBrowser()
  onTestFinished(() => browser.close())
  const row = { class: 'Container', style: { height: '60px' } }
  const elements = [
    { id: 'upper', ...row, innerText: 'upper', events: ['onClick'] },
    { id: 'lower', ...row, innerText: 'lower', tooltip: 'lower' },
  ]
  const page = await openWidgets(browser, elements, { hasTouch: true, isMobile: true })
  await page.locator('#upper').tap()
  // The lower row moves up to where the finger was, and the browser may report a pointer entering
  // it there.
  await page.locator('#upper').evaluate((node) => node.remove())
  // A plain text gets the default delay of 750 ms, so a bubble that is merely late would still be
  // counted.
  await page.waitForTimeout(1500)
  expect(await page.getByRole('tooltip').count()).toBe(0)
})

test('a link with an address opens its popover, and shows its tooltip even when that address is taken away', async () => {
  const browser = await launchBrowser()
  onTestFinished(() => browser.close())
  const link = { class: 'BSNavLink', id: 'help', innerText: 'Aiuto', popover: 'Chiamaci' }
  const page = await openWidgets(browser, [{ ...link, tooltip: 'Ci siamo', href: '#help' }], {
    fixture: 'client/widgets/others.fixture.ts',
  })
  await page.getByRole('link', { name: 'Aiuto' }).click()
  await page.getByText('Chiamaci').waitFor()
  // Without its address the element has the role of a button, which is why it is looked up
  // differently below.
  await update(page, 'help', { href: null })
  // The click left the pointer over the element. Since mouseenter fires only on entering, it has
  // to go away first.
  await page.mouse.move(0, 0)
  await page.getByRole('button', { name: 'Aiuto' }).hover()
  await page.getByText('Ci siamo').waitFor()
})

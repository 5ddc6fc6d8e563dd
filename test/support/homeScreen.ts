// Opens the town's app at its home screen.

import type { Page } from 'playwright-core'

/**
 * Resolves once the screen stands. Until then a text of it may be in the page twice: the look that the page has brought lies
 * over the screen, which is built unseen below it.
 */
export async function openHome(page: Page, address: string): Promise<void> {
  await page.goto(address)
  await page.locator('#first-look').waitFor({ state: 'detached' })
  await page.getByText('Attività in evidenza').waitFor()
}

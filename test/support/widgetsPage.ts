// Opens a page with one screen of base widgets.

import type { Browser, Page } from 'playwright-core'
import { openScreen } from './rendererPage'

/** The renderer is there as the page's global `fixture`; the screen has the id "view". */
export function openWidgets(
  browser: Browser,
  elements: object[],
  options: Parameters<typeof openScreen>[2] = {},
): Promise<Page> {
  return openScreen(browser, elements, {
    fixture: 'client/objects/base/widgets.fixture.ts',
    ...options,
  })
}

/** The same with the mobile widgets. */
export function openMobileWidgets(
  browser: Browser,
  elements: object[],
  options: Parameters<typeof openScreen>[2] = {},
): Promise<Page> {
  return openScreen(browser, elements, { fixture: 'client/objects/ionic/mobile.fixture.ts', ...options })
}

// Opens a page with one screen of base widgets.

import type { Browser, Page } from 'playwright-core'
import type * as WidgetsFixture from '../../client/objects/base/widgets.fixture'
import { openRendererPage } from './rendererPage'

declare const kit: typeof WidgetsFixture

/** The renderer is there as the page's global `fixture`; the screen has the id "view". */
export async function openWidgets(
  browser: Browser,
  elements: object[],
  options: Parameters<typeof openRendererPage>[1] = {},
): Promise<Page> {
  const page = await openRendererPage(browser, {
    fixture: 'client/objects/base/widgets.fixture.ts',
    ...options,
  })
  await page.evaluate(
    ([given, isMobile]) => {
      const started = kit.startClient({}, { isMobile })
      started.run([{ id: 'openView', cnt: { id: 'view', elements: given } }])
      started.sent.length = 0
      Object.assign(window, { fixture: started })
    },
    [elements, options.hasTouch ?? false] as const,
  )
  return page
}

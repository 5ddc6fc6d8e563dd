// Opens a page with one screen of base widgets.

import type { Browser, Page } from 'playwright-core'
import type { Fixture } from '../../client/client.fixture'
import type { ClientEvent, PropertyChange } from '../../common/protocol'
import { openScreen } from './rendererPage'

declare const fixture: Fixture

/** The renderer is there as the page's global `fixture`; the screen has the id "view". */
export function openWidgets(
  browser: Browser,
  elements: object[],
  options: Parameters<typeof openScreen>[2] = {},
): Promise<Page> {
  return openScreen(browser, elements, {
    fixture: 'client/widgets/base/widgets.fixture.ts',
    ...options,
  })
}

/** The same with the mobile widgets. */
export function openMobileWidgets(
  browser: Browser,
  elements: object[],
  options: Parameters<typeof openScreen>[2] = {},
): Promise<Page> {
  return openScreen(browser, elements, { fixture: 'client/widgets/ionic/mobile.fixture.ts', ...options })
}

export function update(page: Page, id: string, cnt: object): Promise<void> {
  return command(page, id, 'updateElement', cnt)
}

/** Calls a method of the widget. The last parameter of one that answers is the question's id. */
export function call(page: Page, id: string, method: string, ...params: unknown[]): Promise<void> {
  return command(page, id, method, { params })
}

/** `before`: the id of a child that is there. Without it the new one comes last. */
export function insert(page: Page, id: string, child: object, before?: string): Promise<void> {
  return command(page, id, 'insertBefore', { child, sib: before })
}

export function remove(page: Page, id: string, child: string): Promise<void> {
  return command(page, id, 'removeChild', { id: child })
}

/** Shows "Un momento..." over the screen. With `dismiss` that goes again. */
export function cover(page: Page, options: object = {}): Promise<void> {
  const popup = { id: 'popup', cnt: { options: { type: 'loading', ...options }, cbId: 'l' } } as const
  return page.evaluate((given) => fixture.run([given]), popup)
}

function command(page: Page, obj: string, id: string, cnt: object): Promise<void> {
  return page.evaluate(([given]) => fixture.run([given]), [{ obj, id, cnt }] as const)
}

/**
 * What was reported to the application side since the last call: "id.property" with the value, or the name of the
 * event.
 */
export async function told(page: Page): Promise<unknown[]> {
  // The events contain page events, which can't leave the page.
  const events = await page.evaluate(() => JSON.stringify(fixture.sent.splice(0)))
  return (JSON.parse(events) as ClientEvent[]).map(({ obj, id, content }) => {
    if (id !== 'chgProp') return `${obj} ${id}`
    const { name, value } = content as PropertyChange
    return [`${obj}.${name}`, value]
  })
}

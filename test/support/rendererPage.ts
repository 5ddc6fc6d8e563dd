// A page with a renderer of its own and no application side: tests play that part.

import type { Browser, BrowserContextOptions, Page } from 'playwright-core'
import { onTestFinished } from 'vitest'
import type * as ClientFixture from '../../client/client.fixture'
import { addModule } from './page'

declare const kit: typeof ClientFixture

export const SITE = 'http://renderer.test'
const PAGE = '<!doctype html><meta name="viewport" content="width=device-width">'

type PageOptions = BrowserContextOptions & RendererPageOptions

interface RendererPageOptions {
  fixture?: string
  /** Scripts that the site has, by path. */
  files?: Record<string, () => Promise<string>>
  /** Stops the page's clock at this time; timers go on. */
  time?: number
  /** The page serves several tests and goes with the browser. */
  stays?: boolean
}

/** Opens the page at an address that exists only for it, and runs the fixture module there as `kit`. */
export async function openRendererPage(browser: Browser, options: PageOptions = {}): Promise<Page> {
  const { fixture = 'client/client.fixture.ts', files = {}, time, stays, ...contextOptions } = options
  const context = await browser.newContext(contextOptions)
  if (!stays) onTestFinished(() => context.close())
  await context.route(`${SITE}/**`, async (route) => {
    const { pathname } = new URL(route.request().url())
    const file = files[pathname]
    if (pathname === '/app1/') await route.fulfill({ contentType: 'text/html', body: PAGE })
    else if (file) await route.fulfill({ contentType: 'text/javascript', body: await file() })
    else await route.fulfill({ status: 404 })
  })
  if (time !== undefined) await context.clock.setFixedTime(time)
  const page = await context.newPage()
  await page.goto(`${SITE}/app1/`)
  await addModule(page, fixture, 'kit')
  return page
}

/** Opens a page with one screen, "view", of these elements. The renderer is there as the page's global `fixture`. */
export async function openScreen(
  browser: Browser,
  elements: object[],
  options: PageOptions = {},
): Promise<Page> {
  const page = await openRendererPage(browser, options)
  await page.evaluate(
    ([given, isMobile]) => {
      const fixture = kit.startClient({}, { isMobile })
      fixture.run([{ id: 'openView', cnt: { id: 'view', elements: given } }])
      fixture.sent.length = 0
      Object.assign(window, { fixture })
    },
    [elements, options.hasTouch ?? false] as const,
  )
  return page
}

/** The page may not ask this machine for anything: lets it reach a service there as a part of its own site. */
export async function bringService(page: Page, name: string, origin: string): Promise<string> {
  const place = `${SITE}/${name}`
  await page.route(`${place}/**`, async (route) => {
    const request = route.request()
    const answer = await fetch(request.url().replace(place, origin), {
      method: request.method(),
      headers: { 'content-type': request.headers()['content-type'] ?? '' },
      body: request.postData(),
    })
    const contentType = answer.headers.get('content-type') ?? ''
    await route.fulfill({ status: answer.status, contentType, body: await answer.text() })
  })
  return place
}

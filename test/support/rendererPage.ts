// A page with only a renderer. The tests act as its application side.

import { existsSync } from 'node:fs'
import { extname, join } from 'node:path'
import type { Browser, BrowserContextOptions, Page } from 'playwright-core'
import { onTestFinished } from 'vitest'
import type * as ClientFixture from '../../client/client.fixture'
import { sharedFolder } from './sharedFolder'

declare const kit: typeof ClientFixture

export const SITE = 'http://renderer.test'
const PAGE = '<!doctype html><meta name="viewport" content="width=device-width">'
const TYPES: Readonly<Record<string, string>> = {
  '.css': 'text/css',
  '.js': 'text/javascript; charset=utf-8',
  '.wasm': 'application/wasm',
  '.woff2': 'font/woff2',
}

type PageOptions = BrowserContextOptions & RendererPageOptions

interface RendererPageOptions {
  fixture?: string
  /** Scripts of the site, by their paths. */
  files?: Record<string, () => Promise<string>>
  /** Stops the page's clock at this time. Timers still run. */
  time?: number
  /** The page is shared by several tests, and closes with the browser. */
  stays?: boolean
}

/** Opens the page at an address that only exists for it. The fixture module runs there as `kit`. */
export async function openRendererPage(browser: Browser, options: PageOptions = {}): Promise<Page> {
  const { fixture = 'client/client.fixture.ts', files = {}, time, stays, ...contextOptions } = options
  const folder = await sharedFolder(fixture, async (outdir) => {
    const { buildModule } = await import('./page')
    await buildModule(fixture, outdir)
  })
  const context = await browser.newContext(contextOptions)
  if (!stays) onTestFinished(() => context.close())
  await context.route(`${SITE}/**`, async (route) => {
    const { pathname } = new URL(route.request().url())
    const [file, built] = [files[pathname], join(folder, pathname)]
    if (pathname === '/app1/') await route.fulfill({ contentType: 'text/html', body: PAGE })
    else if (file) await route.fulfill({ contentType: TYPES['.js'], body: await file() })
    else if (existsSync(built)) await route.fulfill({ contentType: TYPES[extname(built)], path: built })
    else await route.fulfill({ status: 404 })
  })
  if (time !== undefined) await context.clock.setFixedTime(time)
  const page = await context.newPage()
  await page.goto(`${SITE}/app1/`)
  const styles = join(folder, 'kit.css')
  if (existsSync(styles)) await page.addStyleTag({ path: styles })
  await page.evaluate(`import('/kit.js').then((kit) => void Object.assign(window, { kit }))`)
  return page
}

/** Opens a page with one screen, "view", and these elements. The page's global `fixture` is the renderer. */
export async function openScreen(
  browser: Browser,
  elements: object[],
  options: PageOptions = {},
): Promise<Page> {
  const page = await openRendererPage(browser, options)
  await page.evaluate(
    async ([given, isMobile]) => {
      const fixture = kit.startClient({}, { isMobile })
      fixture.run([{ id: 'openView', cnt: { id: 'view', elements: given } }])
      fixture.sent.length = 0
      Object.assign(window, { fixture })
      // Its widgets may have to be loaded first.
      const { requirements } = fixture.client.mainFrame
      while (requirements.paused) await new Promise((resolve) => setTimeout(resolve))
    },
    [elements, options.hasTouch ?? false] as const,
  )
  return page
}

/** The page can't reach other servers on this machine. This makes a service a part of the page's own site. */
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

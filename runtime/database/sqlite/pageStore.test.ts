// The phone's store in Chromium: kept in the browser, shared by the tabs of the app.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../../../test/support/browser'
import { startTestServer } from '../../../test/support/httpServer'
import type { TestServer } from '../../../test/support/httpServer'
import { addModule } from '../../../test/support/page'
import type { SqliteConnection } from './engine'
import type * as PageStoreFixture from './pageStore.fixture'

declare const kit: typeof PageStoreFixture
declare let store: SqliteConnection

let browser: Browser
let server: TestServer

beforeAll(async () => {
  browser = await launchBrowser()
  server = await startTestServer()
})

afterAll(async () => {
  await browser.close()
  await server.close()
})

test('what is committed survives the page, and tabs take turns to write', async () => {
  const context = await browser.newContext()
  await context.route('**/engine.wasm', (route) =>
    route.fulfill({
      path: 'node_modules/sql.js/dist/sql-wasm-browser.wasm',
      contentType: 'application/wasm',
    }),
  )
  const openTab = async (): Promise<Page> => {
    const page = await context.newPage()
    await page.goto(server.origin)
    await addModule(page, 'runtime/database/sqlite/pageStore.fixture.ts', 'kit')
    await page.evaluate(async () => Object.assign(window, { store: await kit.open() }) && undefined)
    return page
  }
  const write = (page: Page, text: string): Promise<void> =>
    page.evaluate(async (given) => {
      await store.query('insert into notes (text) values (?)', [given], false)
    }, text)
  const read = (page: Page): Promise<unknown> => page.evaluate(() => kit.texts(store))

  const first = await openTab()
  await first.evaluate(() => store.query('create table notes (text text)', [], false))
  await write(first, 'before the reload 🍕')
  await first.close()

  const [left, right] = [await openTab(), await openTab()]
  expect(await read(left)).toEqual(['before the reload 🍕'])
  await right.evaluate(() => store.begin())
  const waiting = write(left, 'left')
  await write(right, 'right')
  await right.evaluate(() => store.commit())
  await waiting
  await right.evaluate(() => store.begin())
  await write(right, 'taken back')
  await right.evaluate(() => store.rollback())
  expect(await read(right)).toEqual(['before the reload 🍕', 'right', 'left'])
  expect(await read(left)).toEqual(await read(right))
  await context.close()
})

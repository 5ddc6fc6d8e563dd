// The phone's store in Chromium: kept in the browser, shared by the tabs of the app.

import type { Browser, BrowserContext, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../../../test/support/browser'
import { startTestServer } from '../../../test/support/httpServer'
import type { TestServer } from '../../../test/support/httpServer'
import { addModule } from '../../../test/support/page'
import type { SqliteConnection } from './engine'
import type * as PageStoreFixture from './pageStore.fixture'

/**
 * Both names exist only inside the browser: openTab adds the fixture module as kit and puts the
 * opened connection on window as store. The callbacks given to evaluate run there too, so they
 * can't reach variables of the test. What they need is passed as an argument, like the text in
 * write.
 */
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

/**
 * The update in the last test may store at most two pieces of this many bytes, 131,072 in all.
 */
const PIECE = 65_536

async function newContext(): Promise<BrowserContext> {
  const context = await browser.newContext()
  // The answer must be in place before a page of this context asks for the engine, so the route is
  // set before the context is handed out.
  await context.route('**/engine.wasm', (route) =>
    route.fulfill({
      path: 'node_modules/sql.js/dist/sql-wasm-browser.wasm',
      contentType: 'application/wasm',
    }),
  )
  return context
}

async function openTab(context: BrowserContext): Promise<Page> {
  const page = await context.newPage()
  await page.goto(server.origin)
  await addModule(page, 'runtime/database/sqlite/pageStore.fixture.ts', 'kit')
  // Object.assign gives back window itself, which is no useful result to send out of the page. The
  // trailing undefined takes its place.
  await page.evaluate(async () => Object.assign(window, { store: await kit.open() }) && undefined)
  return page
}

const write = (page: Page, text: string): Promise<void> =>
  page.evaluate(async (given) => {
    await store.query('insert into notes (text) values (?)', [given], false)
  }, text)

const read = (page: Page): Promise<unknown> => page.evaluate(() => kit.texts(store))

test('what is committed survives the page, and tabs take turns to write', async () => {
  const context = await newContext()
  const first = await openTab(context)
  await first.evaluate(() => store.query('create table notes (text text)', [], false))
  await write(first, 'before the reload 🍕')
  await first.close()

  // The elements are awaited one after the other, so left is fully open before right begins to
  // open.
  const [left, right] = [await openTab(context), await openTab(context)]
  expect(await read(left)).toEqual(['before the reload 🍕'])
  await right.evaluate(() => store.begin())
  // This isn't awaited yet: right holds the open transaction, so the write can end only after the
  // commit below, and waiting here would never finish.
  const waiting = write(left, 'left')
  await write(right, 'right')
  await right.evaluate(() => store.commit())
  await waiting
  await right.evaluate(() => store.begin())
  await write(right, 'taken back')
  await right.evaluate(() => store.rollback())
  // The write of left came in first but had to wait for its turn, so it stands after right. The
  // row that was rolled back is missing.
  expect(await read(right)).toEqual(['before the reload 🍕', 'right', 'left'])
  expect(await read(left)).toEqual(await read(right))
  await context.close()
})

test('a tab doesn’t take what another has begun anew for what it knows', async () => {
  const context = await newContext()
  const [old, other] = [await openTab(context), await openTab(context)]
  const fill = async (page: Page, text: string): Promise<void> => {
    await page.evaluate(() => store.query('create table notes (text text)', [], false))
    await write(page, text)
  }
  // By now the old tab has written and knows a state of the database, which the other tab then
  // clears and fills again.
  await fill(old, 'old')
  await other.evaluate(() => kit.clear())
  await fill(other, 'new')
  expect(await read(old)).toEqual(['new'])
  await context.close()
})

test('a small change of a large database writes little, and one that was stored as a whole is read', async () => {
  const context = await newContext()
  const page = await openTab(context)
  await page.evaluate(async () => {
    await store.query('create table notes (text text)', [], false)
    await store.begin()
    // Each row holds its number and 1000 zeros in hexadecimal, so the table takes about a
    // megabyte, far more than the limit checked below.
    for (let i = 0; i < 1000; i++)
      await store.query('insert into notes values (?1 || hex(zeroblob(500)))', [i], false)
    await store.commit()
  })
  const written = await page.evaluate(async () => {
    let bytes = 0
    // Every put in this page now passes through the proxy, which adds up the length of byte arrays
    // and then calls the real method on the same object store. Other values aren't counted.
    const put = Reflect.get(IDBObjectStore.prototype, 'put') as () => unknown
    IDBObjectStore.prototype.put = new Proxy(put, {
      apply(target, store, args: unknown[]) {
        if (args[0] instanceof Uint8Array) bytes += args[0].length
        return Reflect.apply(target, store, args)
      },
    }) as IDBObjectStore['put']
    await store.query("update notes set text = 'changed' where rowid = 500", [], false)
    return bytes
  })
  // Without this lower bound the limit would also hold if the proxy had seen no bytes at all.
  expect(written).toBeGreaterThan(0)
  expect(written).toBeLessThanOrEqual(2 * PIECE)
  await page.evaluate(() => kit.storeAsWhole())
  const later = await openTab(context)
  const texts = (await read(later)) as string[]
  // The rows come in the order of their insertion, so rowid 500 is found at index 499.
  expect([texts.length, texts[499]]).toEqual([1000, 'changed'])
  await write(later, 'new')
  expect(await read(await openTab(context))).toHaveLength(1001)
  await context.close()
})

// A phone that works on without a network: what its user changes there arrives later, once, and he is told what others did.

import type pg from 'pg'
import type { Browser, BrowserContext, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../support/browser'
import { startTestHost } from '../support/host'
import type { TestHost } from '../support/host'
import { logIn, openSampleDatabase } from '../support/sampleShops'

/** Milliseconds after which a press no longer counts as the second half of a double one. */
const PAUSE = 1000

/**
 * The sql client is the tests' own connection to the host's database. With it they look past the
 * app at what is stored, and change it behind the app's back.
 */
let server: TestHost
let browser: Browser
let sql: pg.Client

beforeAll(async () => {
  server = await startTestHost()
  sql = await openSampleDatabase(server.database.url)
  browser = await launchBrowser()
})

afterAll(async () => {
  await browser.close()
  await sql.end()
  await server.stop()
})

/**
 * Takes a context because the network switch, the service worker and the stored data belong to it
 * and outlive a single page. It returns only when all shops are on the phone and the user is
 * logged in; the network can be cut after that.
 */
async function openPocket(context: BrowserContext): Promise<Page> {
  const page = await context.newPage()
  await page.goto(server.origin)
  await page.getByRole('button', { name: 'Tasca' }).click()
  await page.getByText('Tutti i negozi sono in tasca.').waitFor()
  await logIn(page)
  return page
}

async function openWithoutNetwork(context: BrowserContext, page: Page): Promise<void> {
  // Without an active service worker nothing could answer the reload once the network is gone, so
  // this wait has to come before setOffline.
  await page.evaluate(async () => {
    await navigator.serviceWorker.ready
  })
  await context.setOffline(true)
  await page.reload()
  await page.getByRole('button', { name: 'Tasca' }).click()
  await page.getByText('Senza rete. Tutti i negozi sono in tasca.').waitFor()
}

/**
 * Expects the old name as a button in the list. The first press is repeated until the title's
 * field holds that name, so the new one can't be written over another shop.
 */
async function rename(page: Page, from: string, to: string): Promise<void> {
  const title = page.getByTitle('Nome del negozio scelto')
  await press(page, from, async () => (await title.inputValue()) === from)
  await title.fill(to)
  await title.press('Tab')
  await press(page, 'Salva', () => page.getByText(`Salvato: ${to}`, { exact: true }).isVisible())
}

/** Where the page has just changed it takes no presses. People press again then, if the button is still there. */
async function press(page: Page, name: string, isDone: () => Promise<boolean>): Promise<void> {
  const button = page.getByRole('button', { name, exact: true })
  // Asks first whether the work is done, so a later round doesn't press again after a success that
  // was slow to show. A click that fails, for instance because the button has just vanished, is
  // ignored: the next round decides.
  const attempt = async (): Promise<boolean> => {
    if (await isDone()) return true
    if (await button.isVisible()) await button.click({ timeout: 5 * PAUSE }).catch(() => undefined)
    await page.waitForTimeout(PAUSE)
    return isDone()
  }
  await expect.poll(attempt).toBe(true)
}

test('whoever signs out without a network takes his changes out of sight, and finds them when he is back', async () => {
  const context = await browser.newContext({ locale: 'it-IT', viewport: { width: 400, height: 800 } })
  const page = await openPocket(context)
  await openWithoutNetwork(context, page)
  // The icons of any widget are there, too.
  expect(await page.evaluate(async () => (await fetch('/client/ionic/ionicons.woff2')).ok)).toBe(true)
  // So are what takes pictures, and widgets of other screens.
  const kept = await page.evaluate(async () => {
    // Takes the first cache and lists the addresses kept there. The scripts carry a changing part
    // in their names, so the check below goes by the beginning of each name.
    const [name] = await caches.keys()
    return (await (await caches.open(name!)).keys()).map(({ url }) => url)
  })
  expect(kept.filter((url) => /(laterPlugins|camera|others|padLibrary)-\w+\.js$/.test(url))).toHaveLength(4)
  // The database works beside the page, also now.
  expect(page.workers()).toHaveLength(1)
  await rename(page, 'Bar Bianchi', 'Bar Azzurro')
  await press(page, 'Esci', () => page.getByText('Le tue modifiche ti aspettano.').isVisible())
  // The old name has to be back before the new one is looked for, since a count taken too early
  // would prove nothing.
  await page.getByRole('button', { name: 'Bar Bianchi' }).waitFor()
  expect(await page.getByText('Bar Azzurro').count()).toBe(0)
  await page.getByText('Senza rete. Tutti i negozi sono in tasca.', { exact: true }).waitFor()

  await context.setOffline(false)
  await page.getByText('In rete.').waitFor()
  await logIn(page)
  await page.getByRole('button', { name: 'Bar Azzurro' }).waitFor()
  // A select without columns still gives one row for each match, so rowCount tells how many shops
  // have the name.
  const isStored = async (): Promise<number | null> =>
    (await sql.query(`select from shop where title = 'Bar Azzurro'`)).rowCount
  await expect.poll(isStored).toBe(1)
  // Both tests use one database, and the next one starts by looking for 'Bar Bianchi'.
  await sql.query(`update shop set title = 'Bar Bianchi' where title = 'Bar Azzurro'`)
  await context.close()
})

test('shops are read and renamed without a network, and all of it arrives once there is one', async () => {
  const viewport = { width: 400, height: 800 }
  const contexts = await Promise.all([0, 1].map(() => browser.newContext({ locale: 'it-IT', viewport })))
  const [phone, other] = contexts as [BrowserContext, BrowserContext]
  let page = await openPocket(phone)
  await openWithoutNetwork(phone, page)
  await page.locator('.list li').nth(19).waitFor()
  await rename(page, 'Bar Bianchi', 'Bar Antico')
  await rename(page, 'Bar Conti', 'Bar Stazione')
  // There is such a shop, but the phone doesn't ask.
  await rename(page, 'Bar Neri', 'Fioreria Rossi')
  await page.getByText('3 modifiche aspettano la rete.').waitFor()
  // The three changes now exist only in what the context has stored. The page opened later has to
  // find them there.
  await page.close()

  const inTown = await openPocket(other)
  // Two kinds of change from the other phone: 'Bar Conti' was also renamed offline and makes a
  // conflict, while 'Fioreria Conti' was not and simply has to arrive.
  await rename(inTown, 'Bar Conti', 'Bar Sport')
  await rename(inTown, 'Fioreria Conti', 'Fioreria Margherita')

  page = await phone.newPage()
  await page.goto(server.origin)
  await page.getByRole('button', { name: 'Tasca' }).click()
  // The phone is still offline here, so this name can only come from its own store.
  await page.getByRole('button', { name: 'Bar Stazione' }).waitFor()
  await phone.setOffline(false)
  await page.getByText('In rete. Tutti i negozi sono in tasca.', { exact: true }).waitFor()
  await page
    .getByText('«Fioreria Rossi» non è stato salvato: C’è già un negozio di nome Fioreria Rossi')
    .waitFor()
  // In a conflict the change that arrives later stays, here 'Bar Stazione', and its author is told
  // what it replaced.
  await page.getByText('Mentre scrivevi «Bar Stazione», altri avevano scritto «Bar Sport».').waitFor()
  const names = ['Bar Antico', 'Bar Neri', 'Bar Stazione', 'Fioreria Margherita', 'Fioreria Rossi']
  for (const view of [page, inTown])
    for (const name of names) await view.getByRole('button', { name, exact: true }).waitFor()
  // The outer array is the list of parameters, the inner one the value of $1. It also asks for the
  // three names that must have vanished, so a leftover would show in the result. 'Bar Neri' is
  // expected, as its renaming was refused.
  const asked = [[...names, 'Bar Sport', 'Bar Conti', 'Fioreria Conti']]
  const { rows } = await sql.query<{ title: string }>('select title from shop where title = any($1)', asked)
  expect(rows.map(({ title }) => title).toSorted()).toEqual(names)

  // The name is still taken, so trying again brings a second refusal.
  await press(page, 'Riprova', () =>
    page.getByText('C’è già un negozio', { exact: false }).nth(1).isVisible(),
  )
  // Frees the name, so that the same waiting change can go through at the next try.
  await sql.query(`update shop set title = 'Fioreria Gialla' where title = 'Fioreria Rossi'`)
  await press(page, 'Riprova', () => page.getByText('Salvato: Fioreria Rossi').isVisible())
  await page.getByText('non è stato salvato').waitFor({ state: 'detached' })
  expect((await sql.query(`select from shop where title = 'Fioreria Rossi'`)).rowCount).toBe(1)
})

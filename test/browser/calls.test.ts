// A customer calls a shop. Both have phones of their own, which different hosts serve.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { launchBrowser } from '../support/browser'
import { startTestHost } from '../support/host'
import type { TestHost } from '../support/host'
import { openSampleDatabase } from '../support/sampleShops'

const SHOP = 'Pizzeria Bianchi'

let hosts: TestHost[]
let browser: Browser

beforeAll(async () => {
  const first = await startTestHost({ workers: 1 })
  // Whoever comes before the shops sees none.
  await (await openSampleDatabase(first.database.url)).end()
  const database = { ...first.database, drop: () => Promise.resolve() }
  hosts = [first, await startTestHost({ workers: 1, database })]
  // A played camera and microphone, which nobody has to allow.
  browser = await launchBrowser('--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream')
})

afterAll(async () => {
  await browser.close()
  for (const host of hosts.toReversed()) await host.stop()
})

/** Each new name registers. */
async function openPhone(host: TestHost, name: string, press = 'Registrati'): Promise<Page> {
  const context = await browser.newContext()
  onTestFinished(() => context.close())
  const page = await context.newPage()
  await page.goto(host.origin)
  await page.getByRole('button', { name: 'Telefono' }).click()
  await page.getByTitle('Nome utente').fill(name)
  await page.getByTitle('Parola segreta').fill(`password of ${name}`)
  await page.getByRole('button', { name: press, exact: true }).click()
  await page.getByText('Chi vuoi chiamare?').waitFor()
  return page
}

async function serve(page: Page): Promise<Page> {
  await page
    .getByRole('listitem')
    .filter({ hasText: SHOP })
    .getByRole('button', { name: 'Rispondo io' })
    .click()
  await page.getByText(`${SHOP}: i clienti ti possono chiamare`).waitFor()
  return page
}

async function expectPictures(...pages: Page[]): Promise<void> {
  for (const page of pages)
    await expect
      .poll(() =>
        page
          .locator('.call__remote')
          .evaluate(
            (video) => (video as HTMLVideoElement).videoWidth > 0 && !(video as HTMLVideoElement).paused,
          ),
      )
      .toBe(true)
}

test('a customer and a shop on two hosts see each other, until one closes the page', async () => {
  const [customer, shop, till] = [
    await openPhone(hosts[0]!, 'carla'),
    await serve(await openPhone(hosts[1]!, 'gino')),
    await serve(await openPhone(hosts[0]!, 'gino', 'Entra')),
  ]
  await customer.getByRole('button', { name: SHOP }).click()
  await till.getByText('Un cliente ti chiama').waitFor()
  await shop.getByRole('button', { name: 'Rispondi' }).click()
  // The shop's other phone stops ringing.
  await till.getByText('La chiamata è finita').waitFor()
  await expectPictures(customer, shop)
  // The shop's browser would notice the lost connection after some 15 seconds. So the page itself has to say that it closes.
  await shop.evaluate(() =>
    Object.defineProperty(RTCPeerConnection.prototype, 'connectionState', { value: 'connected' }),
  )
  await customer.close()
  await shop.getByText('La chiamata è finita').waitFor()
})

// Whoever runs the server sees what happened there, whichever app it serves.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { launchBrowser } from '../support/browser'
import { PATIENCE } from '../support/patience'
import { startTestHost } from '../support/host'
import type { TestHost } from '../support/host'

let server: TestHost
let browser: Browser

beforeAll(async () => {
  server = await startTestHost({ app: 'test/bareApp', environment: { FEEDBACK: 'on' } })
  browser = await launchBrowser()
})
afterAll(async () => {
  await browser.close()
  await server.stop()
})

/**
 * The locale decides in which language the viewer speaks: with "en-GB" a test looks for "Refresh",
 * with the default for "Segnalazioni".
 */
async function newPage(locale = 'it-IT'): Promise<Page> {
  const context = await browser.newContext({ locale })
  onTestFinished(() => context.close())
  return context.newPage()
}

test('the link in the log shows who was there, and why something has failed', async () => {
  const visitor = await newPage()
  await visitor.goto(server.origin)
  await visitor.getByText('Take one').click()
  const viewer = await newPage('en-GB')
  await viewer.goto(server.host.traceLink())
  // The trace may be written after the list was drawn, so every try refreshes the list before it
  // looks. The click gives up after a second, since a longer wait would spend the patience on one
  // old list.
  await vi.waitFor(async () => {
    await viewer.getByText('Refresh').click()
    await viewer.getByText('The shelf is empty').first().click({ timeout: 1000 })
  }, PATIENCE)
  await viewer.getByText('Store.fetch has failed').waitFor()
})

test('whoever runs the server reads what testers have told, and removes it', async () => {
  const body = JSON.stringify({
    op: 'addticket',
    authorname: 'Bea',
    description: '<b>Lo scaffale</b> è vuoto',
  })
  // A function, because the same ticket is sent once here and eleven times further down.
  const tell = (): Promise<Response> =>
    fetch(`${server.origin}/?mode=rest&msgType=feedback`, { method: 'POST', body })
  await tell()
  const viewer = await newPage()
  await viewer.goto(server.host.traceLink())
  await viewer.getByText('Segnalazioni').click()
  await viewer.getByText('<b>Lo scaffale</b> è vuoto').waitFor()
  await viewer.getByText('Elimina').click()
  await viewer.getByText('Ok').click()
  await viewer.getByText('Nessuna segnalazione').waitFor()
  await viewer.getByText('‹ Elenco').click()
  await viewer.getByText('Ultimo problema').waitFor()

  // The cloud gives ten at a time.
  await Promise.all(Array.from({ length: 11 }, tell))
  // Eleven tickets don't fit into one portion of ten, so the list has to fetch more than once to
  // be complete.
  await viewer.getByText('Segnalazioni').click()
  // The pattern is tied to the beginning, as "11. Bea" contains "1. Bea", too.
  await viewer.getByText(/^1\. Bea/).waitFor()
})

test('the link opens the viewer anew in the same tab, and a lost process leaves it there', async () => {
  const page = await newPage()
  await page.goto(server.host.traceLink())
  await page.getByText('Ultimo problema').waitFor()
  // The link carries its key behind a "#". The comparison is with the whole address, so it also
  // shows that the key has gone from there.
  expect(page.url()).toBe(`${server.origin}/client/index.html`)
  // Listening starts before the processes are killed, or the page could have come back unnoticed.
  const comesBack = page.waitForEvent('framenavigated')
  for (const process_ of await server.processes()) process.kill(process_, 'SIGKILL')
  await comesBack
  await page.getByText('Ultimo problema').waitFor()

  // What is typed here would still be there if the link had left the page as it was. The empty
  // field at the end shows a new start.
  await page.getByPlaceholder('Nome utente').fill('ada')
  await page.goto(server.host.traceLink())
  await page.getByPlaceholder('Nome utente').waitFor()
  expect(await page.getByPlaceholder('Nome utente').inputValue()).toBe('')
})

test('an old link, and a changed one, open nothing', async () => {
  const page = await newPage()
  // A link is an address, "#", the time until which it holds, "." and a seal. Taking it apart like
  // this works only while the address itself has neither "#" nor ".". It is made before the clock
  // is replaced.
  const [address, until, seal] = server.host.traceLink().split(/#|\./) as [string, string, string]
  vi.spyOn(Date, 'now').mockReturnValue(Number(until))
  onTestFinished(() => void vi.restoreAllMocks())
  // With an end of 1000 the clock stands at 1000, so the genuine key has just run out. The key
  // with 1001 would still be in time, and only its seal, made for 1000, gives it away. The last
  // one is empty.
  for (const key of [`${until}.${seal}`, `${Number(until) + 1}.${seal}`, '']) {
    // A change behind the "#" alone doesn't load a page again, so each key starts from a blank
    // one.
    await page.goto('about:blank')
    await page.goto(`${address}#${key}`)
    await page.getByText('no longer valid').waitFor()
  }
})

// Whoever runs the server reads what happened in the town's sessions. Nobody else does.

import type { Browser, Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { FS } from '../../runtime/fs/fs'
import { NodeDriver } from '../../runtime/fs/node/nodeDriver'
import { traceAddressOf } from '../../runtime/trace/days'
import { findSessions } from '../../runtime/trace/reading'
import type { FoundSession } from '../../runtime/trace/reading'
import { LAUNCHER } from '../../app/served/town/tenant'
import { Ordine } from '../../app/data/orders/ordine'
import { readOrderChoices } from '../../app/data/orders/checkout/orderRequest'
import { openPhone } from '../storm/phone'
import { installTown } from '../support/borgochiaro'
import { launchBrowser } from '../support/browser'
import { PATIENCE } from '../support/patience'
import { startRelay } from '../support/relay'
import { startTestHost } from '../support/host'
import type { TestHost } from '../support/host'

/**
 * The phone's login is rejected with this text, and the trace of its session has the same text as
 * its problem, so one constant serves both checks.
 */
const REFUSAL = 'Utente non trovato'

let server: TestHost
let browser: Browser

beforeAll(async () => {
  server = await startTestHost({
    app: 'app',
    install: installTown,
    environment: { LAUNCHER_ID: LAUNCHER },
  })
  browser = await launchBrowser()
})
afterAll(async () => {
  await browser.close()
  await server.stop()
})

/**
 * Each page has a context of its own, so no cookie passes from one test to another. The cookies
 * are set before the page exists and go along with its first request. It can be called only while
 * a test runs, because the context is closed when that test finishes.
 */
async function newPage(cookies: Record<string, string> = {}): Promise<Page> {
  const context = await browser.newContext({ locale: 'it-IT' })
  onTestFinished(() => context.close())
  await context.addCookies(
    Object.entries(cookies).map(([name, value]) => ({ name, value, url: server.origin })),
  )
  return context.newPage()
}

/** The first session of this kind, as soon as its trace is written. */
function traced(isWanted: (session: FoundSession) => boolean): Promise<FoundSession> {
  // This reads the files in the server's own folder, without the viewer, so a test knows that a
  // trace is there before it looks for it on the screen.
  const files = new FS(new NodeDriver({ rootPath: server.appFolder, publicUrl: '' }))
  // As long as no session fits, "find" gives undefined and the search is repeated. The end of the
  // period is taken anew each time, so sessions that began after the first try are found, too.
  return vi.waitUntil(
    async () => (await findSessions(files, new Date(0), new Date())).find(isWanted),
    PATIENCE,
  )
}

/**
 * Turns waiting into an answer: true as soon as the text is visible, false if that takes longer
 * than two seconds. A test that expects false therefore always spends the two seconds.
 */
function comes(text: Locator): Promise<boolean> {
  return text.waitFor({ timeout: 2000 }).then(
    () => true,
    () => false,
  )
}

test('the link in the log shows the sessions, and what happened in one of them', async () => {
  await expect(openPhone(server.origin, 'nessuno')).rejects.toThrow(REFUSAL)
  const session = await traced(({ problem }) => problem === REFUSAL)
  const viewer = await newPage()
  await viewer.goto(server.host.traceLink())
  // On a busy machine the phone may have asked twice.
  await viewer.getByText(REFUSAL).first().click()
  await viewer.getByText('Utente.accedi').first().waitFor()

  await viewer.goto(server.host.traceLink(traceAddressOf(session)))
  await viewer.getByText('Utente.accedi').first().waitFor()
})

test('the viewer says what has become of the order of a customer who has lost his line', async () => {
  // The phone reaches the server through the relay alone. Closing the relay cuts the line while
  // the server runs on.
  const relay = await startRelay(() => server.host.port)
  const phone = await openPhone(`http://127.0.0.1:${relay.port}`, 'ada')
  await Ordine.calcolaTotali(phone, readOrderChoices({}))
  await relay.close()
  phone.sync!.enabled = false
  // The viewer is opened only when the end of the session has been written, because what it says
  // about the order is read from a finished session.
  await traced(({ sessionName, end }) => sessionName === 'ada' && end !== undefined)
  const viewer = await newPage()
  await viewer.goto(server.host.traceLink())
  await viewer.getByText('ada', { exact: true }).first().click()
  await viewer.getByText('non è arrivato nessun ordine').waitFor()
  await viewer.getByText('‹ Elenco').click()
  // The filter takes ada's session off the list, so a lost line by itself doesn't count as a
  // problem.
  await viewer.getByText('Solo problemi').click()
  await viewer.getByText('ada', { exact: true }).first().waitFor({ state: 'hidden' })
})

test('a visitor who opens the viewer by its name reads nothing', async () => {
  const state = [
    { name: 'Home', options: [] },
    { name: 'NorbexLibrary.Debug', options: [] },
  ]
  // JSON has quotes and commas, which a cookie's value may not contain, hence the encoding.
  const vykScreens = encodeURIComponent(JSON.stringify({ user: null, state }))
  const page = await newPage({ vykScreens })
  await page.goto(`${server.origin}/BE`)
  // Once this is there the page has been drawn, and the missing text below isn't just a page that
  // is still loading.
  await page.getByText('Pizzerie').first().waitFor()
  expect(await comes(page.getByText('Debug'))).toBe(false)
})

// The sample's buttons for what the cloud can do besides data.

import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { googleSettings, GoogleService, SAMPLE_ACCOUNT } from '../../tools/standIns/google'
import { CONNECTOR_KEY_FILE, prepareStore, SAMPLE_CONNECTOR } from '../../tools/sampleConnector'
import { launchBrowser } from '../support/browser'
import { startTestHost } from '../support/host'
import type { TestHost } from '../support/host'
import { startProgram } from '../support/program'
import type { Program } from '../support/program'
import { startRedis } from '../support/redis'

const CONNECTOR_KEY = 'the-key-of-the-store-in-tests'

let folder: string
let store: Program
let google: GoogleService
let redis: Program
let server: TestHost
let browser: Browser
let page: Page

beforeAll(async () => {
  google = await new GoogleService(SAMPLE_ACCOUNT).start()
  redis = await startRedis()
  server = await startTestHost({
    environment: {
      ...googleSettings(google),
      CONNECTOR_KEYS: `${SAMPLE_CONNECTOR}:${CONNECTOR_KEY}`,
    },
  })
  folder = await mkdtemp(join(tmpdir(), 'store-'))
  await writeFile(join(folder, 'database-url'), server.database.url)
  await writeFile(join(folder, CONNECTOR_KEY_FILE), CONNECTOR_KEY)
  const configuration = await prepareStore(folder, server.origin)
  store = startProgram(process.execPath, ['--import', 'tsx', 'connector/main.ts', configuration])
  await store.says(/(Joined)/)
  browser = await launchBrowser()
  page = await browser.newPage()
  await page.goto(server.origin)
  await page.getByRole('button', { name: 'Servizi' }).click()
})
afterAll(async () => {
  await browser.close()
  await store.stop()
  await server.stop()
  await rm(folder, { recursive: true })
  await google.stop()
  await redis.stop()
  delete process.env.REDIS_PORT
})

test.each([
  ['Stampa lo scontrino', 'Lo scontrino è pronto', 'application/pdf'],
  ['Rimpicciolisci la foto', 'Più piccola e girata: 75 × 150', ''],
  ['Fai un codice QR', 'Il codice dell’ordine', ''],
  ['Parla alla cucina', 'La cucina ha sentito: due margherite', ''],
  ['Compila un documento', 'Manca solo il tuo consenso', 'text/html'],
  ['Rispondi alla posta', 'Risposto a «Siete aperti?»', ''],
  ['Guarda in magazzino', 'Farina: 120\nMozzarella: 34\nPomodori: 58', 'text/plain'],
  ['Scrivi nel diario', 'Righe nel diario: 1', ''],
])('%s', async (button, outcome, type) => {
  const press = (): Promise<void> => page.getByRole('button', { name: button }).click()
  await press()
  const hear = async (): Promise<string> => {
    const text = await page.locator('section.card p').innerText()
    // A process that has no time to answer on a busy machine is started again. People press once more then.
    if (text.includes('interrupted')) await press()
    return text
  }
  await expect.poll(hear, { interval: 1000 }).toBe(outcome)
  if (!type) return
  const address = await page.getByRole('link', { name: 'Apri' }).getAttribute('href')
  expect((await fetch(address!)).headers.get('content-type')).toContain(type)
})

test.each(['/', '/BE'])(
  'a document is filled for whoever agrees in the browser in which he has asked, at %s',
  async (path) => {
    await page.goto(server.origin + path)
    await page.getByRole('button', { name: 'Servizi' }).click()
    await page.getByRole('button', { name: 'Compila un documento' }).click()
    const link = page.getByRole('link', { name: 'Apri' })
    await link.waitFor()
    const agree = async (tab: Page): Promise<string> => {
      await tab.getByText('Consenti').click()
      await tab.waitForURL(/gauth/)
      return tab.innerText('body')
    }
    const stranger = await browser.newPage()
    await stranger.goto((await link.getAttribute('href'))!)
    expect(await agree(stranger)).toContain('no question that this browser')
    const [own] = await Promise.all([page.waitForEvent('popup'), link.click()])
    expect(await agree(own)).toBe('Il documento è compilato')
  },
)

test('whoever asks a store whose program was killed is told', async () => {
  await store.stop('SIGKILL')
  await page.getByRole('button', { name: 'Guarda in magazzino' }).click()
  await expect
    .poll(() => page.locator('section.card p').innerText())
    .toContain(`Cloud connector ${SAMPLE_CONNECTOR} is not connected`)
})

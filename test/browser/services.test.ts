// The sample's buttons for what the cloud can do besides data.

import { spawn } from 'node:child_process'
import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { createServer } from 'node:net'
import type { AddressInfo } from 'node:net'
import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { googleSettings, GoogleService, SAMPLE_ACCOUNT } from '../../tools/standIns/google'
import { LAUNCHER } from '../../tools/town/tenant'
import { installTown } from '../support/borgochiaro'
import { launchBrowser } from '../support/browser'
import { startTestHost } from '../support/host'
import type { TestHost } from '../support/host'

/** Milliseconds after which a tap is no more taken for an impatient second one. */
const TAP_APART = 1000

let google: GoogleService
let redis: ChildProcess
let server: TestHost
let browser: Browser
let page: Page

beforeAll(async () => {
  google = await new GoogleService(SAMPLE_ACCOUNT).start()
  const probe = createServer().listen(0)
  await once(probe, 'listening')
  const port = String((probe.address() as AddressInfo).port)
  await new Promise((done) => probe.close(done))
  redis = spawn('redis-server', ['--port', port, '--save', ''], { stdio: 'ignore' })
  process.env.REDIS_PORT = port
  server = await startTestHost({
    install: installTown,
    environment: { ...googleSettings(google), LAUNCHER_ID: LAUNCHER },
  })
  browser = await launchBrowser()
  page = await browser.newPage()
  await page.goto(server.origin)
  await page.getByRole('button', { name: 'Servizi' }).click()
})
afterAll(async () => {
  await browser.close()
  await server.stop()
  await google.stop()
  redis.kill()
  delete process.env.REDIS_PORT
})

test.each([
  ['Stampa lo scontrino', 'Lo scontrino è pronto', 'application/pdf'],
  ['Rimpicciolisci la foto', 'Più piccola e girata: 75 × 150', ''],
  ['Fai un codice QR', 'Il codice dell’ordine', ''],
  ['Parla alla cucina', 'La cucina ha sentito: due margherite', ''],
  ['Compila un documento', 'Il documento è compilato', 'text/plain'],
  ['Rispondi alla posta', 'Risposto a «Siete aperti?»', ''],
])('%s', async (button, outcome, type) => {
  await page.waitForTimeout(TAP_APART)
  await page.getByRole('button', { name: button }).click()
  await expect.poll(() => page.locator('section.card p').innerText()).toBe(outcome)
  if (!type) return
  const address = await page.getByText('Apri il file').getAttribute('href')
  expect((await fetch(address!)).headers.get('content-type')).toContain(type)
})

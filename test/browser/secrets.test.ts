// The keys of the services outside stay in the server's own processes and in the database.

import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import pg from 'pg'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test, vi } from 'vitest'
import { definition } from '../../app/tables/definition'
import { secretColumns } from '../../app/tables/secretColumns'
import { LAUNCHER } from '../../app/served/town/tenant'
import { installTown } from '../support/borgochiaro'
import { launchBrowser } from '../support/browser'
import { openHome } from '../support/homeScreen'
import { startTestHost } from '../support/host'

const KEYS = [
  'STRIPE_KEY',
  'SENDGRID_KEY',
  'APN_KEY',
  'FCM_KEY',
  'TRANSLATE_KEY',
  'FACEBOOK_SECRET',
  'CIPHER_KEY',
]
const PLANTED = 'planted'

/** Those of the town, which lie in its database. */
async function plantKeys(databaseUrl: string): Promise<void> {
  await installTown(databaseUrl)
  const client = new pg.Client(databaseUrl)
  await client.connect()
  for (const [table, columns] of secretColumns)
    for (const { name, datatype } of definition.tables.find(({ name }) => name === table)!.fields)
      if (columns.has(name) && datatype === 'vc')
        await client.query(`update "${table}" set "${name}" = '${PLANTED}-${name}'`)
  await client.end()
}

/** All that reaches the page, and what it sends. */
function recordTraffic(page: Page, traffic: string[]): void {
  page.on('websocket', (socket) => {
    socket.on('framereceived', ({ payload }) => traffic.push(String(payload)))
    socket.on('framesent', ({ payload }) => traffic.push(String(payload)))
  })
  page.on('response', (response) => {
    response.text().then(
      (text) => traffic.push(text, JSON.stringify(response.headers())),
      // Redirections have no text.
      () => undefined,
    )
  })
}

const APPS = [
  { name: 'the sample app', app: undefined, install: undefined, open: openSampleApp },
  { name: 'the app', app: 'app', install: plantKeys, open: openHome },
]

async function openSampleApp(page: Page, address: string): Promise<void> {
  await page.goto(address)
  await page.getByText('Buongiorno!').waitFor()
}

test.each(APPS)(
  'planted keys reach no page, no public file and no log of $name',
  async ({ app, install, open }) => {
    const written = [vi.spyOn(console, 'log'), vi.spyOn(console, 'error')]
    const server = await startTestHost({
      workers: 1,
      app,
      install,
      environment: {
        LAUNCHER_ID: LAUNCHER,
        MAPS_KEY: 'public-key',
        ...Object.fromEntries(KEYS.map((name) => [name, `${PLANTED}-${name}`])),
        FCM_KEY: JSON.stringify({
          project_id: 'town',
          client_email: 'push@town.test',
          private_key: `${PLANTED}-FCM_KEY`,
          token_uri: 'https://token.test',
        }),
      },
    })
    onTestFinished(() => server.stop())
    const browser = await launchBrowser()
    onTestFinished(() => browser.close())
    const traffic: string[] = []
    for (const address of ['/', '/BE']) {
      const page = await browser.newPage({ locale: 'it-IT' })
      recordTraffic(page, traffic)
      await open(page, server.origin + address)
    }
    await expect.poll(() => traffic.length).toBeGreaterThan(10)
    await expect.poll(() => traffic.join('\n')).toContain('public-key')
    expect(traffic.filter((text) => text.includes(PLANTED))).toEqual([])
    expect(JSON.stringify(written.map(({ mock }) => mock.calls))).not.toContain(PLANTED)
    const files = await readdir(server.appFolder, { recursive: true, withFileTypes: true })
    for (const file of files.filter((entry) => entry.isFile()))
      expect(await readFile(join(file.parentPath, file.name), 'utf8'), file.name).not.toContain(PLANTED)
  },
)

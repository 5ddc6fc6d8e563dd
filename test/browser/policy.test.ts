// What runs in the app's page: its own scripts and those of the services that it shows, and nothing that a stranger has put
// there.

import { writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import type { Browser } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Client } from '../../client/client'
import { launchBrowser } from '../support/browser'
import { startTestHost } from '../support/host'
import type { TestHost } from '../support/host'

declare global {
  interface Window {
    Client: Client
    ran: string[]
  }
}

let others: Server
let server: TestHost
let browser: Browser
/** Sites that answer with a script. Each address of this machine is another one. */
let sites: Record<'cards' | 'maps' | 'social' | 'stranger', string>

beforeAll(async () => {
  others = createServer((request, response) => {
    response.setHeader('content-type', 'text/javascript').end(`ran.push('${request.headers.host}')`)
  })
  await new Promise<void>((resolve) => others.listen(0, '0.0.0.0', resolve))
  const { port } = others.address() as AddressInfo
  const site = (n: number): string => `http://127.0.0.${n}:${port}/script.js`
  sites = { cards: site(2), maps: site(3), social: site(4), stranger: site(5) }
  server = await startTestHost({
    environment: {
      STRIPE_SCRIPT_URL: sites.cards,
      MAPS_SCRIPT_URL: sites.maps,
      FACEBOOK_SCRIPT_URL: sites.social,
      FACEBOOK_SECRET: 'app-secret',
    },
  })
  browser = await launchBrowser()
})

afterAll(async () => {
  await browser.close()
  await server.stop()
  others.close()
})

test.each(['/', '/BE'])(
  'at %s the services run, and what strangers have put there does not',
  async (path) => {
    await writeFile(join(server.appFolder, 'files/uploaded.js'), `ran.push('uploaded')`)
    const page = await browser.newPage({ locale: 'it-IT' })
    const blocked: string[] = []
    page.on(
      'console',
      (message) => message.text().includes('Content Security') && blocked.push(message.text()),
    )
    await page.goto(server.origin + path)
    await page.getByText('Buongiorno!').waitFor()
    expect(blocked).toEqual([])

    const uploaded = `${server.origin}/app/files/uploaded.js`
    const ran = await page.evaluate(
      async (scripts) => {
        window.ran = []
        document.body.insertAdjacentHTML('beforeend', `<img src="x:" onerror="ran.push('attribute')">`)
        document.body.append(Object.assign(document.createElement('script'), { text: `ran.push('inline')` }))
        await Promise.allSettled(scripts.map((address) => window.Client.mainFrame.loadScript(address)))
        return window.ran
      },
      [uploaded, ...Object.values(sites)],
    )
    const hosts = [sites.cards, sites.maps, sites.social].map((address) => new URL(address).host)
    expect(ran.toSorted()).toEqual(hosts)
    await page.close()
  },
)

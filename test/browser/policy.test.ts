// What runs in the app's page: its own scripts and those of the services that it shows, and nothing that a stranger has put
// there.

import { readdir, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import type { Client } from '../../client/client'
import { ENGINES } from '../support/engines/engines'
import { startTestHost } from '../support/host'
import type { TestHost } from '../support/host'
import { PATIENCE } from '../support/patience'

/**
 * Loads scripts into the app's page from several sites and in several ways, and checks which of
 * them ran. Each script adds its own name to `window.ran`, so this list is the whole evidence. One
 * small server plays all the other sites under different loopback addresses, and the settings of
 * the tested server name all of these but the stranger. The last test asks for each HTML page that
 * was built and looks at its policy header.
 */
declare global {
  interface Window {
    Client: Client
    ran: string[]
  }
}

let others: Server
let server: TestHost
/** Sites that answer with a script. Each address of this machine is another one. */
let sites: Record<'cards' | 'maps' | 'social' | 'partner' | 'stranger', string>

beforeAll(async () => {
  others = createServer((request, response) => {
    // The script reports the host under which it was asked for, so one server can tell the sites
    // apart in the page.
    response.setHeader('content-type', 'text/javascript').end(`ran.push('${request.headers.host}')`)
  })
  // Listening on all interfaces lets each loopback address reach this server, and port 0 picks a
  // free one.
  await new Promise<void>((resolve) => others.listen(0, '0.0.0.0', resolve))
  const { port } = others.address() as AddressInfo
  // The port is the same for all, but another address makes another origin, and a policy judges by
  // origin.
  const site = (n: number): string => `http://127.0.0.${n}:${port}/script.js`
  sites = { cards: site(2), maps: site(3), social: site(4), partner: site(5), stranger: site(6) }
  server = await startTestHost({
    environment: {
      STRIPE_SCRIPT_URL: sites.cards,
      MAPS_SCRIPT_URL: sites.maps,
      FACEBOOK_SCRIPT_URL: sites.social,
      FACEBOOK_SECRET: 'app-secret',
      SCRIPT_ORIGINS: new URL(sites.partner).origin,
    },
  })
})

afterAll(async () => {
  await server.stop()
  others.close()
})

const PAGES = Object.entries(ENGINES).flatMap(([name, open]) =>
  ['/', '/BE'].map((path) => ({ name, path, open })),
)

test.each(PAGES)(
  '$name at $path: services run, and what strangers have put there does not',
  async ({ path, open }) => {
    // This file comes from the app's own origin, so a policy that trusts the whole origin would
    // let it run.
    await writeFile(join(server.appFolder, 'files/uploaded.js'), `ran.push('uploaded')`)
    const page = await open({ width: 390, height: 844 })
    onTestFinished(() => page.close())
    await page.go(server.origin + path)
    await expect
      .poll(() => page.run(() => document.body.innerText), { timeout: PATIENCE })
      .toContain('Buongiorno!')

    const uploaded = `${server.origin}/app/files/uploaded.js`
    const ran = await page.run(
      async (scripts) => {
        window.ran = []
        // The image's address can't be loaded, so its `onerror` would run if the policy allowed
        // code in attributes.
        document.body.insertAdjacentHTML('beforeend', `<img src="x:" onerror="ran.push('attribute')">`)
        document.body.append(Object.assign(document.createElement('script'), { text: `ran.push('inline')` }))
        // Blocked scripts may reject. `allSettled` waits for all of them, where `all` would stop
        // at the first refusal.
        await Promise.allSettled(scripts.map((address) => window.Client.mainFrame.loadScript(address)))
        return window.ran
      },
      [uploaded, ...Object.values(sites)],
    )
    const hosts = [sites.cards, sites.maps, sites.social, sites.partner].map(
      (address) => new URL(address).host,
    )
    // Scripts finish in any order, so the names are sorted. The expected hosts rise from 2 to 5 in
    // their last number and are sorted already. 'uploaded', 'inline', 'attribute' and the stranger
    // would each lengthen the list.
    expect(ran.toSorted()).toEqual(hosts)
  },
)

test('no page of ours is without a policy', async () => {
  const files = await readdir(join(server.appFolder, '../../dist/public'), { recursive: true })
  const pages = files.filter((name) => name.endsWith('.html'))
  // Guards the loop below: with a wrong folder or an empty build it would check hardly anything
  // and still pass.
  expect(pages).toContain('client/index.html')
  for (const path of ['', 'trace', ...pages]) {
    const { status, headers } = await fetch(`${server.origin}/${path}`)
    // The path is part of the comparison only so that a failure names the page.
    expect([path, status, headers.get('content-security-policy')]).toEqual([
      path,
      200,
      expect.stringMatching(/^script-src 'self'.*object-src 'none'/),
    ])
  }
})

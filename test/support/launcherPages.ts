// Serves the launcher with a small app, for tests that need neither a cloud nor the real app.

import { strToU8, zipSync } from 'fflate'
import { createHash } from 'node:crypto'
import { cp, mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Frame, Page } from 'playwright-core'
import type { AppConfig, LauncherConfiguration } from '../../common/launcher'
import { sendPublicFile } from '../../host/pages/publicFiles'
import { drawPublisherKey, signRecord } from '../../tools/phone/appPackage'
import type { AppPackage } from '../../tools/phone/appPackage'
import { sharedFolder } from './sharedFolder'

export interface LauncherPages {
  /** The launcher's page. */
  address: string
  /** The folder that is served. The launcher is in `shell/`. */
  folder: string
  /** Offers another version of the app. `change`: what becomes of its package on the way; null when it gets lost. */
  publish(
    version: string,
    options?: {
      page?: string
      signedBy?: string
      change?: (content: Uint8Array) => Uint8Array | null
      fields?: Partial<AppConfig>
    },
  ): Promise<AppConfig>
  close(): Promise<void>
}

/** Reports its start, keeps all messages of the launcher, and can call it. */
export const SMALL_APP = `<!doctype html><html><head></head><body>A small app<script>
  window.heard = []
  const waiting = new Map()
  addEventListener('message', ({ data }) => {
    heard.push(data)
    waiting.get(data.content?.cbId)?.(data.content)
  })
  window.call = (plugin, id, cnt) => new Promise((resolve) => {
    const cbId = String(waiting.size + 1)
    waiting.set(cbId, resolve)
    parent.postMessage({ obj: 'device-' + plugin, id, cnt, cbId }, '*')
  })
  parent.postMessage({ viewmsg: 'appStarted', params: { sid: 'S1' } }, '*')
</script></body></html>`

/** The private key of the small app's publisher. */
const KEY = 'key.pem'

async function buildSmallLauncher(folder: string): Promise<void> {
  const { buildLauncher } = await import('../../tools/phone/launcher')
  const key = drawPublisherKey()
  await buildLauncher(folder, { app: 'app', id: 'town', key }, packed(SMALL_APP))
  await writeFile(join(folder, KEY), key)
}

/** `changes`: of the launcher's configuration. */
export async function serveLauncher(changes: Partial<LauncherConfiguration> = {}): Promise<LauncherPages> {
  const folder = await mkdtemp(join(tmpdir(), 'launcher-'))
  const built = await sharedFolder('launcher', buildSmallLauncher)
  const key = await readFile(join(built, KEY), 'utf8')
  await cp(join(built, 'shell'), join(folder, 'shell'), { recursive: true })
  for (const part of ['client', 'resources']) await mkdir(join(folder, part))
  await writeFile(join(folder, 'resources/menu.txt'), 'pizza')
  await writeFile(join(folder, 'client/offlineLocal.html'), SMALL_APP)
  await writeFile(join(folder, 'client/configuration.json'), '{"syncServerUrl":"https://cloud.test"}')
  const file = join(folder, 'shell/configuration.json')
  const configuration = JSON.parse(await readFile(file, 'utf8')) as LauncherConfiguration
  await writeFile(file, JSON.stringify({ ...configuration, ...changes }))

  const server = await serveFolder(folder)
  return {
    address: `${server.origin}/shell/`,
    folder,
    async publish(version, { page = SMALL_APP, signedBy = key, change, fields } = {}) {
      const { content, digest } = packed(page)
      const record = {
        name: 'VYK',
        url: `${version}.zip`,
        version,
        // Later than that of the app that comes with the launcher.
        buildDate: `2100-01-0${version}`,
        root: true,
        digest,
        ...fields,
      }
      const signed = signRecord(record, signedBy)
      const documents = join(folder, 'shell')
      const sent = change ? change(content) : content
      if (sent) await writeFile(join(documents, `${version}.zip`), sent)
      await writeFile(join(documents, 'updates.json'), JSON.stringify([signed]))
      return signed
    },
    async close() {
      await server.close()
      await rm(folder, { recursive: true })
    },
  }
}

/** Serves the files of a folder, as a phone gives its pages to itself. `isLost`: whether a request gets no answer. */
export async function serveFolder(
  folder: string,
  isLost: (path: string) => boolean = () => false,
): Promise<{ origin: string; close(): Promise<unknown> }> {
  const folders = [{ prefix: '/', root: folder, headers: {} }]
  const server = createServer((request, response) => {
    const path = new URL(request.url!, 'http://localhost').pathname.replace(/\/$/, '/index.html')
    // On a connection that has brought something before, the browser would ask again by itself.
    response.shouldKeepAlive = false
    if (isLost(path)) {
      response.destroy()
      return
    }
    sendPublicFile(folders, request, response, path).then(
      (isSent) => isSent || response.writeHead(404).end(),
      () => response.destroy(),
    )
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  return {
    // Browsers have workers on "localhost" without a certificate.
    origin: `http://localhost:${(server.address() as AddressInfo).port}`,
    close() {
      server.closeAllConnections()
      return new Promise((resolve) => server.close(resolve))
    },
  }
}

function packed(page: string): AppPackage {
  const files = { client: { 'offlineLocal.html': strToU8(page), 'other.js': strToU8('//') } }
  // The same page gives the same package, as in real builds.
  const content = zipSync(files, { mtime: new Date(2000, 0) })
  return { content, digest: createHash('sha256').update(content).digest('hex') }
}

export interface SmallApp {
  heard: { id: string; obj?: string; content?: unknown }[]
  call(plugin: string, id: string, cnt: unknown): Promise<{ result?: unknown; error?: unknown }>
}

/** The small app in the launcher's page, as soon as it can call plugins. */
export async function smallAppIn(page: Page): Promise<Frame> {
  const app = (await (await page.waitForSelector('iframe')).contentFrame())!
  await app.waitForFunction(() => 'call' in window)
  return app
}

/** Lets the small app call a device plugin as soon as it can, and gives the launcher's answer. */
export async function callPlugin(
  app: Frame,
  plugin: string,
  method: string,
  cnt: object = {},
): Promise<unknown> {
  await app.waitForFunction(() => 'call' in window)
  const { cbId: _cbId, ...answer } = (await app.evaluate(
    (args) => (window as unknown as SmallApp).call(...args),
    [plugin, method, cnt] as const,
  )) as Record<string, unknown>
  return answer
}

/** All messages of the launcher that the small app has got for one plugin, "device-geolocation", by their names. */
export function heardBy(app: Frame, target: string): Promise<{ id: string; content: unknown }[]> {
  return app.evaluate(
    (obj) =>
      (window as unknown as SmallApp).heard
        .filter((message) => message.obj === obj)
        .map(({ id, content }) => ({ id, content })),
    target,
  )
}

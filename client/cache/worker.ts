// Keeps the app's files in the browser, so that it opens without a network, and from the home screen as quickly as with one.
// The page itself comes from the network where there is one: it shows today's first screen. The build writes the two lists below
// in front of this script. A new version fills a cache of its own beside the old one, and takes over when no page shows the
// old app any more.

import { within } from '../../common/within'

/** The name of this version's cache. */
declare const cacheName: string
/** The app's files, relative to this script. */
declare const precachingItems: readonly string[]

interface WorkerEvent extends Event {
  waitUntil(work: Promise<unknown>): void
}
interface InstallEvent extends WorkerEvent {
  /** Browsers that have it answer such requests without starting the worker. */
  addRoutes?(routes: readonly object[]): Promise<void>
}
interface RequestEvent extends WorkerEvent {
  readonly request: Request
  readonly preloadResponse: Promise<Response | undefined>
  respondWith(answer: Promise<Response>): void
}

/** The type library for pages doesn't know these parts of workers. */
interface CacheWorker {
  readonly location: Location
  readonly registration: ServiceWorkerRegistration
  addEventListener(type: 'install', run: (event: InstallEvent) => void): void
  addEventListener(type: 'activate', run: (event: WorkerEvent) => void): void
  addEventListener(type: 'fetch', run: (event: RequestEvent) => void): void
}
const worker = self as unknown as CacheWorker

/** It brings the home screen as it is at the moment. Whoever has no network sees it as it last was. */
const PAGE = absoluteUrl('./')
/** What the page must know of its cloud. */
const CONFIGURATION = absoluteUrl('client/configuration.json')
/** Whom an emptied storage has forgotten. */
const FORGOTTEN = absoluteUrl('client/kept')
/** Milliseconds after which a network that says nothing counts as none. */
const PATIENCE = 4000
const SERVER_ERROR = 500
const HASHED = /-[A-Z0-9]{8}\.\w+$/
/** Looks, symbols and letters keep their names when they change with the app. */
const LOOKS = /\.(css|svg|woff2?)$/

const kept = new Set(precachingItems.map(absoluteUrl))
/** The network had no page. Then what belongs to it isn't asked for there, either. */
let isPageStored = false

worker.addEventListener('install', (event) => {
  event.waitUntil(Promise.all([install(), event.addRoutes?.(ROUTES)]))
})

worker.addEventListener('activate', (event) => event.waitUntil(activate()))

worker.addEventListener('fetch', (event) => {
  const { method, mode, url } = event.request
  const address = url.replace(/[?#].*/, '')
  if (method !== 'GET') return
  if (mode === 'navigate' && address === PAGE) event.respondWith(fresh(event, PAGE))
  // The browser has asked for it already. Left alone, it would ask a second time, also for what can be done only once.
  else if (mode === 'navigate') event.respondWith(fromNetwork(event))
  else if (address === CONFIGURATION) event.respondWith(fresh(event, CONFIGURATION))
  else if (address === FORGOTTEN) event.respondWith(forgotten(event.request))
  else if (!kept.has(address)) return
  // The page may be newer than what is kept, and must not get the looks of the old one.
  else if (LOOKS.test(address) && !HASHED.test(address) && !isPageStored)
    event.respondWith(fresh(event, address))
  else event.respondWith(stored(event.request, address))
})

/** Sockets and what people upload never concern the worker. */
const ROUTES = ['/socket.io/*', '/app/*'].map((pathname) => ({
  condition: { urlPattern: { pathname } },
  source: 'network',
}))

/** All files come, or the version isn't installed. Those without a hash in their names are asked for anew. */
async function install(): Promise<void> {
  const cache = await caches.open(cacheName)
  const requests = [...kept, CONFIGURATION, PAGE].map(
    (url) => new Request(url, { cache: HASHED.test(url) ? 'default' : 'no-cache' }),
  )
  await cache.addAll(requests)
}

async function activate(): Promise<void> {
  for (const name of await caches.keys()) if (name !== cacheName) await caches.delete(name)
  // The network is asked while the worker still starts.
  await worker.registration.navigationPreload?.enable()
}

/** From the network, or else as it was last stored. */
async function fresh(event: RequestEvent, address: string): Promise<Response> {
  const cache = await caches.open(cacheName)
  const asked = fromNetwork(event)
  const first = await within(PATIENCE, asked).catch(() => undefined)
  // While the server starts anew, a proxy answers for it.
  const answer = first && first.status < SERVER_ERROR ? first : undefined
  if (address === PAGE) isPageStored = !answer
  if (answer?.ok && address === PAGE) event.waitUntil(keepPage(cache, answer.clone()))
  if (answer?.ok && address === CONFIGURATION) event.waitUntil(cache.put(address, answer.clone()))
  return answer ?? (await cache.match(address)) ?? asked
}

/** A newer page stays out: its scripts aren't kept here. */
async function keepPage(cache: Cache, answer: Response): Promise<void> {
  const [, script = ''] = / data-app="([^"]*)"/.exec(await answer.clone().text()) ?? []
  if (kept.has(absoluteUrl(`client/${script}`))) await cache.put(PAGE, answer)
}

async function fromNetwork({ preloadResponse, request }: RequestEvent): Promise<Response> {
  return (await preloadResponse) ?? fetch(request)
}

/** Without a network the app opens all the same. A browser that empties a page's storage forgets this worker, too. */
async function forgotten(request: Request): Promise<Response> {
  const answer = await within(PATIENCE, fetch(request)).catch(() => undefined)
  return answer ?? new Response('{}')
}

async function stored(request: Request, address: string): Promise<Response> {
  const cache = await caches.open(cacheName)
  return (await cache.match(address)) ?? fetch(request)
}

function absoluteUrl(url: string): string {
  return new URL(url, worker.location.href).href
}

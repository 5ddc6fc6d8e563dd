// Browsers only: a worker that gives pages the files of installed apps, as a phone does. Like a phone it shows none of them
// as a page. The launcher's page has the files. Those that came with the launcher are the server's.

import { patientFetch } from '../../common/patientFetch'
import type { FileQuestion } from './phone'

interface WorkerEvent extends Event {
  waitUntil(work: Promise<unknown>): void
}
interface RequestEvent extends WorkerEvent {
  readonly request: Request
  respondWith(answer: Promise<Response>): void
}
interface Page {
  readonly url: string
  postMessage(message: unknown, transfer: Transferable[]): void
}

/** The type library for pages doesn't know these parts of workers. */
interface FileWorker {
  readonly registration: ServiceWorkerRegistration
  readonly clients: { claim(): Promise<void>; matchAll(options: object): Promise<readonly Page[]> }
  skipWaiting(): Promise<void>
  addEventListener(type: 'install' | 'activate' | 'message', run: (event: WorkerEvent) => void): void
  addEventListener(type: 'fetch', run: (event: RequestEvent) => void): void
}
const worker = self as unknown as FileWorker

const TYPES: Readonly<Record<string, string>> = {
  css: 'text/css',
  html: 'text/html',
  js: 'text/javascript',
  json: 'application/json',
  png: 'image/png',
  svg: 'image/svg+xml',
  wasm: 'application/wasm',
  webp: 'image/webp',
  woff2: 'font/woff2',
}
/** Phones have the files of these folders on board, so nobody asks a second time for one that gets lost. */
const ON_BOARD = ['client', 'resources', 'server', 'shell']
const HEADERS = { 'content-security-policy': "sandbox; frame-ancestors 'none'" }

worker.addEventListener('install', (event) => event.waitUntil(worker.skipWaiting()))
for (const type of ['activate', 'message'] as const)
  worker.addEventListener(type, (event) => event.waitUntil(worker.clients.claim()))
worker.addEventListener('fetch', (event) => {
  const { request } = event
  const { scope } = worker.registration
  const files = `${scope}files`
  const address = request.url.replace(/[?#].*/, '')
  const isNavigation = request.mode === 'navigate'
  if (address.startsWith(`${files}/`)) {
    const uri = decodeURIComponent(address.slice(files.length))
    event.respondWith(isNavigation ? refused(403) : answer(uri, request.headers.get('range') ?? ''))
    return
  }
  const isOnBoard = ON_BOARD.some((folder) => address.startsWith(new URL(`../${folder}/`, scope).href))
  // When the launcher's own page doesn't come, the browser says so.
  if (isOnBoard && request.method === 'GET' && request.destination !== 'document')
    event.respondWith(patientFetch(isNavigation ? request.url : request, { signal: null }))
})

/** `range`: players ask for the rest of a sound, and leap in it only where they get that. */
async function answer(uri: string, range: string): Promise<Response> {
  const file = await ask({ uri })
  if (file === null) return refused(404)
  const body = typeof file === 'string' ? Uint8Array.from(atob(file), (char) => char.charCodeAt(0)) : file
  const type = TYPES[uri.split('.').at(-1)!] ?? 'application/octet-stream'
  const headers = { ...HEADERS, 'content-type': type }
  const [, from, to] = /^bytes=(\d+)-(\d*)$/.exec(range) ?? []
  if (from === undefined) return new Response(body, { headers })
  const whole = new Blob([body])
  const part = whole.slice(Number(from), to ? Number(to) + 1 : undefined)
  if (part.size === 0) return refused(416)
  const place = `bytes ${from}-${Number(from) + part.size - 1}/${whole.size}`
  return new Response(part, { status: 206, headers: { ...headers, 'content-range': place } })
}

async function refused(status: number): Promise<Response> {
  return new Response(null, { status })
}

/** Asks the launcher's page. Its address is that of the folder. */
async function ask(question: FileQuestion): Promise<string | Blob | null> {
  const pages = await worker.clients.matchAll({ type: 'window' })
  const launcher = pages.find(({ url }) => url.replace(/[?#].*/, '') === worker.registration.scope)
  if (!launcher) return null
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = ({ data }) => resolve(data as string | Blob | null)
    launcher.postMessage(question, [port2])
  })
}

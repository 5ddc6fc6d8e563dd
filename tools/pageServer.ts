// Serves the built pages and what they load.

import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { Server, ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { extname, join, resolve, sep } from 'node:path'

const START_PAGE = '/client/offlineLocal.html'
const TYPES: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.map': 'application/json',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.wasm': 'application/wasm',
  '.woff2': 'font/woff2',
}

export interface PageServerOptions {
  folder: string
  /** 0 takes a free one. */
  port: number
  /** Origins, parted by blanks, that may show the pages in a frame beside their own. */
  shellOrigins?: string
}

export interface PageServer {
  origin: string
  close(): Promise<void>
}

export async function servePages({
  folder,
  port,
  shellOrigins = '',
}: PageServerOptions): Promise<PageServer> {
  const root = resolve(folder)
  // Another site that shows the app in a frame could pass for its native shell or lead the user's clicks.
  const headers = { 'content-security-policy': `frame-ancestors 'self' ${shellOrigins}`.trim() }
  const server = createServer((request, response) => {
    const { pathname } = new URL(request.url ?? '/', 'http://localhost')
    if (pathname === '/') response.writeHead(302, { location: START_PAGE }).end()
    else
      sendFile(filePath(root, pathname), headers, response).catch((error: unknown) => {
        console.error(`${pathname}: ${String(error)}`)
        response.destroy()
      })
  })
  await new Promise<void>((done, fail) => server.once('error', fail).listen(port, '127.0.0.1', done))
  const address = server.address() as AddressInfo
  return { origin: `http://127.0.0.1:${address.port}`, close: () => close(server) }
}

async function sendFile(
  path: string | null,
  headers: Record<string, string>,
  response: ServerResponse,
): Promise<void> {
  const found = path ? await stat(path).catch(() => null) : null
  if (!path || !found?.isFile()) {
    response.writeHead(404, { 'content-type': 'text/plain' }).end('Not found')
    return
  }
  response.writeHead(200, {
    ...headers,
    'content-type': TYPES[extname(path)] ?? 'application/octet-stream',
    'content-length': found.size,
    'cache-control': 'no-cache',
  })
  createReadStream(path)
    .on('error', () => response.destroy())
    .pipe(response)
}

/** The file under the root, or nothing for an address that leads out of it. */
function filePath(root: string, pathname: string): string | null {
  try {
    const path = join(root, decodeURIComponent(pathname))
    return path.startsWith(root + sep) && !path.includes('\0') ? path : null
  } catch {
    return null
  }
}

function close(server: Server): Promise<void> {
  server.closeAllConnections()
  return new Promise((done) => server.close(() => done()))
}

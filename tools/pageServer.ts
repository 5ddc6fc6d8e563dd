// Serves the built pages alone, for tests that need no server behind them.

import { createServer } from 'node:http'
import type { Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { resolve } from 'node:path'
import { sendPublicFile } from '../host/publicFiles'

const START_PAGE = '/client/offlineLocal.html'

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
  const headers = { 'content-security-policy': `frame-ancestors 'self' ${shellOrigins}`.trim() }
  const folders = [{ prefix: '/', root: resolve(folder), headers }]
  const server = createServer((request, response) => {
    const { pathname } = new URL(request.url ?? '/', 'http://localhost')
    if (pathname === '/') {
      response.writeHead(302, { location: START_PAGE }).end()
      return
    }
    sendPublicFile(folders, request, response, pathname).then(
      (found) => found || response.writeHead(404, { 'content-type': 'text/plain' }).end('Not found'),
      () => response.destroy(),
    )
  })
  await new Promise<void>((done, fail) => server.once('error', fail).listen(port, '127.0.0.1', done))
  const address = server.address() as AddressInfo
  return { origin: `http://127.0.0.1:${address.port}`, close: () => close(server) }
}

function close(server: Server): Promise<void> {
  server.closeAllConnections()
  return new Promise((done) => server.close(() => done()))
}

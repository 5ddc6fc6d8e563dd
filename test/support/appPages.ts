// Builds and serves the app's pages without a hosting process. The phone's page needs no other server.

import { mkdtemp, rm } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { RequestListener } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { sendPublicFile } from '../../host/publicFiles'
import { publicFolder } from '../../tools/build'
import { provideBuild } from './builds'
import { SAMPLE_APP } from './sampleApp'

export interface PageServer {
  origin: string
  close(): Promise<void>
}

export async function startPages(settings: { development?: boolean } = {}): Promise<PageServer> {
  const folder = await mkdtemp(join(tmpdir(), 'pages-'))
  const dist = join(folder, 'dist')
  await provideBuild(dist, { app: SAMPLE_APP, ...settings })
  const server = createServer(servePages(dist))
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  return {
    origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    async close() {
      server.closeAllConnections()
      await new Promise((resolve) => server.close(resolve))
      await rm(folder, { recursive: true })
    },
  }
}

/** Answers requests with the built files in the folder. */
export function servePages(folder: string): RequestListener {
  const pages = { prefix: '/', root: publicFolder({ folder }), headers: {} }
  return (request, response) => {
    const { pathname } = new URL(request.url ?? '/', 'http://localhost')
    if (pathname === '/') response.writeHead(302, { location: '/client/offlineLocal.html' }).end()
    else
      sendPublicFile([pages], request, response, pathname).then(
        (isSent) => isSent || response.writeHead(404).end(),
        (error: Error) => response.destroy(error),
      )
  }
}

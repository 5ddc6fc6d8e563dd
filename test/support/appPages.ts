// Builds and serves the app's pages without a hosting process. The phone's page needs no other server.

import { mkdtemp, rm } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { IncomingMessage, RequestListener, ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { sendPublicFile } from '../../host/pages/publicFiles'
import { publicFolder } from '../../tools/build/build'
import type { RequestHandler } from '../../tools/standIns/standIn'
import { provideBuild } from './builds'
import { SAMPLE_APP } from './sampleApp'

/**
 * Builds the sample app into a temporary folder and serves it on a free local port. `startPages`
 * owns the folder and the server, and its `close` removes both. The answers come from
 * `servePages`, which also works alone with any built folder: first the caller's handler, then the
 * redirect of the root, then the public files, then 404.
 */
export interface PageServer {
  origin: string
  close(): Promise<void>
}

export async function startPages(
  settings: { development?: boolean } = {},
  answerFirst?: RequestHandler,
): Promise<PageServer> {
  const folder = await mkdtemp(join(tmpdir(), 'pages-'))
  // A subfolder that doesn't exist yet, because `provideBuild` creates it as a link or a build,
  // and may put `node_modules` beside it.
  const dist = join(folder, 'dist')
  await provideBuild(dist, { app: SAMPLE_APP, ...settings })
  const server = createServer(servePages(dist, answerFirst))
  // Port 0 lets the system choose a free one, so the origin can be read only after listening has
  // begun.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  return {
    origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    async close() {
      // `server.close` waits for open connections, and a browser keeps its own alive. Without this
      // line closing could hang.
      server.closeAllConnections()
      await new Promise((resolve) => server.close(resolve))
      // Where `dist` is a link, only the link goes, and the shared build behind it stays.
      await rm(folder, { recursive: true })
    },
  }
}

/** Answers requests with the built files in the folder. `answerFirst` may take those that it knows. */
export function servePages(folder: string, answerFirst?: RequestHandler): RequestListener {
  const pages = { prefix: '/', root: publicFolder({ folder }), headers: {} }
  const answer = async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
    // A true result means that the handler has answered. Anything written after that would fail.
    if (await answerFirst?.(request, response)) return
    // The request holds just path and query, so a base is needed for parsing. The query plays no
    // part below: `/?a=1` is redirected like `/`.
    const { pathname } = new URL(request.url ?? '/', 'http://localhost')
    if (pathname === '/') response.writeHead(302, { location: '/client/offlineLocal.html' }).end()
    else if (!(await sendPublicFile([pages], request, response, pathname))) response.writeHead(404).end()
  }
  return (request, response) => {
    // A failure cuts the connection, so the client sees an error at once and doesn't wait for an
    // answer.
    answer(request, response).catch((error: Error) => response.destroy(error))
  }
}

// `npm start`: builds everything and serves the app.

import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { ServerResponse } from 'node:http'
import { extname, join, resolve, sep } from 'node:path'
import { buildAll } from './build'

const ROOT = resolve('dist/public')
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

await buildAll({ shellOrigins: process.env.SHELL_ORIGINS })

const port = Number(process.env.PORT ?? 8080)
const server = createServer((request, response) => {
  const { pathname } = new URL(request.url ?? '/', 'http://localhost')
  if (pathname === '/') response.writeHead(302, { location: START_PAGE }).end()
  else
    sendFile(pathname, response).catch((error: unknown) => {
      console.error(`${pathname}: ${String(error)}`)
      response.destroy()
    })
})
server.on('error', (error) => {
  console.error(`The app can't be served: ${error.message}`)
  process.exitCode = 1
})
server.listen(port, '127.0.0.1', () => {
  const address = server.address()
  const listening = typeof address === 'object' && address ? address.port : port
  console.log(`The app is ready at http://127.0.0.1:${listening}/`)
})

async function sendFile(pathname: string, response: ServerResponse): Promise<void> {
  const path = filePath(pathname)
  const found = path ? await stat(path).catch(() => null) : null
  if (!path || !found?.isFile()) {
    response.writeHead(404, { 'content-type': 'text/plain' }).end('Not found')
    return
  }
  response.writeHead(200, {
    'content-type': TYPES[extname(path)] ?? 'application/octet-stream',
    'content-length': found.size,
    'cache-control': 'no-cache',
    // No other site may show the app in a frame of its own and pass for the native shell.
    'content-security-policy': "frame-ancestors 'self'",
  })
  createReadStream(path)
    .on('error', () => response.destroy())
    .pipe(response)
}

/** The file under the public folder, or nothing for an address that leads out of it. */
function filePath(pathname: string): string | null {
  try {
    const path = join(ROOT, decodeURIComponent(pathname))
    return path.startsWith(ROOT + sep) && !path.includes('\0') ? path : null
  } catch {
    return null
  }
}

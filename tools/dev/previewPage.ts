// The development page: the app in the frame of a phone, beside a panel with tools. It is bundled when somebody opens it, and
// stands in no folder, so that no other build can hold it.

import { build } from 'esbuild'
import { readFile } from 'node:fs/promises'
import { basename, extname } from 'node:path'
import { APP_SCHEMES } from '../../client/browser/addresses'
import type { Address } from '../../host/addresses'
import { sheets } from '../styles/sheets'
import { forThisMachine } from './ownMachine'
import { sourceLines } from './sourceLines'
import { walksOf } from './walks'

export const PREVIEW_PAGE = '/client/preview.html'

const TYPES: Record<string, string> = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.map': 'application/json',
}

const HEADERS = {
  'cache-control': 'no-store',
  'x-content-type-options': 'nosniff',
  'cross-origin-resource-policy': 'same-origin',
  'content-security-policy': [
    "default-src 'self'",
    // A call or a mail that begins in the app's frame. The browser would show an error in place of the app.
    `frame-src 'self' ${APP_SCHEMES.join(' ')}`,
    "img-src 'self' data: blob:",
    "style-src 'self' 'unsafe-inline'",
    "base-uri 'self'",
    "frame-ancestors 'none'",
  ].join('; '),
}

interface PreviewedApp {
  /** The app's folder. */
  readonly app: string
  /** Where its scripts stand, with their source maps. */
  readonly publicFolder: string
  /** Gives the address at which the trace of a session is read. */
  readonly traceLink: (session: string) => string
}

export function previewAddresses({ app, publicFolder, traceLink }: PreviewedApp): Address[] {
  let files = new Map<string, Uint8Array>()
  const page: Address = {
    path: '/client/preview.*',
    async answer({ request, response, pathname }) {
      if (pathname === PREVIEW_PAGE) files = await bundle()
      const file = files.get(basename(pathname))
      if (!file) return false
      response.writeHead(200, { ...HEADERS, 'content-type': `${TYPES[extname(pathname)]}; charset=utf-8` })
      response.end(request.method === 'HEAD' ? undefined : file)
    },
  }
  const trace: Address = {
    path: '/dev/trace',
    answer({ response, query }) {
      response.writeHead(302, { location: traceLink(query.get('session') ?? '') }).end()
    },
  }
  return [page, sourceLines(app, publicFolder), walksOf(app), trace].map(forThisMachine)
}

async function bundle(): Promise<Map<string, Uint8Array>> {
  const { outputFiles } = await build({
    entryPoints: [{ in: 'client/preview/index.ts', out: 'preview' }],
    outdir: 'client',
    bundle: true,
    write: false,
    format: 'esm',
    target: 'es2022',
    sourcemap: true,
    plugins: [sheets],
  })
  const page = await readFile('client/preview/preview.html')
  return new Map([
    ['preview.html', page],
    ...outputFiles.map(({ path, contents }) => [basename(path), contents] as const),
  ])
}

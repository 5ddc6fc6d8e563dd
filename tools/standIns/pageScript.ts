// The scripts that stand in for those of the services in a page are bundled when a service starts.

import { build } from 'esbuild'
import { fileURLToPath } from 'node:url'
import type { ServiceResponse } from './standIn'

/** A script of the page in the classic way, as the real ones are. */
export async function pageScript(entry: URL): Promise<ServiceResponse> {
  const { outputFiles } = await build({
    entryPoints: [fileURLToPath(entry)],
    bundle: true,
    format: 'iife',
    platform: 'browser',
    target: 'es2022',
    write: false,
    logLevel: 'warning',
  })
  const headers = { 'content-type': 'text/javascript; charset=utf-8', 'access-control-allow-origin': '*' }
  return { status: 200, headers, body: outputFiles[0]!.text }
}

// Bundles the scripts that stand in for those of outside services.

import { build } from 'esbuild'
import { fileURLToPath } from 'node:url'
import type { ServiceResponse } from './standIn'

/** Answers with a plain script without imports, as the real ones are. The first request has it made. */
export function pageScript(entry: URL): () => Promise<ServiceResponse> {
  let script: Promise<ServiceResponse> | undefined
  return () => (script ??= bundle(entry))
}

async function bundle(entry: URL): Promise<ServiceResponse> {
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

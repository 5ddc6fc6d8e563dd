// Bundles everything that runs into dist/: the pages with the renderer, the application side of the phone's page,
// and the cloud's processes. `--watch` bundles again at each change; `--development` adds the pages of development.

import type { BuildOptions } from 'esbuild'
import { build, context } from 'esbuild'
import { rm } from 'node:fs/promises'
import { pathToFileURL } from 'node:url'

/** What the pages load, by its path under dist/public/. */
const PAGES = {
  'client/offlineLocal': 'client/page/offlineLocal.ts',
  'client/index': 'client/page/index.ts',
}

/**
 * The scripts of the application side in the order in which the phone's page loads them. A class whose base stands in
 * another script comes later than its base.
 */
const CLASS_SCRIPTS = {
  'server/phone': 'server/entry/phone.ts',
  'server/app': 'test/app/app.ts',
}

const DEVELOPMENT_PAGES = {
  'client/development': 'client/page/development.ts',
}

/** The cloud's processes, by their path under dist/cloud/. */
const PROCESSES: Record<string, string> = {
  app: 'server/entry/cloud.ts',
  // The app's classes, which that process loads from beside itself.
  classes: 'test/app/app.ts',
}

export interface BuildSettings {
  /** Adds the pages that run code sent by a development server. */
  development?: boolean
  /**
   * Origins, parted by blanks, of the pages that may hold the phone's page in a frame as its native shell. Its own
   * origin always may.
   */
  shellOrigins?: string
}

export function bundles({ development = false, shellOrigins = '' }: BuildSettings = {}): BuildOptions[] {
  const shared: BuildOptions = {
    bundle: true,
    format: 'esm',
    target: 'es2022',
    splitting: true,
    sourcemap: true,
    // Names stay, so that the stacks in trace and log can be read.
    minifySyntax: true,
    minifyWhitespace: true,
    logLevel: 'warning',
  }
  const page: BuildOptions = {
    ...shared,
    // One run for all scripts of the pages: whatever two of them need goes into a chunk of its own that both import
    // under the same address. A script that is loaded with the app's version in its address is therefore never
    // imported without it, which would give every class in it a twin.
    entryPoints: entries({ ...PAGES, ...CLASS_SCRIPTS, ...(development ? DEVELOPMENT_PAGES : {}) }),
    outdir: 'dist/public',
    chunkNames: 'client/chunks/[name]-[hash]',
    assetNames: 'client/assets/[name]-[hash]',
    platform: 'browser',
    loader: { '.html': 'copy', '.woff': 'file', '.woff2': 'file', '.svg': 'file' },
    define: {
      CLASSES_TO_LOAD: JSON.stringify(Object.keys(CLASS_SCRIPTS).map((path) => `../${path}.js`)),
      SHELL_ORIGINS: JSON.stringify(shellOrigins.split(/\s+/).filter((origin) => origin !== '')),
    },
  }
  const cloud: BuildOptions = {
    ...shared,
    entryPoints: entries(PROCESSES),
    outdir: 'dist/cloud',
    platform: 'node',
    packages: 'external',
  }
  return [page, cloud].filter(({ entryPoints }) => (entryPoints as unknown[]).length > 0)
}

export async function buildAll(settings?: BuildSettings): Promise<void> {
  // Chunks carry a hash in their names; those of earlier builds would pile up.
  await rm('dist', { recursive: true, force: true })
  await Promise.all(bundles(settings).map((bundle) => build(bundle)))
}

async function watch(settings: BuildSettings): Promise<void> {
  await rm('dist', { recursive: true, force: true })
  const contexts = await Promise.all(
    bundles(settings).map((bundle) => context({ ...bundle, logLevel: 'info' })),
  )
  await Promise.all(contexts.map((running) => running.watch()))
}

/** A page is a script and the HTML file beside it. */
function entries(table: Record<string, string>): { in: string; out: string }[] {
  return Object.entries(table).flatMap(([out, path]) => {
    const script = { in: path, out }
    return path.startsWith('client/page/') ? [script, { in: path.replace(/\.ts$/, '.html'), out }] : [script]
  })
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  const settings = {
    development: process.argv.includes('--development'),
    shellOrigins: process.env.SHELL_ORIGINS,
  }
  await (process.argv.includes('--watch') ? watch(settings) : buildAll(settings))
}

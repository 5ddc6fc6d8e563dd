// Runs one of our modules in a page in Chromium, for tests that need a browser but not the whole app.

import { build } from 'esbuild'
import type { BuildOptions } from 'esbuild'
import type { Frame, Page } from 'playwright-core'
import { sheets } from '../../tools/styles/sheets'

interface Module {
  script: string
  styles: string
}

const SHARED: BuildOptions = { bundle: true, target: 'es2022', plugins: [sheets] }

/** The bundled modules by their files: most tests of a file open a page with the same one. */
const bundled = new Map<string, Promise<Module>>()

/** Runs the module with its styles in the page. Its exports are then the global `name`. */
export async function addModule(page: Page | Frame, entry: string, name: string): Promise<void> {
  const key = `${name} ${entry}`
  const module = bundled.get(key) ?? bundle(entry, name)
  bundled.set(key, module)
  const { script, styles } = await module
  if (styles) await page.addStyleTag({ content: styles })
  await page.addScriptTag({ content: script })
}

async function bundle(entry: string, name: string): Promise<Module> {
  const { outputFiles } = await build({
    ...SHARED,
    entryPoints: [entry],
    write: false,
    // Nothing is written there, but the bundler needs a place for the styles.
    outdir: 'out',
    format: 'iife',
    globalName: name,
    loader: { '.wasm': 'dataurl', '.woff2': 'dataurl' },
    // Such scripts have no address of their own.
    define: { 'import.meta.url': 'location.href' },
  })
  const textOf = (ending: string): string => outputFiles.find(({ path }) => path.endsWith(ending))?.text ?? ''
  return { script: textOf('.js'), styles: textOf('.css') }
}

/** Writes the module and what it loads later into the folder: as `kit.js` with scripts of their own for the rest. */
export function buildModule(entry: string, outdir: string): Promise<unknown> {
  return build({
    ...SHARED,
    entryPoints: [{ in: entry, out: 'kit' }],
    outdir,
    format: 'esm',
    splitting: true,
    loader: { '.wasm': 'file', '.woff': 'file', '.woff2': 'file' },
  })
}

// Runs one of our modules in a page in Chromium, for tests that need a browser but not the whole app.

import { build } from 'esbuild'
import type { Frame, Page } from 'playwright-core'
import { sheets } from '../../tools/styles/sheets'

interface Module {
  script: string
  styles: string
}

/** The bundled modules by their files: most tests of a file open a page with the same one. */
const bundled = new Map<string, Promise<Module>>()

/** Runs the module with its styles in the page. Its exports are then the global `name`. */
export async function addModule(page: Page | Frame, entry: string, name: string): Promise<void> {
  const { script, styles } = await bundleModule(entry, name)
  if (styles) await page.addStyleTag({ content: styles })
  await page.addScriptTag({ content: script })
}

/** Its exports are the global `name` of the page that runs the script. */
export function bundleModule(entry: string, name: string): Promise<Module> {
  const key = `${name} ${entry}`
  const module = bundled.get(key) ?? bundle(entry, name)
  bundled.set(key, module)
  return module
}

async function bundle(entry: string, name: string): Promise<Module> {
  const { outputFiles } = await build({
    entryPoints: [entry],
    bundle: true,
    write: false,
    // Nothing is written there, but the bundler needs a place for the styles.
    outdir: 'out',
    format: 'iife',
    globalName: name,
    target: 'es2022',
    plugins: [sheets],
    loader: { '.wasm': 'dataurl', '.woff2': 'dataurl' },
    // Such scripts have no address of their own.
    define: { 'import.meta.url': 'location.href' },
  })
  const textOf = (ending: string): string => outputFiles.find(({ path }) => path.endsWith(ending))?.text ?? ''
  return { script: textOf('.js'), styles: textOf('.css') }
}

// Runs one of our modules in a page in Chromium, for tests that need a browser but not the whole app.

import { build } from 'esbuild'
import type { Frame, Page } from 'playwright-core'
import { sheets } from '../../tools/styles/sheets'

/** Bundles the module with its styles and runs it in the page. Its exports are then the global `name`. */
export async function addModule(page: Page | Frame, entry: string, name: string): Promise<void> {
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
    loader: { '.wasm': 'dataurl' },
    // Such scripts have no address of their own.
    define: { 'import.meta.url': 'location.href' },
  })
  for (const { path, text } of outputFiles) {
    if (path.endsWith('.css')) await page.addStyleTag({ content: text })
    else await page.addScriptTag({ content: text })
  }
}

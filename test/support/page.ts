// A page in Chromium that runs a module of ours, for tests that need a browser but not the whole app.

import { build } from 'esbuild'
import type { Frame, Page } from 'playwright-core'
import { sheets } from '../../tools/sheets'

/** Bundles the module and runs it in the page, with its styles. What it exports is there as the global `name`. */
export async function addModule(page: Page | Frame, entry: string, name: string): Promise<void> {
  const { outputFiles } = await build({
    entryPoints: [entry],
    bundle: true,
    write: false,
    // Never written; styles need a place beside the script.
    outdir: 'out',
    format: 'iife',
    globalName: name,
    target: 'es2022',
    plugins: [sheets],
  })
  for (const { path, text } of outputFiles) {
    if (path.endsWith('.css')) await page.addStyleTag({ content: text })
    else await page.addScriptTag({ content: text })
  }
}

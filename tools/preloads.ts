// Names in a page all that it will ask for at its start, so that the browser fetches it at once and not script by
// script.

import type { Metafile } from 'esbuild'
import { readFile, writeFile } from 'node:fs/promises'
import { dirname, relative, resolve } from 'node:path'

export interface Preloads {
  /** The page's own script and those that it imports later, as their sources are called. */
  scripts: readonly string[]
  /** Files that the page reads by itself, relative to it. */
  reads: readonly string[]
  fonts: readonly string[]
}

/** `page`: the built HTML file. */
export async function addPreloads(page: string, preloads: Preloads, { outputs }: Metafile): Promise<void> {
  const address = (path: string): string => relative(dirname(page), resolve(path))
  const scripts = new Set<string>()
  const add = (path: string): void => {
    if (scripts.has(path)) return
    scripts.add(path)
    for (const { path: imported, kind } of outputs[path]?.imports ?? [])
      if (kind === 'import-statement') add(imported)
  }
  for (const source of preloads.scripts) {
    const found = Object.entries(outputs).find(([, { entryPoint }]) => entryPoint === source)
    if (!found) throw new Error(`No script is built from ${source}`)
    add(found[0])
  }
  const links = [
    ...[...scripts].map((path) => `rel="modulepreload" href="${address(path)}"`),
    ...preloads.reads.map((path) => `rel="preload" as="fetch" crossorigin href="${path}"`),
    ...preloads.fonts.map((path) => `rel="preload" as="font" crossorigin href="${path}"`),
  ]
  const html = await readFile(page, 'utf8')
  await writeFile(
    page,
    html.replace('</head>', `${links.map((link) => `  <link ${link} />\n  `).join('')}</head>`),
  )
}

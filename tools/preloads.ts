// Lists in a page all files that it needs at its start. So the browser loads them at once, and not one after the other.

import type { Metafile } from 'esbuild'
import { readFile, writeFile } from 'node:fs/promises'
import { dirname, relative, resolve } from 'node:path'

export interface Preloads {
  /** The source of the page's own script. */
  script: string
  /** Sources of scripts that are imported later. Their addresses end in the same way as the page's own. */
  laterScripts: readonly string[]
  /** Files that the page itself loads, relative to it. */
  reads: readonly string[]
  fonts: readonly string[]
}

/** `page`: the built HTML file. */
export async function addPreloads(page: string, preloads: Preloads, { outputs }: Metafile): Promise<void> {
  const address = (path: string): string => relative(dirname(page), resolve(path))
  const chunks = new Set<string>()
  const addImports = (script: string): void => {
    for (const { path, kind } of outputs[script]?.imports ?? []) {
      if (kind !== 'import-statement' || chunks.has(path)) continue
      chunks.add(path)
      addImports(path)
    }
  }
  const built = (source: string): string => {
    const found = Object.entries(outputs).find(([, { entryPoint }]) => entryPoint === source)
    if (!found) throw new Error(`No script is built from ${source}`)
    return found[0]
  }
  const later = preloads.laterScripts.map(built)
  for (const script of [built(preloads.script), ...later]) addImports(script)
  const links = [
    ...[...chunks].map((path) => `rel="modulepreload" href="${address(path)}"`),
    ...preloads.reads.map((path) => `rel="preload" as="fetch" crossorigin href="${path}"`),
    ...preloads.fonts.map((path) => `rel="preload" as="font" crossorigin href="${path}"`),
  ]
  const tags = [laterPreloads(later.map(address)), ...links.map((link) => `<link ${link} />`)]
  const html = await readFile(page, 'utf8')
  // These must come before the style sheet, because a script in the page waits for that.
  const sheet = '<link rel="stylesheet"'
  await writeFile(page, html.replace(sheet, `${tags.join('\n    ')}\n    ${sheet}`))
}

function laterPreloads(addresses: readonly string[]): string {
  return `<script>
      for (const address of ${JSON.stringify(addresses)}) {
        const link = document.createElement('link')
        link.rel = 'modulepreload'
        link.href = address + location.search
        document.head.append(link)
      }
    </script>`
}

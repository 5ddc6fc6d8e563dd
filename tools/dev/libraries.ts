// Most of what pages load are large libraries that nobody here changes. While people develop, they are bundled apart from the
// rest, which the bundler then renews much faster.

import { build } from 'esbuild'
import type { BuildOptions, Plugin } from 'esbuild'
import { readFile } from 'node:fs/promises'
import { join, relative } from 'node:path'

/** The modules in which widgets use a library, and the large packages that are loaded when they are first needed. */
const LIBRARY = /[lL]ibrary$|^(sql\.js|barcode-detector)/
const IN_SOURCES = /[lL]ibrary\.ts$/
/** Such a module needs the renderer, and there must be only one of that. */
const NEEDS_RENDERER = /from '(\.\.\/)+widget'/
const FOLDER = 'libraries'

export class Libraries {
  /** Their names by what is imported. */
  private readonly found = new Map<string, string>()
  private built = 0

  /** `page`: how scripts of pages are built. */
  constructor(private readonly page: BuildOptions) {}

  /** For the bundle of the page: leaves them out. */
  readonly plugin: Plugin = {
    name: 'without libraries',
    setup: (bundle) => {
      bundle.onResolve({ filter: LIBRARY }, async ({ path, kind, resolveDir }) => {
        if (kind !== 'dynamic-import') return undefined
        const isOurs = path.startsWith('.')
        const file = isOurs ? `${relative('.', join(resolveDir, path))}.ts` : path
        if (isOurs && NEEDS_RENDERER.test(await readFile(file, 'utf8'))) return undefined
        const name = file.replace(/\W+/g, '-')
        this.found.set(file, name)
        return { path: `../${FOLDER}/${name}.js`, external: true }
      })
    },
  }

  /** Must be called when the page is built, since that finds them. `saved`: what has changed since the last time. */
  async build(saved: readonly string[] = []): Promise<void> {
    if (this.built === this.found.size && !saved.some((file) => IN_SOURCES.test(file))) return
    this.built = this.found.size
    await build({
      ...this.page,
      logLevel: 'silent',
      entryPoints: [...this.found].map(([file, name]) => ({ in: file, out: `client/${FOLDER}/${name}` })),
      chunkNames: `client/${FOLDER}/parts/[name]-[hash]`,
    })
  }
}

// Most of what pages load are large libraries that nobody here changes and few people need. While people develop or try the
// app, they are bundled apart from the rest, which is then built much faster.

import type { BuildOptions, Metafile, Plugin } from 'esbuild'
import { readFile } from 'node:fs/promises'
import { basename, dirname, join, relative } from 'node:path'
import { buildInPlace } from './inPlace'
import { setsInCopies } from './wholePage'

/** The modules in which widgets use a library, and the large packages that are loaded when they are first needed. */
const LIBRARY = /[lL]ibrary$|^(sql\.js|barcode-detector)/
const IN_SOURCES = /[lL]ibrary\.ts$/
/** The first screen shows its banners with this one. */
const NEEDED_AT_ONCE = 'client/widgets/swiper/library.ts'
/** Such a module needs the renderer, and there must be only one of that. */
const NEEDS_RENDERER = /from '(\.\.\/)+widget'/
/** In the public folder. */
export const LIBRARIES = 'client/libraries'

export class Libraries {
  private built = 0
  /** These are built with the page. */
  private readonly atOnce = new Set([NEEDED_AT_ONCE])

  /** `page`: how scripts of pages are built. `found`: their names by what is imported. */
  constructor(
    private readonly page: BuildOptions,
    readonly found = new Map<string, string>(),
  ) {}

  /** For the bundle of the page: leaves them out. */
  readonly plugin: Plugin = {
    name: 'without libraries',
    setup: (bundle) => {
      bundle.onResolve({ filter: LIBRARY }, async ({ path, kind, resolveDir }) => {
        if (kind !== 'dynamic-import') return undefined
        const isOurs = path.startsWith('.')
        const file = isOurs ? `${relative('.', join(resolveDir, path))}.ts` : path
        if (this.atOnce.has(file)) return undefined
        if (isOurs && NEEDS_RENDERER.test(await readFile(file, 'utf8'))) return undefined
        const name = file.replace(/\W+/g, '-')
        this.found.set(file, name)
        return { path: `../${basename(LIBRARIES)}/${name}.js`, external: true }
      })
    },
  }

  /**
   * Without a network nobody can ask for what is built later. So an app that is used then gets those of its widgets at once. Tells
   * whether it has such, and the page must be built again.
   */
  bringAlong(page: Metafile): boolean {
    const sets = setsInCopies(page)
    const needed = [...this.found.keys()].filter((file) => sets?.has(basename(dirname(file))))
    for (const file of needed) this.found.delete(file)
    for (const file of needed) this.atOnce.add(file)
    return needed.length > 0
  }

  /** Must be called when the page is built, since that finds them. `saved`: what has changed since the last time. */
  async build(saved: readonly string[] = []): Promise<void> {
    if (this.built === this.found.size && !saved.some((file) => IN_SOURCES.test(file))) return
    this.built = this.found.size
    await buildInPlace({
      ...this.page,
      logLevel: 'silent',
      entryPoints: [...this.found].map(([file, name]) => ({ in: file, out: `${LIBRARIES}/${name}` })),
      chunkNames: `${LIBRARIES}/parts/[name]-[hash]`,
    })
  }
}

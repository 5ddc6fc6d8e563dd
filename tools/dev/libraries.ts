// More than half of what pages load are large libraries that nobody here changes. While people develop, they are bundled apart
// from the rest, which the bundler then renews in half the time.

import type { BuildOptions, Plugin } from 'esbuild'
import { join, relative } from 'node:path'

/** By the name of their script. Pages load each when it is first needed. */
const LIBRARIES: Readonly<Record<string, string>> = {
  calendar: 'client/widgets/calendar/library.ts',
  chart: 'client/widgets/chart/library.ts',
  code: 'client/widgets/editors/codeLibrary.ts',
  slider: 'client/widgets/swiper/library.ts',
  sqlite: 'sql.js',
}
const FOLDER = 'client/libraries'

/** Whether a saved file belongs to one of them. */
export function isOfLibrary(file: string): boolean {
  return /[lL]ibrary\.ts$/.test(file)
}

export function librariesOf(page: BuildOptions): BuildOptions {
  return {
    ...page,
    entryPoints: Object.entries(LIBRARIES).map(([out, path]) => ({ in: path, out: `${FOLDER}/${out}` })),
    chunkNames: `${FOLDER}/parts/[name]-[hash]`,
  }
}

/** For the bundle of the page: leaves them out. */
export const withoutLibraries: Plugin = {
  name: 'without libraries',
  setup(bundle) {
    const names = new Map(Object.entries(LIBRARIES).map(([name, path]) => [path, name]))
    bundle.onResolve({ filter: /[lL]ibrary$|^sql\.js$/ }, ({ path, kind, resolveDir }) => {
      const file = path.startsWith('.') ? `${relative('.', join(resolveDir, path))}.ts` : path
      const name = kind === 'dynamic-import' ? names.get(file) : undefined
      return name ? { path: `../${FOLDER.split('/').at(-1)}/${name}.js`, external: true } : undefined
    })
  },
}

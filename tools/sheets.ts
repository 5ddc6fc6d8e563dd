// Compiles the app's style sheet and hands it to the bundles as a text: `import sheet from './app.scss?inline'`.

import type { Plugin } from 'esbuild'
import { resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { compileAsync } from 'sass'
import type { CompileResult } from 'sass'

const QUERY = '?inline'

export function compileSheet(path: string): Promise<CompileResult> {
  return compileAsync(path, {
    style: 'compressed',
    loadPaths: ['node_modules'],
    // Bootstrap 4 is written for an older compiler, which this one still understands.
    quietDeps: true,
    silenceDeprecations: ['import'],
  })
}

export const sheets: Plugin = {
  name: 'sheets',
  setup(bundle) {
    bundle.onResolve({ filter: /\.scss\?inline$/ }, ({ path, resolveDir }) => ({
      path: resolve(resolveDir, path.slice(0, -QUERY.length)),
      namespace: 'sheet',
    }))
    bundle.onLoad({ filter: /.*/, namespace: 'sheet' }, async ({ path }) => {
      const { css, loadedUrls } = await compileSheet(path)
      return { contents: css, loader: 'text', watchFiles: loadedUrls.map((url) => fileURLToPath(url)) }
    })
  },
}

// Compiles the app's style sheet. Scripts get it as a text: `import sheet from './app.scss?inline'`.

import type { Plugin } from 'esbuild'
import { stat } from 'node:fs/promises'
import { resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { compile as compileSass } from 'sass'
import type { CompileResult } from 'sass'
import { kitSheet } from './kitSheet'

const QUERY = '?inline'

export function compileSheet(path: string): CompileResult {
  return compileSass(path, {
    style: 'compressed',
    loadPaths: ['node_modules'],
    // Bootstrap 4 is written for an older compiler, which this one still understands.
    quietDeps: true,
    silenceDeprecations: ['import'],
  })
}

export interface CompiledSheet {
  css: string
  files: string[]
  startedAt: number
}

/** The compiled sheets by their paths. Compiling takes longer than the rest of a build. */
const compiled = new Map<string, Promise<CompiledSheet>>()

/** Compiles the sheet again only when one of its files has changed since, and once for all bundles. */
export function currentSheet(file: string): Promise<CompiledSheet> {
  const path = resolve(file)
  const again = async (): Promise<CompiledSheet> => compile(path)
  const last = compiled.get(path)
  const current = last?.then(async (sheet) => ((await hasChanged(sheet)) ? again() : sheet), again) ?? again()
  compiled.set(path, current)
  return current
}

function compile(path: string): CompiledSheet {
  const startedAt = Date.now()
  const { css: compiledCss, loadedUrls } = compileSheet(path)
  const [, kit] = /(\w+)\.kit\.scss$/.exec(path) ?? []
  const css = kit ? kitSheet(compiledCss, kit) : compiledCss
  return { css, files: loadedUrls.map((url) => fileURLToPath(url)), startedAt }
}

async function hasChanged({ files, startedAt }: CompiledSheet): Promise<boolean> {
  const times = await Promise.all(
    files.map((file) =>
      stat(file).then(
        ({ mtimeMs }) => mtimeMs,
        () => Infinity,
      ),
    ),
  )
  return Math.max(...times) >= startedAt
}

export const sheets: Plugin = {
  name: 'sheets',
  setup(bundle) {
    bundle.onResolve({ filter: /\.scss\?inline$/ }, ({ path, resolveDir }) => ({
      path: resolve(resolveDir, path.slice(0, -QUERY.length)),
      namespace: 'sheet',
    }))
    bundle.onLoad({ filter: /.*/, namespace: 'sheet' }, async ({ path }) => {
      const { css, files } = await currentSheet(path)
      return { contents: css, loader: 'text', watchFiles: files }
    })
  },
}

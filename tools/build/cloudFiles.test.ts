/*
 * Bundles a one-line module from memory with the plugins of each bundle for phones, and expects
 * esbuild to refuse the import.
 */
import { build } from 'esbuild'
import { expect, test } from 'vitest'
import { bundles } from './build'

test.each(['./data/accounts/utente.cloud', '../runtime/cloud', '../runtime/channel/cloud/cloudSide'])(
  'no page is built with %s, which is for the cloud alone',
  async (file) => {
    const { page, whole, workers } = await bundles({})
    const contents = `export * from '${file}'`
    for (const { plugins } of [page, whole, workers]) {
      const stdin = { contents, resolveDir: 'app', sourcefile: 'screen.ts' }
      const built = build({ stdin, plugins, bundle: true, write: false, logLevel: 'silent' })
      // Column 14, counted from 0, is the quote that opens the path.
      await expect(built).rejects.toThrow(/screen\.ts:1:14: ERROR.*for the cloud alone/)
    }
  },
)

import { build } from 'esbuild'
import { expect, test } from 'vitest'
import { bundles } from './build'

test('no page is built with a file that is for the cloud alone', async () => {
  const [page, whole, , workers] = bundles({})
  const contents = "export * from './data/accounts/utente.cloud'"
  for (const { plugins } of [page, whole, workers!]) {
    const stdin = { contents, resolveDir: 'app', sourcefile: 'screen.ts' }
    const built = build({ stdin, plugins, bundle: true, write: false, logLevel: 'silent' })
    await expect(built).rejects.toThrow(/screen\.ts:1:14: ERROR.*utente\.cloud/)
  }
})

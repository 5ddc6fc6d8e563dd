// Whoever tries an app gets most libraries later, but not those that he needs without a network.

import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { SAMPLE_APP } from '../../test/support/sampleApp'
import { buildApp, bundles } from './build'
import { Libraries } from './libraries'

test('an app with copies on phones brings along the libraries of its widgets, with their texts', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'libraries-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const settings = { folder, app: SAMPLE_APP }
  const { files } = await buildApp(settings, new Libraries((await bundles(settings)).page))
  expect(files.filter((file) => /(padLibrary|locales-all)-\w+\.js$/.test(file))).toHaveLength(2)
})

/*
 * Builds one folder twice and expands each compressed form, so that a stale or broken one shows.
 */
import { mkdtemp, readFile, rm, truncate, utimes, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { brotliDecompressSync, gunzipSync } from 'node:zlib'
import { expect, onTestFinished, test } from 'vitest'
import { compressFolder } from './compress'

test('after another build each compressed form is that of the present file', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'compressed-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const build = async (files: Record<string, string>): Promise<void> => {
    // Six letters a thousand times make 6000 bytes, well above the 1000 below which a file gets no
    // compressed form.
    for (const [name, word] of Object.entries(files)) await writeFile(join(folder, name), word.repeat(1000))
    await compressFolder(folder)
  }
  await build({ 'same.js': 'supper', 'changed.js': 'supper', 'torn.js': 'supper' })
  // Five bytes are no complete brotli stream: expanding them fails, and the form must be made
  // anew.
  await truncate(join(folder, 'torn.js.br'), 5)
  // With time 0 each form is older than its file, so the second build can't skip it by date and
  // must compare contents.
  for (const name of ['same', 'changed', 'torn'])
    for (const ending of ['br', 'gz']) await utimes(join(folder, `${name}.js.${ending}`), 0, 0)

  await build({ 'same.js': 'supper', 'changed.js': 'dinner', 'torn.js': 'supper' })
  for (const [name, word] of Object.entries({ same: 'supper', changed: 'dinner', torn: 'supper' })) {
    const path = join(folder, `${name}.js`)
    expect(String(brotliDecompressSync(await readFile(`${path}.br`)))).toBe(word.repeat(1000))
    expect(String(gunzipSync(await readFile(`${path}.gz`)))).toBe(word.repeat(1000))
  }
})

/*
 * Two versions share one data folder: each build puts its scripts there, and each version then
 * takes from it those that it lacks.
 */
import { mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { addEarlierScripts, keepScripts } from './earlierScripts'

test('a page finds its scripts in the next version, and in the former one when that comes back', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'versions-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const data = join(folder, 'data')
  const build = async (version: string, ...names: string[]): Promise<void> => {
    const chunks = join(folder, version, 'client/chunks')
    await mkdir(chunks, { recursive: true })
    for (const name of names) await writeFile(join(chunks, name), version)
    // This comes before scriptsOf adds anything, while the folder holds only what this version
    // built.
    await keepScripts(join(folder, version), data)
  }
  const scriptsOf = async (version: string): Promise<string[]> => {
    await addEarlierScripts(join(folder, version), data)
    return (await readdir(join(folder, version, 'client/chunks'))).toSorted()
  }
  // The source map isn't kept, as the pattern allows just one ending after the eight characters.
  await build('first', 'map-AAAAAAAA.js', 'english-AAAAAAAA.js', 'english-AAAAAAAA.js.map')
  await build('second', 'map-AAAAAAAA.js', 'english-BBBBBBBB.js')
  const all = ['english-AAAAAAAA.js', 'english-BBBBBBBB.js', 'map-AAAAAAAA.js']
  expect(await scriptsOf('second')).toEqual(all)
  // The first version has its source map from its own build, and gets the second one's
  // english-BBBBBBBB.js from the data folder.
  expect(await scriptsOf('first')).toEqual([...all, 'english-AAAAAAAA.js.map'].toSorted())
})

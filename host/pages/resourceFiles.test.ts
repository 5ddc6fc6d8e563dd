/*
 * Lets several copies run at once into one shared folder while its files are being read, and
 * checks that no reader meets half a file.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { copyResources } from './resourceFiles'

test('hosts that start together on one folder don’t get in each other’s way', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'resources-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const [build, shared] = [join(folder, 'build'), join(folder, 'shared')]
  const names = Array.from({ length: 60 }, (_, i) => `icons/${i}.svg`)
  const length = 200_000
  const draw = async (content: string): Promise<void> => {
    for (const name of names) await writeFile(join(build, name), content.repeat(length))
  }
  await mkdir(join(build, 'icons'), { recursive: true })
  // The first copy must be complete, or the readings below could find no file.
  await draw('x')
  await copyResources(build, shared)

  await draw('y')
  const copies = Promise.all(Array.from({ length: 6 }, () => copyResources(build, shared)))
  // Old and new content have the same length, so any other length would be a file half written.
  for (let i = 0; i < 300; i++)
    expect((await readFile(join(shared, names[i % 3]!), 'utf8')).length).toBe(length)
  await copies
  expect(await readFile(join(shared, names[0]!), 'utf8')).toMatch(/^y+$/)
  // A temporary file left behind would raise the number.
  expect(await readdir(join(shared, 'icons'))).toHaveLength(names.length)
})

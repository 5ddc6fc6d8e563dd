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
  const content = 'x'.repeat(200_000)
  await mkdir(join(build, 'icons'), { recursive: true })
  for (const name of names) await writeFile(join(build, name), content)
  await copyResources(build, shared)

  const copies = Promise.all(Array.from({ length: 6 }, () => copyResources(build, shared)))
  for (let i = 0; i < 300; i++)
    expect((await readFile(join(shared, names[i % 3]!), 'utf8')).length).toBe(content.length)
  await copies
  expect(await readdir(join(shared, 'icons'))).toHaveLength(names.length)
})

import { mkdir, mkdtemp, rename, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished, test } from 'vitest'
import { changesIn } from './sources'

test('sees each save, also of files that an editor replaces and of those in new folders', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'sources-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const old = join(folder, 'old.ts')
  const added = join(folder, 'new/deep/new.ts')
  await writeFile(old, '')
  const changes = changesIn([folder])
  const replace = async (): Promise<void> => {
    await writeFile(`${old}.tmp`, '')
    await rename(`${old}.tmp`, old)
  }
  const saves: [string, () => Promise<unknown>][] = [
    [old, () => writeFile(old, '1')],
    [old, replace],
    [old, () => writeFile(old, '2')],
    [added, () => mkdir(join(folder, 'new/deep'), { recursive: true }).then(() => writeFile(added, ''))],
    [added, () => writeFile(added, '3')],
  ]
  for (const [path, save] of saves) {
    await save()
    // The end of the save before may come first.
    let files: string[] = []
    while (!files.includes(path)) files = (await changes.next()).value as string[]
  }
})

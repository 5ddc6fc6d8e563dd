/*
 * Opens TemporaryFiles on a folder, in some tests several on the same one, and checks how many
 * files a network may have there. The limit that shows is 100, counted over the folder and not by
 * instance. Times of files are set back by hand, so that no test waits for them to age.
 */
import { mkdtemp, readdir, rm, utimes, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { PATIENCE } from '../../test/support/patience'
import { TemporaryFiles } from './temporaryFiles'

async function openFolder(): Promise<{ folder: string; files: (patience?: number) => TemporaryFiles }> {
  const folder = await mkdtemp(join(tmpdir(), 'temporary-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  // With a patience of 0, a create over the limit fails instead of waiting for room.
  const files = (patience = 0): TemporaryFiles => {
    const opened = new TemporaryFiles(folder, 'secret', patience)
    onTestFinished(() => opened.stop())
    return opened
  }
  return { folder, files }
}

test('one network can’t fill the disk, through whichever hosts its files come, and others can still send', async () => {
  const { folder, files } = await openFolder()
  const hosts = [files(), files()]
  // These addresses differ just in their last group, so they count as one network.
  const sent = await Promise.allSettled(
    Array.from({ length: 150 }, (_, i) => hosts[i % 2]!.create(`2001:db8:1:2::${i}`, '.jpg')),
  )
  const taken = sent.filter(({ status }) => status === 'fulfilled').length
  expect(taken).toBeLessThanOrEqual(100)
  expect(await readdir(folder)).toHaveLength(taken)
  expect(await hosts[0]!.create('2001:db8:1:3::1', '.jpg')).toMatch(/\.jpg$/)
})

test('a file that nobody uses any more makes room for the next one of its network', async () => {
  const { folder, files } = await openFolder()
  const host = files()
  const create = (): Promise<string> => host.create('10.0.0.1', '.jpg')
  const first = await create()
  // With the first file these 99 make 100, so the next one is refused.
  for (let i = 1; i < 100; i++) await create()
  await expect(create()).rejects.toThrow('Troppi file')
  const earlier = Date.now() / 1000 - 3600
  await utimes(join(folder, first), earlier, earlier)
  await create()
  expect(await readdir(folder)).not.toContain(first)
})

test('whoever sends hundreds of files waits while the application works on the first ones', async () => {
  const { files } = await openFolder()
  const host = files(PATIENCE)
  const sent = Array.from({ length: 300 }, () => host.create('10.0.0.1', '.jpg'))
  await Promise.all(sent.slice(0, 100))
  // An instance without patience is refused, which shows that the folder is full while the other
  // 200 wait.
  await expect(files().create('10.0.0.1', '.jpg')).rejects.toThrow('Troppi file')
  // Removals make room for those that wait, so each file is awaited just before its own removal
  // and not all 300 at once.
  for (const file of sent) await host.remove(await file)
})

test('files that a killed process has left go after a day', async () => {
  const { folder, files } = await openFolder()
  // 90,000 seconds are 25 hours, just over the day.
  const yesterday = Date.now() / 1000 - 90_000
  for (const name of ['old', 'new']) await writeFile(join(folder, name), '')
  await utimes(join(folder, 'old'), yesterday, yesterday)
  // Opening the folder is enough to start the clearing.
  files()
  await expect.poll(() => readdir(folder), { timeout: PATIENCE }).toEqual(['new'])
})

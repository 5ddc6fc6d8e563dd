/*
 * Asks for addresses while the test decides when each build ends, and how. That shows who waits,
 * who shares a build and what a failure leaves behind.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { Visit } from '../../host/addresses'
import { laterParts } from './laterParts'

test('whoever asks for a part that is not built yet waits for it, and it is built once', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'later-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const builds: { part: string; end: (isBuilt: boolean) => void }[] = []
  const { answer } = laterParts(
    folder,
    (part) =>
      new Promise((done, failed) => {
        builds.push({ part, end: (isBuilt) => (isBuilt ? done() : failed(new Error('no memory'))) })
      }),
  )
  const ask = async (pathname: string) => answer({ pathname } as Visit)
  const place = async (path: string): Promise<void> => {
    await mkdir(dirname(join(folder, path)), { recursive: true })
    await writeFile(join(folder, path), '')
  }

  // The first visit waits for nothing, nor does a page that was opened before the last start.
  await place('client/updating.html')
  // Three of these belong to no part. The page updating.html does, but its file exists, so nothing
  // is built.
  for (const path of ['/', '/client/chunks/old.js', '/client/updating.html', '/app/files/a.png'])
    expect(await ask(path)).toBe(false)
  expect(builds).toEqual([])

  const failing = [ask('/shell/'), ask('/client/index.html')]
  // The second address joins the promise that the first one stored. The answer runs without a
  // pause up to its await, so the build is listed at once.
  expect(builds.map(({ part }) => part)).toEqual(['others'])
  builds[0]!.end(false)
  for (const one of failing) await expect(one).rejects.toThrow('no memory')

  const asked = [ask('/server/app.js'), ask('/shell/launcher.js'), ask('/client/libraries/chart.js')]
  // The failure removed the stored promise, so the others are built again, once for two addresses.
  expect(builds.map(({ part }) => part)).toEqual(['others', 'others', 'libraries'])
  // This ends the failed build once more, which changes nothing, as a promise settles only once.
  for (const { end } of builds) end(true)
  expect(await Promise.all(asked)).toEqual([false, false, false])
  // No file was written here, so it is the fulfilled promise that prevents a fourth build.
  expect(await ask('/client/index.html')).toBe(false)
  expect(builds).toHaveLength(3)
})

// Folders with what is built for tests. All tests of a run that need the same one share it, because building is most of their
// work.

import { existsSync } from 'node:fs'
import { mkdir, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { inject } from 'vitest'

/**
 * Gives the folder of this name, which the first test that needs it fills. Nobody may change it. `fill` should load the
 * builder, since all others don't need that.
 */
export async function sharedFolder(
  name: string,
  fill: (folder: string) => Promise<unknown>,
): Promise<string> {
  const folder = join(inject('builds'), name.replaceAll('/', '-'))
  const [fresh, lock] = [`${folder}.new`, `${folder}.lock`]
  while (!existsSync(folder)) {
    // Whoever makes it builds. It stays, so that nobody builds a second time.
    const isOurs = await mkdir(lock).then(
      () => true,
      () => false,
    )
    if (!isOurs) await pause(100)
    else
      try {
        await fill(fresh)
        await rename(fresh, folder)
      } catch (error) {
        // The next test that needs it finds out by itself what is wrong.
        await rm(fresh, { recursive: true, force: true })
        await rm(lock, { recursive: true })
        throw error
      }
  }
  return folder
}

// The built apps. Tests of one run that need the same one share it, because building is most of their work.

import { existsSync } from 'node:fs'
import { mkdir, rename, rm, symlink } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { inject } from 'vitest'
import { buildAll } from '../../tools/build/build'
import type { BuildSettings } from '../../tools/build/build'

/** Afterwards `folder` holds the built app, and its processes find their packages. */
export async function provideBuild(folder: string, settings: Omit<BuildSettings, 'folder'>): Promise<void> {
  if (process.env.VITEST) {
    await symlink(await sharedBuild(settings), folder)
    return
  }
  // The benchmarks share nothing.
  await buildAll({ ...settings, folder })
  await symlink(resolve('node_modules'), join(folder, '../node_modules'))
}

/** The folder of a build that nobody may change. */
export async function sharedBuild(settings: BuildSettings): Promise<string> {
  const name = Object.entries(settings).flatMap(([key, value]) => (value ? [key, String(value)] : []))
  const folder = join(inject('builds'), name.join('-').replaceAll('/', '-'))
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
        await buildAll({ ...settings, folder: fresh })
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

// The built apps.

import { symlink } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import type { BuildSettings } from '../../tools/build/build'
import { sharedFolder } from './sharedFolder'

/** Afterwards `folder` holds the built app, and its processes find their packages. */
export async function provideBuild(folder: string, settings: Omit<BuildSettings, 'folder'>): Promise<void> {
  if (process.env.VITEST) {
    await symlink(await sharedBuild(settings), folder)
    return
  }
  // The benchmarks share nothing.
  await build({ ...settings, folder })
  await symlink(resolve('node_modules'), join(folder, '../node_modules'))
}

/** The folder of a build that nobody may change. */
export function sharedBuild(settings: BuildSettings): Promise<string> {
  const name = Object.entries(settings).flatMap(([key, value]) => (value ? [key, String(value)] : []))
  return sharedFolder(name.join('-'), (folder) => build({ ...settings, folder }))
}

async function build(settings: BuildSettings): Promise<void> {
  const { buildAll } = await import('../../tools/build/build')
  await buildAll(settings)
}

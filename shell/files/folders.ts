// The folders that each app has on the phone: its files that last, and its temporary ones.

import { Directory, Filesystem } from '@capacitor/filesystem'
import { DATA } from './addresses'

const PLACES = [DATA, Directory.Cache]

export function filesOf(app: string): string {
  return `fs/${app}`
}

export async function makeFolders(app: string): Promise<void> {
  for (const directory of PLACES)
    if (!(await isThere(filesOf(app), directory)))
      await Filesystem.mkdir({ path: filesOf(app), directory, recursive: true })
}

export async function removeFolders(app: string): Promise<void> {
  for (const directory of PLACES) await removeFolder(filesOf(app), directory)
}

/** With all that is in it. A folder that doesn't exist counts as removed. */
export async function removeFolder(path: string, directory: Directory = DATA): Promise<void> {
  if (await isThere(path, directory)) await Filesystem.rmdir({ path, directory, recursive: true })
}

/** The phone's errors don't say it alike. */
export function isThere(path: string, directory: Directory): Promise<boolean> {
  return Filesystem.stat({ path, directory }).then(
    () => true,
    () => false,
  )
}

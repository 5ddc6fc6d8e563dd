// The addresses under which pages load files of the phone.

import { Capacitor } from '@capacitor/core'
import { Directory, Filesystem } from '@capacitor/filesystem'

/** Where apps and their files are kept. The phone doesn't copy this folder to its maker's cloud. */
export const DATA = Directory.LibraryNoCloud
/** Below the launcher's page. In a browser a worker answers there: see `browser/files.ts`. */
const BROWSER_FOLDER = 'files'

/** `uri`: as the phone's file plugin names the file. */
export function fileAddress(uri: string): string {
  return Capacitor.isNativePlatform()
    ? Capacitor.convertFileSrc(uri)
    : new URL(BROWSER_FOLDER + uri.split('/').map(encodeURIComponent).join('/'), location.href).href
}

/** `path`: below the folder of all data. The address ends with a slash. */
export async function folderAddress(path: string): Promise<string> {
  const { uri } = await Filesystem.getUri({ path, directory: DATA })
  return `${fileAddress(uri)}/`
}

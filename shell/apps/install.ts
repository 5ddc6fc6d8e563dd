// Puts the package of an app into a folder of its own. Other versions of the app stay as they are.

import { CapacitorHttp } from '@capacitor/core'
import { Filesystem } from '@capacitor/filesystem'
import { unzipSync } from 'fflate'
import { base64ToBuffer, bufferToBase64, bufferToHex } from '../../common/buffers'
import type { AppConfig } from '../../common/launcher'
import { DATA } from '../files/addresses'
import { removeFolder } from '../files/folders'
import { FIRST_PAGE } from './record'

const CONNECT_TIME = 20_000
const READ_TIME = 60_000
/** So many digits of a package's digest name its folder. */
const NAME_LENGTH = 16
const NO_ANSWER = 'CONNECTION_ERR'
const NOT_FOUND = 'FILE_NOT_FOUND_ERR'
/** The errors of a package that hasn't come. It may come later. */
export const NOT_COME: ReadonlySet<string> = new Set([NO_ANSWER, NOT_FOUND])

/**
 * Gives the folder, as `dir` of the app's record. Fails for whatever isn't exactly the package that the record names. `used`:
 * folders of other versions that must stay.
 */
export async function installPackage(
  { name, url, digest }: AppConfig,
  used: readonly (string | undefined)[],
): Promise<string> {
  const folder = `apps/${name}/${digest?.slice(0, NAME_LENGTH)}`
  // Another version may have the same package. Its files must not be written while an app runs from them.
  if (used.includes(folder)) return folder
  const bytes = await download(url!)
  if (bufferToHex(await crypto.subtle.digest('SHA-256', bytes)) !== digest)
    throw new Error('The package has been changed')
  const files = Object.entries(unzipSync(bytes)).filter(([path]) => !path.endsWith('/'))
  if (!files.some(([path]) => path === FIRST_PAGE)) throw new Error('The package has no first page')
  await removeVersions(name, used)
  for (const [path, content] of files) {
    if (path.split('/').includes('..')) throw new Error(`The package has a wrong path: ${path}`)
    const data = bufferToBase64(content)
    await Filesystem.writeFile({ path: `${folder}/${path}`, directory: DATA, data, recursive: true })
  }
  return folder
}

/** Removes all versions of the app but those in these folders, and what interrupted installations have left. */
async function removeVersions(name: string, used: readonly (string | undefined)[]): Promise<void> {
  const folder = `apps/${name}`
  const found = await Filesystem.readdir({ path: folder, directory: DATA }).catch(() => ({ files: [] }))
  for (const file of found.files)
    if (!used.includes(`${folder}/${file.name}`)) await removeFolder(`${folder}/${file.name}`)
}

/** By the phone itself, since pages may only read from sites that allow it. */
async function download(url: string): Promise<Uint8Array<ArrayBuffer>> {
  const answer = await CapacitorHttp.get({
    url: new URL(url, location.href).href,
    responseType: 'arraybuffer',
    connectTimeout: CONNECT_TIME,
    readTimeout: READ_TIME,
  }).catch(() => {
    throw new Error(NO_ANSWER)
  })
  if (answer.status !== 200) throw new Error(NOT_FOUND)
  return base64ToBuffer(answer.data as string)
}

// Files that an app gives to the phone's other apps. These and the phone's plugins know nothing of the app's own places.

import { Filesystem } from '@capacitor/filesystem'
import type { LauncherApp } from '../apps/app'
import { fileAddress } from './addresses'
import { AppFiles } from './appFiles'
import { filesOf } from './folders'
import { requestForApp } from './http'
import { placeOf } from './places'

const ELSEWHERE = /^(https?|data):/i

/** `name`: as the app calls its file, or the address under which its page shows it. Undefined when it isn't on the phone. */
export async function readLent(name: string, app: LauncherApp): Promise<Blob | undefined> {
  if (name.startsWith(fileAddress('/'))) {
    if (!isOwn(name, app)) throw new Error('Invalid path')
    return (await fetch(name)).blob()
  }
  return ELSEWHERE.test(name) ? undefined : new AppFiles(app).read({ path: name })
}

/**
 * Gives the place of a copy in the phone's cache: other apps may read files from there alone. `index`: among those that are lent
 * together, which may have the same name.
 */
export async function lendFile(name: string, index: number, app: LauncherApp): Promise<string> {
  const files = new AppFiles(app)
  const copy = { path: `lent/${index}/${titleOf(name)}`, type: 'temp' }
  // The phone's requests know no such addresses.
  const content = name.startsWith('data:') ? await (await fetch(name)).blob() : await readLent(name, app)
  if (content) await files.store(copy, new Uint8Array(await content.arrayBuffer()))
  else {
    const { status, error } = await requestForApp(files, name, 'DOWNLOAD', { _file: copy })
    if (status !== 200) throw new Error(error ?? `The server answered ${status}`)
  }
  return (await Filesystem.getUri(placeOf(app.name, copy))).uri
}

/** Other apps tell by its ending what the file is. */
function titleOf(name: string): string {
  const [, type] = /^data:\w+\/(\w+)/.exec(name) ?? []
  if (type) return `file.${type}`
  if (name.startsWith(fileAddress('/'))) return lastSegment(decodeURIComponent(new URL(name).pathname))
  // Where an app names its own file, "#" and "?" are signs as others.
  return lastSegment(ELSEWHERE.test(name) ? name.split(/[?#]/)[0]! : name)
}

function lastSegment(path: string): string {
  return path.replace(/^.*\//, '') || 'file'
}

/** Whether the address is that of a file in the app's own folders. */
function isOwn(address: string, { name }: LauncherApp): boolean {
  const path = decodeURIComponent(new URL(address).pathname)
  const folders = [filesOf(name), `apps/${name}`]
  return !path.split('/').includes('..') && folders.some((folder) => path.includes(`/${folder}/`))
}

// Where the files of an app lie on the phone. An app names them by paths of its own, which never lead out of its folders.

import { Capacitor } from '@capacitor/core'
import { Directory, Filesystem } from '@capacitor/filesystem'
import { base64ToBuffer } from '../../common/buffers'
import type { LauncherApp } from '../apps/app'
import { DATA, fileAddress } from './addresses'
import { filesOf } from './folders'

/** A file or folder as apps name it. */
export interface NamedPlace {
  path: string
  type?: string
}

/** As the phone's file plugin names it. */
export interface Place {
  path: string
  directory: Directory
}

const RESOURCES = /^\.\.\/resources(?=\/|$)/

export function placeOf(app: string, { path, type }: NamedPlace): Place {
  return {
    path: [filesOf(app), ...segmentsOf(path)].join('/'),
    directory: type === 'temp' ? Directory.Cache : DATA,
  }
}

/** The address of a file that came with the app. Undefined for all others. */
export async function resourceAddress(
  app: LauncherApp,
  { path, type }: NamedPlace,
): Promise<string | undefined> {
  if (type !== 'resource' || !RESOURCES.test(path)) return undefined
  const inside = segmentsOf(path.replace(RESOURCES, ''))
  return `${await app.codeAddress()}${['resources', ...inside].map(encodeURIComponent).join('/')}`
}

/** The whole content. Phones keep it on their disc until somebody reads it. */
export async function contentOf(place: Place): Promise<Blob> {
  if (Capacitor.isNativePlatform()) {
    const { uri } = await Filesystem.stat(place)
    return (await fetch(fileAddress(uri))).blob()
  }
  const { data } = await Filesystem.readFile(place)
  return typeof data === 'string' ? new Blob([base64ToBuffer(data)]) : data
}

/** In bytes. In a browser the plugin only tells the size of the text that it keeps. */
export async function sizeOf(place: Place): Promise<number> {
  const { size } = Capacitor.isNativePlatform() ? await Filesystem.stat(place) : await contentOf(place)
  return size
}

function segmentsOf(path: string): string[] {
  const kept: string[] = []
  for (const segment of path.replaceAll('\\', '/').split('/')) {
    if (segment === '..' && kept.pop() === undefined) throw new Error('Invalid path')
    if (segment !== '..' && segment !== '.' && segment !== '') kept.push(segment)
  }
  return kept
}

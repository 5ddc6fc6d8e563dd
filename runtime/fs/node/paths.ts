// The one check that every path on the server's disk goes through.

import { resolve, sep } from 'node:path'
import { internalType, lastSegment } from '../location'
import type { Location, LocationType } from '../location'

/** Folder of each location type below the app's folder. */
export const TYPE_FOLDERS: Readonly<Record<LocationType, string>> = {
  private: 'files/private',
  blob: 'files/blobs',
  temp: 'files/temp',
  permanent: 'files',
  resource: 'resources',
}

/** Folders of other types that lie inside the permanent one: a permanent path must not lead into them. */
const RESERVED_FOLDERS = [TYPE_FOLDERS.private, TYPE_FOLDERS.blob, TYPE_FOLDERS.temp]

export type Access = 'read' | 'write'

export function typeRoot(appRoot: string, type: LocationType): string {
  return resolve(appRoot, TYPE_FOLDERS[type])
}

/** The absolute path of the object, or null when it lies outside what it may reach. */
export function checkPath(appRoot: string, access: Access, { type, path }: Location): string | null {
  if (type === internalType.resource && access === 'write') return null
  const relative = type === internalType.resource && path.includes('resources/') ? lastSegment(path) : path
  if (relative.includes('\0')) return null
  const full = resolve(typeRoot(appRoot, type), `./${relative}`)
  if (access === 'read' && isWithin(full, typeRoot(appRoot, 'resource'))) return full
  if (!isWithin(full, typeRoot(appRoot, type))) return null
  return type === internalType.permanent && isReserved(appRoot, full) ? null : full
}

export function isReserved(appRoot: string, full: string): boolean {
  return RESERVED_FOLDERS.some((folder) => isWithin(full, resolve(appRoot, folder)))
}

function isWithin(path: string, folder: string): boolean {
  return path === folder || path.startsWith(folder + sep)
}

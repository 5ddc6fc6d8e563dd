// The checks that every path on a server's disk goes through.

import { lstatSync, mkdirSync, realpathSync } from 'node:fs'
import { dirname, resolve, sep } from 'node:path'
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

/** The folders that a driver may reach. */
export interface Places {
  /** The absolute path of the object, or null when it lies outside what it may reach. */
  find(access: Access, object: Location): string | null
  root(type: LocationType): string
  /** Whether the path is nothing of the permanent folder, although it lies there. */
  isReserved(path: string): boolean
}

/** The folders of an installed app, one for each location type. */
export function appPlaces(appRoot: string): Places {
  for (const folder of Object.values(TYPE_FOLDERS)) mkdirSync(resolve(appRoot, folder), { recursive: true })
  return {
    find: (access, object) => checkPath(appRoot, access, object),
    root: (type) => typeRoot(appRoot, type),
    isReserved: (path) => isReserved(appRoot, path),
  }
}

/** One folder of this machine, which no path leaves, also not over a link. */
export function onePlace(folder: string, isReadOnly: boolean): Places {
  const root = realpathSync(folder)
  return {
    find(access, { path }) {
      if ((access === 'write' && isReadOnly) || path.includes('\0')) return null
      const full = resolve(root, `./${path}`)
      return isWithin(full, root) && isWithin(realPath(full), root) ? full : null
    },
    root: () => root,
    isReserved: () => false,
  }
}

/** Where the path really leads. Of what doesn't exist yet, the folders above it tell. */
function realPath(path: string): string {
  return isThere(path) ? realpathSync(path) : realPath(dirname(path))
}

/** So is a link to nothing: it would let a new file appear at its other end. */
function isThere(path: string): boolean {
  try {
    return lstatSync(path, { throwIfNoEntry: false }) !== undefined
  } catch (error) {
    // Below a file is nothing.
    if ((error as NodeJS.ErrnoException).code === 'ENOTDIR') return false
    throw error
  }
}

function typeRoot(appRoot: string, type: LocationType): string {
  return resolve(appRoot, TYPE_FOLDERS[type])
}

function checkPath(appRoot: string, access: Access, { type, path }: Location): string | null {
  if (type === internalType.resource && access === 'write') return null
  const relative = type === internalType.resource && path.includes('resources/') ? lastSegment(path) : path
  if (relative.includes('\0')) return null
  const full = resolve(typeRoot(appRoot, type), `./${relative}`)
  if (access === 'read' && isWithin(full, typeRoot(appRoot, 'resource'))) return full
  if (!isWithin(full, typeRoot(appRoot, type))) return null
  return type === internalType.permanent && isReserved(appRoot, full) ? null : full
}

function isReserved(appRoot: string, full: string): boolean {
  return RESERVED_FOLDERS.some((folder) => isWithin(full, resolve(appRoot, folder)))
}

function isWithin(path: string, folder: string): boolean {
  return path === folder || path.startsWith(folder + sep)
}

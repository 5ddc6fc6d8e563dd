// Where a file or directory lives, and the paths that lead there.

/** The location types. Private files have no public address; resources can only be read. */
export const internalType = {
  permanent: 'permanent',
  temp: 'temp',
  resource: 'resource',
  blob: 'blob',
  private: 'private',
} as const

export type LocationType = keyof typeof internalType

/** What drivers need to know of an object to find it. */
export interface Location {
  readonly type: LocationType
  readonly path: string
}

const RESOURCES = '../resources'

/**
 * The path with "/" between its segments and without "." and "..". A leading "../resources" leads to the app's
 * resources. Any other way out of the folder throws.
 */
export function normalizePath(path: string): string {
  const slashed = path.replaceAll('\\', '/')
  const segments = slashed.split('/')
  if (slashed === RESOURCES || slashed.startsWith(`${RESOURCES}/`)) {
    if (segments.slice(1).includes('..')) throw new Error(`Invalid path ${slashed}`)
    return slashed
  }
  const kept: string[] = []
  for (const segment of segments) {
    if (segment === '..') {
      if (kept.pop() === undefined) throw new Error(`Invalid path ${slashed}`)
    } else if (segment !== '.') {
      kept.push(segment)
    }
  }
  return kept.join('/')
}

/** The app's resources lie in one folder beside its page. */
export function resourcePath(path: string): string {
  return `${RESOURCES}/${lastSegment(path)}`
}

export function lastSegment(path: string): string {
  return path.slice(path.search(/[^/\\:]*$/))
}

/** The path up to and including its last "/". */
export function folderOf(path: string): string {
  return path.slice(0, path.lastIndexOf('/') + 1)
}

/**
 * The path where an entry of an archive is unpacked. An absolute entry, or one that leads out of the target folder,
 * ends the whole extraction.
 */
export function unpackedPath(folder: string, entryName: string): string {
  const name = entryName.replaceAll('\\', '/')
  if (name.startsWith('/') || /^[a-z]:/i.test(name) || name.split('/').includes('..')) {
    throw new Error(`The archive entry ${entryName} leads out of the target folder`)
  }
  const path = name.endsWith('/') ? name.slice(0, -1) : name
  return folder === '' ? path : `${folder}/${path}`
}

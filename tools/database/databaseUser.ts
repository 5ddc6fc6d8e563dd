// Chooses the user who runs the embedded PostgreSQL, and places where he finds what he needs. PostgreSQL refuses to run
// as root. Containers often start us as root, and nobody else can open root's own folders.

import { execFileSync, spawnSync } from 'node:child_process'
import { chmod, mkdir, rename } from 'node:fs/promises'
import { join } from 'node:path'
import { generateUID36 } from '../../common/ids'
import { keptSecret } from '../keptSecret'

export interface DatabaseUser {
  uid?: number
  gid?: number
}

const NAME = 'postgres'
/** What "useradd" ends with when another start has added the user meanwhile. */
const IS_THERE = 9
/** The place for files that the database's user couldn't reach elsewhere. */
const OPEN_FOLDER = '/var/lib/town-delivery'

/** The present user, unless that is root. */
export function databaseUser(): DatabaseUser {
  if (process.getuid?.() !== 0) return {}
  if (spawnSync('id', [NAME]).status !== 0) {
    const { status, stderr } = spawnSync('useradd', ['--system', '--user-group', NAME])
    if (status !== 0 && status !== IS_THERE) throw new Error(`useradd: ${String(stderr)}`)
  }
  const id = (option: string): number => Number(execFileSync('id', [option, NAME]))
  return { uid: id('-u'), gid: id('-g') }
}

/** The folder itself, or another one in its place if the user can't open it. */
export async function openFolder(folder: string, user: DatabaseUser): Promise<string> {
  await mkdir(folder, { recursive: true })
  if (canReach(folder, user)) return folder
  // Its name is kept here, so that whoever deletes this folder gets a new database, too.
  const substitute = join(OPEN_FOLDER, await keptSecret(join(folder, 'database-folder'), generateUID36))
  await mkdir(substitute, { recursive: true })
  for (const created of [OPEN_FOLDER, substitute]) await chmod(created, 0o755)
  return substitute
}

/** A folder with programs that the user can run: the given one or a copy. Each version is copied only once. */
export async function openPrograms(folder: string, version: string, user: DatabaseUser): Promise<string> {
  if (canReach(folder, user)) return folder
  const copy = join(OPEN_FOLDER, `postgresql-${version}`)
  if (canReach(copy, user)) return copy
  const fresh = `${copy}.${generateUID36()}`
  await mkdir(OPEN_FOLDER, { recursive: true })
  await chmod(OPEN_FOLDER, 0o755)
  execFileSync('cp', ['-r', folder, fresh])
  execFileSync('chmod', ['-R', 'a+rX', fresh])
  // Another start may have made the copy already.
  await rename(fresh, copy).catch(() => execFileSync('rm', ['-r', fresh]))
  return copy
}

function canReach(folder: string, user: DatabaseUser): boolean {
  return spawnSync('test', ['-x', folder], { ...user, cwd: '/' }).status === 0
}

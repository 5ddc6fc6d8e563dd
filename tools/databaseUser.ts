// As whom the embedded PostgreSQL runs, and where that user can reach what it needs. PostgreSQL refuses to run as root,
// as which a container often starts us, and root's own folders are closed to everybody else.

import { execFileSync, spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { chmod, mkdir, rename } from 'node:fs/promises'
import { join } from 'node:path'
import { generateUID36 } from '../common/ids'

export interface DatabaseUser {
  uid?: number
  gid?: number
}

const NAME = 'postgres'
/** Holds what can't stay where it is. */
const OPEN_FOLDER = '/var/lib/town-delivery'

/** Nobody else unless this is root. */
export function databaseUser(): DatabaseUser {
  if (process.getuid?.() !== 0) return {}
  if (spawnSync('id', [NAME]).status !== 0) execFileSync('useradd', ['--system', '--user-group', NAME])
  const id = (option: string): number => Number(execFileSync('id', [option, NAME]))
  return { uid: id('-u'), gid: id('-g') }
}

/** The folder itself, or the one that stands for it where the user can go. */
export async function openFolder(folder: string, user: DatabaseUser): Promise<string> {
  await mkdir(folder, { recursive: true })
  if (canReach(folder, user)) return folder
  const substitute = join(OPEN_FOLDER, createHash('sha256').update(folder).digest('hex').slice(0, 12))
  await mkdir(substitute, { recursive: true })
  for (const created of [OPEN_FOLDER, substitute]) await chmod(created, 0o755)
  return substitute
}

/** A folder of programs that the user can run: the given one, or a copy, which is made once for each version. */
export async function openPrograms(folder: string, version: string, user: DatabaseUser): Promise<string> {
  if (canReach(folder, user)) return folder
  const copy = join(OPEN_FOLDER, `postgresql-${version}`)
  if (canReach(copy, user)) return copy
  const fresh = `${copy}.${generateUID36()}`
  await mkdir(OPEN_FOLDER, { recursive: true })
  await chmod(OPEN_FOLDER, 0o755)
  execFileSync('cp', ['-r', folder, fresh])
  execFileSync('chmod', ['-R', 'a+rX', fresh])
  // Another start may have been quicker.
  await rename(fresh, copy).catch(() => execFileSync('rm', ['-r', fresh]))
  return copy
}

function canReach(folder: string, user: DatabaseUser): boolean {
  return spawnSync('test', ['-x', folder], { ...user, cwd: '/' }).status === 0
}

// Fills the town at the first start of the app and tells whoever starts it how to sign in, then and later.

import { existsSync } from 'node:fs'
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { getRandomPwd } from '../../server/classes/library/codes'
import type { Passwords } from './people'
import { fillTown } from './town'
import type { TownOptions } from './town'

interface Place extends Omit<TownOptions, 'passwords'> {
  /** Keeps the passwords beside the database. */
  keptIn: string
}

/** Lines to show. None when the database had a town of its own. */
export async function welcomeVisitors(databaseUrl: string, { keptIn, ...options }: Place): Promise<string[]> {
  const file = join(keptIn, 'town-passwords.json')
  const drawn: Passwords = { ada: getRandomPwd(), gino: getRandomPwd() }
  if (await fillTown(databaseUrl, { ...options, passwords: drawn }))
    await writeFile(file, JSON.stringify(drawn), { mode: 0o600 })
  if (!existsSync(file)) return []
  const { ada, gino } = JSON.parse(await readFile(file, 'utf8')) as Passwords
  return [`Sign in as customer "ada" with the password ${ada} or as merchant "gino" with ${gino}`]
}

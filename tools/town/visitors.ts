// Fills the town when the app first starts. At each start it tells how people can sign in.

import { existsSync } from 'node:fs'
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { getRandomPwd } from '../../server/classes/library/codes'
import type { Passwords } from './people'
import { fillTown } from './town'
import type { TownOptions } from './town'

interface Place extends Omit<TownOptions, 'passwords'> {
  /** The file with the passwords, beside the database. */
  keptIn: string
}

/** Lines to print. None when somebody else has filled the database. */
export async function welcomeVisitors(databaseUrl: string, { keptIn, ...options }: Place): Promise<string[]> {
  const file = join(keptIn, 'town-passwords.json')
  const drawn: Passwords = { ada: getRandomPwd(), gino: getRandomPwd() }
  if (await fillTown(databaseUrl, { ...options, passwords: drawn }))
    await writeFile(file, JSON.stringify(drawn), { mode: 0o600 })
  if (!existsSync(file)) return []
  const { ada, gino } = JSON.parse(await readFile(file, 'utf8')) as Passwords
  return [`Sign in as customer "ada" with the password ${ada} or as merchant "gino" with ${gino}`]
}

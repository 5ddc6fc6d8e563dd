// Fills the town when the app first starts. At each start it tells how people can sign in.

import { existsSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { getRandomPwd } from '../../library/codes'
import { keptSecret } from '../../../tools/keptSecret'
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
  const hadPasswords = existsSync(file)
  // They are kept before the town has them. So an interrupted start leaves no town that nobody can enter.
  const kept = await keptSecret(file, () => JSON.stringify({ ada: getRandomPwd(), gino: getRandomPwd() }))
  const passwords = JSON.parse(kept) as Passwords
  if (!(await fillTown(databaseUrl, { ...options, passwords })) && !hadPasswords) {
    await rm(file)
    return []
  }
  return [
    `Sign in as customer "ada" with the password ${passwords.ada} or as merchant "gino" with ${passwords.gino}`,
  ]
}

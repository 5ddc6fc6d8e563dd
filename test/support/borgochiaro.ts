// The invented town in a test's own database.

import { join } from 'node:path'
import { writeMailTemplates } from '../../app/served/resources'
import { fillTown } from '../../app/served/town/town'
import { definition } from '../../app/tables/definition'
import { installDatabase } from '../../tools/database/installDatabase'
import { CIPHER_KEY } from './services'

/** The passwords of the customer and the merchant who can sign in. */
export const PASSWORDS = { ada: 'Ada-1234', gino: 'Gino-123' }

/** The tables without a town. `filesFolder`: that of the app's files, if nobody has built them. */
export async function installTables(databaseUrl: string, filesFolder?: string): Promise<void> {
  await installDatabase(databaseUrl, definition)
  if (filesFolder) await writeMailTemplates(join(filesFolder, 'resources'))
}

export async function installTown(databaseUrl: string, filesFolder?: string): Promise<void> {
  await installTables(databaseUrl, filesFolder)
  await fillTown(databaseUrl, { passwords: PASSWORDS, cipherKey: CIPHER_KEY })
}

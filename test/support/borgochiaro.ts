// The invented town in a test's own database.

import { definition } from '../../app/tables/definition'
import { installDatabase } from '../../tools/database/installDatabase'
import { fillTown } from '../../app/served/town/town'

export const CIPHER_KEY = 'cipher-key-of-the-tests'
/** The passwords of the customer and the merchant who can sign in. */
export const PASSWORDS = { ada: 'Ada-1234', gino: 'Gino-123' }

export async function installTown(databaseUrl: string): Promise<void> {
  await installDatabase(databaseUrl, definition)
  await fillTown(databaseUrl, { passwords: PASSWORDS, cipherKey: CIPHER_KEY })
}

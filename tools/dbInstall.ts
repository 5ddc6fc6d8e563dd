// `npm run db:install`: prepares the database that DATABASE_URL names. Run it once, and again whenever the definition
// has changed.

import { installDatabase } from './installDatabase'

const { DATABASE_URL } = process.env
if (!DATABASE_URL)
  fail('Say which database: DATABASE_URL=postgres://user:password@host/name npm run db:install')
try {
  const changed = await installDatabase(DATABASE_URL)
  console.log(changed ? 'The tables are ready.' : 'The tables were up to date.')
} catch (error) {
  // Only the message is printed, because other parts of the error may contain the address with its password.
  fail(`The tables were left as they are: ${error instanceof Error ? error.message : String(error)}`)
}

function fail(message: string): never {
  console.error(message)
  process.exit(1)
}

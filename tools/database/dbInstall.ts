// `npm run db:install`, or with another app's folder after `--`: prepares the database that DATABASE_URL names. Run it once, and again whenever the definition
// has changed.

import { checkedDatabaseUrl } from '../../host/settings'
import { servedApp } from '../servedApp'
import { installDatabase, reasonOf } from './installDatabase'

const { DATABASE_URL } = process.env
if (!DATABASE_URL)
  fail('Say which database: DATABASE_URL=postgres://user:password@host/name npm run db:install')
const { database } = await servedApp(process.argv[2])
if (!database) fail('This app prepares its tables itself when it starts')
try {
  const { hasChanged, waiting, keptNothing } = await installDatabase(
    checkedDatabaseUrl(DATABASE_URL),
    database.tables,
  )
  console.log(hasChanged ? 'The tables are ready.' : 'The tables were up to date.')
  if (keptNothing)
    console.log(
      'No version worked with them, so nothing was kept for the earlier one. It may not start again, and what only it stored is gone.',
    )
  if (waiting.length > 0) {
    console.log("Another version works with them, and couldn't live with these changes:")
    for (const change of waiting) console.log(`  ${change}`)
    console.log('They wait until it has ended. Then "npm start" of this version makes them, or this command.')
  }
} catch (error) {
  fail(`The tables aren't ready: ${reasonOf(error)}`)
}

function fail(message: string): never {
  console.error(message)
  process.exit(1)
}

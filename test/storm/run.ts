// `npx tsx test/storm/run.ts [seed] [hosts]`: sends 300 orders from 50 phones while things break. At the end it prints
// everything that went wrong.

import { startTemporaryPostgres } from '../../tools/database/embeddedPostgres'
import { runStorm } from './storm'

const [seed = Date.now() % 100_000, hosts = 2] = process.argv.slice(2).map(Number)
console.log(`Seed ${seed}`)
const start = performance.now()
const postgres = await startTemporaryPostgres()
const { faults, notes } = await runStorm({
  seed,
  phones: 50,
  ordersOfEach: 6,
  hosts,
  strikesDatabase: true,
  database: { url: postgres.url, drop: () => postgres.stop() },
})
console.log(`${notes}, in ${Math.round((performance.now() - start) / 1000)} s`)
for (const fault of faults) console.error(fault)
process.exit(faults.length > 0 ? 1 : 0)

// `npx tsx test/storm/run.ts [seed]`: 300 orders from 50 phones in a storm. Ends with what went wrong, if anything did.

import { startTemporaryPostgres } from '../../tools/embeddedPostgres'
import { runStorm } from './storm'

const seed = Number(process.argv[2] ?? Date.now() % 100_000)
console.log(`Seed ${seed}`)
const start = performance.now()
const postgres = await startTemporaryPostgres()
const { faults, notes } = await runStorm({
  seed,
  phones: 50,
  ordersOfEach: 6,
  database: { url: postgres.url, drop: () => postgres.stop() },
})
console.log(`${notes}, in ${Math.round((performance.now() - start) / 1000)} s`)
for (const fault of faults) console.error(fault)
process.exit(faults.length > 0 ? 1 : 0)

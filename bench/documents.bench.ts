// Loading documents, against the client library alone with the same statement.

import pg from 'pg'
import { Application } from '../server/application'
import { definition } from '../server/classes/DBVyk/definition'
import { Negozio as shops } from '../server/classes/DBVyk/shopTables'
import { Agenzia as agencies } from '../server/classes/DBVyk/tenantTables'
import { Negozio } from '../server/classes/ZOVIR/negozio'
import { registerDataClasses } from '../server/classes/ZOVIR/register'
import { PostgresPools } from '../server/database/postgres/pools'
import { postgresClass } from '../server/database/postgres/postgres'
import { Collection } from '../server/do/collection'
import { median } from './benchmark'
import type { Benchmark, Measurement } from './benchmark'
import { insertRows, withPostgres } from './postgres'

const ROUNDS = 25
const ROWS = 10_000

export const benchmarks: Benchmark[] = [
  { name: 'loading 10,000 shops as documents', target: 4, run: () => withPostgres(measure) },
]

async function measure(url: string): Promise<Measurement> {
  const pools = new PostgresPools()
  const client = new pg.Client(url)
  await client.connect()
  try {
    const application = new Application({ offline: false })
    registerDataClasses(application)
    const session = application.createSession()
    const database = new (postgresClass(pools))(session)
    database.setOptions(url)
    database.schema = { ...definition, tables: [shops, agencies] }
    session.defaultInstance.set('DBVyk', database)
    await database.updateSchema()
    await database.executeSQL(insertRows(database, shops, ROWS), false)

    const text = database.createSqlStatement(new Collection(session, Negozio).query!, [])
    const times = { ours: [] as number[], alone: [] as number[] }
    for (let round = 0; round < ROUNDS; round++) {
      times.alone.push(await milliseconds(async () => (await client.query<object>(text)).rows.length))
      times.ours.push(await milliseconds(async () => (await new Collection(session, Negozio).load()).length))
    }
    const [ours, alone] = [median(times.ours), median(times.alone)]
    return { ratio: ours / alone, notes: `${ours.toFixed(0)} ms, pg alone ${alone.toFixed(0)} ms` }
  } finally {
    await client.end()
    await pools.end()
  }
}

async function milliseconds(load: () => Promise<number>): Promise<number> {
  const start = performance.now()
  const count = await load()
  const time = performance.now() - start
  if (count !== ROWS) throw new Error(`${count} documents`)
  return time
}

// Reading rows through the PostgreSQL driver, against the client library alone.

import pg from 'pg'
import { Application } from '../server/application'
import { definition } from '../server/classes/DBVyk/definition'
import { Ordine } from '../server/classes/DBVyk/orderTables'
import { PostgresPools } from '../server/database/postgres/pools'
import { postgresClass } from '../server/database/postgres/postgres'
import { field, table } from '../server/database/query'
import type { RowSchema } from '../server/database/rows'
import type { FieldDefinition } from '../server/database/schema/definition'
import { median } from './benchmark'
import type { Benchmark, Measurement } from './benchmark'
import { insertRows, withPostgres } from './postgres'

const ROUNDS = 25
const ROWS = 10_000
const FIELDS: readonly FieldDefinition[] = Ordine.fields

export const benchmarks: Benchmark[] = [
  { name: 'reading 10,000 orders', target: 1.5, run: () => withPostgres(measure) },
]

async function measure(url: string): Promise<Measurement> {
  const pools = new PostgresPools()
  const client = new pg.Client(url)
  await client.connect()
  try {
    const database = new (postgresClass(pools))(new Application({ offline: false }).createSession())
    database.setOptions(url)
    database.schema = { ...definition, tables: [Ordine] }
    await database.updateSchema()
    await database.executeSQL(insertRows(database, Ordine, ROWS), false)

    const select = FIELDS.map(({ name }) => field(name))
    const text = database.createSqlStatement({ type: 's', select, from: [table('Ordine')] }, [])
    const columns: RowSchema = { columns: new Map(FIELDS.map((column) => [column.name, column])) }
    const times = { ours: [] as number[], alone: [] as number[] }
    for (let round = 0; round < ROUNDS; round++) {
      times.alone.push(await milliseconds(async () => (await client.query<object>(text)).rows))
      times.ours.push(
        await milliseconds(async () => database.getRows(await database.executeSQL(text, true), columns)),
      )
    }
    const [ours, alone] = [median(times.ours), median(times.alone)]
    return { ratio: ours / alone, notes: `${ours.toFixed(0)} ms, pg alone ${alone.toFixed(0)} ms` }
  } finally {
    await client.end()
    await pools.end()
  }
}

async function milliseconds(read: () => Promise<readonly object[]>): Promise<number> {
  const start = performance.now()
  const rows = await read()
  const time = performance.now() - start
  if (rows.length !== ROWS) throw new Error(`${rows.length} rows`)
  return time
}

// Measures how long we take to read a table, compared with the client library alone.

import pg from 'pg'
import { Application } from '../runtime/application/application'
import { definition } from '../app/tables/definition'
import type { Database } from '../runtime/database/database'
import { PostgresPools } from '../runtime/database/postgres/pools'
import { postgresClass } from '../runtime/database/postgres/postgres'
import type { QueryObject } from '../runtime/database/query'
import type { TableDefinition } from '../runtime/database/schema/definition'
import type { Session } from '../runtime/session/session'
import { median } from './benchmark'
import type { Measurement } from './benchmark'
import { withPostgres } from './postgres'

const ROUNDS = 25
/**
 * Serves both as the number of rows inserted and as the number each reading must return, so a
 * query that filters or limits the rows makes the measurement fail.
 */
const ROWS = 10_000

/**
 * Both members must ask for the same rows: the query becomes the statement for the client library,
 * and the function reads in our way.
 */
interface Reading {
  query: QueryObject
  /** Reads what the query selects, and tells how many rows came. */
  read: () => Promise<number>
}

/**
 * The type demands at least one table, so the first can be filled without a check.
 */
type Tables = readonly [TableDefinition, ...TableDefinition[]]
/**
 * Called once, after the table is filled and before the clock starts, so its work isn't counted.
 */
type Prepare = (database: Database, session: Session) => Reading

/** Fills the first table. Then reads it in turns in our way and with the client library alone. */
export function measureReading(tables: Tables, prepare: Prepare): Promise<Measurement> {
  return withPostgres((url) => measure(url, tables, prepare))
}

async function measure(url: string, tables: Tables, prepare: Prepare): Promise<Measurement> {
  const pools = new PostgresPools()
  const client = new pg.Client(url)
  try {
    await client.connect()
    const session = new Application({ offline: false }).createSession()
    const database = new (postgresClass(pools))(session)
    database.setOptions(url)
    // Keeps the rest of the definition but replaces its tables with the given ones. They must be
    // in the database before the insert below.
    database.schema = { ...definition, tables }
    await database.updateSchema()
    await database.executeSQL(insertRows(database, tables[0]), false)

    const { query, read } = prepare(database, session)
    // Built once from the same query, outside the clock. It is sent without values, so it can't
    // contain placeholders.
    const text = database.createSqlStatement(query, [])
    const times = { ours: [] as number[], alone: [] as number[] }
    for (let round = 0; round < ROUNDS; round++) {
      times.alone.push(await milliseconds(async () => (await client.query<object>(text)).rows.length))
      times.ours.push(await milliseconds(read))
    }
    const [ours, alone] = [median(times.ours), median(times.alone)]
    return { ratio: ours / alone, notes: `${ours.toFixed(0)} ms, pg alone ${alone.toFixed(0)} ms` }
  } finally {
    await client.end()
    await pools.end()
  }
}

/**
 * Takes the time first and checks the count afterwards. A reading that loses rows throws instead
 * of passing as a fast one.
 */
async function milliseconds(read: () => Promise<number>): Promise<number> {
  const start = performance.now()
  const count = await read()
  const time = performance.now() - start
  if (count !== ROWS) throw new Error(`${count} rows`)
  return time
}

/** The statement that fills a table. Every column of every row has a value. */
function insertRows(database: Database, { name, fields }: TableDefinition): string {
  // Gives one SQL expression per column, in the order of the fields, where n is the row's number
  // from 1 to 10,000.
  const values = fields.map(({ datatype, maxlen = 20 }) => {
    switch (datatype) {
      case 'id':
        return 'gen_random_uuid()'
      case 'dt':
        return "now() - n * interval '1 minute'"
      case 'd':
        // Runs from 0.25 to 99.25 and then repeats: row 250 gets 50.25.
        return 'n % 100 + 0.25'
      case 'b':
        return 'n % 2 = 0'
      default:
        // Cut to the column's length, or to 20 where none is given. With a length of 5, row 123
        // becomes "row 1".
        return `left('row ' || n, ${maxlen})`
    }
  })
  const names = fields.map((field) => database.quote(field.name))
  return `insert into ${database.quote(name)} (${names.join()}) select ${values.join()} from generate_series(1, ${ROWS}) n`
}

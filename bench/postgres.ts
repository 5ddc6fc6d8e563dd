// A PostgreSQL server for one benchmark.

import type { Database } from '../server/database/database'
import type { TableDefinition } from '../server/database/schema/definition'
import { startTemporaryPostgres } from '../tools/embeddedPostgres'

export async function withPostgres<T>(measure: (url: string) => Promise<T>): Promise<T> {
  const server = await startTemporaryPostgres()
  try {
    return await measure(server.url)
  } finally {
    await server.stop()
  }
}

/** The statement that fills a table. Every column of every row has a value. */
export function insertRows(database: Database, { name, fields }: TableDefinition, count: number): string {
  const values = fields.map(({ datatype, maxlen = 20 }) => {
    switch (datatype) {
      case 'id':
        return 'gen_random_uuid()'
      case 'dt':
        return "now() - n * interval '1 minute'"
      case 'd':
        return 'n % 100 + 0.25'
      case 'b':
        return 'n % 2 = 0'
      default:
        return `left('row ' || n, ${maxlen})`
    }
  })
  const names = fields.map((field) => database.quote(field.name))
  return `insert into ${database.quote(name)} (${names.join()}) select ${values.join()} from generate_series(1, ${count}) n`
}

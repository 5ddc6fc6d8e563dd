// Reads rows through our PostgreSQL driver. The yardstick is the client library alone.

import { Ordine } from '../app/tables/orderTables'
import { field, table } from '../runtime/database/query'
import type { RowSchema } from '../runtime/database/rows'
import type { FieldDefinition } from '../runtime/database/schema/definition'
import type { Benchmark } from './benchmark'
import { measureReading } from './tableReading'

/**
 * Reads all fields of `Ordine` through the driver and leaves the comparison to `measureReading`.
 * The statement's text and the map of columns are prepared outside `read`, so `read` covers
 * running the statement and converting its rows. `query` goes along so that both sides can ask for
 * the same data.
 */
const FIELDS: readonly FieldDefinition[] = Ordine.fields

export const benchmarks: Benchmark[] = [
  {
    name: 'reading 10,000 orders',
    target: 1.2,
    run: () =>
      measureReading([Ordine], (database) => {
        const select = FIELDS.map(({ name }) => field(name))
        const query = { type: 's' as const, select, from: [table('Ordine')] }
        const text = database.createSqlStatement(query, [])
        const columns: RowSchema = { columns: new Map(FIELDS.map((column) => [column.name, column])) }
        return {
          query,
          // Gives the number of rows, which requires that they have been converted.
          read: async () => database.getRows(await database.executeSQL(text, true), columns).length,
        }
      }),
  },
]

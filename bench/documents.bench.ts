// Loads documents. The yardstick is the client library alone with the same statement.

import { Negozio as shops } from '../app/tables/shopTables'
import { Agenzia as agencies } from '../app/tables/tenantTables'
import { Negozio } from '../app/data/shops/negozio'
import { registerDataClasses } from '../app/data/register'
import { Collection } from '../runtime/documents/collection'
import type { Benchmark } from './benchmark'
import { measureReading } from './tableReading'

export const benchmarks: Benchmark[] = [
  {
    name: 'loading 10,000 shops as documents',
    target: 4,
    run: () =>
      measureReading([shops, agencies], (database, session) => {
        registerDataClasses(session.application)
        session.defaultInstance.set('DBVyk', database)
        return {
          query: new Collection(session, Negozio).query!,
          read: async () => (await new Collection(session, Negozio).load()).length,
        }
      }),
  },
]

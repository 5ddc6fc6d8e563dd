// Loads documents. The yardstick is the client library alone with the same statement.

import { Negozio as shops } from '../server/classes/DBVyk/shopTables'
import { Agenzia as agencies } from '../server/classes/DBVyk/tenantTables'
import { Negozio } from '../server/classes/ZOVIR/shops/negozio'
import { registerDataClasses } from '../server/classes/ZOVIR/register'
import { Collection } from '../server/do/collection'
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

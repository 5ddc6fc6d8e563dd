// The three searches for shops, in a town that sells 10,000 products. The yardstick for each is one plain select with
// the same question.

import pg from 'pg'
import { Application } from '../runtime/application/application'
import { definition } from '../app/tables/definition'
import { cloudParts } from '../app/data/cloudParts'
import { registerDataClasses } from '../app/data/register'
import { Appl } from '../app/data/tenants/appl'
import { PostgresPools } from '../runtime/database/postgres/pools'
import { postgresClass } from '../runtime/database/postgres/postgres'
import { registerCloudParts } from '../runtime'
import type { Session } from '../runtime'
import { installDatabase } from '../tools/database/installDatabase'
import { TENANT } from '../app/served/town/tenant'
import { fillTown } from '../app/served/town/town'
import { median } from './benchmark'
import type { Benchmark, Measurement } from './benchmark'
import { withPostgres } from './postgres'

/**
 * Three searches with three texts make nine pairs, and each pair is timed 15 times both ways.
 */
const ROUNDS = 15
const PRODUCTS = 10_000

/** One text is in a shop's name, one in many products, and one nowhere. */
const TEXTS = ['vesuvio', 'pane', 'no such thing']

/**
 * The joins repeat a shop for each of its categories and products, so distinct brings it back to
 * one row. The left joins, together with the "is null" conditions, keep shops that have no
 * category or product. The text ends inside the where clause, so a search can append a condition,
 * an order or a limit.
 */
const SELECT = `
  select distinct n.* from "Negozio" n
    join "CategoriaNegozioLingua" k on k."IDCategoriaNegozio" = n."IDCategoria"
    left join "CategoriaProdotto" c on c."IDNegozio" = n."Codice"
    left join "CategorieProdottoLingue" ct on ct."IDCategoriaProdotto" = c."Codice"
    left join "Prodotto" p on p."IDCategoriaProdotto" = c."Codice"
    left join "ProdottoLingua" pt on pt."IDProdotto" = p."Codice"
  where n."IDApp" = '${TENANT}' and n."Attivo" and k."IDLingua" = 'ITA'
    and (ct."IDLingua" = 'ITA' or ct."IDLingua" is null) and (pt."IDLingua" = 'ITA' or pt."IDLingua" is null)
    and (n."Nome" ilike $1 or n."jsnTags" ilike $1 or ct."Descrizione" ilike $1 or pt."Nome" ilike $1 or p."jsnTags" ilike $1)`

const PAGE = 20
/** The whole town lies inside. */
const CIRCLE = { Lat: 44.5, Lng: 10.5, Raggio: 100_000 }

/**
 * Both sides must find the same number of shops, or the measurement stops with an error.
 */
interface Search {
  readonly name: string
  /** The same question by hand. */
  readonly select: string
  /**
   * Only the length of the result is used, so collections of different classes fit here.
   */
  readonly run: (session: Session, text: string) => Promise<{ readonly length: number }>
}

const SEARCHES: readonly Search[] = [
  {
    name: 'all shops',
    select: `${SELECT} and p."Attivo" order by n."Nome"`,
    run: (session, text) => Appl.getCollNegozi(session, TENANT, text, 'ITA'),
  },
  {
    name: 'a page',
    select: `${SELECT} and p."Attivo" order by n."Nome" limit ${PAGE}`,
    run: (session, text) => Appl.getCollNegoziNew(session, PAGE, 0, TENANT, text, 'ITA'),
  },
  {
    name: 'around a point',
    select: SELECT,
    // With the whole town inside the circle, the select needs no condition on distance. It also
    // does without p."Attivo", which would drop shops that have no product, because null is not
    // true.
    run: (session, text) => Appl.loadNegoziSub(session, TENANT, text, 'ITA', CIRCLE),
  },
]

export const benchmarks: Benchmark[] = [
  { name: 'searching shops with 10,000 products', target: 2, run: () => withPostgres(measure) },
]

async function measure(url: string): Promise<Measurement> {
  // Each step builds on the one before: first the tables, then the town in them, then copies of
  // its products.
  await installDatabase(url, definition)
  await fillTown(url, { passwords: { ada: 'Ada-1234', gino: 'Gino-123' }, cipherKey: 'bench' })
  const pools = new PostgresPools()
  const client = new pg.Client(url)
  try {
    await client.connect()
    await addProducts(client)
    const application = new Application({ offline: false })
    registerDataClasses(application)
    registerCloudParts(application, cloudParts)
    const session = application.createSession()
    const database = new (postgresClass(pools))(session)
    database.setOptions(url)
    database.schema = definition
    // The searches receive the session but no database, so the database is entered there under the
    // definition's name.
    session.defaultInstance.set(definition.name, database)

    const ratios: number[] = []
    const notes: string[] = []
    for (const { name, select, run } of SEARCHES)
      for (const text of TEXTS) {
        const times = { ours: [] as number[], alone: [] as number[] }
        for (let round = 0; round < ROUNDS; round++) {
          // Both ways take turns within a round, so a slow spell of the machine touches both. The
          // select needs the wildcards around the text, as in %pane%, while our search gets the
          // bare word.
          const [alone, found] = await timed(
            async () => (await client.query<object>(select, [`%${text}%`])).rows.length,
          )
          const [ours, count] = await timed(async () => (await run(session, text)).length)
          // Times are comparable only if both answered the same question. A text found nowhere
          // passes with 0 on both sides.
          if (found !== count) throw new Error(`"${text}" is in ${found} shops, and ${count} were found`)
          times.alone.push(alone)
          times.ours.push(ours)
        }
        const [ours, alone] = [median(times.ours), median(times.alone)]
        ratios.push(ours / alone)
        notes.push(`${name} for "${text}" ${ours.toFixed(0)} ms, plain select ${alone.toFixed(0)} ms`)
      }
    // The worst pair decides, so one slow search can't hide behind fast ones: 1.1, 1.4 and 3 give
    // 3.
    return { ratio: Math.max(...ratios), notes: notes.join('; ') }
  } finally {
    await client.end()
    await pools.end()
  }
}

/**
 * The clock stops only after the search has delivered its rows and they are counted.
 */
async function timed(search: () => Promise<number>): Promise<[milliseconds: number, count: number]> {
  const start = performance.now()
  const count = await search()
  return [performance.now() - start, count]
}

/** Adds copies of the town's products with other names. */
async function addProducts(client: pg.Client): Promise<void> {
  // Reads the column names from the catalogue, so new columns are copied too. The key is left out
  // because each copy gets its own.
  const { rows } = await client.query<{ columns: string }>(
    `select string_agg(quote_ident(column_name), ',') columns from information_schema.columns
      where table_name = 'Prodotto' and column_name <> 'Codice'`,
  )
  // An aggregate without grouping gives exactly one row.
  const { columns } = rows[0]!
  // The new keys are kept in a table because both inserts below need the same ones. A temporary
  // table belongs to its connection, so all of this must run on one client. A hundred copies of
  // each product reach the limit only if the town has at least 100 products.
  await client.query(
    `create temp table copies as
       select gen_random_uuid() "key", p.* from "Prodotto" p, generate_series(1, 100) limit ${PRODUCTS}`,
  )
  // All other columns stay as they were, so a copy belongs to the same category as its original.
  await client.query(`insert into "Prodotto" ("Codice", ${columns}) select "key", ${columns} from copies`)
  // Two languages give each copy two names. All begin with "Pane", so "pane" matches every copy,
  // while the hexadecimal digits behind it can't contain "vesuvio".
  await client.query(
    `insert into "ProdottoLingua" ("Codice", "IDProdotto", "IDLingua", "Nome")
       select gen_random_uuid(), "key", language, 'Pane ' || md5("key"::text)
         from copies, unnest(array['ITA', 'ENG']) language`,
  )
  // Refreshes the planner's statistics, which would otherwise still describe the small tables.
  await client.query('analyze')
}

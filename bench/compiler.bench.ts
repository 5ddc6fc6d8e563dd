// Writes the SQL of a query. The yardstick is kysely with the same query.

import { DummyDriver, Kysely, PostgresAdapter, PostgresIntrospector, PostgresQueryCompiler } from 'kysely'
import { definition } from '../app/tables/definition'
import { PostgresPools } from '../runtime/database/postgres/pools'
import { postgresClass } from '../runtime/database/postgres/postgres'
import { asc, field, innerJoin, leftJoin, op, param, sql, table } from '../runtime/database/query'
import type { QueryObject } from '../runtime/database/query'
import { median } from './benchmark'
import type { Benchmark, Measurement } from './benchmark'

const ROUNDS = 40
const QUERIES = 2000

/**
 * Both queries take their columns from here, in this order. That keeps the two statements
 * comparable as text.
 */
const SELECTED = {
  Negozio: ['Codice', 'Nome', 'Indirizzo', 'Citta', 'Email'],
  CategoriaNegozio: ['Descrizione'],
  Prodotto: ['Codice', 'Nome', 'Prezzo'],
  ProdottoLingua: ['Descrizione'],
  CategoriaProdotto: ['Codice'],
  NegozioLingua: ['Titolo1'],
}
type Tables = Record<keyof typeof SELECTED, Record<string, string | boolean>>

export const benchmarks: Benchmark[] = [
  { name: 'compiling a select with five joins', target: 1, run: async () => measure() },
]

function measure(): Measurement {
  const database = new (postgresClass(new PostgresPools()))()
  database.schema = definition
  const query = ourQuery()
  // Both queries are built once, outside the timing. Only turning them into SQL is measured.
  const built = kyselyQuery()
  const ours = (): string => database.createSqlStatement(query, [])
  const theirs = (): string => built.compile().sql
  // The ratio means something only if both write the same statement, so a difference ends the
  // benchmark and shows both texts.
  if (plain(ours()) !== plain(theirs()))
    throw new Error(`Not the same:\n${plain(ours())}\n${plain(theirs())}`)
  const times = { ours: [] as number[], theirs: [] as number[] }
  // The two take turns in each round, so a slow spell of the machine affects both, and the medians
  // drop single outliers.
  for (let round = 0; round < ROUNDS; round++) {
    times.ours.push(microseconds(ours))
    times.theirs.push(microseconds(theirs))
  }
  const [our, their] = [median(times.ours), median(times.theirs)]
  // Below 1 means faster than kysely: 6 µs against 8 µs gives 0.75, which meets the target of 1.
  return { ratio: our / their, notes: `${our.toFixed(1)} µs, kysely ${their.toFixed(1)} µs` }
}

function ourQuery(): QueryObject {
  // The joined table's column comes first, as in kysely's joins below. Swapping the sides would
  // mean the same to the database but fail the text comparison.
  const equal = (name: string, of: string, other: string, to: string): ReturnType<typeof op> =>
    op('=', field(name, of), field(other, to))
  // The order of joins, conditions and sort fields must follow `kyselyQuery` for the same reason.
  return {
    type: 's',
    select: Object.entries(SELECTED).flatMap(([from, names]) => names.map((name) => field(name, from))),
    from: [
      table('Negozio'),
      innerJoin(table('CategoriaNegozio'), equal('Codice', 'CategoriaNegozio', 'IDCategoria', 'Negozio')),
      innerJoin(table('Prodotto'), equal('IDNegozio', 'Prodotto', 'Codice', 'Negozio')),
      innerJoin(
        table('CategoriaProdotto'),
        equal('Codice', 'CategoriaProdotto', 'IDCategoriaProdotto', 'Prodotto'),
      ),
      leftJoin(table('ProdottoLingua'), equal('IDProdotto', 'ProdottoLingua', 'Codice', 'Prodotto')),
      leftJoin(table('NegozioLingua'), equal('IDNegozio', 'NegozioLingua', 'Codice', 'Negozio')),
    ],
    where: [
      op('=', field('IDApp', 'Negozio'), param('vyk001', 'vc')),
      op('=', field('Attivo', 'Negozio'), param(true, 'b')),
      op('=', field('Attivo', 'Prodotto'), param(true, 'b')),
    ],
    order: [asc(field('Nome', 'Negozio')), asc(field('Nome', 'Prodotto'))],
    top: sql(20),
  }
}

function kyselyQuery(): { compile(): { sql: string } } {
  const kysely = new Kysely<Tables>({
    dialect: {
      createAdapter: () => new PostgresAdapter(),
      // Nothing is executed, so the query compiles without a database connection.
      createDriver: () => new DummyDriver(),
      createIntrospector: (database) => new PostgresIntrospector(database),
      createQueryCompiler: () => new PostgresQueryCompiler(),
    },
  })
  const columns = Object.entries(SELECTED).flatMap(([from, names]) =>
    names.map((name) => `${from as keyof Tables}.${name}` as const),
  )
  return kysely
    .selectFrom('Negozio')
    .innerJoin('CategoriaNegozio', 'CategoriaNegozio.Codice', 'Negozio.IDCategoria')
    .innerJoin('Prodotto', 'Prodotto.IDNegozio', 'Negozio.Codice')
    .innerJoin('CategoriaProdotto', 'CategoriaProdotto.Codice', 'Prodotto.IDCategoriaProdotto')
    .leftJoin('ProdottoLingua', 'ProdottoLingua.IDProdotto', 'Prodotto.Codice')
    .leftJoin('NegozioLingua', 'NegozioLingua.IDNegozio', 'Negozio.Codice')
    .select(columns)
    .where('Negozio.IDApp', '=', 'vyk001')
    .where('Negozio.Attivo', '=', true)
    .where('Prodotto.Attivo', '=', true)
    .orderBy('Negozio.Nome', 'asc')
    .orderBy('Prodotto.Nome', 'asc')
    .limit(20)
}

/** Removes differences that don't matter: line breaks, quotes, "outer", a bound limit. */
function plain(text: string): string {
  // The limit goes before line breaks are folded, because `.*` stops at the end of a line. Folding
  // first would remove everything after the limit, wherever it stood.
  return text
    .replaceAll(/"|outer |limit.*/g, '')
    .replaceAll(/\s+/g, ' ')
    .trim()
}

function microseconds(compile: () => string): number {
  // Reading a character of each text keeps the engine from skipping unused work. The index runs up
  // to 99, so a statement shorter than 100 characters would make the sum NaN and end in the error
  // below.
  let length = 0
  const start = performance.now()
  for (let i = 0; i < QUERIES; i++) length += compile().charCodeAt(i % 100)
  const time = performance.now() - start
  if (!length) throw new Error('Nothing was written')
  // From milliseconds for all calls to microseconds for one: 12 ms for 2000 calls are 6 µs.
  return (time * 1000) / QUERIES
}

// The phone's database gives what the cloud's gives for the same queries.

import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { definition } from '../../../app/tables/definition'
import type { ColumnName } from '../../../app/tables/definition'
import type { DataType } from '../../values/convert'
import type { Database } from '../database'
import type { Row } from '../driver'
import {
  as,
  asc,
  desc,
  field,
  fn,
  leftJoin,
  list,
  op,
  param,
  set,
  sql,
  subquery,
  table,
  value,
} from '../query'
import type { QueryObject, QueryToken } from '../query'
import { stores } from '../../../test/support/databases'
import type { TestStore } from '../../../test/support/databases'

/**
 * Takes a single digit: id(4) ends in 000000000004 and has the usual 36 characters, while a number
 * with two digits would make it too long.
 */
const id = (n: number): string => `00000000-0000-4000-8000-00000000000${n}`
/**
 * Written in capitals here but inserted in small letters, so that the test of identifiers can see
 * that case makes no difference and that capitals are read back.
 */
const guid = 'ABCDEF01-0000-4000-8000-000000000001'
/**
 * Half an hour before midnight on a leap day, with milliseconds: a shift of the time zone would
 * change the day, and a loss of precision would show.
 */
const since = new Date('2024-02-29T23:30:00.250Z')

/**
 * Expected lists below follow the order of these codes: Pizza, Birra, Panino. The first two leave
 * out MostraPrezzo, which is then read as null, and Birra has no Posizione. Tests that add a
 * product must remove it again, since others count on exactly these three.
 */
const products: Partial<Record<ColumnName<'Prodotto'>, unknown>>[] = [
  { Codice: id(1), CodiceInterno: 'Pizza', Prezzo: 6.1, Posizione: 2, Tipo: 'F' },
  { Codice: id(2), CodiceInterno: 'Birra', Prezzo: 4.2, Posizione: null, Tipo: 'F' },
  { Codice: id(3), CodiceInterno: 'Panino', Prezzo: 5, Posizione: 1, Tipo: 'V', MostraPrezzo: true },
]
/**
 * Spread before a product's own values, so that a product could override any of them.
 */
const required = {
  IDNegozio: id(9),
  IDCategoriaProdotto: id(9),
  Assemblato: false,
  Attivo: true,
  Whatsapp: false,
}
/**
 * Each has something that a statement might misread: quotes, backslashes, marks of parameters,
 * wildcards, line breaks, characters outside the basic plane, or nothing at all.
 */
const texts = [
  "L'ora d'oro",
  'C:\\new\\',
  'due "virgolette", ` e ´',
  'perché? $1 ?1 %s _',
  'riga\r\nnuova\ttab',
  '🍕🇮🇹',
  '',
]

const opened: TestStore[] = []
let cloud: Database
let phone: Database
/**
 * Not constant, because the test of texts leaves one of them out for a while.
 */
let others: [kind: string, Database][]

beforeAll(async () => {
  const open = async (openStore: () => Promise<TestStore>): Promise<Database> => {
    const store = await openStore()
    // Noted before the schema is built, so afterAll closes the store even if that step fails.
    opened.push(store)
    const database = store.open(definition)
    await database.updateSchema()
    return database
  }
  cloud = await open(stores.PostgreSQL)
  phone = await open(stores.SQLite)
  others = []
  for (const kind of ['MySQL', 'SQL Server', 'Oracle'] as const) others.push([kind, await open(stores[kind])])
  for (const product of products) await inBoth(() => insert('Prodotto', { ...required, ...product }))
  await inBoth(() =>
    insert('ProdottoLingua', { Codice: id(1), IDProdotto: id(1), IDLingua: 'ITA', Nome: 'Margherita' }),
  )
  // The only row of LogTable that stays for the whole run. The test of identifiers searches for it
  // by its moment.
  await inBoth(() => insert('LogTable', { Codice: guid.toLowerCase(), DataCreazione: since }))
})

afterAll(async () => {
  for (const store of opened) await store.close()
})

/**
 * The token function decides how the values enter the query. Tests pass value and param in turn to
 * try both ways with the same record.
 */
function insert(name: string, record: Row, token: (value: unknown) => QueryToken = value): QueryObject {
  return {
    type: 'i',
    table: name,
    select: Object.entries(record).map(([column, v]) => set(column, token(v))),
  }
}

async function run(
  database: Database,
  query: QueryObject,
  types: Record<string, DataType> = {},
): Promise<readonly Row[]> {
  const parameters: unknown[] = []
  // Making the statement comes first, because it is handed the array of parameters that is then
  // executed along with the text.
  const text = database.createSqlStatement(query, parameters)
  const result = await database.executeSQL(text, query.type === 's', parameters)
  return database.getRows(result, {
    columns: new Map(Object.entries(types).map(([name, datatype]) => [name, { datatype }])),
  })
}

/** The rows, which must be the same in both. */
async function inBoth(
  makeQuery: () => QueryObject,
  types?: Record<string, DataType>,
): Promise<readonly Row[]> {
  // The cloud's rows are the measure for all the others. The query is made anew for each database,
  // so none gets an object that has already been through another's compiler.
  const rows = await run(cloud, makeQuery(), types)
  expect(await run(phone, makeQuery(), types)).toEqual(rows)
  // The kind is the message of the assertion, which tells what database differs.
  for (const [kind, database] of others) expect(await run(database, makeQuery(), types), kind).toEqual(rows)
  return rows
}

/** What an expression gives for each product, in the order of their codes. */
async function evaluate(token: QueryToken, type: DataType): Promise<unknown[]> {
  const rows = await inBoth(
    () => ({ type: 's', select: [as(token, 'x')], from: [table('Prodotto')], order: [asc(field('Codice'))] }),
    { x: type },
  )
  return rows.map(({ x }) => x)
}

test('all databases join, sort and limit alike', async () => {
  const products = (order: QueryToken, more: Partial<QueryObject> = {}): QueryObject => ({
    type: 's',
    select: [
      field('CodiceInterno', 'A'),
      field('Nome', 'B'),
      field('Posizione', 'A'),
      field('MostraPrezzo', 'A'),
    ],
    from: [
      table('Prodotto', 'A'),
      leftJoin(table('ProdottoLingua', 'B'), op('=', field('IDProdotto', 'B'), field('Codice', 'A'))),
    ],
    order: [order],
    ...more,
  })
  const types: Record<string, DataType> = {
    CodiceInterno: 'vc',
    Nome: 'vc',
    Posizione: 'i',
    MostraPrezzo: 'b',
  }
  const position = field('Posizione', 'A')
  // Empty positions come last in ascending order: 1, 2, null. Only Pizza has a translation, so the
  // left join gives null names for the other two.
  expect(await inBoth(() => products(asc(position)), types)).toEqual([
    { CodiceInterno: 'Panino', Nome: null, Posizione: 1, MostraPrezzo: true },
    { CodiceInterno: 'Pizza', Nome: 'Margherita', Posizione: 2, MostraPrezzo: null },
    { CodiceInterno: 'Birra', Nome: null, Posizione: null, MostraPrezzo: null },
  ])
  expect(await inBoth(() => products(desc(position), { offset: sql(1) }), types)).toHaveLength(2)
  // The key of a row that isn't there is empty.
  const byTexts = (): QueryObject => products(asc(field('Codice', 'B')), { top: sql(1) })
  // With empty keys sorted last, the only joined row comes first, and the limit of one picks
  // Pizza's.
  expect(await inBoth(byTexts, types)).toMatchObject([{ Nome: 'Margherita' }])
  expect(await inBoth(() => products(desc(position), { top: sql(1), offset: sql(1) }), types)).toHaveLength(1)

  const name = field('CodiceInterno')
  const names: QueryObject = { type: 's', select: [name], from: [table('Prodotto')] }
  // The union has six names, each one twice. Sorting and limit apply to the whole: Birra, Birra,
  // Panino are its first three. If they applied to one half only, the result would be different.
  const twice = (): QueryObject => ({
    ...names,
    union: { ...names, all: true },
    order: [asc(name)],
    top: sql(3),
  })
  expect(await inBoth(twice, { CodiceInterno: 'vc' })).toEqual(
    ['Birra', 'Birra', 'Panino'].map((CodiceInterno) => ({ CodiceInterno })),
  )
  // Order and limit must stay inside the subquery. It gives the one name with the highest price,
  // 6.1, and the outer query finds that product.
  const dearest = { ...names, order: [desc(field('Prezzo'))], top: sql(1) }
  const isDearest = (): QueryObject => ({ ...names, where: [op('in', name, subquery(dearest))] })
  expect(await inBoth(isDearest, { CodiceInterno: 'vc' })).toEqual([{ CodiceInterno: 'Pizza' }])
})

test('conditions and truth values take the place of each other', async () => {
  const [shown, place, name] = [field('MostraPrezzo'), field('Posizione'), field('CodiceInterno')]
  const codes = (...where: QueryToken[]): Promise<readonly Row[]> =>
    inBoth(() => ({ type: 's', select: [field('CodiceInterno')], from: [table('Prodotto')], where }), {
      CodiceInterno: 'vc',
    })
  // A bare column serves as a condition here. Its value is null for Pizza and Birra, which
  // therefore don't match.
  expect(await codes(shown)).toEqual([{ CodiceInterno: 'Panino' }])
  // A comparison, a column in a list and a plain true are joined here; only Panino, with position
  // 1, meets them all.
  expect(await codes(op('and', op('>', place, value(0)), list(shown)), value(true))).toHaveLength(1)
  // The list is a flat run of tokens, where the column before "or" is a condition of its own but
  // the one before "=" is an operand. Panino matches by the first, Pizza by the second.
  expect(await codes(list(shown, op('or'), place, op('='), value(2)))).toHaveLength(2)
  // Without coalesce, "not" would turn null into null and find nothing. With it, the two products
  // without a value count as false and are found.
  expect(await codes(op('not', fn('coalesce', shown, value(false))))).toHaveLength(2)
  const isBeer = [name, op('like'), value('b%')]
  expect(await codes(list(place, op('is null'), op('or'), ...isBeer, op('or'), shown))).toHaveLength(2)
  const either = [sql('('), ...isBeer, op('or'), shown, sql(')')]
  // Panino has a position, so the one match must be Birra. It is found by the pattern 'b%', which
  // shows that "like" ignores case.
  expect(await codes(list(...either, op('and'), place, op('is null')))).toHaveLength(1)
  // The "and" between the bounds is given as raw text, since it belongs to the range and doesn't
  // join two conditions. Positions 1 and 2 lie in the range, and leaving out Pizza keeps only
  // Panino.
  const range = [place, sql('between'), value(1), sql('and'), value(2)]
  expect(await codes(list(...range, op('and'), op('not'), name, op('='), value('Pizza')))).toHaveLength(1)
  expect(await evaluate(op('is null', place), 'b')).toEqual([false, true, false])
  // A condition that is null takes the second branch, as false does.
  expect(await evaluate(fn('if', shown, value('yes'), value('no')), 'vc')).toEqual(['no', 'no', 'yes'])
})

test('all databases group and add up alike', async () => {
  // The query names no grouping and puts an aggregate among its conditions. The result still has
  // to be grouped by Tipo and filtered by the size of the group: F has two products with 6.1 + 4.2
  // = 10.3, while V has one and drops out.
  const query = (): QueryObject => ({
    type: 's',
    select: [field('Tipo'), as(fn('sum', field('Prezzo')), 'total'), as(fn('count', sql('*')), 'n')],
    from: [table('Prodotto')],
    where: [op('>', fn('count', sql('*')), value(1))],
  })
  expect(await inBoth(query, { Tipo: 'vc', total: 'd', n: 'i' })).toEqual([{ Tipo: 'F', total: 10.3, n: 2 }])
  // Sorting uses the alias of the aggregate. The null position of Birra doesn't count, so the
  // largest for F is 2.
  const largest = (): QueryObject => ({
    type: 's',
    select: [field('Tipo'), as(fn('max', field('Posizione')), 'x')],
    from: [table('Prodotto')],
    order: [desc(sql('x'))],
  })
  expect(await inBoth(largest, { Tipo: 'vc', x: 'i' })).toEqual([
    { Tipo: 'F', x: 2 },
    { Tipo: 'V', x: 1 },
  ])
  const over = (name: string, column: string): QueryObject => ({
    type: 's',
    select: [as(fn(name, field(column)), 'x')],
    from: [table('Prodotto')],
  })
  // Null is left out of the average and the result isn't cut to a whole number: (2 + 1) / 2 = 1.5.
  expect(await inBoth(() => over('avg', 'Posizione'), { x: 'd' })).toEqual([{ x: 1.5 }])
  // The phone can't compute this.
  for (const [kind, database] of [['PostgreSQL', cloud] as const, ...others]) {
    const [row] = await run(database, over('stdDev', 'Prezzo'), { x: 'f' })
    // This is the deviation of a sample. The mean is 5.1, the squares of the differences add up to
    // 1.82, and the root of 1.82 / 2 is about 0.9539.
    expect(row!.x, kind).toBeCloseTo(0.9539)
  }
})

test('all databases have the same functions', async () => {
  const price = field('Prezzo')
  const name = field('CodiceInterno')
  expect(await evaluate(fn('ceil', price), 'i')).toEqual([7, 5, 5])
  // Negative prices tell the two functions apart: for -6.1, floor goes down to -7, while int below
  // cuts towards zero and gives -6.
  expect(await evaluate(fn('floor', op('-', value(0), price)), 'i')).toEqual([-7, -5, -5])
  expect(await evaluate(fn('int', op('-', value(0), price)), 'i')).toEqual([-6, -4, -5])
  // Only one character is missing from the shorter names, so just the first character of the
  // filler is used.
  expect(await evaluate(fn('lpad', name, value(6), value('.x')), 'vc')).toEqual([
    '.Pizza',
    '.Birra',
    'Panino',
  ])
  // A text longer than the wanted length is cut down to it, and no filler is added.
  expect(await evaluate(fn('rpad', name, value(3), value('.')), 'vc')).toEqual(['Piz', 'Bir', 'Pan'])
  expect(await evaluate(fn('right', name, param(2)), 'vc')).toEqual(['za', 'ra', 'no'])
  expect(await evaluate(fn('find', value('a'), name), 'i')).toEqual([5, 5, 2])
  // The search starts at the fourth character, but the position still counts from the start of the
  // text. In Panino it passes over the n at 3 and finds the one at 5. No match gives 0.
  expect(await evaluate(fn('find', param('n'), name, param(4)), 'i')).toEqual([0, 0, 5])
  expect(await evaluate(fn('toDate', value(2024), value(2), value(9)), 'da')).toContainEqual(
    new Date('2024-02-09'),
  )
  // Characters are counted, not bytes: the accented letter counts once.
  expect(await evaluate(fn('length', value('perché')), 'i')).toEqual([6, 6, 6])
  expect(await evaluate(fn('sign', op('-', price, value(5))), 'i')).toEqual([1, -1, 0])
})

test('days can be put together from columns, and times taken from moments', async () => {
  // The first row is Pizza with position 2, so the year is 2022 + 2 = 2024. Only that row is
  // checked.
  const day = fn('toDate', op('+', value(2022), field('Posizione')), value(2), value(9))
  const query: QueryObject = {
    type: 's',
    select: [as(day, 'day'), as(fn('getTime', fn('now')), 'time')],
    from: [table('Prodotto')],
    order: [asc(field('Codice'))],
  }
  // What stands in for Oracle can't compute this.
  for (const database of [cloud, phone]) {
    const [row] = await run(database, query, { day: 'da', time: 'ti' })
    expect(row).toEqual({ day: new Date('2024-02-09'), time: expect.any(Date) })
  }
})

test('decimal numbers stay decimal, and are rounded as they are stored', async () => {
  const price = field('Prezzo')
  expect(await evaluate(op('/', price, value(2)), 'd')).toEqual([3.05, 2.1, 2.5])
  // The digits must not be cut to the two decimals of a price: (6.1 + 1) / 4 is 1.775.
  expect(await evaluate(op('/', op('+', price, value(1)), value(4)), 'd')).toEqual([1.775, 1.3, 1.5])
  // 2.05 goes twice into each price, which leaves 6.1 - 4.1 = 2 for Pizza and 0.1 for Birra, with
  // no binary remainder.
  expect(await evaluate(op('%', price, value(2.05)), 'd')).toEqual([2, 0.1, 0.9])
  // Two whole numbers divide without a fraction: 2 / 2 = 1, and 1 / 2 gives 0. Null stays null.
  expect(await evaluate(op('/', field('Posizione'), value(2)), 'i')).toEqual([1, null, 0])
  // 6.1 * 0.45 is 2.745, exactly halfway, and goes up to 2.75.
  expect(await evaluate(fn('round', op('*', price, value(0.45)), value(2)), 'd')).toEqual([2.75, 1.89, 2.25])
  // Cutting doesn't round: 4.2 * 1.1 is 4.62, which becomes 4.6.
  expect(await evaluate(fn('trunc', op('*', price, value(1.1)), value(1)), 'd')).toEqual([6.7, 4.6, 5.5])
  const where = (): QueryToken[] => [op('=', field('Codice'), value(id(4)))]
  const stored = (): Promise<readonly Row[]> =>
    inBoth(() => ({ type: 's', select: [price], from: [table('Prodotto')], where: where() }), { Prezzo: 'd' })
  const more = (): QueryToken => set('Prezzo', op('*', price, value(1.5)))
  for (const token of [value, param]) {
    await inBoth(() => insert('Prodotto', { ...required, Codice: id(4), Prezzo: 2.675 }, token))
    // As a binary number 2.675 lies slightly below the half and would round to 2.67, so 2.68 shows
    // that it was handled as a decimal.
    expect(await stored()).toEqual([{ Prezzo: 2.68 }])
    await inBoth(() => ({ type: 'u', table: 'Prodotto', select: [more()], where: where() }))
    // The update starts from the rounded price: 2.68 * 1.5 = 4.02. From 2.675 it would have been
    // 4.0125, stored as 4.01.
    expect(await stored()).toEqual([{ Prezzo: 4.02 }])
    // The row must go before the next round, which inserts the same code again.
    await inBoth(() => ({ type: 'd', table: 'Prodotto', where: where() }))
  }
})

test('whole numbers and texts are stored as the cloud stores them', async () => {
  const where = [op('=', field('Codice'), value(id(4)))]
  // Each case starts from a fresh row with price 6.1 and position 7, and removes it at the end, so
  // no case sees what another has stored.
  const stored = async (database: Database, ...select: QueryToken[]): Promise<readonly Row[]> => {
    await run(database, insert('Prodotto', { ...required, Codice: id(4), Prezzo: 6.1, Posizione: 7 }))
    await run(database, { type: 'u', table: 'Prodotto', select, where })
    const query: QueryObject = {
      type: 's',
      select: [field('Posizione'), field('CodiceInterno')],
      from: [table('Prodotto')],
      where,
    }
    const rows = await run(database, query, { Posizione: 'i', CodiceInterno: 'vc' })
    await run(database, { type: 'd', table: 'Prodotto', where })
    return rows
  }
  const [place, price] = [field('Posizione'), field('Prezzo')]
  // Fractions are rounded as they go into a whole number column, with halves away from zero: 2.5
  // becomes 3, -2.5 becomes -3, and 7 * 1.5 = 10.5 becomes 11. The price 6.1 becomes 6.
  for (const [token, Posizione] of [
    [value(2.5), 3],
    [value(-2.5), -3],
    [value(null), null],
    [price, 6],
    [op('*', place, value(1.5)), 11],
    [op('+', place, value(900_000_000)), 900_000_007],
  ] as const)
    for (const database of [cloud, phone]) {
      // The truth value goes into a text column and has to arrive there as the word "true".
      const select = [set('Posizione', token), set('CodiceInterno', value(true))]
      expect(await stored(database, ...select)).toEqual([{ Posizione, CodiceInterno: 'true' }])
    }
})

test('a day is written and found by a point in time', async () => {
  for (const token of [value, param]) {
    await inBoth(() =>
      insert('ChiusuraNegozio', { Codice: id(1), IDNegozio: id(9), DataDal: since, DataAl: since }, token),
    )
    // The moment is at 23:30, but the column holds only a day. The second condition can hold only
    // if the time is dropped from the moment as well, because 23:30 isn't before or at the start
    // of the same day.
    const conditions = [op('=', field('DataDal'), token(since)), op('<=', token(since), field('DataAl'))]
    const days = (where: QueryToken[]): QueryObject => ({
      type: 's',
      select: [field('DataDal')],
      from: [table('ChiusuraNegozio')],
      where,
    })
    expect(await inBoth(() => days(conditions), { DataDal: 'da' })).toHaveLength(1)
    // Without conditions this empties the table, so the next round can insert the same code.
    await inBoth(() => ({ type: 'd', table: 'ChiusuraNegozio' }))
  }
})

test('a time of day is written and found as a text or a point in time', async () => {
  // A time of day is read as a moment on the first of January 1970 in UTC, which is why this value
  // serves both as input and as the expected result.
  const noon = new Date('1970-01-01T12:30:00.000Z')
  await inBoth(() => insert('App', { Codice: 'x', Nome: 'x', IDLinguaDefault: 'ITA' }))
  for (const token of [value, param])
    for (const time of ['12:30', noon]) {
      await inBoth(() =>
        insert('FasciaOraria', { Codice: id(1), IDApp: 'x', Dalle: time, Alle: noon }, token),
      )
      // The search crosses the two forms: Dalle is compared with a point in time and Alle with a
      // text, whatever form was written.
      const query = (): QueryObject => ({
        type: 's',
        select: [field('Dalle')],
        from: [table('FasciaOraria')],
        where: [op('=', field('Dalle'), token(noon)), op('<=', field('Alle'), token('12:30'))],
      })
      expect(await inBoth(query, { Dalle: 'ti' })).toEqual([{ Dalle: noon }])
      await inBoth(() => ({ type: 'd', table: 'FasciaOraria' }))
    }
})

test('what happened a minute ago lies before now', async () => {
  const where = (): QueryToken[] => [op('=', field('Codice'), value(id(1)))]
  // Each database gets a moment of its own, since the query is made anew. That does no harm,
  // because only the code is read back and compared.
  await inBoth(() => insert('LogTable', { Codice: id(1), DataCreazione: new Date(Date.now() - 60_000) }))
  for (const now of ['now', 'nowts']) {
    const query = (): QueryObject => ({
      type: 's',
      select: [field('Codice')],
      from: [table('LogTable')],
      where: [...where(), op('<', field('DataCreazione'), fn(now))],
    })
    expect(await inBoth(query, { Codice: 'id' }), now).toHaveLength(1)
  }
  // The condition keeps the row from beforeAll, which the next test needs.
  await inBoth(() => ({ type: 'd', table: 'LogTable', where: where() }))
})

test('identifiers in any case and points in time', async () => {
  // Moving the clock two hours on and marking it +02:00 names the same instant: 01:30:00.250 on
  // the first of March there is 23:30:00.250 UTC on 29 February.
  const elsewhere = new Date(since.getTime() + 7_200_000).toISOString().replace('Z', '+02:00')
  const query = (): QueryObject => ({
    type: 's',
    select: [field('Codice'), field('DataCreazione')],
    from: [table('LogTable')],
    where: [
      op('=', field('DataCreazione'), value(since)),
      op('=', field('DataCreazione'), param(since, 'dt')),
      op('=', field('DataCreazione'), value(elsewhere)),
      op('=', field('DataCreazione'), param(elsewhere)),
    ],
  })
  // The row is found only if all four conditions hold, so every way of writing the moment must
  // mean the same instant. The code was inserted in small letters and comes back in capitals.
  expect(await inBoth(query, { Codice: 'id', DataCreazione: 'dt' })).toEqual([
    { Codice: guid, DataCreazione: since },
  ])
})

test.each(texts)('%j is written, found and read', async (text) => {
  const all = others
  // Registered before the list is narrowed, so the full list returns even when an assertion fails,
  // and the next text is tried on every database again.
  onTestFinished(() => void (others = all))
  // In Oracle an empty text is no value.
  if (text === '') others = all.filter(([kind]) => kind !== 'Oracle')
  for (const token of [value, param]) {
    // The row of the previous round has the same code, so it must go first.
    await inBoth(() => ({ type: 'd', table: 'Icona' }))
    await inBoth(() => insert('Icona', { Codice: id(1), Filename: '', Descrizione: text }))
    const find = (operator: string): Promise<readonly Row[]> =>
      inBoth(
        () => ({
          type: 's',
          select: [field('Descrizione')],
          from: [table('Icona')],
          where: [op(operator, field('Descrizione'), token(text))],
        }),
        { Descrizione: 'vc' },
      )
    expect(await find('=')).toEqual([{ Descrizione: text }])
    // As a pattern, each text must still match itself. That covers the backslashes of the path,
    // which must not be taken for escapes.
    expect(await find('like')).toEqual([{ Descrizione: text }])
  }
})

test('a text with a character that no statement can hold loses it on both sides', async () => {
  for (const database of [cloud, phone])
    for (const token of [value, param]) {
      await run(database, { type: 'd', table: 'Icona' })
      await run(database, insert('Icona', { Codice: id(1), Filename: '', Descrizione: "a\0'b" }, token))
      const query: QueryObject = { type: 's', select: [field('Descrizione')], from: [table('Icona')] }
      // Only the zero character disappears. The quote right after it stays, and the text doesn't
      // end at the gap.
      expect(await run(database, query, { Descrizione: 'vc' })).toEqual([{ Descrizione: "a'b" }])
    }
})

test('bytes come back as they were stored, also in a row that replaces another', async () => {
  const store = await stores.SQLite()
  const database = store.open({
    id: 'm',
    name: 'Photos',
    type: 'Photos',
    cs: true,
    tables: [
      {
        id: 't',
        name: 'Photo',
        fields: [
          { id: 'c', name: 'Code', datatype: 'i', pk: true, notn: true },
          { id: 'd', name: 'Data', datatype: 'bl' },
        ],
      },
    ],
  })
  await database.updateSchema()
  // Every write uses code 1, so the first inserts the row and the later ones replace it. A new row
  // instead would make the read return more than one.
  const write = (token: QueryToken): Promise<readonly Row[]> =>
    run(database, {
      type: 'i',
      upsert: true,
      table: 'Photo',
      select: [set('Code', value(1)), set('Data', token)],
    })
  const read = (): Promise<readonly Row[]> =>
    run(database, { type: 's', select: [field('Data')], from: [table('Photo')] }, { Data: 'bl' })
  // An empty array must come back as empty bytes and not as null, which is tried right after it.
  // Each value goes in as a typed parameter, an untyped one and a plain value.
  for (const bytes of [new Uint8Array([0, 39, 255]), new Uint8Array(), null])
    for (const token of [param(bytes, 'bl'), param(bytes), value(bytes)]) {
      await write(token)
      expect(await read()).toEqual([{ Data: bytes }])
    }
})

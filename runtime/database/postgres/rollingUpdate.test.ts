// A new version of the tables is installed while an old one works with them. The old one must notice nothing: beside it,
// the same work is done in a database that nobody changes.

import { afterEach, expect, test } from 'vitest'
import { dice, seeds } from '../../../test/support/dice'
import { createTestDatabase } from '../../../test/support/postgres'
import type { TestDatabase } from '../../../test/support/postgres'
import { asc, field, op, set, table, value } from '../query'
import type { QueryObject } from '../query'
import type { DataModelSchema, FieldDefinition, TableDefinition } from '../schema/definition'
import { StatementError } from '../statementError'
import { PostgresPools } from './pools'
import { postgresClass } from './postgres'
import type { Postgres } from './postgres'

type Tables = readonly TableDefinition[]
type Dice = ReturnType<typeof dice>

const column = (name: string, datatype: FieldDefinition['datatype'], more = {}): FieldDefinition => {
  return { id: name, name, datatype, ...more }
}
const code = column('Code', 'id', { pk: true, notn: true })
const FIRST: Tables = [
  {
    id: 'Shop',
    name: 'Shop',
    fields: [
      code,
      column('Name', 'vc', { maxlen: 20, notn: true }),
      column('Rank', 'i', { defval: 3 }),
      column('Open', 'b', { notn: true }),
      column('Short', 'vc', { uq: true }),
    ],
    indexes: [{ id: 'ByName', name: 'ByName', fields: ['Name'] }],
  },
  {
    id: 'Product',
    name: 'Product',
    fields: [
      code,
      column('IDShop', 'id', { notn: true }),
      column('IDMaker', 'id'),
      column('Price', 'd', { notn: true }),
      column('Label', 'vc'),
      column('Since', 'da', { notn: true }),
    ],
    fks: [{ id: 'ToShop', name: 'ToShop', t: 'Shop', ur: 'n', dr: 'c', refs: { IDShop: 'Code' } }],
    indexes: [
      { id: 'ByShop', name: 'ByShop', fields: ['IDShop'] },
      { id: 'ByLabel', name: 'ByLabel', un: true, fields: ['IDShop', 'Label'] },
    ],
  },
]

const model = (tables: Tables): DataModelSchema => ({
  id: 'm',
  name: 'Model',
  type: 'Model',
  cs: true,
  tables,
})

/** Each process has its own pools. */
const processes: PostgresPools[] = []
const databases: TestDatabase[] = []

afterEach(async () => {
  await Promise.all(processes.splice(0).map((pools) => pools.end()))
  await Promise.all(databases.splice(0).map((database) => database.drop()))
})

async function create(): Promise<string> {
  const database = await createTestDatabase()
  databases.push(database)
  return database.url
}

function open(url: string, tables: Tables): { database: Postgres; end: () => Promise<void> } {
  const pools = new PostgresPools()
  processes.push(pools)
  const database = new (postgresClass(pools))()
  database.setOptions(url)
  database.schema = model(tables)
  return {
    database,
    async end() {
      processes.splice(processes.indexOf(pools), 1)
      await pools.end()
    },
  }
}

/** What the statement has done: rows, or why it was refused. */
async function run(database: Postgres, query: QueryObject): Promise<unknown> {
  const parameters: unknown[] = []
  const text = database.createSqlStatement(query, parameters)
  try {
    const { rows, affectedRows } = await database.executeSQL(text, query.type === 's', parameters)
    return query.type === 's' ? rows : affectedRows
  } catch (error) {
    if (!(error instanceof StatementError)) throw error
    return `refused: ${error.code}`
  }
}

function rowsOf(database: Postgres, tables: Tables): Promise<unknown[]> {
  const read = ({ name, fields }: TableDefinition): QueryObject => {
    const select = fields.map((one) => field(one.name))
    return { type: 's', select, from: [table(name)], order: [asc(field('Code'))] }
  }
  return Promise.all(tables.map((one) => run(database, read(one))))
}

/** Everything that the server knows of the tables, except for the order of their columns. */
async function describeTables(database: Postgres): Promise<unknown> {
  const { rows } = await database.executeSQL(
    `select c.relname "of", format('%s %s %s %s', attname, format_type(atttypid, atttypmod), attnotnull, pg_get_expr(adbin, adrelid)) what
       from pg_class c join pg_attribute a on attrelid = c.oid and attnum > 0 and not attisdropped
       left join pg_attrdef d on adrelid = c.oid and adnum = attnum
      where relkind = 'r' and relnamespace = 'public'::regnamespace
     union all select conrelid::regclass::text, conname || pg_get_constraintdef(oid) || convalidated from pg_constraint
      where connamespace = 'public'::regnamespace and contype <> 'n'
     union all select tablename, indexdef from pg_indexes where schemaname = 'public' order by 1, 2`,
    true,
  )
  return rows
}

const uuid = (n: number): string => `00000000-0000-4000-8000-${String(n).padStart(12, '0')}`
const SHOPS = 4

/** Work as the app does it: rows are added, changed and deleted. Texts and numbers never come twice. */
function randomWork(tables: Tables, random: Dice, first: number): QueryObject[] {
  let next = first
  const valueFor = ({ datatype }: FieldDefinition): unknown => {
    next++
    if (datatype === 'id') return uuid(random(SHOPS))
    if (datatype === 'b') return next % 2 === 0
    if (datatype === 'da') return `2026-01-${10 + random(9)}`
    return datatype === 'vc' ? `t${next}` : next
  }
  const insert = ({ name, fields }: TableDefinition, key: number): QueryObject => ({
    type: 'i',
    table: name,
    select: fields.flatMap((one) => {
      if (one.pk) return [set(one.name, value(uuid(key)))]
      if (one.notn || random(3) > 0) return [set(one.name, value(valueFor(one)))]
      return random(2) ? [set(one.name, value(null))] : []
    }),
  })
  const shop = tables.find(({ name }) => name === 'Shop')
  const work = shop && first === 0 ? Array.from({ length: SHOPS }, (_value, i) => insert(shop, i)) : []
  for (let i = 0; i < 12; i++) {
    const one = tables[random(tables.length)]!
    const key = op('=', field('Code'), value(uuid(random(2) ? random(SHOPS) : first + 10 + random(12))))
    const changed = one.fields[1 + random(one.fields.length - 1)]
    if (random(4) || !changed) work.push(insert(one, first + 10 + i))
    else if (random(3))
      work.push({
        type: 'u',
        table: one.name,
        select: [set(changed.name, value(valueFor(changed)))],
        where: [key],
      })
    else work.push({ type: 'd', table: one.name, where: [key] })
  }
  return work
}

function pick<T>(list: readonly T[], random: Dice): T {
  return list[random(list.length)]!
}

/** Another definition with a few changes. */
function randomChange(tables: Tables, random: Dice): Tables {
  const one = pick(tables, random)
  const put = (changed: Partial<TableDefinition>): Tables =>
    tables.map((old) => (old === one ? { ...one, ...changed } : old))
  const some = pick(one.fields, random)
  const edit = (changed: Partial<FieldDefinition>): Tables =>
    some.pk ? tables : put({ fields: one.fields.map((old) => (old === some ? { ...old, ...changed } : old)) })
  const { fks = [], indexes = [] } = one
  const id = `New${random(1000)}`
  const ids = one.fields.filter(({ datatype, pk }) => datatype === 'id' && !pk)
  const isUsed = ({ refs }: { refs: Readonly<Record<string, string>> }): boolean => some.id in refs
  switch (random(15)) {
    case 0:
    case 1:
      return put({
        fields: [
          ...one.fields,
          column(id, pick(['i', 'vc', 'b', 'da', 'd'], random), { notn: random(2) === 1 }),
        ],
      })
    case 2:
      return put({ fields: [...one.fields, column(id, 'i', { notn: random(2) === 1, defval: 7 })] })
    case 3:
    case 4:
      return some.pk
        ? tables
        : put({
            fields: one.fields.filter((old) => old !== some),
            fks: fks.filter((key) => !isUsed(key)),
            indexes: indexes.filter(({ fields }) => !fields.includes(some.id)),
          })
    case 5:
    case 6:
      return edit({ notn: !some.notn })
    case 7:
      return edit({ uq: !some.uq && ['vc', 'i'].includes(some.datatype) })
    case 8:
      return some.datatype === 'i' ? edit({ defval: 100 + random(9) }) : tables
    case 9:
      return put({ indexes: [...indexes, { id, name: id, fields: [some.id], un: some.datatype === 'vc' }] })
    case 10:
      return put({ indexes: indexes.slice(1) })
    case 11:
      return put({ fks: random(2) ? fks.slice(1) : fks.map((key) => ({ ...key, dr: 'n' })) })
    case 12:
      return ids.length > 0
        ? put({
            fks: [
              ...fks,
              {
                id,
                name: id,
                t: 'Shop',
                dr: pick(['c', 'n', 'l'], random),
                refs: { [pick(ids, random).id]: 'Code' },
              },
            ],
          })
        : tables
    case 13:
      return [
        ...tables,
        {
          id,
          name: id,
          fields: [code, column('IDShop', 'id', { notn: true }), column('Text', 'vc')],
          fks: [{ id: `${id}Shop`, name: `${id}Shop`, t: 'Shop', dr: 'c', refs: { IDShop: 'Code' } }],
        },
      ]
    default:
      return random(2) ? edit({ name: id }) : edit({ datatype: 'vc', maxlen: 80 })
  }
}

/** The new version begins while the old one still runs. Its rows go again, so that the old one can be compared. */
async function beginBeside(database: Postgres, tables: Tables, random: Dice): Promise<void> {
  for (const work of randomWork(tables, random, 200)) {
    const transaction = await database.beginTransaction()
    const outcome = await transaction.run(() => run(database, work))
    await transaction.rollback()
    // It may refer to a shop that is gone, or delete one that is still needed.
    if (outcome !== 'refused: 23503') expect(typeof outcome).toBe('number')
  }
}

test.each(seeds(12))('an old version goes on as if nothing had changed, program %i', async (seed) => {
  const random = dice(seed)
  let wanted = FIRST
  for (let i = 0; i < 4; i++) wanted = randomChange(wanted, random)
  const [url, untouched] = [await create(), await create()]
  const old = open(url, FIRST)
  const reference = open(untouched, FIRST)
  const everywhere = async (work: QueryObject): Promise<void> => {
    expect(await run(old.database, work)).toEqual(await run(reference.database, work))
  }
  for (const { database } of [old, reference]) await database.updateSchema()
  for (const work of randomWork(FIRST, random, 0)) await everywhere(work)

  const young = open(url, wanted)
  const installing = young.database.updateSchema()
  for (const work of randomWork(FIRST, random, 100)) await everywhere(work)
  await installing
  for (const work of randomWork(FIRST, random, 300)) await everywhere(work)
  expect(await rowsOf(old.database, FIRST)).toEqual(await rowsOf(reference.database, FIRST))
  expect(await young.database.finishUpdate()).toBe(false)
  if ((await young.database.waitingChanges())?.needed.length === 0)
    await beginBeside(young.database, wanted, random)

  // The same rows under the new definition, when nobody is in the way.
  await old.end()
  await reference.end()
  const after = open(untouched, wanted)
  const failure = await after.database.updateSchema().then(() => null, String)
  if (failure) {
    await expect(young.database.updateSchema()).rejects.toThrow()
    return
  }
  expect(await young.database.finishUpdate()).toBe(true)
  // What takes long on many rows follows while the new version works.
  const [isDone] = await Promise.all([
    young.database.finishUpdate(),
    beginBeside(young.database, wanted, random),
  ])
  expect(isDone).toBe(true)
  expect(await young.database.compareSchema()).toBe('current')
  expect(await rowsOf(young.database, wanted)).toEqual(await rowsOf(after.database, wanted))
  await young.database.updateSchema()
  expect(await describeTables(young.database)).toEqual(await describeTables(after.database))
})

test('what a version has given up goes with the installation after it, when nobody needs it any more', async () => {
  const url = await create()
  const without = (...names: string[]): Tables =>
    FIRST.map((one) => ({ ...one, fields: one.fields.filter(({ name }) => !names.includes(name)) }))
  const columns = async ({ database }: ReturnType<typeof open>): Promise<string[]> => {
    const { tables } = await database.importSchema({ tables: ['Shop'] })
    return tables![0]!.fields!.map(({ name }) => name)
  }
  const first = open(url, FIRST)
  await first.database.updateSchema()
  const second = open(url, without('Rank'))
  await second.database.updateSchema()
  expect(await columns(second)).toContain('Rank')
  await first.end()

  const third = open(url, without('Rank', 'Open'))
  const install = async (): Promise<string[]> => {
    await third.database.updateSchema()
    return columns(third)
  }
  // The server may take a moment to see that a version has gone.
  await expect.poll(install).toEqual(['Code', 'Name', 'Open', 'Short'])
  await second.end()
  await expect.poll(install).toEqual(['Code', 'Name', 'Short'])
})

test('a version that runs already gets all that it lacks', async () => {
  const url = await create()
  await open(url, FIRST).database.updateSchema()
  await Promise.all(processes.splice(0).map((pools) => pools.end()))
  const wanted = FIRST.map((one) => ({
    ...one,
    fields: one.fields.map((old) => (old.name === 'Name' ? { ...old, maxlen: 40 } : { ...old, notn: true })),
  }))
  const [running, installing] = [open(url, wanted).database, open(url, wanted).database]
  expect(await running.compareSchema()).toBe('other')
  expect(await installing.updateSchema()).toBe(true)
  expect(await running.compareSchema()).toBe('current')
})

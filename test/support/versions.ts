// Random changes of a data model, and versions of an app that work with its tables at once.

import { afterEach } from 'vitest'
import type { QueryObject } from '../../runtime/database/query'
import type {
  DataModelSchema,
  FieldDefinition,
  TableDefinition,
} from '../../runtime/database/schema/definition'
import { StatementError } from '../../runtime/database/statementError'
import { PostgresPools } from '../../runtime/database/postgres/pools'
import { postgresClass } from '../../runtime/database/postgres/postgres'
import type { Postgres } from '../../runtime/database/postgres/postgres'
import type { dice } from './dice'
import { createTestDatabase } from './postgres'
import type { TestDatabase } from './postgres'

export type Tables = readonly TableDefinition[]
export type Dice = ReturnType<typeof dice>

/**
 * The id starts out equal to the name. A later renaming changes only the name, so keys and
 * indexes, which refer to ids, still fit. Whatever is in more wins over the other values.
 */
export const column = (name: string, datatype: FieldDefinition['datatype'], more = {}): FieldDefinition => {
  return { id: name, name, datatype, ...more }
}
const code = column('Code', 'id', { pk: true, notn: true })
export const FIRST: Tables = [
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

/**
 * The model's id is the same for all versions; only the tables differ.
 */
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

// Connections go first, because PostgreSQL refuses to drop a database that is still in use. splice
// empties both lists, so the next test starts with none.
afterEach(async () => {
  await Promise.all(processes.splice(0).map((pools) => pools.end()))
  await Promise.all(databases.splice(0).map((database) => database.drop()))
})

export async function create(): Promise<string> {
  const database = await createTestDatabase()
  databases.push(database)
  return database.url
}

export interface Version {
  readonly tables: Tables
  readonly database: Postgres
  end(): Promise<void>
}

/** A process of the app whose tables these are. */
export function open(url: string, tables: Tables): Version {
  const pools = new PostgresPools()
  processes.push(pools)
  // The class is made anew from these pools, so two versions opened with the same url share no
  // pools. Opening doesn't call updateSchema; that is up to the caller.
  const database = new (postgresClass(pools))()
  database.setOptions(url)
  database.schema = model(tables)
  return {
    tables,
    database,
    async end() {
      // Taken off the list first, so that afterEach doesn't end the same pools again.
      processes.splice(processes.indexOf(pools), 1)
      await pools.end()
    },
  }
}

/** What the statement has done: rows, or why it was refused. */
export async function run(database: Postgres, query: QueryObject): Promise<unknown> {
  // Goes in empty and is filled while the statement's text is built, so it must not be used before
  // that.
  const parameters: unknown[] = []
  const text = database.createSqlStatement(query, parameters)
  try {
    const { rows, affectedRows } = await database.executeSQL(text, query.type === 's', parameters)
    return query.type === 's' ? rows : affectedRows
  } catch (error) {
    // Only a refusal by the database becomes a result that tests can compare. Any other error goes
    // on to the caller.
    if (!(error instanceof StatementError)) throw error
    return `refused: ${error.code}`
  }
}

/**
 * Gives a fixed, well-formed UUID for a number: 7 ends in 000000000007. The number may have twelve
 * digits at most.
 */
export const uuid = (n: number): string => `00000000-0000-4000-8000-${String(n).padStart(12, '0')}`
/** These are there from the beginning, and others refer to them. */
export const SHOPS = 4

/**
 * The list must not be empty, or the result is undefined in spite of its type.
 */
export function pick<T>(list: readonly T[], random: Dice): T {
  return list[random(list.length)]!
}

/** Another definition with a few changes. */
export function randomChange(tables: Tables, random: Dice): Tables {
  // Table, column, new id and kind of change are drawn in each call, even if the change doesn't
  // need them all. The given tables are never altered, so a version that is open keeps its own
  // definition.
  const one = pick(tables, random)
  const put = (changed: Partial<TableDefinition>): Tables =>
    tables.map((old) => (old === one ? { ...one, ...changed } : old))
  const some = pick(one.fields, random)
  // Primary keys stay as they are, since foreign keys refer to them. The result is then the same
  // array, without a change.
  const edit = (changed: Partial<FieldDefinition>): Tables =>
    some.pk ? tables : put({ fields: one.fields.map((old) => (old === some ? { ...old, ...changed } : old)) })
  const { fks = [], indexes = [] } = one
  const id = `New${random(1000)}`
  const ids = one.fields.filter(({ datatype, pk }) => datatype === 'id' && !pk)
  const isUsed = ({ refs }: { refs: Readonly<Record<string, string>> }): boolean => some.id in refs
  // Cases that stand in pairs get two of the sixteen numbers. Only 15 is left for default.
  switch (random(16)) {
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
      // Foreign keys and indexes that use the column go with it, or they would name a column that
      // is gone. Dropping Label from Product also removes ByLabel, but ByShop stays.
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
      // Can be switched off for any column, but on only for vc and i. Short loses its uq, while
      // Open, a b column, just gets false.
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
      // Needs an id column outside the primary key: in Product these are IDShop and IDMaker at
      // first. A column may get a second foreign key this way.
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
    case 14:
      // Shop stays, because every foreign key made here points to it.
      return one.name === 'Shop' ? tables : tables.filter((old) => old !== one)
    default:
      // Either a new name under the old id, or text in place of the former datatype.
      return random(2) ? edit({ name: id }) : edit({ datatype: 'vc', maxlen: 80 })
  }
}

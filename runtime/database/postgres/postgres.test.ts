/*
 * Checks the class that postgresClass makes against a real server: how it writes and reads values,
 * prepares and bundles statements, keeps transactions apart and reports failures. One
 * PostgresPools serves all tests, while beforeEach opens a new instance and creates the shop table
 * anew. Most statements start as query objects, which run() turns into SQL with its parameters and
 * executes. What has been stored is read by names() over an instance of its own, so an open
 * transaction doesn't show there.
 */
import { randomUUID } from 'node:crypto'
import { connect, createServer } from 'node:net'
import type { AddressInfo, Socket } from 'node:net'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { createTestDatabase } from '../../../test/support/postgres'
import type { TestDatabase } from '../../../test/support/postgres'
import { openSession } from '../../../test/support/session'
import { as, asc, field, fn, op, param, set, sql, table, value } from '../query'
import type { QueryObject } from '../query'
import type { RowSchema } from '../rows'
import { createIfMissing } from '../ownTable'
import { StatementError } from '../statementError'
import { inBackground } from '../../errors/inBackground'
import { startApart } from './callChainScope'
import { PostgresPools } from './pools'
import { postgresClass } from './postgres'
import type { Postgres } from './postgres'

const pools = new PostgresPools()
const TestPostgres = postgresClass(pools)
let server: TestDatabase
let database: Postgres

beforeAll(async () => {
  server = await createTestDatabase()
})

afterAll(async () => {
  await pools.end()
  await server.drop()
})

beforeEach(async () => {
  database = open()
  await database.executeSQL('drop table if exists shop', false)
  await database.executeSQL(
    `create table shop (id serial primary key, code uuid, name text unique, orders bigint, price decimal(10,2),
      open boolean, since date, at time, seen timestamptz, rate real, data json, photo bytea)`,
    false,
  )
})

/** Opens the database as another session would, or a task with its own instance. */
function open(): Postgres {
  const { application, session } = openSession({ offline: false })
  // Many tests provoke failures, which would otherwise be logged. Tests that examine the log put
  // their own writer here.
  application.logWriter = () => undefined
  const opened = new TestPostgres(session)
  opened.setOptions(server.url)
  return opened
}

/**
 * A promise runs its function at once, so the placeholder has been replaced by the real resolver
 * before the pair is returned. Tests use it to hold one piece of work until another has got far
 * enough.
 */
function gate(): { passed: Promise<void>; open: () => void } {
  let open = (): void => undefined
  const passed = new Promise<void>((resolve) => (open = resolve))
  return { passed, open }
}

/**
 * The counter names the column whose new value comes back as insertId.
 */
function insert(name: unknown): QueryObject {
  return { type: 'i', table: 'shop', select: [set('name', value(name))], counter: 'id' }
}

/**
 * Building the statement also fills the array of parameters, so it must come before the execution.
 * Only type 's' is announced as a reading statement; custom ones are not.
 */
async function run(query: QueryObject, on = database): ReturnType<Postgres['executeSQL']> {
  const parameters: unknown[] = []
  const text = on.createSqlStatement(query, parameters)
  return on.executeSQL(text, query.type === 's', parameters)
}

/**
 * A new instance takes no part in transactions of the shared one, so this sees committed rows
 * only, in the order of their ids.
 */
async function names(): Promise<unknown[]> {
  const query: QueryObject = {
    type: 's',
    select: [field('name')],
    from: [table('shop')],
    order: [asc(field('id'))],
  }
  return (await run(query, open())).rows.map(({ name }) => name)
}

test('the hosting process says where the database is', async () => {
  const { application, session } = openSession({ offline: false })
  const hosted = new TestPostgres(session)
  const { href, pathname } = new URL(server.url)
  const name = async (): Promise<unknown> =>
    (await hosted.executeSQL('select current_database() as name', true)).rows[0]!.name
  hosted.schema = { ...hosted.schema, name: pathname.slice(1) }
  // Without its path the address names no database, so the name has to come from the schema.
  application.defaultConString = href.replace(pathname, '')
  expect(await name()).toBe(hosted.schema.name)

  application.username = 'town'
  expect([hosted.getDBName(), hosted.dbnamePrefix]).toEqual([`town-${hosted.schema.name}`, 'town'])
  // With a user name, the database is looked for as "town-" and the schema's name. The answer is
  // still the plain name, which shows that the address registered for the longer name was used.
  application.remoteDBurls = { [hosted.getDBName()]: href }
  expect(await name()).toBe(hosted.schema.name)
  expect(hosted.dbnamePrefix, 'the tables of a database with an address of its own').toBeUndefined()
})

test('tables belong to the one whose database it is, whoever creates them', async () => {
  const { application, session } = openSession({ offline: false })
  const [role, name] = [`role_${randomUUID().slice(0, 8)}`, 'town']
  await database.executeSQL(`create role ${role}`, false)
  // The name has the form that getDBName() gives for this user name and schema. Its hyphen makes
  // the quotes necessary.
  await database.executeSQL(`create database "${role}-${name}"`, false)
  const hosted = new TestPostgres(session)
  hosted.schema = { ...hosted.schema, name }
  // The connection is still made with the server's own account, so the new role becomes the owner
  // only if the creation sees to it.
  Object.assign(application, { username: role, defaultConString: new URL('/', server.url).href })
  try {
    await createIfMissing(hosted, { name: 'z_note', creation: ['create table z_note (id integer)'] })
    const owners = await hosted.executeSQL(
      `select tableowner from pg_tables where tablename = 'z_note'`,
      true,
    )
    expect(owners.rows).toEqual([{ tableowner: role }])
  } finally {
    // The pools may still hold connections to this database, and PostgreSQL drops none that is in
    // use unless forced. The role comes second, because it can't be dropped while it owns a table.
    await database.executeSQL(`drop database "${role}-${name}" with (force)`, false)
    await database.executeSQL(`drop role ${role}`, false)
  }
})

test('processes that need a table at the same time make it once, and none has an error to tell', async () => {
  const told: string[] = []
  const processes = Array.from({ length: 5 }, open)
  for (const { app } of processes) app!.application.logWriter = ({ message }) => told.push(message)
  // All of them connect beforehand, so that the creations below start together instead of one
  // after the other.
  await Promise.all(processes.map((process) => process.executeSQL('select 1', true)))
  // The pause keeps the first creation unfinished for 0.3 seconds, long enough for the other four
  // to arrive in the middle of it.
  const creation = ['create table z_shared (id serial primary key)', 'select pg_sleep(0.3)']
  const note = { name: 'z_shared', creation }
  await Promise.all(processes.map((process) => createIfMissing(process, note)))
  expect(told).toEqual([])
})

test('values keep their types', async () => {
  const row = {
    code: '0F0A5A54-9C7E-4C0B-8E1D-3F6C1B2A7D90',
    name: 'Da Gino',
    orders: 5_000_000_000,
    price: 12.5,
    open: true,
    since: new Date('2024-02-29T00:00:00Z'),
    at: new Date('1970-01-01T19:30:00Z'),
    seen: new Date('2024-05-01T10:20:30.123Z'),
    data: { tags: ["l'oste"], days: 7 },
    photo: new Uint8Array([0, 39, 255]),
  }
  const types = {
    code: 'id',
    name: 'vc',
    orders: 'i',
    price: 'd',
    open: 'b',
    since: 'da',
    at: 'ti',
    seen: 'dt',
    data: 'j',
    photo: 'bl',
  } as const
  const schema: RowSchema = {
    columns: new Map(Object.entries(types).map(([name, datatype]) => [name, { datatype }])),
  }
  const columns = Object.keys(types) as (keyof typeof types)[]
  // Each value is written in two ways, as a bound parameter and as a literal in the statement, and
  // both must read back the same.
  const writings = [
    columns.map((name) => set(name, param(row[name], types[name]))),
    columns.map((name) => set(name, sql(database.toSql(row[name], types[name], undefined, 2)))),
  ]
  // PostgreSQL has no equality for the type json, so this column is read back but not searched.
  const comparable = columns.filter((name) => name !== 'data')
  const where = comparable.map((name) =>
    op('=', field(name), sql(database.toSql(row[name], types[name], undefined, 2))),
  )
  // Those that come again and again are prepared.
  for (const select of Array.from({ length: 5 }, () => writings).flat()) {
    await run({ type: 'i', table: 'shop', select })
    const all = columns.map((name) => field(name))
    const result = await run({ type: 's', select: all, from: [table('shop')], where })
    const read = database.getRow(result, 0, schema)
    // The client library returns bytea as a Buffer. The copy has the same type as the array in the
    // row.
    expect({ ...read, photo: new Uint8Array(read.photo as Uint8Array) }).toEqual(row)
    // The next round inserts the same unique name, and reads row 0 as its own.
    await run({ type: 'd', table: 'shop' })
  }
  // What is no number is no value.
  expect([0.1, NaN].map((number) => database.toSql(number, 'f'))).toEqual(["'0.1'", 'null'])
})

test("a company's times are those of its place, and others keep their zone", async () => {
  const elsewhere = database.apart()
  elsewhere.compiler.timeZone = 'Europe/Rome'
  await elsewhere.executeSQL('create table booking (at timestamp, made timestamptz)', false)
  // Rome is two hours ahead of UTC in July, so 20:00 without a zone and 18:00Z are the same
  // moment. The second column carries its zone and must not be shifted.
  await elsewhere.executeSQL("insert into booking values ('2026-07-01 20:00', '2026-07-01 18:00Z')", false)
  const evening = new Date('2026-07-01T18:00:00Z')
  for (const token of [value, param]) {
    const parameters: unknown[] = []
    const columns = [field('at'), field('made')]
    const where = columns.map((column) => op('=', column, token(evening)))
    const query: QueryObject = { type: 's', select: columns, from: [table('booking')], where }
    const text = elsewhere.createSqlStatement(query, parameters)
    const result = await elsewhere.executeSQL(text, true, parameters)
    const types = new Map(['at', 'made'].map((name) => [name, { datatype: 'dt' as const }]))
    expect(elsewhere.getRows(result, { columns: types })).toEqual([{ at: evening, made: evening }])
  }
})

test('each write answers with its own result', async () => {
  const results = await Promise.all(['a', 'b', 'c'].map((name) => run(insert(name))))
  const ids = results.map(({ insertId }) => insertId)
  expect(new Set(ids).size).toBe(3)
  for (const [i, name] of ['a', 'b', 'c'].entries()) {
    // Searching by id and name together catches swapped answers: had "a" received the id of "b",
    // no row would match and affectedRows would be 0.
    const where = [op('=', field('id'), value(ids[i]))]
    expect(
      await run({ type: 'd', table: 'shop', where: [...where, op('=', field('name'), value(name))] }),
    ).toMatchObject({
      affectedRows: 1,
    })
  }
})

test('a statement that comes again and again is prepared, and goes on when its table has changed', async () => {
  // The values vary while the shape of the statement stays. The pattern replaces the first
  // character, so "L'oste" is searched as "_'oste%" and its quote takes part in both conditions.
  const find = async (...names: string[]): Promise<readonly unknown[]> => {
    const isLike = op('like', field('name'), value(`_${names[0]!.slice(1)}%`))
    const where = [op('in', field('name'), sql(database.toSql(names))), isLike]
    return (await run({ type: 's', select: [field('name')], from: [table('shop')], where })).rows
  }
  await run(insert("L'oste"))
  // These would break a statement in which values were mistaken for SQL: quotes, a comma between
  // quotes, something like a placeholder, and an empty text.
  for (const other of ['a', "b', 'c", '$1', '"', '']) expect(await find("L'oste", other)).toHaveLength(1)
  // This view lists the statements of the asking connection, not those of the whole server.
  const { rows } = await database.executeSQL('select statement from pg_prepared_statements', true)
  expect(JSON.stringify(rows)).toMatch(/in \(\$1,\$2\).* ILIKE \$3 /)
  expect(JSON.stringify(rows)).not.toContain('oste')

  for (const type of ['varchar(20)', 'varchar(30)']) {
    await database.executeSQL(`alter table shop alter name type ${type}`, false)
    // A changed column type makes PostgreSQL refuse the prepared plan. Outside a transaction the
    // statement can be repeated unnoticed. Inside one, the error has already spoilt the
    // transaction, so the caller has to see it.
    if (type === 'varchar(20)') expect(await find("L'oste", 'a')).toHaveLength(1)
    else await expect(database.transaction(() => find("L'oste", 'a'))).rejects.toThrow('cached plan')
    for (const other of ['a', 'b', 'c', 'd']) expect(await find("L'oste", other)).toHaveLength(1)
  }
})

test('a query that groups or sorts by a comparison goes on when it comes again and again', async () => {
  await run(insert('a'))
  const isWanted = op('like', field('name'), value('a%'))
  const query: QueryObject = { type: 's', from: [table('shop')] }
  const counted = { ...query, select: [as(isWanted, 'wanted'), as(fn('count'), 'number')] }
  // PostgreSQL wants the sorted expression of a distinct query among the selected ones. Two
  // placeholders with different numbers would make the same comparison look like two expressions,
  // even with equal values.
  const sorted = { ...query, distinct: true, select: [as(isWanted, 'wanted')], order: [asc(isWanted)] }
  for (let i = 0; i < 4; i++) {
    expect((await run(counted)).rows).toEqual([{ wanted: true, number: 1 }])
    expect((await run(sorted)).rows).toEqual([{ wanted: true }])
  }
})

test('a column that has got another type is read as such over all connections', async () => {
  const orders = async (): Promise<unknown> =>
    (await run({ type: 's', select: [field('orders')], from: [table('shop')] }, open())).rows[0]!.orders
  await run({ type: 'i', table: 'shop', select: [set('orders', value(7))] })
  for (let i = 0; i < 5; i++) expect(await orders()).toBe(7)
  // The same statement now yields text. A connection that went on reading the column as a bigint
  // would return 7 instead of '7'.
  await database.executeSQL('alter table shop alter orders type text', false)
  // One of these connections has prepared the statement before, the others do it now.
  expect(await Promise.all([orders(), orders(), orders()])).toEqual(['7', '7', '7'])
})

test('a column that has got another type is still written and compared', async () => {
  const orders = field('orders')
  const change = async (): Promise<unknown> => {
    const where = [op('=', orders, value('7'))]
    await run({ type: 'u', table: 'shop', select: [set('orders', value('7'))] })
    return (await run({ type: 's', select: [orders], from: [table('shop')], where })).rows[0]!.orders
  }
  await run(insert('a'))
  // PostgreSQL settles the type of a placeholder when it prepares the statement. One settled as
  // text can't be compared with an integer column, so the change has to be survived in both
  // directions.
  for (const type of ['text', 'int', 'text']) {
    await database.executeSQL(`alter table shop alter orders type ${type} using orders::${type}`, false)
    for (let i = 0; i < 4; i++) expect(await change()).toBe(type === 'text' ? '7' : 7)
  }
})

test('a statement that is wrong by itself lets the others stay prepared', async () => {
  const prepared = async (): Promise<unknown> =>
    (await database.executeSQL('select name from pg_prepared_statements order by name', true)).rows
  for (let i = 0; i < 4; i++) await run({ type: 's', select: [field('open')], from: [table('shop')] })
  const before = await prepared()
  // There is no operator that compares a boolean with a uuid, so this fails with 42883 however
  // often it is prepared anew.
  const wrong = (): Promise<unknown> =>
    database.executeSQL("select 1 from shop where open > code and name = ''", true)
  for (let i = 0; i < 8; i++) await expect(wrong()).rejects.toMatchObject({ code: '42883' })
  for (let i = 0; i < 4; i++) await run({ type: 's', select: [field('open')], from: [table('shop')] })
  // The same names show that the earlier statements were kept. Giving them up after each failure
  // would have left other entries here.
  expect(await prepared()).toEqual(before)
})

test('statements that are asked for at once leave together, and each has its own outcome', async () => {
  // Within a transaction now() stands still, so equal times in two answers show that the
  // statements ran together.
  const invert = async (number: string): Promise<unknown> => {
    const text = `select 6 / orders as sixth, now()::text as now from shop where orders = '${number}'`
    return (await database.executeSQL(text, true)).rows[0]
  }
  for (const number of [0, 1, 2, 3])
    await run({ type: 'i', table: 'shop', select: [set('orders', value(number))] })
  // The repetitions come first so that the statement is already familiar when several are sent at
  // once.
  for (let i = 0; i < 3; i++) await invert('1')

  const [one, two] = (await Promise.all([invert('1'), invert('2')])) as { now: string }[]
  expect([one, two]).toMatchObject([{ sixth: 6 }, { sixth: 3, now: one!.now }])
  // Dividing 6 by 0 fails with 22012. Each failure must stay with its own caller, and 6, 3 and 2
  // must still reach the others.
  const outcomes = await Promise.allSettled(['1', '0', '2', '0', '3'].map(invert))
  expect(outcomes).toMatchObject([
    { value: { sixth: 6 } },
    { reason: { code: '22012' } },
    { value: { sixth: 3 } },
    { reason: { code: '22012' } },
    { value: { sixth: 2 } },
  ])

  // What writes is stored by itself.
  const write = (name: string): Promise<unknown> => run(insert(name))
  for (const name of ['a', 'b', 'c']) await write(name)
  const written = await Promise.allSettled(['d', 'a', 'e'].map(write))
  expect(written.map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'fulfilled'])
  // The four rows inserted with orders alone have no name, and are filtered out.
  expect((await names()).filter(Boolean)).toEqual(['a', 'b', 'c', 'd', 'e'])
  // In a transaction nothing is left of those before the failure.
  await expect(database.transaction(() => Promise.all([write('f'), write('a')]))).rejects.toThrow(
    'shop_name_key',
  )
  expect((await names()).filter(Boolean)).toEqual(['a', 'b', 'c', 'd', 'e'])
})

test('lists and dates can be bound however often a statement comes', async () => {
  await run(insert('a'))
  const text = 'select name from shop where name = any($1) and $2::timestamptz > $3'
  for (let i = 0; i < 5; i++) {
    // A list, a Date and a date written as text each need their own form when they are bound.
    const bound = [['a', 'b'], new Date(), '1969-12-31']
    expect((await database.executeSQL(text, true, bound)).rows).toEqual([{ name: 'a' }])
  }
})

test('a selected expression with a bound value can be grouped', async () => {
  await run(insert('a'))
  // The row has no value for the column, so the expression gives false. It contains a placeholder,
  // and must be recognised as the same expression where it is grouped.
  const select = [
    as(fn('coalesce', field('open'), param(false, 'b')), 'open'),
    as(fn('count', sql('*')), 'n'),
  ]
  expect((await run({ type: 's', select, from: [table('shop')] })).rows).toEqual([{ open: false, n: 1 }])
})

test('the same bound value is compared with columns of several types', async () => {
  await run({
    type: 'i',
    table: 'shop',
    select: [set('since', value('2026-07-01')), set('seen', value('2026-07-01T10:00Z'))],
  })
  // One parameter meets a date and a timestamptz, in the selection and in the condition. Its time
  // must survive: cut down to midnight UTC, it would no longer be later than 10:00Z.
  const noon = param(new Date('2026-07-01T12:00Z'))
  const where = [op('<=', field('since'), noon), op('<', field('seen'), noon)]
  const select = [as(op('and', ...where), 'before'), as(fn('count', sql('*')), 'n')]
  expect((await run({ type: 's', select, from: [table('shop')], where })).rows).toEqual([
    { before: true, n: 1 },
  ])
})

test('a failed statement tells its reason, but its values appear in no log', async () => {
  const lines: string[] = []
  database.app!.application.logWriter = (entry) => void lines.push(JSON.stringify(entry))
  await run(insert('secret'))
  const error = await run(insert('secret')).catch((thrown: unknown) => thrown)
  expect(error).toBeInstanceOf(StatementError)
  expect(error).toMatchObject({ code: '23505', message: expect.stringContaining('shop_name_key') as string })
  // The full command stays available to code that asks for it, while the JSON form of the error,
  // checked below, must not contain it.
  expect((error as StatementError).detail.offendingCommand).toContain('secret')
  expect(lines).toHaveLength(1)
  expect(lines[0]).toContain('insert into shop')
  expect(lines[0] + JSON.stringify(error)).not.toContain('secret')
})

test('a value that fits no column is told apart from its reason', async () => {
  const lines: string[] = []
  database.app!.application.logWriter = (entry) => void lines.push(JSON.stringify(entry))
  // PostgreSQL quotes such input in its message. The first value has quotes and a line break of
  // its own, so hiding must not stop at the first quote inside. The second is too large for a
  // bigint.
  for (const [column, typed] of [
    ['code', 'my "secret"\nplace'],
    ['orders', '99999999999999999999999'],
  ] as const) {
    const where = [op('=', field(column), value(typed))]
    const search = run({ type: 's', select: [field('id')], from: [table('shop')], where })
    const { message } = (await search.catch((thrown: unknown) => thrown)) as Error
    expect(message).toMatch(/"\?"/)
    expect(lines.join() + message).not.toMatch(/secret|place|999/)
  }
})

test('a text loses the character that the server has no place for', async () => {
  for (const token of [value, param]) {
    // PostgreSQL texts can't contain the zero character. It is removed when writing and when
    // searching, so both sides become "Gino" and the row is found.
    await run({ type: 'i', table: 'shop', select: [set('name', token('Gi\0no'))] })
    const where = [op('=', field('name'), token('Gino\0'))]
    expect((await run({ type: 'd', table: 'shop', where })).affectedRows).toBe(1)
  }
})

test('texts are found and sorted whatever their accents and capitals', async () => {
  for (const name of ['Zeta', 'ancora', 'CAFFÈ', 'Àncora']) await run(insert(name))
  const found = async (more: Partial<QueryObject>): Promise<unknown[]> => {
    const query: QueryObject = { type: 's', select: [field('name')], from: [table('shop')], ...more }
    return (await run(query)).rows.map(({ name }) => name)
  }
  expect(await found({ where: [op('like', field('name'), value('%caffè%'))] })).toEqual(['CAFFÈ'])
  // Sorted by their bytes, the capitals CAFFÈ and Zeta would come before ancora, and Àncora would
  // be last.
  expect(await found({ order: [asc(field('name'))] })).toEqual(['ancora', 'Àncora', 'CAFFÈ', 'Zeta'])
})

test('a transaction takes in its own call chain and nothing else', async () => {
  const { passed, open: goOn } = gate()
  // This transaction stays open at the gate with two rows written. Everything here uses the same
  // instance, so what belongs to it must be told by the call chain.
  const first = database.transaction(async () => {
    await run(insert('first'))
    // A transaction inside another joins it, so this row disappears with the outer one although
    // its own function succeeded.
    await database.transaction(() => run(insert('joined')))
    await passed
    throw new Error('changed my mind')
  })
  const second = database.transaction(() => run(insert('second')))
  await run(insert('alone'))
  // The second transaction hasn't stored its row yet, while the statement outside any transaction
  // neither waits for the gate nor joins.
  expect(await names()).toEqual(['alone'])
  goOn()
  await expect(first).rejects.toThrow('changed my mind')
  await second
  expect(await names()).toEqual(['alone', 'second'])
})

test('work that a transaction does not wait for is no part of it', async () => {
  const { passed, open: stored } = gate()
  const { session } = openSession({ offline: false })
  session.application.startApart = startApart
  const saving = database.transaction(async () => {
    await run(insert('undone'))
    // The work is started inside the transaction but not awaited. It must get a transaction of its
    // own, and opens the gate once that is stored, whatever becomes of the outer one.
    inBackground(session, () => database.transaction(() => run(insert('apart'))).then(stored))
    throw new Error('changed my mind')
  })
  await expect(saving).rejects.toThrow('changed my mind')
  await passed
  expect(await names()).toEqual(['apart'])
})

test('what still runs after a rollback writes nothing', async () => {
  const { passed, open: goOn } = gate()
  let straggler: Promise<unknown> | undefined
  const saving = database.transaction(async () => {
    // The chain begins inside the transaction, so the insert still counts as part of it when the
    // gate opens later.
    straggler = passed.then(() => run(insert('late')))
    await Promise.all([straggler, run(insert('a')).then(() => run(insert('a')))])
  })
  await expect(saving).rejects.toThrow('shop_name_key')
  // The second "a" has already caused the rollback. The late insert must now be refused, because
  // running it by itself would store a row of undone work.
  goOn()
  await expect(straggler).rejects.toThrow('has ended')
  expect(await names()).toEqual([])
})

test('a lost server ends what waits, and the next statement connects again', async () => {
  const sleeping = run({ custom: [sql('select pg_sleep(60)')] })
  const saving = database.transaction(async () => {
    await run(insert('lost'))
    await run({ custom: [sql('select pg_sleep(60)')] })
  })
  // The outcomes are collected before the connections are cut, so that neither rejection is left
  // without a handler.
  const outcomes = Promise.allSettled([sleeping, saving])
  const disconnect = `select pid, pg_terminate_backend(pid) from pg_stat_activity
    where datname = current_database() and pid <> pg_backend_pid() and query like '%pg_sleep(60)'`
  const lost = new Set<unknown>()
  // The sleeping statements may not have reached the server yet, so this asks until two different
  // processes have been ended. The set counts one that is listed twice only once.
  while (lost.size < 2) for (const { pid } of (await open().executeSQL(disconnect, true)).rows) lost.add(pid)
  expect((await outcomes).map(({ status }) => status)).toEqual(['rejected', 'rejected'])
  await run(insert('back'))
  expect(await names()).toEqual(['back'])
})

test('a server that is stuck ends no wait, so the wait ends by itself and the connection goes', async () => {
  const { hostname, port } = new URL(server.url)
  const clients: Socket[] = []
  const relay = createServer((client) => {
    clients.push(client)
    client.pipe(connect(Number(port), hostname)).pipe(client)
  })
  await new Promise<void>((resolve) => relay.listen(0, '127.0.0.1', resolve))
  const address = new URL(server.url)
  address.port = String((relay.address() as AddressInfo).port)
  const stuck = open()
  stuck.setOptions({ connectionString: address.href, query_timeout: 100 })
  // The connection has to exist before the relay goes silent, so that the wait for an answer is
  // tested and not the wait for a connection.
  await stuck.openConnection()
  const [client] = clients
  const gone = new Promise((resolve) => client!.once('close', resolve))
  // From here on, nothing the client sends reaches the server, though the socket stays open.
  // Reading must be resumed, since a paused socket wouldn't notice its end and "close" would never
  // come.
  client!.unpipe()
  client!.resume()
  await expect(stuck.executeSQL('select 1', true)).rejects.toThrow('timeout')
  // The connection must be closed and not go back to the pool, where the next statement would get
  // stuck on it.
  await gone
  relay.close()
})

test('whoever asks while the server is away doesn’t learn where it is', async () => {
  const away = open()
  away.setOptions('postgres://keeper@127.0.0.1:1/town')
  // The pattern covers the whole message, so an added host, port or user name would fail the test.
  await expect(away.executeSQL('select 1', true)).rejects.toThrow(/^The database cannot be reached$/)
})

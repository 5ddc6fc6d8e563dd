/*
 * Runs the MySQL classes against a real MariaDB database, which is made once before the tests and
 * dropped after them. Each call of `open` gives a database with a session of its own, but they
 * share one set of pools, as a server process would. The tests share the tables too: rows in
 * `person` outlive the test that stored them, so each test uses mails of its own and looks only
 * for its own rows. Limits and the time zone are set on a database before its first statement.
 */
import { connect, createServer } from 'node:net'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { createMariadbDatabase } from '../../../test/support/otherDatabases/mariadb'
import type { TestDatabase } from '../../../test/support/postgres'
import { openSession } from '../../../test/support/session'
import { as, asc, field, fn, op, param, set, table, value } from '../query'
import type { QueryToken } from '../query'
import type { DataModelSchema } from '../schema/definition'
import { hasUnknownOutcome } from '../statementError'
import { MysqlPools } from './connection'
import { mysqlClass } from './mysql'
import type { MySQL } from './mysql'

const model: DataModelSchema = {
  id: 'm',
  name: 'Register',
  type: 'Register',
  cs: true,
  tables: [
    {
      id: 'p',
      name: 'person',
      fields: [
        { id: 'n', name: 'number', datatype: 'ai', pk: true },
        { id: 'm', name: 'mail', datatype: 'vc', maxlen: 40, uq: true },
        { id: 'a', name: 'age', datatype: 'i' },
        { id: 'd', name: 'data', datatype: 'j' },
      ],
    },
  ],
}
const pools = new MysqlPools()
const Register = mysqlClass(pools)
let server: TestDatabase

beforeAll(async () => {
  server = await createMariadbDatabase()
  await open().updateSchema()
})
// The pools end first, so that no connection of theirs is still open when the database is dropped.
afterAll(async () => {
  await pools.end()
  await server.drop()
})

function open(url = server.url): MySQL {
  const { application, session } = openSession({ offline: false })
  application.logWriter = () => undefined
  const database = new Register(session)
  database.setOptions(url)
  database.schema = model
  return database
}

/**
 * Compiles an insert into `person` and runs it. `createSqlStatement` fills `parameters` while it
 * writes the text, so it has to come before `executeSQL`. The result is the number that the server
 * has counted up, because `counter` names that column.
 */
async function insert(mail: string, more: QueryToken[] = [], upsert = false): Promise<number | undefined> {
  const database = open()
  const parameters: unknown[] = []
  const select = [set('mail', value(mail)), ...more]
  const text = database.createSqlStatement(
    { type: 'i', table: 'person', select, counter: 'number', upsert },
    parameters,
  )
  return (await database.executeSQL(text, false, parameters)).insertId
}

test('the message of a failed statement quotes no value', async () => {
  const database = open()
  await insert("o'hara@secret")
  // The mail itself has an apostrophe, so a pattern that stopped at the next quote would leave
  // "hara@secret" in the message. `withoutValues` replaces all from the first quote to the last,
  // which takes the name of the key along.
  await expect(insert("o'hara@secret")).rejects.toMatchObject({
    code: 'ER_DUP_ENTRY',
    message: "Duplicate entry '?'",
  })
  const unfit = insert('x', [set('age', value('secret'))])
  // MariaDB puts the column between backticks here, not quotes, so its name survives while the
  // value becomes "?".
  await expect(unfit).rejects.toMatchObject({
    isUnfit: true,
    message: expect.stringMatching(/^Incorrect integer value: '\?' for column .*age/) as string,
  })
  // There is no such column, and the code for this is among those whose messages quote only names.
  // So the message stays whole and tells which name was wrong.
  await expect(database.executeSQL('select name from person', true)).rejects.toThrow("'name'")
  // MariaDB's own errors have no names in the client.
  const nowhere = database.executeSQL(
    `select json_value('{}', 'secret'), 'secret' + interval 'secret' x`,
    true,
  )
  await expect(nowhere).rejects.not.toThrow('secret')
})

test('a row that replaces another keeps what isn’t given', async () => {
  const id = await insert('ada', [set('data', param({ tags: ["l'oste"] }, 'j'))])
  // Both the number and the mail are those of the first row. `data` isn't given, so the row must
  // still have its old content next to the new age.
  await insert('ada', [set('number', value(id)), set('age', value(36))], true)
  const rows = await open().rows({ select: [field('age'), field('data')], from: [table('person')] })
  expect(rows).toContainEqual({ age: 36, data: '{"tags":["l\'oste"]}' })
})

test('its tables can be imported', async () => {
  const { tables } = await open().importSchema({ tables: ['person'] })
  // Of `data` only the name is compared, as json is just another name for longtext in MariaDB.
  expect(tables![0]!.fields).toMatchObject([
    { name: 'number', dataType: 'ai', pk: true },
    { name: 'mail', dataType: 'vc', maxLen: 40 },
    { name: 'age', dataType: 'i', notNull: false },
    { name: 'data' },
  ])
})

test("a company's columns of single bits mean yes and no", async () => {
  const database = open()
  await database.executeSQL("create table customer (active bit(1), size enum('S', 'L'))", false)
  await database.executeSQL("insert into customer values (1, 'S'), (0, 'L'), (null, null)", false)
  const { tables } = await database.importSchema({ tables: ['customer'] })
  expect(tables![0]!.fields![1]).toEqual({ name: 'size', dataType: 'vc', notNull: false })
  const columns = new Map(tables![0]!.fields!.map(({ name, dataType }) => [name, { datatype: dataType }]))
  // This SQL is sent as it stands, so the server sorts the enum by position: null, then S, then L.
  // As texts, L would come before S.
  const result = await database.executeSQL('select * from customer order by size', true)
  // The types from the import go back in here, and by them the single bits become true and false.
  // A null stays null.
  expect(database.getRows(result, { columns })).toEqual([
    { active: null, size: null },
    { active: true, size: 'S' },
    { active: false, size: 'L' },
  ])
})

test("a company's lists of values sort as texts, as which they are compared", async () => {
  // The plain order of the column would be that of its list: red, white, pink. Sorted as texts,
  // pink comes first.
  const database = Object.assign(open(), { isForeign: true })
  await database.executeSQL("create table wine (colour enum('red', 'white', 'pink'))", false)
  await database.executeSQL("insert into wine values ('red'), ('white'), ('pink')", false)
  const wine = { id: 'w', name: 'wine', fields: [{ id: 'c', name: 'colour', datatype: 'vc' }] } as const
  database.schema = { ...model, tables: [wine] }
  const colour = field('colour')
  const rows = await database.rows({ select: [colour], from: [table('wine')], order: [asc(colour)] })
  expect(rows.map((row) => row.colour)).toEqual(['pink', 'red', 'white'])
})

test("a company's simple floats are as exact in a text as in their column", async () => {
  const database = open()
  await database.executeSQL('create table rating (vote float)', false)
  await database.executeSQL('insert into rating values (1 / 3)', false)
  const rating = { id: 'r', name: 'rating', fields: [{ id: 'v', name: 'vote', datatype: 'f' }] } as const
  database.schema = { ...model, tables: [rating] }
  // A float holds 1/3 as about 0.33333334. A text with six digits, 0.333333, would be a little
  // less, so the condition below would find the same row again.
  const [vote, from] = [field('vote'), [table('rating')]]
  const [row] = await database.rows({ select: [as(fn('exactText', vote), 'text')], from })
  // A page that begins after this row doesn't bring it again.
  expect(await database.rows({ select: [vote], from, where: [op('>', vote, value(row!.text))] })).toEqual([])
})

test("a company's times are those of its place", async () => {
  const database = open()
  database.compiler.timeZone = 'Europe/Rome'
  await database.executeSQL('create table booking (at datetime(3))', false)
  await database.executeSQL("insert into booking values ('2026-07-01 20:00:00')", false)
  // Rome is two hours ahead of UTC in July, so the stored 20:00 is 18:00 UTC.
  const evening = new Date('2026-07-01T18:00:00Z')
  // The moment goes once as a value in the statement and once as a parameter. Both ways must find
  // the row, and reading must give the same moment back.
  for (const token of [value(evening), param(evening, 'dt')]) {
    const parameters: unknown[] = []
    const query = { select: [field('at')], from: [table('booking')], where: [op('=', field('at'), token)] }
    const sql = database.createSqlStatement({ type: 's', ...query }, parameters)
    const result = await database.apart().executeSQL(sql, true, parameters)
    const columns = new Map([['at', { datatype: 'dt' as const }]])
    expect(database.getRows(result, { columns })).toEqual([{ at: evening }])
  }
  // The time zone is a matter of the compiler alone: the session on the server keeps the zone it
  // had.
  const { rows } = await database.executeSQL('select @@time_zone as zone', true)
  expect(rows).toEqual([{ zone: 'SYSTEM' }])
})

test('a search for a letter that an old column can’t hold finds what is in the others', async () => {
  const database = open()
  await database.executeSQL(
    'create table dish (old varchar(40) character set latin1, new varchar(40) character set utf8mb4)',
    false,
  )
  const rows = [
    ['Caffè', 'Pizza 🍕 al taglio'],
    ['Panino', 'Panino 🍔'],
  ]
  for (const row of rows) await database.executeSQL('insert into dish values (?, ?)', false, row)
  // Joins the conditions with "or" and gives the `old` text of each row found, even if it was
  // found by its `new` one.
  const find = async (...where: QueryToken[]): Promise<unknown[]> =>
    (await database.rows({ select: [field('old')], from: [table('dish')], where: [op('or', ...where)] })).map(
      ({ old }) => old,
    )
  const [old, now] = [field('old'), field('new')]
  // The letter has no place in latin1, so no row can have it in this column. The search must come
  // back empty instead of failing.
  expect(await find(op('=', old, value('🍕')))).toEqual([])
  expect(await find(op('like', old, value('%🍕%')))).toEqual([])
  // The first condition can't be true, but mustn't spoil the second. The capitals also show that
  // the comparison ignores case.
  expect(await find(op('like', old, value('%🍕%')), op('like', now, value('%PIZZA 🍕%')))).toEqual(['Caffè'])
  expect(await find(op('=', old, param('🍕', 'vc')), op('=', old, value('caffè')))).toEqual(['Caffè'])
})

test('the address can allow fewer connections', async () => {
  // Both have the same address, so they share one pool, and its limit of 1 holds for them
  // together.
  const [one, other] = [1, 2].map(() => open(`${server.url}?connectionLimit=1`)) as [MySQL, MySQL]
  const connectionOf = async (database: MySQL): Promise<unknown> =>
    (await database.executeSQL('select connection_id() as id', true)).rows[0]!.id
  let later: Promise<unknown> | undefined
  const first = await one.transaction(async () => {
    const id = await connectionOf(one)
    // Waiting for this inside the transaction would never end well, since the transaction has the
    // only connection until it is over.
    later = connectionOf(other)
    // Gives the other database half a second to get a connection. Without this pause it might ask
    // only after the transaction, and would get the same connection even if there were no limit.
    await Promise.race([later, one.executeSQL('select sleep(0.5)', true)])
    return id
  })
  expect(await later).toBe(first)
})

test('a statement that takes too long ends', async () => {
  const database = open()
  // In milliseconds, so the sleep of 20 seconds is cut off early. The pool must still serve the
  // next statement.
  database.statementTime = 200
  await expect(database.executeSQL('select sleep(20)', true)).rejects.toThrow('max_statement_time')
  expect((await database.executeSQL('select 1 as x', true)).rows).toEqual([{ x: 1 }])
})

test('whoever holds a lock can work with the only connection', async () => {
  const database = open()
  database.maxConnections = 1
  // The lock has a connection outside the pool. If it took the pool's only one, the statement
  // inside would wait for it in vain.
  await database.exclusively('stock', () => database.executeSQL('select 1', true))
})

// Each transaction locks its own row and then wants the other's. The server ends the deadlock by
// undoing one of them entirely, not just to its savepoint.
test('after a deadlock nothing is stored of the transaction that the server has undone', async () => {
  for (const mail of ['left', 'right']) await insert(mail)
  let [waiting, meet] = [2, (): void => undefined]
  const bothHold = new Promise<void>((done) => (meet = done))
  const cross = (mine: string, other: string): Promise<unknown> => {
    const database = open()
    const take = (mail: string): Promise<unknown> =>
      database.executeSQL(`update person set age = 1 where mail = '${mail}'`, false)
    return database.transaction(async () => {
      await take(mine)
      // Counts from 2 to 0, so the second to arrive lets both go on. Otherwise one could take both
      // rows before the other has any, and there would be no deadlock.
      if (--waiting === 0) meet()
      await bothHold
      // The error is swallowed on purpose. The insert after it must not be stored on its own once
      // the server has undone the update before it.
      await database.savepoint(() => take(other)).catch(() => undefined)
      await database.executeSQL(`insert into person (mail) values ('after ${mine}')`, false)
    })
  }
  const outcomes = await Promise.allSettled([cross('left', 'right'), cross('right', 'left')])
  // Which of the two the server chooses is open, hence the sorting.
  expect(outcomes.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected'])
  const { rows } = await open().executeSQL(`select mail from person where mail like 'after %'`, true)
  expect(rows).toHaveLength(1)
})

test('a connection leaves the server room for the prepared statements of others', async () => {
  const database = open()
  const { rows } = await database.transaction(async () => {
    // Each text is different, so each needs a prepared statement of its own. The transaction keeps
    // them on one connection, whose session does the counting.
    for (let i = 0; i < 100; i++) await database.executeSQL(`select ${i} as x where 1 = ?`, true, [1])
    return database.executeSQL(`show session status like 'Com_stmt_close'`, true)
  })
  expect(Number(rows[0]!.Value)).toBeGreaterThanOrEqual(50)
})

test('a commit without an answer is neither a success nor a failure', async () => {
  const { port } = new URL(server.url)
  // Stands between client and server and passes everything on, until a packet ends with "commit".
  const relay = createServer((client) => {
    const onward = connect(Number(port), '127.0.0.1').on('error', () => client.destroy())
    client.on('error', () => onward.destroy()).on('close', () => onward.destroy())
    client.on('data', (data) => {
      // The server gets the commit, but its answer only cuts the client off. Waiting for that
      // answer makes sure that the commit has been carried out. The listener must be exchanged
      // before the packet is written.
      if (String(data).endsWith('commit'))
        onward.removeAllListeners('data').once('data', () => client.destroy())
      onward.write(data)
    })
    onward.on('data', (data) => client.write(data))
  })
  await new Promise<void>((resolve) => relay.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void relay.close())
  const url = new URL(server.url)
  url.port = String((relay.address() as AddressInfo).port)
  const database = open(url.href)
  const saving = database.transaction(() =>
    database.executeSQL("insert into person (mail) values ('unheard')", false),
  )
  expect(hasUnknownOutcome(await saving.catch((error: unknown) => error))).toBe(true)
  // The next one gets another connection.
  expect(
    (await database.executeSQL(`select age from person where mail = 'unheard'`, true)).rows,
  ).toHaveLength(1)
})

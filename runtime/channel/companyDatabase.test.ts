// A database that a company has already. An application uses it as it is.

import { expect, onTestFinished, test, vi } from 'vitest'
import { plainText } from '../../common/texts'
import { createMariadbDatabase } from '../../test/support/otherDatabases/mariadb'
import { linkPhoneAndCloud } from '../../test/support/phoneAndCloud'
import { createTestDatabase } from '../../test/support/postgres'
import type { Database } from '../database/database'
import { MysqlPools } from '../database/mysql/connection'
import { mysqlClass } from '../database/mysql/mysql'
import { registerDatabase } from '../database/otherDatabases'
import { PostgresPools } from '../database/postgres/pools'
import { postgresClass } from '../database/postgres/postgres'
import type { TableDefinition } from '../database/schema/definition'
import type { ServerDatabase } from '../database/server'
import { UnknownOutcomeError } from '../database/statementError'
import { cloudPart, registerCloudParts } from '../documents/cloudPart'
import { Collection } from '../documents/collection'
import { documentClass, registerDocuments } from '../documents/documentClass'
import { columnsOf, defineSchema } from '../documents/documentSchema'
import type { Session } from '../session/session'
import { dataMapLists } from '../values/runtime'
import { autoConnectTypes } from './types'

/** Nothing in it says whose a wine is. */
const table = {
  id: 'w',
  name: 'Wine',
  fields: [
    { id: 'w1', name: 'Name', datatype: 'vc', pk: true, notn: true },
    { id: 'w2', name: 'In stock', datatype: 'i' },
  ],
} as const satisfies TableDefinition

/** It has grown for years. Its key begins with an enum. */
const old = {
  id: 'o',
  name: 'Old stock',
  fields: [
    { id: 'o1', name: 'Kind', datatype: 'vc', pk: true, notn: true },
    { id: 'o2', name: 'Number', datatype: 'i', pk: true, notn: true },
    { id: 'o3', name: 'Colour', datatype: 'vc' },
    { id: 'o4', name: 'Code', datatype: 'vc' },
    { id: 'o5', name: 'Serial', datatype: 'i' },
    { id: 'o6', name: 'Price', datatype: 'd', scale: 4 },
    { id: 'o7', name: 'Litres', datatype: 'f' },
    { id: 'o8', name: 'Organic', datatype: 'b' },
    { id: 'o9', name: 'Bottled', datatype: 'da' },
    { id: 'o10', name: 'Moved', datatype: 'dt' },
    { id: 'o11', name: 'order', datatype: 'cl' },
    { id: 'o12', name: 'Barcode', datatype: 'vc', maxlen: 20 },
  ],
} as const satisfies TableDefinition
/**
 * The table may demand more than this definition says: one test creates State as not null with a
 * default, and an insert has to leave the column out for that to work.
 */
const invoice = {
  id: 'i',
  name: 'Invoice',
  fields: [
    { id: 'i1', name: 'Number', datatype: 'i', pk: true, notn: true },
    { id: 'i2', name: 'State', datatype: 'vc' },
  ],
} as const satisfies TableDefinition
/**
 * The key has two parts: the Number of the invoice and the Place below it. Either may still change
 * in the cloud while the invoice is being inserted.
 */
const line = {
  id: 'l',
  name: 'Line',
  fields: [
    { id: 'l1', name: 'Number', datatype: 'i', pk: true, notn: true },
    { id: 'l2', name: 'Place', datatype: 'i', pk: true, notn: true },
  ],
} as const satisfies TableDefinition
/**
 * The key is a moment, so two records may differ by a fraction of a second alone.
 */
const reading = {
  id: 'r',
  name: 'Reading',
  fields: [
    { id: 'r1', name: 'At', datatype: 'dt', pk: true, notn: true },
    { id: 'r2', name: 'Degrees', datatype: 'i' },
  ],
} as const satisfies TableDefinition
const tables = [table, old, invoice, line, reading]
const company = { id: 'c', name: 'Company', type: '', cs: true, tables }

/**
 * The classes below spread this and replace what differs. Wine and Treasure keep its table and
 * columns, so they read the same rows under different rights.
 */
const schema = { model: 'Company', table: 'Wine', properties: columnsOf(table), remoteMethods: {} }
class Wine extends documentClass(defineSchema({ name: 'Company.Wine', ...schema })) {}
/** Of its rights, one names nobody, and the others facts that strangers lack. */
class Treasure extends documentClass(defineSchema({ name: 'Company.Treasure', ...schema })) {}
class Stock extends documentClass(
  defineSchema({ ...schema, name: 'Company.Stock', table: 'Old stock', properties: columnsOf(old) }),
) {}
class Line extends documentClass(
  defineSchema({ ...schema, name: 'Company.Line', table: 'Line', properties: columnsOf(line) }),
) {}
class Reading extends documentClass(
  defineSchema({ ...schema, name: 'Company.Reading', table: 'Reading', properties: columnsOf(reading) }),
) {}
/**
 * Lines belong to an invoice by its Number. One that is inserted into the collection needs only a
 * Place: the Number comes from the invoice, also when a hook changes it during the save.
 */
class Invoice extends documentClass(
  defineSchema({
    ...schema,
    name: 'Company.Invoice',
    table: 'Invoice',
    properties: columnsOf(invoice),
    collections: { lines: { of: 'Company.Line', keys: { Number: 'Number' } } },
  }),
) {}

/**
 * Makes the two facts part of the visitor's type. The function identify sets them at the sign-in,
 * and the load rights of Treasure refer to them by name.
 */
declare module '../session/visitor' {
  interface VisitorFacts {
    hasCellarKey: boolean
    wines: readonly string[]
  }
}

/** What has ended of a save, in that order. */
const ended: string[] = []

/**
 * The tests run their own SQL through database, past the documents and their rights. The session
 * of the cloud comes from a function, so a test can connect the phone first and ask for it
 * afterwards.
 */
interface Company {
  phone: Session
  cloudSession: () => Session
  database: Database
}

/** A phone of somebody whom the cloud doesn't know yet, and the company's database. `isShared`: it is also the application's. */
async function openCompany(kind: 'Postgres' | 'MySQL', isShared = false): Promise<Company> {
  // Each call makes its own pools, because the end of the test closes them.
  const [postgres, mysql] = [new PostgresPools(), new MysqlPools()]
  const kinds = { Postgres: postgresClass(postgres), MySQL: mysqlClass(mysql) }
  const own = await createTestDatabase()
  // Own is a Postgres database in any case, so isShared goes together with the kind Postgres only.
  const theirs = isShared ? own : await (kind === 'MySQL' ? createMariadbDatabase() : createTestDatabase())
  const database: ServerDatabase<object> = new kinds[kind]()
  database.setOptions(theirs.url)
  // An offline application gets the documents and nothing more. Databases, identify and rights are
  // registered only where the application isn't offline, so a phone can't decide by itself what it
  // may do.
  const { phone, cloudSession } = linkPhoneAndCloud({
    register(application) {
      application.logWriter = () => undefined
      registerDocuments(application, [Wine, Treasure, Stock, Invoice, Line, Reading])
      if (application.isOffline()) return
      for (const [name, Kind] of Object.entries(kinds)) application.classes.register(name, Kind)
      application.remoteDBurls = { Own: own.url }
      // The application has no tables of its own. This one is the host's.
      registerDatabase(application, 'Postgres', { ...company, name: 'Own', tables: [] }, () => undefined)
      application.mainDatabase = 'Own'
      // With isShared this is the same url as that of Own, so two registered names lead to one
      // database.
      registerDatabase(application, kind, company, (opened) => opened.setOptions(theirs.url))
      application.identify = async (session, { user }) => {
        // An app may look for somebody, and find nobody.
        const wines = plainText(user ?? '').match(/\w+/g) ?? []
        // A missing user becomes null and an empty text stays empty; neither has wines. 'Barolo,
        // Gavi' gives the list Barolo and Gavi, and 'ada' gives the key as well as a list that
        // fits no wine.
        session.visitor = { user: (user ?? null) as string, hasCellarKey: user === 'ada', wines }
      }
      // The load rights of Treasure are alternatives, and one that applies is enough: 'ada' sees
      // all rows by her key, while 'Barolo' sees the one row whose Name is in his list.
      registerCloudParts(application, [
        cloudPart(Treasure, { load: [{}, 'hasCellarKey', { Name: 'wines' }] }),
        cloudPart(Wine, {
          load: 'user',
          update: { rows: 'user', columns: ['In stock'] },
          // Runs in each phase of the save and first waits for the lock that one test holds.
          // Before the save it also tries to take the rows over another connection. With nowait
          // that fails at once if they are held; without it, the hook would wait for its own save.
          // If the rows were free, the expectation would throw inside the hook.
          async onSave(wine, phase) {
            await wine.dataStore!.lock('wines')
            // Until the save has ended, nobody else changes what this hook sees.
            const change = 'select from "Wine" for update nowait'
            if (phase === 'beforeSave')
              await expect(database.executeSQL(change, true)).rejects.toThrow('could not obtain lock')
          },
        }),
        cloudPart(Stock, { load: 'everybody' }),
        cloudPart(Reading, {
          load: 'everybody',
          update: { rows: 'everybody', columns: ['Degrees'] },
          // Notes when the transaction of the application's own database ends and when the work
          // after the company's commit runs. The order of the two in the list is what the test
          // compares.
          onSave({ dataStore, app }, phase) {
            if (phase !== 'afterSave') return
            ;(app.getDefaultInstance('Own') as Database).onTransactionEnd(() => ended.push('own'))
            dataStore!.afterCommit(() => ended.push('late work'))
          },
        }),
        cloudPart(Line, { load: 'everybody', insert: { rows: 'parent', columns: 'all' } }),
        cloudPart(Invoice, {
          load: 'everybody',
          insert: { rows: 'everybody', columns: 'all' },
          update: { rows: 'everybody', columns: [] },
          // Stands for a cloud that draws numbers: a new invoice becomes 7 and its lines move up
          // by one place. Invoices that exist already are left as they are, so a line added to one
          // keeps its Place.
          onSave(added, phase) {
            if (phase !== 'beforeSave' || !added.inserted) return
            added.Number = 7
            for (const each of added.lines as Iterable<Line>) each.Place! += 1
          },
        }),
      ])
    },
  })
  const sync = phone.sync!
  // The order matters: the phone stops first, then the pools close, and only then are the
  // databases dropped, since Postgres doesn't drop one that still has connections. The set keeps a
  // shared database from being dropped twice.
  onTestFinished(async () => {
    sync.enabled = false
    await Promise.all([postgres.end(), mysql.end()])
    await Promise.all([...new Set([own, theirs])].map((each) => each.drop()))
  })
  phone.asksCloud = true
  sync.autoConnect = autoConnectTypes.alwaysConnected
  sync.enabled = true
  return { phone, cloudSession, database }
}

test('whoever works there changes all rows from his phone, strangers see none, and no table is added', async () => {
  const { phone, database } = await openCompany('Postgres')
  await database.executeSQL(`create table "Wine" ("Name" varchar primary key, "In stock" int)`, false)
  await database.executeSQL(`insert into "Wine" values ('Barolo', 3), ('Gavi', 5)`, false)
  const sync = phone.sync!
  // Connects anew each time, because the cloud learns who the user is from the options of the
  // connection.
  const signIn = async (user?: string): Promise<void> => {
    sync.connectOptions = { user }
    await sync.disconnect()
    await sync.connect()
  }
  // The first becomes null and the second stays an empty text. Both have to count as nobody,
  // although the empty one is a string.
  for (const stranger of [undefined, '']) {
    await signIn(stranger)
    for (const closed of [Wine, Treasure])
      await expect(closed.loadCollection(phone, {})).rejects.toThrow('no right to load')
  }

  // The second user's name yields 3002 words, so the condition on Name has to cope with a very
  // long list and still find both wines. For 'ada' the list finds nothing and the key alone opens
  // both.
  for (const [user, count] of [
    ['Barolo', 1],
    [`Barolo, Gavi, ${'other '.repeat(3000)}`, 2],
    ['ada', 2],
  ] as const) {
    await signIn(user)
    expect(await Treasure.loadCollection(phone, {})).toHaveLength(count)
  }
  // Sorted by stock from the top, Gavi with 5 comes before Barolo with 3. The user is still 'ada'
  // from the last round.
  const [gavi] = await Wine.loadCollection(phone, {}, { orderBy: 'In stock desc' })
  gavi!['In stock'] = 4
  expect(await gavi!.save()).toBe(true)
  const { rows } = await database.executeSQL('select * from "Wine" order by "Name"', true)
  expect(rows).toEqual([
    { Name: 'Barolo', 'In stock': 3 },
    { Name: 'Gavi', 'In stock': 4 },
  ])
  // Five tables are defined for the company, but only the one created above may exist in its
  // database.
  expect(await database.listTables({})).toHaveLength(1)

  // The phone still holds the record as a stored one. Its save must report that the row is gone
  // and not insert it again.
  await database.executeSQL('delete from "Wine"', false)
  gavi!['In stock'] = 5
  expect([await gavi!.save(), gavi!.getDocErrors()]).toEqual([
    false,
    expect.stringContaining('deleted meanwhile'),
  ])
})

test('a save gets the lock that its hook waits for, also where the company shares its database', async () => {
  const { phone, database } = await openCompany('Postgres', true)
  // A table made from a select has no primary key, so the row has to be found and held by its
  // columns alone.
  await database.executeSQL(`create table "Wine" as select 'Gavi' as "Name", 5 as "In stock"`, false)
  phone.sync!.connectOptions = { user: 'ada' }
  await phone.sync!.disconnect()
  await phone.sync!.connect()
  const [gavi] = await Wine.loadCollection(phone, {})
  gavi!['In stock'] = 4
  // The lock belongs to this transaction and stays taken until its commit.
  const holder = await database.beginTransaction()
  await holder.run(() => database.lock('wines'))
  // Not awaited here: the save can't end before the holder commits, and the commit comes further
  // down.
  const saved = gavi!.save()
  // Counts the connections to this database that wait for an advisory lock. One of them means that
  // the save has reached its hook, so the commit below really ends a wait.
  const waiting = `select from pg_stat_activity where datname = current_database() and wait_event = 'advisory'`
  await expect.poll(async () => (await database.executeSQL(waiting, true)).rows).toHaveLength(1)
  await holder.commit()
  expect([await saved, gavi!.getDocErrors()]).toEqual([true, ''])
})

test('records of one second are told apart, and work after their save finds no database busy with it', async () => {
  const { phone, database } = await openCompany('Postgres')
  // The moments are 10:00:00.1 and 10:00:00.2. If the fraction got lost on the way to the phone or
  // back, both records would have the same key.
  await database.executeSQL(
    `create table "Reading" as select timestamp '2027-03-01 10:00' + n * interval '0.1 s' as "At", 0 as "Degrees"
      from generate_series(1, 2) n`,
    false,
  )
  const list = await Reading.loadCollection(phone, {}, { orderBy: 'At' })
  Array.from(list, (each, i) => (each.Degrees = i + 1))
  // Both transactions in the own database have ended before any late work begins, and all of it is
  // done when the save returns. Only readings write to this list, and only this test saves some,
  // so it starts empty.
  expect([await list.save(), ended]).toEqual([true, ['own', 'own', 'late work', 'late work']])
  const { rows } = await database.executeSQL('select "Degrees" from "Reading" order by "At"', true)
  expect(rows).toEqual([{ Degrees: 1 }, { Degrees: 2 }])
})

// With 0 the phone's lines are (0, 1) and (0, 2), with 7 they are (7, 1) and (7, 2). The answer is
// (7, 2) and (7, 3) in both cases. In the second, the first line comes back with the key that the
// phone's second line had, so matching the two lists by key would mix them up or double a line.
test.each([0, 7])(
  'a phone has the lines of its new record %i once, with the numbers that the cloud has drawn',
  async (Number) => {
    const { phone, database } = await openCompany('Postgres')
    // An explicit null for State would break the insert.
    await database.executeSQL(
      `create table "Invoice" ("Number" int primary key, "State" varchar not null default 'open')`,
      false,
    )
    await database.executeSQL('create table "Line" ("Number" int, "Place" int)', false)
    const added = new Invoice(phone, { Number })
    added.inserted = true
    for (const Place of [1, 2]) added.lines.insert({ Place })
    expect([await added.save(), added.getDocErrors()]).toEqual([true, ''])
    const lines = [...added.lines] as Line[]
    expect(lines.map(({ Number, Place }) => [Number, Place])).toEqual([
      [7, 2],
      [7, 3],
    ])
    // Nobody has set it, so it is the table's default.
    expect((await Invoice.loadByKey(phone, 7))?.State).toBe('open')
  },
)

test('a line comes below what the company only lets read', async () => {
  const { phone, database } = await openCompany('Postgres')
  // Postgres neither changes nor locks rows of a materialized view. The save succeeds only if it
  // leaves the invoice alone and writes nothing but the line.
  const view = `create materialized view "Invoice" as select 7 as "Number", 'open' as "State"`
  await database.executeSQL(view, false)
  await database.executeSQL('create table "Line" ("Number" int, "Place" int)', false)
  const invoice = (await Invoice.loadByKey(phone, 7))!
  invoice.lines.insert({ Place: 1 })
  expect([await invoice.save(), invoice.getDocErrors()]).toEqual([true, ''])
})

test.each(['the note of that', 'the answer to its commit'])(
  'a save is not repeated when it is stored and %s is lost',
  async (lost) => {
    const { phone, cloudSession, database } = await openCompany('Postgres')
    // Without a primary key the table would accept the same invoice twice, so a repeated save
    // would show up as a second row.
    await database.executeSQL('create table "Invoice" ("Number" serial, "State" varchar)', false)
    const added = new Invoice(phone, { Number: 0, State: 'open' })
    added.inserted = true
    // The connection has to exist before the cloud's session is asked for its databases.
    await phone.sync!.connect()
    const [notes, theirs] = ['Own', 'Company'].map(
      (name) => cloudSession().getDefaultInstance(name) as Database,
    )
    // The originals are kept before the spies replace them; otherwise the replacements would call
    // themselves.
    const write = notes!.write.bind(notes)
    const run = theirs!.transaction.bind(theirs)
    if (lost === 'the note of that')
      vi.spyOn(notes!, 'write').mockImplementation((query) =>
        query.type === 'u' ? Promise.reject(new Error('no database')) : write(query),
      )
    else
      vi.spyOn(theirs!, 'transaction').mockImplementation(async (routine) => {
        // The transaction is carried out and committed first, and only its answer is lost. So the
        // row exists although the caller sees an error.
        await run(routine)
        throw new UnknownOutcomeError(new Error('no database'))
      })
    // The second attempt sends the same unchanged document. It must get the same message again,
    // neither a success nor another insert.
    for (let attempt = 0; attempt < 2; attempt++) {
      expect(await added.save()).toBe(false)
      expect(added.getDocErrors()).toContain('Nobody can tell')
    }
    expect((await database.executeSQL('select * from "Invoice"', true)).rows).toHaveLength(1)
  },
)

test('records whose numbers are too long to be known exactly all come, and none of them is written', async () => {
  const { phone, database } = await openCompany('Postgres')
  // Above 2 ** 53 a JavaScript number can't hold every integer. The rows with n = 3, 4 and 5 all
  // arrive as 2 ** 53 + 4, so a next page that began behind the rounded number could leave out
  // rows or bring some again.
  await database.executeSQL(
    `create table "Invoice" as
      select ${2 ** 53} + n as "Number", 'state ' || n as "State" from generate_series(1, 20) n`,
    false,
  )
  const list = new Collection(phone, Invoice)
  Object.assign(list, { orderBy: 'Number', dataPageSize: 3 })
  list.dataPagingMode = dataMapLists.dataPagingModes.keyset
  await list.load()
  // The loop has no body: each call adds a page, and the first that brings nothing ends it. Pages
  // of 3 make 20 rows end in the middle of one.
  while ((await list.loadNextPage()) > 0);
  expect(list.length).toBe(20)
  // This is also what 2 ** 53 + 1 is rounded to, so deleting by it could hit the line of a
  // neighbour. It has 16 digits, one more than the queries accept.
  const rounded = new Line(phone, { Number: 2 ** 53, Place: 1 })
  expect(() => rounded.getDeleteQuery(database)).toThrow('more than 15 digits')
  // It would belong to another invoice.
  expect(() => rounded.getInsertQuery(database)).toThrow('more than 15 digits')
})

/** The columns' types on both servers, and values of theirs that are easily lost between two pages. */
const COLUMNS: Readonly<Record<string, readonly [mysql: string, postgres: string, ...values: string[]]>> = {
  Kind: ["enum('wine', 'beer', 'oil') not null", 'kind not null', "'wine'", "'beer'", "'oil'"],
  Number: ['int not null', 'int not null'],
  Colour: ["enum('white', 'red', '')", 'colour', "'white'", "'red'", "''", 'null'],
  Code: ['varchar(9) collate utf8mb4_bin', 'varchar(9)', "'a'", "'a '", "'A'", "'ä'", "''", "' '", 'null'],
  Serial: ['bigint', 'bigint', '9007199254740993', '9007199254740992', '9223372036854775807', '-1', 'null'],
  Price: ['decimal(20, 4)', 'numeric(20, 4)', '1234567890123456.7891', '1234567890123456.7892', '0', 'null'],
  Litres: ['float', 'real', '0.1', '0.3333333', '16777216', 'null'],
  Organic: ['tinyint(1)', 'boolean', 'true', 'false', 'null'],
  Bottled: ['date', 'date', "'1893-04-01'", "'1969-12-31'", "'2024-03-31'", "'9999-12-31'", 'null'],
  Moved: [
    'datetime(6)',
    'timestamp',
    "'2024-10-27 02:30:00.123456'",
    "'2024-10-27 02:30:00.123457'",
    "'1969-12-31 23:59:59'",
    'null',
  ],
  order: ['text', 'text', "'O''Neill'", "'x\\y'", "'100%'", "''", 'null'],
  Barcode: ['bigint', 'bigint', '9007199254740993', '9007199254740992', '7', 'null'],
}
/**
 * With pages of 7 this makes eight full ones and a last one of 5.
 */
const ROWS = 61

test.each(['Postgres', 'MySQL'] as const)(
  'a list on a phone brings each row of a grown %s once, sorted by any column',
  async (kind) => {
    const { phone, database } = await openCompany(kind)
    const isMysql = kind === 'MySQL'
    // Postgres needs its enums as types before the table can use them. MySQL has them written out
    // in the column.
    if (!isMysql) {
      await database.executeSQL("create type kind as enum ('wine', 'beer', 'oil')", false)
      await database.executeSQL("create type colour as enum ('white', 'red', '')", false)
    }
    const columns = Object.entries(COLUMNS)
    // Names are quoted because one of the columns is called order, which is a reserved word.
    const types = columns.map(([name, [mysql, postgres]]) => `"${name}" ${isMysql ? mysql : postgres}`)
    await database.executeSQL(
      `create table "Old stock" (${types.join(', ')}, primary key ("Kind", "Number"))`,
      false,
    )
    // Column i changes its value every 1 + i % 4 rows. Colour has i = 2, so rows 0 to 2 are white,
    // 3 to 5 red, 6 to 8 empty, 9 to 11 null, and 12 is white again. Number has no values in the
    // table above: the index is NaN, nothing is found, and the row's own number is taken, which
    // makes it unique. A null is the text 'null' here, so it doesn't fall through to that.
    const rows = Array.from({ length: ROWS }, (_, row) =>
      // Steps of different lengths bring many combinations.
      columns.map(([, [, , ...values]], i) => values[Math.floor(row / (1 + (i % 4))) % values.length] ?? row),
    )
    const lines = rows.map((row) => `(${row.join(', ')})`)
    await database.executeSQL(`insert into "Old stock" values ${lines.join(', ')}`, false)

    for (const [name, [type]] of columns)
      for (const direction of ['', ' desc']) {
        const list = new Collection(phone, Stock)
        // Most columns have few values for 61 rows, so pages often end between equal ones. The
        // next page can only go on correctly if the key decides among them.
        Object.assign(list, { orderBy: `${name}${direction}`, dataPageSize: 7 })
        list.dataPagingMode = dataMapLists.dataPagingModes.keyset
        await list.load()
        while ((await list.loadNextPage()) > 0);
        // MySQL sorts enums by the places of their values.
        const asText = (column: string, isEnum: boolean) =>
          isMysql && isEnum ? `concat("${column}")` : `"${column}"`
        // The type is the one for MySQL on both servers, but it matters only there. Postgres keeps
        // the declared order wine, beer, oil, while concat makes MySQL sort by text: beer, oil,
        // wine.
        const sorted = asText(name, type.startsWith('enum'))
        // Nulls come last when ascending and first when descending. The key stays ascending in
        // both directions, as the tie-break of the list does.
        const { rows: expected } = await database.executeSQL(
          `select "Kind", "Number" from "Old stock"
          order by "${name}" is null${direction}, ${sorted}${direction}, ${asText('Kind', true)}, "Number"`,
          true,
        )
        // Equal lists of keys prove the order and also that no row is missing or doubled. The
        // second argument names the column and direction in a failure.
        expect(
          Array.from(list, ({ Kind, Number }) => ({ Kind, Number })),
          `by ${name}${direction}`,
        ).toEqual(expected)
      }

    const moved = new Collection(phone, Stock)
    // Ascending, so a record whose Litres become null moves behind all pages that are still to
    // come.
    Object.assign(moved, { orderBy: 'Litres', dataPageSize: 7 })
    moved.dataPagingMode = dataMapLists.dataPagingModes.keyset
    await moved.load()
    // Somebody else moves a record to the end that the phone has already.
    await database.executeSQL(
      `update "Old stock" set "Litres" = null where "Number" = ${String(moved.rows[0]!.getColumn('Number'))}`,
      false,
    )
    while ((await moved.loadNextPage()) > 0);
    // A later page meets the moved record again. The list must have it once, so it stays at 61 and
    // doesn't grow to 62.
    expect(moved.length).toBe(ROWS)

    const red = new Collection(phone, Stock)
    red.addFilter('Colour', 'red')
    await red.load()
    // The rows hold SQL literals, so the quotes belong to the value. There are 15 such rows.
    expect(red.length).toBe(rows.filter((row) => row[2] === "'red'").length)
    // None of the enum's values.
    red.addFilter('Colour', '=blue')
    // Postgres raises an error when a text outside an enum is compared as a value of it. The
    // filter has to find nothing instead.
    await red.reload()
    expect(red.length).toBe(0)
    // The first condition fits no row and mustn't spoil the other. The second compares as text,
    // where only white is greater than red; by the declared order it would be the empty value.
    const [blue, behind] = [
      { column: 'Colour', is: 'eq', value: 'blue' },
      { column: 'Colour', is: 'gt', value: 'red' },
    ] as const
    const white = await Stock.loadCollection(phone, {}, { where: { any: [blue, behind] } })
    expect(white).toHaveLength(rows.filter((row) => row[2] === "'white'").length)

    // The database has its last moments with six digits of their second.
    const last = new Date('2024-10-27T02:30:00.123Z')
    // The rows end in .123456 and .123457, but a Date stops at .123. Compared exactly, both would
    // be later than the moment that the phone knows, so the comparison has to ignore the further
    // digits.
    const later = { column: 'Moved', is: 'gt', value: last } as const
    expect(await Stock.loadCollection(phone, {}, { where: later })).toHaveLength(0)

    // The column is a bigint, but the definition makes it text, so all digits survive. As a number
    // it would become 9007199254740992, which is another barcode in this table.
    const [coded] = await Stock.loadCollection(phone, { Barcode: '9007199254740993' })
    expect(coded?.Barcode).toBe('9007199254740993')
  },
)

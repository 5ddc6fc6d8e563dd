/*
 * Runs connectors against real databases, folders and plugins, asking through the same classes
 * that an application uses: database stores, remote file systems and remote plugins. One temporary
 * folder, one Postgres database, one link and one session are made before the tests and shared by
 * many of them. A test that changes shared state therefore undoes it or uses table and file names
 * of its own. Tests that need other settings open a further connector and stop it when they
 * finish. Several cut the line on purpose while a question is pending and then look at what the
 * asker was told and what the database did.
 */
import { once } from 'node:events'
import { mkdir, mkdtemp, readdir, readFile, rm, symlink, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import { connect } from 'node:net'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { CONNECTOR_KEY, CONNECTOR_NAME, openConnector } from '../test/support/connectors'
import type { ConnectorLink } from '../test/support/connectors'
import { createMariadbDatabase } from '../test/support/otherDatabases/mariadb'
import { createTestDatabase } from '../test/support/postgres'
import { createSqlServerDatabase } from '../test/support/otherDatabases/sqlServer'
import type { TestDatabase } from '../test/support/postgres'
import { openSession } from '../test/support/session'
import { ActiveDirectory } from '../runtime/connectors/activeDirectory'
import { RemoteFS, RemotePlugin } from '../runtime/connectors/cloudConnectors'
import { MysqlPools } from '../runtime/database/mysql/connection'
import { mysqlClass } from '../runtime/database/mysql/mysql'
import { PostgresPools } from '../runtime/database/postgres/pools'
import { postgresClass } from '../runtime/database/postgres/postgres'
import type { Postgres } from '../runtime/database/postgres/postgres'
import { toJson } from '../runtime/database/remote'
import { SqlServerPools } from '../runtime/database/sqlserver/connection'
import { sqlServerClass } from '../runtime/database/sqlserver/sqlServer'
import { hasUnknownOutcome } from '../runtime/database/statementError'
import type { MessageToApp } from '../common/hostProtocol'
import { Connectors } from '../host/connectors'
import type { AppWorker } from '../host/processes/worker'
import { Connector } from './connector'
import type { Session } from '../runtime/session/session'

/**
 * Source of the plugin module that the tests load. `till` is addressed by its name, while `create`
 * makes an object that keeps its own `sum`, so a repeated `add` shows whether two calls met the
 * same object. `print` returns a view into a larger buffer: of the bytes 27 and 64 only 64 may
 * come back.
 */
const PLUGIN = `
const prices = { bread: 2 }
export const till = { price: (name) => prices[name], fail() { throw new Error('The till is closed') },
  print: (bytes) => bytes.subarray(1) }
export const create = ({ start = 0 }) => ({ sum: start, add(more) { return this.sum += more } })
`

let folder: string
let database: TestDatabase
let link: ConnectorLink
let session: Session
let worker: AppWorker

// The order counts: the connector gets the address of the database and the paths of the files, so
// these must exist before it opens. `secret.txt` lies beside `prices` and not in it, as the bait
// for the test of paths. `prices` and `fixed` are the same folder, once writable and once
// read-only.
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'connector-'))
  await mkdir(join(folder, 'prices/old'), { recursive: true })
  await writeFile(join(folder, 'prices/today.csv'), 'bread;2\nwine;9')
  await writeFile(join(folder, 'secret.txt'), 'secret')
  await writeFile(join(folder, 'plugin.mjs'), PLUGIN)
  database = await createTestDatabase()
  link = await openConnector({
    databases: { here: { kind: 'postgres', address: database.url } },
    folders: {
      prices: { path: join(folder, 'prices') },
      fixed: { path: join(folder, 'prices'), readOnly: true },
    },
    plugins: {
      shop: { module: join(folder, 'plugin.mjs') },
      staff: { activeDirectory: { url: 'ldap://127.0.0.1:1', baseDN: 'dc=shop' } },
    },
  })
  ;({ session, worker } = openCloud())
})
// The connector goes first, as it may still hold connections to the database that is dropped next.
afterAll(async () => {
  await link.stop()
  await database.drop()
  await rm(folder, { recursive: true })
})

/**
 * Each call makes a further application, with its own session and worker, on the same link. So a
 * test can lose one worker while the shared session goes on.
 */
function openCloud(): { session: Session; worker: AppWorker } {
  const { application, session } = openSession({ offline: false })
  application.logWriter = () => undefined
  return { session, worker: link.serve(application) }
}

/**
 * Each store gets a class with pools of its own, but they all ask through the shared session. The
 * name and key can be wrong on purpose, to see the connector refuse them.
 */
function openDatabase(name = 'here', key?: string): Postgres {
  const store = new (postgresClass(new PostgresPools()))(session)
  store.setRemoteConnector(`${CONNECTOR_NAME}/${name}`, key)
  return store
}

test('values arrive as they were sent, and errors with their code', async () => {
  const store = openDatabase()
  // The bytes 0 and 255 don't survive as plain text, and the accent and both quotes would show
  // wrong encoding or escaping.
  const sent = [new Uint8Array([0, 255]), new Date('2026-12-24T20:30:00Z'), 'é"\'', null]
  // The record looks like a packed buffer but is ordinary data, so it must come back as it is. NaN
  // has no form in JSON, where it would turn into null if it weren't packed.
  const sql = `select $1::bytea as bytes, $2::timestamptz as moment, $3::text as text, $4::int as nothing,
    '{"type":"buffer","data":"x"}'::jsonb as record, 'NaN'::float8 as number`
  const { rows } = await store.executeSQL(sql, true, sent)
  expect(rows).toEqual([
    {
      bytes: expect.objectContaining({ 0: 0, 1: 255 }),
      moment: sent[1],
      text: 'é"\'',
      nothing: null,
      record: { type: 'buffer', data: 'x' },
      number: Number.NaN,
    },
  ])
  // 22012 is the SQLSTATE of a division by zero. The connector copies a code that is a string into
  // its answer, so callers can tell errors apart as with a near database.
  await expect(store.executeSQL('select 1/0', true)).rejects.toMatchObject({ code: '22012' })
})

test('a company’s times are those of its place, also from a connector of the version before', async () => {
  const store = openDatabase()
  store.compiler.timeZone = 'Europe/Rome'
  // In July Rome is two hours ahead of UTC, so 18:00 UTC is the 20:00 that the query reads. The
  // column carries no zone, which leaves it to `compiler.timeZone` to say which moment is meant.
  const evening = new Date('2026-07-01T18:00:00Z')
  const read = async (): Promise<unknown> => {
    const result = await store.executeSQL("select timestamp '2026-07-01 20:00' as at", true)
    return store.getRows(result, { columns: new Map([['at', { datatype: 'dt' }]]) })[0]!.at
  }
  expect(await read()).toEqual(evening)
  const { hostQuestions } = session.application
  const ask = vi.spyOn(hostQuestions, 'askConnector')
  // Registered at once, since the mocked object belongs to the shared application: a failing
  // expectation would otherwise leave the mock to later tests. The mocked answer has no `inUtc`,
  // which is how it differs from what `execute` sends today.
  onTestFinished(() => ask.mockRestore())
  // It has read the time in the zone of its machine, which is that of the place, and doesn't know of another way.
  ask.mockResolvedValue({
    cols: ['at'],
    types: [1114],
    rows: [[toJson(evening)]],
    rowsAffected: 1,
    times: {},
  })
  expect(await read()).toEqual(evening)
})

test('nobody joins or asks without the key', async () => {
  // A known name with a wrong key, an unknown name with a good key, and a name that every plain
  // object inherits, with the text that a missing key would turn into.
  for (const [name, key] of [
    [CONNECTOR_NAME, 'x'],
    ['other', CONNECTOR_KEY],
    ['__proto__', 'undefined'],
  ]) {
    const stranger = new WebSocket(`${link.url}/connectors/${name}`, {
      headers: { authorization: `Bearer ${key}` },
    })
    const failed = new Promise((done) => stranger.once('error', ({ message }) => done(message)))
    expect(await failed).toContain('401')
  }
  // These questions do reach the connector over the joined line. The first fails on its comparison
  // of keys, the second on the name of the database, and the last one shows that the line has
  // survived both.
  await expect(openDatabase('here', 'x').executeSQL('select 1', true)).rejects.toThrow('key')
  await expect(openDatabase('other').ping()).rejects.toThrow('no database other')
  await openDatabase().ping()
})

test('neither a line that stays half open nor an odd answer harms the host', async () => {
  const http = createServer()
  await new Promise<void>((done) => http.listen(0, '127.0.0.1', done))
  const { port } = http.address() as AddressInfo
  const answers: unknown[] = []
  // `send` is all that this test needs of a worker, and it collects whatever the host passes on.
  const worker = { send: (message: MessageToApp) => answers.push(message) } as unknown as AppWorker
  const host = new Connectors(http, new Map([['odd', 'k']]), { broadcast: () => undefined }, () => undefined)
  // With `allowHalfOpen` this side stays open after the host has ended its own. The count of
  // connections can then only fall to 0 if the host drops the socket without waiting for the other
  // side.
  const stranger = connect({ port, host: '127.0.0.1', allowHalfOpen: true })
  stranger.write(
    'GET /connectors/odd HTTP/1.1\r\nhost: a\r\nconnection: upgrade\r\nupgrade: websocket\r\n\r\n',
  )
  // A socket that nobody reads doesn't reach its end, hence `resume`.
  await once(stranger.resume(), 'end')
  await expect.poll(() => promisify(http.getConnections.bind(http))()).toBe(0)
  stranger.destroy()

  const odd = new WebSocket(`http://127.0.0.1:${port}/connectors/odd`, {
    headers: { authorization: 'Bearer k' },
  })
  await once(odd, 'open')
  host.ask(worker, { conn: 'odd', data: { cmd: 'ping', cbid: 'asked' } })
  // Four answers to one question: an id that can't be turned into text, an id that nobody asked
  // with, the right one, and the right one again. Just one may reach the worker.
  for (const cbid of [{ toString: 1 }, 'not asked', 'asked', 'asked'])
    odd.send(JSON.stringify({ cbid, data: { result: cbid } }))
  // The close comes after the four messages on the same line, so once it is complete the host has
  // read them all and `answers` can be checked.
  odd.close()
  await once(odd, 'close')
  expect(answers).toMatchObject([{ cnt: { cbid: 'asked', data: { result: 'asked' } } }])
  http.close()
})

test('a question that comes with the first moment of the line is answered', async () => {
  const { hostQuestions } = session.application
  let answer: Promise<unknown> | undefined
  // The question is asked within the join itself. `cut` must not return before that, otherwise
  // `answer` is still undefined and the expectation fails.
  link.onJoin = () => (answer = hostQuestions.pingCloudConnector(session, CONNECTOR_NAME))
  await link.cut()
  expect(await answer).toMatchObject({ databases: ['here'] })
  link.onJoin = undefined
})

test('one connector serves all hosts that it names', async () => {
  let firstUrl = ''
  // This connector is a stub that only notes the address of its host and never joins. Awaiting it
  // here would hang, as its host gets a connector only when the second one joins both addresses.
  const first = openConnector({}, ({ cloud }) => {
    firstUrl = String(cloud)
    return { stop: () => undefined }
  })
  await expect.poll(() => firstUrl).not.toBe('')
  const second = openConnector(
    {},
    (settings, say) => new Connector({ ...settings, cloud: [firstUrl, String(settings.cloud)] }, say),
  )
  for (const host of [await first, await second]) {
    const { application, session: asking } = openSession({ offline: false })
    host.serve(application)
    const offers = { databases: [], folders: [], plugins: [] }
    expect(await application.hostQuestions.pingCloudConnector(asking, CONNECTOR_NAME)).toEqual(offers)
  }
  // The second holds the only real connector, which also keeps the line to the first host. The
  // stub of the first has nothing to stop.
  await (await second).stop()
  await (await first).stop()
})

test('a cut line ends each waiting question at once, and none is done again', async () => {
  const store = openDatabase()
  await store.executeSQL('create table done (at int)', false)
  const other = session.application.hostQuestions.pingCloudConnector(session, 'elsewhere')
  await expect(other).rejects.toThrow('elsewhere is not connected')

  // It sleeps for three seconds, so it is still running at the cut. It isn't awaited, and the
  // transaction that follows needs another connection meanwhile.
  const waiting = store.executeSQL('insert into done select 1 from pg_sleep(3)', false)
  const transaction = await openDatabase().beginTransaction()
  // The expectation is attached before the cut, so that the rejection finds a handler when it
  // comes.
  const lost = expect(waiting).rejects.toThrow('Remote connector disconnected')
  await link.cut()
  await lost
  await expect(transaction.commit()).rejects.toThrow('lost')
  // The database finishes the insert although its asker got an error, so the row turns up after a
  // while. An insert that was sent again after the join would add a second one.
  await expect
    .poll(async () => (await store.executeSQL('select count(*)::int as times from done', true)).rows)
    .toEqual([{ times: 1 }])
})

test('nobody can tell how a transaction has ended whose commit got no answer', async () => {
  const store = openDatabase()
  await store.executeSQL('create table slow (at int unique deferrable initially deferred)', false)
  // A deferred constraint trigger fires at commit, not at the insert. The insert thus returns
  // quickly and the commit hangs for up to 20 seconds, which leaves time to cut the line just
  // then.
  await store.executeSQL(
    `create function wait() returns trigger language plpgsql as $$ begin perform pg_sleep(20); return null; end $$;
     create constraint trigger wait after insert on slow deferrable initially deferred for each row execute function wait()`,
    false,
  )
  const saved = store.transaction(() => store.executeSQL('insert into slow values (1)', false))
  const failure = saved.catch((error: unknown) => error)
  // Waits until the server is really busy with the commit. A cut before that would be a plain loss
  // of the transaction, whose outcome is known.
  await expect
    .poll(
      async () =>
        (
          await openDatabase().executeSQL(
            `select 1 from pg_stat_activity
             where query like 'commit%' and state = 'active' and datname = current_database()`,
            true,
          )
        ).rows.length,
      { interval: 5 },
    )
    .toBe(1)
  await link.cut()
  expect(hasUnknownOutcome(await failure)).toBe(true)
})

test('sessions take over the connections that others have left', async () => {
  const backends = new Set<unknown>()
  // Class, pools and session are new in each round, yet the process id of the server's backend
  // must stay the same. Five rounds with five connections would give a set of five.
  for (let i = 0; i < 5; i++) {
    const store = new (postgresClass(new PostgresPools()))(session.application.createSession())
    store.setRemoteConnector(`${CONNECTOR_NAME}/here`)
    backends.add((await store.executeSQL('select pg_backend_pid() as id', true)).rows[0]!.id)
  }
  expect(backends.size).toBe(1)
})

test('what a killed process has left open is closed', async () => {
  const killed = openCloud()
  const store = new (postgresClass(new PostgresPools()))(killed.session)
  store.setRemoteConnector(`${CONNECTOR_NAME}/here`)
  await store.executeSQL('create table held (at int)', false)
  const transaction = await store.beginTransaction()
  // Without a mode, `lock table` takes the strictest lock, which blocks even a select. The select
  // below can return only once the transaction of the lost worker has been ended.
  await transaction.run(() => store.executeSQL('lock table held', false))
  link.host.workerLost(killed.worker)
  expect((await openDatabase().executeSQL('select * from held', true)).rows).toEqual([])
  expect(worker).not.toBe(killed.worker)
})

test.each([
  ['mysql', createMariadbDatabase, () => mysqlClass(new MysqlPools())],
  ['sqlserver', createSqlServerDatabase, () => sqlServerClass(new SqlServerPools())],
] as const)(
  'a database of the kind %s lists its tables, and locks for the cloud',
  async (kind, create, open) => {
    const server = await create()
    onTestFinished(() => server.drop())
    const near = await openConnector({ databases: { here: { kind, address: server.url } } })
    onTestFinished(() => near.stop())
    const opened = openSession({ offline: false })
    near.serve(opened.application)
    const store = new (open())(opened.session)
    store.setRemoteConnector(`${CONNECTOR_NAME}/here`)
    await store.executeSQL('create table goods (name varchar(20))', false)
    expect(await store.listTables()).toEqual(['goods'])
    // Each turn notes itself before and after a pause of 100 ms. With the lock the list is 1, 1,
    // 2, 2 or 2, 2, 1, 1, so the first two are equal. Without it both would enter before either
    // leaves, giving 1, 2.
    const order: number[] = []
    await Promise.all(
      [1, 2].map((turn) =>
        store.exclusively('stock', async () => {
          order.push(turn)
          await new Promise((done) => setTimeout(done, 100))
          order.push(turn)
        }),
      ),
    )
    expect(order[0]).toBe(order[1])
  },
)

test('nobody waits behind a statement whose asker has gone', async () => {
  const near = await openConnector({
    databases: { here: { kind: 'postgres', address: database.url, connections: 2 } },
  })
  onTestFinished(() => near.stop())
  const gone = openSession({ offline: false })
  gone.application.logWriter = () => undefined
  near.serve(gone.application)
  const store = new (postgresClass(new PostgresPools()))(gone.session)
  store.setRemoteConnector(`${CONNECTOR_NAME}/here`)
  const slow = expect(store.executeSQL('select pg_sleep(30)', true)).rejects.toThrow('disconnected')
  // Asks through the shared connector, not the one under test, whose connections are few. The text
  // is compared in full, so this query, which merely contains it, doesn't count itself.
  await expect
    .poll(async () => {
      const running =
        "select 1 from pg_stat_activity where query = 'select pg_sleep(30)' and state = 'active'"
      return (await openDatabase().executeSQL(running, true)).rows.length
    })
    .toBe(1)
  await near.cut()
  await slow
  // The abandoned statement sleeps for 30 seconds. Half of that is the limit, so a `select 1` that
  // had to wait for it would fail clearly, while a slow machine still passes.
  const start = performance.now()
  await store.executeSQL('select 1', true)
  expect(performance.now() - start).toBeLessThan(15_000)
})

test('files are read, written, listed and packed as near ones', async () => {
  const fs = new RemoteFS(session, `${CONNECTOR_NAME}://prices`)
  const file = fs.file('today.csv')
  expect(await file.readAll()).toBe('bread;2\nwine;9')
  const lines: string[] = []
  await file.open()
  await file.readLine((line) => lines.push(line))
  expect(lines).toEqual(['bread;2', 'wine;9'])

  // 251 is prime, so the pattern doesn't line up with blocks of a round size: one that is lost,
  // doubled or swapped changes the content.
  const large = Buffer.from(new Uint8Array(600_000).map((_, i) => i % 251))
  const copy = fs.file('old/large')
  await copy.writeContent(large)
  expect(large.equals(await copy.readContent())).toBe(true)
  // Compared on the disk too, as a mistake in writing could be cancelled by the same mistake in
  // reading.
  expect(large.equals(await readFile(join(folder, 'prices/old/large')))).toBe(true)
  expect(await copy.length()).toBe(large.length)
  expect(Date.now() - (await copy.dateTime()).getTime()).toBeLessThan(60_000)
  // The archive appears beside its source as `old/large.zip`, whereas `new` is taken from the root
  // of the folder, as the list shows.
  await (await copy.zip()).unzip('new')
  const listed = await fs.directory('').list(1)
  expect(listed.map(({ path }) => path)).toEqual([
    'new',
    'new/large',
    'old',
    'old/large',
    'old/large.zip',
    'today.csv',
  ])
  await fs.directory('new').remove()
  expect(await fs.directory('new').exists()).toBe(false)

  // The path goes through a file as if it were a folder. That has to count as not existing, not as
  // an error.
  expect(await fs.file('today.csv/wine').exists()).toBe(false)

  // Callers often name the folder anew for each file.
  const same = new RemoteFS(session, `${CONNECTOR_NAME}://prices`)
  // The target comes from another object for the same folder and is still accepted. The second
  // rename gives a bare name, which stays in `old`: from `old/moved` to `old/large`.
  await copy.rename(same.file('old/moved'))
  await copy.rename('large')

  await copy.put(fs.file('old/copy'))
  // The source breaks while it is read. The copy from before must keep its content, and no
  // half-written file may remain in the folder.
  const broken = Object.assign(fs.file('today.csv'), { read: () => Promise.reject(new Error('cut')) })
  await expect(broken.put(fs.file('old/copy'))).rejects.toThrow('cut')
  expect(await readdir(join(folder, 'prices/old'))).toEqual(['copy', 'large', 'large.zip'])
  expect(large.equals(await readFile(join(folder, 'prices/old/copy')))).toBe(true)
  // The message names the path as the cloud knows it, not where the folder lies on this machine.
  await expect(fs.file('none').readAll()).rejects.toThrow(
    /^ENOENT: no such file or directory, open '\/none'$/,
  )
})

test('no path leaves the folder, and only named folders and addresses are there', async () => {
  // `up` leads out of the folder to its parent. `nowhere` points to a file outside that doesn't
  // exist yet, so creating it through the link would put a new file there.
  await symlink(folder, join(folder, 'prices/up'))
  await symlink(join(folder, 'fresh.txt'), join(folder, 'prices/nowhere'))
  onTestFinished(async () => {
    await rm(join(folder, 'prices/up'))
    await rm(join(folder, 'prices/nowhere'))
  })
  // Asks the host directly with a handmade argument, so the connector gets the path just as it is
  // written here.
  const ask = (cmd: string, path: string, fs = 'prices'): Promise<unknown> =>
    session.application.hostQuestions.askConnector(
      { conn: CONNECTOR_NAME },
      { cmd, fs, args: [{ _t: 'file', path, id: 'x' }] },
    )
  for (const path of [
    '../secret.txt',
    join(folder, 'secret.txt'),
    'up/secret.txt',
    '../resources/../secret.txt',
  ])
    await expect(ask('openFile', path), path).rejects.toThrow(/nvalid path|ENOENT/)
  await expect(ask('createFile', 'nowhere')).rejects.toThrow(/nvalid path|ENOENT/)
  await expect(ask('createFile', 'new', 'fixed')).rejects.toThrow('Invalid path')
  // `constructor` is found on any plain object through its prototype. As the name of a folder or a
  // command it must be as unknown as any other.
  await expect(ask('openFile', 'today.csv', 'constructor')).rejects.toThrow('no folder')
  await expect(ask('constructor', '')).rejects.toThrow('no command')
})

test('the connector asks only named addresses for the cloud', async () => {
  // `/away` redirects to an address that the connector may not ask, and all else is echoed with
  // status 200.
  const server = createServer((request, response) => {
    if (request.url === '/away') response.writeHead(302, { location: link.url }).end()
    else request.pipe(response)
  })
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  onTestFinished(() => void server.close())
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const near = await openConnector({ addresses: [origin], folders: { any: { path: folder } } })
  onTestFinished(() => near.stop())
  const opened = openSession({ offline: false })
  near.serve(opened.application)
  const fs = new RemoteFS(opened.session, `${CONNECTOR_NAME}://any`)
  const bytes = new Uint8Array([1, 2])
  for (const body of [bytes, bytes.buffer])
    expect(await fs.url(origin).post({ body, responseType: 'arraybuffer' })).toMatchObject({
      status: 200,
      body: bytes,
    })
  // The first address is refused directly, the second only after a redirect from a permitted one,
  // so the check must cover each hop. `get` reports this in `error` and doesn't reject.
  for (const address of [near.url, `${origin}/away`])
    expect((await fs.url(address).get()).error?.message).toContain('may not be asked')
})

test('plugins answer for names and for objects of the cloud', async () => {
  const shop = new RemotePlugin(session, `${CONNECTOR_NAME}://shop`)
  expect(await shop.callMethod('till', 'price', 'bread')).toBe(2)
  expect(await shop.callMethod('till', 'print', Uint8Array.of(27, 64))).toEqual(Uint8Array.of(64))
  await expect(shop.callMethod('till', 'fail')).rejects.toThrow('The till is closed')
  // Both are empty and differ only in identity, which has to be enough to give each an object of
  // its own in the plugin.
  const [one, other] = [{}, {}]
  // Two first calls at once must share one new object: its sum goes to 1, then 2. Two objects
  // would answer 1 and 1. Later 3 makes it 5, and 1 makes it 6, untouched by the other object and
  // the other session.
  expect(await Promise.all([1, 1].map((more) => shop.callMethod(one, 'add', more)))).toEqual([1, 2])
  expect(await shop.callMethod(other, 'add', 5)).toBe(5)
  expect(await shop.callMethod(one, 'add', 3)).toBe(5)
  const ofOtherSession = new RemotePlugin(session.application.createSession(), `${CONNECTOR_NAME}://shop`)
  expect(await ofOtherSession.callMethod({}, 'add', 7)).toBe(7)
  expect(await shop.callMethod(one, 'add', 1)).toBe(6)
  await shop.destroyObject(one)
  await link.cut()
  // The objects in the plugin went with the line. The first call says so, and the next starts
  // anew: 0 + 1 is 1, not the 6 of a surviving sum.
  await expect(shop.callMethod(other, 'add', 1)).rejects.toThrow('disconnected')
  expect(await shop.callMethod(other, 'add', 1)).toBe(1)
  // Inherited members, the methods of an exported function and names that aren't exported are all
  // no methods of the plugin.
  for (const [name, method] of [
    ['till', 'constructor'],
    ['till', 'hasOwnProperty'],
    ['create', 'call'],
    ['toString', 'call'],
  ])
    await expect(shop.callMethod(name!, method!)).rejects.toThrow('no method')
  const staff = new ActiveDirectory(session, { cc: `${CONNECTOR_NAME}://staff` })
  await expect(staff.exec('userExists', 'ada')).rejects.toThrow('ECONNREFUSED')
})

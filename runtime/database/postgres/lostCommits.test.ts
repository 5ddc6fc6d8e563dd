// A commit whose answer gets lost has a result all the same.

import { connect, createServer } from 'node:net'
import type { AddressInfo, Socket } from 'node:net'
import pg from 'pg'
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { createTestDatabase } from '../../../test/support/postgres'
import type { TestDatabase } from '../../../test/support/postgres'
import { PATIENCE } from '../../../test/support/patience'
import { openSession } from '../../../test/support/session'
import { startTemporaryPostgres } from '../../../tools/database/embeddedPostgres'
import { wasCommitted } from './lostCommit'
import { PostgresPools } from './pools'
import { postgresClass } from './postgres'
import type { Postgres } from './postgres'

const pools = new PostgresPools()
const TestPostgres = postgresClass(pools)
let server: TestDatabase

beforeAll(async () => {
  server = await createTestDatabase()
  await open(server.url).executeSQL('create table shop (name text)', false)
})

afterAll(async () => {
  // The pools go first, because PostgreSQL refuses to drop a database that still has sessions,
  // unless it is forced to.
  await pools.end()
  await server.drop()
})

function open(url: string): Postgres {
  const { application, session } = openSession({ offline: false })
  application.logWriter = () => undefined
  const database = new TestPostgres(session)
  database.setOptions(url)
  return database
}

/** What happens to the first "commit" on its way between client and server. */
type Fate =
  | 'the answer gets lost'
  | 'the answer is that the server shuts down'
  | 'it never arrives'
  | 'it never arrives, and the server waits on'

/** An error as the server writes it: its length, and fields that each begin with a letter. */
const SHUTDOWN = shutdownMessage()

/**
 * The length counts itself, but not the letter E before it. The fields take 46 bytes, so 50 is
 * written at offset 1. Code 57P01 is one of those after which `PostgresConnection` gives its
 * connection up and asks for the outcome.
 */
function shutdownMessage(): Buffer {
  const fields = Buffer.from('SFATAL\0VFATAL\0C57P01\0Mterminating connection\0\0')
  const head = Buffer.from('E\0\0\0\0')
  head.writeInt32BE(fields.length + 4, 1)
  return Buffer.concat([head, fields])
}

/**
 * Passes everything on in both directions until a client sends a commit. `isOver` belongs to the
 * relay and not to one connection, so only the first commit meets its fate. The questions that
 * `wasCommitted` asks over new connections come through the same relay and must get their answers.
 */
async function startRelay(fate: Fate): Promise<{ url: string; close: () => void }> {
  const { hostname, port } = new URL(server.url)
  const sockets = new Set<Socket>()
  let isOver = false
  const relay = createServer((client) => {
    const onward = connect(Number(port), hostname)
    for (const socket of [client, onward]) sockets.add(socket.on('error', () => undefined))
    onward.on('data', (data) => client.destroyed || client.write(data))
    client.on('data', (data) => {
      const isCommit = !isOver && data.includes('commit;')
      isOver ||= isCommit
      const isDone = fate.startsWith('the answer')
      if (!isCommit || isDone) onward.write(data)
      if (!isCommit) return
      // The connection sends its commit only after all earlier answers have come, so the next data
      // from the server is the answer to the commit. By then the server has carried it out, and
      // the client gets either nothing or the false shutdown.
      onward
        .removeAllListeners('data')
        .once('data', () => (fate === 'the answer gets lost' ? client.destroy() : client.end(SHUTDOWN)))
      if (isDone) return
      client.destroy()
      // When this side closes too, the server notices and rolls back. Otherwise it keeps the
      // transaction open, until `wasCommitted` has its session terminated.
      if (fate === 'it never arrives') onward.destroy()
    })
  })
  await new Promise<void>((resolve) => relay.listen(0, '127.0.0.1', resolve))
  const address = new URL(server.url)
  address.port = String((relay.address() as AddressInfo).port)
  return {
    url: address.href,
    close() {
      // Closing the relay only stops new connections. Those that exist stay open until their
      // sockets are destroyed.
      relay.close()
      for (const socket of sockets) socket.destroy()
    },
  }
}

test.each<[Fate, boolean]>([
  ['the answer gets lost', true],
  ['the answer is that the server shuts down', true],
  ['it never arrives', false],
  ['it never arrives, and the server waits on', false],
])('when of a commit %s, whoever waits for it learns whether it happened', async (fate, isStored) => {
  const { url, close } = await startRelay(fate)
  try {
    const database = open(url)
    const saving = database.transaction(() =>
      database.executeSQL('insert into shop values ($1)', false, [fate]),
    )
    expect(
      await saving.then(
        () => true,
        () => false,
      ),
    ).toBe(isStored)
    // This asks the server directly, not through the relay. Each case stores its own fate as the
    // name, so the cases can share the table.
    const { rows } = await open(server.url).executeSQL('select 1 from shop where name = $1', true, [fate])
    expect(rows).toHaveLength(isStored ? 1 : 0)
    // Matches 'idle in transaction', also an aborted one, but not a session that is merely 'idle'.
    // No case may leave a transaction open, and the server can need a moment to end it.
    const left = `select from pg_stat_activity where datname = current_database() and state like 'idle in%'`
    await expect.poll(async () => (await open(server.url).executeSQL(left, true)).rows).toEqual([])
  } finally {
    close()
  }
})

test('what the server has lost in a crash never counts as stored, although others get its number', async () => {
  const crashing = await startTemporaryPostgres()
  onTestFinished(() => crashing.stop())
  const connect = async (): Promise<pg.Client> => {
    const client = new pg.Client(crashing.url)
    client.on('error', () => undefined)
    await client.connect()
    return client
  }
  const first = await connect()
  await first.query('create table shop (name text)')
  const { rows: writers } = await first.query<{ pid: number }>(
    `select pid from pg_stat_activity where backend_type = 'walwriter'`,
  )
  // From now on nothing reaches the disk unless somebody waits for it.
  process.kill(writers[0]!.pid, 'SIGSTOP')
  // Taken before the transaction begins, so that the crash surely counts as later than the start.
  const start = performance.now()
  // The commit below is answered without waiting for the disk. With the writer stopped, the
  // server's memory alone knows of it.
  await first.query('begin; set local synchronous_commit = off')
  const { rows } = await first.query<{ id: string }>('select pg_current_xact_id()::text as id')
  await first.query(`insert into shop values ('Da Gino')`)
  await first.query('commit')
  // The server ends all its processes when one of them is lost, and begins anew.
  process.kill(writers[0]!.pid, 'SIGKILL')
  await vi.waitFor(() => expect(first.query('select')).rejects.toThrow(), PATIENCE)
  // The server refuses connections while it recovers, so this tries again until one succeeds.
  const later = await vi.waitFor(connect, PATIENCE)
  // Each insert is a transaction of its own and uses up a number. One of them gets the lost
  // number, which the server then reports as committed. Only the sign of a crash keeps
  // `wasCommitted` from answering true.
  for (let i = 0; i < 5; i++) await later.query(`insert into shop values ('Sakura')`)
  expect((await later.query(`select from shop where name = 'Da Gino'`)).rows).toEqual([])
  expect(await wasCommitted({ id: rows[0]!.id, start }, { connectionString: crashing.url })).toBeUndefined()
  await later.end()
})

/*
 * Runs several hosts within one process, each with its own socket server and connection pool, on a
 * database made for the test. What one host learns from another has therefore passed through
 * PostgreSQL. Polling bridges the time that a message or a changed value needs to arrive.
 */
import { createServer } from 'node:http'
import pg from 'pg'
import { Server } from 'socket.io'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createTestDatabase } from '../test/support/postgres'
import { connectHosts } from './broadcast'
import { Parameters, readParameters } from './parameters'

test('hosts on one database hear each other, however often their connections are lost', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => undefined)
  const database = await createTestDatabase()
  const sql = new pg.Client(database.url)
  await sql.connect()
  const hosts = await Promise.all(
    [0, 1].map(async () => {
      const io = new Server(createServer())
      return { io, connections: await connectHosts(io, database.url) }
    }),
  )
  onTestFinished(async () => {
    for (const { io, connections } of hosts) {
      await io.close()
      await connections.end()
    }
    await sql.end()
    await database.drop()
  })
  const heard = new Set<unknown>()
  const [first, second] = hosts
  second!.io.on('news', (text) => heard.add(text))

  // Each round cuts connections, and there are more rounds than either host has connections.
  for (let i = 0; i < 5; i++) {
    // Too long for a PostgreSQL notification, which by default must stay under 8000 bytes, so it
    // takes the way through the table of messages.
    const long = `${i} ${'x'.repeat(20_000)}`
    // What is sent while the listening connection is down can get lost, so both go out again at
    // each attempt. The set makes repeats harmless.
    await expect
      .poll(() => {
        first!.io.serverSideEmit('news', i)
        first!.io.serverSideEmit('news', long)
        return heard.has(i) && heard.has(long)
      })
      .toBe(true)
    // Spares the connection that asks, since later rounds still need it.
    await sql.query(
      'select pg_terminate_backend(pid) from pg_stat_activity where datname = current_database() and pid <> pg_backend_pid()',
    )
  }
})

test('parameters that are changed reach all hosts, and those that start later', async () => {
  const database = await createTestDatabase()
  const join = async (): Promise<{ parameters: Parameters; leave: () => Promise<void> }> => {
    const io = new Server(createServer())
    const connections = await connectHosts(io, database.url)
    // A stored value wins over 'start', which counts only while the table has none.
    const values = { mailFrom: 'start', ...(await readParameters(connections)) }
    const parameters = new Parameters(values, io, connections, () => undefined)
    return {
      parameters,
      async leave() {
        await parameters.stop()
        await io.close()
        await connections.end()
      },
    }
  }
  onTestFinished(() => database.drop())
  const first = await join()
  first.parameters.change({ par: 'mailFrom', new: 'a@b.it' })
  const second = await join()
  await expect.poll(() => second.parameters.values).toEqual({ mailFrom: 'a@b.it' })
  second.parameters.change({ par: 'mailFrom', new: 'c@d.it' })
  await expect.poll(() => first.parameters.values).toEqual({ mailFrom: 'c@d.it' })
  for (const { leave } of [first, second]) await leave()
  // Both hosts have left, so the value can only come from the table, and must be there without
  // polling.
  const third = await join()
  expect(third.parameters.values).toEqual({ mailFrom: 'c@d.it' })
  await third.leave()
})

import { createServer } from 'node:http'
import pg from 'pg'
import { Server } from 'socket.io'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createTestDatabase } from '../test/support/postgres'
import { connectHosts } from './broadcast'
import { Parameters } from './parameters'

test('hosts on one database hear each other, however often their connections are lost', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => undefined)
  const database = await createTestDatabase()
  const sql = new pg.Client(database.url)
  await sql.connect()
  const hosts = await Promise.all(
    [0, 1].map(async () => {
      const io = new Server(createServer())
      return { io, disconnect: await connectHosts(io, database.url) }
    }),
  )
  onTestFinished(async () => {
    for (const { io, disconnect } of hosts) {
      await io.close()
      await disconnect()
    }
    await sql.end()
    await database.drop()
  })
  const heard = new Set<unknown>()
  const [first, second] = hosts
  second!.io.on('news', (text) => heard.add(text))

  // Each round cuts connections, and there are more rounds than either host has connections.
  for (let i = 0; i < 5; i++) {
    const long = `${i} ${'x'.repeat(20_000)}`
    await expect
      .poll(
        () => {
          first!.io.serverSideEmit('news', i)
          first!.io.serverSideEmit('news', long)
          return heard.has(i) && heard.has(long)
        },
        { timeout: 30_000 },
      )
      .toBe(true)
    await sql.query(
      'select pg_terminate_backend(pid) from pg_stat_activity where datname = current_database() and pid <> pg_backend_pid()',
    )
  }
})

test('a host that joins others learns the parameters that have changed', async () => {
  const database = await createTestDatabase()
  const join = async (): Promise<Parameters> => {
    const io = new Server(createServer())
    const disconnect = await connectHosts(io, database.url)
    const parameters = new Parameters({ mailFrom: 'start' }, io, () => undefined)
    onTestFinished(async () => {
      parameters.stop()
      await io.close()
      await disconnect()
    })
    return parameters
  }
  onTestFinished(() => database.drop())
  const first = await join()
  first.change({ par: 'mailFrom', new: 'a@b.it' })
  const second = await join()
  await expect.poll(() => second.values).toEqual({ mailFrom: 'a@b.it' })
  second.change({ par: 'mailFrom', new: 'c@d.it' })
  await expect.poll(() => first.values).toEqual({ mailFrom: 'c@d.it' })
})

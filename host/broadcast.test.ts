import { createServer } from 'node:http'
import pg from 'pg'
import { Server } from 'socket.io'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createTestDatabase } from '../test/support/postgres'
import { connectHosts } from './broadcast'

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

  // More often than either has connections.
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

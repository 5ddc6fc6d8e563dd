// A MariaDB server for one test file, started with the first database that a test opens.

import { execFile } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { createConnection } from 'mysql2/promise'
import type { RowDataPacket } from 'mysql2/promise'
import { afterAll } from 'vitest'
import type { TestDatabase } from './postgres'
import { startServer } from './program'

interface Server {
  readonly url: string
  stop(): Promise<void>
}

/** The tests may run as root, which the server takes only when it is said. */
const USER = process.getuid?.() === 0 ? ['--user=root'] : []

/**
 * It holds the promise, not the finished server, so two tests that open their first databases at
 * the same moment share one start. It stays undefined until then.
 */
let running: Promise<Server> | undefined

afterAll(async () => {
  // When no test has opened a database, there is nothing to wait for or to stop.
  await (await running)?.stop()
})

export async function createMariadbDatabase(): Promise<TestDatabase> {
  const { url } = await (running ??= start())
  // Without its hyphens the UUID gives a name of letters, digits and an underscore, which the
  // statements below can use without quotes.
  const name = `test_${crypto.randomUUID().replaceAll('-', '')}`
  await run(url, `create database ${name} character set utf8mb4`)
  // The server's address ends with a slash, so the name alone completes it.
  return {
    url: `${url}${name}`,
    async drop() {
      await run(url, `drop database ${name}`)
    },
  }
}

async function start(): Promise<Server> {
  const folder = await mkdtemp(join(tmpdir(), 'mariadb-'))
  const data = `--datadir=${folder}`
  const install = ['--no-defaults', data, '--auth-root-authentication-method=normal', '--skip-test-db']
  await promisify(execFile)('mariadb-install-db', [...install, ...USER])
  const options = ['--no-defaults', data, `--socket=${join(folder, 'socket')}`, ...USER]
  const { port, program } = await startServer(
    'mariadbd',
    (free) => [...options, '--bind-address=127.0.0.1', `--port=${free}`],
    async (free) => {
      // A failed connection counts as an empty result, so the answer is false instead of an error.
      // Comparing the data folder makes sure that the server on this port is the one started here
      // and not another that happens to listen there. The server reports its folder with a slash
      // at the end.
      const [found] = await run(addressOf(free), 'select @@datadir as folder').catch(() => [])
      return found?.folder === `${folder}/`
    },
  )
  return {
    url: addressOf(port),
    async stop() {
      // The data is thrown away, so no orderly shutdown is needed. The process must go first,
      // since it works in the folder that is removed next.
      await program.stop('SIGKILL')
      await rm(folder, { recursive: true })
    },
  }
}

const addressOf = (port: number): string => `mysql://root@127.0.0.1:${port}/`

async function run(url: string, statement: string): Promise<RowDataPacket[]> {
  const client = await createConnection(url)
  const [rows] = await client.query<RowDataPacket[]>(statement)
  await client.end()
  return rows
}

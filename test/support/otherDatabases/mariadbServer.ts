// A MariaDB server for one test run.

import { execFile } from 'node:child_process'
import { mkdir, mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { createConnection } from 'mysql2/promise'
import type { RowDataPacket } from 'mysql2/promise'
import type { SharedServer } from '../globalServers'
import { startServer } from '../program'

/** The tests may run as root, which the server takes only when it is said. */
const USER = process.getuid?.() === 0 ? ['--user=root'] : []
/** Nothing has to outlive a crash. */
const CARELESS = ['--sync-frm=0', '--innodb-flush-log-at-trx-commit=0', '--innodb-doublewrite=0']

export async function startMariadb(): Promise<SharedServer> {
  const folder = await mkdtemp(join(tmpdir(), 'mariadb-'))
  const [data, temporary] = [join(folder, 'data'), join(folder, 'temporary')]
  await mkdir(temporary)
  // Servers that share a folder for temporary files delete each other's.
  const places = ['--no-defaults', `--datadir=${data}`, `--tmpdir=${temporary}`]
  const install = ['--auth-root-authentication-method=normal', '--skip-test-db']
  await promisify(execFile)('mariadb-install-db', [...places, ...install, ...USER])
  const options = [...places, `--socket=${join(folder, 'socket')}`, ...CARELESS, ...USER]
  const { port, program } = await startServer(
    'mariadbd',
    (free) => [...options, '--bind-address=127.0.0.1', `--port=${free}`],
    async (free) => {
      const [found] = await runOnMariadb(addressOf(free), 'select @@datadir as folder').catch(() => [])
      return found?.folder === `${data}/`
    },
  )
  return {
    url: addressOf(port),
    async stop() {
      await program.stop('SIGKILL')
      await rm(folder, { recursive: true })
    },
  }
}

const addressOf = (port: number): string => `mysql://root@127.0.0.1:${port}/`

export async function runOnMariadb(url: string, statement: string): Promise<RowDataPacket[]> {
  const client = await createConnection(url)
  const [rows] = await client.query<RowDataPacket[]>(statement)
  await client.end()
  return rows
}

// A MariaDB server for one test file, started with the first database that a test opens.

import { execFile } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { promisify } from 'node:util'
import { createConnection } from 'mysql2/promise'
import type { RowDataPacket } from 'mysql2/promise'
import { afterAll } from 'vitest'
import { freePort } from '../../tools/freePort'
import type { TestDatabase } from './postgres'
import { startProgram } from './program'
import type { Program } from './program'

interface Server {
  readonly url: string
  stop(): Promise<void>
}

/** The tests may run as root, which the server takes only when it is said. */
const USER = process.getuid?.() === 0 ? ['--user=root'] : []
const MOST_ATTEMPTS = 5

let running: Promise<Server> | undefined

afterAll(async () => {
  await (await running)?.stop()
})

export async function createMariadbDatabase(): Promise<TestDatabase> {
  const { url } = await (running ??= start())
  const name = `test_${crypto.randomUUID().replaceAll('-', '')}`
  await run(url, `create database ${name} character set utf8mb4`)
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
  const options = [
    '--no-defaults',
    data,
    `--socket=${join(folder, 'socket')}`,
    '--bind-address=127.0.0.1',
    ...USER,
  ]
  for (let attempt = 1; ; attempt++) {
    const port = await freePort()
    const program = startProgram('mariadbd', [...options, `--port=${port}`])
    const url = `mysql://root@127.0.0.1:${port}/`
    if (await answers(url, program, folder))
      return {
        url,
        async stop() {
          await program.stop('SIGKILL')
          await rm(folder, { recursive: true })
        },
      }
    if (attempt === MOST_ATTEMPTS) throw new Error(`MariaDB has ended: ${program.output}`)
  }
}

/** False when the server has ended. Another program may have taken its port, even the server of another test. */
async function answers(url: string, program: Program, folder: string): Promise<boolean> {
  while (!program.hasEnded) {
    const [found] = await run(url, 'select @@datadir as folder').catch(() => [])
    if (found?.folder === `${folder}/`) return true
    await pause(50)
  }
  return false
}

async function run(url: string, statement: string): Promise<RowDataPacket[]> {
  const client = await createConnection(url)
  const [rows] = await client.query<RowDataPacket[]>(statement)
  await client.end()
  return rows
}

// A MariaDB server for one test file, started with the first database that a test opens.

import { execFile, spawn } from 'node:child_process'
import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { createServer } from 'node:net'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { promisify } from 'node:util'
import { createConnection } from 'mysql2/promise'
import { afterAll } from 'vitest'
import type { TestDatabase } from './postgres'

interface Server {
  readonly url: string
  stop(): Promise<void>
}

/** The tests may run as root, which the server takes only when it is said. */
const USER = process.getuid?.() === 0 ? ['--user=root'] : []
const PATIENCE = 60_000

let running: Promise<Server> | undefined

afterAll(async () => {
  await (await running)?.stop()
})

export async function createMariadbDatabase(): Promise<TestDatabase> {
  const { url } = await (running ??= start())
  const name = `test_${crypto.randomUUID().replaceAll('-', '')}`
  await run(url, `create database ${name} character set utf8mb4`)
  return { url: `${url}${name}`, drop: () => run(url, `drop database ${name}`) }
}

async function start(): Promise<Server> {
  const folder = await mkdtemp(join(tmpdir(), 'mariadb-'))
  const data = `--datadir=${folder}`
  const install = ['--no-defaults', data, '--auth-root-authentication-method=normal', '--skip-test-db']
  await promisify(execFile)('mariadb-install-db', [...install, ...USER])
  const port = await freePort()
  const socket = `--socket=${join(folder, 'socket')}`
  const options = ['--no-defaults', data, socket, `--port=${port}`, '--bind-address=127.0.0.1', ...USER]
  const server = spawn('mariadbd', options, { stdio: 'ignore' })
  const end = (): boolean => server.kill('SIGKILL')
  process.once('exit', end)
  const url = `mysql://root@127.0.0.1:${port}/`
  await answers(url, server)
  return {
    url,
    async stop() {
      process.off('exit', end)
      const ended = once(server, 'exit')
      end()
      await ended
      await rm(folder, { recursive: true })
    },
  }
}

async function answers(url: string, server: ChildProcess): Promise<void> {
  const latest = Date.now() + PATIENCE
  for (;;) {
    try {
      return await run(url, 'select 1')
    } catch (error) {
      if (server.exitCode !== null || Date.now() > latest) throw error
      await pause(50)
    }
  }
}

async function run(url: string, statement: string): Promise<void> {
  const client = await createConnection(url)
  await client.query(statement)
  await client.end()
}

async function freePort(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  server.close()
  return port
}

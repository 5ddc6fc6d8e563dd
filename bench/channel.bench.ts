// Two hundred phones load pages of shops at once. The yardstick is a plain server with the same libraries that answers
// the same rows.

import { fork } from 'node:child_process'
import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, readdir, readFile, rm, symlink } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import pg from 'pg'
import { HOST_CONNECTIONS } from '../host/broadcast'
import { buildAll } from '../tools/build/build'
import { TENANT } from '../app/served/town/tenant'
import { installTown } from '../test/support/borgochiaro'
import { CIPHER_KEY } from '../test/support/services'
import { median } from './benchmark'
import type { Benchmark, Measurement } from './benchmark'
import { withPostgres } from './postgres'

const PHONES = 200
/** The phones run in several processes of their own, so that only the server is measured. */
const CROWDS = 4
const ROUNDS = 7
const ROUND_TIME = 1500
const FIRST_IDLE_PHONES = 500
const IDLE_PHONES = 2000
const SHOPS = 2000
/** Database connections of each of the two servers. */
const CONNECTIONS = 40

export const benchmarks: Benchmark[] = [
  {
    name: `${PHONES} phones loading pages of 20 shops from one process`,
    target: 2.5,
    run: () => withPostgres(measure),
  },
]

/** What a crowd of phones is told to do. */
export interface CrowdOrder {
  url: string
  kind: 'app' | 'bare'
  phones: number
  /** Milliseconds of loading. 0: the phones stay idle. */
  time: number
}

async function measure(databaseUrl: string): Promise<Measurement> {
  await installTown(databaseUrl)
  await addShops(databaseUrl)
  const folder = await mkdtemp(join(tmpdir(), 'channel-bench-'))
  const started: ChildProcess[] = []
  try {
    await buildAll({ folder: join(folder, 'dist') })
    await symlink(resolve('node_modules'), join(folder, 'node_modules'))
    const environment = {
      ...process.env,
      DATABASE_URL: databaseUrl,
      DATA_DIR: join(folder, 'data'),
      // The bare server has no more.
      WORKERS: '1',
      POOL: String(CONNECTIONS),
      DATABASE_CONNECTIONS: String(CONNECTIONS + HOST_CONNECTIONS),
    }
    const app = await startServer(join(folder, 'dist/cloud/host.js'), environment)
    const bare = await startServer('bench/channel.bareServer.ts', environment)
    started.push(app.child, bare.child)
    const crowds = Array.from({ length: CROWDS }, () => fork('bench/channel.crowd.ts', { execArgv: TSX }))
    started.push(...crowds)

    const cost = await idleCost(crowds, app.url, app.child.pid!)
    const rates = { app: [] as number[], bare: [] as number[] }
    for (let round = 0; round <= ROUNDS; round++) {
      for (const [kind, { url }] of [
        ['app', app],
        ['bare', bare],
      ] as const) {
        const pages = await loadAll(crowds, { url, kind, phones: PHONES / CROWDS, time: ROUND_TIME })
        // The first round only warms everybody up.
        if (round > 0) rates[kind].push(pages / (ROUND_TIME / 1000))
      }
    }
    const [ours, theirs] = [median(rates.app), median(rates.bare)]
    return {
      ratio: theirs / ours,
      notes: `${ours.toFixed(0)} pages a second, bare ${theirs.toFixed(0)}; an idle phone costs ${cost.toFixed(0)} KB`,
    }
  } finally {
    for (const child of started) {
      if (child.exitCode !== null || child.signalCode !== null) continue
      const ended = once(child, 'exit')
      child.kill()
      await ended
    }
    await rm(folder, { recursive: true, force: true })
  }
}

const TSX = ['--import', 'tsx']

async function addShops(url: string): Promise<void> {
  const client = new pg.Client(url)
  await client.connect()
  await client.query(
    `insert into "Negozio" ("Codice", "IDApp", "Nome", "NomeBreve", "IDCategoria", "DataInserimento", "Evidenza", "Attivo")
     select gen_random_uuid(), '${TENANT}', 'Bottega ' || n, 'BOTTEGA', gen_random_uuid(), now(), false, true
     from generate_series(1, ${SHOPS}) n`,
  )
  await client.end()
}

async function startServer(
  script: string,
  env: NodeJS.ProcessEnv,
): Promise<{ child: ChildProcess; url: string }> {
  const child = fork(script, {
    // Each server takes a free port and names it. A drawn one may belong to somebody's connection.
    env: { ...env, CIPHER_KEY, PORT: '0' },
    execArgv: script.endsWith('.ts') ? TSX : [],
    silent: true,
  })
  child.stderr!.pipe(process.stderr)
  for await (const line of child.stdout!.iterator({ destroyOnReturn: false })) {
    const port = /ready at http:.*:(\d+)/.exec(String(line))?.[1]
    if (port) return { child, url: `http://127.0.0.1:${port}` }
  }
  throw new Error(`${script} did not start`)
}

/** The pages that all crowds together have loaded. */
async function loadAll(crowds: readonly ChildProcess[], order: CrowdOrder): Promise<number> {
  const stop = new AbortController()
  const { signal } = stop
  const counts = await Promise.all(
    crowds.map(async (crowd) => {
      const ended = once(crowd, 'exit', { signal }).then(() =>
        Promise.reject(new Error('A crowd has lost its server')),
      )
      const done = once(crowd, 'message')
      crowd.send(order)
      return Number((await Promise.race([done, ended]))[0])
    }),
  )
  stop.abort()
  return counts.reduce((sum, count) => sum + count, 0)
}

/** The memory that each connected phone adds to the server's processes, in kilobytes, once they are warm. */
async function idleCost(crowds: readonly ChildProcess[], url: string, pid: number): Promise<number> {
  const joinIdle = (phones: number): Promise<number> =>
    loadAll(crowds, { url, kind: 'app', phones: phones / CROWDS, time: 0 })
  await joinIdle(FIRST_IDLE_PHONES)
  const before = await memory(pid)
  await joinIdle(IDLE_PHONES)
  return ((await memory(pid)) - before) / IDLE_PHONES
}

/** The memory of a process and its children. */
async function memory(pid: number): Promise<number> {
  let sum = 0
  for (const name of await readdir('/proc')) {
    const status = /^\d+$/.test(name) ? await readFile(`/proc/${name}/status`, 'utf8').catch(() => '') : ''
    const read = (field: string): number => Number(new RegExp(`^${field}:\\s+(\\d+)`, 'm').exec(status)?.[1])
    if (read('Pid') === pid || read('PPid') === pid) sum += read('VmRSS')
  }
  return sum
}

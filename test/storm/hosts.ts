// Hosts as a real town has them: each is a process of its own, and all share a database. When one is lost, whoever
// watches over it starts it again.

import { spawn } from 'node:child_process'
import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { throwUncaught } from '../../common/turns'
import { provideBuild } from '../support/builds'
import { NOTHING_OUTSIDE } from '../support/services'

export interface Hosts {
  /** That of another host each time, as a balancer chooses. */
  port(): number
  /** Ids of the hosts and of the processes that run the application for them. */
  processes(): Promise<number[]>
  stop(): Promise<void>
}

export interface HostsOptions {
  count: number
  /** The processes that run the application for each host. */
  workers: number
  databaseUrl: string
  environment: Record<string, string>
}

export async function startHosts({ count, workers, databaseUrl, environment }: HostsOptions): Promise<Hosts> {
  const folder = await mkdtemp(join(tmpdir(), 'hosts-'))
  const dist = join(folder, 'dist')
  await provideBuild(dist, { app: 'app' })
  const env = {
    ...process.env,
    PORT: '0',
    DATA_DIR: join(folder, 'data'),
    WORKERS: String(workers),
    DATABASE_URL: databaseUrl,
    ...NOTHING_OUTSIDE,
    ...environment,
  }
  /** The ports of those that listen. */
  const running = new Map<ChildProcess, number>()
  const all = new Set<ChildProcess>()
  let isStopping = false
  const start = async (): Promise<void> => {
    const host = spawn(process.execPath, [join(dist, 'cloud/host.js')], {
      env,
      stdio: ['ignore', 'pipe', 'inherit'],
    })
    all.add(host)
    host.once('exit', () => {
      all.delete(host)
      running.delete(host)
      if (!isStopping) start().catch(throwUncaught)
    })
    for await (const text of host.stdout.iterator({ destroyOnReturn: false })) {
      const port = /ready at http:\/\/localhost:(\d+)/.exec(String(text))?.[1]
      if (port) {
        running.set(host, Number(port))
        break
      }
    }
    host.stdout.resume()
  }
  await Promise.all(Array.from({ length: count }, start))

  let turn = 0
  let last = 0
  return {
    port() {
      const ports = [...running.values()]
      return (last = ports[turn++ % ports.length] ?? last)
    },
    async processes() {
      const ids = (await readdir('/proc')).filter((name) => /^\d+$/.test(name))
      const commands = await Promise.all(
        ids.map((id) => readFile(`/proc/${id}/cmdline`, 'utf8').catch(() => '')),
      )
      return ids.filter((_id, i) => commands[i]!.includes(join(dist, 'cloud'))).map(Number)
    },
    async stop() {
      isStopping = true
      const ended = [...all].map((host) => once(host, 'exit'))
      for (const host of all) host.kill()
      await Promise.all(ended)
      await rm(folder, { recursive: true, force: true })
    },
  }
}

// The whole server with its own database, for tests.

import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { startHost } from '../../host/host'
import type { Address } from '../../host/addresses'
import type { Host } from '../../host/host'
import { readSettings } from '../../host/settings'
import { previewAddresses } from '../../tools/dev/previewPage'
import { provideBuild } from './builds'
import { NOTHING_OUTSIDE } from './services'
import { SAMPLE_APP } from './sampleApp'
import { createTestDatabase } from './postgres'
import type { TestDatabase } from './postgres'

export interface TestHost {
  host: Host
  origin: string
  /** Folder of the app's files. */
  appFolder: string
  database: TestDatabase
  /** Ids of the processes that run the application. */
  processes(): Promise<number[]>
  /**
   * Milliseconds in which the server has had a processor. Whoever waits for it on a busy machine waits for others, too, and
   * these don't count here.
   */
  workTime(): Promise<number>
  stop(): Promise<void>
}

export interface TestHostOptions {
  workers?: number
  /** An empty database, if it shall not be on the shared server. */
  database?: TestDatabase
  /** The folder of the app. Without it the sample app runs. */
  app?: string
  /** Prepares the database before the application runs. */
  install?: (databaseUrl: string) => Promise<void>
  /** Further settings of the host. */
  environment?: Record<string, string>
  /** Browsers get compressed files, as from a real server. */
  compressed?: boolean
  /** Addresses that come before the host's own. */
  addresses?: readonly Address[]
  /** As `npm run dev`, with the development page. */
  development?: boolean
}

/** Milliseconds of the unit in which Linux counts a process's time. */
const TICK = 10

export async function startTestHost({
  workers = 2,
  app = SAMPLE_APP,
  database: given,
  install,
  environment: more,
  compressed,
  addresses = [],
  development,
}: TestHostOptions = {}): Promise<TestHost> {
  const folder = await mkdtemp(join(tmpdir(), 'host-'))
  const dist = join(folder, 'dist')
  await provideBuild(dist, { app, compressed, keepsPlaces: development })
  const database = given ?? (await createTestDatabase())
  await install?.(database.url)
  const environment = {
    PORT: '0',
    DATA_DIR: join(folder, 'data'),
    WORKERS: String(workers),
    UPLOAD_LIMIT: '1000000',
    ...NOTHING_OUTSIDE,
    ...more,
  }
  const settings = readSettings(environment, database.url)
  if (development) Object.assign(settings, { development, feedback: true })
  const host: Host = await startHost(settings, dist, [
    ...(development
      ? previewAddresses({
          app,
          publicFolder: join(dist, 'public'),
          traceLink: (session) => host.traceLink(session),
        })
      : []),
    ...addresses,
  ])
  const processes = async (): Promise<number[]> => {
    const commands = (await readdir('/proc'))
      .filter((name) => /^\d+$/.test(name))
      .map(async (pid) => {
        const command = await readFile(`/proc/${pid}/cmdline`, 'utf8').catch(() => '')
        return command.includes(join(dist, 'cloud/app.js')) ? [Number(pid)] : []
      })
    return (await Promise.all(commands)).flat()
  }
  return {
    host,
    origin: host.url,
    appFolder: join(folder, 'data/app'),
    database,
    processes,
    async workTime() {
      const { user, system } = process.cpuUsage()
      const times = (await processes()).map(async (pid) => {
        const fields = (await readFile(`/proc/${pid}/stat`, 'utf8')).split(') ')[1]!.split(' ')
        return (Number(fields[11]) + Number(fields[12])) * TICK
      })
      return (await Promise.all(times)).reduce((sum, time) => sum + time, (user + system) / 1000)
    },
    async stop() {
      await host.stop()
      await database.drop()
      await rm(folder, { recursive: true, force: true })
    },
  }
}

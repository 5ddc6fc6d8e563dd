// The cloud of any app, with databases of its own. Phones connect to it in the same process.

import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import pg from 'pg'
import { expect, onTestFailed, onTestFinished, vi } from 'vitest'
import { readServiceSettings } from '../../common/serviceSettings'
import { createDatabase, furtherDatabases } from '../../host/databases'
import { DataMap, joinCloud } from '../../runtime'
import type { Application } from '../../runtime'
import { PostgresPools } from '../../runtime/database/postgres/pools'
import { postgresClass } from '../../runtime/database/postgres/postgres'
import type { AppScript } from '../../runtime/entry/phone'
import { NodeDriver } from '../../runtime/fs/node/nodeDriver'
import { installDatabase } from '../../tools/database/installDatabase'
import { DEFAULT_APP, servedApp } from '../../tools/servedApp'
import { linkPhoneAndCloud } from './phoneAndCloud'
import type { PhoneAndCloud } from './phoneAndCloud'
import { NOTHING_OUTSIDE } from './services'
import { createTestDatabase } from './postgres'
import { PATIENCE } from './patience'

export interface AppCloud {
  /** The app's first database. */
  sql: pg.Client
  /** Connects a phone, which says this of its user. It is disconnected at the end of the test. */
  connect(claim?: object): Promise<PhoneAndCloud>
  /** The application without a phone. */
  application(): Application
  close(): Promise<void>
}

export interface AppCloudOptions {
  /** The app's folder, as for `npm start`. */
  app?: string
  /** Classes that a test adds on phone and cloud. */
  register?: (application: Application) => void
  /** Settings of the outside services, by the names of their environment variables. */
  services?: Record<string, string>
  /** Fills the first database, as `installTown` does. Without it there are only tables. */
  install?: (databaseUrl: string, filesFolder: string) => Promise<unknown>
}

export async function openAppCloud({
  app = DEFAULT_APP,
  register,
  services,
  install,
}: AppCloudOptions = {}): Promise<AppCloud> {
  const onPhone = (await import(resolve(app, 'app.ts'))) as AppScript
  const onCloud = (await import(resolve(app, 'cloud.ts'))) as AppScript
  const rootPath = await mkdtemp(join(tmpdir(), 'app-'))
  const fileDriver = new NodeDriver({ rootPath, publicUrl: 'http://cloud.test/app' })
  const database = await createTestDatabase()
  const { url } = database
  const pools = new PostgresPools()
  const warnings: unknown[] = []
  const registerApp = (application: Application): void => {
    application.logWriter = (entry) => {
      if (entry.level === 'WARN' || entry.level === 'ERROR') warnings.push(entry)
    }
    application.classes.register('DataMap', DataMap)
    if (application.isOffline()) onPhone.register(application)
    else {
      application.classes.register('Postgres', postgresClass(pools))
      onCloud.register(application)
      const { mainDatabase, databaseList } = application
      application.remoteDBurls = { [mainDatabase ?? databaseList[0] ?? '']: url }
      application.defaultConString = furtherDatabases(url)
      application.createDatabase = async (name) => {
        await createDatabase(url, name)
      }
      application.services = readServiceSettings({ ...NOTHING_OUTSIDE, ...services })
      application.fileDriver = fileDriver
    }
    register?.(application)
  }
  const neighbours: Application[] = []
  const open = (): PhoneAndCloud => linkPhoneAndCloud({ register: registerApp, neighbours })
  const failure = await open().cloud.schemas.update()
  if (failure) throw new Error(failure)
  const { database: own } = await servedApp(app)
  if (install) await install(url, rootPath)
  else if (own) await installDatabase(url, own.tables)
  const sql = new pg.Client(url)
  await sql.connect()
  return {
    sql,
    application: () => open().cloud,
    async connect(claim = {}) {
      // Other tests cause warnings on purpose.
      onTestFailed(() => warnings.splice(0).forEach((entry) => console.log(entry)))
      const link = open()
      joinCloud(link.phone, claim)
      const sync = link.phone.sync!
      onTestFinished(async () => {
        sync.enabled = false
        await vi.waitFor(() => expect(link.cloud.sessionMap.size).toBe(0), PATIENCE)
      })
      expect(await sync.connect()).toBe(true)
      return link
    },
    async close() {
      await sql.end()
      await pools.end()
      await database.drop()
      await rm(rootPath, { recursive: true })
    },
  }
}

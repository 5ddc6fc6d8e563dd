// A cloud with the app's classes and its own database. Phones connect to it in the same process.

import { joinCloud } from '../../runtime'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import pg from 'pg'
import { expect, onTestFinished, vi } from 'vitest'
import { readServiceSettings } from '../../common/serviceSettings'
import type { Application } from '../../runtime/application/application'
import { registerCloud } from '../../app/cloud'
import { resMap } from '../../app/resMap'
import { defineDBVyk } from '../../app/tables/dbVyk'
import { AppSession } from '../../app/session/appSession'
import type { Claim } from '../../app/session/visitor'
import { registerDataClasses } from '../../app/data/register'
import { DataMap } from '../../runtime/dataMaps/dataMap'
import { PostgresPools } from '../../runtime/database/postgres/pools'
import { postgresClass } from '../../runtime/database/postgres/postgres'
import { NodeDriver } from '../../runtime/fs/node/nodeDriver'
import { definition } from '../../app/tables/definition'
import { installDatabase } from '../../tools/database/installDatabase'
import { writeMailTemplates } from '../../app/served/resources'
import { CIPHER_KEY } from './borgochiaro'
import { linkPhoneAndCloud } from './phoneAndCloud'
import type { PhoneAndCloud } from './phoneAndCloud'
import { NOTHING_OUTSIDE } from './services'
import { createTestDatabase } from './postgres'
import { PATIENCE } from './patience'

export interface AppCloud {
  sql: pg.Client
  /** Connects a phone. It is disconnected at the end of the test. */
  connect(claim?: Claim): Promise<PhoneAndCloud>
  /** The application without a phone. */
  application(): Application
  close(): Promise<void>
}

export interface AppCloudOptions {
  /** Classes that a test adds on phone and cloud. */
  register?: (application: Application) => void
  /** Settings of the outside services, by the names of their environment variables. */
  services?: Record<string, string>
  /** Prepares the database: only with tables by default, or with the town by `installTown`. */
  install?: (databaseUrl: string) => Promise<unknown>
}

export async function openAppCloud({
  register,
  services,
  install = (url) => installDatabase(url, definition),
}: AppCloudOptions = {}): Promise<AppCloud> {
  const rootPath = await mkdtemp(join(tmpdir(), 'app-'))
  const fileDriver = new NodeDriver({ rootPath, publicUrl: 'http://cloud.test/app' })
  await writeMailTemplates(join(rootPath, 'resources'))
  const database = await createTestDatabase()
  await install(database.url)
  const sql = new pg.Client(database.url)
  await sql.connect()
  const pools = new PostgresPools()
  const registerApp = (application: Application): void => {
    application.logWriter = () => undefined
    registerDataClasses(application)
    application.classes.register('Session', AppSession)
    application.classes.register('DataMap', DataMap)
    if (!application.isOffline()) {
      registerCloud(application)
      application.remoteDBurls = { DBVyk: database.url }
      application.services = readServiceSettings({ CIPHER_KEY, ...NOTHING_OUTSIDE, ...services })
      application.fileDriver = fileDriver
      application.resMap = resMap
      application.classes.register('DBVyk', defineDBVyk(postgresClass(pools)))
    }
    register?.(application)
  }
  return {
    sql,
    application: () => linkPhoneAndCloud({ register: registerApp }).cloud,
    async connect(claim = {}) {
      const link = linkPhoneAndCloud({ register: registerApp })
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

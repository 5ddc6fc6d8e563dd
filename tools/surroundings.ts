// What a served app has around it: the database that DATABASE_URL names and the real services outside, or for trying out a
// database of its own and stand-ins of the services.

import { rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { missingServices, readServiceSettings } from '../common/serviceSettings'
import type { Address } from '../host/addresses'
import { checkKey } from '../host/cipherKey'
import { mustHaveRoom } from '../host/databases'
import type { Host } from '../host/host'
import type { HostSettings } from '../host/settings'
import { mostConnections } from '../host/startValues'
import { databaseUser, openFolder } from './database/databaseUser'
import { startPostgres } from './database/embeddedPostgres'
import type { PostgresServer } from './database/embeddedPostgres'
import { checkDatabase, finishInstallation, installDatabase } from './database/installDatabase'
import { fromRuntime } from './fromRuntime'
import { drawKey, keptSecret } from './keptSecret'
import { CONNECTOR_KEY_FILE, SAMPLE_CONNECTOR } from './sampleConnector'
import type { ServedApp } from './servedApp'
import { startStandIns } from './standIns/start'
import { untilFree } from './takeover'

export interface Surroundings {
  /** Addresses that come before those of the host. */
  readonly addresses: readonly Address[]
  /** What whoever has started the server wants to know of it. */
  notes(host: Host): readonly string[]
  stop(): Promise<void>
}

/** Fails at once if the app can't be served. The result makes all ready, which must wait until the app is built. */
export function openSurroundings(
  settings: HostSettings,
  app: string,
  served: ServedApp,
): Promise<() => Promise<Surroundings>> {
  return settings.databaseUrl ? openReal(settings, served) : openForTrying(settings, app, served)
}

/** What people do there is real, so stand-ins must not handle it. */
async function openReal(
  settings: HostSettings,
  { database, losses }: ServedApp,
): Promise<() => Promise<Surroundings>> {
  const { databaseUrl, services, launcherId, port, bind } = settings
  if (database) await checkDatabase(databaseUrl, database.tables)
  await checkKey(databaseUrl, services.cipherKey)
  await mustHaveRoom(databaseUrl, mostConnections(settings))
  await database?.check?.(databaseUrl, launcherId)
  return async () => {
    await untilFree(port, bind, () =>
      console.log(`Port ${port} is in use. The app starts there as soon as the other server has ended.`),
    )
    if (database) await finishInstallation(databaseUrl, database.tables)
    return {
      addresses: [],
      notes: ({ connections }) => [connections, ...missingServices(services, losses)],
      stop: async () => {},
    }
  }
}

async function openForTrying(
  settings: HostSettings,
  app: string,
  { database: own, trialSettings }: ServedApp,
): Promise<() => Promise<Surroundings>> {
  const { dataFolder } = settings
  const database = await startEmbedded(dataFolder)
  settings.launcherId ||= trialSettings.LAUNCHER_ID ?? ''
  return async () => {
    const standIns = await startStandIns(dataFolder)
    settings.databaseUrl = database.url
    settings.services = readServiceSettings({ ...standIns.environment, ...trialSettings, ...process.env })
    settings.services.cipherKey ||= database.cipherKey
    const connectorKey = await keptSecret(join(dataFolder, CONNECTOR_KEY_FILE), drawKey)
    settings.services.connectorKeys ||= `${SAMPLE_CONNECTOR}:${connectorKey}`
    if (own) await installDatabase(database.url, own.tables)
    const welcome = await own?.fill?.(database.url, {
      keptIn: database.folder,
      cipherKey: settings.services.cipherKey,
      filesFolder: join(dataFolder, 'app/files'),
    })
    const taken = await fromRuntime(app)
    return {
      addresses: standIns.addresses,
      notes: ({ port }) => [...standIns.notes(`http://localhost:${port}`, taken), ...(welcome ?? [])],
      async stop() {
        await standIns.stop()
        await database.stop()
      },
    }
  }
}

interface EmbeddedDatabase extends PostgresServer {
  folder: string
  /** Stored logins and ciphered texts can only be read with this key. */
  cipherKey: string
}

async function startEmbedded(dataFolder: string): Promise<EmbeddedDatabase> {
  const folder = await openFolder(dataFolder, databaseUser())
  console.log(`The database is kept in ${folder}`)
  const cipherKey = await keptSecret(join(folder, 'cipher-key'), drawKey)
  const server = await startPostgres({
    folder: join(folder, 'postgres'),
    password: await keptSecret(join(folder, 'postgres-password'), drawKey),
    durable: true,
  })
  // Its port is another one at each start. It contains the password, so it is for the owner of the folder alone.
  const address = join(dataFolder, 'database-url')
  await rm(address, { force: true })
  await writeFile(address, server.url, { mode: 0o600 })
  return { ...server, folder, cipherKey }
}

// Builds and serves the app until somebody ends it. It has its own database, unless DATABASE_URL names another one.

import { existsSync } from 'node:fs'
import { rm, writeFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { stop } from 'esbuild'
import { missingServices, readServiceSettings } from '../common/serviceSettings'
import type { Address } from '../host/addresses'
import { checkKey } from '../host/cipherKey'
import { mustHaveRoom } from '../host/databases'
import { startHost } from '../host/host'
import type { Host } from '../host/host'
import { outliveLostEntries } from '../host/log'
import { mustBeOwnAddress, mustBeUsable, readSettings } from '../host/settings'
import type { HostSettings } from '../host/settings'
import { mostConnections } from '../host/startValues'
import { claimFolder } from './claimFolder'
import { publisherKey } from './phone/appPackage'
import { databaseUser, openFolder } from './databaseUser'
import { startPostgres } from './embeddedPostgres'
import type { PostgresServer } from './embeddedPostgres'
import { checkDatabase, checkLauncher, finishInstallation, installDatabase } from './installDatabase'
import { drawKey, keptSecret } from './keptSecret'
import { CONNECTOR_KEY_FILE, SAMPLE_CONNECTOR } from './sampleConnector'
import { startStandIns } from './standIns/start'
import { untilFree } from './takeover'
import { LAUNCHER } from './town/tenant'
import { welcomeVisitors } from './town/visitors'

export interface Serving {
  /** The folder for everything that is built. */
  folder: string
  build: (settings: HostSettings) => Promise<void>
  /** Addresses that come before those of the host. */
  addresses?: readonly Address[]
  onStart?: (host: Host) => void
  /** Whoever sits at this machine develops the app, and tries it as testers do. */
  development?: boolean
}

/** Ends the process, too. */
export async function serve({
  folder,
  build,
  addresses = [],
  onStart,
  development = false,
}: Serving): Promise<never> {
  outliveLostEntries()
  try {
    const settings = readSettings(process.env, process.env.DATABASE_URL ?? '')
    if (development) Object.assign(settings, { development, feedback: true })
    await mustBeUsable(settings.dataFolder)
    await mustBeOwnAddress(settings.bind)
    await publisherKey(settings.dataFolder)
    if (settings.databaseUrl) {
      await checkDatabase(settings.databaseUrl)
      await checkKey(settings.databaseUrl, settings.services.cipherKey)
      await mustHaveRoom(settings.databaseUrl, mostConnections(settings))
      await checkLauncher(settings.databaseUrl, settings.launcherId)
    }
    // When another start already serves the folder, its built files must stay.
    const embedded = settings.databaseUrl ? null : await startEmbedded(settings.dataFolder)
    if (embedded) settings.launcherId ||= LAUNCHER
    await claimFolder(folder)
    await build(settings)
    // The bundler would keep a gigabyte for as long as the server runs.
    if (!development) await stop()
    const { port, bind } = settings
    if (!embedded)
      await untilFree(port, bind, () =>
        console.log(`Port ${port} is in use. The app starts there as soon as the other server has ended.`),
      )
    if (!embedded) await finishInstallation(settings.databaseUrl)
    // A database that DATABASE_URL names has real orders, so stand-ins must not handle them.
    const standIns = embedded ? await startStandIns(settings.dataFolder) : null
    const notes: string[] = []
    if (embedded && standIns) {
      settings.databaseUrl = embedded.url
      settings.services = readServiceSettings({ ...standIns.environment, ...process.env })
      settings.services.cipherKey ||= embedded.cipherKey
      const connectorKey = await keptSecret(join(settings.dataFolder, CONNECTOR_KEY_FILE), drawKey)
      settings.services.connectorKeys ||= `${SAMPLE_CONNECTOR}:${connectorKey}`
      await installDatabase(settings.databaseUrl)
      notes.push(
        ...(await welcomeVisitors(settings.databaseUrl, {
          keptIn: embedded.folder,
          cipherKey: settings.services.cipherKey,
          filesFolder: join(settings.dataFolder, 'app/files'),
        })),
      )
    }
    // Whoever interrupts us earlier doesn't have to wait.
    const stopped = stopSignal()
    const host = await startHost(settings, resolve(folder), [...addresses, ...(standIns?.addresses ?? [])])
    const address = `http://localhost:${host.port}`
    for (const note of [...(standIns?.notes(address) ?? []), ...notes]) console.log(note)
    if (!embedded)
      for (const note of [host.connections, ...missingServices(settings.services)]) console.log(note)
    console.log(`What happened in each session: ${host.traceLink()}`)
    if (existsSync(join(folder, 'public/shell')))
      console.log(`The app as a phone runs it, in its launcher: ${address}/shell/`)
    console.log(`The app is ready at ${address}/`)
    onStart?.(host)
    await stopped
    await host.stop()
    await standIns?.stop()
    await embedded?.stop()
  } catch (error) {
    console.error(`The app can't be served: ${error instanceof Error ? error.message : String(error)}`)
    process.exit(1)
  }
  // Otherwise the bundler would keep the process running for some seconds.
  process.exit()
}

function stopSignal(): Promise<void> {
  return new Promise((resolve) => {
    for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => resolve())
  })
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

// `npm start`: builds everything and serves the app, on a database of its own unless DATABASE_URL names one.

import { randomBytes } from 'node:crypto'
import { existsSync } from 'node:fs'
import { readFile, writeFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { readServiceSettings } from '../common/serviceSettings'
import { startHost } from '../host/host'
import { outliveLostEntries } from '../host/log'
import { readSettings } from '../host/settings'
import { buildAll } from './build'
import { databaseUser, openFolder } from './databaseUser'
import { startPostgres } from './embeddedPostgres'
import type { PostgresServer } from './embeddedPostgres'
import { checkDatabase, installDatabase } from './installDatabase'
import { startStandIns } from './standIns/start'
import { LAUNCHER } from './town/tenant'
import { welcomeVisitors } from './town/visitors'

outliveLostEntries()
try {
  const settings = readSettings(process.env, process.env.DATABASE_URL ?? '')
  if (settings.databaseUrl) await checkDatabase(settings.databaseUrl)
  await buildAll({ shellOrigins: settings.shellOrigins, compressed: true })
  const embedded = settings.databaseUrl ? null : await startEmbedded(settings.dataFolder)
  const stopped = stopSignal()
  // A database that somebody has named is theirs, and its orders are real.
  const standIns = embedded ? await startStandIns(settings.dataFolder) : null
  const notes: string[] = []
  if (embedded && standIns) {
    settings.databaseUrl = embedded.url
    settings.services = readServiceSettings({ ...standIns.environment, ...process.env })
    settings.services.cipherKey ||= embedded.cipherKey
    await installDatabase(settings.databaseUrl)
    settings.launcherId ||= LAUNCHER
    notes.push(
      ...(await welcomeVisitors(settings.databaseUrl, {
        keptIn: embedded.folder,
        cipherKey: settings.services.cipherKey,
        filesFolder: join(settings.dataFolder, 'app/files'),
      })),
    )
  }
  const host = await startHost(settings, resolve('dist'), standIns?.answer)
  const address = `http://localhost:${host.port}`
  for (const note of [...(standIns?.notes(address) ?? []), ...notes]) console.log(note)
  console.log(`The app is ready at ${address}/`)
  await stopped
  await host.stop()
  await standIns?.stop()
  await embedded?.stop()
  // The bundler would go on for some seconds.
  process.exit()
} catch (error) {
  console.error(`The app can't be served: ${error instanceof Error ? error.message : String(error)}`)
  process.exit(1)
}

function stopSignal(): Promise<void> {
  return new Promise((resolve) => {
    for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => resolve())
  })
}

interface EmbeddedDatabase extends PostgresServer {
  folder: string
  /** Belongs to what is stored: logins and ciphered texts count only with it. */
  cipherKey: string
}

async function startEmbedded(dataFolder: string): Promise<EmbeddedDatabase> {
  const folder = await openFolder(dataFolder, databaseUser())
  console.log(`The database is kept in ${folder}`)
  const cipherKey = await keptSecret(join(folder, 'cipher-key'))
  const server = await startPostgres({
    folder: join(folder, 'postgres'),
    password: await keptSecret(join(folder, 'postgres-password')),
    durable: true,
  })
  return { ...server, folder, cipherKey }
}

/** Made at the first start; what is stored knows no other. */
async function keptSecret(path: string): Promise<string> {
  if (existsSync(path)) return readFile(path, 'utf8')
  const secret = randomBytes(24).toString('base64url')
  await writeFile(path, secret, { mode: 0o600 })
  return secret
}

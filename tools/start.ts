// `npm start`: builds everything, prepares the database and serves the app.

import { randomBytes } from 'node:crypto'
import { readFile, writeFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { startHost } from '../host/host'
import { readSettings } from '../host/settings'
import { buildAll } from './build'
import { databaseUser, openFolder } from './databaseUser'
import { startPostgres } from './embeddedPostgres'
import type { PostgresServer } from './embeddedPostgres'
import { fillDemoTown } from './demoTown'
import { installDatabase } from './installDatabase'
import { DEMO_LAUNCHER } from '../test/app/demoTown'

try {
  const settings = readSettings(process.env, process.env.DATABASE_URL ?? '')
  await buildAll({ shellOrigins: settings.shellOrigins })
  const embedded = settings.databaseUrl ? null : await startEmbedded(settings.dataFolder)
  const stopped = stopSignal()
  if (embedded) settings.databaseUrl = embedded.url
  await installDatabase(settings.databaseUrl)
  // A database that somebody has named is theirs.
  if (embedded) {
    await fillDemoTown(settings.databaseUrl)
    settings.launcherId ||= DEMO_LAUNCHER
  }
  const host = await startHost(settings, resolve('dist'))
  console.log(`The app is ready at http://localhost:${host.port}/`)
  await stopped
  await host.stop()
  await embedded?.stop()
} catch (error) {
  console.error(`The app can't be served: ${error instanceof Error ? error.message : String(error)}`)
  process.exit(1)
}

function stopSignal(): Promise<void> {
  return new Promise((resolve) => {
    for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => resolve())
  })
}

async function startEmbedded(dataFolder: string): Promise<PostgresServer> {
  const folder = await openFolder(dataFolder, databaseUser())
  console.log(`The database is kept in ${folder}`)
  return startPostgres({
    folder: join(folder, 'postgres'),
    password: await keptPassword(join(folder, 'postgres-password')),
    durable: true,
  })
}

/** Made at the first start; the database knows no other. */
async function keptPassword(path: string): Promise<string> {
  try {
    return await readFile(path, 'utf8')
  } catch {
    const password = randomBytes(24).toString('base64url')
    await writeFile(path, password, { mode: 0o600 })
    return password
  }
}

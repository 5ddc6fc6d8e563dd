// Builds and serves the app until somebody ends it.

import { resolve } from 'node:path'
import { stop } from 'esbuild'
import type { Address } from '../host/addresses'
import { startHost } from '../host/host'
import type { Host } from '../host/host'
import { outliveErrors, outliveLostEntries } from '../host/log'
import { mustBeOwnAddress, mustBeUsable, readSettings } from '../host/settings'
import type { HostSettings } from '../host/settings'
import { claimFolder } from './claimFolder'
import { publisherKey } from './phone/appPackage'
import { servedApp } from './servedApp'
import { openSurroundings } from './surroundings'

export interface Serving {
  /** The folder of the app. */
  app: string
  /** The folder for everything that is built. */
  folder: string
  /** May give the addresses of what is built later. */
  build: (settings: HostSettings) => Promise<readonly Address[] | void>
  /** Addresses that come before those of the host. */
  addresses?: readonly Address[]
  onStart?: (host: Host) => void
  /** The app can also be seen in its launcher, if it has one. */
  hasLauncher?: boolean
  /** Whoever sits at this machine develops the app, and tries it as testers do. */
  development?: boolean
}

/** Ends the process, too. */
export async function serve({
  app,
  folder,
  build,
  addresses = [],
  onStart,
  hasLauncher = false,
  development = false,
}: Serving): Promise<never> {
  outliveLostEntries()
  try {
    const settings = readSettings(process.env, process.env.DATABASE_URL ?? '')
    if (development) Object.assign(settings, { development, feedback: true })
    await mustBeUsable(settings.dataFolder)
    await mustBeOwnAddress(settings.bind)
    await publisherKey(settings.dataFolder)
    const served = await servedApp(app)
    // Fails when another start already serves the folder, whose built files must stay.
    const prepare = await openSurroundings(settings, app, served)
    await claimFolder(folder)
    const later = (await build(settings)) ?? []
    // The bundler would keep a gigabyte for as long as the server runs.
    if (!development) await stop()
    const surroundings = await prepare()
    // Whoever interrupts us earlier doesn't have to wait.
    const stopped = stopSignal()
    const host = await startHost(settings, resolve(folder), [
      ...addresses,
      ...later,
      ...surroundings.addresses,
    ])
    outliveErrors()
    const address = `http://localhost:${host.port}`
    for (const note of surroundings.notes(host)) console.log(note)
    console.log(`What happened in each session: ${host.traceLink()}`)
    if (hasLauncher && served.launcher)
      console.log(`The app as a phone runs it, in its launcher: ${address}/shell/`)
    console.log(`The app is ready at ${address}/`)
    onStart?.(host)
    await stopped
    await host.stop()
    await surroundings.stop()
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

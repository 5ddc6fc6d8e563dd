// The server as a process of its own. `npm start` runs it with an embedded database.

import { dirname } from 'node:path'
import { fileURLToPath } from 'node:url'
import { mustOpen } from './databases'
import { startHost } from './host'
import type { Host } from './host'
import { log, outliveErrors, outliveLostEntries } from './log'
import { readSettings } from './settings'

// Must precede the first entry: an output's error without a listener would end the process.
outliveLostEntries()
const host = await startOrEnd()
// Waits for the start to succeed. Until then, an error that nobody takes still ends the process.
outliveErrors()
log('INFO', `The app is ready at ${host.url}/`)
log('INFO', host.connections)
log('INFO', `What its sessions have done: ${host.traceLink()}`)

let stopping = false
for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.on(signal, () => {
    // `host.stop` runs once, however many signals come. As a listener keeps these signals from
    // ending the process, the exits below have to do it.
    if (stopping) return
    stopping = true
    log('INFO', 'The server stops')
    host.stop().then(
      () => process.exit(0),
      (error: unknown) => {
        log('ERROR', `Stopping failed: ${String(error)}`)
        process.exit(1)
      },
    )
  })
}

async function startOrEnd(): Promise<Host> {
  try {
    const databaseUrl = process.env.DATABASE_URL
    if (!databaseUrl) throw new Error('The setting DATABASE_URL names no PostgreSQL database')
    // This script lies in dist/cloud/.
    const distFolder = dirname(dirname(fileURLToPath(import.meta.url)))
    const settings = readSettings(process.env, databaseUrl)
    await mustOpen(databaseUrl)
    return await startHost(settings, distFolder)
  } catch (error) {
    // Goes past the log and shows the message without its stack. `process.exit` doesn't return, so
    // the caller gets a running host or nothing.
    console.error(error instanceof Error ? error.message : String(error))
    process.exit(1)
  }
}

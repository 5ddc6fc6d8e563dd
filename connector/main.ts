// The connector as a program: `node connector.mjs connector.json`.

import { resolve } from 'node:path'
import { changedConfiguration, readConfiguration } from './configuration'
import { Connector } from './connector'
import { changeFile, keepRunning, RUN, tellKeeper, WRONG_SETTINGS } from './keeper'

/** The program as the build makes it, in one file. */
const BUILT = /\.mjs$/

const script = process.argv[1]!
const file = resolve(process.argv[2] ?? 'connector.json')

if (process.argv[3] === RUN) await run()
else await keepRunning(script, file)

async function run(): Promise<void> {
  // The keeper has gone.
  process.on('disconnect', () => process.exit())
  try {
    const settings = await readConfiguration(file, process.env)
    const log = (text: string): void => console.log(`${new Date().toISOString()} - ${text}`)
    const changed = new Set<string>()
    const connector = new Connector(settings, log, {
      async configure(configuration) {
        await changeFile(file, await changedConfiguration(file, configuration, process.env), changed)
      },
      async renew(code) {
        if (!BUILT.test(script)) throw new Error('Only the built program can be replaced')
        await changeFile(script, code, changed)
      },
      restart() {
        log('Starts again, as the cloud has asked')
        process.exit()
      },
      joined: () => tellKeeper({ joined: true }),
    })
    for (const signal of ['SIGINT', 'SIGTERM'] as const)
      process.on(signal, () => {
        connector.stop()
        process.exit()
      })
  } catch (error) {
    console.error(error instanceof Error ? error.message : String(error))
    process.exit(WRONG_SETTINGS)
  }
}

// The connector as a program: `node connector.js connector.json`, with the setting CONNECTOR_KEY.

import { readConfiguration } from './configuration'
import { Connector } from './connector'

const log = (text: string): void => console.log(`${new Date().toISOString()} - ${text}`)

try {
  const settings = await readConfiguration(process.argv[2] ?? 'connector.json', process.env)
  const connector = new Connector(settings, log)
  for (const signal of ['SIGINT', 'SIGTERM'] as const)
    process.on(signal, () => {
      connector.stop()
      process.exit()
    })
} catch (error) {
  console.error(error instanceof Error ? error.message : String(error))
  process.exit(1)
}

// `npm run connector`: joins the sample app that has been started here, as its store.
// `npm run connector -- FILE` takes the configuration of that file.

import { resolve } from 'node:path'
import { SAMPLE_APP } from '../test/support/sampleApp'
import { prepareStore } from './sampleConnector'
import { dataFolder } from './servedApp'

const { DATA_DIR = dataFolder(SAMPLE_APP), PORT = '8080' } = process.env
process.argv[2] ??= await prepareStore(resolve(DATA_DIR), `http://localhost:${PORT}`).catch(
  (error: unknown) => {
    console.error(`The sample app must run here first: "npm run sample". ${String(error)}`)
    process.exit(1)
  },
)
await import('../connector/main')

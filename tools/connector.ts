// `npm run connector`: joins the server that `npm start` or `npm run sample` has started here, as the sample's store.
// `npm run connector -- FILE` takes the configuration of that file.

import { resolve } from 'node:path'
import { prepareStore } from './sampleConnector'

const { DATA_DIR = 'data', PORT = '8080' } = process.env
process.argv[2] ??= await prepareStore(resolve(DATA_DIR), `http://localhost:${PORT}`)
await import('../connector/main')

// The phone's page keeps its databases in the browser. The engine is loaded with the first statement.

import engineFile from 'sql.js/dist/sql-wasm-browser.wasm'
import { IndexedDbStorage } from './indexedDbStorage'
import { SqlJsEngine } from '../../../common/sqlite/sqlJsEngine'

export function createPageEngine(): SqlJsEngine {
  const locateFile = (): string => new URL(engineFile, import.meta.url).href
  return new SqlJsEngine(
    async (config) => (await import('sql.js')).default({ ...config, locateFile }),
    new IndexedDbStorage(),
  )
}

// The engine in the page, whose databases the browser keeps.

import engineFile from 'sql.js/dist/sql-wasm-browser.wasm'
import initSqlJs from 'sql.js'
import { SqlJsEngine } from '../../../common/sqlite/sqlJsEngine'
import { IndexedDbStorage } from './indexedDbStorage'

export function createStoredEngine(): SqlJsEngine {
  const locateFile = (): string => new URL(engineFile, import.meta.url).href
  return new SqlJsEngine((config) => initSqlJs({ ...config, locateFile }), new IndexedDbStorage())
}

// The engine whose databases the browser keeps. This script runs in the page and, for the engine itself, in a worker.

import engineFile from 'sql.js/dist/sql-wasm-browser.wasm'
import initSqlJs from 'sql.js'
import { SqlJsEngine } from '../../../common/sqlite/sqlJsEngine'
import type { SqliteEngine } from './engine'
import { IndexedDbStorage } from './indexedDbStorage'
import { engineOf, serveEngine } from './workerEngine'

export function createStoredEngine(): SqliteEngine {
  let engine = startWorker() ?? createEngine()
  return {
    async open(name) {
      try {
        return await engine.open(name)
      } catch {
        // Some browsers load no such workers.
        engine = createEngine()
        return engine.open(name)
      }
    },
  }
}

function startWorker(): SqliteEngine | undefined {
  try {
    return engineOf(new Worker(import.meta.url, { type: 'module' }))
  } catch {
    return undefined
  }
}

function createEngine(): SqliteEngine {
  const locateFile = (): string => new URL(engineFile, import.meta.url).href
  return new SqlJsEngine((config) => initSqlJs({ ...config, locateFile }), new IndexedDbStorage())
}

if (typeof document === 'undefined') serveEngine(createEngine(), self)

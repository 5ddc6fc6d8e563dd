// The phone's page keeps its databases in the browser. Nothing of the engine is loaded before the first statement.

import type { SqliteEngine } from './engine'

export function createPageEngine(): SqliteEngine {
  let engine: Promise<SqliteEngine> | undefined
  return {
    async open(name) {
      engine ??= import('./storedEngine').then(({ createStoredEngine }) => createStoredEngine())
      try {
        return await (await engine).open(name)
      } catch (error) {
        // The page may have been offline. The next statement tries again.
        engine = undefined
        throw error
      }
    },
  }
}

// A database in the page, for tests. They serve the engine's file at this address.

import initSqlJs from 'sql.js'
import type { SqliteConnection } from './engine'
import { IndexedDbStorage } from './indexedDbStorage'
import { SqlJsEngine } from './sqlJsEngine'

export function open(): Promise<SqliteConnection> {
  const locateFile = (): string => '/engine.wasm'
  return new SqlJsEngine((config) => initSqlJs({ ...config, locateFile }), new IndexedDbStorage()).open(
    'test',
  )
}

export async function texts(connection: SqliteConnection): Promise<unknown[]> {
  const { rows } = await connection.query('select text from notes order by rowid', [], true)
  return rows.map(({ text }) => text)
}

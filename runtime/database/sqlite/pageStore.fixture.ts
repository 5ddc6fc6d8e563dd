// A database in the page, for tests. They serve the engine's file at this address.

import initSqlJs from 'sql.js'
import type { SqliteConnection } from './engine'
import { IndexedDbStorage } from './indexedDbStorage'
import { SqlJsEngine } from '../../../common/sqlite/sqlJsEngine'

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

/** Stores the database as older versions of the app did. */
export async function storeAsWhole(): Promise<void> {
  const { version, bytes } = await new IndexedDbStorage().read('test')
  await clear((store) => {
    store.put(bytes, 'test')
    store.put(version, 'test.version')
  })
}

/** As when the user clears the site's data. */
export async function clear(thenStore?: (store: IDBObjectStore) => void): Promise<void> {
  const opening = indexedDB.open('sqlite')
  await new Promise((resolve) => (opening.onsuccess = resolve))
  const store = opening.result.transaction('databases', 'readwrite').objectStore('databases')
  store.clear()
  thenStore?.(store)
  await new Promise((resolve) => (store.transaction.oncomplete = resolve))
}

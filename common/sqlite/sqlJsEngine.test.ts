/*
 * Runs the engine on real sql.js with a storage that lives in variables and can be told to refuse
 * writes. A row counts as kept only if its commit reached that storage, whether the statement ran
 * alone or inside an explicit transaction.
 */
import initSqlJs from 'sql.js'
import { expect, test } from 'vitest'
import { SqlJsEngine } from './sqlJsEngine'
import type { DatabaseStorage, StoredDatabase } from './sqlJsEngine'

test('what the browser refuses to store is a failure and leaves no trace', async () => {
  let stored: StoredDatabase = { version: 0, bytes: null }
  let full = false
  const storage: DatabaseStorage = {
    takeTurn: async () => () => undefined,
    version: async () => stored.version,
    read: async () => stored,
    async write(_name, bytes, previous) {
      if (full) throw new Error('No space left')
      stored = { version: previous + 1, bytes }
      return stored.version
    },
  }
  const connection = await new SqlJsEngine(initSqlJs, storage).open('test')
  const write = (text: string): Promise<unknown> =>
    connection.query('insert into notes values (?1)', [text], false)
  await connection.query('create table notes (text text)', [], false)
  await write('kept')
  full = true
  await expect(write('refused')).rejects.toThrow('No space left')
  await connection.begin()
  await write('refused too')
  await expect(connection.commit()).rejects.toThrow('No space left')
  // The failed commit has already ended the transaction in SQLite, but the connection still holds
  // its turn. Without this call the next insert would join that transaction and never be stored.
  await connection.rollback()
  full = false
  await write('later')
  const { rows } = await connection.query('select text from notes order by rowid', [], true)
  expect(rows.map(({ text }) => text)).toEqual(['kept', 'later'])
})

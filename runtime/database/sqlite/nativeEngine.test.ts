/*
 * Puts a plugin made from sql.js into the session's device and works with the database class
 * through it. The engine for the page rejects on opening, so the statements can succeed only by
 * way of the device. The test first lets a transaction fail, then has two instances write at once,
 * and reads the rows at the end to judge both.
 */
import initSqlJs from 'sql.js'
import type { SqlValue } from 'sql.js'
import { expect, test } from 'vitest'
import { openSession } from '../../../test/support/session'
import { SqlitePools } from './pools'
import { sqliteClass } from './sqlite'

/** The shell's plugin as far as a database sees it. */
async function makePlugin(): Promise<object> {
  const { Database } = await initSqlJs()
  // One database in memory answers for whatever name or id is asked, so both instances see the
  // same rows.
  const database = new Database()
  return {
    openDatabase: async (name: string) => `id of ${name}`,
    async query(id: string, sql: string, parameters: SqlValue[]) {
      const statement = database.prepare(sql, parameters)
      const rows: object[] = []
      while (statement.step()) rows.push(statement.getAsObject())
      // A prepared statement keeps its memory in the engine until it is freed.
      statement.free()
      return { rows, affectedRows: database.getRowsModified(), id }
    },
  }
}

test('a device whose web view keeps nothing has its data in the native shell', async () => {
  const { session } = openSession()
  const sqlite = await makePlugin()
  Object.defineProperty(session.device, 'sqlite', { value: sqlite })
  Object.assign(session.device, { _isInsideShell: true, webview: 'WK' })
  const SQLite = sqliteClass(
    new SqlitePools({ open: () => Promise.reject(new Error('This is no place for data')) }),
  )
  const [database, other] = [new SQLite(session), new SQLite(session)]
  await database.executeSQL('create table notes (text text)', false)
  await expect(
    database.transaction(async () => {
      // If the rollback failed, "undone" would be the first row of the final select.
      await database.executeSQL('insert into notes values (?1)', false, ['undone'])
      throw new Error('no')
    }),
  ).rejects.toThrow('no')

  const transaction = await database.beginTransaction()
  // Not awaited here, because it can't go on before the transaction has ended, and the test would
  // wait for itself.
  const waiting = other.executeSQL("insert into notes values ('second')", false)
  await transaction.run(() => database.executeSQL("insert into notes values ('first')", false))
  await transaction.commit()
  expect((await waiting).affectedRows).toBe(1)
  const { rows } = await database.executeSQL('select text from notes order by rowid', true)
  // "second" was asked for earlier but has the higher rowid, which shows that it waited for the
  // commit.
  expect(rows).toEqual([{ text: 'first' }, { text: 'second' }])
})

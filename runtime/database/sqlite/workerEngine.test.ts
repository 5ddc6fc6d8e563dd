/*
 * Puts `engineOf` and `serveEngine` at the two ends of a message channel, which stands in for a
 * worker, so calls and answers really travel as messages. One connection is opened, written to and
 * read back.
 */
import initSqlJs from 'sql.js'
import { expect, test } from 'vitest'
import { SqlJsEngine } from '../../../common/sqlite/sqlJsEngine'
import { engineOf, serveEngine } from './workerEngine'

test('an engine beside the page answers and refuses as one in the page', async () => {
  const { port1: page, port2: worker } = new MessageChannel()
  serveEngine(new SqlJsEngine(initSqlJs), worker)
  const engine = engineOf(Object.assign(page, { onerror: null }))
  const connection = await engine.open('test')
  await connection.query('create table notes (text text, data blob)', [], false)
  await connection.begin()
  // Not awaited yet, so two calls are under way at once and each answer must find its caller by
  // its id.
  const inserted = connection.query('insert into notes values (?1, ?2)', ['one', Uint8Array.of(7)], false)
  await expect(connection.query('insert into nowhere values (1)', [], false)).rejects.toThrow('no such table')
  expect(await inserted).toMatchObject({ affectedRows: 1, insertId: 1 })
  await connection.commit()
  const { rows } = await connection.query('select * from notes', [], true)
  expect(rows).toEqual([{ text: 'one', data: Uint8Array.of(7) }])
  page.close()
})

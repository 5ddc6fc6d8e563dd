// The published client talks to a small server of ours. A driver's connection can be tested the same way.

import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import sql from 'mssql'
import { expect, test } from 'vitest'
import { tdsServer } from '../../../test/support/tdsServer'
import type { Run } from '../../../test/support/tdsServer'

test('values, row counts, transactions and errors travel both ways', async () => {
  const heard: unknown[] = []
  const run: Run = async (text, parameters) => {
    // The client prepares its connection, and asks before each use whether it still works.
    if (text.startsWith('set ') || text === 'SELECT 1;') return []
    heard.push([text, ...parameters])
    if (text.includes('nothing')) throw new Error('There is no such column')
    return text.startsWith('select')
      ? [{ rows: [{ name: "L'ora 🍕", age: null }], count: 1 }]
      : [{ count: 2 }]
  }
  const server = tdsServer(run).listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  const options = { encrypt: false, trustServerCertificate: true }
  const pool = await new sql.ConnectionPool({
    server: '127.0.0.1',
    port,
    user: 'u',
    password: 'p',
    options,
  }).connect()
  const ask = (text: string, values: unknown[], on?: sql.Transaction): Promise<sql.IResult<unknown>> => {
    const request = on ? new sql.Request(on) : new sql.Request(pool)
    for (const [i, value] of values.entries()) request.input(`P${i + 1}`, value)
    return request.query(text)
  }
  const found = await ask('select 1', ['è', 5, true, 1.5, null, 'x'.repeat(9000)])
  expect(found.recordset).toEqual([{ name: "L'ora 🍕", age: null }])
  const transaction = new sql.Transaction(pool)
  await transaction.begin()
  expect((await ask('update t', [], transaction)).rowsAffected).toEqual([2])
  await transaction.rollback()
  await expect(ask('select nothing', [])).rejects.toThrow('There is no such column')
  await pool.close()
  server.close()
  expect(heard).toEqual([
    ['select 1', 'è', 5, true, 1.5, null, 'x'.repeat(9000)],
    ['begin'],
    ['update t'],
    ['rollback'],
    ['select nothing'],
  ])
})

// The published client talks to a small server of ours. A driver's connection can be tested the same way.

import { once } from 'node:events'
import type { AddressInfo, Socket } from 'node:net'
import sql from 'mssql'
import { expect, onTestFinished, test, vi } from 'vitest'
import { openSession } from '../../../test/support/session'
import { tdsServer } from '../../../test/support/otherDatabases/tdsServer'
import type { Run } from '../../../test/support/otherDatabases/tdsServer'
import { SqlServerPools } from './connection'
import { sqlServerClass } from './sqlServer'

/**
 * The spy on `setTimeout` knows the timer of a statement by this number alone, so no other timer
 * may use the same.
 */
const STATEMENT_TIME = 123_456

test('values, row counts, transactions and errors travel both ways', async () => {
  const heard: unknown[] = []
  const run: Run = async (text, parameters) => {
    // The client prepares its connection, and asks before each use whether it still works.
    if (text.startsWith('set ') || text === 'SELECT 1;') return []
    // Recorded before the refusal below, so a statement that fails is in the list too. The texts
    // of the preparation have returned already.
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
  // Without `on`, the pool picks the connection. Parameters are named from P1 on, as the
  // placeholders of the dialect are.
  const ask = (text: string, values: unknown[], on?: sql.Transaction): Promise<sql.IResult<unknown>> => {
    const request = on ? new sql.Request(on) : new sql.Request(pool)
    for (const [i, value] of values.entries()) request.input(`P${i + 1}`, value)
    return request.query(text)
  }
  // The last text is longer than the 4000 characters that an nvarchar with a stated length can
  // have, so it tests another path than the short one.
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

// The pool has one connection, so a transaction that kept it after a timeout, a cut or an unsure
// commit would leave the next one waiting.
test('whatever happens to a transaction, its only connection serves the next one', async () => {
  const heard: string[] = []
  let isCut = false
  // The time for a statement passes only for what is long, however busy the machine is.
  let passLimit: () => void
  // Taken before the spy replaces it. Otherwise the spy would call itself without end.
  const { setTimeout: start } = globalThis
  const timers = vi.spyOn(globalThis, 'setTimeout').mockImplementation((act, time, ...values) => {
    if (time === STATEMENT_TIME) passLimit = act
    return start(act, time, ...values)
  })
  onTestFinished(() => timers.mockRestore())
  const server = tdsServer(async (text, _, socket) => {
    if (/^(?:set |SELECT 1;)/.test(text)) return []
    heard.push(text)
    if (text === 'long') {
      // Lets the time run out at once instead of after 123 seconds. The promise below never
      // settles, so nothing but the timeout can end this statement.
      passLimit()
      await new Promise(() => undefined)
    }
    // A commit that is cut has been heard but not answered, so the client can't know its outcome.
    // `isCut` limits this to the one transaction that expects it.
    if (text === 'lost' || (isCut && text === 'commit')) (socket as Socket).destroy()
    return [
      {
        count: 1,
        ...(text === 'first' && {
          rows: [{ day: '2024-02-29', time: '23:30:00.250', count: 5_000_000_000n, none: null }],
        }),
      },
    ]
  }).listen(0, '127.0.0.1')
  await once(server, 'listening')
  const pools = new SqlServerPools()
  onTestFinished(async () => {
    await pools.end()
    server.close()
  })
  const { application, session } = openSession({ offline: false })
  application.logWriter = () => undefined
  const database = new (sqlServerClass(pools))(session)
  database.maxConnections = 1
  database.statementTime = STATEMENT_TIME
  database.setOptions(`mssql://u:p@127.0.0.1:${(server.address() as AddressInfo).port}/shop?encrypt=false`)
  const run = (text: string): Promise<unknown> => database.executeSQL(text, false)

  await expect(database.transaction(() => run('long'))).rejects.toThrow('Timeout')
  await expect(database.transaction(() => run('lost'))).rejects.toThrow('socket hang up')
  isCut = true
  await expect(database.transaction(() => run('unsure'))).rejects.toThrow(
    'may have stored everything or nothing',
  )
  isCut = false
  await database.transaction(async () => {
    // `readable` cuts the day from the first ten characters of an ISO text and the time from
    // between its T and Z, as 23:30:00.250. The large number has to come back as a number, though
    // the client gives it as a text.
    expect(await run('first')).toMatchObject({
      rows: [{ day: '2024-02-29', time: '23:30:00.250', count: 5_000_000_000, none: null }],
    })
    // The timeout undoes the work only to the savepoint. The connection still counts as usable, so
    // `second` runs in the same transaction and is committed.
    await database.savepoint(() => run('long')).catch(() => undefined)
    await run('second')
  })
  // No rollback follows `lost` or the cut commit, since their connection was gone before one could
  // be sent.
  expect(heard.join(', ')).toBe(
    'begin, long, rollback, begin, lost, begin, unsure, commit, ' +
      'begin, first, save transaction part1, long, rollback transaction part1, second, commit',
  )
})

test('nobody reads where a server is that has gone', async () => {
  const sockets: Socket[] = []
  const server = tdsServer(async () => [{ count: 1 }]).listen(0, '127.0.0.1')
  server.on('connection', (socket: Socket) => void sockets.push(socket))
  await once(server, 'listening')
  const pools = new SqlServerPools()
  onTestFinished(() => pools.end())
  const { application, session } = openSession({ offline: false })
  application.logWriter = () => undefined
  const database = new (sqlServerClass(pools))(session)
  database.setOptions(`mssql://u:p@127.0.0.1:${(server.address() as AddressInfo).port}/shop?encrypt=false`)
  const run = (): Promise<unknown> => database.executeSQL('update t', false)
  await run()
  // This only stops new connections. The one that the pool keeps from the first statement stays
  // open until its socket is destroyed.
  server.close()
  for (const socket of sockets) socket.destroy()
  // A lone statement fails in `query` and a transaction already in `begin`. The pattern covers the
  // whole message, so an address or port added to it would fail the test.
  for (const work of [run, () => database.transaction(run)])
    await expect(work()).rejects.toThrow(/^The database cannot be reached$/)
})

/*
 * Drives real PostgreSQL connections through PostgresPools when they are scarce: too few for a
 * role, a pool of one, or many requests from one address. Classes made by postgresClass take their
 * connections from the pools given to them, so separate PostgresPools stand for separate
 * processes. Each test ends its pools before it drops its database.
 */
import { expect, test } from 'vitest'
import { createTestDatabase } from '../../../test/support/postgres'
import { openSession } from '../../../test/support/session'
import type { Database } from '../database'
import { PostgresPools } from './pools'
import { postgresClass } from './postgres'

test('processes share what the server has, and nobody is refused', async () => {
  const server = await createTestDatabase()
  // Roles belong to the whole server and not to a database, so this one takes its name from the
  // database and has to be dropped by itself.
  const role = `few${new URL(server.url).pathname.slice(1)}`
  const address = server.url.replace(/\/\/.*@/, `//${role}:few@`)
  const [owner, ...processes] = Array.from({ length: 3 }, () => new PostgresPools())
  const open = (pools: PostgresPools, url: string): Database => {
    const database = new (postgresClass(pools))()
    database.setOptions(url)
    return database
  }
  const run = (pools: PostgresPools, url: string, statement: string): Promise<unknown> =>
    open(pools, url).executeSQL(statement, true)
  try {
    await run(owner!, server.url, `create role ${role} login password 'few' connection limit 4`)
    for (const pools of processes) await run(pools, address, 'select 1')
    const work = Array.from({ length: 80 }, (_value, i) =>
      run(processes[i % 2]!, address, 'select pg_sleep(0.02)'),
    )
    expect(await Promise.all(work)).toHaveLength(80)

    // Whoever keeps a connection may wait for somebody who needs another one.
    const [one, other] = processes as [PostgresPools, PostgresPools]
    await one.end()
    const kept = await open(one, address).beginTransaction()
    // One connection is kept and three are taken here, which makes the four that the role may
    // have. The late statement therefore finds none, and must get one after these are closed,
    // while the kept transaction still holds its own.
    const others = await Promise.all([1, 2, 3].map(() => open(other, address).beginTransaction()))
    const late = run(one, address, 'select 1')
    await new Promise((resolve) => setTimeout(resolve, 300))
    await Promise.all(others.map((transaction) => transaction.commit()))
    await other.end()
    await late
    await kept.commit()
  } finally {
    await Promise.all(processes.map((pools) => pools.end()))
    await run(owner!, server.url, `drop role ${role}`)
    await owner!.end()
    await server.drop()
  }
})

test('whoever always has some statement running lets others have the connection, too', async () => {
  const server = await createTestDatabase()
  const pools = new PostgresPools()
  const [greedy, modest] = Array.from({ length: 2 }, () => {
    const database = new (postgresClass(pools))()
    database.setOptions(server.url)
    database.maxConnections = 1
    return database
  })
  let done = 0
  const over = new AbortController()
  const goOn = async (): Promise<void> => {
    // The bound ends the loop even if the other instance were never served. A count below 500 then
    // proves that its statement got in between.
    for (; !over.signal.aborted && done < 500; done++) await greedy!.executeSQL('select pg_sleep(0.02)', true)
  }
  const work = [goOn(), goOn()]
  await modest!.executeSQL('select 1', true)
  over.abort()
  expect(done).toBeLessThan(500)
  await Promise.all(work)
  await pools.end()
  await server.drop()
})

test('a network that asks for masses leaves a connection to people elsewhere, and waits no longer than others', async () => {
  const server = await createTestDatabase()
  const pools = new PostgresPools()
  const done: string[] = []
  const ask = async (address: string, statement: string, options = {}): Promise<void> => {
    const { session } = openSession()
    session.device.ipAddress = address
    const database = new (postgresClass(pools))(session)
    database.setOptions(server.url)
    Object.assign(database, { maxConnections: 3, ...options })
    await database.executeSQL(statement, true)
    done.push(address)
  }
  const keeper = new (postgresClass(pools))()
  keeper.setOptions(server.url)
  let masses: Promise<void>[] = []
  await keeper.transaction(async () => {
    await keeper.executeSQL('select pg_advisory_xact_lock(1)', true)
    // These wait for the lock that the keeper's transaction holds until it ends, so they are
    // awaited after it. Awaited inside, they would block the test for good.
    masses = Array.from({ length: 4 }, () => ask('10.1.0.1', 'select pg_advisory_xact_lock_shared(1)'))
    const impatient = ask('10.1.0.1', 'select 1', { connectionTimeout: 200 })
    await Promise.all([expect(impatient).rejects.toThrow(), ask('10.2.0.1', 'select 1')])
    expect(done).toEqual(['10.2.0.1'])
  })
  await Promise.all(masses)
  // Four from the masses and one from elsewhere make five. The impatient one was rejected before
  // it could be noted.
  expect(done).toHaveLength(5)
  await pools.end()
  await server.drop()
})

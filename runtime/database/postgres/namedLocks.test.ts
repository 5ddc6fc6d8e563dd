/*
 * Checks that a named lock has one holder at a time over several processes, and that a holder who
 * fails, falls silent or freezes doesn't block the others for good. Two sets of pools play two
 * processes on one test database, and `open` picks one of them by its index. The tests share these
 * pools, so those that change `longestHold` put it back in `finally`. Several tests start work
 * without awaiting it, since it can't finish before the lock around it is free.
 */
import { setTimeout as delay } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { PATIENCE } from '../../../test/support/patience'
import { createTestDatabase } from '../../../test/support/postgres'
import type { TestDatabase } from '../../../test/support/postgres'
import { startRelay } from '../../../test/support/relay'
import { set, value } from '../query'
import { PostgresPools } from './pools'
import { postgresClass } from './postgres'
import type { Postgres } from './postgres'

let server: TestDatabase
/** Each process has its own pools. */
const processes = [new PostgresPools(), new PostgresPools()]

beforeAll(async () => {
  server = await createTestDatabase()
})

afterAll(async () => {
  for (const pools of processes) await pools.end()
  await server.drop()
})

/** Opens a database as another session of that process would. */
function open(process: number): Postgres {
  const database = new (postgresClass(processes[process]!))()
  database.setOptions(server.url)
  // A lock that took a connection from this pool would leave none for the transaction inside.
  database.maxConnections = 1
  return database
}

/**
 * Runs `routine` while the name 'x' is held.
 */
type Work = (database: Postgres, routine: () => Promise<void>) => Promise<void>

const ways: [string, Work][] = [
  ['around transactions', (database, routine) => database.exclusively('x', routine)],
  [
    'in a transaction',
    (database, routine) =>
      database.transaction(async () => {
        await database.lock('x')
        await routine()
      }),
  ],
]

test.each(ways)('one at a time holds a name %s, over all processes', async (_name, hold) => {
  let running = 0
  let most = 0
  const work = async (i: number): Promise<void> => {
    const database = open(i % 2)
    await hold(database, async () => {
      // Counts up before comparing, so two at once would give 2. The final 1 also proves that the
      // routines ran at all.
      most = Math.max(most, ++running)
      // The sleep leaves the others time to overlap, if the lock let them.
      await database.transaction(() => database.executeSQL('select pg_sleep(0.02)', true))
      running--
    })
  }
  await Promise.all(Array.from({ length: 8 }, (_value, i) => work(i)))
  expect(most).toBe(1)
})

test('other names go on meanwhile, and a failure gives the name back', async () => {
  const [one, other] = [open(0), open(1)]
  const order: string[] = []
  let waiting: Promise<unknown> | undefined
  await one.exclusively('a', async () => {
    // Awaiting this here would never end: it needs the lock that the routine around it holds.
    waiting = other.exclusively('a', async () => void order.push('a again'))
    await other.exclusively('b', async () => void order.push('b'))
    await expect(one.exclusively('c', () => Promise.reject(new Error('no')))).rejects.toThrow('no')
    await other.exclusively('c', async () => void order.push('c'))
    // Gives 'a again' time to come too early, which would put it before 'end'.
    await delay(100)
    order.push('end')
  })
  await waiting
  expect(order).toEqual(['b', 'c', 'end', 'a again'])
})

test('a lock goes with its connection, and its holder can tell', async () => {
  const [one, other] = [open(0), open(1)]
  await one.exclusively('a', async (isHeld) => {
    expect(isHeld()).toBe(true)
    await other.executeSQL(
      `select pg_terminate_backend(pid) from pg_locks join pg_stat_activity using (pid)
       where datname = current_database() and locktype = 'advisory'`,
      true,
    )
    // Gets the name although the first routine still runs, because the server frees a session's
    // locks when the session ends.
    await other.exclusively('a', async () => undefined)
    // The process hears of its lost connection a little later than the server ends it, hence the
    // polling.
    await expect.poll(isHeld).toBe(false)
  })
  await one.exclusively('a', async (isHeld) => expect(isHeld()).toBe(true))
})

/**
 * 600 times the other limit, so that in each case only one of the two can end the silence.
 */
const NEVER = 600_000

test.each<[string, { hold: number; pause: number }, (database: Postgres) => Promise<unknown>]>([
  ['a name', { hold: 1000, pause: NEVER }, (database) => database.lock('a')],
  [
    'anything else',
    { hold: NEVER, pause: 1000 },
    (database) => database.executeSQL('select pg_advisory_xact_lock(1)', true),
  ],
])('who falls silent while he holds %s keeps nobody waiting for long', async (_name, limits, take) => {
  const [silent, other] = [open(0), open(1)]
  const [pools] = processes
  const { longestHold } = pools!
  pools!.longestHold = limits.hold
  silent.longestPause = limits.pause
  try {
    // On a busy machine he may have been silent for too long before he takes it.
    const transaction = await vi.waitFor(async () => {
      const begun = await silent.beginTransaction()
      // Rolls back first and then passes on the error of `take`, so that `waitFor` tries again.
      // Without the rollback the failed transaction would keep the only connection of this pool.
      await begun
        .run(() => take(silent))
        .catch((error) => begun.rollback().finally(() => Promise.reject(error)))
      return begun
    }, PATIENCE)
    // The silent transaction is still open for its owner, so this gets the lock only when the
    // server has ended it.
    await other.transaction(() => take(other))
    await expect(transaction.commit()).rejects.toThrow()
  } finally {
    pools!.longestHold = longestHold
  }
})

test('nobody waits for a process that has frozen before its last step got the lock', async () => {
  const [pools] = processes
  const { longestHold } = pools!
  pools!.longestHold = NEVER
  const relay = await startRelay(() => Number(new URL(server.url).port))
  const [frozen, first, later] = [open(0), open(0), open(1)]
  const address = new URL(server.url)
  address.port = String(relay.port)
  frozen.setOptions(address.href)
  await first.executeSQL('create table note (name text)', false)
  // The routine is empty. Lock, insert and commit are handed over as the last step, which
  // `commitUnderLock` sends as one text. Once that has arrived, the server can finish without
  // hearing from the client again.
  const write = (database: Postgres, name: string): Promise<void> =>
    database.transaction(async () => undefined, {
      lock: 'notes',
      statement: { type: 'i', table: 'note', select: [set('name', value(name))] },
    })
  try {
    let writing: Promise<void> | undefined
    await first.transaction(async () => {
      await first.lock('notes')
      writing = write(frozen, 'frozen')
      const waiting = `select from pg_stat_activity where datname = current_database() and wait_event = 'advisory'`
      // One session waiting for an advisory lock means that the text of `frozen` has reached the
      // server. Freezing earlier could hold it back.
      await expect.poll(async () => (await later.executeSQL(waiting, true)).rows).toHaveLength(1)
      relay.freeze()
    })
    await write(later, 'later')
    const { rows } = await later.executeSQL('select name from note', true)
    expect(rows).toEqual([{ name: 'frozen' }, { name: 'later' }])
    relay.cut()
    // Must not fail: the row is stored, even though the answer was held up.
    await writing
  } finally {
    pools!.longestHold = longestHold
    await relay.close()
  }
})

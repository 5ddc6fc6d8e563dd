// Rules for transactions that hold on the cloud and on the phone.

import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { stores } from '../../../test/support/databases'
import type { TestStore } from '../../../test/support/databases'
import type { Database } from '../database'
import type { Row } from '../driver'
import { asc, field, fn, op, param, set, table, value } from '../query'
import type { QueryObject, QueryToken } from '../query'
import type { DataModelSchema } from '../schema/definition'
import { Attempts } from './attempts'

/**
 * Name is the primary key, so inserting a name twice is how these tests make a statement fail.
 * Visits may be null, and `insert` leaves it so, hence the `coalesce` and the `?? 0` further down.
 */
const model: DataModelSchema = {
  id: 'm',
  name: 'Model',
  type: 'Model',
  cs: true,
  tables: [
    {
      id: 't',
      name: 'Shop',
      fields: [
        { id: 'n', name: 'Name', datatype: 'vc', pk: true, notn: true },
        { id: 'v', name: 'Visits', datatype: 'i' },
      ],
    },
  ],
}

// The whole suite runs once for each store, with its key as `kind`.
describe.each(Object.entries(stores))('%s', (kind, openStore) => {
  let store: TestStore
  let database: Database

  beforeEach(async () => {
    store = await openStore()
    database = store.open(model)
    await database.updateSchema()
  })
  afterEach(() => store.close())

  // The array for bound values is dropped here, so the statement relies on `value` putting the
  // name into the text itself. Called inside a transaction of `database`, the insert becomes part
  // of it.
  async function insert(name: string): Promise<void> {
    const select = [set('Name', value(name))]
    await database.executeSQL(database.createSqlStatement({ type: 'i', table: 'Shop', select }, []), false)
  }

  // Reads through a further instance, so the answer doesn't come from the one that did the
  // writing. The order by name makes the lists comparable whatever came first.
  async function names(): Promise<unknown[]> {
    const name = field('Name')
    const query: QueryObject = { type: 's', select: [name], from: [table('Shop')], order: [asc(name)] }
    const { rows } = await store.open(model).executeSQL(database.createSqlStatement(query, []), true)
    return rows.map(({ Name }) => Name)
  }

  test('an update gives what it has written, to each of those who write at the same time', async () => {
    for (const name of ['a', 'b']) await insert(name)
    const visits = field('Visits')
    // Null plus 1 would stay null in SQL, so the first visit counts from 0 by way of `coalesce`.
    const visit = (where: QueryToken): Promise<readonly Row[]> =>
      database.update({
        table: 'Shop',
        select: [set('Visits', op('+', fn('coalesce', visits, value(0)), value(1)))],
        where: [where],
        returning: [visits],
      })
    // The condition doesn't hold any more when the rows are read.
    expect(await visit(op('is null', visits))).toEqual([{ Visits: 1 }, { Visits: 1 }])
    expect(await visit(op('=', field('Name'), value('nobody')))).toEqual([])
    // Row a stands at 1 by now. Five updates at once must give 2 to 6, each number once; a number
    // that came twice would mean that a caller got another's result. They may finish in any order,
    // so the numbers are sorted first.
    const others = Array.from({ length: 5 }, () => visit(op('=', field('Name'), value('a'))))
    const visitors = (await Promise.all(others)).flat().map(({ Visits }) => Number(Visits))
    expect(visitors.sort((a, b) => a - b)).toEqual([2, 3, 4, 5, 6])
  })

  test('whoever has waited for a lock reads what was stored meanwhile', async () => {
    await insert('a')
    const visits = field('Visits')
    const read = async (source: Database): Promise<number> => {
      const [row] = await source.rows({ select: [visits], from: [table('Shop')] })
      return Number(row!.Visits ?? 0)
    }
    // Each visit has its own instance, because the transactions of one instance wait for each
    // other and would never compete for the lock. The read before the lock matters: a database
    // that kept showing the state of that first read would give an old count afterwards, and the
    // sum would end below 3.
    const visit = async (): Promise<void> => {
      const own = store.open(model)
      await own.transaction(async () => {
        await read(own)
        await own.lock('visits')
        const more = value((await read(own)) + 1)
        await own.update({ table: 'Shop', select: [set('Visits', more)], returning: [visits] })
      })
    }
    await Promise.all([visit(), visit(), visit()])
    expect(await read(database)).toBe(3)
  })

  // There a transaction has the database for itself.
  test.skipIf(kind === 'SQLite')('work that gives way waits for no lock while it keeps rows', async () => {
    const other = store.open(model)
    const holder = await other.beginTransaction()
    // `lock` refuses callers outside a transaction, so the call has to go through `holder.run`.
    await holder.run(() => other.lock('shelf'))
    const attempts = new Attempts()
    let tries = 0
    // The first try inserts a row and then finds the lock taken. Although the routine swallows
    // that error, the try must be undone and the routine run again.
    const work = attempts.run(database.app!, () =>
      attempts.transaction(database, async () => {
        await insert('a')
        tries++
        // Whatever a hook makes of that.
        await database.lock('shelf').catch(() => undefined)
      }),
    )
    // The lock must still be held when the first try asks for it, so the holder commits only after
    // that try has got this far.
    await expect.poll(() => tries).toBe(1)
    await holder.commit()
    await work
    // Had the insert of the first try survived, the second one would have failed on the primary
    // key.
    expect([tries, await names()]).toEqual([2, ['a']])
  })

  test('what comes last under a lock belongs to the transaction', async () => {
    const add = (name: string, last: QueryToken): Promise<void> =>
      database.transaction(() => insert(name), {
        lock: 'names',
        statement: { type: 'i', table: 'Shop', select: [set('Name', last)] },
      })
    // A bound value can't leave together with the commit, so this statement runs inside the
    // transaction, after the routine. The one below has its value in the text and may go with the
    // commit where the connection can do that.
    await add('a', param("b's"))
    // The name is there already, so the last statement fails and has to take the row c with it.
    await expect(add('c', value("b's"))).rejects.toThrow()
    expect(await names()).toEqual(['a', "b's"])
  })

  test('what comes last under a lock tells what it has written', async () => {
    await insert('a')
    const told: Row[] = []
    await database.transaction(() => insert('b'), {
      lock: 'names',
      statement: {
        type: 'u',
        table: 'Shop',
        select: [set('Visits', value(3))],
        where: [op('=', field('Name'), value('a'))],
        returning: [field('Name'), field('Visits')],
      },
      onRows: (rows) => told.push(...rows),
    })
    // Some databases can't tell.
    const { updatesSilently } = database.compiler.dialect
    // Only the row of the last statement is told, not the b that the routine wrote. Where updates
    // are silent, `returning` is left out and `onRows` isn't called.
    expect(told).toEqual(updatesSilently ? [] : [{ Name: 'a', Visits: 3 }])
  })

  test('a failed statement whose error is swallowed undoes the transaction, and is told to a test', async () => {
    const app = database.app!
    app.testAuto = true
    const sent = vi.spyOn(app, 'sendCommands')
    // The routine itself succeeds. The unit has remembered the failed statement, though, so the
    // commit is refused and the first insert goes too.
    const saving = database.transaction(async () => {
      await insert('one')
      await insert('one').catch(() => undefined)
    })
    await expect(saving).rejects.toThrow('Nothing was stored')
    expect(sent.mock.lastCall).toMatchObject([[{ id: 'sendExceptionToTestAuto' }]])
    expect(await names()).toEqual([])
  })

  test('a savepoint undoes only what failed inside', async () => {
    await database.transaction(async () => {
      await insert('kept')
      const part = database.savepoint(async () => {
        await insert('undone')
        await insert('kept')
      })
      // The error has to be caught inside the transaction. If it got out of the routine,
      // everything would be rolled back, the row kept included.
      await expect(part).rejects.toThrow()
      // This savepoint gets the same name as the failed one, `part1`, since both are one level
      // deep. So it also shows that the failed one was cleared away.
      await database.savepoint(() => insert('later'))
    })
    expect(await names()).toEqual(['kept', 'later'])
  })

  test('a savepoint undoes all of its own after one inside it was undone', async () => {
    await database.transaction(async () => {
      await insert('kept')
      // The savepoints are `part1` and, inside it, `part2`. Undoing the inner one must leave the
      // outer one usable, so that its own rollback still removes the row before.
      const outer = database.savepoint(async () => {
        await insert('before')
        await expect(database.savepoint(() => insert('kept'))).rejects.toThrow()
        throw new Error('changed my mind')
      })
      await expect(outer).rejects.toThrow('changed my mind')
    })
    expect(await names()).toEqual(['kept'])
  })

  test('parts that run on when their transaction has failed are undone with it', async () => {
    // The rejection ends the routine while the savepoint has only begun. The savepoint already has
    // the turn on the connection, so the rollback waits until it is through and then undoes both
    // rows.
    const saving = database.transaction(() =>
      Promise.all([
        database.savepoint(async () => {
          await insert('a')
          await insert('b')
        }),
        Promise.reject(new Error('changed my mind')),
      ]),
    )
    await expect(saving).rejects.toThrow('changed my mind')
    await insert('next')
    expect(await names()).toEqual(['next'])
  })

  test('a connection that is closed in a transaction leaves nothing behind', async () => {
    const ended: boolean[] = []
    const saving = database.transaction(async () => {
      database.onTransactionEnd((committed) => ended.push(committed))
      await insert('lost')
      await database.closeConnection()
    })
    await expect(saving).rejects.toThrow('has ended')
    // The listener is told once, although the refused commit asks for a rollback again: that does
    // nothing when the transaction is no longer open.
    expect(ended).toEqual([false])
    await database.transaction(() => insert('next'))
    expect(await names()).toEqual(['next'])
  })

  test('work after the commit waits for it, is waited for, and goes with what is undone', async () => {
    const done: string[] = []
    const later = (name: string): void =>
      database.afterCommit(async () => {
        done.push(`${name} begins with ${(await names()).length}`)
        // The finished transaction has given its turn back before late work begins. Otherwise this
        // one would wait for a turn that its own caller holds.
        await database.transaction(() => insert(name))
        done.push(`${name} ends`)
        throw new Error('nobody shall mind')
      })
    await database.transaction(async () => {
      later('mail')
      await insert('order')
      // The savepoint fails but the transaction goes on, so only the work registered inside the
      // savepoint is dropped.
      await expect(
        database.savepoint(async () => {
          later('undone')
          throw new Error('changed my mind')
        }),
      ).rejects.toThrow('changed my mind')
      expect(done).toEqual([])
    })
    // Work begins when the order is already stored, hence the 1. Both entries are there as soon as
    // `transaction` returns, and the error thrown at the end of the work hasn't reached its
    // caller.
    expect(done).toEqual(['mail begins with 1', 'mail ends'])
    const failing = database.transaction(async () => {
      later('never')
      throw new Error('changed my mind')
    })
    await expect(failing).rejects.toThrow('changed my mind')
    expect(done).toHaveLength(2)
  })
})

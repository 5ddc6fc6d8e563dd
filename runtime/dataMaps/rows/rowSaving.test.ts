// Changed rows on their way back to the table.

import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { as, field, innerJoin, op, table } from '../../database/query'
import { dice, seeds } from '../../../test/support/dice'
import { openShops } from '../../../test/support/shops'
import type { ShopStore } from '../../../test/support/shops'
import { separateCallChains } from '../../database/postgres/callChainScope'
import { DataMap } from '../dataMap'
import type { DataRow } from '../dataRow'

/**
 * All tests share one store. Before each of them its table is emptied and gets the rows a 1, b 2
 * and c 3, so no test sees what another has left.
 */
let store: ShopStore
beforeAll(async () => {
  store = await openShops()
})
afterAll(() => store.close())
beforeEach(async () => {
  await store.sql('truncate "Negozio"')
  await store.insert({ Nome: 'a', Voto: 1 }, { Nome: 'b', Voto: 2 }, { Nome: 'c', Voto: 3 })
})

/**
 * Reads the table with plain SQL, past the map, so it shows what has really been stored. A null
 * joins as an empty text: a row without a Voto reads "new " with a space at its end.
 */
const stored = async () =>
  (await store.sql('select "Nome", "Voto" from "Negozio" order by "Nome"')).map((row) =>
    Object.values(row).join(' '),
  )

/** A loaded map that records its hooks, errors and statements. */
async function open(): Promise<{ map: DataMap; events: string[] }> {
  // Tests pick rows by index, so the load needs a fixed order.
  const map = store.shops({ orderBy: 'Codice' })
  const events: string[] = []
  // The void matters: a hook before a statement that gives true makes saveRow skip that statement.
  const note = (event: string) => (row: DataRow) =>
    void events.push(`${event} ${row.getColumn('Nome') as string}`)
  map.beforeSave = () => events.push('beforeSave')
  map.afterSave = () => events.push('afterSave')
  map.beforeInsert = note('beforeInsert')
  map.afterInsert = note('afterInsert')
  map.beforeUpdate = note('beforeUpdate')
  map.afterUpdate = note('afterUpdate')
  map.beforeDelete = note('beforeDelete')
  map.afterDelete = note('afterDelete')
  // A row comes with the error only if it failed while that row was being written. Errors of
  // beforeSave or afterSave read "save undefined: ...".
  map.onError = (error, { source, row }) =>
    events.push(`${source} ${row?.getColumn('Nome') as string}: ${error.message}`)
  await map.load()
  return { map, events }
}

test('each changed row is written in its place, between its hooks', async () => {
  const { map, events } = await open()
  map.rows[0]!.setValue('Voto', 10)
  // The row stays in the map, marked as deleted, until its statement has run. That's why index 2
  // puts the new row between b and c, and the hooks run in the order a, b, new.
  map.delete(map.rows[1])
  const added = map.insert({ Nome: 'new', Logo: new Uint8Array([0, 39, 255]) }, { index: 2 })
  // Inserted and deleted before any save, this row just leaves the map: no statement, no hook, no
  // event.
  map.delete(map.insert({ Nome: 'never mind' }))
  expect(await map.save()).toBe(true)
  expect(events).toEqual([
    'beforeSave',
    'beforeUpdate a',
    'afterUpdate a',
    'beforeDelete b',
    'afterDelete b',
    'beforeInsert new',
    'afterInsert new',
    'afterSave',
  ])
  expect(await stored()).toEqual(['a 10', 'c 3', 'new '])
  expect([map.length, map.modified]).toEqual([3, false])
  events.length = 0
  added.setValue('Voto', 4)
  expect(await map.save()).toBe(true)
  expect(await map.save()).toBe(true)
  // All four events belong to the first save: beforeSave, beforeUpdate, afterUpdate, afterSave.
  // The second finds no changed row, and then not even beforeSave runs.
  expect(events.length).toBe(4)
  expect(await stored()).toEqual(['a 10', 'c 3', 'new 4'])
  const logo = store.shops({}, ['Logo', 'Nome'])
  logo.addFilter('Nome', 'new')
  await logo.load()
  expect(logo.row?.getColumn('Logo')).toEqual(Buffer.from([0, 39, 255]))
})

test('two saves at the same time store everything once, and what is typed meanwhile as well', async () => {
  const { map } = await open()
  const row = map.insert({ Nome: 'new', Voto: 5 })
  map.afterUpdate = undefined
  // The timer fires after the hook has returned, so Voto becomes 6 when saveRow has already noted
  // the 5 for its statement. The row must then still count as changed, with 5 as its original
  // value.
  map.beforeInsert = () => void setTimeout(() => row.setValue('Voto', 6))
  const saves = [map.save(), map.save()]
  expect(await Promise.all(saves)).toEqual([true, true])
  // Gives the timer time to fire, so that the last save surely finds the 6 if the second one came
  // too early for it.
  await new Promise((resolve) => setTimeout(resolve, 5))
  await map.save()
  expect(await stored()).toEqual(['a 1', 'b 2', 'c 3', 'new 6'])
})

test('a list that is loaded again and again can still be saved', async () => {
  const { map, events } = await open()
  let saved: Promise<unknown> | undefined
  // Replaces only the first query. The save starts in the middle of that load, and the inner call
  // then reaches the real method. The save has to get its turn although one load follows the
  // other.
  vi.spyOn(map, 'execQuery').mockImplementationOnce((...asked) => {
    saved = map.save().then(() => events.push('saved'))
    return map.execQuery(...asked)
  })
  for (let loads = 0; loads < 3; loads++) await map.reload()
  expect(events).toEqual(['saved'])
  await saved
})

test('what somebody adds to a list during a load is saved before the next one takes it away', async () => {
  const { map } = await open()
  const meanwhile: Promise<unknown>[] = []
  vi.spyOn(map, 'execQuery').mockImplementationOnce((...asked) => {
    // The row is added while the query runs, so it is not in the result. The save waits until this
    // load has shown its rows, and must be done before the reload asked for right after it takes
    // the new row away.
    map.insert({ Nome: 'new', Voto: 4 })
    meanwhile.push(map.save(), map.reload())
    return map.execQuery(...asked)
  })
  await map.reload()
  const [isSaved] = await Promise.all(meanwhile)
  expect([isSaved, await stored()]).toEqual([true, ['a 1', 'b 2', 'c 3', 'new 4']])
})

test('a save for which a hook of the load waits fails, and the next one stores the same', async () => {
  const { map } = await open()
  // Only these two are faked, so that the driver's other means of waiting go on working.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  let saved: Promise<boolean> | undefined
  vi.spyOn(map, 'execQuery').mockImplementationOnce((...asked) => {
    map.insert({ Nome: 'new', Voto: 4 })
    saved = map.save()
    return map.execQuery(...asked)
  })
  // Here the load waits for the save and the save for the load. Moving the clock by the 30 seconds
  // of LONGEST_WAIT ends that: the save gives false and has written nothing, so the new row is
  // still there for the next one.
  map.afterLoad = () => {
    vi.advanceTimersByTime(30_000)
    return saved
  }
  await map.reload()
  expect([await saved, await map.save(), await stored()]).toEqual([
    false,
    true,
    ['a 1', 'b 2', 'c 3', 'new 4'],
  ])
})

test('what a hook changes in a row after its statement waits for the next save', async () => {
  const { map } = await open()
  map.rows[0]!.setValue('Nome', 'a row')
  // The first save writes "a row" with Voto 1, then the hook makes it 2. The row is in the set of
  // written ones by then, so this save ends instead of taking it again. The second save writes the
  // 2, and the hook's 3 stays unsaved.
  map.afterUpdate = (row) => row.setValue('Voto', Number(row.getColumn('Voto')) + 1)
  expect(await map.save()).toBe(true)
  expect(await stored()).toEqual(['a row 1', 'b 2', 'c 3'])
  expect(await map.save()).toBe(true)
  expect(await stored()).toEqual(['a row 2', 'b 2', 'c 3'])
})

test('a row that somebody else has deleted, or a hook refuses, ends the save and keeps its change', async () => {
  const { map, events } = await open()
  for (const row of map) row.setValue('Voto', 9)
  await store.sql(`delete from "Negozio" where "Nome" = 'b'`)
  // Row a is written, b finds no record and throws, and c is never reached. So only a has lost its
  // mark as changed.
  expect(await map.save()).toBe(false)
  expect(events.at(-1)).toBe('save b: No record affected')
  expect(Array.from(map, (row) => row.updated)).toEqual([false, true, true])
  // Giving true skips the statement of b, but the row is treated as stored and the save goes on to
  // c. Otherwise b would fail again, as its record is gone.
  map.beforeUpdate = (row) => row.getColumn('Nome') === 'b'
  map.afterSave = () => {
    throw new Error('too late')
  }
  // The error comes after the last row, so it names none, and what was written stays written.
  expect(await map.save()).toBe(false)
  expect(events.at(-1)).toBe('save undefined: too late')
  expect(await stored()).toEqual(['a 9', 'c 9'])
})

test('rows of a transaction that is undone are stored by the next save', async () => {
  const { map } = await open()
  map.rows[0]!.setValue('Voto', 10)
  map.delete(map.rows[1])
  const added = map.insert({ Nome: 'new' })
  const undone = store.database.transaction(async () => {
    // Inside the transaction the save succeeds, and the rows count as stored. Only the error
    // thrown next undoes that, for the table as well as for the map.
    expect(await map.save()).toBe(true)
    throw new Error('Changed my mind')
  })
  await expect(undone).rejects.toThrow('Changed my mind')
  // The new row has given its number back, because another insert may get it after the rollback.
  expect([await stored(), added.getColumn('Codice')]).toEqual([['a 1', 'b 2', 'c 3'], undefined])
  // The update, the delete and the insert all run a second time, so the deleted row must have
  // become a pending change again.
  expect(await map.save()).toBe(true)
  expect(await stored()).toEqual(['a 10', 'c 3', 'new '])
})

/**
 * Results serve as array indexes, so a roll has to be a whole number from 0 up to, but not
 * including, the limit.
 */
type Roll = (limit: number) => number

const HOOKS = [
  'beforeInsert',
  'afterInsert',
  'beforeUpdate',
  'afterUpdate',
  'beforeDelete',
  'afterDelete',
] as const

/** Changes, adds and deletes rows while saves run and hooks fail. In the end rows and table must agree. */
async function workAndSave(
  seed: number,
  moreWork: (map: DataMap, roll: Roll) => Promise<unknown>,
): Promise<void> {
  const roll = dice(seed)
  const { map } = await open()
  const pause = () => new Promise((resolve) => setTimeout(resolve, roll(4)))
  const living = () => [...map].filter((row) => !row.deleted)
  const pick = () => living()[roll(living().length)]
  // Fails about once in six calls. Before a statement that leaves the row changed. After one, the
  // row must count as stored all the same, or the next save would insert it twice.
  const hook = async () => {
    await pause()
    if (roll(6) === 0) throw new Error('The mail server is away')
  }
  for (const name of HOOKS) map[name] = hook
  // Saves are collected and not awaited, so that they overlap with each other and with the changes
  // made meanwhile.
  const saves: Promise<unknown>[] = []
  const work: (() => unknown)[] = [
    () => saves.push(map.save()),
    () => saves.push(moreWork(map, roll)),
    () => map.insert({ Nome: `new ${roll(100)}`, Voto: roll(9) }),
    () => pick()?.setValue('Voto', roll(9)),
    () => pick()?.setValue('Nome', `name ${roll(100)}`),
    () => roll(2) === 0 && map.delete(pick()),
  ]
  for (let step = 0; step < 40; step++) {
    work[roll(work.length)]!()
    if (roll(2) === 0) await pause()
  }
  await Promise.all(saves)
  // Without hooks nothing made up can fail the last save, so it has to bring over whatever the
  // failed ones left behind.
  for (const name of HOOKS) map[name] = undefined
  expect([await map.save(), map.modified]).toEqual([true, false])
  const shown = living().map((row) => `${row.getColumn('Nome') as string} ${row.getColumn('Voto') as number}`)
  // Both sides are sorted here, since the database may order texts differently from JavaScript.
  expect((await stored()).toSorted()).toEqual(shown.toSorted())
}

test.each(seeds(10))('after random work while saves run and hooks fail, rows and table agree: %i', (seed) =>
  workAndSave(seed, (map) => map.save()),
)

test.each(seeds(10))('also where transactions save the rows and are undone: %i', async (seed) => {
  const { application } = store
  // From here on the application can tell which call chain a save belongs to, so saves inside a
  // transaction take the turns of that transaction, and others wait for its end.
  separateCallChains(application)
  // The store outlives this test. Left in place, these would change how the following tests save.
  onTestFinished(() => {
    application.startApart = undefined
    application.listSaves = undefined
  })
  const undone = new Error('Changed my mind')
  await workAndSave(seed, async (map, roll) => {
    // Saves twice with a change in between, and is undone about half the time. The results of the
    // saves aren't checked, because a failing hook may make them false.
    const transaction = store.database.transaction(async () => {
      await map.save()
      map.rows[0]?.setValue('Voto', roll(9))
      await map.save()
      if (roll(2) === 0) throw undone
    })
    await transaction.catch((error: unknown) => {
      // Any other error goes on to the promises that workAndSave awaits, and fails the test.
      if (error !== undone) throw error
    })
  })
})

test('a statement that would reach every record is refused', async () => {
  const { map, events } = await open()
  // Without a key no condition can be made, so keyConditions throws before anything reaches the
  // database.
  map.schema!.columns.get('Codice')!.pk = false
  map.rows[0]!.setValue('Voto', 0)
  expect(await map.save()).toBe(false)
  expect(events.at(-1)).toMatch(/save a: .* can't write a single record/)
  // Now the condition holds the loaded values too. The key still fits, but Nome is no longer 'a'
  // in the table, so no record is affected and the other change survives.
  map.optimisticLocking = true
  map.schema!.columns.get('Codice')!.pk = true
  await store.sql('update "Negozio" set "Nome" = \'changed\' where "Nome" = \'a\'')
  expect(await map.save()).toBe(false)
  expect(events.at(-1)).toBe('save a: No record affected')
  expect(await stored()).toEqual(['b 2', 'c 3', 'changed 1'])
})

test('a row that nobody else has changed is found by its values, as exact as the database has them', async () => {
  // A JavaScript date keeps milliseconds, so the last three digits are lost in the row, as are
  // most digits of 1.0 / 3. A plain comparison with the loaded values would find no record.
  const moment = "timestamptz '2026-01-01 10:00:00.123456'"
  await store.sql(
    `update "Negozio" set "Aperto" = ${moment}, "Voto" = case "Nome" when 'a' then 0.1 else 1.0 / 3 end`,
  )
  const { map, events } = await open()
  map.optimisticLocking = true
  for (const row of map.rows) row!.setValue('Nome', 'changed')
  expect([await map.save(), events.at(-1)]).toEqual([true, 'afterSave'])
})

test('rows of a map that doesn’t know its columns yet are not taken for stored', async () => {
  const { query } = store.shops({}, ['Codice', 'Nome'])
  const errors: string[] = []
  // Takes over the query but no schema. If such a save wrote nothing and gave true, the row would
  // be lost unnoticed.
  const map = new DataMap(store.session, { name: 'shops', query: query! })
  map.onError = ({ message }) => errors.push(message)
  map.insert({ Nome: 'new' })
  expect([await map.save(), errors]).toEqual([false, [expect.stringContaining('has no columns')]])
  // It learns them from the first result.
  await map.load()
  // The load replaces the rows, and the one that could not be saved is gone with them.
  expect(Array.from(map, (row) => row.getColumn('Nome'))).toEqual(['a', 'b', 'c'])
  map.insert({ Nome: 'new' })
  expect([await map.save(), await stored()]).toEqual([true, ['a 1', 'b 2', 'c 3', 'new ']])
})

test('only the first table of a join is written, under its own names', async () => {
  const map = store.shops()
  // The first three columns come from the query. The last is not selected at all and gets its
  // default.
  map.schema = {
    p: [
      { name: 'id', datatype: 'i', pk: true, unbound: false },
      { name: 'label', datatype: 'vc', unbound: false },
      { name: 'other', datatype: 'vc', unbound: false },
      { name: 'note', datatype: 'vc', default: 'none' },
    ],
  }
  // The table is joined with itself on the key, so label and other show the same name. Only A, the
  // first table, may be written.
  map.query = {
    type: 's',
    dm: 'Town',
    select: [
      as(field('Codice', 'A'), 'id'),
      as(field('Nome', 'A'), 'label'),
      as(field('Nome', 'B'), 'other'),
    ],
    from: [
      table('Negozio', 'A'),
      innerJoin(table('Negozio', 'B'), op('=', field('Codice', 'A'), field('Codice', 'B'))),
    ],
    where: [op('=', field('Voto', 'A'), { expr: 1 })],
  }
  await map.load()
  const row = map.row!
  expect([row.getColumn('label'), row.getColumn('other'), row.getColumn('note')]).toEqual(['a', 'a', 'none'])
  row.setValue('label', "l'oro")
  // Belongs to B, so it is left out of the statement, as is the note. The update sets Nome alone,
  // although three columns have changed.
  row.setValue('other', 'ignored')
  row.setValue('note', 'ignored')
  expect(await map.save()).toBe(true)
  expect(await stored()).toEqual(['b 2', 'c 3', "l'oro 1"])
})

test('a database of one call is used by that call alone', async () => {
  const { map } = await open()
  // This store gets no rows, which is how the lengths 3 and 0 tell the two databases apart.
  const elsewhere = await openShops('SQLite')
  const [here] = await Promise.all([store.shops().load(), map.reload({ dataStore: elsewhere.database })])
  expect([here.length, map.length]).toEqual([3, 0])
  map.insert({ Nome: 'there' })
  expect(await map.save({ dataStore: elsewhere.database })).toBe(true)
  expect((await elsewhere.sql('select Nome from Negozio')).length).toBe(1)
  // Without the option the map is back at its own database, where the row stored elsewhere doesn't
  // exist.
  expect((await map.reload()).length).toBe(3)
  await elsewhere.close()
})

// What the channel keeps in tables of its own, on every kind of database that the cloud may have.

import { setTimeout as pause } from 'node:timers/promises'
import { describe, expect, onTestFinished, test } from 'vitest'
import { stores } from '../../../test/support/databases'
import { answerOnce } from '../cloud/answerOnce'
import { forNetwork, giveBack, mayUse } from '../cloud/limits'
import { MessageStore } from './messageStore'

/**
 * Runs the tables for messages, answers and limits against each kind of database in `stores`
 * except SQLite. The first test goes through storing, loading, repeating and counting in one
 * session. The second uses three, to show what a reader may rely on while another's transaction is
 * open. The last one looks into PostgreSQL's own list of locks and so runs only there.
 */
const uid = (letter: string): string => letter.repeat(24)
const kinds = (Object.keys(stores) as (keyof typeof stores)[]).filter((kind) => kind !== 'SQLite')

describe.each(kinds)('%s', (kind) => {
  test('messages, answers and limits are kept', async () => {
    const store = await stores[kind]()
    onTestFinished(() => store.close())
    const model = { id: 'm', name: 'Shop', type: 'Shop', cs: true, tables: [] }
    const database = store.open(model)
    const session = database.app!

    const messages = new MessageStore(session, database, 'News')
    // Of this hour, with thousandths.
    const ts = new Date(Math.floor(Date.now() / 1000) * 1000 + 250)
    // The apostrophe and the emoji, which takes four bytes in UTF-8, show whether a database
    // escapes and encodes texts correctly.
    const news = {
      uid: uid('a'),
      device: 'till',
      topics: { town: "L'Aquila" },
      body: ['🍕'],
      ts,
      ttl: 3600,
    }
    await messages.store({ ...news })
    // A `uid` can be stored only once, which keeps a message that is sent again from being kept
    // twice.
    await expect(messages.store({ ...news })).rejects.toThrow()
    await messages.store({ uid: uid('b'), body: 'later', ts })
    const id = expect.any(Number)
    expect(await messages.load({ fromId: 2 })).toEqual([
      { id, ...news },
      { id, uid: uid('b'), body: 'later', ts },
    ])
    const { last, settled } = await messages.progress()
    expect([
      last === settled && last > 2,
      await messages.delete({ expired: true }),
      await messages.count(),
    ]).toEqual([true, 0, 2])

    let runs = 0
    const request = () =>
      answerOnce(session, database, 'r1', async () => ({ answer: { run: ++runs }, isStored: true }))
    // The list is evaluated from left to right, so `runs` is read after both requests. The second
    // gets the stored answer.
    expect([await request(), await request(), runs]).toEqual([{ run: 1 }, { run: 1 }, 1])

    // The limit of 2 refuses the third use, although 'all' has room for 5. Giving one back makes
    // room again only because the refused use wasn't counted: with it, 3 − 1 would still be 2.
    const limits = [...forNetwork(session, 'tries', 2), { id: 'all', most: 5 }]
    const use = () => mayUse(session, database, limits)
    expect([await use(), await use(), await use()]).toEqual([true, true, false])
    await giveBack(session, database, limits)
    expect(await use()).toBe(true)
  })

  test('a message of a transaction that is still open is not passed over', async () => {
    const store = await stores[kind]()
    onTestFinished(() => store.close())
    const model = { id: 'm', name: 'Shop', type: 'Shop', cs: true, tables: [] }
    const open = () => {
      const database = store.open(model)
      return { database, messages: new MessageStore(database.app!, database, 'News') }
    }
    const [early, late, reader] = [open(), open(), open()]
    await reader.messages.store({ uid: uid('a'), body: 'first' })
    const { settled, ended } = await early.database.transaction(async () => {
      await early.messages.store({ uid: uid('b'), body: 'early' })
      // Not awaited here, because storing may have to wait until the open transaction ends, and
      // that would then never happen.
      const storing = late.messages.store({ uid: uid('c'), body: 'late' })
      await pause(100)
      return { settled: (await reader.messages.progress()).settled, ended: [storing] }
    })
    await Promise.all(ended)
    // If 'first' has the id n, 'early' n + 1 and 'late' n + 2, `settled` must still be n. A reader
    // who had been told n + 2 would go on after it and never see 'early'.
    const news = await reader.messages.load({ fromId: settled + 1 })
    expect(new Set(news.map(({ body }) => body))).toEqual(new Set(['early', 'late']))
  })
})

test('a transaction needs one lock for all its messages, also after a part of it was undone', async () => {
  const store = await stores.PostgreSQL()
  onTestFinished(() => store.close())
  const database = store.open({ id: 'm', name: 'Shop', type: 'Shop', cs: true, tables: [] })
  const messages = new MessageStore(database.app!, database, 'News')
  const locks = async (): Promise<number> => {
    const held = `select from pg_locks where locktype = 'advisory' and pid = pg_backend_pid()`
    return (await database.executeSQL(held, true)).rows.length
  }
  await messages.store({ body: 'first' })
  await database.transaction(async () => {
    const undone = database.savepoint(async () => {
      await messages.store({ body: 'undone' })
      throw new Error('No')
    })
    await expect(undone).rejects.toThrow('No')
    // PostgreSQL gives up a lock that was taken after a savepoint when it goes back to that
    // savepoint. The store must therefore not believe that it still has the lock, but take it
    // again for 'a', and then only once for all three.
    expect(await locks()).toBe(0)
    for (const body of ['a', 'b', 'c']) await messages.store({ body })
    expect(await locks()).toBe(1)
  })
})

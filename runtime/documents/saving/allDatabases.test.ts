// What documents need of a database, whatever its kind.

import { describe, expect, test } from 'vitest'
import { stores } from '../../../test/support/databases'
import { Market, openTown, Shop, Tag } from '../../../test/support/town'

/** No literal of Oracle's is so long, but a column. */
const LONG = 2000

// Runs against each kind of database in `stores`, so the values are ones that are easily damaged
// on the way: an apostrophe, an emoji, a time with milliseconds.
describe.each(Object.keys(stores) as (keyof typeof stores)[])('%s', (kind) => {
  test('documents are stored with their children, change, and go', async () => {
    const town = await openTown(kind)
    const opened = new Date('2026-12-24T18:30:00.250Z')
    const market = new Market(town.session, { Name: "L'ora 🍕", Rating: 4.25, Opened: opened, Stalls: 12 })
    market.inserted = true
    const tags = ['pizza', 'pane'].map((Text) => market.tags.insert({ Text }))
    expect(await market.save()).toBe(true)
    // Two tags without a number would both give undefined, and the set would have one member. Two
    // members show that each got a number of its own.
    expect(new Set(tags.map((tag) => tag?.Number)).size).toBe(2)

    const loaded = await Market.loadByKey(town.session, market.Code, { childLevel: 1 })
    expect(loaded).toMatchObject({ Name: "L'ora 🍕", Rating: 4.25, Opened: opened, Stalls: 12 })
    expect([...loaded!.tags].map(({ Text }) => Text)).toEqual(['pane', 'pizza'])
    loaded!.Name = 'x'.repeat(LONG)
    loaded!.Rating = null
    ;[...loaded!.tags][0]!.deleted = true
    // Oracle changes no key to which other rows refer.
    if (kind !== 'Oracle') loaded!.Code = crypto.randomUUID().toUpperCase()
    loaded!.Stalls = 13
    expect(await loaded!.save()).toBe(true)
    expect((await Market.loadByKey(town.session, loaded!.Code))?.Stalls).toBe(13)
    // The market is found as a plain shop: its name and its empty rating can be read without the
    // class that adds `Stalls`.
    const [found] = await Shop.loadCollection(town.session, { Rating: null }, { useQBE: false })
    expect(found?.Name).toHaveLength(LONG)

    // The delete answers true inside the transaction, but the error undoes it. The tag "pizza"
    // must therefore still be there below, while "pane" went with the earlier save.
    const failing = town.database.transaction(async () => {
      found!.setDeleted(true)
      expect(await found!.save()).toBe(true)
      throw new Error('changed my mind')
    })
    await expect(failing).rejects.toThrow('changed my mind')
    expect([...(await Tag.loadCollection(town.session, {}))].map(({ Text }) => Text)).toEqual(['pizza'])
    loaded!.setDeleted(true)
    expect(await loaded!.save()).toBe(true)
    expect(await Shop.loadCollection(town.session, {})).toHaveLength(0)
    await town.close()
  })
})

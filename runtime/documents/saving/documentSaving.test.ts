/*
 * Saves documents and collections in real databases, and compares the answer of each save with the
 * stored rows, the flags left in the documents and the statements that were sent. The first and
 * largest part runs once on PostgreSQL and once on MySQL, with triggers that refuse or delay
 * certain names. Its tests share `town`, whose shops and tags are emptied before each of them, so
 * they must run one after the other. The second part has an SQLite database of its own that isn't
 * emptied in between, so its tests keep to different keys. The last test does without a database.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { turnEnded } from '../../../common/turns'
import { startApart } from '../../database/postgres/callChainScope'
import { Collection } from '../collection'
import { documentClass, registerDocuments } from '../documentClass'
import type { DocumentPlugin } from '../documentPlugin'
import { defineSchema } from '../documentSchema'
import type { SavePhase, SaveStep } from './documentSaving'
import { lockRow } from './statements'
import { Market, openTown, Owner, Shop, Tag } from '../../../test/support/town'
import type { Town } from '../../../test/support/town'
import { openSession } from '../../../test/support/session'

let town: Town

function newShop(name: string, ShopClass = Shop): Shop {
  const shop = new ShopClass(town.session, { Name: name })
  shop.inserted = true
  return shop
}

/**
 * Sorted by name, so that the expected lists don't depend on the order in which the rows were
 * written.
 */
const names = async () =>
  (await town.sql('select "Name" from "Shop" order by "Name"')).map(({ Name }) => Name)

/** Refuses what is called "refused"; "slow" ones only after a while. */
const TRIGGERS = {
  PostgreSQL: [
    `create function check_name() returns trigger language plpgsql as $$ begin
      if new."Name" like 'slow%' then perform pg_sleep(0.3); end if;
      if new."Name" like '%refused%' then raise exception 'No such name'; end if;
      return new; end $$`,
    `create trigger names before insert or update on "Shop" for each row execute function check_name()`,
  ],
  MySQL: ['insert', 'update'].map(
    (event) => `create trigger names_${event} before ${event} on "Shop" for each row begin
      if new."Name" like 'slow%' then do sleep(0.3); end if;
      if new."Name" like '%refused%' then signal sqlstate '45000' set message_text = 'No such name'; end if;
      end`,
  ),
}

describe.each(['PostgreSQL', 'MySQL'] as const)('on %s', (kind) => {
  beforeAll(async () => {
    town = await openTown(kind)
    for (const statement of TRIGGERS[kind]) await town.sql(statement)
  })
  afterAll(() => town.close())
  beforeEach(async () => {
    await town.sql('delete from "Shop"')
    await town.sql('delete from "Tag"')
    // Reading the statements also empties their list. What the cleaning up has sent thus doesn't
    // show in a test that compares statements.
    town.statements()
  })

  describe('documents', () => {
    // The constraint exists for this test alone and is dropped at its end. It is broken from both
    // sides: by a tag whose shop was never stored, and by deleting a shop that a stored tag refers
    // to. Both must give the same text.
    test('tell in plain words that their parent has gone, or that others need them', async () => {
      await town.sql(
        'alter table "Tag" add constraint "Fk_Tag" foreign key ("Shop") references "Shop" ("Code") on delete restrict',
      )
      const shop = newShop('Da Gino')
      const tag = shop.tags.insert({ Text: 'pizza' })
      expect(await shop.save()).toBe(true)
      const other = new Tag(town.session, { Shop: crypto.randomUUID().toUpperCase(), Text: 'pane' })
      other.inserted = true
      // Loaded anew without its children, this copy has no tag to delete first, so the database
      // itself has to refuse.
      const used = (await Shop.loadByKey(town.session, shop.Code))!
      used.deleted = true
      for (const document of [other, used])
        expect([await document.save(), document.rowError]).toEqual([
          false,
          'A related record was deleted meanwhile, or still needs this one',
        ])
      tag.deleted = true
      expect(await shop.save()).toBe(true)
      await town.sql('alter table "Tag" drop constraint "Fk_Tag"')
    })

    test.each([
      [{ Rating: 1e9 }, 'A number in this record is too large'],
      [{ Owner: 'x'.repeat(2001) }, 'A text in this record is too long'],
    ])('tell in plain words that a value has no room', async (values, text) => {
      const shop = Object.assign(newShop('Da Gino'), values)
      expect([await shop.save(), shop.rowError]).toEqual([false, text])
    })

    test('are stored with their children and read back as they were', async () => {
      const shop = newShop('Da Gino')
      // Values that a careless conversion would change: a leap day with milliseconds, and the
      // lowest and highest byte. The tags add both kinds of quotes and a comma.
      Object.assign(shop, {
        Rating: 4.5,
        Opened: new Date('2024-02-29T18:30:00.123Z'),
        Logo: Uint8Array.of(0, 255),
      })
      shop.tags.insert({ Text: 'pizza' })
      shop.tags.insert({ Text: 'l\'ora, "d\'oro"' })
      expect(await shop.save()).toBe(true)
      expect([shop.inserted, shop.isModified(), shop.loaded]).toEqual([false, false, true])
      const read = await Shop.loadByKey(town.session, shop.Code, { childLevel: 1 })
      // Compared in upper case, because a database may give the letters of a key back in another
      // case.
      expect(read?.Code?.toUpperCase()).toBe(shop.Code)
      expect([read?.Name, read?.Rating, read?.Opened]).toEqual([shop.Name, 4.5, shop.Opened])
      expect([...(read?.Logo ?? [])]).toEqual([0, 255])
      expect(read?.tags.rows.map((tag) => tag?.Text)).toEqual(['l\'ora, "d\'oro"', 'pizza'])
      expect(read?.isModified()).toBe(false)
    })

    test('change only the column that was changed', async () => {
      const shop = newShop('Da Gino')
      await shop.save()
      // Drops the insert from the list, so that the next reading shows the update alone. The
      // second save below finds nothing changed and must answer true without sending anything.
      town.statements()
      shop.Rating = 3
      expect(await shop.save()).toBe(true)
      expect(town.statements()).toEqual([`update "Shop" set "Rating" = 3.00 where "Code" = '${shop.Code}'`])
      expect(await shop.save()).toBe(true)
      expect(town.statements()).toEqual([])
    })

    // An update that meets no row is no error for the database, so the save has to notice it by
    // itself. The document stays `updated`, and its change isn't lost.
    test('that somebody else has deleted say so', async () => {
      const shop = newShop('Da Gino')
      await shop.save()
      await town.sql('delete from "Shop"')
      shop.Rating = 3
      expect(await shop.save()).toBe(false)
      expect([shop.rowError, shop.updated]).toEqual(['No records have been updated', true])
    })

    // The shop and its tag both stay `inserted` after the refusal. Otherwise the second save would
    // take them for stored and write no row. Success also clears `rowError`.
    test('keep their changes when the database refuses, until it takes them', async () => {
      const shop = newShop('refused')
      shop.tags.insert({ Text: 'pizza' })
      expect(await shop.save()).toBe(false)
      expect([shop.rowError, shop.inserted, shop.tags.rows[0]?.inserted]).toEqual([
        'No such name',
        true,
        true,
      ])
      shop.Name = 'Da Gino'
      expect(await shop.save()).toBe(true)
      expect([shop.rowError, await names()]).toEqual(['', ['Da Gino']])
      expect(await town.sql('select "Text" from "Tag"')).toEqual([{ Text: 'pizza' }])
    })

    // The first name fits both conditions of the trigger: it sleeps for 0.3 seconds and is then
    // refused. If both saves shared one transaction, the failure would take "quick" with it.
    test('are stored although another save of the session hangs and then fails', async () => {
      const [slow, quick] = [newShop('slow, refused'), newShop('quick')]
      expect(await Promise.all([slow.save(), quick.save()])).toEqual([false, true])
      expect(await names()).toEqual(['quick'])
    })

    test('are saved once, however often somebody asks meanwhile', async () => {
      const shop = newShop('Da Gino')
      expect(await Promise.all([shop.save(), shop.save()])).toEqual([true, true])
      expect(await names()).toEqual(['Da Gino'])
    })

    // The empty tag makes the shop fail to save as long as it is to be kept. Once the shop is
    // deleted, the tag no longer matters and mustn't stand in the way.
    test('go although somebody has begun a child that isn’t complete', async () => {
      const shop = newShop('Da Gino')
      await shop.save()
      shop.tags.insert()
      expect(await shop.save()).toBe(false)
      shop.deleted = true
      expect([await shop.save(), await names()]).toEqual([true, []])
    })

    test('go with their children, which go first', async () => {
      const shop = newShop('Da Gino')
      const tag = shop.tags.insert({ Text: 'pizza' })
      await shop.save()
      town.statements()
      shop.setDeleted(true)
      expect(await shop.save()).toBe(true)
      // The first three words of each statement are enough to show the order: children before the
      // row that they refer to.
      expect(town.statements().map((text) => text.split(' ', 3).join(' '))).toEqual([
        'delete from "Tag"',
        'delete from "Shop"',
      ])
      // The tag has left the list of its shop, but whoever still holds the object can see by its
      // flag that it was deleted.
      expect([tag.deleted, shop.tags.length]).toEqual([true, 0])
    })
  })

  describe('collections', () => {
    function fill(...shops: string[]): Collection<Shop> {
      const collection = new Collection(town.session, Shop)
      for (const name of shops) collection.add(newShop(name))
      return collection
    }

    // "one" and "two" are already written when "refused" throws. The transaction undoes their rows
    // and `dismiss` takes back their saved state, while "four" and "five" aren't tried at all.
    // After the new name, all five must therefore still count as changed.
    test('are stored whole or not at all', async () => {
      const shops = fill('one', 'two', 'refused', 'four', 'five')
      expect(await shops.save()).toBe(false)
      expect([await names(), shops.rows[2]?.rowError]).toEqual([[], 'No such name'])
      shops.rows[2]!.Name = 'three'
      expect(await shops.save()).toBe(true)
      expect(await names()).toEqual(['five', 'four', 'one', 'three', 'two'])
      expect(shops.isModified()).toBe(false)
    })

    // `afterSave` of the list runs within the same transaction as its documents, so its rejection
    // undoes two rows that the database had taken. The error belongs to no single document and
    // reaches the list through `onError`.
    test('store nothing when their own hook fails at the end', async () => {
      const shops = fill('one', 'two')
      const errors: string[] = []
      shops.onError = (error) => errors.push(error.message)
      shops.afterSave = () => Promise.reject(new Error('No receipt'))
      expect(await shops.save()).toBe(false)
      expect([await names(), errors, shops.isModified()]).toEqual([[], ['No receipt'], true])
      delete shops.afterSave
      expect(await shops.save()).toBe(true)
      expect(await names()).toEqual(['one', 'two'])
    })

    // The second save waits until the first has ended. It then finds no changed document and
    // answers true without writing.
    test('save one after the other', async () => {
      const shops = fill('one', 'two')
      expect(await Promise.all([shops.save(), shops.save()])).toEqual([true, true])
      expect(await names()).toEqual(['one', 'two'])
    })

    test('are saved by a transaction that somebody waits for who saves them too', async () => {
      const shops = fill('one', 'two')
      const answers = await town.database.transaction(async () => {
        // This save is started first, but apart from the transaction, while the transaction then
        // saves the same list itself.
        const later = new Promise<boolean>((resolve) => startApart(() => resolve(shops.save())))
        // `later` is returned inside an object, because an async function that returns the promise
        // itself would wait for it. The transaction could then not end before a save that may be
        // waiting for its end.
        return { first: await shops.save(), later }
      })
      expect([answers.first, await answers.later, await names()]).toEqual([true, true, ['one', 'two']])
    })

    // Neither shop has a changed column of its own: the moved tag alone makes the list count as
    // modified. Its row must then carry the key of the new parent, and there must be one row, not
    // a copy under each shop.
    test('store a child that has moved to another parent', async () => {
      const shops = fill('Gino', 'Pia')
      const [gino, pia] = shops.rows as [Shop, Shop]
      const tag = gino.tags.insert({ Text: 'pizza' })
      await shops.save()
      pia.tags.add(tag)
      expect([shops.isModified(), await shops.save()]).toEqual([true, true])
      expect(await town.sql('select "Shop" from "Tag"')).toEqual([{ Shop: pia.Code }])
    })

    test('lose the deleted ones', async () => {
      const shops = fill('one', 'two')
      await shops.save()
      shops.delete(shops.rows[0])
      // `count` leaves the deleted shop out even before the save. The row itself goes with the
      // save, and the document with it from the list.
      expect(shops.count).toBe(1)
      expect(await shops.save()).toBe(true)
      expect([shops.length, await names()]).toEqual([1, ['two']])
    })
  })

  describe('hooks', () => {
    // Hands each phase to a function that a test puts on the single object, so that two documents
    // of this class can behave differently. The result is awaited: a promise that rejects fails
    // the save, and one that is pending holds it up.
    class Watched extends Shop {
      declare steps: string[]
      override async onSave(phase: SavePhase, step: SaveStep): Promise<void> {
        await this.step?.(phase, step)
      }
      step?(phase: SavePhase, step: SaveStep): unknown
    }

    // A step that needs its document must be a `function` with `this`, since an arrow function
    // would not get the object that it is assigned to.
    const watched = (name: string, step: Watched['step']): Watched =>
      Object.assign(newShop(name, Watched) as Watched, { step })

    // All five phases run although the document is merely inserted. The step cancels in the last
    // one, when the row is already written, so the row has to be undone. Cancelling is no error:
    // `rowError` stays empty, and the shop is still to be inserted.
    test('run in each phase, and may stop the save', async () => {
      const phases: SavePhase[] = []
      const shop = watched('Da Gino', (phase, step) => {
        phases.push(phase)
        step.cancel = phase === 'afterSave'
      })
      expect(await shop.save()).toBe(false)
      expect(phases).toEqual(['beforeSave', 'inserting', 'updating', 'deleting', 'afterSave'])
      expect([await names(), shop.rowError, shop.inserted]).toEqual([[], '', true])
    })

    // The tag is added while the shop still has its first key. Had it kept that one, loading by
    // the new key would find the shop without children.
    test('may give a new document another key, which its children get', async () => {
      const Code = crypto.randomUUID().toUpperCase()
      const shop = watched('Da Gino', function (this: Watched, phase) {
        if (phase === 'beforeSave') this.Code = Code
      })
      shop.tags.insert({ Text: 'pizza' })
      expect(await shop.save()).toBe(true)
      const read = await Shop.loadByKey(town.session, Code, { childLevel: 1 })
      expect(read?.tags.rows.map((tag) => tag?.Text)).toEqual(['pizza'])
    })

    // In the first round "refused" fails without spoiling the transaction around it, and "other"
    // is stored along with "Da Gino". In the second, another "other" is written before the outer
    // document is refused. It must go too, or the names would show "other" twice.
    test('may save other documents: with the transaction, or failing alone', async () => {
      const outcomes: boolean[] = []
      const saveOthers = async (phase: SavePhase) => {
        if (phase !== 'inserting') return
        for (const name of ['refused', 'other']) outcomes.push(await newShop(name).save())
      }
      expect(await watched('Da Gino', saveOthers).save()).toBe(true)
      expect([outcomes, await names()]).toEqual([
        [false, true],
        ['Da Gino', 'other'],
      ])
      expect(await watched('refused', saveOthers).save()).toBe(false)
      expect(await names()).toEqual(['Da Gino', 'other'])
    })

    // Saves nested three deep: `outer` saves `middle` before it is written, and `middle` saves
    // `inner` and the list before it throws. What these two saved is undone with `middle`,
    // although both were told true, while `outer` is stored. Their `inserted` flags must come
    // back, so that saving them again at the end writes their rows.
    test('undo with their own save what they have saved, although the one around it is stored', async () => {
      const [inner, listed] = [newShop('inner'), newShop('listed')]
      const list = new Collection<Shop>(town.session, Shop)
      list.add(listed)
      const saveInner = async () => [await inner.save(), await list.save()]
      const middle = watched('middle', async (phase) => {
        if (phase !== 'afterSave') return
        expect(await saveInner()).toEqual([true, true])
        throw new Error('No mail')
      })
      const outer = watched(
        'outer',
        async (phase) => phase === 'beforeSave' && expect(await middle.save()).toBe(false),
      )
      expect([await outer.save(), await names()]).toEqual([true, ['outer']])
      expect([inner.inserted, listed.inserted, await saveInner()]).toEqual([true, true, [true, true]])
      expect(await names()).toEqual(['inner', 'listed', 'outer'])
    })

    test('can save their document again after the commit', async () => {
      const shop = watched('Da Gino', function (this: Watched, phase) {
        // The second save runs this hook again. The check of `Rating` ends it there, since
        // otherwise each save would ask for another one after its commit.
        if (phase !== 'afterSave' || this.Rating) return
        town.database.afterCommit(async () => {
          this.Rating = 5
          expect(await this.save()).toBe(true)
        })
      })
      const shops = new Collection<Shop>(town.session, Shop)
      for (const listed of [shop, newShop('Da Pia')]) shops.add(listed)
      // The list answers only when the work after the commit is done, so the rating is already 5
      // here, and nothing is left to save.
      expect([await shops.save(), shop.Rating, shops.isModified()]).toEqual([true, 5, false])
      expect(await town.sql('select "Rating" from "Shop" where "Rating" is not null')).toHaveLength(1)
    })

    test('can complete their document after the commit, and leave alone what its user types', async () => {
      const shop: Watched = watched('Da Gino', function (this: Watched, phase) {
        if (phase !== 'afterSave' || this.Rating) return
        // Stands for a user who types during the save. The row was written as "Da Gino" before, so
        // this name is a change that hasn't been saved.
        shop.Name = 'Da G'
        town.database.afterCommit(async () => {
          this.Rating = 5
          expect(await this.save()).toBe(true)
        })
      })
      expect([await shop.save(), await names()]).toEqual([true, ['Da Gino']])
      // The save after the commit stores the rating but not "Da G", which stays in the document as
      // an open change against the stored "Da Gino".
      expect([shop.Name, shop.getOriginalValue('Name'), shop.Rating]).toEqual(['Da G', 'Da Gino', 5])
    })

    // The inner save would wait for the list, and the list for this hook. The inner one has to
    // give up with false, and the list is stored all the same. The limit of 25 seconds leaves room
    // for an answer that takes a while.
    test('can’t save the list whose save they belong to', async () => {
      const list = new Collection<Shop>(town.session, Shop)
      const answers: boolean[] = []
      list.add(watched('one', async (phase) => phase === 'afterSave' && answers.push(await list.save())))
      expect([await list.save(), answers, await names()]).toEqual([true, [false], ['one']])
    }, 25_000)

    // Document 0 saves document 1 in its hook, and 1 saves 0, while both saves are already
    // running. If each waited for the other, neither would end.
    test('of two documents can’t wait for each other’s', async () => {
      const pair: Watched[] = [0, 1].map((i) =>
        watched(`${i}`, (phase) => phase === 'afterSave' && pair[1 - i]!.save()),
      )
      expect(await Promise.all(pair.map((shop) => shop.save()))).toEqual([true, true])
    })

    // `seen` counts the saves that really ran: one for the first two taps, and a second for the
    // two that delete. The further save of the deleted shop answers true without running the hook.
    // Clearing `deleted` alone doesn't bring the row back, so that save is refused until the shop
    // is marked as inserted.
    test('run once for whoever taps twice, also when he deletes', async () => {
      const seen: SavePhase[] = []
      const shop = watched('Da Gino', (phase) => phase === 'afterSave' && seen.push(phase))
      const tapTwice = () => Promise.all([shop.save(), shop.save()])
      expect([await tapTwice(), seen.length]).toEqual([[true, true], 1])
      shop.deleted = true
      expect([await tapTwice(), await shop.save(), seen.length]).toEqual([[true, true], true, 2])
      shop.deleted = false
      expect([await shop.save(), shop.rowError]).toEqual([false, 'This record was deleted'])
      shop.inserted = true
      expect([await shop.save(), await names()]).toEqual([true, ['Da Gino']])
    })

    // Unlike a cancelled step, an error leaves its message in `rowError`. The row, already written
    // at this point, is undone in both cases.
    test('that fail undo the save', async () => {
      const shop = watched(
        'Da Gino',
        (phase) => phase === 'afterSave' && Promise.reject(new Error('No mail')),
      )
      expect([await shop.save(), shop.rowError, await names()]).toEqual([false, 'No mail', []])
    })
  })

  test('a document can be stored in two databases', async () => {
    const second = await openTown(kind)
    const shop = newShop('Da Gino')
    // `skipResetState` leaves the shop marked as inserted. Without it the second save would find
    // nothing to do, and the other database would get no row.
    expect(await shop.save({ skipResetState: true })).toBe(true)
    expect(await shop.save({ dataStore: second.database })).toBe(true)
    expect(await second.sql('select "Name" from "Shop"')).toEqual([{ Name: 'Da Gino' }])
    await second.close()
  })

  // Both saves answer true within the transaction, and then their rows are undone. The documents
  // must return to their earlier state: "one" and "two" to be inserted, and "old" in the list
  // again, still to be deleted. The same two calls can then do the whole work once more.
  test('what was saved in a transaction that is undone is stored by the next save', async () => {
    const [shop, old, shops] = [newShop('one'), newShop('old'), new Collection(town.session, Shop)]
    await old.save()
    for (const listed of [newShop('two'), old]) shops.add(listed)
    old.deleted = true
    const saveAll = async () => [await shop.save(), await shops.save()]
    const undone = town.database.transaction(async () => {
      expect(await saveAll()).toEqual([true, true])
      throw new Error('Changed my mind')
    })
    await expect(undone).rejects.toThrow('Changed my mind')
    expect([await names(), shops.length]).toEqual([['old'], 2])
    expect([await saveAll(), await names()]).toEqual([
      [true, true],
      ['one', 'two'],
    ])
  })

  test('documents get the number that the database gives them', async () => {
    const tag = new Tag(town.session, { Shop: newShop('x').Code, Text: 'pizza' })
    tag.inserted = true
    expect([await tag.save(), typeof tag.Number]).toEqual([true, 'number'])
    expect((await Tag.loadByKey(town.session, tag.Number))?.Text).toBe('pizza')
  })

  test('children of children refer to that number, too', async () => {
    const shop = Shop.schema.definition
    // Both classes take over the definition of `Shop`, with `Rating` as the column that refers to
    // the parent. The number thus passes from the tag to `upper`, and from there to `lower`. It
    // isn't known before the tag is inserted, so each level can be filled in only after the one
    // above.
    const lower = defineSchema({ ...shop, name: 'Town.Lower', collections: {} })
    const upper = defineSchema({
      ...shop,
      name: 'Town.Upper',
      collections: { lower: { of: 'Town.Lower', keys: { Rating: 'Rating' } } },
    })
    registerDocuments(town.application, [documentClass(lower), documentClass(upper)])
    const top = defineSchema({
      ...Tag.schema.definition,
      name: 'Town.Top',
      collections: { upper: { of: 'Town.Upper', keys: { Rating: 'Number' } } },
    })
    const tag = new (documentClass(top))(town.session)
    Object.assign(tag, { inserted: true, Shop: newShop('x').Code, Text: 'pizza' })
    tag.getColl('upper').insert({ Name: 'a' }).getColl('lower').insert({ Name: 'b' })
    expect(await tag.save()).toBe(true)
    // Two shops with the number of the tag as their rating: "a" and, one level further down, "b".
    expect(await Shop.loadCollection(town.session, { Rating: tag.getColumn('Number') })).toHaveLength(2)
  })

  test('a class that extends another has its part in a table of its own', async () => {
    const market = new Market(town.session, { Name: 'Piazza', Stalls: 12 })
    market.inserted = true
    market.tags.insert({ Text: 'fish' })
    expect([await market.save(), market.getDocErrors()]).toEqual([true, ''])
    // The first round assigns the key that the market already has, the second a new one. Both
    // parts and the tag must follow it, or loading by the new key would miss the market or its
    // tag.
    for (const Code of [market.Code, crypto.randomUUID().toUpperCase()]) {
      market.Code = Code
      expect(await market.save()).toBe(true)
      expect((await Market.loadByKey(town.session, Code, { childLevel: 1 }))?.tags.length).toBe(1)
    }
    town.statements()
    await lockRow(market)
    expect(town.statements().map((text) => /from "\w+"/.exec(text)?.[0])).toEqual([
      'from "Shop"',
      'from "Market"',
    ])
    market.Stalls = 13
    await market.save()
    market.Name = 'Corso'
    await market.save()
    market.deleted = true
    await market.save()
    const key = `= '${market.Code}'`
    // A change goes only to the table that has its column. Deleting goes through both, first the
    // part that refers to the shop, then the shop itself.
    expect(town.statements()).toEqual([
      `update "Market" set "Stalls" = 13 where "ShopCode" ${key}`,
      `update "Shop" set "Name" = 'Corso' where "Code" ${key}`,
      `delete from "Market" where "ShopCode" ${key}`,
      `delete from "Shop" where "Code" ${key}`,
    ])
  })

  test('what is changed while the cloud saves is neither lost nor taken for saved', async () => {
    const shop = new Shop(town.session, { Code: 'a', Name: 'Da Gino' })
    const old = shop.tags.add({ Number: 1, Text: 'old' })
    // From here on the shop and its old tag count as stored. What follows is a change of the
    // user's: a new name and a new tag.
    shop.setOriginal()
    shop.Name = 'Da Pia'
    const first = shop.tags.insert({ Text: 'first' })
    const plugin: Partial<DocumentPlugin> = {
      // Plays the cloud and the user at once. It notes what is sent, then changes the shop as a
      // user would during the wait, and finally reads in an answer that knows nothing of those
      // changes.
      async remoteSave(document) {
        const { tags, ...sent } = document.intoJSON({ skipStatus: false, skipOriginals: false })
        shop.Name = 'Da Pia e Gino'
        old.deleted = true
        shop.tags.insert({ Text: 'second' })
        const [oldTag, firstTag] = tags as object[]
        // The cloud's answer for the new tag: stored, with a number. The tag "second" is missing
        // from the answer, because it was added after the sending.
        const stored = { ...firstTag, Number: 2, '@s.inserted': false, '@s.loaded': true }
        document.loadFromJSON({ ...sent, Rating: 5, tags: [oldTag, stored] })
        return true
      },
    }
    Reflect.set(town.session, 'sync', { DO: plugin })
    try {
      expect(await shop.save({ remote: true })).toBe(true)
    } finally {
      Reflect.set(town.session, 'sync', null)
    }
    // The later name wins over the answer, but its original value is "Da Pia", which the cloud has
    // stored. The next save therefore still has a change to send. The rating comes from the
    // answer, as the user hasn't touched it.
    expect([shop.Name, shop.Rating, [...shop.originalValues!]]).toEqual([
      'Da Pia e Gino',
      5,
      [['Name', 'Da Pia']],
    ])
    // The app still holds the objects that it has made.
    expect([shop.tags.rows.indexOf(first), first.Number]).toEqual([1, 2])
    const states = [...shop.tags].map(({ Text, inserted, deleted }) => [Text, inserted, deleted])
    expect(states).toEqual([
      ['old', false, true],
      ['first', false, false],
      ['second', true, false],
    ])
  })
})

describe('on a phone', () => {
  let phone: Town
  beforeAll(async () => {
    phone = await openTown('SQLite')
  })
  afterAll(() => phone.close())

  // The other save begins in the middle of one that fails a turn later. It must not be undone with
  // it. This test reads the whole table, so it has to run before those that store further owners.
  test('a save waits for another one that it has nothing to do with', async () => {
    const other = new Owner(phone.session, { Code: 'b' })
    other.inserted = true
    const saves: Promise<boolean>[] = []
    class Failing extends Owner {
      override async savePhisically(): Promise<void> {
        saves.push(other.save())
        await turnEnded()
        throw new Error('The disk is full')
      }
    }
    const failing = new Failing(phone.session, { Code: 'a' })
    failing.inserted = true
    expect([await failing.save(), await saves[0]]).toEqual([false, true])
    expect(await phone.sql('select Code from Owner')).toEqual([{ Code: 'b' }])
  })

  test('work after the commit can save other documents, and the one whose save waits for it', async () => {
    const other = new Owner(phone.session, { Code: 'e' })
    const answers: boolean[] = []
    class Told extends Owner {
      override onSave(phase: SavePhase): void {
        if (phase !== 'afterSave' || this.Name) return
        phone.database.afterCommit(async () => {
          // Set before the second save, since the hook asks for work after the commit as long as
          // the name is empty. The first save of `told` waits for this work, which in turn saves
          // `told`, so that inner save mustn't wait for the first.
          told.Name = 'told'
          answers.push(await other.save(), await told.save())
        })
      }
    }
    const told = new Told(phone.session, { Code: 'd' })
    for (const document of [told, other]) document.inserted = true
    expect([await told.save(), answers, told.isModified()]).toEqual([true, [true, true], false])
    expect(await phone.sql(`select Name from Owner where Code in ('d', 'e') order by Code`)).toEqual([
      { Name: 'told' },
      { Name: null },
    ])
  })

  test('a transaction saves a list whose load waits for its end', async () => {
    const owners = new Collection(phone.session, Owner)
    // Replaces the query once: it saves the list in a transaction while the load is under way, and
    // then calls the real query, as the replacement is used up. If the save waited for the load,
    // neither would end.
    vi.spyOn(owners, 'execQuery').mockImplementationOnce(async (...asked) => {
      expect(await phone.database.transaction(() => owners.save())).toBe(true)
      return owners.execQuery(...asked)
    })
    await owners.load()
  })

  // The validation takes 20 milliseconds, so the second save arrives before the first has written
  // anything. It must already count as running then.
  test('the next save also waits while a validation asks somebody else', async () => {
    class Asking extends Owner {
      override onValidate(): Promise<void> {
        return new Promise((resolve) => setTimeout(resolve, 20))
      }
    }
    const owner = new Asking(phone.session, { Code: 'f' })
    owner.inserted = true
    expect(await Promise.all([owner.save(), owner.save()])).toEqual([true, true])
  })

  // The hook lets a turn pass before it saves, so the outer save is well under way. The inner one
  // gets false instead of waiting for ever, and the outer one still succeeds.
  test('a hook can’t wait for the save that waits for it', async () => {
    const answers: boolean[] = []
    class Eager extends Owner {
      override async onChange(): Promise<void> {
        await turnEnded()
        answers.push(await this.save())
      }
    }
    const owner = new Eager(phone.session, { Code: 'c' })
    owner.inserted = true
    expect([await owner.save(), answers]).toEqual([true, [false]])
  })

  // The second round brings a new object with the same key "u", which knows nothing of the stored
  // row. With `upsert` it takes the place of that row, and a single one remains.
  test('a list can replace the records that have the keys of its documents', async () => {
    const owners = new Collection(phone.session, Owner)
    for (const Name of ['Old', 'New']) {
      owners.clear()
      owners.add({ Code: 'u', Name })
      owners.upsert = true
      expect(await owners.save()).toBe(true)
    }
    expect(await phone.sql(`select Name from Owner where Code = 'u'`)).toEqual([{ Name: 'New' }])
  })

  // If the undone tag was given number 1, "other" gets 1 as well. The first tag must then drop its
  // old number and take 2 when it is saved again, and the copy takes 3. Hence the order "other",
  // "first", "other".
  test('a number that was given to an undone insert goes to the next one', async () => {
    const tag = (Text: string) => {
      const created = new Tag(phone.session, { Shop: crypto.randomUUID(), Text })
      created.inserted = true
      return created
    }
    const [tags, other] = [new Collection(phone.session, Tag), tag('other')]
    tags.add(tag('first'))
    tags.afterSave = () => Promise.reject(new Error('No receipt'))
    expect([await tags.save(), await other.save()]).toEqual([false, true])
    delete tags.afterSave
    const copy = other.duplicate()
    expect([await tags.save(), await copy.save()]).toEqual([true, true])
    const stored = await phone.sql('select Text from Tag order by Number')
    expect(stored.map(({ Text }) => Text)).toEqual(['other', 'first', 'other'])
  })
})

// The missing database is reported like any other failed save, with false and a text in the
// document. The caller needn't catch anything.
test('a document whose class has no database isn’t saved, and says so', async () => {
  const { session } = openSession()
  registerDocuments(session.application, [Owner])
  const owner = new Owner(session, { Code: 'a' })
  owner.inserted = true
  expect([await owner.save(), owner.rowError]).toEqual([false, 'Town.Owner has no database to save to'])
})

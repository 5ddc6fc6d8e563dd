/*
 * Checks how documents and collections are loaded, cached, searched and identified, by running
 * them against a database and looking at both the results and the SQL that was sent. One town with
 * its session and database serves all tests, and its tables are filled anew before each of them.
 * Where the number of questions matters, a test calls town.statements() first to empty the log and
 * again afterwards to see what has been added. Races are staged by leaving a load unawaited, or by
 * replacing load or execQuery with a version that the test controls.
 */
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { turnEnded } from '../../../common/turns'
import { clientRef, field, op, table } from '../../database/query'
import type { Session } from '../../session/session'
import { dataMapLists } from '../../values/runtime'
import { Collection } from '../collection'
import { Document } from '../document'
import { documentClass } from '../documentClass'
import { documentsOf } from '../documents'
import { defineSchema } from '../documentSchema'
import { Market, Owner, openTown, Shop } from '../../../test/support/town'
import type { Town } from '../../../test/support/town'

/**
 * Opened once, so whatever the session and the application hold, such as cached documents,
 * outlives a single test. Only the rows of three tables are reset in between.
 */
let town: Town
beforeAll(async () => {
  town = await openTown()
})
afterAll(() => town.close())

/**
 * The two keys differ in their last digit only, which lets a later test derive further keys from
 * PIA by replacing that digit.
 */
const [GINO, PIA] = ['0f0e0d0c-0000-4000-8000-000000000001', '0f0e0d0c-0000-4000-8000-000000000002']

beforeEach(async () => {
  for (const name of ['Shop', 'Tag', 'Owner']) await town.sql(`delete from "${name}"`)
  // The third code contains a comma and quotes, the characters that separate and enclose the parts
  // of an identity.
  await town.sql(`insert into "Owner" values ('g', 'Gino'), ('p', 'Pia'), ('a,"b"', 'Both')`)
  // Da Pia has neither owner nor rating, so that conditions on null and comparisons with a rating
  // tell the two shops apart.
  await town.sql(`insert into "Shop" ("Code", "Name", "Owner", "Rating") values
    ('${GINO}', 'Da Gino', 'g', 4), ('${PIA}', 'Da Pia', null, null)`)
  // The texts are inserted out of alphabetical order, so the order panini, pizza that is expected
  // later can't come from the insertion.
  await town.sql(
    `insert into "Tag" ("Shop", "Text") values ('${GINO}', 'pizza'), ('${GINO}', 'panini'), ('${PIA}', 'pane')`,
  )
  // Empties the log, so that a test counts its own statements only.
  town.statements()
})

describe('a document', () => {
  test('is found by its key, by its keys in order, and by other properties', async () => {
    for (const key of [GINO, [GINO], { Name: 'Da Gino' }, new Shop(town.session, { Code: GINO })])
      expect((await Shop.loadByKey(town.session, key))?.Name).toBe('Da Gino')
  })

  test('is not there for a key that nothing, or more than one, has', async () => {
    // Now both shops have the rating 4, so { Rating: 4 } fits two of them, as the empty object
    // does. An ambiguous key has to give null, not the first match.
    await town.sql(`update "Shop" set "Rating" = 4`)
    for (const key of [crypto.randomUUID(), { Rating: 4 }, {}, null])
      expect(await Shop.loadByKey(town.session, key)).toBeNull()
  })

  test('brings its children when they are asked for', async () => {
    const shop = await Shop.loadByKey(town.session, GINO)
    expect([shop?.tags.loaded, shop?.tags.length]).toEqual([false, 0])
    const warn = vi.spyOn(town.session.dttobj, 'addWarning')
    // This tag is never saved. Loading puts the stored tags in its place, so it has to be absent
    // from the list afterwards, and exactly one warning has to tell of the loss.
    shop!.tags.insert({ Text: 'pane' })
    await shop?.tags.load()
    expect([...shop!.tags].map(({ Text }) => Text)).toEqual(['panini', 'pizza'])
    expect(warn.mock.calls).toEqual([['', expect.stringMatching(/^Town.Shop.tags loses/)]])
    town.statements()
    // A list that is loaded already answers load() without the database. Only reload() asks again,
    // and then with the key that the shop has by that time.
    await shop?.tags.load()
    expect(town.statements()).toEqual([])
    shop!.Code = PIA
    await shop!.tags.reload()
    expect([...shop!.tags].map(({ Text }) => Text)).toEqual(['pane'])
  })

  test.each([Shop, Market])(
    'reads what belongs to a related document, and follows its key',
    async (Place) => {
      // Market is read with the same key from a table of its own, so that table needs a row for
      // this shop.
      await town.sql(`insert into "Market" values ('${GINO}', 3)`)
      const shop = (await Place.loadByKey(town.session, GINO))!
      // This first name comes with the shop itself, through the outer join of its load query. The
      // later ones are read from a separate owner document by updateRelatedProperties.
      expect(shop.OwnerName).toBe('Gino')
      shop.Owner = 'p'
      await shop.updateRelatedProperties()
      expect(shop.OwnerName).toBe('Pia')
      // No owner has this code, so the related document is not loaded and a blank one takes its
      // place. Its empty name replaces Pia, which would otherwise stay beside a key that it
      // doesn't belong to.
      shop.Owner = 'nobody'
      await shop.updateRelatedProperties()
      expect(shop.OwnerName).toBeNull()
      // Reading the owner is no change of the shop.
      expect([...(shop.originalValues?.keys() ?? [])]).toEqual(['Owner'])
    },
  )

  test('ignores the answer for a key that has changed again, and one that failed', async () => {
    const shop = (await Shop.loadByKey(town.session, GINO))!
    // One function for each call of load, in the order of the calls. The load it belongs to stays
    // open until the function is called, so the test decides which answer comes first.
    const answers: (() => Promise<unknown>)[] = []
    const load = vi.spyOn(Owner.prototype, 'load').mockImplementation(function (this: Owner, options) {
      return new Promise((resolve, reject) =>
        answers.push(async () => {
          // The real load is taken from Document.prototype, because Owner.prototype.load is the
          // replacement itself and would only queue another answer.
          if (this.Code === 'p') reject(new Error('Connection lost'))
          else resolve(await Document.prototype.load.call(this, options))
          // Lets the code that waits for this load take over the values, or drop them, before the
          // test looks at the shop.
          await turnEnded()
        }),
      )
    })
    // Each assignment starts a reading by itself. Nothing is awaited in between, so three loads
    // are open at once: 0 for the code with quotes, 1 for g and 2 for p.
    for (const owner of ['a,"b"', 'g', 'p']) shop.Owner = owner
    // The load for p fails while p is still the key. That ends in a warning, and the old name Gino
    // stays.
    await answers[2]!()
    expect(shop.OwnerName).toBe('Gino')
    // Starts load 3. Its answer gives Both. Answer 1 arrives after it, but was asked for with the
    // key g, which is no longer the current one, so it must not bring Gino back.
    shop.Owner = 'a,"b"'
    await answers[3]!()
    await answers[1]!()
    expect(shop.OwnerName).toBe('Both')
    load.mockRestore()
  })

  test('sees what its transaction has written', async () => {
    const [owner, shop] = [new Owner(town.session, { Code: 'n', Name: 'Nina' }), new Shop(town.session)]
    owner.inserted = true
    await town.database.transaction(async () => {
      await owner.save()
      // The assignment alone would read the owner outside the transaction, where the new row can't
      // be seen yet, and so blank the name. That reading is therefore put off until the
      // transaction ends.
      shop.Owner = 'n'
      await shop.updateRelatedProperties('Owner')
      // Gives a reading that started too early the time to do its damage, so that the next line
      // would notice it.
      await town.sql('select pg_sleep(0.05)')
      expect(shop.OwnerName).toBe('Nina')
    })
    // Now the postponed reading runs in the background. It has to find the committed row and leave
    // the name as it is.
    await town.sql('select pg_sleep(0.05)')
    expect(shop.OwnerName).toBe('Nina')
  })
})

describe('a collection', () => {
  test('has the documents like a template, null included', async () => {
    const load = async (template: object, useQBE = false) =>
      [...(await Shop.loadCollection(town.session, template as Shop, { useQBE, orderBy: 'Name' }))].map(
        ({ Name }) => Name,
      )
    expect(await load({})).toEqual(['Da Gino', 'Da Pia'])
    // A null in the template is a condition of its own and finds the shop without an owner,
    // whereas a property that is left out restricts nothing.
    expect(await load({ Owner: null })).toEqual(['Da Pia'])
    expect(await load({ Name: 'Da' })).toEqual([])
    // With useQBE the values are search expressions: Da fits the beginning of a name, and >3 fits
    // the 4 of Da Gino but not the null of Da Pia. Without it, Da has to be the whole name, and >3
    // is refused as a rating.
    expect(await load({ Name: 'Da', Rating: '>3' }, true)).toEqual(['Da Gino'])
    await expect(load({ Rating: '>3' })).rejects.toThrow("Shop.Rating can't have the value")
    expect(await Shop.loadByKey(town.session, { Name: 'Da Gino', Rating: '>5' })).toBeNull()
  })

  test('is narrowed or refused by its class', async () => {
    class Narrow extends Shop {
      /**
       * Runs on a document that carries the conditions of the load. What it assigns narrows the
       * result, and returning true calls the load off.
       */
      override beforeLoad(_collection: Collection): boolean {
        if (!this.Name) this.Owner = 'g'
        return this.Name === 'nothing'
      }
    }
    const shops = new Collection(town.session, Narrow)
    await shops.load()
    expect([...shops].map(({ Name }) => Name)).toEqual(['Da Gino'])
    shops.clearFilters()
    // The filter reaches beforeLoad as the name, which then returns true. The list ends up empty
    // without a single statement.
    shops.addFilter('Name', 'nothing', false, false)
    town.statements()
    await shops.reload()
    expect([shops.length, town.statements()]).toEqual([0, []])
  })

  test('leaves the one alone that it shows by the time its load ends', async () => {
    const [favourites, screen] = [new Collection(town.session, Shop), new Collection(town.session, Shop)]
    favourites.add({ Name: 'Da Nino' })
    const load = screen.load()
    // The load was started for the list that screen had before. Its two shops must not end up in
    // favourites, which screen shows when the answer arrives.
    screen.collection = favourites
    await load
    expect([favourites, screen].map((shops) => [...shops].map(({ Name }) => Name))).toEqual([
      ['Da Nino'],
      ['Da Nino'],
    ])
  })

  test.each(['criteria', 'filters'])(
    'keeps to its %s when another list that shows it asks for further pages',
    async (given) => {
      const [shops, screen] = [new Collection(town.session, Shop), new Collection(town.session, Shop)]
      const { offset: dataPagingMode } = dataMapLists.dataPagingModes
      // With one document to a page, a criterion that got lost would show at once: the next page
      // would bring Da Pia.
      for (const each of [shops, screen])
        Object.assign(each, { dataPagingMode, dataPageSize: 1, orderBy: 'Name' })
      if (given === 'filters') await shops.search('Gino')
      else await shops.load({ where: { column: 'Name', is: 'eq', value: 'Da Gino' } })
      screen.collection = shops
      await screen.loadPages(1, 2)
      expect([...screen].map(({ Name }) => Name)).toEqual(['Da Gino'])
    },
  )

  test('goes on by key in another list that shows it', async () => {
    // The keys end in 3 and 4, following the 1 and 2 of the shops that are there already.
    for (const [i, name] of ['Da Rita', 'Da Sara'].entries())
      await town.sql(`insert into "Shop" ("Code", "Name") values ('${PIA.slice(0, -1)}${i + 3}', '${name}')`)
    const [shops, screen] = [new Collection(town.session, Shop), new Collection(town.session, Shop)]
    const { keyset: dataPagingMode } = dataMapLists.dataPagingModes
    for (const each of [shops, screen])
      Object.assign(each, { dataPagingMode, dataPageSize: 1, orderBy: 'Name' })
    await shops.load()
    screen.collection = shops
    // Pages count from 0. The load above has read page 0, so pages 1 to 3 add the other three
    // shops.
    await screen.loadPages(1, 3)
    expect([...screen].map(({ Name }) => Name)).toEqual(['Da Gino', 'Da Pia', 'Da Rita', 'Da Sara'])
  })

  test('keeps to its criteria when a list asks for the first page after a load that has failed', async () => {
    const shops = new Collection(town.session, Shop)
    const { offset: dataPagingMode } = dataMapLists.dataPagingModes
    await Object.assign(shops, { dataPagingMode }).load({
      where: { column: 'Name', is: 'eq', value: 'Da Gino' },
    })
    // Only the next query fails. The one for loadNextPage reaches the database again and must
    // still carry the condition on the name, though the reload in between came to nothing.
    vi.spyOn(shops, 'execQuery').mockRejectedValueOnce(new Error('no network'))
    await expect(shops.reload()).rejects.toThrow('no network')
    await shops.loadNextPage()
    expect([...shops].map(({ Name }) => Name)).toEqual(['Da Gino'])
  })

  test('has a document once whose new name belongs to a later page, also when its class has worked something out', async () => {
    class Near extends Shop {
      override afterLoad(): void {
        this.Distance = 5
      }
    }
    const shops = new Collection(town.session, Near)
    const { offset: dataPagingMode } = dataMapLists.dataPagingModes
    await Object.assign(shops, { dataPagingMode, dataPageSize: 1, orderBy: 'Name' }).load()
    // Once saved, the order in the database is Da Pia, Da Zia. The row at offset 1 is then the
    // shop that the list already has, while Da Pia has moved to offset 0, which was read before.
    // The list must neither repeat the one nor skip the other.
    shops.rows[0]!.Name = 'Da Zia'
    expect(await shops.save()).toBe(true)
    while ((await shops.loadNextPage()) > 0);
    expect([...shops].map(({ Name }) => Name)).toEqual(['Da Zia', 'Da Pia'])
  })

  test('misses no document when another one is deleted while a page is read', async () => {
    const shops = new Collection(town.session, Shop)
    const { offset: dataPagingMode } = dataMapLists.dataPagingModes
    await Object.assign(shops, { dataPagingMode, dataPageSize: 1, orderBy: 'Name' }).load()
    // The deletion happens after the offset of the next page was worked out and before its query
    // runs. Da Pia moves from offset 1 to 0, so this query alone would miss it. The inner call
    // reaches the real method, as the replacement serves one call only.
    vi.spyOn(shops, 'execQuery').mockImplementationOnce(async (...asked) => {
      shops.rows[0]!.deleted = true
      await shops.save()
      return shops.execQuery(...asked)
    })
    while ((await shops.loadNextPage()) > 0);
    expect([...shops].map(({ Name }) => Name)).toEqual(['Da Pia'])
  })

  test.each([{}, { dataPagingMode: dataMapLists.dataPagingModes.offset }])(
    'stores what somebody adds while it is being loaded: %o',
    async (options) => {
      const shops = Object.assign(new Collection(town.session, Shop), options)
      const loaded = shops.load()
      // Inserted while the answer is still on its way. The arriving documents must not push the
      // new one out, or save() would have nothing to store.
      shops.insert({ Name: 'Da Zia' })
      await loaded
      expect(await shops.save()).toBe(true)
      expect(await town.sql(`select * from "Shop" where "Name" = 'Da Zia'`)).toHaveLength(1)
    },
  )

  test('has each document once when it shows another list anew while that is loaded, and loads it again', async () => {
    const [shops, screen] = [new Collection(town.session, Shop), new Collection(town.session, Shop)]
    screen.collection = shops
    const first = screen.load()
    // Taking the list away and giving it back leaves the first load running beside the reload. If
    // both added their documents, the list would have four instead of two.
    screen.collection = undefined
    screen.collection = shops
    await Promise.all([first, screen.reload()])
    expect(screen.length).toBe(2)
  })

  test('brings the children of all its documents, and fails with them', async () => {
    const shops = await Shop.loadCollection(town.session, {}, { childLevel: 1 })
    // Da Gino has two tags and Da Pia one. The order of the shops is not set here, so it is enough
    // that a 2 is among the counts.
    expect([...shops].map(({ tags }) => tags.length)).toContain(2)

    class Failing extends Shop {
      override afterLoad(): Promise<void> {
        return Promise.reject(new Error(`No picture of ${this.Name}`))
      }
    }
    const failing = new Collection(town.session, Failing)
    await expect(failing.load()).rejects.toThrow('No picture of Da')
    expect(failing.loaded).toBe(false)
  })
})

describe('identities', () => {
  // Codes such as null and 12 must come back as text, not as a missing value or a number.
  test.each(['a,"b"', ',', '"', '', 'null', '12'])('keep the text %j', async (code) => {
    const owner = new Owner(town.session, { Code: code })
    expect(Document.parseDNA(owner.getDNA())).toEqual({ className: 'Town.Owner', pks: [code] })
  })

  test('name documents', async () => {
    // Quotes decide the type: 12 without them is a number, and nothing between two commas is null.
    // In the class name the dollar sign turns into a dot, and the part before the last dot falls
    // away.
    expect(Document.parseDNA('"lib.A$B",12,,2024-02-29')).toEqual({
      className: 'A.B',
      pks: [12, null, '2024-02-29'],
    })
    // Within a quoted part, a doubled quote stands for a single one, so this key is the code
    // a,"b".
    const owner = await Document.loadByDNA(town.session, '"Town$Owner","a,""b"""')
    expect([owner.loaded, owner.getColumn('Name')]).toEqual([true, 'Both'])
    await expect(Document.loadByDNA(town.session, '"Town$Nobody",1')).rejects.toThrow(
      'class Town.Nobody not found',
    )
    await expect(Document.loadByDNA(town.session, '"Collection",1')).rejects.toThrow('classCastException')
  })
})

describe('the cache', () => {
  // Documents stay in it for two seconds only, and a busy machine may take longer for a test.
  beforeEach(() => void vi.spyOn(performance, 'now').mockReturnValue(performance.now()))
  // Sets the clock going again, which would otherwise stand still for the tests that follow.
  afterEach(() => void vi.restoreAllMocks())

  // Makes a new document each time, so that only the cache, and not the object, can spare a
  // question to the database.
  const load = async (code: string) => {
    const owner = new Owner(town.session, { Code: code })
    await owner.load({ cache: true })
    return owner
  }

  test('asks the database once, also for several at a time', async () => {
    // A code that no other test uses, so it can't be in the cache yet. The three loads start
    // together and have to share one statement.
    await town.sql(`insert into "Owner" values ('new', 'Neri')`)
    const owners = await Promise.all([load('new'), load('new'), load('new')])
    expect([owners.map(({ Name }) => Name), town.statements().length]).toEqual([['Neri', 'Neri', 'Neri'], 1])
    expect((await load('new')).Name).toBe('Neri')
    expect(town.statements()).toEqual([])
  })

  test('keeps apart what depends on the user', async () => {
    const schema = defineSchema({
      name: 'Town.Mine',
      model: 'Town',
      table: 'Owner',
      properties: { Code: { type: 'vc', key: true }, Name: { type: 'vc' } },
      // Given with the definition, this query is used in place of the one built from the
      // properties. Its reference to a value of the session makes the class personal, so sessions
      // must not share its cached documents.
      query: () => ({
        dm: 'Town',
        type: 's',
        select: [field('Code'), field('Name')],
        from: [table('Owner')],
        where: [op('=', field('Code'), clientRef('app.langCode'))],
      }),
    })
    const Mine = documentClass(schema)
    const loadFor = async (session: Session) => {
      const mine = new Mine(session, { Code: 'g' })
      await mine.load({ cache: true })
      return mine.loaded
    }
    // The second session has the same database but another language code, so its query finds
    // nothing. Were the cache shared, it would receive the document g of the first session and
    // count as loaded.
    const other = town.application.createSession('other')
    other.defaultInstance.set('Town', town.database)
    town.session.langCode = 'g'
    expect([await loadFor(town.session), await loadFor(other)]).toEqual([true, false])
  })

  test('forgets what was saved', async () => {
    const owner = await load('p')
    owner.Name = 'Pia Rossi'
    // The clock stands still in these tests, so the old entry can't have expired by itself. Saving
    // has to remove it.
    await owner.save()
    expect((await load('p')).Name).toBe('Pia Rossi')
  })

  test('hears of what others have changed', async () => {
    await town.sql(`insert into "Owner" values ('m', 'Mia')`)
    await load('m')
    // Plain SQL passes the documents by, so nothing tells the cache of this change. It shows only
    // once the entry has outlived its two seconds.
    await town.sql(`update "Owner" set "Name" = 'Mia Neri' where "Code" = 'm'`)
    // The clock is already replaced, so this adds three seconds to the frozen time.
    vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 3000)
    expect((await load('m')).Name).toBe('Mia Neri')
  })

  test('keeps those used last', async () => {
    const cache = documentsOf(town.application).getCache(Shop.schema, town.session, false)
    for (let i = 0; i < 1099; i++) cache.add(`${i}`, 'text')
    // Reading counts as use and moves the oldest entry to the end of the queue. With 1100 entries
    // the cache drops the 200 unused for longest, 1 to 200, and keeps 0 and 201 to 1099, which
    // makes 900.
    cache.get('0')
    cache.add('1099', 'text')
    await turnEnded()
    expect(['0', '1', '200', '201', '1099'].map((id) => cache.get(id) !== undefined)).toEqual([
      true,
      false,
      false,
      true,
      true,
    ])
  })
})

describe('a search', () => {
  const names = (shops: Collection<Shop>) => [...shops].map(({ Name }) => Name)

  test('through a list that shows another one changes both, and the class may find the documents itself', async () => {
    const shops = await new Collection(town.session, Shop).load()
    const shown = new Collection(town.session, Shop)
    // Both variables now stand for the same documents, so a search through the one narrows the
    // other as well.
    shown.collection = shops
    await shown.search('pi')
    expect([names(shops), names(shown)]).toEqual([['Da Pia'], ['Da Pia']])

    class Guide extends Shop {
      /**
       * The collection returned here becomes the result. Its only shop is not in the database,
       * which proves where it came from.
       */
      override onSearch(text: string): Collection<Shop> {
        const found = new Collection(town.session, Shop)
        found.add({ Code: crypto.randomUUID(), Name: `only ${text}` })
        return found
      }
    }
    const guide = new Collection(town.session, Guide)
    await guide.search('Da')
    expect(names(guide)).toEqual(['only Da'])
  })

  test('among documents without a declared class takes that of the first', async () => {
    // No class is given, so find() has to learn from the first document which properties the
    // template can name.
    const shops = new Collection<Shop>(town.session)
    for (const Name of ['Da Gino', 'Da Pia']) shops.add(new Shop(town.session, { Name }))
    expect(shops.find({ Name: 'Da Pia' }).map(({ Name }) => Name)).toEqual(['Da Pia'])
  })
})

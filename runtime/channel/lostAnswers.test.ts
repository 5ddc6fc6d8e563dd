// A phone saves while its connection breaks and answers get lost. Each save and its hooks must be done exactly once.
// Afterwards phone and database must have the same documents.

import pg from 'pg'
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest'
import { linkPhoneAndCloud } from '../../test/support/phoneAndCloud'
import type { PhoneAndCloud } from '../../test/support/phoneAndCloud'
import { createTestDatabase } from '../../test/support/postgres'
import type { TestDatabase } from '../../test/support/postgres'
import { Owner, Shop, Tag, townModel } from '../../test/support/town'
import type { Application } from '../application/application'
import { createIfMissing } from '../database/ownTable'
import { PostgresPools } from '../database/postgres/pools'
import { postgresClass } from '../database/postgres/postgres'
import { cloudPart, onCloud, readOnCloud, registerCloudParts } from '../documents/cloudPart'
import { Collection } from '../documents/collection'
import { registerDocuments } from '../documents/documentClass'
import { LIMIT_TABLE, mayUse } from './cloud/limits'
import { claimIdentity } from './joinCloud'
import { autoConnectTypes } from './types'

/**
 * Each test links a phone's session to the cloud's over a real PostgreSQL database and disturbs
 * the link with `deaf`, `silent` and `cut()`. The cloud's save hook writes one row to `mail` for
 * each change of a shop, so the rows there tell how often a save took effect, while "Shop" and
 * "Tag" tell what is stored. `slowness`, `failure` and `change` steer that hook from within a
 * test. They are shared by the whole file, so `beforeEach` sets them back and empties the tables.
 */
const pools = new PostgresPools()
const TownPostgres = postgresClass(pools)
class Town extends TownPostgres {
  override schema = townModel
}

/**
 * `sql` is a client of its own beside `pools`, so the tests look at what is really committed and
 * not at what a session believes.
 */
let server: TestDatabase
let sql: pg.Client
/** How long a hook of the cloud takes, in milliseconds, and whether it fails in the end. */
let slowness = 0
/**
 * Asked anew in each `afterSave`, when the mail row has already been written, so a failure must
 * undo that row too.
 */
let failure = (): boolean => false
/** What a hook of the cloud does to a shop. */
let change = (_shop: Shop): unknown => undefined

beforeAll(async () => {
  server = await createTestDatabase()
  const database = new Town()
  database.setOptions(server.url)
  await database.updateSchema()
  sql = new pg.Client(server.url)
  await sql.connect()
  await sql.query('create table mail (text text)')
  // The `truncate` in `beforeEach` also names `z_limit`, and PostgreSQL refuses the whole
  // statement if one of its tables doesn't exist.
  await createIfMissing(database, LIMIT_TABLE)
})

// Connections are closed first, because PostgreSQL doesn't normally drop a database to which
// somebody is still connected.
afterAll(async () => {
  await sql.end()
  await pools.end()
  await server.drop()
})

beforeEach(async () => {
  slowness = 0
  failure = () => false
  change = () => undefined
  await sql.query('truncate "Market", "Shop", "Tag", mail, z_limit')
})

const pause = (time: number) => new Promise((resolve) => setTimeout(resolve, time))

/**
 * Both sides run this. An offline application, that of the phone, stops after the document
 * classes; rights, hooks and the database belong to the cloud alone.
 */
function register(application: Application): void {
  application.logWriter = () => undefined
  registerDocuments(application, [Owner, Shop, Tag])
  if (application.isOffline()) return
  application.remoteDBurls = { Town: server.url }
  application.classes.register('Town', Town)
  const everything = { rows: 'everybody', columns: 'all' } as const
  const rights = { load: 'everybody', insert: everything, update: everything, delete: 'everybody' } as const
  const shops = cloudPart(Shop, {
    ...rights,
    // Writes the mail first, then lets the test interfere through `change`, then dawdles. A cut
    // during the pause thus hits a save that already has something to lose. Deleting a shop called
    // ada writes 'without ada'.
    async onSave(shop, phase) {
      if (phase === 'afterSave' && failure()) throw new Error('No mail today')
      if (phase !== 'beforeSave' || !shop.isModified(0)) return
      const text = `${shop.deleted ? 'without ' : ''}${shop.Name}`
      // Goes through the shop's own `dataStore` and not through `sql`, so that the row shares the
      // fate of the save. The random programs below rely on it: they let saves fail after this
      // point and still expect each text only once.
      await shop.dataStore!.executeSQL('insert into mail values ($1)', false, [text])
      await change(shop)
      await pause(slowness)
    },
  })
  // `count` only reads and `change` writes, which is the difference that the test of lost
  // connections needs. `change` uses `sql`, so its row stays whatever becomes of the answer.
  const call = {
    count: { by: 'everybody', run: async () => (await names()).length },
    change: { by: 'everybody', run: () => sql.query("insert into mail values ('changed')").then(() => 1) },
  } as const
  registerCloudParts(application, [cloudPart(Tag, rights), { ...shops, call }])
}

/**
 * Sets by hand only a part of what `joinCloud` sets: there is no claim and no timeout, so tests
 * choose `commandTimeout` themselves. `processes` is the number of cloud processes that may get a
 * connection.
 */
async function connect(processes = 1): Promise<PhoneAndCloud> {
  const link = linkPhoneAndCloud({ register, processes })
  const sync = link.phone.sync!
  link.phone.asksCloud = true
  sync.autoConnect = autoConnectTypes.alwaysConnected
  sync.enabled = true
  // The phone is to be always connected, so it is switched off when its test ends, or it would
  // keep connecting during the next ones.
  onTestFinished(() => void (sync.enabled = false))
  expect(await sync.connect()).toBe(true)
  return link
}

function newShop({ phone }: PhoneAndCloud, Name: string): Shop {
  const shop = new Shop(phone, { Code: crypto.randomUUID().toUpperCase(), Name })
  shop.inserted = true
  return shop
}

/**
 * The queries name no order and hooks may run side by side, so the texts are sorted here and
 * expected lists must be written in sorted order. Duplicates are kept, since they show that
 * something was done twice.
 */
const texts = async (query: string): Promise<string[]> =>
  (await sql.query<{ text: string }>(query)).rows.map(({ text }) => text).toSorted()
const names = () => texts('select "Name" as text from "Shop"')
const tags = () => texts('select "Text" as text from "Tag"')
const mails = () => texts('select text from mail')

/** The cloud stores the documents, but the phone gets no answer. */
async function saveUnheard(link: PhoneAndCloud, subject: Shop | Collection<Shop>): Promise<void> {
  // The phone gives up after 100 ms. The cloud may still be at work when this function returns, so
  // a test that needs the stored state has to poll for it.
  link.phone.sync!.DO.commandTimeout = 100
  link.deaf = true
  expect(await subject.save()).toBe(false)
  link.deaf = false
  link.phone.sync!.DO.commandTimeout = 30_000
}

test('a new document that is deleted after its save went unanswered leaves the database', async () => {
  const link = await connect()
  const shop = newShop(link, 'unwanted')
  await saveUnheard(link, shop)
  await expect.poll(names).toEqual(['unwanted'])
  // For all the phone knows, the shop was never stored. If it therefore just forgot the shop
  // instead of sending the deletion, 'unwanted' would stay in the database.
  shop.deleted = true
  expect([await shop.save(), await names()]).toEqual([true, []])
})

test('so does what is taken out of one, also in a list', async () => {
  const link = await connect()
  const shops = new Collection<Shop>(link.phone, Shop)
  const [gone, kept] = [newShop(link, 'gone'), newShop(link, 'kept')]
  for (const shop of [gone, kept]) shops.add(shop)
  const lines = ['bread', 'wine', 'milk'].map((Text) => kept.tags.insert({ Text }))
  await saveUnheard(link, shops)
  gone.deleted = true
  // One line is marked as deleted and the next is taken out of the list, so nothing on the phone's
  // list names it any more. Both must leave the database, and only 'milk' remains.
  lines[0]!.deleted = true
  kept.tags.remove(lines[1])
  kept.Name = 'renamed'
  expect(await shops.save()).toBe(true)
  expect([await names(), await tags()]).toEqual([['renamed'], ['milk']])
  // The unheard save leaves the mails 'gone' and 'kept', the second one 'renamed' and 'without
  // gone'. A repeated first save would show as a second 'gone' or 'kept'.
  expect([[...shops].some((shop) => shop.isModified()), await mails()]).toEqual([
    false,
    ['gone', 'kept', 'renamed', 'without gone'],
  ])
})

test('a picture of somebody who has signed in counts little of what he may save in an hour', async () => {
  const link = await connect()
  link.cloud.userOf = () => 'ada'
  const session = link.cloudSession()
  const limit = { id: 'saves of ada', most: 5000 }
  // Uses up 4900 of 5000, so the save below passes only if its picture of 700,000 bytes costs no
  // more than the 100 that are left. The id must be the one under which the cloud counts, or the
  // test proves nothing.
  expect(await mayUse(session, new Town(session), [limit], { amount: 4900 })).toBe(true)
  const shop = newShop(link, 'with a picture')
  shop.Logo = new Uint8Array(700_000)
  expect(await shop.save()).toBe(true)
})

test('a picture that the cloud keeps as it was sent doesn’t come back with the answer', async () => {
  const link = await connect()
  change = (shop) => (shop.Owner = 'The cloud’s own text'.repeat(100))
  const Logo = Uint8Array.from({ length: 100_000 }, (_, i) => i % 251)
  const shop = newShop(link, 'with a picture')
  shop.Logo = Logo
  await saveUnheard(link, shop)
  await expect.poll(names).toEqual(['with a picture'])
  shop.Name = 'renamed'
  expect(await shop.save()).toBe(true)
  expect([shop.Owner!.length, shop.Logo]).toEqual([2000, Logo])
  // As base64 the picture would take 133,336 characters, while the cloud's own `Owner` has 20 ×
  // 100 = 2000. The bound of 5000 leaves room for the text but not for the picture. `beforeEach`
  // doesn't empty `z_request`, so answers of earlier tests are measured as well.
  const { rows } = await sql.query('select max(length(answer::text)) as most from z_request')
  expect(rows[0].most).toBeLessThan(5000)
})

test('so does one that another tab with an older version of the app has sent as well, but that gets all of it', async () => {
  const { phone } = await connect()
  const [Name, Logo] = ['x'.repeat(2000), `data:application/octet-stream;base64,${'AAAA'.repeat(500)}`]
  const doc = {
    '@s.type': 'Town.Shop',
    '@s.inserted': true,
    Code: crypto.randomUUID().toUpperCase(),
    Name,
    Logo,
  }
  // Sent directly and with a fixed `key`, so that the second command counts as a repetition of the
  // first. With `isBrief` the answer has a mark in place of the long text that the sender already
  // has; without it the same request must be answered in full.
  const command = { id: 'remoteSave', doc, key: 'k'.repeat(24) }
  const { DO } = phone.sync!
  expect(await DO.sendCommand({ ...command, isBrief: true })).toMatchObject({ Name: { '@sent': 0 } })
  expect(await DO.sendCommand(command)).toMatchObject({ Name, Logo })
})

test('a large picture can take the place of another one, and go again', async () => {
  const link = await connect()
  const shop = newShop(link, 'with a picture')
  const stored = (): Promise<string[]> =>
    texts(`select coalesce(length("Logo"), 0)::text as text from "Shop"`)
  for (const length of [600_000, 700_000]) {
    // `fill` keeps only the lowest eight bits, so the bytes are 192 for 600,000 and 96 for
    // 700,000. The two pictures differ in content as well as in length.
    shop.Logo = new Uint8Array(length).fill(length)
    expect([await shop.save(), await stored()]).toEqual([true, [String(length)]])
  }
  shop.Logo = null
  expect([await shop.save(), await stored()]).toEqual([true, ['0']])
})

test('what somebody adds and deletes while a save is refused is neither lost nor taken for something else', async () => {
  const link = await connect()
  const shop = newShop(link, 'refused')
  const [bread, wine] = ['bread', 'wine'].map((Text) => shop.tags.insert({ Text }))
  slowness = 100
  failure = () => true
  const saved = shop.save()
  // Lets the save get under way before the user goes on, so that the following changes aren't part
  // of what was sent.
  await pause(0)
  bread!.deleted = true
  shop.tags.insert({ Text: 'milk' })
  expect(await saved).toBe(false)
  expect([...shop.tags].map(({ Text, deleted }) => [Text, deleted])).toEqual([
    ['bread', true],
    ['wine', false],
    ['milk', false],
  ])
  // Compares the object itself and not its values: whoever holds `wine` must still hold the line
  // that the list shows and saves.
  expect(shop.tags.rows[1]).toBe(wine)
  failure = () => false
  expect([await shop.save(), await tags()]).toEqual([true, ['milk', 'wine']])
})

test('what somebody changes while the cloud takes out and adds lines stays with its line', async () => {
  const link = await connect()
  const shop = newShop(link, 'new')
  const [, wine, milk] = ['bread', 'wine', 'milk'].map((Text) => shop.tags.insert({ Text }))
  slowness = 100
  // The phone sends bread, wine and milk, and gets back wine, milk and gift. Lines matched by
  // their position would put the wine's values on the bread and the gift's on the milk.
  change = ({ tags: lines }) => {
    lines.remove(lines.rows[0])
    lines.insert({ Text: 'gift' })
  }
  const saved = shop.save()
  await pause(0)
  wine!.Text = 'red wine'
  expect([await saved, milk!.Text, milk!.inserted]).toEqual([true, 'milk', false])
  // Without this the next save would take out the first line again and add another gift.
  change = () => undefined
  expect([await shop.save(), await tags()]).toEqual([true, ['gift', 'milk', 'red wine']])
})

test('whoever changes a list’s document back while the cloud makes something else of it still has a change', async () => {
  const link = await connect()
  const shops = new Collection<Shop>(link.phone, Shop)
  const shop = newShop(link, 'new')
  shops.add(shop)
  slowness = 100
  change = (sent) => (sent.Name = 'NEW')
  const saved = shops.save()
  await pause(0)
  // The name ends up equal to what was sent, but the database now has 'NEW'. A phone that compared
  // only with what it had sent would see no change, and 'new' would never be stored.
  for (const name of ['other', 'new']) shop.Name = name
  expect([await saved, shop.Name]).toEqual([true, 'new'])
  change = () => undefined
  expect([await shops.save(), await names()]).toEqual([true, ['new']])
})

test('a save that is cut while it runs is done once, whichever process gets the repetition', async () => {
  const link = await connect(3)
  const shop = newShop(link, 'new')
  slowness = 200
  for (const name of ['new', 'changed', 'changed again']) {
    shop.Name = name
    const saved = shop.save()
    // Cuts after about 50, 100 and 150 ms, all while the hook pauses for 200 ms. With three
    // processes a repetition can reach one that knows nothing of the running save, yet each name
    // must get just one mail.
    for (let i = 0; i < 3; i++) {
      await pause(50)
      link.cut()
    }
    expect(await saved).toBe(true)
    expect(shop.isModified()).toBe(false)
  }
  expect(await names()).toEqual(['changed again'])
  expect(await mails()).toEqual(['changed', 'changed again', 'new'])
})

test('a connection that is lost takes nothing with it that only reads, and has nothing else done twice', async () => {
  const link = await connect()
  const shop = newShop(link, 'found')
  await shop.save()
  // Tells the phone that `count` only reads, so it may ask again after a cut, while `change` must
  // be reported as interrupted, since nobody knows whether it was done. `Shop` itself is changed,
  // so this lasts for the tests that follow.
  Object.assign(Shop, { cloud: { count: readOnCloud(), change: onCloud() } })
  const loseAnswer = async <T>(start: () => Promise<T>): Promise<T> => {
    link.traffic.length = 0
    link.deaf = true
    const work = start()
    await expect.poll(() => link.traffic).toContain('< msg')
    // The cloud has answered and the phone hasn't heard it. It must hear again before the cut, or
    // the answer to a repetition would be lost too.
    link.deaf = false
    link.cut()
    return work
  }
  expect(await loseAnswer(() => Shop.loadCollection(link.phone, {}))).toHaveLength(1)
  expect(await loseAnswer(() => Shop.rfc(link.phone, 'count'))).toBe(1)
  const change = (): Promise<string> => Shop.rfc<string>(link.phone, 'change').catch(String)
  expect(await loseAnswer(change)).toContain('interrupted')
  expect(await mails()).toEqual(['changed', 'found'])
})

test('a save whose answer is lost is not made again as that of the next user, and counts as stored', async () => {
  const link = await connect()
  const { phone, cloud } = link
  cloud.identify = async (session, claim) => {
    session.visitor = claim
  }
  const tag = new Tag(phone, { Shop: crypto.randomUUID(), Text: 'bread' })
  tag.inserted = true
  link.deaf = true
  const saved = tag.save()
  await expect.poll(tags).toEqual(['bread'])
  // Nobody leaves here, so `claimIdentity` only changes what the next connection will say, and the
  // `cut` below brings that connection about. The waiting save must then end as failed instead of
  // being sent in the name of bea. Saving the tag again succeeds without a second 'bread'.
  claimIdentity(phone, { user: 'bea' })
  link.deaf = false
  link.cut()
  expect([await saved, await tag.save(), await tags()]).toEqual([false, true, ['bread']])
})

test('a save that takes longer than a command may ends all the same', async () => {
  const link = await connect()
  link.phone.sync!.DO.commandTimeout = 3000
  // The hook takes a second longer than a command may. One mail shows that the phone's patience
  // didn't cost a second run.
  slowness = 4000
  const shop = newShop(link, 'slow')
  expect([await shop.save(), await names(), await mails()]).toEqual([true, ['slow'], ['slow']])
})

test('a save that takes that long and fails is tried once more, and not for ever', async () => {
  const link = await connect()
  link.phone.sync!.DO.commandTimeout = 1000
  slowness = 1500
  let tries = 0
  // This is always true; what matters is that `tries` counts how often the hook got to its end.
  // Two means the first attempt and one repetition.
  failure = () => tries++ < Infinity
  expect([await newShop(link, 'slow').save(), tries, await names()]).toEqual([false, 2, []])
})

test('a save ends soon in a network that has fallen silent, and is done once when that is back', async () => {
  const link = await connect()
  const { DO } = link.phone.sync!
  const shop = newShop(link, 'held up')
  DO.commandTimeout = 200
  link.deaf = true
  const saved = shop.save()
  await expect.poll(names).toEqual(['held up'])
  // Silence comes before the cut, so that the phone's next attempt to connect already meets it and
  // the save has to end by its timeout.
  link.silent = true
  link.cut()
  expect(await saved).toBe(false)
  link.silent = link.deaf = false
  link.cut()
  DO.commandTimeout = 30_000
  expect([await shop.save(), await names(), await mails()]).toEqual([true, ['held up'], ['held up']])
})

test.each(['alone', 'in lists'])('saves that wait for each other are all done, %s', async (how) => {
  const links = [await connect(), await connect()]
  // `waiting` goes from 2 to 0 when both hooks hold their first lock. One holds bread and wants
  // wine, the other the reverse, so PostgreSQL has to break off one of them, and that save must be
  // repeated. The repetition counts on below 0 and finds `bothHold` already fulfilled, so it
  // doesn't wait for a partner.
  let [waiting, meet] = [2, (): void => undefined]
  const bothHold = new Promise<void>((done) => (meet = done))
  change = async ({ dataStore, Name }) => {
    const stocks = ['bread', 'wine']
    for (const stock of Name === 'one' ? stocks : stocks.toReversed()) {
      await (dataStore as Town).lock(stock)
      if (--waiting === 0) meet()
      await bothHold
    }
  }
  const saves = ['one', 'other'].map((name, i) => {
    const shop = newShop(links[i]!, name)
    if (how === 'alone') return shop.save()
    const shops = new Collection<Shop>(links[i]!.phone, Shop)
    shops.add(shop)
    return shops.save()
  })
  expect(await Promise.all(saves)).toEqual([true, true])
  expect([await names(), await mails()]).toEqual([
    ['one', 'other'],
    ['one', 'other'],
  ])
})

test.each(['alone', 'in lists'])(
  'hooks run only for the first of two who delete a record at once, %s',
  async (how) => {
    const links = [await connect(), await connect()]
    expect(await newShop(links[0]!, 'ada').save()).toBe(true)
    const lists = await Promise.all(links.map(({ phone }) => Shop.loadCollection(phone, {})))
    let [waiting, meet] = [2, (): void => undefined]
    const bothFound = new Promise<void>((done) => (meet = done))
    // Set only after ada has been stored, as that save would wait for a partner in vain. When the
    // two hooks meet, both have written 'without ada'. The save that then finds the record gone
    // must take its own row back, but still counts as successful.
    change = async () => {
      if (--waiting === 0) meet()
      await bothFound
    }
    const saves = lists.map((list) => {
      const [shop] = list
      shop!.deleted = true
      return how === 'alone' ? shop!.save() : list.save()
    })
    expect(await Promise.all(saves)).toEqual([true, true])
    expect([await names(), await mails()]).toEqual([[], ['ada', 'without ada']])
  },
)

test('a save may name what it deletes twice, or delete it together with another record', async () => {
  const link = await connect()
  const stored = ['ada', 'bea'].map((name) => newShop(link, name))
  for (const shop of stored) expect(await shop.save()).toBe(true)
  // The row of bea is gone before the save comes to delete it. Here the save has done this itself,
  // unlike a stranger in the test above, so 'without bea' stays. The clone makes ada appear twice
  // in the list, which must still give one mail.
  change = ({ dataStore }) => dataStore!.executeSQL(`delete from "Shop" where "Name" = 'bea'`, false)
  const shops = new Collection<Shop>(link.phone, Shop)
  for (const shop of [stored[0]!.clone(), ...stored]) shops.add(shop).deleted = true
  expect([await shops.save(), await names()]).toEqual([true, []])
  expect(await mails()).toEqual(['ada', 'bea', 'without ada', 'without bea'])
})

test('a save whose repetition fails may be stored, and is done once all the same', async () => {
  const link = await connect()
  let [asked, isOutOfOrder] = [0, true]
  link.cloud.confirmIdentity = async () => {
    // The first request passes and its repetition after the cut is refused. That refusal says
    // nothing about the first one, which has been stored, so the next save must not write a second
    // mail.
    if (++asked > 1 && isOutOfOrder) throw new Error('out of order')
  }
  const shop = newShop(link, 'unheard')
  link.deaf = true
  link.traffic.length = 0
  const saved = shop.save()
  await expect.poll(() => link.traffic).toContain('< msg')
  link.deaf = false
  link.cut()
  expect(await saved).toBe(false)
  isOutOfOrder = false
  expect(shop.getDocErrors()).toContain('out of order')
  expect([await shop.save(), await names(), await mails()]).toEqual([true, ['unheard'], ['unheard']])
})

// Runs the seeds 1 to 12 unless told otherwise. `SEED=7 PROGRAMS=1` repeats the seventh program
// alone, though the timing of the network and the database may still differ.
test.each(
  Array.from({ length: Number(process.env.PROGRAMS ?? 12) }, (_, i) => i + Number(process.env.SEED ?? 1)),
)('after any program of changes, saves, cuts and failures phone and database agree: %i', async (seed) => {
  const random = randomNumbers(seed)
  const chance = (share: number): boolean => random() < share
  const some = <T>(items: readonly T[]): T | undefined => items[Math.floor(random() * items.length)]
  const link = await connect(2)
  const { DO } = link.phone.sync!
  const shops = new Collection<Shop>(link.phone, Shop)
  const saves: Promise<unknown>[] = []
  const living = (): Shop[] => [...shops].filter(({ deleted }) => !deleted)
  const linesOf = (shop?: Shop): Tag[] => [...(shop?.tags ?? [])].filter(({ deleted }) => !deleted)
  let count = 0
  // No text is given twice within a program, so a text that turns up twice in `mail` can only come
  // from a hook that took effect twice.
  const fresh = (): string => `${seed}-${++count}`
  /** The lines that the user wants in the end. */
  const wanted = new Set<unknown>()
  const typed = (): string => {
    const text = fresh()
    wanted.add(text)
    return text
  }
  // Forgets the old text before a step changes or deletes the line. Without a line it returns
  // undefined, and the `?.` after it then skips the arguments too, so `typed()` isn't called and
  // `wanted` gets no text that no line has.
  const drop = (line?: Tag): Tag | undefined => {
    wanted.delete(line?.Text)
    return line
  }
  const steps: [number, () => unknown][] = [
    [3, () => shops.add(newShop(link, fresh()))],
    [4, () => some(living())?.tags.insert({ Text: typed() })],
    [3, () => Object.assign(some(living()) ?? {}, { Name: fresh() })],
    [3, () => drop(some(linesOf(some(living()))))?.setValue('Text', typed())],
    [2, () => drop(some(linesOf(some(living()))))?.setDeleted(true)],
    [
      1,
      () => {
        const shop = some(living())
        linesOf(shop).forEach(drop)
        shop?.setDeleted(true)
      },
    ],
    [4, () => saves.push(shops.save())],
    [3, () => saves.push(some(living())?.save() ?? Promise.resolve())],
    [3, () => link.cut()],
    [2, () => (link.deaf = !link.deaf)],
    [8, () => pause(random() * 60)],
  ]
  const weighted = steps.flatMap(([weight, step]) => Array.from({ length: weight }, () => step))
  slowness = 20
  DO.commandTimeout = 150
  failure = () => chance(0.2)
  // Saves run side by side with the later steps: `push` returns a number, so this `await` doesn't
  // wait for them. The weights add up to 36, so a pause comes in 8 of 36 steps on average.
  for (let i = 0; i < 60; i++) await some(weighted)!()

  // The network and the hooks must work again before the open saves are awaited. How those ended
  // doesn't matter; the last save has to bring over whatever is still missing.
  link.deaf = false
  failure = () => false
  DO.commandTimeout = 30_000
  await Promise.all(saves)
  expect(await shops.save(), [...shops].map((shop) => shop.getDocErrors()).join()).toBe(true)
  expect(await names()).toEqual(
    living()
      .map(({ Name }) => String(Name))
      .toSorted(),
  )
  expect(await tags()).toEqual(
    living()
      .flatMap(linesOf)
      .map(({ Text }) => String(Text))
      .toSorted(),
  )
  // The check before compares the database with the phone, and would pass if both had lost the
  // same line. `wanted` was kept apart from either.
  expect(new Set(await tags())).toEqual(wanted)
  // Chance decides which names were ever saved, so only duplicates are looked for.
  const sent = await mails()
  expect(sent).toEqual([...new Set(sent)])
})

/** Gives the same numbers for the same seed, so that a run can be repeated. */
function randomNumbers(seed: number): () => number {
  let state = seed * 2_654_435_761
  return () => {
    state = (Math.imul(state ^ (state >>> 15), state | 1) + 0x6d2b79f5) | 0
    state ^= state + Math.imul(state ^ (state >>> 7), state | 61)
    // `>>> 0` makes the number unsigned, so the result is at least 0 and less than 1. `some`
    // relies on this: its index stays below the length of the list.
    return ((state ^ (state >>> 14)) >>> 0) / 2 ** 32
  }
}

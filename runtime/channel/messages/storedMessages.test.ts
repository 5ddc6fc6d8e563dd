// Messages that are kept until they have arrived: by the cloud in PostgreSQL, by the phone in SQLite.

import initSqlJs from 'sql.js'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { isRecord } from '../../../common/values'
import { linkPhoneAndCloud } from '../../../test/support/phoneAndCloud'
import type { PhoneAndCloud } from '../../../test/support/phoneAndCloud'
import { createTestDatabase } from '../../../test/support/postgres'
import type { TestDatabase } from '../../../test/support/postgres'
import { PATIENCE } from '../../../test/support/patience'
import type { Application } from '../../application/application'
import { defineDBVyk } from '../../../app/tables/dbVyk'
import type { Database } from '../../database/database'
import { PostgresPools } from '../../database/postgres/pools'
import { postgresClass } from '../../database/postgres/postgres'
import { SqlitePools } from '../../database/sqlite/pools'
import { SqlJsEngine } from '../../../common/sqlite/sqlJsEngine'
import { sqliteClass } from '../../database/sqlite/sqlite'
import { getLastSynchronization } from './storedMessages'
import type { Sync } from '../sync'
import { SyncPlugin } from '../syncPlugin'
import { autoConnectTypes } from '../types'
import type { SyncMessage } from '../types'

/**
 * Runs a phone and a cloud against real databases and checks which messages arrive, how often and
 * in what order. Before each test `beforeEach` makes a new database, link and list `heard`, so
 * tests share no messages. Usually `office` stores messages with `tell`, the phone connects, and
 * the test compares `heard`, the phone's position and the numbers of stored messages. Messages
 * travel while the test goes on, so results are polled. A test about something that must not
 * arrive sends a later message and waits for that one.
 */
const DAY = 86_400

/**
 * Both sides register a database under the same name, so one `dataStore` setting leads the phone
 * to SQLite and the cloud to PostgreSQL.
 */
function useSqlite(application: Application): void {
  const pools = new SqlitePools(new SqlJsEngine(initSqlJs))
  application.classes.register('DBVyk', defineDBVyk(sqliteClass(pools)))
}

let database: TestDatabase
let pools: PostgresPools

function usePostgres(application: Application): void {
  application.remoteDBurls = { DBVyk: database.url }
  application.classes.register('DBVyk', defineDBVyk(postgresClass(pools)))
}

/** A plugin that brings news from the cloud to phones. */
class News extends SyncPlugin {
  /**
   * On the cloud a plugin's messages end here instead of going to the phone by themselves, so they
   * have to be passed on. On the phone there is nothing to do.
   */
  override handleMessage(message: SyncMessage): void {
    if (this.sync.isServer) this.sync.sendMessageToProxy(message)
  }
}

let link: PhoneAndCloud
let phone: Sync
/** The channel of a cloud session that serves no phone. */
let office: Sync
/**
 * The bodies in the order in which the phone took them in.
 */
let heard: unknown[]

beforeEach(async () => {
  database = await createTestDatabase()
  pools = new PostgresPools()
  link = linkPhoneAndCloud({
    register(application) {
      application.logWriter = () => undefined
      // The application's own factory is kept and wrapped, so that sessions created later, such as
      // those after a reconnection, also get the database and the plugin.
      const { createSync } = application
      application.createSync = (session) => {
        const channel = createSync!(session)
        channel.dataStore = 'DBVyk'
        channel.addPlugin(new News(channel, 'news'))
        return channel
      }
    },
  })
  // Everything is allowed at first, so that only topics decide. The test about what a phone may
  // hear narrows this.
  link.cloud.mayRelay = () => true
  link.cloud.mayHear = () => true
  usePostgres(link.cloud)
  useSqlite(link.phone.application)
  office = link.cloud.createSession('office').sync!
  phone = link.phone.sync!
  phone.autoConnect = autoConnectTypes.alwaysConnected
  // A replay reads two messages at a time, so even a few need several pages. A full page makes it
  // read on.
  phone.maxMessages = 2
  phone.topics = { town: 'Siena' }
  // The channel's own messages are only sent again when the app asks for it.
  phone.onConnect = (outcome) => {
    outcome.skip = false
  }
  heard = []
  phone.onMessage = ({ body }) => void heard.push(body)
  onTestFinished(async () => {
    // The order matters. The phone's session has to leave the cloud, until only `office` remains,
    // before the pools end. PostgreSQL by default refuses to drop a database that still has
    // connections.
    phone.enabled = false
    await vi.waitFor(() => expect(link.cloud.sessionMap.size).toBe(1), PATIENCE)
    await pools.end()
    await database.drop()
  })
})

/**
 * `more` comes last and can replace the defaults. A `ttl` of 0, for example, makes a message that
 * isn't stored.
 */
const tell = (body: unknown, more: SyncMessage = {}): Promise<void> =>
  office.sendMessage({ ttl: DAY, topics: { town: 'Siena' }, body, ...more })
/**
 * The id up to which the phone knows the cloud's messages that belong to no plugin.
 */
const position = async (): Promise<unknown> => (await getLastSynchronization(phone, '')).id
const keptByPhone = (): Promise<number> => phone.storedMessageCount()

/**
 * Switching the channel off and on ends the old connection, so the next one starts with a replay.
 */
async function reconnect(): Promise<void> {
  phone.enabled = false
  phone.enabled = true
  expect(await phone.connect()).toBe(true)
}

test('what was sent while the phone was away arrives once, in order, both ways', async () => {
  // The two towns alternate, so the ids 2, 4, 6, 8 and 10 are for the phone and those between them
  // aren't. The position must also get past what the phone never hears.
  for (let i = 1; i <= 5; i++) {
    await tell(i)
    await tell(`Pisa ${i}`, { topics: { town: 'Pisa' } })
  }
  await phone.sendMessage({ ttl: DAY, topics: { town: 'Pisa' }, body: 'from the phone' })
  // Without a connection nothing can acknowledge the message, so it stays in the phone's store.
  expect(await keptByPhone()).toBe(1)
  await reconnect()
  await expect.poll(() => heard).toEqual([1, 2, 3, 4, 5])
  await expect.poll(keptByPhone).toBe(0)
  expect(await office.storedMessageCount()).toBe(11)
  // Row 1 is no message, so the eleventh message has the id 12.
  await expect.poll(position).toBe(12)
  // Gets the id 13 and arrives over the open connection. After the next reconnection it must not
  // come again, which the last comparison shows.
  await tell('live')
  await expect.poll(position).toBe(13)
  await reconnect()
  await tell('later')
  await expect.poll(() => heard).toEqual([1, 2, 3, 4, 5, 'live', 'later'])
})

test('messages that never stop come once, however often the phone connects again', async () => {
  await reconnect()
  const COUNT = 100
  // Not awaited here, so that messages keep being stored while the connection is cut. The await
  // further down brings up an error from this loop.
  const telling = (async () => {
    for (let i = 0; i < COUNT; i++) {
      await tell(i)
      await new Promise((resolve) => setTimeout(resolve, 20))
    }
  })()
  // The position also rises during the replay.
  await expect.poll(position).toBeGreaterThan(10)
  // Stops at 90 of 100. Each round needs at least one more message after the cut, and near the end
  // there might be none left.
  while (heard.length < COUNT * 0.9) {
    const before = heard.length
    link.cut()
    await expect.poll(() => phone.connect()).toBe(true)
    // However slow the machine is, each connection brings something.
    await expect.poll(() => heard.length).toBeGreaterThan(before)
  }
  await telling
  await expect.poll(() => heard.length).toBe(COUNT)
  // The length alone could hide a message that came twice while another was missing. A hundred
  // different values rule that out.
  expect(new Set(heard).size).toBe(COUNT)
})

test('a phone hears what it may, whatever topics it claims', async () => {
  link.cloud.mayHear = (_session, { topics }) => isRecord(topics) && topics.town === 'Siena'
  // The phone claims all topics, so only `mayHear` can hold something back.
  phone.topics = '*'
  const [secret, news] = [{ user: 'ada' }, { town: 'Siena' }]
  await tell('kept for Ada', { topics: secret })
  await tell('kept', { topics: news })
  await reconnect()
  await expect.poll(() => heard).toEqual(['kept'])
  // The forbidden message goes first. Once `live` has arrived, a forbidden one that had got
  // through would stand before it in the list.
  await tell('for Ada', { topics: secret, ttl: 0 })
  await tell('live', { topics: news, ttl: 0 })
  await expect.poll(() => heard).toEqual(['kept', 'live'])
})

test('nobody gets back what he has sent himself, however soon the connection breaks', async () => {
  await reconnect()
  await phone.sendMessage({ ttl: DAY, topics: { town: 'Siena' }, body: 'own' })
  await expect.poll(keptByPhone).toBe(0)
  // Cut as soon as the message is acknowledged, so that the next replay starts while the phone's
  // own message is still new in the cloud's store.
  link.cut()
  await expect.poll(() => phone.connect()).toBe(true)
  await tell('of others')
  await expect.poll(() => heard).toContain('of others')
  // The message of others was stored later, so the phone's own one would have come before it.
  expect(heard).toEqual(['of others'])
})

test('a message whose acknowledgement was lost is sent again and stored once', async () => {
  await reconnect()
  const cloud = link.cloudSession().sync!
  const send = cloud.sendToProxy.bind(cloud)
  const lost: string[] = []
  // Swallows acknowledgements and lets everything else through. `push` returns the new length, so
  // the caller gets true as if the message had been sent.
  cloud.sendToProxy = (id, params) => (id === 'ack' ? lost.push(id) > 0 : send(id, params))
  await phone.sendMessage({ ttl: DAY, body: 'x' })
  await expect.poll(() => lost).toEqual(['ack'])
  expect(await keptByPhone()).toBe(1)
  // The phone sends the message once more. The cloud knows its uid, so it only acknowledges it and
  // stores nothing.
  await reconnect()
  await expect.poll(keptByPhone).toBe(0)
  expect(await office.storedMessageCount()).toBe(1)
})

test('the cloud looks for no message by a long text', async () => {
  await reconnect()
  await phone.sendMessage({ ttl: DAY, uid: 'x'.repeat(5000), body: 'long' })
  await phone.sendMessage({ ttl: DAY, body: 'short' })
  // The message that remains is the long one, which gets no acknowledgement. It must not keep the
  // short one behind it from arriving.
  await expect.poll(keptByPhone).toBe(1)
  expect(await office.storedMessageCount()).toBe(1)
})

test('a message that the phone could not take in comes again', async () => {
  phone.onMessage = () => {
    throw new Error('no room')
  }
  await reconnect()
  await tell(1)
  const { traffic } = link
  // True once a `syncEnd` follows the first message. Without the check for -1, a `syncEnd` at
  // index 3 would already count before any message was sent.
  const refused = (): boolean => {
    const sent = traffic.indexOf('< msg')
    return sent >= 0 && traffic.lastIndexOf('< syncEnd') > sent
  }
  await expect.poll(refused).toBe(true)
  phone.onMessage = ({ body }) => void heard.push(body)
  await reconnect()
  await expect.poll(() => heard).toEqual([1])
})

test('so does one that was refused when the connection broke before the others were taken in', async () => {
  // Set to the resolver of the message that is being taken in, so the test decides when that ends.
  let goOn = (): void => undefined
  phone.onMessage = ({ body }) => {
    if (body === 1) throw new Error('no room')
    return new Promise<void>((resolve) => (goOn = resolve))
  }
  await reconnect()
  await tell(1)
  await tell(2)
  const { traffic } = link
  // The replay must be over and the first message refused before the cut. Otherwise the connection
  // would break at another point than the one tested.
  await expect.poll(() => traffic.lastIndexOf('< syncEnd') > traffic.lastIndexOf('< msg')).toBe(true)
  await expect.poll(() => phone.failedMessages.size).toBe(1)
  // Set before the cut, because this phone connects again by itself.
  link.unreachable = true
  link.cut()
  await expect.poll(() => phone.connectionStatus).toBe('disconnected')
  goOn()
  // An empty task takes its turn behind the arrivals that are still running, so the second message
  // is done before the handler changes.
  await phone.arrivals.run(() => Promise.resolve())
  phone.onMessage = ({ body }) => void heard.push(body)
  link.unreachable = false
  await reconnect()
  // Whether the second message comes again doesn't matter here, so the list is only searched for
  // the first.
  await expect.poll(() => heard).toContain(1)
})

test('a paused plugin gets what came meanwhile, and expired messages go', async () => {
  const news = (sync: Sync): SyncPlugin => sync.plugin('news')!
  // An app can also name the database by its class.
  news(office).dataStore = defineDBVyk(postgresClass(pools))
  news(phone).onProxyMessage = ({ body }) => void heard.push(body)
  // Sent two days ago with a `ttl` of one day, so it expired a day ago.
  await tell('old', { class: 'news', ts: new Date(Date.now() - 2 * DAY * 1000) })
  await tell('first', { class: 'news' })
  await reconnect()
  const onCloud = news(link.cloudSession().sync!)
  // A paused plugin takes no live messages and only notes that it has missed some. The replay then
  // has to fetch them from the store.
  onCloud.paused = true
  // The page with this message has been read already.
  onCloud.onMessageFiltering = async ({ body }) => {
    if (body === 'first') await tell('meanwhile', { class: 'news' })
  }
  await news(phone).requestStoredMessages()
  // Only the end of the list is compared, so an earlier delivery on connecting makes no
  // difference.
  await expect.poll(() => heard.slice(-2)).toEqual(['first', 'meanwhile'])
  await expect.poll(() => onCloud.paused).toBe(false)
  // Three were stored. The expired one is gone, which leaves `first` and `meanwhile`.
  await expect.poll(() => news(office).storedMessageCount()).toBe(2)
  await tell('afterwards', { class: 'news' })
  await expect.poll(() => heard.at(-1)).toBe('afterwards')
})

test('a table first needed in a transaction that fails is there for the next message', async () => {
  // The two sides differ: the cloud creates the table outside the failing transaction, while the
  // phone creates it inside, loses it and has to create it again.
  for (const sync of [office, phone]) {
    const dataStore = sync.dataStore!
    const failing = dataStore.transaction(async () => {
      await sync.sendMessage({ ttl: DAY, body: 'undone', dataStore })
      throw new Error('changed my mind')
    })
    await expect(failing).rejects.toThrow('changed my mind')
    // Both need the table at the same time, so they have to share one check instead of creating it
    // twice.
    await Promise.all([1, 2].map((body) => sync.sendMessage({ ttl: DAY, body })))
    expect(await sync.storedMessageCount()).toBe(2)
  }
})

test('a message whose transaction ends late arrives, though later ones were first', async () => {
  await reconnect()
  const store = office.dataStore as Database
  // Separate database objects are needed, so that two transactions can be open at once.
  const [first, second] = [store.apart(), store.apart()]
  // The first transaction begins earlier, but stores its message after the second.
  const [early, late] = [await first.beginTransaction(), await second.beginTransaction()]
  // If an expectation fails before the commit, the transaction would otherwise stay open and hold
  // its connection during the clean-up.
  onTestFinished(() => late.rollback())
  // Takes the id 2 and stays uncommitted, while `early` gets 3 and `live` gets 4.
  await late.run(() => tell('late', { dataStore: second }))
  await early.run(() => tell('early', { dataStore: first }))
  await early.commit()
  await tell('live')
  // What a transaction stores is told to nobody before its end.
  await expect.poll(() => heard).toEqual(['early', 'live'])
  await reconnect()
  // Longer than it takes to tell the phone another position.
  await new Promise((resolve) => setTimeout(resolve, 800))
  // The position stays at 1 although 3 and 4 were heard. If it rose to 4, a replay would start at
  // 5 and never bring the message with id 2.
  expect([heard, await position()]).toEqual([['early', 'live'], 1])
  await late.commit()
  await expect.poll(() => heard).toEqual(['early', 'live', 'late'])
  // With the id 2 committed nothing is open before 4, so the position can pass all three at once.
  await expect.poll(position).toBe(4)
})

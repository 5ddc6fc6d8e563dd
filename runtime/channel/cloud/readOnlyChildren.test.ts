// Children that come along when somebody saves what is above them. Of those that he may read, but not change, nothing counts that
// his phone says, not even for hooks.

import pg from 'pg'
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest'
import { linkPhoneAndCloud } from '../../../test/support/phoneAndCloud'
import { createTestDatabase } from '../../../test/support/postgres'
import type { TestDatabase } from '../../../test/support/postgres'
import { townModel } from '../../../test/support/town'
import type { Application } from '../../application/application'
import { PostgresPools } from '../../database/postgres/pools'
import { postgresClass } from '../../database/postgres/postgres'
import { cloudPart, onCloud, registerCloudParts } from '../../documents/cloudPart'
import { Collection } from '../../documents/collection'
import { documentClass, registerDocuments } from '../../documents/documentClass'
import { defineSchema } from '../../documents/documentSchema'
import type { Session } from '../../session/session'
import { autoConnectTypes } from '../types'

const text = { type: 'vc' } as const

class File extends documentClass(
  defineSchema({
    name: 'Test.File',
    model: 'Town',
    table: 'Tag',
    properties: { Number: { type: 'ai', key: true }, Shop: { type: 'id' }, Text: text },
    remoteMethods: {},
  }),
) {}

class Message extends documentClass(
  defineSchema({
    name: 'Test.Message',
    model: 'Town',
    table: 'Shop',
    properties: {
      Code: { type: 'id', key: true, required: true },
      Name: { ...text, required: true },
      Owner: text,
      Rating: { type: 'd' },
    },
    memory: { isChosen: { type: 'b' } },
    services: ['synchronization'],
    collections: { files: { of: 'Test.File', keys: { Shop: 'Code' } } },
    remoteMethods: {},
  }),
) {
  override async onChange(): Promise<void> {
    await hear(this)
  }
}

class Ticket extends documentClass(
  defineSchema({
    name: 'Test.Ticket',
    model: 'Town',
    table: 'Owner',
    properties: { Code: { ...text, key: true, required: true }, Name: text },
    derived: { NameOfOther: { ...text, relation: 'Fk_Other', column: 'Name' } },
    relations: [{ name: 'Fk_Other', class: 'Test.Ticket', keys: { Name: 'Code' } }],
    collections: {
      messages: { of: 'Test.Message', keys: { Owner: 'Code' }, orderBy: 'Name' },
      all: { of: 'Test.Message' },
      ofNamesake: { of: 'Test.Message', keys: { Name: 'Name' } },
    },
    remoteMethods: {},
  }),
) {}

/** The lines of an order, and their parts, have the name of its buyer. */
class Part extends documentClass(
  defineSchema({
    name: 'Test.Part',
    model: 'Town',
    table: 'Tag',
    properties: { Number: { type: 'ai', key: true }, Shop: { type: 'id' }, Text: text },
    remoteMethods: {},
  }),
) {}

class Line extends documentClass(
  defineSchema({
    name: 'Test.Line',
    model: 'Town',
    table: 'Shop',
    properties: { Code: { type: 'id', key: true }, Name: text, Owner: text, Rating: { type: 'd' } },
    collections: { parts: { of: 'Test.Part', keys: { Shop: 'Code', Text: 'Name' } } },
    remoteMethods: {},
  }),
) {}

class Order extends documentClass(
  defineSchema({
    name: 'Test.Order',
    model: 'Town',
    table: 'Owner',
    properties: { Code: { ...text, key: true }, Name: text },
    collections: { lines: { of: 'Test.Line', keys: { Owner: 'Code', Name: 'Name' } } },
    remoteMethods: {},
  }),
) {}

/** Everybody may add one, but loads only his own. */
class Cart extends documentClass(
  defineSchema({
    name: 'Test.Cart',
    model: 'Town',
    table: 'Owner',
    properties: { Code: { ...text, key: true }, Name: text },
    collections: { lines: { of: 'Test.Line', keys: { Owner: 'Code' } } },
    remoteMethods: {},
  }),
) {}

/** Its key is that of its buyer. */
class Stall extends documentClass(
  defineSchema({
    name: 'Test.Stall',
    model: 'Town',
    table: 'Market',
    properties: { ShopCode: { type: 'id', key: true }, Stalls: { type: 'i' } },
    remoteMethods: {},
  }),
  { offer: onCloud<[stall: Stall], boolean>() },
) {}

class Buyer extends documentClass(
  defineSchema({
    name: 'Test.Buyer',
    model: 'Town',
    table: 'Shop',
    properties: { Code: { type: 'id', key: true }, Owner: text, Rating: { type: 'd' } },
    collections: {
      orders: { of: 'Test.Order', keys: { Code: 'Owner' } },
      ofNamesake: { of: 'Test.Order', keys: { Name: 'Owner' } },
      stalls: { of: 'Test.Stall', keys: { ShopCode: 'Code' } },
    },
    remoteMethods: {},
  }),
) {}

/** It has no table, so nobody needs a right to save it. */
class Form extends documentClass(
  defineSchema({
    name: 'Test.Form',
    memory: { Code: { ...text, key: true }, Count: { type: 'i' }, Price: { type: 'i' } },
    collections: { messages: { of: 'Test.Message' } },
    remoteMethods: {},
  }),
  { order: onCloud<[form: Form], number>() },
) {
  override onChange(): void {
    this.Price = this.Count! * 10
  }
}

declare module '../../documents/documentSchema' {
  interface DocumentClasses {
    'Test.File': File
    'Test.Line': Line
    'Test.Message': Message
    'Test.Order': Order
    'Test.Part': Part
  }
}

/** Hooks of the cloud that have run for messages of Bea that a phone has sent. Each writes something. */
let runs = 0
async function hear(message: Message): Promise<void> {
  if (message.app.runsLocally() || message.Code!.toUpperCase() === ADA || !message.parent) return
  runs++
  await new Promise((resolve) => setTimeout(resolve, 20))
  message.Rating = 50
}
/** Whoever connects next. */
let user = 'ada'
/** What the ticket's hook sees of its messages. */
let seen: string[] = []

const pools = new PostgresPools()
class Town extends postgresClass(pools) {
  override schema = townModel
}
let server: TestDatabase
let sql: pg.Client

beforeAll(async () => {
  server = await createTestDatabase()
  const database = new Town()
  database.setOptions(server.url)
  await database.updateSchema()
  sql = new pg.Client(server.url)
  await sql.connect()
})

afterAll(async () => {
  await sql.end()
  await pools.end()
  await server.drop()
})

const [ADA, BEA, FAR] = ['A', 'B', 'C'].map((letter) => `${letter}0000000-0000-4000-8000-000000000000`) as [
  string,
  string,
  string,
]

beforeEach(async () => {
  runs = 0
  user = 'ada'
  seen = []
  await sql.query('truncate "Shop", "Owner", "Tag" restart identity cascade')
  await sql.query(`insert into "Owner" values ('t1', 'Old'), ('t2', 'bea')`)
  await sql.query(
    `insert into "Shop" ("Code", "Name", "Owner", "Rating") values ($1, 'ada', 't1', 1), ($2, 'bea', 't1', 1), ($3, 'bea', 't2', 1)`,
    [ADA, BEA, FAR],
  )
  await sql.query(`insert into "Tag" ("Shop", "Text") values ($1, 'plan')`, [BEA])
})

const stored = async (): Promise<unknown[]> => [
  ...(await sql.query('select "Name" from "Owner" order by "Code"')).rows.map(({ Name }) => Name),
  ...(await sql.query('select "Name", "Rating" from "Shop" order by "Code"')).rows.map(
    ({ Name, Rating }) => `${Name} ${Number(Rating)}`,
  ),
  ...(await sql.query('select "Text" from "Tag" order by "Text"')).rows.map(({ Text }) => Text),
]

function register(application: Application): void {
  application.logWriter = () => undefined
  registerDocuments(application, [Ticket, Message, File, Form, Order, Line, Part, Buyer, Stall, Cart])
  if (application.isOffline()) return
  application.identify = async (session) => {
    session.visitor = { user }
  }
  application.remoteDBurls = { Town: server.url }
  application.classes.register('Town', Town)
  const withParent = { rows: 'parent', columns: 'all' } as const
  registerCloudParts(application, [
    cloudPart(Ticket, {
      load: 'everybody',
      update: { rows: 'everybody', columns: 'all' },
      onSave(ticket, phase) {
        if (phase === 'beforeSave') seen = Array.from(ticket.messages, (one) => `${one.Name} ${one.Rating}`)
      },
    }),
    cloudPart(Message, {
      load: 'everybody',
      insert: { rows: { Name: 'user' }, columns: ['Rating'] },
      update: { rows: { Name: 'user' }, columns: ['Rating'] },
      onValidate: hear,
      onSave: hear,
    }),
    cloudPart(Form, {
      load: 'everybody',
      insert: { rows: 'everybody', columns: ['Count'] },
      call: {
        order: {
          by: 'everybody',
          async run(_session, form) {
            if (!(form instanceof Form)) throw new Error('No form')
            form.Count = 3
            await new Promise((resolve) => setTimeout(resolve, 50))
            return form.Price!
          },
        },
      },
    }),
    cloudPart(File, {
      load: 'parent',
      insert: withParent,
      update: withParent,
      delete: 'parent',
      onSave(file, phase) {
        if (phase === 'deleting' && file.isModified()) seen.push(String(file.getOriginalValue('Text')))
      },
    }),
    cloudPart(Order, {
      load: 'everybody',
      insert: { rows: 'everybody', columns: 'all' },
      update: { rows: 'everybody', columns: 'all' },
      async onSave(order, phase) {
        if (phase !== 'beforeSave') return
        if (order.Name === 'Counted') for (const name of ['orders', 'all']) await order.dataStore!.lock(name)
        seen.push(String(order.getOriginalValue('Name')), order.Name!)
        await new Promise((resolve) => setTimeout(resolve, 20))
      },
    }),
    cloudPart(Cart, {
      load: { Name: 'user' },
      insert: { rows: 'everybody', columns: 'all' },
      delete: { Name: 'user' },
    }),
    cloudPart(Stall, {
      insert: { rows: { Stalls: 'user' }, columns: [] },
      delete: { Stalls: 'user' },
      call: {
        offer: {
          by: 'everybody',
          async run(session, stall) {
            if (!(stall instanceof Stall)) throw new Error('No stall')
            return (await Stall.loadByKey(session, stall.ShopCode)) !== null || stall.save()
          },
        },
      },
    }),
    cloudPart(Buyer, { load: 'everybody', update: { rows: 'everybody', columns: 'all' } }),
    cloudPart(Line, {
      load: 'parent',
      insert: { rows: 'parent', columns: ['Name', 'Rating'] },
      update: { rows: 'parent', columns: ['Rating'] },
      delete: 'parent',
    }),
    cloudPart(Part, {
      load: 'parent',
      insert: { rows: 'parent', columns: [] },
      update: { rows: 'parent', columns: [] },
    }),
  ])
}

async function connect(): Promise<Session> {
  const { phone } = linkPhoneAndCloud({ register })
  const sync = phone.sync!
  phone.asksCloud = true
  sync.autoConnect = autoConnectTypes.alwaysConnected
  sync.enabled = true
  onTestFinished(() => void (sync.enabled = false))
  expect(await sync.connect()).toBe(true)
  return phone
}

test('whoever may only read them can save what is above them, and his own beside them', async () => {
  const phone = await connect()
  const ticket = (await Ticket.loadByKey(phone, 't1', { childLevel: 2 }))!
  runs = 0
  const [ofAda, ofBea] = ticket.messages as Iterable<Message> as [Message, Message]
  Object.assign(ticket, { Name: 'New' })
  Object.assign(ofAda, { Rating: 2 })
  // Only the phone knows this.
  Object.assign(ofBea, { isChosen: true })
  await ticket.all.load()
  expect([await ticket.save(), ticket.getDocErrors()]).toEqual([true, ''])
  expect([ticket.messages.length, ofBea.files.length, seen]).toEqual([2, 1, ['ada 2', 'bea 1']])
  const all = new Collection<Message>(phone, Message)
  await all.load()
  all.rows.find((message) => message!.Name === 'ada')!.Rating = 3
  // Bea is just changing hers. Two people who waited for each other's would both wait.
  await sql.query(`begin; select from "Shop" where "Name" = 'bea' for update`)
  expect([await all.save(), all.length]).toEqual([true, 3])
  await sql.query('commit')
  expect([await stored(), runs]).toEqual([['New', 'bea', 'ada 3', 'bea 1', 'bea 1', 'plan'], 0])

  ofBea.Rating = 4
  expect([await ticket.save(), ticket.rowError]).toEqual([
    false,
    expect.stringContaining('no right to update'),
  ])
})

const NEW_FILE = { Text: 'lie', '@s.inserted': true }
const [AS_IS, CHANGED, GONE] = ['comes to nothing', 'is refused', 'is left out'] as const
test.each<[string, object, typeof AS_IS | typeof CHANGED | typeof GONE]>([
  ['another value', { Rating: 99 }, AS_IS],
  ['another author', { Name: 'ada', Rating: 99 }, AS_IS],
  ['a key in other letters', { Code: BEA.toLowerCase(), Owner: 't2', '@s.loaded': false }, AS_IS],
  ['another file', { files: [{ Number: 1, Text: 'lie' }] }, AS_IS],
  ['a changed value', { Rating: 99, '@o.Rating': 1 }, CHANGED],
  ['a changed value of his own', { Name: 'ada', Rating: 99, '@o.Rating': 1 }, CHANGED],
  ['its end', { '@s.deleted': true }, CHANGED],
  ['a new message in its place', { Name: 'ada', '@s.inserted': true }, CHANGED],
  ['a message of another ticket', { Code: FAR }, GONE],
  ['a changed message of another ticket', { Code: FAR, '@o.Rating': 2 }, CHANGED],
  ['a message that isn’t there', { Code: crypto.randomUUID() }, GONE],
  ['a changed message that isn’t there', { Code: crypto.randomUUID(), '@o.Rating': 2 }, CHANGED],
  ['a new file below a message that isn’t there', { Code: crypto.randomUUID(), files: [NEW_FILE] }, CHANGED],
  ['a changed file', { files: [{ Number: 1, Text: 'lie', '@o.Text': 'plan' }] }, CHANGED],
  ['a new file', { files: [NEW_FILE] }, CHANGED],
])('what a phone says of one without a change, %s, %s', async (_what, lie, outcome) => {
  const { DO } = (await connect()).sync!
  const message = { '@s.type': 'Test.Message', Code: BEA, Name: 'bea', Owner: 't1', Rating: 1, ...lie }
  const ticket = { '@s.type': 'Test.Ticket', Code: 't1', Name: 'New', '@o.Name': 'Old', messages: [message] }
  const answer = DO.sendCommand({ id: 'remoteSave', doc: ticket })
  if (outcome === CHANGED) await expect(answer).rejects.toThrow(/no right to|belongs to somebody else/)
  else await answer
  // As long as any hook takes.
  await new Promise((resolve) => setTimeout(resolve, 50))
  const isSaved = outcome !== CHANGED
  expect([await stored(), seen, runs]).toEqual([
    [isSaved ? 'New' : 'Old', 'bea', 'ada 1', 'bea 1', 'bea 1', 'plan'],
    outcome === AS_IS ? ['bea 1'] : [],
    0,
  ])
})

test('one that others have put below another ticket stays there', async () => {
  const ticket = (await Ticket.loadByKey(await connect(), 't1', { childLevel: 2 }))!
  await sql.query(`update "Shop" set "Owner" = 't2'`)
  ticket.Name = 'New'
  expect([await ticket.save(), ticket.getDocErrors()]).toEqual([true, ''])
  expect((await sql.query(`select from "Shop" where "Owner" = 't2'`)).rowCount).toBe(3)
})

test('nothing is stored below a ticket that others have deleted', async () => {
  const ticket = (await Ticket.loadByKey(await connect(), 't2'))!
  await sql.query(`delete from "Owner" where "Code" = 't2'`)
  ticket.messages.insert({ Code: crypto.randomUUID(), Name: 'ada' })
  expect([await ticket.save(), ticket.rowError]).toEqual([
    false,
    expect.stringContaining('deleted meanwhile'),
  ])
})

test('nobody takes his own from another ticket without a right to change where it belongs', async () => {
  const { DO } = (await connect()).sync!
  const message = { '@s.type': 'Test.Message', Code: ADA, Name: 'ada', Owner: 't2', Rating: 5 }
  const save = (original: object): Promise<unknown> =>
    DO.sendCommand({
      id: 'remoteSave',
      doc: { '@s.type': 'Test.Ticket', Code: 't2', Name: 'bea', messages: [{ ...message, ...original }] },
    })
  await expect(save({ '@o.Owner': 't1' })).rejects.toThrow('Test.Message keeps its Owner')
  // For the cloud others may have put it there.
  await save({ '@o.Rating': 1 })
  const { rows } = await sql.query(`select "Owner", "Rating"::int from "Shop" where "Code" = $1`, [ADA])
  expect(rows).toEqual([{ Owner: 't1', Rating: 5 }])
})

test('hooks see what is changed or deleted as it was stored', async () => {
  await sql.query(`insert into "Tag" ("Shop", "Text") values ($1, 'own')`, [ADA])
  const { DO } = (await connect()).sync!
  for (const lie of [
    { Text: 'new', '@o.Text': 'lie' },
    { Text: 'lie', '@s.deleted': true },
  ]) {
    const file = { '@s.type': 'Test.File', Number: 2, Shop: ADA, ...lie }
    const doc = { '@s.type': 'Test.Message', Code: ADA, Name: 'ada', Owner: 't1', files: [file] }
    await DO.sendCommand({ id: 'remoteSave', doc })
  }
  expect([seen, (await stored()).at(-1)]).toEqual([['own', 'new'], 'plan'])
})

test('of two who change the same at once, each replaces what the other one’s hook has seen', async () => {
  const orders = await Promise.all([1, 2].map(async () => (await Order.loadByKey(await connect(), 't1'))!))
  orders.forEach((order, i) => (order.Name = `New ${i}`))
  expect(await Promise.all(orders.map((order) => order.save()))).toEqual([true, true])
  const [old, first, before, last] = seen
  expect([old, before, last]).toEqual(['Old', first, (await stored())[0]])
})

async function someoneWaits(): Promise<void> {
  const waiting = `select from pg_locks where locktype = 'advisory' and not granted
    and database = (select oid from pg_database where datname = current_database())`
  while ((await sql.query(waiting)).rowCount === 0) await new Promise((resolve) => setTimeout(resolve, 5))
}

test('whoever has the lock that a hook wants can change the record that is saved', async () => {
  const order = (await Order.loadByKey(await connect(), 't1'))!
  await sql.query(`begin; set local deadlock_timeout = 1`)
  await sql.query(`select pg_advisory_xact_lock(hashtextextended('orders', 0))`)
  order.Name = 'Counted'
  const saved = order.save()
  await someoneWaits()
  await sql.query(`update "Owner" set "Name" = 'Closed' where "Code" = 't1'; commit`)
  expect([await saved, seen]).toEqual([true, ['Closed', 'Counted']])
})

const take = (name: string) => `select pg_advisory_xact_lock(hashtextextended('${name}', 0))`

test('a save takes locks in the order of its hook, so that others can do the same', async () => {
  const order = (await Order.loadByKey(await connect(), 't1'))!
  const other = new pg.Client(server.url)
  await other.connect()
  onTestFinished(() => other.end())
  await sql.query(`begin; ${take('all')}`)
  order.Name = 'Counted'
  const saved = order.save()
  await someoneWaits()
  await other.query(`begin; set local deadlock_timeout = 1`)
  const first = other.query(take('orders'))
  await sql.query('commit')
  await Promise.race([saved, new Promise((resolve) => setTimeout(resolve, 100))])
  await first
  await other.query(`${take('all')}; commit`)
  expect(await saved).toBe(true)
})

test('where others take them in another order, it meets them only once', async () => {
  const order = (await Order.loadByKey(await connect(), 't1'))!
  await sql.query(`begin; set local deadlock_timeout = '1min'; ${take('all')}; savepoint took_all`)
  order.Name = 'Counted'
  const saved = order.save()
  await someoneWaits()
  await sql.query(`${take('orders')}; rollback to took_all`)
  await someoneWaits()
  const free = await sql.query(`select pg_try_advisory_xact_lock(hashtextextended('orders', 0)) as orders`)
  await sql.query('commit')
  expect([free.rows, await saved]).toEqual([[{ orders: true }], true])
})

test('saves take their records in one order, whatever that of the phone is', async () => {
  const all = new Collection<Order>(await connect(), Order)
  await all.load()
  all.rows.reverse()
  for (const order of all) order.Name = 'New'
  await sql.query(`begin; select from "Owner" where "Code" = 't1' for update`)
  const saved = all.save()
  await untilOwnerIsWanted()
  await sql.query(`select from "Owner" where "Code" = 't2' for update nowait; commit`)
  expect(await saved).toBe(true)
})

test('they begin with what stands above, as an operation that writes the same', async () => {
  const buyer = (await Buyer.loadByKey(await connect(), ADA, { childLevel: 1 }))!
  buyer.Rating = 5
  for (const order of buyer.orders) order.Name = 'New'
  await sql.query(`begin; select from "Owner" for update`)
  const saved = buyer.save()
  await untilOwnerIsWanted()
  await expect(sql.query(`select from "Shop" for update nowait`)).rejects.toThrow('could not obtain lock')
  await sql.query('rollback')
  expect(await saved).toBe(true)
})

test('what is new below a record that everybody may change doesn’t wait for that', async () => {
  const order = (await Order.loadByKey(await connect(), 't1'))!
  order.lines.insert({ Code: crypto.randomUUID() })
  await sql.query('begin; select from "Owner" for update')
  onTestFinished(async () => {
    await sql.query('rollback')
  })
  expect([await order.save(), order.getDocErrors()]).toEqual([true, ''])
})

async function untilOwnerIsWanted(): Promise<void> {
  const waiting = `select from pg_locks where locktype = 'tuple' and relation = '"Owner"'::regclass
    and database = (select oid from pg_database where datname = current_database())`
  while ((await sql.query(waiting)).rowCount === 0) await new Promise((resolve) => setTimeout(resolve, 5))
}

test('of many people who save one record, few keep connections from others while they wait', async () => {
  const orders: Order[] = []
  for (user of ['ada', 'bea', 'cem', 'dora', 'eva'])
    orders.push((await Order.loadByKey(await connect(), 't1'))!)
  await sql.query('begin; select from "Owner" for update')
  const saved = Promise.all(
    orders.map((order) => {
      order.Name = 'New'
      return order.save()
    }),
  )
  await new Promise((resolve) => setTimeout(resolve, 500))
  const busy = `select state, wait_event, query from pg_stat_activity
    where datname = current_database() and pid <> pg_backend_pid() and xact_start is not null`
  const waits = {
    state: 'active',
    wait_event: expect.stringMatching(/^(transactionid|tuple)$/),
    query: expect.stringContaining('"Owner"'),
  }
  const ask = async (): Promise<unknown> => {
    // Otherwise a transaction gets its first answer again and again.
    await sql.query('select pg_stat_clear_snapshot()')
    return (await sql.query(busy)).rows
  }
  await expect.poll(ask).toEqual([waits, waits])
  await sql.query('commit')
  expect(await saved).toEqual(orders.map(() => true))
})

test('a save brings back what belongs to a key that it has changed', async () => {
  const ticket = (await Ticket.loadByKey(await connect(), 't1'))!
  ticket.Name = 't2'
  expect([await ticket.save(), ticket.NameOfOther]).toEqual([true, 'bea'])
})

test('children have the keys that their parent gets, and so have theirs', async () => {
  const order = new Order(await connect(), { Code: 'o1', Name: 'ada' })
  order.inserted = true
  order.lines.insert({ Code: crypto.randomUUID(), Rating: 7 }).parts.insert({})
  const names = async (): Promise<unknown> => {
    expect([await order.save(), order.getDocErrors()]).toEqual([true, ''])
    const found = await sql.query(
      `select "Name", "Text" from "Shop" join "Tag" on "Shop" = "Code" where "Rating" = 7`,
    )
    return found.rows
  }
  expect(await names()).toEqual([{ Name: 'ada', Text: 'ada' }])
  order.Name = 'bea'
  expect(await names()).toEqual([{ Name: 'bea', Text: 'bea' }])
})

test.each([{}, { '@o.Name': 'bea' }])(
  'nobody moves them by what he says of their parent, %o',
  async (more) => {
    const { DO } = (await connect()).sync!
    const ofNamesake = [{ '@s.type': 'Test.Message', Code: FAR, Name: 'bea', Owner: 't2', Rating: 1 }]
    const doc = { '@s.type': 'Test.Ticket', Code: 't2', Name: 'ada', ...more, ofNamesake }
    await DO.sendCommand({ id: 'remoteSave', doc }).catch(() => undefined)
    expect([await stored(), runs]).toEqual([['Old', 'bea', 'ada 1', 'bea 1', 'bea 1', 'plan'], 0])
  },
)

const NEW = 'D0000000-0000-4000-8000-000000000000'
test('what somebody adds below his document can’t get below another one by what he says of his', async () => {
  const lines = [{ '@s.type': 'Test.Line', Code: NEW, Rating: 7, '@s.inserted': true }]
  const doc = { '@s.type': 'Test.Order', Code: 't2', Name: 'ada', lines }
  await (await connect()).sync!.DO.sendCommand({ id: 'remoteSave', doc })
  expect((await sql.query('select "Name" from "Shop" where "Rating" = 7')).rows).toEqual([{ Name: 'bea' }])
})

test('what a document had below it stays where it is when others have moved the document meanwhile', async () => {
  const ofNamesake = [{ '@s.type': 'Test.Order', Code: 't2', Name: 'bea' }]
  const doc = { '@s.type': 'Test.Buyer', Code: BEA, Owner: 'bea', Rating: 5, '@o.Rating': 1, ofNamesake }
  await (await connect()).sync!.DO.sendCommand({ id: 'remoteSave', doc })
  expect(await stored()).toEqual(['Old', 'bea', 'ada 1', 'bea 5', 'bea 1', 'plan'])
})

test.each([
  ['somebody else’s document', { Code: BEA }, { ShopCode: ADA }],
  ['one that gets another key', { Code: NEW, '@o.Code': ADA }, { ShopCode: NEW, '@o.ShopCode': ADA }],
])('whoever deletes his own below %s deletes just that', async (_parent, buyer, stall) => {
  user = '7'
  await sql.query(`insert into "Market" values ($1, 7), ($2, 8)`, [ADA, BEA])
  const stalls = [{ '@s.type': 'Test.Stall', ...stall, Stalls: 7, '@s.deleted': true }]
  const doc = { '@s.type': 'Test.Buyer', ...buyer, stalls }
  await (await connect()).sync!.DO.sendCommand({ id: 'remoteSave', doc })
  expect((await sql.query('select "Stalls" from "Market"')).rows).toEqual([{ Stalls: 8 }])
})

test('whoever adds a document with the key of somebody else’s doesn’t get what is below that', async () => {
  const { DO } = (await connect()).sync!
  const lines = [{ '@s.type': 'Test.Line', Code: FAR }]
  const doc = { '@s.type': 'Test.Cart', Code: 't2', Name: 'ada', '@s.inserted': true, lines }
  await expect(DO.sendCommand({ id: 'remoteSave', doc })).rejects.toThrow('no right to insert')
})

test('a document is deleted and added anew in one save, with the same keys below it', async () => {
  user = 'bea'
  const phone = await connect()
  const carts = new Collection<Cart>(phone, Cart)
  await carts.load({ childLevel: 1 })
  const [cart] = carts as Iterable<Cart> as [Cart]
  cart.deleted = true
  for (const line of cart.lines) line.deleted = true
  carts.insert({ Code: 't2', Name: 'bea' }).lines.insert({ Code: FAR, Name: 'new', Rating: 5 })
  expect([await carts.save(), await stored()]).toEqual([
    true,
    ['Old', 'bea', 'ada 1', 'bea 1', 'new 5', 'plan'],
  ])
})

test('whoever may send something, but never read it, sends it again when the answer was lost', async () => {
  user = '7'
  const phone = await connect()
  const stall = new Stall(phone, { ShopCode: ADA, Stalls: 7 })
  stall.inserted = true
  expect([await Stall.offer(phone, stall), await Stall.offer(phone, stall)]).toEqual([true, true])
})

test('a new form without a table holds stored documents', async () => {
  const phone = await connect()
  const form = new Form(phone, { Code: 'new', Count: 1 })
  form.inserted = true
  form.messages.add({ Code: BEA, Name: 'bea', Rating: 1 })
  expect([await form.save(), form.getDocErrors()]).toEqual([true, ''])
})

test('in what has no table, hooks run for what the cloud changes, but not for children that its sender may only read', async () => {
  const phone = await connect()
  const form = new Form(phone, { Count: 1 })
  form.messages.add({ Code: BEA, Name: 'bea', Rating: 99 })
  expect([await Form.order(phone, form), runs]).toEqual([30, 0])
})

// Changes, extends, cuts and rearranges orders while they are saved, while hooks fail and answers get lost. In the end
// documents and tables must agree, and each change of a state must have one row of history.

import { afterAll, beforeAll, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { stores } from '../../../test/support/databases'
import type { TestStore } from '../../../test/support/databases'
import { dice, seeds } from '../../../test/support/dice'
import { hookWork, Order, ordersModel, ordersOfEverybody, registerOrders } from '../../../test/support/orders'
import type { Line, Part } from '../../../test/support/orders'
import { linkPhoneAndCloud } from '../../../test/support/phoneAndCloud'
import { openSession } from '../../../test/support/session'
import { PATIENCE } from '../../../test/support/patience'
import type { Database } from '../../database/database'
import { separateCallChains } from '../../database/postgres/callChainScope'
import type { Session } from '../../session/session'
import { autoConnectTypes } from '../../channel/types'
import { registerCloudParts } from '../cloudPart'
import { Collection } from '../collection'

let store: TestStore
let database: Database

// One database serves the tests of both sides. The trigger keeps its own record of states in
// StoredState, apart from what the documents do: a part stored with State 0 and later with 1
// leaves the rows 0 and 1, while an update that keeps the State leaves none. Its rows vanish with
// a transaction that is rolled back.
beforeAll(async () => {
  store = await stores.PostgreSQL()
  database = store.open(ordersModel)
  await database.updateSchema()
  for (const statement of [
    'create table "StoredState" ("Part" uuid, "State" int)',
    `create function note_state() returns trigger language plpgsql as $$ begin
       if tg_op = 'INSERT' or new."State" <> old."State" then
         insert into "StoredState" values (new."Code", new."State");
       end if;
       return new; end $$`,
    'create trigger states after insert or update on "Part" for each row execute function note_state()',
  ])
    await database.executeSQL(statement, false)
})
afterAll(() => store.close())
beforeEach(async () => {
  // The comparison at the end of a test reads whole tables, so a row left by an earlier test would
  // count as a difference.
  await database.executeSQL('truncate "Order", "Part", "Line", "History", "StoredState"', false)
})

const sides = { 'the cloud': openCloud, 'a phone': connectPhone }

describe.each(Object.entries(sides))('on %s', (_side, open) => {
  let session: Session
  let disturb: Disturbance | undefined
  beforeEach(async () => {
    ;({ session, disturb } = await open())
  })

  /** Stops at the first hook of the save until the test lets it go on. */
  async function holdSave(save: () => Promise<boolean>): Promise<() => Promise<boolean>> {
    // The executor of a promise runs at once, so the real function has replaced this empty one
    // before the hook can call it.
    let release = (): void => {}
    const held = new Promise<void>((resolve) => (release = resolve))
    let reach = (): void => {}
    const reached = new Promise<void>((resolve) => (reach = resolve))
    // All hooks wait for the same promise. Once it is released, later calls pass through without a
    // stop, so this hook may stay in place for the saves that follow.
    hookWork.run = () => {
      reach()
      return held
    }
    const saved = save()
    // From here on the save is inside its hook, and what the test does next falls into the middle
    // of it. If the save ended without reaching a hook, this would wait until the test times out.
    await reached
    return () => {
      release()
      return saved
    }
  }

  function newOrder(): { order: Order; part: Part } {
    const order = new Order(session)
    // The order comes from the constructor and not from the insert of a list, so it is marked as
    // new by hand.
    order.inserted = true
    return { order, part: order.parts.insert({ State: 0 }) }
  }

  test('what is changed or deleted during a save is a change for the next one', async () => {
    const { order, part } = newOrder()
    const line = part.lines.insert({ Quantity: 1 })
    const end = await holdSave(() => order.save())
    part.State = 1
    line.deleted = true
    // The list is evaluated from left to right, so the values after the awaited end are those
    // after the save. The save has stored State 0, which makes 0 the original value and 1 a
    // change. The line counts as stored, so the next save has to delete its row.
    expect([await end(), part.getOriginalValue('State'), line.inserted]).toEqual([true, 0, false])
    await expectSaved(order)
  })

  test('the next save waits for one that runs, and stores what has changed since', async () => {
    const { order, part } = newOrder()
    const end = await holdSave(() => order.save())
    order.Note = 'changed'
    part.State = 1
    // Both start while the first save is still held, and they overlap, since the order contains
    // the part.
    const later = [part.save(), order.save()]
    expect([await end(), ...(await Promise.all(later)), order.isModified()]).toEqual([
      true,
      true,
      true,
      false,
    ])
    // No further save comes before this comparison: the waiting ones must have stored the note and
    // the state themselves.
    await expectSameInTables([order])
  })

  test('a list waits for its documents, too', async () => {
    const orders = new Collection<Order>(session, Order)
    const { order, part } = newOrder()
    orders.add(order)
    await expectSaved(order)
    Object.assign(part, { State: 1 })
    order.Note = 'changed'
    expect(await Promise.all([part.save(), orders.save()])).toEqual([true, true])
    await expectSameInTables([order])
  })

  test('a new child is saved by the next save, also the first one of its parent', async () => {
    const { order, part } = newOrder()
    const end = await holdSave(() => order.save())
    const line = part.lines.insert({ Quantity: 1 })
    // The line came too late for the running save, so it must still count as new. Otherwise the
    // next save wouldn't insert it.
    expect([await end(), line.inserted]).toEqual([true, true])
    await expectSaved(order)
  })

  test('a child that moves to another parent is there alone', async () => {
    const { order, part } = newOrder()
    const other = order.parts.insert({ State: 0 })
    for (const Quantity of [1, 2]) part.lines.insert({ Quantity })
    // The loop goes over a copy, as each round takes a line out of the list. The first round
    // leaves the part one line, the second none, so both cases are tested.
    for (const line of Array.from(part.lines)) {
      const end = await holdSave(() => order.save())
      other.lines.add(line)
      expect([await end(), [...part.lines].includes(line), other.lines.rows.at(-1)]).toEqual([
        true,
        false,
        line,
      ])
      await expectSaved(order)
    }
  })

  test('a stored child goes with a new parent that is deleted again', async () => {
    const { order, part } = newOrder()
    const line = part.lines.insert({ Quantity: 1 })
    await expectSaved(order)
    const other = order.parts.insert({ State: 0 })
    other.lines.add(line)
    // The new parent never gets a row, but the line has one already. The line left its old part
    // and now belongs to a deleted one, so the table must end without it.
    other.setDeleted(true)
    await expectSaved(order)
  })

  test('a child that was loaded with its parent comes back when its move is undone', async () => {
    const { order, part } = newOrder()
    part.lines.insert({ Quantity: 1 })
    await expectSaved(order)
    // Two levels below the orders bring in the parts and their lines, so the line belongs to a
    // loaded list and not to one filled by inserts.
    const orders = await Order.loadCollection(session, {}, { childLevel: 2 })
    const [from, to] = [orders.rows[0]!.parts.rows[0]!, orders.insert({}).parts.insert({ State: 0 })]
    to.lines.add(from.lines.rows[0]!)
    orders.undoChanges()
    expect([from.lines.length, to.lines.length, orders.length]).toEqual([1, 0, 1])
  })

  test('a list keeps what comes into it during its save', async () => {
    const orders = new Collection<Order>(session, Order)
    orders.add(newOrder().order)
    const end = await holdSave(() => orders.save())
    const { order } = newOrder()
    orders.add(order)
    expect([await end(), order.inserted]).toEqual([true, true])
    hookWork.run = () => undefined
    expect(await orders.save()).toBe(true)
    await expectSameInTables([...orders])
  })

  test('a list that shows another one’s documents keeps what changes during its save', async () => {
    const [orders, shown] = [new Collection<Order>(session, Order), new Collection<Order>(session, Order)]
    const { order, part } = newOrder()
    orders.add(order)
    shown.setCollection(orders)
    const end = await holdSave(() => shown.save())
    order.Note = 'changed'
    part.State = 1
    expect([await end(), order.Note, part.State]).toEqual([true, 'changed', 1])
    await expectSaved(order)
  })

  test('a save that fails leaves nothing of what its hooks have done', async () => {
    const { order, part } = newOrder()
    hookWork.run = (phase) => {
      if (phase === 'afterSave') throw new Error('The mail server is away')
    }
    expect([await order.save(), part.history.length]).toEqual([false, 0])
    // The second failure shows that the first has left nothing behind. After the successful save
    // exactly one row of history may exist; a leftover of either attempt would make it more.
    expect([await order.save(), part.history.length]).toEqual([false, 0])
    await expectSaved(order)
    expect(part.history.length).toBe(1)
  })

  // The dice get the seed, but the pauses run on real timers, so the same seed may still
  // interleave the saves differently.
  test.each(seeds(15))('random work %i', (seed) => workAndSave(session, dice(seed), disturb))
})

/**
 * Takes the hook away first, so that a held or failing one from the test can't disturb this save.
 * The order must be the only one with rows, because the tables are compared as a whole.
 */
async function expectSaved(order: Order): Promise<void> {
  hookWork.run = () => undefined
  expect([await order.save(), order.isModified()]).toEqual([true, false])
  await expectSameInTables([order])
}

/** Something that happens to the session now and then. */
interface Disturbance {
  now: () => void
  end: () => void
}

interface Side {
  session: Session
  disturb?: Disturbance
}

async function openCloud(): Promise<Side> {
  const { application, session } = openSession({ offline: false, register: registerOrders })
  application.logWriter = () => undefined
  separateCallChains(application)
  session.defaultInstance.set('Orders', database)
  return { session }
}

async function connectPhone(): Promise<Side> {
  const link = linkPhoneAndCloud({
    register(application) {
      application.logWriter = () => undefined
      registerOrders(application)
      if (application.isOffline()) return
      registerCloudParts(application, ordersOfEverybody)
      // The cloud's sessions get the database here. The phone's session is given none and has to
      // save through the link.
      application.identify = async (session) => {
        session.defaultInstance.set('Orders', store.open(ordersModel))
      }
    },
  })
  const sync = link.phone.sync!
  link.phone.asksCloud = true
  sync.autoConnect = autoConnectTypes.alwaysConnected
  sync.enabled = true
  // Waits until the cloud has dropped its sessions, so that none reaches into the next test.
  onTestFinished(async () => {
    sync.enabled = false
    await vi.waitFor(() => expect(link.cloud.sessionMap.size).toBe(0), PATIENCE)
  })
  expect(await sync.connect()).toBe(true)
  const { DO } = sync
  const patience = DO.commandTimeout
  let count = 0
  return {
    session: link.phone,
    disturb: {
      // Calls alternate between two disturbances: the first makes the link deaf, the second cuts
      // it, the third switches the deafness back, the fourth cuts again. The short timeout stays
      // until the end, so that a lost answer doesn't hold up the work for long.
      now() {
        DO.commandTimeout = 150
        if (++count % 2 === 0) link.cut()
        else link.deaf = !link.deaf
      },
      end() {
        link.deaf = false
        DO.commandTimeout = patience
      },
    },
  }
}

async function workAndSave(
  session: Session,
  roll: (limit: number) => number,
  disturb?: Disturbance,
): Promise<void> {
  // Gives undefined for an empty list, so the callers must cope with finding nothing to work on.
  const pick = <T>(list: readonly T[]): T | undefined => list[roll(list.length)]
  const orders = new Collection<Order>(session, Order)
  const living = () => [...orders].filter((order) => !order.deleted)
  const addOrder = () => orders.insert({ Note: `new ${roll(100)}` }).parts.insert({ State: 0 })
  addOrder()
  addOrder()
  // Hooks save these documents, too. Their own save may be undone afterwards.
  const others = new Collection<Order>(session, Order)
  for (let i = 0; i < 3; i++) others.insert({ Note: 'other' })
  const workOnOthers = async () => {
    const other = pick([...others])!
    other.Note = `other ${roll(100)}`
    await pick([other, others])!.save()
  }
  // Runs inside the saves: it delays them, on the cloud it sometimes saves other documents within
  // them, and now and then it makes them fail.
  hookWork.run = async () => {
    await pause(roll(4))
    if (!session.asksCloud && roll(4) === 0) await workOnOthers()
    if (roll(6) === 0) throw new Error('The mail server is away')
  }
  // Saves are collected and not awaited, so later steps change documents while these still run.
  const saves: Promise<unknown>[] = []
  // Each step picks one entry. Inserting a line stands here twice and therefore comes up twice as
  // often as the others.
  const work: (() => unknown)[] = [
    () => saves.push(pick([...orders])?.save() ?? Promise.resolve()),
    () => saves.push(orders.save()),
    () => saves.push(pick(partsOf(orders))?.save() ?? Promise.resolve()),
    () => saves.push(saveInTransaction(pick([orders, ...orders])!, roll(2) === 0)),
    () => Object.assign(pick(living()) ?? {}, { Note: `note ${roll(100)}` }),
    () => Object.assign(pick(partsOf(orders)) ?? {}, { State: roll(5) }),
    () => Object.assign(pick(linesOf(orders)) ?? {}, { Quantity: roll(9) }),
    () => roll(3) === 0 && addOrder(),
    () => pick(living())?.parts.insert({ State: roll(5) }),
    () => pick(partsOf(orders))?.lines.insert({ Quantity: roll(9) }),
    () => pick(partsOf(orders))?.lines.insert({ Quantity: roll(9) }),
    () => roll(4) === 0 && pick(living())?.setDeleted(true),
    () => roll(3) === 0 && pick(partsOf(orders))?.setDeleted(true),
    () => pick(linesOf(orders))?.setDeleted(true),
    () => move(pick(linesOf(orders)), pick(partsOf(orders))),
    () => movePart(pick(partsOf(orders)), pick(living())),
  ]
  for (let step = 0; step < 60; step++) {
    pick(work)!()
    if (roll(10) === 0) disturb?.now()
    if (roll(2) === 0) await pause(roll(4))
  }
  // The link must work normally again before the open saves are awaited and the last ones are
  // made.
  disturb?.end()
  // The results don't matter here, since hooks and cuts make some saves fail. They only have to
  // settle before the final save, which must succeed and store whatever is still unsaved.
  await Promise.all(saves)
  hookWork.run = () => undefined
  expect(await orders.save(), [...orders].map((order) => order.getDocErrors()).join()).toBe(true)
  expect(await others.save()).toBe(true)
  expect([orders, others].map((list) => list.isModified())).toEqual([false, false])
  await expectSameInTables([...living(), ...others])
}

/** Whoever opens a transaction may undo what was saved in it. */
async function saveInTransaction(subject: Order | Collection<Order>, isUndone: boolean): Promise<void> {
  // A phone saves through the cloud, so a transaction opened here wouldn't contain its save.
  if (subject.app.asksCloud) return
  const undone = new Error('Changed my mind')
  await database
    .transaction(async () => {
      await subject.save()
      // Keeps the transaction open after the save has ended, so that other steps can fall between
      // the save and its commit or rollback.
      await pause(2)
      if (isUndone) throw undone
    })
    .catch((error: unknown) => {
      // Only the very error that was thrown to undo the transaction is swallowed. Whatever else
      // goes wrong still fails the test.
      if (error !== undone) throw error
    })
}

function movePart(part: Part | undefined, order: Order | undefined): void {
  if (part && order) order.parts.add(part)
}

function move(line: Line | undefined, part: Part | undefined): void {
  if (line && part) part.lines.add(line)
}

const partsOf = (orders: Iterable<Order>) =>
  [...orders].flatMap((order) => [...order.parts]).filter((part) => !part.isDeleted())
/**
 * Starts from the living parts, so the lines of a deleted part drop out with it, even when they
 * aren't marked as deleted themselves.
 */
const linesOf = (orders: Iterable<Order>) =>
  partsOf(orders)
    .flatMap((part) => [...part.lines])
    .filter((line) => !line.deleted)

async function expectSameInTables(orders: readonly Order[]): Promise<void> {
  const parts = partsOf(orders)
  const lines = linesOf(orders)
  const history = parts.flatMap((part) => [...part.history].map(({ State }) => [part.Code, State]))
  // Lines are compared twice, by their own column and by the parent that holds them, which finds a
  // moved line whose key still names the old part. The history must match both its own table and
  // the trigger's record. States of parts that no longer have a row are left out of the latter.
  const shown = new Map<string, unknown[][]>([
    ['select "Code", "Note" from "Order"', orders.map(({ Code, Note }) => [Code, Note])],
    ['select "Code", "Order", "State" from "Part"', parts.map((part) => [part.Code, part.Order, part.State])],
    [
      'select "Code", "Part", "Quantity" from "Line"',
      lines.map((line) => [line.Code, line.Part, line.Quantity]),
    ],
    ['select "Code", "Part" from "Line"', lines.map(({ Code, parent }) => [Code, (parent as Part).Code])],
    ['select "Part", "State" from "History"', history],
    ['select "Part", "State" from "StoredState" where "Part" in (select "Code" from "Part")', history],
  ])
  // The queries give no order and the codes may differ in case, so both sides become sorted texts
  // in capitals. Duplicates stay, so a row of history written twice is noticed.
  const texts = (rows: unknown[][]) => rows.map((row) => row.join(' ').toUpperCase()).toSorted()
  for (const [sql, documents] of shown) {
    const { rows } = await database.executeSQL(sql, true)
    expect(texts(rows.map((row) => Object.values(row))), sql).toEqual(texts(documents))
  }
}

const pause = (time: number) => new Promise((resolve) => setTimeout(resolve, time))

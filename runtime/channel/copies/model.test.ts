// How copies of records stay right on phones that lose their network at any moment: a small model of two phones and a
// cloud. The first rules hold in every run. Each of the others breaks one of them, so the model would notice it.

import { expect, test } from 'vitest'
import { randomNumbers } from '../../../test/support/randomNumbers'

const RUNS = 1000
const STEPS = 60
const PEOPLE = ['ada', 'bea'] as const
const RECORDS = [0, 1, 2]

interface Row {
  owner: string
  value: string
}
interface Change {
  key: string
  user: string
  record: number
  value: string
  /** The cloud has sent the record while this change waited. */
  isCovered?: boolean
}
/** What the phone keeps when it is killed. Each step between two `yield`s is one transaction. */
interface Phone {
  user: string
  rows: Map<number, string>
  outbox: Change[]
  position: number
  /** Records whose copies may be wrong. */
  toRenew: Set<number>
  exchange?: Generator<void> | undefined
}
/** `before`: who could load the record until then, so that nobody else hears of it. */
interface Note {
  id: number
  record: number
  before: string
}
interface Rules {
  /** The position is stored with the changes that led to it. */
  positionWithRows: boolean
  /** A refused change goes, and its user is told. */
  refusedGoes: boolean
  /**
   * After a change was refused, or when it lay on top of what the cloud had sent, its record is asked for again. The note of
   * a later change may lie before the phone's position.
   */
  renews: boolean
  /** Notes are read only when nothing older can still appear. */
  settledOnly: boolean
}

const SOUND: Rules = { positionWithRows: true, refusedGoes: true, renews: true, settledOnly: true }

/** Says what was wrong at the end, if anything. */
function run(seed: number, rules: Rules): string | undefined {
  const random = randomNumbers(seed)
  const some = <T>(items: readonly T[]): T => items[Math.floor(random() * items.length)]!
  const cloud: Row[] = RECORDS.map((record) => ({ owner: some(PEOPLE), value: `first ${record}` }))
  const notes: Note[] = []
  const open = new Map<number, () => void>()
  const done = new Map<string, boolean>()
  const times = new Map<string, number>()
  const told = new Set<string>()
  const made: string[] = []
  const strange: string[] = []
  const phones: Phone[] = PEOPLE.map((user) => ({
    user,
    rows: new Map(),
    outbox: [],
    position: 0,
    toRenew: new Set(),
  }))
  let lastId = 0

  /** Draws the id now and stores at the end of the transaction. */
  const begin = (record: number, change: (row: Row) => void): number => {
    const id = ++lastId
    open.set(id, () => {
      open.delete(id)
      notes.push({ id, record, before: cloud[record]!.owner })
      change(cloud[record]!)
    })
    return id
  }
  /** Whether the change is stored. A repetition gets the first answer. */
  const save = ({ key, user, record, value }: Change): boolean => {
    if (!done.has(key)) {
      const row = cloud[record]!
      const isStored = row.owner === user
      if (isStored) {
        open.get(begin(record, () => (row.value = value)))!()
        times.set(key, (times.get(key) ?? 0) + 1)
      }
      done.set(key, isStored)
    }
    return done.get(key)!
  }
  /** The records as they are now, those that are gone, and the new position. */
  const newsFor = (user: string, from: number) => {
    const settled = rules.settledOnly ? Math.min(lastId, ...[...open.keys()].map((id) => id - 1)) : Infinity
    const read = notes.filter(({ id }) => id > from && id <= settled)
    const isFirst = from === 0
    const records = isFirst ? RECORDS : read.map(({ record }) => record)
    const rows = records.filter((record) => cloud[record]!.owner === user)
    const gone = read.filter(({ record, before }) => before === user && cloud[record]!.owner !== user)
    const position = rules.settledOnly ? settled : Math.max(from, ...read.map(({ id }) => id))
    return { rows: rows.map((record) => [record, cloud[record]!.value] as const), gone, position }
  }
  const put = (phone: Phone, record: number, value: string): void => {
    // What still waits stays on top.
    const waiting = phone.outbox.filter((change) => change.record === record && change.user === phone.user)
    for (const change of waiting) change.isCovered = true
    phone.rows.set(record, waiting.at(-1)?.value ?? value)
  }
  function* exchange(phone: Phone): Generator<void> {
    yield
    const { rows, gone, position } = newsFor(phone.user, phone.position)
    yield
    phone.position = position
    if (!rules.positionWithRows) yield
    for (const { record, before } of gone) {
      if (before !== phone.user) strange.push(`${phone.user} heard of ${record}`)
      phone.rows.delete(record)
    }
    for (const [record, value] of rows) put(phone, record, value)
    for (const change of phone.outbox.filter(({ user }) => user === phone.user)) {
      yield
      const isStored = save(change)
      yield
      if (!isStored && !rules.refusedGoes) continue
      phone.outbox = phone.outbox.filter(({ key }) => key !== change.key)
      if (!isStored) told.add(change.key)
      if (rules.renews && (change.isCovered || !isStored)) phone.toRenew.add(change.record)
    }
    for (const record of phone.toRenew) {
      yield
      const { owner, value } = cloud[record]!
      yield
      phone.toRenew.delete(record)
      if (owner === phone.user) put(phone, record, value)
      else phone.rows.delete(record)
    }
  }
  const signIn = (phone: Phone, user: string): void => {
    Object.assign(phone, { user, rows: new Map(), position: 0, toRenew: new Set(), exchange: undefined })
  }

  const steps: ((phone: Phone) => void)[] = [
    (phone) => {
      const record = some([...phone.rows.keys(), undefined])
      if (record === undefined) return
      const key = `${seed}-${made.length}`
      made.push(key)
      phone.rows.set(record, key)
      phone.outbox.push({ key, user: phone.user, record, value: key })
    },
    () => void begin(some(RECORDS), (row) => (row.value = `shop ${random()}`)),
    () => void begin(some(RECORDS), (row) => (row.owner = some(PEOPLE))),
    () => open.get(some([...open.keys(), 0]))?.(),
    // The phone is killed, or the network is: both forget what was under way.
    (phone) => (phone.exchange = undefined),
    (phone) => random() < 0.2 && signIn(phone, some(PEOPLE)),
  ]
  const goOn = (phone: Phone): void => {
    phone.exchange ??= exchange(phone)
    if (phone.exchange.next().done) phone.exchange = undefined
  }
  for (let i = 0; i < STEPS; i++) (random() < 0.6 ? goOn : some(steps))(some(phones))

  // In the end everybody has a network, and whoever has left something on a phone comes back to it.
  for (const end of open.values()) end()
  for (const phone of phones) {
    phone.exchange = undefined
    for (const user of new Set([...phone.outbox.map((change) => change.user), phone.user])) {
      if (phone.user !== user) signIn(phone, user)
      for (const _ of exchange(phone));
    }
  }
  for (const phone of phones) for (const _ of exchange(phone));
  for (const { user, rows, outbox } of phones) {
    const own = RECORDS.filter((record) => cloud[record]!.owner === user)
    const wanted = own.map((record) => [record, cloud[record]!.value])
    if (outbox.length > 0) return 'a change waits for ever'
    if (JSON.stringify([...rows].sort(([a], [b]) => a - b)) !== JSON.stringify(wanted))
      return 'a copy is wrong'
  }
  if (made.some((key) => (times.get(key) ?? 0) + (told.has(key) ? 1 : 0) !== 1)) return 'a change is lost'
  return strange[0]
}

function failures(rules: Rules): Set<string> {
  const found = Array.from({ length: RUNS }, (_, seed) => run(seed + 1, rules))
  return new Set(found.filter((failure) => failure !== undefined))
}

test('phones end with what the cloud has for them, and each change is done once or refused aloud', () => {
  expect(failures(SOUND)).toEqual(new Set())
})

test.each<[Partial<Rules>, string]>([
  [{ positionWithRows: false }, 'a copy is wrong'],
  [{ refusedGoes: false }, 'a change waits for ever'],
  [{ renews: false }, 'a copy is wrong'],
  [{ settledOnly: false }, 'a copy is wrong'],
])('with %o that no longer holds', (rule, failure) => {
  expect(failures({ ...SOUND, ...rule })).toContain(failure)
})

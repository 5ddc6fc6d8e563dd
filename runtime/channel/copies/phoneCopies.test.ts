// Two phones with copies of the cloud's documents, while their users work on, and connections, phones and answers get lost.
// In the end each phone has exactly what its user may see, and each change was made once or its user was told.
// `COPY_RUNS=1000 npx vitest run runtime/channel/copies/phoneCopies.test.ts` tries that more often, and `COPY_SEED` repeats
// one run.

import initSqlJs from 'sql.js'
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { linkPhoneAndCloud, listen } from '../../../test/support/phoneAndCloud'
import type { PhoneAndCloud } from '../../../test/support/phoneAndCloud'
import { createTestDatabase } from '../../../test/support/postgres'
import type { TestDatabase } from '../../../test/support/postgres'
import { systemClock } from '../../../common/clock'
import { readServiceSettings } from '../../../common/serviceSettings'
import { PATIENCE } from '../../../test/support/patience'
import { randomNumbers } from '../../../test/support/randomNumbers'
import { Market, Shop, townModel } from '../../../test/support/town'
import type { Application } from '../../application/application'
import { PostgresPools } from '../../database/postgres/pools'
import { postgresClass } from '../../database/postgres/postgres'
import { SqlitePools } from '../../database/sqlite/pools'
import { TurnQueue } from '../../database/transactions/turnQueue'
import { SqlJsEngine } from '../../../common/sqlite/sqlJsEngine'
import type { DatabaseStorage, StoredDatabase } from '../../../common/sqlite/sqlJsEngine'
import { sqliteClass } from '../../database/sqlite/sqlite'
import { cloudPart, onCloud, registerCloudParts } from '../../documents/cloudPart'
import { Collection } from '../../documents/collection'
import { documentClass, registerDocuments } from '../../documents/documentClass'
import { documentsOf } from '../../documents/documents'
import { defineSchema } from '../../documents/documentSchema'
import type { SavePhase } from '../../documents/saving/documentSaving'
import { StatusError } from '../../errors/statusError'
import type { Session } from '../../session/session'
import type { Visitor } from '../../session/visitor'
import { dataMapLists } from '../../values/runtime'
import { InterruptedError } from '../phone/askedCommands'
import { autoConnectTypes } from '../types'
import { keepCopies } from './cloudCopies'
import type { Changes } from './copyKeeper'
import { copiesOf, copyToPhone } from './copiedSide'

const { COPY_RUNS = '5', COPY_SEED = '1' } = process.env
const STEPS = 60

class Copied extends documentClass(
  defineSchema({
    name: 'Test.Copied',
    model: 'Town',
    table: 'Shop',
    properties: {
      Code: { type: 'id', key: true, required: true },
      Name: { type: 'vc', required: true },
      Owner: { type: 'vc' },
      Rating: { type: 'd' },
    },
    remoteMethods: {},
    services: ['synchronization'],
    apart: ['Rating'],
  }),
  { rename: onCloud<[code: string, name: string], boolean>() },
) {
  override onSave(phase: SavePhase): unknown {
    return this.isSynchronizing() ? hook?.(this, phase) : undefined
  }
}

/** What the class does on phones with what others have changed. */
let hook: ((copied: Copied, phase: SavePhase) => unknown) | undefined

/** Everybody has the same copies of them. */
class Person extends documentClass(
  defineSchema({
    name: 'Test.Person',
    model: 'Town',
    table: 'Owner',
    properties: { Code: { type: 'vc', key: true, required: true }, Name: { type: 'vc' } },
    collections: { shops: { of: 'Test.Copied', keys: { Owner: 'Code' } } },
    remoteMethods: {},
    services: ['synchronization'],
  }),
) {
  override onSearch(text: string): Promise<Collection> {
    return Person.loadCollection(this.app, { Name: text })
  }
}

/** It has the same table as another one, so that phones get no copies of it. */
class Sign extends documentClass(
  defineSchema({
    name: 'Test.Sign',
    model: 'Town',
    table: 'Shop',
    properties: { Code: { type: 'id', key: true }, Name: { type: 'vc' } },
    services: ['synchronization'],
  }),
) {}

/** Only the newest version of the app has it. */
class Label extends documentClass(
  defineSchema({
    name: 'Test.Label',
    model: 'Town',
    table: 'Tag',
    properties: { Number: { type: 'ai', key: true }, Text: { type: 'vc' } },
    remoteMethods: {},
    services: ['synchronization'],
  }),
) {}

/** Classes that the newest version of the app no longer has. */
const withdrawn = new Set<unknown>()
/** Whether phones still have the version before. */
let isPhoneOld = false

const pools = new PostgresPools()
class CloudTown extends postgresClass(pools) {
  override schema = townModel
}

let server: TestDatabase

beforeAll(async () => {
  server = await createTestDatabase()
  const database = new CloudTown()
  database.setOptions(server.url)
  await database.updateSchema()
})

afterAll(async () => {
  await pools.end()
  await server.drop()
})

/** A name that the cloud refuses. */
const TAKEN = 'Da Gino'
/** Instead of this one a document keeps the name that it has. */
const NO_NAME = '?'

/** Happens while the cloud deletes a document. */
let meanwhile: (() => Promise<unknown>) | undefined

/** How often each change was stored on the cloud: a new name, or "gone" with the key of a document. */
const stored = new Map<string, number>()

/** What a phone has stored. It stays when the phone is switched off, and all its tabs use it. */
interface Disk {
  isFull?: boolean
  database: StoredDatabase
  readonly turns: Map<string, TurnQueue>
}

/** One tab of the app on a phone. */
interface Phone {
  user: string
  link: PhoneAndCloud
  readonly disk: Disk
  /** The share of writes before or after which the phone is switched off. */
  danger: number
  isOn: boolean
}

class SwitchedOff extends Error {}

/** A disk as one life of the phone sees it. */
function diskOf(phone: Phone, random: () => number): DatabaseStorage {
  const { disk } = phone
  let isOver = false
  const mayEnd = (): void => {
    if (!isOver && random() < phone.danger) {
      isOver = true
      phone.isOn = false
    }
    if (isOver) throw new SwitchedOff('The phone was switched off')
  }
  return {
    takeTurn(name) {
      const turns = disk.turns.get(name) ?? new TurnQueue()
      disk.turns.set(name, turns)
      return turns.take()
    },
    version: async () => disk.database.version,
    read: async () => disk.database,
    async write(_name, bytes, previous) {
      if (disk.isFull) throw new Error('No space left')
      mayEnd()
      expect(disk.database.version).toBe(previous)
      disk.database = { version: previous + 1, bytes }
      mayEnd()
      return disk.database.version
    },
  }
}

async function switchOn(phone: Phone, random: () => number): Promise<void> {
  const { danger } = phone
  Object.assign(phone, { isOn: true, danger: 0 })
  const phonePools = new SqlitePools(new SqlJsEngine(initSqlJs, diskOf(phone, random)))
  class PhoneTown extends sqliteClass(phonePools) {
    override schema = townModel
  }
  phone.link = linkPhoneAndCloud({
    register(application: Application) {
      application.logWriter = () => undefined
      application.uncaughtExceptionHandler = () => undefined
      registerDocuments(
        application,
        [Copied, Person, Shop, Sign].filter(
          (known) => !withdrawn.has(known) || (isPhoneOld && application.isOffline()),
        ),
      )
      const { createSync } = application
      application.createSync = (session) => {
        const channel = createSync!(session)
        channel.dataStore = 'Town'
        return channel
      }
      if (application.isOffline()) {
        application.classes.register('Town', PhoneTown)
        copyToPhone(application, ({ name }: { name?: string }) => name)
        return
      }
      application.identify = async (session, { name, shop }) => {
        // The cloud may know more of a user at his next connection.
        session.visitor = {
          user: String(name),
          guest: crypto.randomUUID(),
          ...(typeof shop === 'string' && { shop }),
        }
        // Everybody has a network of his own. The cloud limits what one network saves in an hour.
        session.device.ipAddress = String(name)
      }
      const own = [{ Owner: 'user' }, { Owner: 'shop' }] as const
      const part = cloudPart(Copied, {
        load: own,
        insert: { rows: own, columns: ['Name'] },
        update: { rows: own, columns: ['Name'] },
        delete: own,
        call: {
          rename: {
            by: 'user',
            async run(session, code, name) {
              const copied = await Copied.loadByKey(session, String(code))
              return copied !== null && Object.assign(copied, { Name: name }).save()
            },
          },
        },
        onValidate(copied) {
          if (copied.Name === NO_NAME) copied.Name = String(copied.getOriginalValue('Name'))
          if (copied.Name === TAKEN) copied.setError(`There is «${copied.Name}» already`, 'Name')
        },
        async onSave(copied, phase) {
          if (phase === 'beforeSave' && copied.deleted) await meanwhile?.()
          if (phase !== 'afterSave') return
          const { dataStore, Name, Code, deleted, inserted, originalValues } = copied
          const change = deleted ? `gone ${Code}` : inserted || originalValues?.has('Name') ? Name! : ''
          dataStore!.onTransactionEnd(
            (isStored) => isStored && stored.set(change, (stored.get(change) ?? 0) + 1),
          )
        },
      })
      const names = { rows: 'everybody', columns: ['Name'] } as const
      const people = cloudPart(Person, { load: 'everybody', insert: names, update: names })
      registerCloudParts(application, withdrawn.has(Person) ? [part] : [part, people])
      application.services = readServiceSettings({ CIPHER_KEY: 'of the copies' })
      application.remoteDBurls = { Town: server.url }
      application.classes.register('Town', CloudTown)
      keepCopies(application, ({ user }) => user)
    },
  })
  const { sync } = phone.link.phone
  phone.link.phone.asksCloud = true
  sync!.autoConnect = autoConnectTypes.alwaysConnected
  sync!.connectOptions = { name: phone.user }
  sync!.DO.commandTimeout = 100
  copiesOf(phone.link.phone).patience = 50
  await sync!.DO.dataStore!.updateSchema()
  phone.link.phone.application.schemas.updated.set('Town', true)
  sync!.enabled = true
  await sync!.connect()
  phone.danger = danger
}

function switchOff({ link }: Phone): void {
  link.phone.sync!.enabled = false
}

async function openPhone(
  user: string,
  random: () => number,
  disk: Disk = { database: { version: 0, bytes: null }, turns: new Map() },
): Promise<Phone> {
  const phone = { user, disk, danger: 0 } as unknown as Phone
  await switchOn(phone, random)
  return phone
}

async function copiesOn({ link }: Phone): Promise<Copied[]> {
  return [...(await Copied.loadCollection(link.phone, {}, { remote: false }))]
}

/** Somebody else takes the phone. */
async function signIn(phone: Phone, user: string): Promise<void> {
  phone.user = user
  const sync = phone.link.phone.sync!
  sync.enabled = false
  sync.connectOptions = { name: user }
  sync.enabled = true
  await sync.connect()
}

/** A connection that was broken earlier may still end now. The next exchange goes on where this one stopped. */
function exchangeAtLast({ link }: Phone): Promise<void> {
  const attempt = async (): Promise<void> => {
    expect(await link.phone.sync!.connect()).toBe(true)
    await copiesOf(link.phone).exchange()
  }
  return vi.waitFor(attempt, { timeout: PATIENCE, interval: 5 })
}

const values = (shops: Iterable<Copied>): string[] =>
  [...shops].map(({ Code, Name }) => `${Code} ${Name}`).toSorted((a, b) => (a < b ? -1 : 1))

const seeds = Array.from({ length: Number(COPY_RUNS) }, (_, i) => i + Number(COPY_SEED))

// The runs share the cloud, but each has people of its own.
test.concurrent.each(seeds)('run %i', async (seed) => {
  const random = randomNumbers(seed)
  const PEOPLE = [`ada ${seed}`, `bea ${seed}`] as const
  const some = <T>(items: readonly T[]): T => items[Math.floor(random() * items.length)]!
  const [first, second] = [await openPhone(PEOPLE[0], random), await openPhone(PEOPLE[1], random)]
  const phones = [first, second, await openPhone(PEOPLE[0], random, first.disk)]
  const office = phones[0]!.link.cloud.createSession('office')
  const insert = async (session: Session, Owner: string, Name: string): Promise<boolean> => {
    const shop = new Copied(session, { Code: crypto.randomUUID().toUpperCase(), Name, Owner })
    shop.inserted = true
    return shop.save()
  }
  for (let i = 0; i < 3; i++) expect(await insert(office, some(PEOPLE), `first ${i}`)).toBe(true)

  /** The changes of the phones, each with whether its user was told that it is stored. */
  const made = new Map<string, boolean>()
  const change = async (name: string, save: () => Promise<boolean>): Promise<void> => {
    made.set(name, false)
    made.set(name, await save().catch(() => false))
  }
  const edit = async (phone: Phone, apply: (copy: Copied) => string): Promise<void> => {
    const copies = await Copied.loadCollection(phone.link.phone, {}).catch(() => [])
    const copy = some([...copies])
    if (copy) await change(apply(copy), () => copy.save())
  }
  const inOffice = async (apply: (shop: Copied) => unknown): Promise<void> => {
    const shop = some([...(await Copied.loadCollection(office, { Owner: some(PEOPLE) }))])
    if (!shop) return
    apply(shop)
    await shop.save()
  }
  const work: Promise<unknown>[] = []
  const steps = [
    (phone: Phone) => edit(phone, (copy) => (copy.Name = `${seed} ${made.size}`)),
    (phone: Phone) => edit(phone, (copy) => (copy.Name = `${seed} ${made.size}`)),
    (phone: Phone) => edit(phone, (copy) => ((copy.deleted = true), `gone ${copy.Code}`)),
    (phone: Phone) => {
      const name = `${seed} ${made.size}`
      return change(name, () => insert(phone.link.phone, phone.user, name))
    },
    () => inOffice((shop) => (shop.Name = `office ${random()}`)),
    () => inOffice((shop) => (shop.Owner = some(PEOPLE))),
    () => inOffice((shop) => (shop.Code = crypto.randomUUID().toUpperCase())),
    () => insert(office, some(PEOPLE), `office ${random()}`),
    async ({ link }: Phone) => link.cut(),
    async ({ link }: Phone) => void (link.deaf = !link.deaf),
    async ({ link }: Phone) => void (link.unreachable = !link.unreachable),
    async ({ link }: Phone) =>
      void work.push(
        copiesOf(link.phone)
          .exchange()
          .catch(() => undefined),
      ),
    async (phone: Phone) => {
      if (random() < 0.3) await signIn(phone, some(PEOPLE))
    },
    () => new Promise((resolve) => setTimeout(resolve, random() * 30)),
  ]
  for (const phone of phones) phone.danger = 0.05
  for (let i = 0; i < STEPS; i++) {
    const phone = some(phones)
    // People close the app at any moment, too.
    if (!phone.isOn || random() < 0.15) {
      switchOff(phone)
      await switchOn(phone, random)
    }
    await some(steps)(phone)
  }
  await Promise.all(work)
  // The copies are those of one user, so all tabs have to agree on him.
  const tab = phones[2]!
  tab.user = first.user
  for (const phone of phones) {
    phone.danger = 0
    switchOff(phone)
    await switchOn(phone, random)
    // Nothing gets lost from here on, however slow the machine is.
    phone.link.phone.sync!.DO.commandTimeout = PATIENCE
  }
  /** The cloud may still be busy with a save whose phone was switched off. It comes with the next exchange. */
  const mustBecomeRight = async (phone: Phone): Promise<void> => {
    const compare = async (): Promise<void> => {
      await exchangeAtLast(phone)
      const own = await Copied.loadCollection(office, { Owner: phone.user })
      expect(values(await copiesOn(phone))).toEqual(values(own))
    }
    await vi.waitFor(compare, { timeout: PATIENCE, interval: 20 })
  }
  // Before anybody else signs in, because the copies are loaded anew then.
  for (const _ of phones) for (const phone of phones) await exchangeAtLast(phone)
  for (const phone of phones) await mustBecomeRight(phone)
  switchOff(phones.pop()!)
  const told = new Set<string>()
  // Whoever has left something on a phone comes back to it.
  for (const user of [...PEOPLE, ...PEOPLE])
    for (const phone of phones) {
      await signIn(phone, user)
      await exchangeAtLast(phone)
      for (const { refused, documents } of await copiesOf(phone.link.phone).notices())
        if (refused !== undefined)
          for (const { deleted, Name, Code } of documents as Copied[])
            told.add(deleted ? `gone ${Code}` : Name!)
    }
  for (const phone of phones) await mustBecomeRight(phone)
  for (const phone of phones) switchOff(phone)

  for (const [name, isSaved] of made) {
    const times = (stored.get(name) ?? 0) + (told.has(name) ? 1 : 0)
    // Several phones may delete the same document. Whoever got no answer may find his change made or not, but never twice.
    if (name.startsWith('gone')) expect(times > 0 || !isSaved, name).toBe(true)
    else if (isSaved) expect([name, times]).toEqual([name, 1])
    else expect(stored.get(name) ?? 0, name).toBeLessThanOrEqual(1)
  }
})

test('whoever signs in on the phone of somebody else sees nothing of what that one has changed, until the cloud has it', async () => {
  const phone = await openPhone('lia', () => 1)
  const { phone: session, cloud } = phone.link
  const office = cloud.createSession('office')
  const insert = async (owner: Session, Code: string, Name: string): Promise<void> => {
    const person = new Person(owner, { Code, Name })
    person.inserted = true
    expect(await person.save()).toBe(true)
  }
  await insert(office, '1', 'Carla')
  const plugin = session.sync!.DO
  plugin.commandTimeout = PATIENCE
  await exchangeAtLast(phone)
  const copies = copiesOf(session)
  const names = async (): Promise<string[]> =>
    [...(await Person.loadCollection(session, {}, { remote: false }))].map(({ Name }) => Name!).toSorted()
  expect(await names()).toEqual(['Carla'])

  phone.link.unreachable = true
  phone.link.cut()
  await vi.waitFor(() => expect(session.sync!.connectionStatus).toBe('disconnected'), PATIENCE)
  const person = (await Person.loadByKey(session, '1'))!
  person.Name = 'Clara'
  expect(await person.save()).toBe(true)
  await insert(session, '2', 'Dino')
  expect(await names()).toEqual(['Clara', 'Dino'])

  /** The network goes again as soon as the cloud has said who has signed in. */
  const send = plugin.sendCommand.bind(plugin)
  const signInBriefly = async (user: string): Promise<void> => {
    plugin.sendCommand = async (command) => {
      if (command.id !== 'changes') throw new Error('no network')
      return send(command)
    }
    phone.link.unreachable = false
    await signIn(phone, user)
    await expect(copies.exchange()).rejects.toThrow('no network')
    plugin.sendCommand = send
  }
  await signInBriefly('mara')
  expect(await names()).toEqual(['Carla'])
  expect(await copies.state()).toMatchObject({ waiting: 0 })
  await exchangeAtLast(phone)
  const same = (await Person.loadByKey(session, '1'))!
  same.Name = 'Carola'
  expect(await same.save()).toBe(true)
  await exchangeAtLast(phone)
  expect(await names()).toEqual(['Carola'])

  await signInBriefly('lia')
  expect(await names()).toEqual(['Carola', 'Dino'])
  await exchangeAtLast(phone)
  expect(await names()).toEqual(['Clara', 'Dino'])
  const [notice] = await copies.notices()
  expect(notice?.meanwhile).toEqual({ [person.getDNA()]: { Name: 'Carola' } })
  const stored = await Person.loadCollection(office, {})
  expect([...stored].map(({ Name }) => Name!).toSorted()).toEqual(['Clara', 'Dino'])
  switchOff(phone)
})

test('two tabs with different users don’t take the copies from each other again and again', async () => {
  const first = await openPhone('kim', () => 1)
  const second = await openPhone('lou', () => 1, first.disk)
  const asked: string[] = []
  for (const phone of [first, second]) {
    const plugin = phone.link.phone.sync!.DO
    plugin.commandTimeout = PATIENCE
    await exchangeAtLast(phone)
    const send = plugin.sendCommand.bind(plugin)
    plugin.sendCommand = (command) => {
      if (asked.push(command.id) > 300) throw new Error('They never end')
      return send(command)
    }
  }
  await new Copied(first.link.cloud.createSession('office')).dataStore!.executeSQL(
    `insert into "Shop" ("Code", "Name", "Owner")
     select gen_random_uuid(), owner, owner from generate_series(1, 2500), unnest(array['kim', 'lou']) as owner`,
    false,
  )
  await Promise.all([first, second].map(({ link }) => copiesOf(link.phone).reload()))
  // Each of them sees his own all the same.
  for (const { link, user } of [first, second]) {
    const names = [...(await Copied.loadCollection(link.phone, {}))].map(({ Name }) => Name)
    expect([names.length, ...new Set(names)]).toEqual([2500, user])
  }
  // What an app doesn't share has a place only with the user whose copies they are now.
  const Name = 'Diario'
  const saved = [first, second].map(({ link, user }) => {
    const own = new Copied(link.phone, { Code: crypto.randomUUID().toUpperCase(), Name, Owner: user })
    Object.assign(own, { inserted: true, syncChanges: false })
    return own.save()
  })
  expect((await Promise.all(saved)).filter(Boolean)).toHaveLength(1)
  expect(await Copied.loadCollection(first.link.cloud.createSession('office'), { Name })).toHaveLength(0)
  for (const phone of [first, second]) switchOff(phone)
})

test('a phone without any space left reads and saves on the cloud, and has its copies again later', async () => {
  const phone = await openPhone('uma', () => 1)
  const { phone: session, cloud } = phone.link
  session.sync!.DO.commandTimeout = PATIENCE
  const office = cloud.createSession('office')
  const insert = async (owner: Session, Name: string, syncChanges = true): Promise<boolean> => {
    const shop = new Copied(owner, { Code: crypto.randomUUID().toUpperCase(), Name, Owner: 'uma' })
    Object.assign(shop, { inserted: true, syncChanges })
    return shop.save()
  }
  expect(await insert(office, 'Forno')).toBe(true)
  await exchangeAtLast(phone)
  phone.disk.isFull = true
  expect(await insert(session, 'Vini')).toBe(true)
  // What the app doesn't share has no other place.
  expect(await insert(session, 'Diario', false)).toBe(false)
  expect(await insert(office, 'fiori')).toBe(true)
  const names = async (owner: Session): Promise<string[]> =>
    [...(await Copied.loadCollection(owner, { Owner: 'uma' }))].map(({ Name }) => Name!).toSorted()
  const all = ['Forno', 'Vini', 'fiori']
  expect(await names(session)).toEqual(all)
  const { keyset, offset } = dataMapLists.dataPagingModes
  const lists = [keyset, keyset, offset].map((dataPagingMode) =>
    Object.assign(new Collection(session, Copied), { dataPagingMode, dataPageSize: 1, orderBy: 'Name' }),
  )
  for (const list of lists) await list.load()

  phone.disk.isFull = false
  await exchangeAtLast(phone)
  // The cloud sorts names in another way than the phone. So a list goes on where it has begun, and looks through all names once
  // it can't.
  for (const [i, list] of lists.entries()) {
    phone.link.unreachable = i > 0
    if (i > 0) phone.link.cut()
    while ((await list.loadNextPage()) > 0);
    expect(Array.from(list, ({ Name }) => Name)).toEqual(['fiori', 'Forno', 'Vini'])
  }
  phone.link.unreachable = false
  await exchangeAtLast(phone)
  expect(values(await copiesOn(phone))).toHaveLength(3)
  expect(await copiesOf(session).state()).toEqual({ waiting: 0, isComplete: true })
  expect(await names(office)).toEqual(all)
  switchOff(phone)
})

test('a document that its former user deletes while he loses it is gone for the next one, too', async () => {
  const [former, next] = [await openPhone('noa', () => 1), await openPhone('mia', () => 1)]
  for (const { link } of [former, next]) link.phone.sync!.DO.commandTimeout = PATIENCE
  copiesOf(former.link.phone).patience = PATIENCE
  const Code = crypto.randomUUID().toUpperCase()
  const shop = new Copied(former.link.cloud.createSession('office'), { Code, Name: 'Sue', Owner: 'noa' })
  shop.inserted = true
  expect(await shop.save()).toBe(true)
  await exchangeAtLast(former)
  const own = (await Copied.loadByKey(former.link.phone, Code))!
  own.deleted = true
  let moving: Promise<unknown> | undefined
  meanwhile = async () => {
    shop.Owner = 'mia'
    moving = shop.save()
    await Promise.race([moving, new Promise((resolve) => setTimeout(resolve, 500))])
    await exchangeAtLast(next)
  }
  onTestFinished(() => (meanwhile = undefined))
  expect(await own.save()).toBe(true)
  expect(await moving!.catch(() => false)).toBeTypeOf('boolean')
  await exchangeAtLast(next)
  expect(await copiesOn(next)).toEqual([])
  expect(stored.get(`gone ${Code}`)).toBe(1)
  switchOff(former)
  switchOff(next)
})

test('somebody who was away for too long hears what others had written, too', async () => {
  const phone = await openPhone('ugo', () => 1)
  const { phone: session, cloud } = phone.link
  session.sync!.DO.commandTimeout = PATIENCE
  const office = cloud.createSession('office')
  const inOffice = new Person(office, { Code: 'ugo', Name: 'Ugo' })
  inOffice.inserted = true
  expect(await inOffice.save()).toBe(true)
  await exchangeAtLast(phone)
  phone.link.unreachable = true
  phone.link.cut()
  await vi.waitFor(() => expect(session.sync!.connectionStatus).toBe('disconnected'), PATIENCE)
  const person = (await Person.loadByKey(session, 'ugo'))!
  person.Name = 'Ugo Rossi'
  expect(await person.save()).toBe(true)
  inOffice.Name = 'Ugo Bianchi'
  expect(await inOffice.save()).toBe(true)
  const notes = office.sync!.DO.dataStore!
  const name = notes.quote(notes.compiler.normalizeName('z_syncDO'))
  await notes.executeSQL(`update ${name} set ts = ts - interval '30 days'`, false)

  phone.link.unreachable = false
  await exchangeAtLast(phone)
  expect(await copiesOf(session).notices()).toMatchObject([
    { refused: undefined, meanwhile: { [person.getDNA()]: { Name: 'Ugo Bianchi' } } },
  ])
  expect((await Person.loadByKey(office, 'ugo'))!.Name).toBe('Ugo Rossi')
  switchOff(phone)
})

test('the log of a connection tells of a refusal, but not what somebody has typed', async () => {
  const phone = await openPhone('rut', () => 1)
  const { phone: session } = phone.link
  session.sync!.DO.commandTimeout = PATIENCE
  copiesOf(session).patience = PATIENCE
  await exchangeAtLast(phone)
  const shop = new Copied(session, { Code: crypto.randomUUID().toUpperCase(), Name: TAKEN, Owner: 'rut' })
  shop.inserted = true
  expect([await shop.save(), shop.getError('Name')]).toEqual([false, `There is «${TAKEN}» already`])
  const log = JSON.stringify(session.sync!.perfLog.log)
  expect(log).toContain('There is «…» already')
  expect(log).not.toContain(TAKEN)
  switchOff(phone)
})

test('whoever may not change a document hears it at once, also without a network', async () => {
  const phone = await openPhone('pia', () => 1)
  const { phone: session, cloud } = phone.link
  session.sync!.DO.commandTimeout = PATIENCE
  const { cloudParts } = documentsOf(cloud)
  cloudParts.set('Test.Person', { ...cloudParts.get('Test.Person')!, insert: undefined, update: undefined })
  await exchangeAtLast(phone)
  phone.link.unreachable = true
  phone.link.cut()
  await vi.waitFor(() => expect(session.sync!.connectionStatus).toBe('disconnected'), PATIENCE)
  const person = new Person(session, { Code: 'pia', Name: 'Pia' })
  person.inserted = true
  expect(await person.save()).toBe(false)
  expect(person.getDocErrors()).toContain('No right to change Test.Person')
  expect(await copiesOf(session).state()).toMatchObject({ waiting: 0 })
  switchOff(phone)
})

test('a change that is too long for a message is refused at once, and one that waits already holds up no other', async () => {
  const phone = await openPhone('rita', () => 1)
  const { link } = phone
  link.phone.sync!.DO.commandTimeout = PATIENCE
  await exchangeAtLast(phone)
  link.unreachable = true
  link.cut()
  const create = (Name: string): Copied => {
    const shop = new Copied(link.phone, { Code: crypto.randomUUID().toUpperCase(), Name, Owner: 'rita' })
    shop.inserted = true
    return shop
  }
  const [long, longer] = [create('x'.repeat(1.1e6)), create('x'.repeat(1.2e6))]
  expect([await long.save(), long.getDocErrors()]).toEqual([false, expect.stringContaining('Too long')])
  expect(await longer.save({ remote: false })).toBe(true)
  expect(await create('after it').save()).toBe(true)
  link.unreachable = false
  await exchangeAtLast(phone)
  expect(stored.get('after it')).toBe(1)
  const [notice] = await copiesOf(link.phone).notices()
  expect(notice!.refused).toContain('Too long')
  switchOff(phone)
})

test('what a phone has sent doesn’t come back with the changes, and its copy has all of it', async () => {
  const phone = await openPhone('ugo', () => 1)
  const { link } = phone
  link.phone.sync!.DO.commandTimeout = PATIENCE
  await exchangeAtLast(phone)
  const heard: string[] = []
  listen(link, heard)
  const [Code, Name] = [crypto.randomUUID().toUpperCase(), 'a long name'.repeat(200)]
  const shop = new Copied(link.phone, { Code, Name, Owner: 'ugo' })
  shop.inserted = true
  expect(await shop.save()).toBe(true)
  await exchangeAtLast(phone)
  expect((await copiesOn(phone)).map((copy) => copy.Name)).toEqual([Name])
  expect(heard.filter((message) => message.includes(Code)).length).toBeGreaterThan(1)
  expect(heard.join()).not.toContain(Name)
  // Another phone knows nothing of it yet.
  const other = await openPhone('ugo', () => 1)
  other.link.phone.sync!.DO.commandTimeout = PATIENCE
  await exchangeAtLast(other)
  expect((await copiesOn(other)).map((copy) => copy.Name)).toEqual([Name])
  for (const one of [phone, other]) switchOff(one)
})

test('what waits is understood after an older version of the app has written or refused it', async () => {
  const phone = await openPhone('olga', () => 1)
  const { link } = phone
  const { DO } = link.phone.sync!
  DO.commandTimeout = PATIENCE
  await exchangeAtLast(phone)
  link.unreachable = true
  link.cut()
  for (const Name of ['refused earlier', 'waits without a label', 'waits']) {
    const shop = new Copied(link.phone, { Code: crypto.randomUUID().toUpperCase(), Name, Owner: 'olga' })
    shop.inserted = true
    expect(await shop.save()).toBe(true)
  }
  // That one knows only the bodies.
  const write = (text: string): Promise<unknown> =>
    DO.dataStore!.executeSQL(`update z_syncDO set ${text}`, false)
  await write(
    `body = replace(body, '"isList":', '"refused":"Too late","isList":') where body like '%refused earlier%'`,
  )
  await write(`topics = null where body like '%without a label%'`)
  link.unreachable = false
  await exchangeAtLast(phone)
  const copies = copiesOf(link.phone)
  expect(await copies.state()).toMatchObject({ waiting: 0 })
  expect((await copies.notices()).map(({ refused }) => refused)).toEqual(['Too late'])
  expect(['refused earlier', 'waits without a label', 'waits'].map((name) => stored.get(name))).toEqual([
    undefined,
    1,
    1,
  ])
  switchOff(phone)
})

test('a waiting record without a column that the new version requires holds up no others', async () => {
  const phone = await openPhone('rosa', () => 1)
  const { link } = phone
  const { DO } = link.phone.sync!
  DO.commandTimeout = PATIENCE
  await exchangeAtLast(phone)
  link.unreachable = true
  link.cut()
  for (const Name of ['from before', 'of today']) {
    const shop = new Copied(link.phone, { Code: crypto.randomUUID().toUpperCase(), Name, Owner: 'rosa' })
    shop.inserted = true
    expect(await shop.save()).toBe(true)
  }
  const write = (body: string): Promise<unknown> =>
    DO.dataStore!.executeSQL(`update z_syncDO set body = ${body}`, false)
  await write(`replace(body, '"Name":"from before",', '')`)
  // The table has changed, so its copies come anew.
  await write(`replace(body, '"scopes":{"Test.Copied":"', '"scopes":{"Test.Copied":"0')`)
  link.unreachable = false
  await exchangeAtLast(phone)
  const copies = copiesOf(link.phone)
  expect(await copies.state()).toEqual({ waiting: 0, isComplete: true })
  expect(await copies.notices()).toMatchObject([{ refused: expect.stringContaining('Name') as string }])
  expect(stored.get('of today')).toBe(1)
  switchOff(phone)
})

test('what waits of a class that the cloud no longer has is refused at once', async () => {
  const phone = await openPhone('rosa', () => 1)
  const { link } = phone
  const { DO } = link.phone.sync!
  DO.commandTimeout = PATIENCE
  await exchangeAtLast(phone)
  link.unreachable = true
  link.cut()
  const shop = new Copied(link.phone, {
    Code: crypto.randomUUID().toUpperCase(),
    Name: 'late',
    Owner: 'rosa',
  })
  shop.inserted = true
  expect(await shop.save()).toBe(true)
  for (const [name, former] of [
    ['Test$Copied', 'Test$Former'],
    ['"@s.type":"Test.Copied"', '"@s.type":"Test.Former"'],
  ])
    await DO.dataStore!.executeSQL(`update z_syncDO set body = replace(body, '${name}', '${former}')`, false)
  link.unreachable = false
  await link.phone.sync!.connect()
  const copies = copiesOf(link.phone)
  await copies.exchange()
  expect(await copies.state()).toEqual({ waiting: 0, isComplete: true })
  expect(await copies.notices()).toMatchObject([
    { refused: expect.stringContaining('Test.Former') as string },
  ])
  switchOff(phone)
})

test('a class that finds its documents by itself does so without a network, too', async () => {
  const phone = await openPhone('lia', () => 1)
  const { phone: session } = phone.link
  session.sync!.DO.commandTimeout = PATIENCE
  const person = new Person(session, { Code: 'lia', Name: 'Lia' })
  person.inserted = true
  expect(await person.save()).toBe(true)
  await exchangeAtLast(phone)
  phone.link.unreachable = true
  phone.link.cut()
  await vi.waitFor(() => expect(session.sync!.connectionStatus).toBe('disconnected'), PATIENCE)
  const people = new Collection(session, Person)
  await people.search('Lia')
  expect([...people].map(({ Code }) => Code)).toEqual(['lia'])
  switchOff(phone)
})

test.each(['noa', 'nia'])('a class that the app no longer has holds up no others: %s', async (user) => {
  const phone = await openPhone(user, () => 1)
  const { phone: session } = phone.link
  await exchangeAtLast(phone)
  phone.link.unreachable = true
  phone.link.cut()
  await vi.waitFor(() => expect(session.sync!.connectionStatus).toBe('disconnected'), PATIENCE)
  const insert = async (document: Copied | Person): Promise<void> => {
    document.inserted = true
    expect(await document.save()).toBe(true)
  }
  await insert(new Person(session, { Code: user, Name: 'Nora' }))
  await insert(new Copied(session, { Code: crypto.randomUUID().toUpperCase(), Name: 'Forno', Owner: user }))
  const reload = copiesOf(session).reload('Test.Person')
  await expect(reload).rejects.toThrow()
  switchOff(phone)

  onTestFinished(() => {
    withdrawn.clear()
    isPhoneOld = false
  })
  // She still has the version before.
  isPhoneOld = user === 'nia'
  withdrawn.add(Person)
  await switchOn(phone, () => 1)
  const copies = copiesOf(phone.link.phone)
  phone.link.phone.sync!.DO.commandTimeout = PATIENCE
  await exchangeAtLast(phone)
  expect(await copies.state()).toEqual({ waiting: 0, isComplete: true })
  expect(values(await copiesOn(phone))).toEqual([expect.stringContaining('Forno')])
  expect(await copies.notices()).toEqual([
    {
      uid: expect.any(String),
      refused: expect.any(String),
      documents: isPhoneOld ? [expect.any(Person)] : [],
      meanwhile: {},
    },
  ])
  switchOff(phone)
})

test('a version of the app that doesn’t know a copied class yet loads the others anew', async () => {
  const phone = await openPhone('otto', () => 1)
  const { phone: session, cloud } = phone.link
  const { DO } = session.sync!
  DO.commandTimeout = PATIENCE
  registerDocuments(cloud, [Label])
  registerCloudParts(cloud, [cloudPart(Label, { load: 'everybody' })])
  keepCopies(cloud, ({ user }) => user)
  await exchangeAtLast(phone)
  // The phone's tables were others then.
  await DO.dataStore!.executeSQL(
    `update z_syncDO set body = replace(body, '"tables":"', '"tables":"0')`,
    false,
  )
  await exchangeAtLast(phone)
  expect(await copiesOf(session).state()).toEqual({ waiting: 0, isComplete: true })
  switchOff(phone)
})

test('a class comes in pieces, goes on where it was broken off, and later only brings what has changed', async () => {
  const phone = await openPhone('mia', () => 1)
  const { phone: session, cloud } = phone.link
  const office = cloud.createSession('office')
  await exchangeAtLast(phone)
  const database = new Copied(office).dataStore!
  // Of these the cloud has no notes.
  await database.executeSQL(
    `insert into "Shop" ("Code", "Name", "Owner")
     select gen_random_uuid(), 'Shop', 'mia' from generate_series(1, 1250)`,
    false,
  )
  const plugin = session.sync!.DO
  plugin.commandTimeout = PATIENCE
  const send = plugin.sendCommand.bind(plugin)
  const asked: string[] = []
  let most = 12
  plugin.sendCommand = async (command) => {
    if (asked.push(command.id) > most) throw new Error('no network')
    return send(command)
  }
  const copies = copiesOf(session)
  await expect(copies.reload()).rejects.toThrow('no network')
  const cloudLog = (): string => JSON.stringify(phone.link.cloudSession().sync!.perfLog.log)
  await expect.poll(cloudLog).toContain('no network')
  expect(await copiesOn(phone)).toHaveLength(1000)
  most = Infinity
  await copies.exchange()
  expect(await copiesOn(phone)).toHaveLength(1250)
  expect(asked.filter((id) => id === 'resyncClass').length).toBeLessThan(17)
  const { full, diff } = session.sync!.perfLog.log.DO as { full: unknown[]; diff: unknown }
  expect(diff).toMatchObject({ client: { loading: { endTS: expect.any(Date) as Date } } })
  expect(full.at(-1)).toMatchObject({ resumed: true, classes: { 'Test.Copied': { recordsCount: 250 } } })

  const [lost, changed] = await Copied.loadCollection(office, { Owner: 'mia' })
  // Nobody hears of a row that is gone in this way, so only copying all of them anew finds out.
  await database.executeSQL(`delete from "Shop" where "Code" = '${lost!.Code}'`, false)
  changed!.Name = 'New'
  expect(await changed!.save()).toBe(true)
  asked.length = 0
  const progress = vi.fn()
  plugin.onVariationsProcessing = progress
  await copies.exchange()
  expect(progress.mock.calls).toEqual([[{ processed: 1, queued: 0, classes: ['Test.Copied'] }]])
  expect(new Set(asked)).toEqual(new Set(['changes']))
  expect((await copiesOn(phone)).filter(({ Name }) => Name === 'New')).toHaveLength(1)
  expect(await copiesOn(phone)).toHaveLength(1250)
  const differences = await copies.compareData('Test.Copied')
  expect([...differences].map(({ deleted }) => deleted)).toEqual([true])
  await copies.reload()
  expect(await copiesOn(phone)).toHaveLength(1249)
  expect(full.at(-1)).toMatchObject({ manual: true })
  switchOff(phone)
})

test('changes that follow each other in the same document leave as one', async () => {
  const phone = await openPhone('ida', () => 1)
  const { phone: session, cloud } = phone.link
  const insert = async (owner: Session, Name: string): Promise<Copied> => {
    const shop = new Copied(owner, { Code: crypto.randomUUID().toUpperCase(), Name, Owner: 'ida' })
    shop.inserted = true
    expect(await shop.save()).toBe(true)
    return shop
  }
  const office = cloud.createSession('office')
  const keys = [await insert(office, 'A'), await insert(office, 'B')].map(({ Code }) => Code)
  await exchangeAtLast(phone)
  phone.link.unreachable = true
  phone.link.cut()
  await vi.waitFor(() => expect(session.sync!.connectionStatus).toBe('disconnected'), PATIENCE)
  const owner = new Person(session, { Code: 'ida', Name: 'Ida' })
  owner.inserted = true
  expect(await owner.save()).toBe(true)
  const [renamed, gone] = (await Promise.all(keys.map((key) => Copied.loadByKey(session, key)))) as [
    Copied,
    Copied,
  ]
  for (const shop of [renamed, gone, await insert(session, 'C'), await insert(session, 'D')])
    for (const name of ['first', 'second']) {
      shop.Name = `${name} ${shop.Name?.at(-1)}`
      expect(await shop.save()).toBe(true)
    }
  const [, , , unwanted] = (await copiesOn(phone)).toSorted((a, b) => (a.Name! < b.Name! ? -1 : 1))
  for (const shop of [gone, unwanted!]) {
    shop.deleted = true
    expect(await shop.save()).toBe(true)
  }
  // Her shops refer to her, so the cloud has to know her before them.
  owner.Name = 'Ida Rossi'
  expect(await owner.save()).toBe(true)
  const copies = copiesOf(session)
  expect(await copies.state()).toMatchObject({ waiting: 14 })
  expect(await session.sync!.DO.minimizeVariations()).toEqual({ 'Test.Copied': 9 })
  phone.link.unreachable = false
  session.sync!.DO.commandTimeout = PATIENCE
  await exchangeAtLast(phone)
  const names = async (found: Promise<Iterable<Copied>>): Promise<string[]> =>
    [...(await found)].map(({ Name }) => Name!).toSorted()
  expect(await names(Copied.loadCollection(office, { Owner: 'ida' }))).toEqual(['second A', 'second C'])
  expect(await names(copiesOn(phone))).toEqual(['second A', 'second C'])
  expect(await copies.notices()).toEqual([])
  switchOff(phone)
})

test.each([
  ['eva', new Error('out of order')],
  ['eda', new StatusError('out of order', 409)],
])('a change at which the cloud always fails holds up no others, and %s is told', async (user, failure) => {
  const phone = await openPhone(user, () => 1)
  const { phone: session, cloud } = phone.link
  const plugin = session.sync!.DO
  plugin.commandTimeout = PATIENCE
  await exchangeAtLast(phone)
  plugin.sync.autoConnect = autoConnectTypes.manual
  phone.link.unreachable = true
  phone.link.cut()
  await vi.waitFor(() => expect(session.sync!.connectionStatus).toBe('disconnected'), PATIENCE)
  for (const Name of ['Boom', 'Forno']) {
    const shop = new Copied(session, { Code: crypto.randomUUID().toUpperCase(), Name, Owner: user })
    shop.inserted = true
    expect(await shop.save()).toBe(true)
  }
  phone.link.unreachable = false
  await session.sync!.connect()
  phone.link.cloudSession().sync!.DO.onRemoteCall = (shop) => {
    if ((shop as Copied).Name === 'Boom') throw failure
  }
  await exchangeAtLast(phone)
  const found = await Copied.loadCollection(cloud.createSession('office'), { Owner: user })
  expect([...found].map(({ Name }) => Name)).toEqual(['Forno'])
  expect(values(await copiesOn(phone))).toEqual(values(found))
  expect(await copiesOf(session).notices()).toMatchObject([{ refused: 'out of order' }])
  switchOff(phone)
})

test.each<[string, (session: Session, cloud: Application) => () => void]>([
  [
    'the app has ended the channel',
    ({ sync }) => {
      sync!.enabled = false
      return () => (sync!.enabled = true)
    },
  ],
  [
    'the cloud can’t tell who asks',
    (_session, cloud) => {
      cloud.confirmIdentity = () => Promise.reject(new Error('out of order'))
      return () => (cloud.confirmIdentity = null)
    },
  ],
  [
    'its user may no longer change anything',
    (_session, cloud) => {
      const { cloudParts } = documentsOf(cloud)
      const part = cloudParts.get('Test.Copied')!
      cloudParts.set('Test.Copied', { ...part, insert: undefined, update: undefined, delete: undefined })
      return () => cloudParts.set('Test.Copied', part)
    },
  ],
])(
  'a change that is stored, but whose answer was lost, is never made again nor refused: %s',
  async (obstacle, begin) => {
    const user = `ari, ${obstacle}`
    const phone = await openPhone(user, () => 1)
    const { phone: session, cloud } = phone.link
    await exchangeAtLast(phone)
    const copies = copiesOf(session)
    const plugin = session.sync!.DO
    const send = plugin.sendCommand.bind(plugin)
    let attempts = 0
    plugin.sendCommand = async (command) => {
      if (command.id !== 'remoteSave' || ++attempts !== 2) return send(command)
      const end = begin(session, cloud)
      return send(command).finally(end)
    }
    phone.link.deaf = true
    const shop = new Copied(session, { Code: crypto.randomUUID().toUpperCase(), Name: user, Owner: user })
    shop.inserted = true
    expect(await shop.save()).toBe(true)
    await expect.poll(() => stored.get(user)).toBe(1)
    await expect(copies.exchange()).rejects.toThrow()
    phone.link.deaf = false
    plugin.commandTimeout = PATIENCE
    await exchangeAtLast(phone)
    expect(attempts).toBeGreaterThan(1)
    expect([await copies.notices(), await copies.state()]).toEqual([[], { waiting: 0, isComplete: true }])
    expect(stored.get(user)).toBe(1)
    switchOff(phone)
  },
)

test('copies arrive while the cloud confirms who asks', async () => {
  const phone = await openPhone('uma', () => 1)
  const { phone: session, cloud } = phone.link
  await exchangeAtLast(phone)
  cloud.confirmIdentity = async (asking) => {
    // Another question reads the same facts anew while the database answers this one.
    setImmediate(() => (asking.visitor = { ...asking.visitor }))
  }
  session.sync!.DO.commandTimeout = PATIENCE
  await copiesOf(session).exchange()
  switchOff(phone)
})

test('the app hears when its user may no longer have any copies', async () => {
  const phone = await openPhone('ugo', () => 1)
  const { phone: session, cloud } = phone.link
  await exchangeAtLast(phone)
  cloud.confirmIdentity = async (asking) => {
    asking.visitor = {}
  }
  session.sync!.DO.commandTimeout = PATIENCE
  const told = vi.fn()
  copiesOf(session).onChange = told
  await copiesOf(session).exchange()
  expect(told).toHaveBeenCalled()
  switchOff(phone)
})

test('what somebody changes while an older change of his waits comes after that one, also while a class is loaded', async () => {
  const phone = await openPhone('eli', () => 1)
  const { phone: session, cloud } = phone.link
  const plugin = session.sync!.DO
  plugin.commandTimeout = PATIENCE
  const office = cloud.createSession('office')
  const shop = new Copied(office, { Code: crypto.randomUUID().toUpperCase(), Name: 'first', Owner: 'eli' })
  shop.inserted = true
  expect(await shop.save()).toBe(true)
  await exchangeAtLast(phone)
  const send = plugin.sendCommand.bind(plugin)
  // What the copies send finds no network.
  plugin.sendCommand = async (command) => {
    if (command.user !== undefined || command.id === 'resyncClass') throw new InterruptedError('no network')
    return send(command)
  }
  const rename = async (name: string): Promise<void> => {
    const copy = (await Copied.loadByKey(session, shop.Code))!
    copy.Name = name
    expect(await copy.save()).toBe(true)
  }
  await rename('second')
  await expect(copiesOf(session).reload()).rejects.toThrow('no network')
  await rename('third')
  plugin.sendCommand = send
  await exchangeAtLast(phone)
  expect((await Copied.loadByKey(office, shop.Code))!.Name).toBe('third')
  expect((await copiesOn(phone)).map(({ Name }) => Name)).toEqual(['third'])
  switchOff(phone)
})

test('a document is saved with those below it, also without a network, and after what waited of it', async () => {
  const phone = await openPhone('ned', () => 1)
  const { phone: session, cloud } = phone.link
  const shop = (Name: string) => ({ Code: crypto.randomUUID().toUpperCase(), Name })
  const office = cloud.createSession('office')
  const stored = new Person(office, { Code: 'ned', Name: 'Ned' })
  stored.inserted = true
  stored.shops.insert(shop('A'))
  expect(await stored.save()).toBe(true)
  const { cloudParts } = documentsOf(cloud)
  const withParent = { rows: 'parent', columns: 'all' } as const
  cloudParts.set('Test.Copied', {
    ...cloudParts.get('Test.Copied')!,
    insert: withParent,
    update: withParent,
    delete: 'parent',
  })
  session.sync!.DO.commandTimeout = PATIENCE
  await exchangeAtLast(phone)
  phone.link.unreachable = true
  phone.link.cut()
  await vi.waitFor(() => expect(session.sync!.connectionStatus).toBe('disconnected'), PATIENCE)
  const names = async (shops: Collection): Promise<string[]> =>
    Array.from(await shops.reload(), (each) => String(each.getColumn('Name'))).toSorted()

  const person = (await Person.loadByKey(session, 'ned', { childLevel: 1 }))!
  person.Name = 'Neddo'
  expect(await person.save()).toBe(true)
  person.Name = 'Nedda'
  person.shops.insert(shop('B'))
  expect([await person.save(), person.isModified(), await names(person.shops)]).toEqual([
    true,
    false,
    ['A', 'B'],
  ])

  // Hooks may count with all that is below a document.
  const seen: unknown[] = []
  cloudParts.set('Test.Person', {
    ...cloudParts.get('Test.Person')!,
    delete: 'everybody',
    onSave(saved, phase) {
      if (phase === 'beforeSave') seen.push((saved as Person).shops.length)
    },
  })
  phone.link.unreachable = false
  await exchangeAtLast(phone)
  expect(seen).toEqual([0, 2])
  expect([(await Person.loadByKey(office, 'ned'))!.Name, await names(stored.shops)]).toEqual([
    'Nedda',
    ['A', 'B'],
  ])

  // What is new below a deleted document goes with it.
  person.shops.insert(shop('C'))
  person.deleted = true
  expect([await person.save(), person.getDocErrors()]).toEqual([true, ''])
  expect((await copiesOn(phone)).map(({ Name }) => Name!).toSorted()).toEqual(['A', 'B'])
  switchOff(phone)
})

test('what somebody changes while a save waits for a network that has gone unnoticed is for the next one', async () => {
  const phone = await openPhone('ulf', () => 1)
  const { phone: session, cloud } = phone.link
  const office = cloud.createSession('office')
  const stored = new Person(office, { Code: 'ulf', Name: 'Ulf' })
  stored.inserted = true
  for (const Name of ['A', 'B']) stored.shops.insert({ Code: crypto.randomUUID().toUpperCase(), Name })
  expect(await stored.save()).toBe(true)
  const { cloudParts } = documentsOf(cloud)
  const part = cloudParts.get('Test.Copied')!
  cloudParts.set('Test.Copied', { ...part, update: { rows: 'parent', columns: 'all' }, delete: 'parent' })
  await exchangeAtLast(phone)
  const plugin = session.sync!.DO
  const send = plugin.sendCommand.bind(plugin)
  let restore = (): void => {}
  const restored = new Promise<void>((resolve) => (restore = resolve))
  const asked = vi.spyOn(plugin, 'sendCommand').mockImplementation(async (command) => {
    await restored
    return send(command)
  })
  copiesOf(session).patience = 200

  const person = (await Person.loadByKey(session, 'ulf', { childLevel: 1 }))!
  const [first, second] = person.shops
  person.Name = 'Ulfi'
  const saved = person.save()
  await vi.waitFor(() => expect(asked).toHaveBeenCalled(), PATIENCE)
  person.Name = 'Ulfo'
  first!.setValue('Name', 'C')
  second!.deleted = true
  expect(await saved).toBe(true)
  // Whoever saves ten records in a tunnel waits once.
  copiesOf(session).patience = 10 * PATIENCE
  expect([await person.save(), person.isModified()]).toEqual([true, false])
  restore()
  await exchangeAtLast(phone)
  const now = (await Person.loadByKey(office, 'ulf', { childLevel: 1, reload: true }))!
  expect([now.Name, ...Array.from(now.shops, (shop) => shop.getColumn('Name'))]).toEqual(['Ulfo', 'C'])
  switchOff(phone)
})

test('whoever has waited in vain hears refusals at once again, also when another tab has sent his change', async () => {
  const phone = await openPhone('uwe', () => 1)
  const otherTab = await openPhone('uwe', () => 1, phone.disk)
  const { phone: session } = phone.link
  const shop = new Copied(session, { Code: crypto.randomUUID().toUpperCase(), Name: 'Bar', Owner: 'uwe' })
  shop.inserted = true
  await exchangeAtLast(phone)
  const asked = vi
    .spyOn(session.sync!.DO, 'sendCommand')
    .mockRejectedValue(new InterruptedError('no network'))
  expect(await shop.save()).toBe(true)
  await exchangeAtLast(otherTab)
  asked.mockRestore()
  await exchangeAtLast(phone)
  copiesOf(session).patience = PATIENCE
  shop.Name = TAKEN
  expect(await shop.save()).toBe(false)
  for (const tab of [phone, otherTab]) switchOff(tab)
})

test('a document that has become what the cloud answers has nothing left to save', async () => {
  const phone = await openPhone('uta', () => 1)
  const { phone: session, cloud } = phone.link
  const shop = new Copied(cloud.createSession('office'), {
    Code: crypto.randomUUID().toUpperCase(),
    Name: 'Bar',
    Owner: 'uta',
  })
  shop.inserted = true
  expect(await shop.save()).toBe(true)
  await exchangeAtLast(phone)
  copiesOf(session).patience = PATIENCE
  const copy = (await Copied.loadByKey(session, shop.Code))!
  const plugin = session.sync!.DO
  const send = plugin.sendCommand.bind(plugin)
  vi.spyOn(plugin, 'sendCommand').mockImplementation((command) => {
    copy.Name = 'Bar'
    return send(command)
  })
  copy.Name = NO_NAME
  expect([await copy.save(), copy.Name, copy.isModified()]).toEqual([true, 'Bar', false])
  switchOff(phone)
})

test('whoever takes back what he has changed while a save began without a network keeps what he has saved', async () => {
  const phone = await openPhone('udo', () => 1)
  const { phone: session, cloud } = phone.link
  const shop = new Copied(cloud.createSession('office'), {
    Code: crypto.randomUUID().toUpperCase(),
    Name: 'Bar',
    Owner: 'udo',
  })
  shop.inserted = true
  expect(await shop.save()).toBe(true)
  await exchangeAtLast(phone)
  const copy = (await Copied.loadByKey(session, shop.Code))!
  phone.link.unreachable = true
  phone.link.cut()
  const copies = copiesOf(session)
  const claim = copies.claim.bind(copies)
  vi.spyOn(copies, 'claim').mockImplementationOnce(() => {
    copy.Name = 'Baz'
    return claim()
  })
  for (const name of ['Bar 2', 'Bar 2']) {
    copy.Name = name
    expect(await copy.save()).toBe(true)
  }
  phone.link.unreachable = false
  await exchangeAtLast(phone)
  await shop.reload()
  expect([copy.Name, shop.Name]).toEqual(['Bar 2', 'Bar 2'])
  switchOff(phone)
})

test('a document that takes the place of a deleted one arrives as it is, also when both waited for the network', async () => {
  const phone = await openPhone('zoe', () => 1)
  const { phone: session, cloud } = phone.link
  const office = cloud.createSession('office')
  const values = { Code: crypto.randomUUID().toUpperCase(), Owner: 'zoe' }
  const create = async (at: Session, Name: string): Promise<Copied> => {
    const shop = new Copied(at, { ...values, Name })
    shop.inserted = true
    expect(await shop.save()).toBe(true)
    return shop
  }
  await create(office, 'Forno')
  session.sync!.DO.commandTimeout = PATIENCE
  await exchangeAtLast(phone)
  phone.link.unreachable = true
  phone.link.cut()
  await vi.waitFor(() => expect(session.sync!.connectionStatus).toBe('disconnected'), PATIENCE)
  const [shop] = await copiesOn(phone)
  shop!.Name = 'Forno Nuovo'
  expect(await shop!.save()).toBe(true)
  shop!.deleted = true
  expect(await shop!.save()).toBe(true)
  await create(session, 'Bar')
  phone.link.unreachable = false
  await exchangeAtLast(phone)
  expect((await Copied.loadByKey(office, values.Code))?.Name).toBe('Bar')
  switchOff(phone)
})

test('a save within a transaction doesn’t wait for the cloud, which can’t know of it before the end', async () => {
  const phone = await openPhone('teo', () => 1)
  const { phone: session, cloud } = phone.link
  session.sync!.DO.commandTimeout = PATIENCE
  await exchangeAtLast(phone)
  copiesOf(session).patience = PATIENCE
  const shop = new Copied(session, { Code: crypto.randomUUID().toUpperCase(), Name: 'Forno', Owner: 'teo' })
  shop.inserted = true
  expect(await shop.dataStore!.transaction(() => shop.save())).toBe(true)
  const office = cloud.createSession('office')
  await expect.poll(async () => (await Copied.loadByKey(office, shop.Code))?.Name).toBe('Forno')
  switchOff(phone)
})

test('the cloud’s other sessions hear of a change once it is stored, and never of one that is undone', async () => {
  const phone = await openPhone('olga', () => 1)
  const [office, desk] = ['office', 'desk'].map((id) => phone.link.cloud.createSession(id)) as [
    Session,
    Session,
  ]
  office.sync!.DO.notifyDocUpdates = true
  const shop = new Copied(office, { Code: crypto.randomUUID().toUpperCase(), Name: 'Uno', Owner: 'olga' })
  shop.inserted = true
  expect(await shop.save()).toBe(true)
  const shown = (await Copied.loadByKey(desk, shop.Code))!
  Object.assign(desk, { shown })
  const undone = shop.dataStore!.transaction(async () => {
    shop.Name = 'Due'
    expect(await shop.save()).toBe(true)
    await desk.sleep(20)
    throw new Error('Undone')
  })
  await expect(undone).rejects.toThrow('Undone')
  expect(shown.Name).toBe('Uno')
  shop.Name = 'Tre'
  expect(await shop.save()).toBe(true)
  await expect.poll(() => shown.Name).toBe('Tre')
  switchOff(phone)
})

test('a change that the phone has stored counts as saved, also when its database has said nothing of that', async () => {
  let risks = 0
  const phone = await openPhone('ivo', () => (++risks === 2 ? 0 : 1))
  const { phone: session } = phone.link
  session.sync!.DO.commandTimeout = PATIENCE
  await exchangeAtLast(phone)
  const shop = new Copied(session, { Code: crypto.randomUUID().toUpperCase(), Name: 'di Ivo', Owner: 'ivo' })
  shop.inserted = true
  risks = 0
  phone.danger = 0.5
  expect([await shop.save(), phone.isOn]).toEqual([true, false])
  phone.danger = 0
  switchOff(phone)
  await switchOn(phone, () => 1)
  phone.link.phone.sync!.DO.commandTimeout = PATIENCE
  await exchangeAtLast(phone)
  expect([stored.get('di Ivo'), await copiesOf(phone.link.phone).notices()]).toEqual([1, []])
  switchOff(phone)
})

test('whoever waits hears that the cloud has refused, also when the phone can’t tell whether it has noted that', async () => {
  let isRefused = false
  let risks = 0
  // The first write after the refusal is stored, and fails then.
  const phone = await openPhone('zoe', () => (isRefused && ++risks === 2 ? 0 : 1))
  const { phone: session } = phone.link
  session.sync!.DO.commandTimeout = PATIENCE
  copiesOf(session).patience = PATIENCE
  await exchangeAtLast(phone)
  phone.danger = 0.5
  phone.link.cloudSession().sync!.DO.onRemoteCall = () => {
    isRefused = true
    throw new StatusError('closed today', 400)
  }
  const shop = new Copied(session, { Code: crypto.randomUUID().toUpperCase(), Name: 'Forno', Owner: 'zoe' })
  shop.inserted = true
  expect(await shop.save()).toBe(false)
  expect(shop.getDocErrors()).toContain('closed today')
  expect(phone.isOn).toBe(false)
  switchOff(phone)
})

test('a document whose new key the cloud refuses, or doesn’t take, is there again under the old one', async () => {
  const phone = await openPhone('tea', () => 1)
  const { phone: session, cloud } = phone.link
  session.sync!.DO.commandTimeout = PATIENCE
  const shops = new Collection<Copied>(cloud.createSession('office'), Copied)
  const [first, second] = ['Forno', 'Vini'].map((Name) => {
    const Code = crypto.randomUUID().toUpperCase()
    shops.insert({ Code, Name, Owner: 'tea' })
    return Code
  })
  expect(await shops.save()).toBe(true)
  await exchangeAtLast(phone)
  phone.link.unreachable = true
  phone.link.cut()
  await vi.waitFor(() => expect(session.sync!.connectionStatus).toBe('disconnected'), PATIENCE)
  for (const copy of await copiesOn(phone)) {
    const Name = copy.Name === 'Forno' ? TAKEN : 'Olio'
    expect(await Object.assign(copy, { Code: crypto.randomUUID().toUpperCase(), Name }).save()).toBe(true)
  }
  phone.link.unreachable = false
  await exchangeAtLast(phone)
  expect(values(await copiesOn(phone))).toEqual([`${first} Forno`, `${second} Olio`].toSorted())
  switchOff(phone)
})

test('a copy has what is stored, also where the cloud has left that as it was', async () => {
  const phone = await openPhone('wilma', () => 1)
  const { phone: session, cloud } = phone.link
  session.sync!.DO.commandTimeout = PATIENCE
  const Code = crypto.randomUUID().toUpperCase()
  const shop = new Copied(cloud.createSession('office'), { Code, Name: 'Forno', Owner: 'wilma' })
  shop.inserted = true
  expect(await shop.save()).toBe(true)
  await exchangeAtLast(phone)
  const [copy] = await copiesOn(phone)
  expect(await Object.assign(copy!, { Name: NO_NAME }).save()).toBe(true)
  await exchangeAtLast(phone)
  expect(values(await copiesOn(phone))).toEqual([`${Code} Forno`])
  switchOff(phone)
})

test('what only the phone has of a document stays there, whatever comes of the others', async () => {
  const phone = await openPhone('ugo', () => 1)
  const { phone: session, cloud } = phone.link
  session.sync!.DO.commandTimeout = PATIENCE
  copiesOf(session).patience = PATIENCE
  const office = cloud.createSession('office')
  const shop = new Copied(office, {
    Code: crypto.randomUUID().toUpperCase(),
    Name: 'Uno',
    Owner: 'ugo',
    Rating: 2,
  })
  shop.inserted = true
  expect(await shop.save()).toBe(true)
  await exchangeAtLast(phone)
  const load = async (): Promise<Copied> => (await Copied.loadByKey(session, shop.Code))!
  const copy = await load()
  expect(copy).toMatchObject({ Name: 'Uno', Rating: null })
  const send = vi.spyOn(session.sync!.DO, 'sendCommand')
  copy.Rating = 5
  expect(await copy.save()).toBe(true)
  const own = new Copied(session, { Code: crypto.randomUUID().toUpperCase(), Name: 'Mio', Owner: 'ugo' })
  Object.assign(own, { inserted: true, syncChanges: false })
  expect(await own.save()).toBe(true)
  await exchangeAtLast(phone)
  expect((await Copied.loadByKey(session, own.Code))?.Name).toBe('Mio')
  expect(send.mock.calls.filter(([{ id }]) => id === 'remoteSave')).toEqual([])
  copy.Rating = 4
  copy.Name = 'Due'
  expect(await copy.save()).toBe(true)
  expect(copy.Rating).toBe(4)
  expect(await Copied.loadByKey(office, shop.Code)).toMatchObject({ Name: 'Due', Rating: 2 })
  session.sync!.DO.notifyDocUpdates = true
  Object.assign(session, { shown: copy })
  shop.Name = 'Tre'
  shop.Rating = 1
  expect(await shop.save()).toBe(true)
  await exchangeAtLast(phone)
  expect(await load()).toMatchObject({ Name: 'Tre', Rating: 4 })
  await vi.waitFor(() => expect(copy).toMatchObject({ Name: 'Tre', Rating: 4, updated: false }), PATIENCE)
  switchOff(phone)
})

test('a document that only the phone has stays there until the cloud takes it', async () => {
  const phone = await openPhone('eva', () => 1)
  const { phone: session, cloud } = phone.link
  session.sync!.DO.commandTimeout = PATIENCE
  copiesOf(session).patience = PATIENCE
  await exchangeAtLast(phone)
  const Code = crypto.randomUUID().toUpperCase()
  const own = new Copied(session, { Code, Name: 'Bozza', Owner: 'eva' })
  Object.assign(own, { inserted: true, syncChanges: false })
  expect(await own.save({ remote: false })).toBe(true)
  await copiesOf(session).reload()
  // Whenever she may have more or less of the others, all of them come again.
  const { cloudParts } = documentsOf(cloud)
  cloudParts.set('Test.Copied', { ...cloudParts.get('Test.Copied')!, load: 'everybody' })
  await exchangeAtLast(phone)
  const share = async (Name: string): Promise<boolean> => {
    const found = (await Copied.loadByKey(session, Code))!
    found.Name = Name
    const isStored = await found.save()
    await exchangeAtLast(phone)
    return isStored
  }
  expect(await share(TAKEN)).toBe(false)
  expect([await share('Uno'), await share('Due')]).toEqual([true, true])
  const onCloud = await Copied.loadByKey(cloud.createSession('office'), Code)
  expect(onCloud).toMatchObject({ Name: 'Due', Owner: 'eva' })
  switchOff(phone)
})

test('a document that only the phone has is there after the cloud has refused it with a new key, and doesn’t leave when it is deleted first', async () => {
  const phone = await openPhone('zoe', () => 1)
  const { phone: session, cloud } = phone.link
  session.sync!.DO.commandTimeout = PATIENCE
  copiesOf(session).patience = PATIENCE
  await exchangeAtLast(phone)
  const own = new Copied(session, { Code: crypto.randomUUID().toUpperCase(), Name: 'Bozza', Owner: 'zoe' })
  Object.assign(own, { inserted: true, syncChanges: false })
  expect(await own.save()).toBe(true)
  const Code = crypto.randomUUID().toUpperCase()
  const change = async (key: string, values: object): Promise<boolean> => {
    const found = (await Copied.loadByKey(session, key))!
    return Object.assign(found, values).save()
  }
  expect(await change(own.Code!, { Code, Name: TAKEN })).toBe(false)
  await exchangeAtLast(phone)
  expect((await Copied.loadByKey(session, Code))?.Name).toBe(TAKEN)
  phone.link.unreachable = true
  phone.link.cut()
  await vi.waitFor(() => expect(session.sync!.connectionStatus).toBe('disconnected'), PATIENCE)
  expect(await change(Code, { Name: 'Uno' })).toBe(true)
  expect(await change(Code, { deleted: true })).toBe(true)
  phone.link.unreachable = false
  await exchangeAtLast(phone)
  const office = cloud.createSession('office')
  expect([await Copied.loadByKey(session, Code), await Copied.loadByKey(office, Code)]).toEqual([null, null])
  switchOff(phone)
})

test('a document that only the phone has stays there when the cloud refuses it after it got another key, and when a list stores each by itself', async () => {
  const phone = await openPhone('iris', () => 1)
  const { phone: session, cloud } = phone.link
  session.sync!.DO.commandTimeout = PATIENCE
  await exchangeAtLast(phone)
  const drafts = new Collection<Copied>(session, Copied)
  const own = drafts.insert({ Code: crypto.randomUUID().toUpperCase(), Name: 'Bozza', Owner: 'iris' })
  own.syncChanges = false
  expect(await drafts.save({ autoCommit: true })).toBe(true)
  phone.link.unreachable = true
  phone.link.cut()
  await vi.waitFor(() => expect(session.sync!.connectionStatus).toBe('disconnected'), PATIENCE)
  const Code = crypto.randomUUID().toUpperCase()
  for (const values of [{ Name: TAKEN }, { Code, Name: 'Uno' }]) {
    const [copy] = await copiesOn(phone)
    expect(await Object.assign(copy!, values).save()).toBe(true)
  }
  phone.link.unreachable = false
  await exchangeAtLast(phone)
  expect(values(await copiesOn(phone))).toEqual([`${Code} Uno`])
  expect(await Copied.loadCollection(cloud.createSession('office'), { Owner: 'iris' })).toHaveLength(0)
  switchOff(phone)
})

test('a document that only the phone has stays that of its user, and leaves once, whoever signs in meanwhile, here or in another tab', async () => {
  const phone = await openPhone('elsa', () => 1)
  const tab = await openPhone('elsa', () => 1, phone.disk)
  const { phone: session, cloud } = phone.link
  for (const { link } of [phone, tab]) link.phone.sync!.DO.commandTimeout = PATIENCE
  const copies = copiesOf(session)
  copies.patience = PATIENCE
  const useTab = async (user: string): Promise<void> => {
    await signIn(tab, user)
    await exchangeAtLast(tab)
  }
  const insert = async (): Promise<string | false> => {
    const own = new Copied(session, { Code: crypto.randomUUID().toUpperCase(), Name: 'Bozza', Owner: 'elsa' })
    Object.assign(own, { inserted: true, syncChanges: false })
    return (await own.save()) && own.Code!
  }
  await exchangeAtLast(phone)
  await signIn(phone, 'emma')
  const arrive = vi.spyOn(copies, 'arrive').mockImplementationOnce(async () => {
    await signIn(phone, 'elsa')
    await exchangeAtLast(phone)
  })
  expect([await insert(), await copiesOn(phone)]).toEqual([false, []])
  arrive.mockRestore()

  const save = vi.spyOn(copies, 'save').mockImplementationOnce(async (...trees) => {
    await useTab('ezio')
    return copies.save(...trees)
  })
  expect([await insert(), await copiesOn(tab)]).toEqual([false, []])
  save.mockRestore()

  await useTab('elsa')
  const code = await insert()
  const plugin = session.sync!.DO
  const send = plugin.sendCommand.bind(plugin)
  plugin.sendCommand = async (command) => {
    const answer = await send(command)
    if (command.id === 'remoteSave') await useTab('ezio')
    return answer
  }
  const change = async (values: object): Promise<boolean> =>
    Object.assign((await Copied.loadByKey(session, code))!, values).save()
  expect(await change({ Name: 'Uno' })).toBe(true)
  plugin.sendCommand = send
  await useTab('elsa')
  const office = cloud.createSession('office')
  expect([await change({ Name: 'Due' }), (await Copied.loadByKey(office, code))?.Name]).toEqual([true, 'Due'])
  expect([await change({ deleted: true }), await Copied.loadByKey(office, code)]).toEqual([true, null])
  for (const each of [phone, tab]) switchOff(each)
})

test('what the app doesn’t share stays on the phone when the documents around it leave', async () => {
  const phone = await openPhone('gea', () => 1)
  const { phone: session, cloud } = phone.link
  const plugin = session.sync!.DO
  plugin.commandTimeout = PATIENCE
  copiesOf(session).patience = PATIENCE
  const first = new Copied(session, { Code: crypto.randomUUID().toUpperCase(), Name: 'Primo', Owner: 'gea' })
  Object.assign(first, { inserted: true, syncChanges: false })
  expect(await first.save()).toBe(true)
  const second = new Copied(session, { Code: crypto.randomUUID().toUpperCase(), Name: 'Due', Owner: 'gea' })
  Object.assign(second, { inserted: true, syncChanges: false })
  expect(await second.save()).toBe(true)
  await exchangeAtLast(phone)
  const loaded = (await Copied.loadByKey(session, second.Code))!
  // Online, changes go to the cloud alone as long as not all copies are here.
  const send = plugin.sendCommand.bind(plugin)
  plugin.sendCommand = async (command) => {
    if (command.id === 'resyncClass') throw new Error('no network')
    return send(command)
  }
  await expect(copiesOf(session).reload()).rejects.toThrow('no network')
  const person = new Person(session, { Code: 'gea', Name: 'Gea' })
  person.inserted = true
  const Code = crypto.randomUUID().toUpperCase()
  person.shops.insert({ Code, Name: 'Diario' }).syncChanges = false
  expect(await person.save()).toBe(true)
  loaded.deleted = true
  expect(await loaded.save()).toBe(true)
  plugin.sendCommand = send
  await exchangeAtLast(phone)
  const again = (await Person.loadByKey(session, 'gea', { childLevel: 1 }))!
  // That changes the foreign key of what stays, too.
  Object.assign(again, { Code: 'gea neri', Name: 'Gea Neri' })
  expect(await again.save()).toBe(true)
  await exchangeAtLast(phone)
  const office = cloud.createSession('office')
  const [here, there] = [await copiesOn(phone), await Copied.loadCollection(office, { Owner: 'gea' })]
  expect([values(here), there.length]).toEqual([[`${Code} Diario`, `${first.Code} Primo`].toSorted(), 0])
  expect((await Person.loadByKey(office, 'gea'))?.Name).toBe('Gea Neri')
  // Somebody else signs in, and the cloud can't say yet what he may have here.
  plugin.sendCommand = async (command) => {
    if (command.id === 'changes') throw new Error('no network')
    return send(command)
  }
  await signIn(phone, 'ugo')
  const early = new Person(session, { Code: 'early', Name: 'Diario' })
  Object.assign(early, { inserted: true, syncChanges: false })
  expect([await early.save(), await Person.loadByKey(office, 'early')]).toEqual([false, null])
  phone.link.cut()
  await vi.waitFor(() => expect(session.sync!.connectionStatus).not.toBe('connected'), PATIENCE)
  const own = new Copied(session, { Code: crypto.randomUUID().toUpperCase(), Name: 'Diario', Owner: 'ugo' })
  Object.assign(own, { inserted: true, syncChanges: false })
  expect([await own.save(), await Copied.loadByKey(office, own.Code)]).toEqual([false, null])
  switchOff(phone)
})

test('whoever takes the phone of somebody who has signed out finds nothing of his, also without a network', async () => {
  const phone = await openPhone('leo', () => 1)
  const { phone: session, cloud } = phone.link
  session.sync!.DO.commandTimeout = PATIENCE
  const office = cloud.createSession('office')
  const person = new Person(office, { Code: 'leo', Name: 'Leo' })
  const shop = new Copied(office, {
    Code: crypto.randomUUID().toUpperCase(),
    Name: 'Erboristeria',
    Owner: 'leo',
  })
  for (const document of [person, shop]) {
    document.inserted = true
    expect(await document.save()).toBe(true)
  }
  await exchangeAtLast(phone)
  phone.link.unreachable = true
  phone.link.cut()
  await vi.waitFor(() => expect(session.sync!.connectionStatus).toBe('disconnected'), PATIENCE)
  const rename = async (found: Promise<Person | Copied | null>, name: string): Promise<void> => {
    const document = (await found)!
    document.Name = name
    expect(await document.save()).toBe(true)
  }
  await rename(Copied.loadByKey(session, shop.Code), 'Pasticceria')
  await rename(Person.loadByKey(session, 'leo'), 'Leopardo')
  // These he shares with nobody.
  const Code = crypto.randomUUID().toUpperCase()
  for (const own of [
    new Copied(session, { Code, Name: 'Segreto', Owner: 'leo' }),
    new Person(session, { Code, Name: 'Segreto' }),
  ]) {
    Object.assign(own, { inserted: true, syncChanges: false })
    expect(await own.save()).toBe(true)
  }
  const copies = copiesOf(session)
  expect(await copies.state()).toMatchObject({ waiting: 2 })

  session.sync!.connectOptions = {}
  const first = await new Person(session).dataStore!.transaction(() => Person.loadByKey(session, 'leo'))
  expect(first?.Name).toBe('Leo')
  session.sync!.DO.startSynchronization()
  const stored = (): string => new TextDecoder('latin1').decode(phone.disk.database.bytes!)
  await vi.waitFor(() => expect(stored()).not.toMatch(/Erboristeria|Pasticceria|Leopardo|Segreto/), PATIENCE)
  expect(await copiesOn(phone)).toEqual([])
  await expect(Copied.loadCollection(session, {})).rejects.toThrow()
  expect((await Person.loadByKey(session, 'leo'))!.Name).toBe('Leo')
  // Whoever writes this is unknown until the phone has a network again.
  const note = new Person(session, { Code: crypto.randomUUID().toUpperCase(), Name: 'Appunto' })
  Object.assign(note, { inserted: true, syncChanges: false })
  expect(await note.save()).toBe(true)
  expect([await copies.state(), await copies.notices()]).toMatchObject([{ waiting: 0 }, []])

  phone.link.unreachable = false
  await signIn(phone, 'leo')
  await exchangeAtLast(phone)
  expect((await copiesOn(phone)).map(({ Name }) => Name!).toSorted()).toEqual(['Pasticceria', 'Segreto'])
  expect((await Person.loadByKey(session, Code))?.Name).toBe('Segreto')
  expect((await Person.loadByKey(session, note.Code))?.Name).toBe('Appunto')
  expect([await Copied.loadByKey(office, Code), await Person.loadByKey(office, Code)]).toEqual([null, null])
  expect((await Copied.loadByKey(office, shop.Code))!.Name).toBe('Pasticceria')
  expect((await Person.loadByKey(office, 'leo'))!.Name).toBe('Leopardo')
  switchOff(phone)
})

test('copies follow the user, and what he may see, whatever else the phone says of him', async () => {
  const phone = await openPhone('zeno', () => 1)
  const { phone: session, cloud } = phone.link
  const sync = session.sync!
  sync.DO.commandTimeout = PATIENCE
  const office = cloud.createSession('office')
  for (const Owner of ['zeno', 'forno']) {
    const shop = new Copied(office, { Code: crypto.randomUUID().toUpperCase(), Name: `di ${Owner}`, Owner })
    shop.inserted = true
    expect(await shop.save()).toBe(true)
  }
  const names = async (load: Promise<Iterable<Copied>> = copiesOn(phone)): Promise<string[]> =>
    [...(await load)].map(({ Name }) => Name!).toSorted()
  const leave = async (): Promise<void> => {
    phone.link.unreachable = true
    phone.link.cut()
    await vi.waitFor(() => expect(sync.connectionStatus).toBe('disconnected'), PATIENCE)
  }
  const claim = (more: object): void => {
    sync.connectOptions = { name: 'zeno', ...more }
    sync.DO.startSynchronization()
  }
  const { copies } = session.application
  const { proofOf } = copies!
  // An older version of the app has stored all that the phone said.
  delete copies!.proofOf
  await leave()
  claim({ shop: 'forno' })
  phone.link.unreachable = false
  await exchangeAtLast(phone)
  copies!.proofOf = proofOf!
  await leave()
  expect(await names(Copied.loadCollection(session, {}))).toEqual(['di forno', 'di zeno'])
  phone.link.unreachable = false
  await exchangeAtLast(phone)

  await leave()
  for (const copy of await Copied.loadCollection(session, {})) {
    copy.Name = `${copy.Name} nuovo`
    expect(await copy.save()).toBe(true)
  }
  claim({ theme: 'dark' })
  expect(await copiesOf(session).state()).toEqual({ waiting: 2, isComplete: true })
  expect(await names(Copied.loadCollection(session, {}))).toEqual(['di forno nuovo', 'di zeno nuovo'])
  // The cloud knows what he may see now.
  phone.link.unreachable = false
  await exchangeAtLast(phone)
  expect(await names()).toEqual(['di zeno nuovo'])
  expect(await names(Copied.loadCollection(office, { Owner: ['zeno', 'forno'] }))).toEqual([
    'di forno',
    'di zeno nuovo',
  ])
  const [notice, ...others] = await copiesOf(session).notices()
  expect([notice!.documents.length, notice!.refused, others]).toEqual([1, expect.any(String), []])
  switchOff(phone)
})

test('whoever gets a right while he is connected has its copies soon', async () => {
  const start = vi.spyOn(systemClock, 'start')
  vi.spyOn(Math, 'random').mockReturnValue(0.25)
  onTestFinished(() => void vi.restoreAllMocks())
  const asksAgain = (): (() => void) | undefined =>
    start.mock.calls.findLast(([pause]) => pause === 45_000)?.[1]
  const phone = await openPhone('zita', () => 1)
  const { phone: session, cloud } = phone.link
  session.sync!.DO.commandTimeout = PATIENCE / 2
  const shop = { Code: crypto.randomUUID().toUpperCase(), Name: 'Bar', Owner: 'bar' }
  const bar = new Copied(cloud.createSession('office'), shop)
  bar.inserted = true
  expect(await bar.save()).toBe(true)
  await exchangeAtLast(phone)
  const { version } = phone.disk.database
  await exchangeAtLast(phone)
  // Nothing was new, so nothing was written.
  expect([await copiesOn(phone), phone.disk.database.version]).toEqual([[], version])
  // Nobody would find out that he has other rights.
  expect(asksAgain()).toBeUndefined()
  let facts: Visitor = {}
  cloud.confirmIdentity = async (visiting) => {
    visiting.visitor = { ...visiting.visitor, ...facts }
  }
  await exchangeAtLast(phone)
  facts = { shop: 'bar' }
  asksAgain()!()
  await vi.waitFor(async () => expect(await copiesOn(phone)).toHaveLength(1), PATIENCE)
  switchOff(phone)
})

test('copies stay when those go that an older version of the cloud gave of another class over their table', async () => {
  const phone = await openPhone('alba', () => 1)
  const { phone: session, cloud } = phone.link
  session.sync!.DO.commandTimeout = PATIENCE
  const shop = new Copied(cloud.createSession('office'), {
    Code: crypto.randomUUID().toUpperCase(),
    Name: 'Bar',
    Owner: 'alba',
  })
  shop.inserted = true
  expect(await shop.save()).toBe(true)
  await exchangeAtLast(phone)
  const commands = cloud.copies!.cloud!.commands as Record<string, (...given: unknown[]) => Promise<object>>
  const changes = commands.changes!
  vi.spyOn(commands, 'changes').mockImplementationOnce(async (...given) => {
    const news = (await changes(...given)) as Changes
    return { ...news, scopes: { ...news.scopes, 'Test.Sign': 'old' } }
  })
  await exchangeAtLast(phone)
  expect(await copiesOn(phone)).toHaveLength(1)
  switchOff(phone)
})

test('a copy follows who changes the document as one of a class that extends its own', async () => {
  const phone = await openPhone('max', () => 1)
  phone.link.phone.sync!.DO.commandTimeout = PATIENCE
  const { cloud } = phone.link
  registerDocuments(cloud, [Market])
  const market = new Market(cloud.createSession('office'), { Name: 'Fiera', Owner: 'max', Stalls: 5 })
  market.inserted = true
  expect([await market.save(), market.getDocErrors()]).toEqual([true, ''])
  const names = async (): Promise<unknown[]> => {
    await exchangeAtLast(phone)
    return (await copiesOn(phone)).map(({ Name }) => Name)
  }
  expect(await names()).toEqual(['Fiera'])
  market.Name = 'Mercato'
  expect(await market.save()).toBe(true)
  expect(await names()).toEqual(['Mercato'])
  market.deleted = true
  expect(await market.save()).toBe(true)
  expect(await names()).toEqual([])
  switchOff(phone)
})

test('the save hooks of what others have changed run once each, in order, also when the phone is switched off before', async () => {
  let risks = -1
  // The first write that comes with a change is stored, and the phone is off then.
  const phone = await openPhone('pia', () => (risks >= 0 && ++risks === 2 ? 0 : 1))
  const { phone: session, cloud } = phone.link
  session.sync!.DO.commandTimeout = PATIENCE
  await exchangeAtLast(phone)
  const heard: unknown[] = []
  hook = async (copied, phase) => {
    if (copied.Owner !== 'pia' || phase !== 'afterSave') return
    const { inserted, deleted, Name, app } = copied
    heard.push([inserted ? 'new' : deleted ? 'gone' : copied.getOriginalValue('Name'), Name])
    const diary = new Person(app, { Code: `diary ${heard.length}`, Name })
    diary.inserted = true
    expect([await diary.save(), diary.getDocErrors()]).toEqual([true, ''])
  }
  onTestFinished(() => void (hook = undefined))
  const office = cloud.createSession('office')
  const shop = new Copied(office, { Code: crypto.randomUUID().toUpperCase(), Name: 'Uno', Owner: 'pia' })
  shop.inserted = true
  expect(await shop.save()).toBe(true)
  await expect.poll(() => heard, { timeout: PATIENCE }).toEqual([['new', 'Uno']])
  // What she changes herself comes back to her, and is nothing new.
  const own = (await Copied.loadByKey(session, shop.Code))!
  own.Name = 'Due'
  expect(await own.save()).toBe(true)
  await exchangeAtLast(phone)

  phone.danger = 0.5
  risks = 0
  const found = (await Copied.loadByKey(office, shop.Code))!
  found.Name = 'Tre'
  expect(await found.save()).toBe(true)
  await expect.poll(() => phone.isOn, { timeout: PATIENCE }).toBe(false)
  switchOff(phone)
  expect(heard).toHaveLength(1)
  phone.danger = 0
  await switchOn(phone, () => 1)
  phone.link.phone.sync!.DO.commandTimeout = PATIENCE
  await exchangeAtLast(phone)
  expect((await copiesOn(phone)).map(({ Name }) => Name)).toEqual(['Tre'])
  await expect.poll(() => heard.length, { timeout: PATIENCE }).toBe(2)
  found.deleted = true
  expect(await found.save()).toBe(true)
  await exchangeAtLast(phone)
  await expect.poll(() => heard.length, { timeout: PATIENCE }).toBe(3)
  expect(heard).toEqual([
    ['new', 'Uno'],
    ['Due', 'Tre'],
    ['gone', 'Tre'],
  ])
  await expect
    .poll(async () => (await Person.loadByKey(office, 'diary 3'))?.Name, { timeout: PATIENCE })
    .toBe('Tre')
  switchOff(phone)
})

test.each([
  ['is stored on the cloud, too', 'Uno!', 'Uno!'],
  ['may be changed there again', 'Uno?', 'Uno?!'],
  ['goes when the cloud refuses it', TAKEN, 'Uno'],
])('what a hook makes of a document that has come %s, and it runs once', async (_what, made, last) => {
  const user = `ivy ${made}`
  const phone = await openPhone(user, () => 1)
  const { phone: session, cloud } = phone.link
  session.sync!.DO.commandTimeout = PATIENCE
  await exchangeAtLast(phone)
  let runs = 0
  hook = (copied, phase) => {
    if (copied.Owner !== user || phase !== 'beforeSave') return
    runs++
    copied.Name = made
  }
  onTestFinished(() => void (hook = undefined))
  const { cloudParts } = documentsOf(cloud)
  const part = cloudParts.get('Test.Copied')!
  cloudParts.set('Test.Copied', {
    ...part,
    onSave(copied, phase) {
      if (phase === 'beforeSave' && (copied as Copied).Name?.endsWith('?')) (copied as Copied).Name += '!'
    },
  })
  const office = cloud.createSession('office')
  const shop = new Copied(office, { Code: crypto.randomUUID().toUpperCase(), Name: 'Uno', Owner: user })
  shop.inserted = true
  expect(await shop.save()).toBe(true)
  await expect.poll(() => runs, { timeout: PATIENCE }).toBe(1)
  const names = async (): Promise<unknown[]> => [
    (await copiesOn(phone))[0]?.Name,
    (await Copied.loadByKey(office, shop.Code))?.Name,
    (await copiesOf(session).state()).waiting,
  ]
  await expect.poll(names, { timeout: PATIENCE }).toEqual([last, last, 0])
  await exchangeAtLast(phone)
  expect([runs, await copiesOf(session).notices(), await names()]).toEqual([1, [], [last, last, 0]])
  switchOff(phone)
})

test.each([
  ['before a hook’s change has left', 'remoteSave', 'no network'],
  ['while a hook’s change is on its way', 'remoteSave', ''],
  ['before the phone has read what became of it', 'currentCopies', ''],
])('what others write %s stays, and the hook runs for it, too', async (when, command, failure) => {
  const user = `eva, ${when}`
  const phone = await openPhone(user, () => 1)
  const { phone: session, cloud } = phone.link
  const plugin = session.sync!.DO
  plugin.commandTimeout = PATIENCE
  await exchangeAtLast(phone)
  hook = (copied, phase) => {
    if (copied.Owner === user && phase === 'beforeSave' && !copied.Name!.endsWith('!')) copied.Name += '!'
  }
  onTestFinished(() => void (hook = undefined))
  const office = cloud.createSession('office')
  const shop = new Copied(office, { Code: crypto.randomUUID().toUpperCase(), Name: 'Uno', Owner: user })
  shop.inserted = true
  const send = plugin.sendCommand.bind(plugin)
  const changed = new Promise<void>((resolve) => {
    plugin.sendCommand = async (sent) => {
      if (sent.id !== command) return send(sent)
      plugin.sendCommand = send
      shop.Name = 'Due'
      expect(await shop.save()).toBe(true)
      resolve()
      if (failure) throw new InterruptedError(failure)
      return send(sent)
    }
  })
  expect(await shop.save()).toBe(true)
  await changed
  const names = async (): Promise<unknown[]> => {
    await exchangeAtLast(phone)
    return [(await copiesOn(phone))[0]?.Name, (await Copied.loadByKey(office, shop.Code))?.Name]
  }
  await expect.poll(names, { timeout: PATIENCE }).toEqual(['Due!', 'Due!'])
  expect(await copiesOf(session).notices()).toEqual([])
  switchOff(phone)
})

test('what somebody writes on the phone while a hook runs for what has come stays', async () => {
  const phone = await openPhone('ada', () => 1)
  const { phone: session, cloud } = phone.link
  session.sync!.DO.commandTimeout = PATIENCE
  await exchangeAtLast(phone)
  const office = cloud.createSession('office')
  const shop = new Copied(office, { Code: crypto.randomUUID().toUpperCase(), Name: 'Uno', Owner: 'ada' })
  shop.inserted = true
  const hasEnded = new Promise<void>((resolve) => {
    hook = async (copied, phase) => {
      if (copied.Owner !== 'ada') return
      if (phase === 'afterSave') resolve()
      if (phase !== 'beforeSave') return
      phone.link.unreachable = true
      phone.link.cut()
      await vi.waitFor(() => expect(session.sync!.connectionStatus).toBe('disconnected'), PATIENCE)
      const own = (await Copied.loadByKey(session, shop.Code))!
      own.Name = 'Due'
      expect(await own.save()).toBe(true)
      copied.Name += '!'
    }
  })
  onTestFinished(() => void (hook = undefined))
  expect(await shop.save()).toBe(true)
  await hasEnded
  expect((await copiesOn(phone)).map(({ Name }) => Name)).toEqual(['Due'])
  phone.link.unreachable = false
  await exchangeAtLast(phone)
  expect((await Copied.loadByKey(office, shop.Code))?.Name).toBe('Due')
  switchOff(phone)
})

test('phones whose hooks make something new each time don’t answer each other without end', async () => {
  const phones = [await openPhone('fay', () => 1), await openPhone('fay', () => 1)]
  let runs = 0
  hook = (copied, phase) => {
    if (copied.Owner === 'fay' && phase === 'beforeSave') copied.Name = `Uno, ${++runs}`
  }
  onTestFinished(() => void (hook = undefined))
  const office = phones[0]!.link.cloud.createSession('office')
  const shop = new Copied(office, { Code: crypto.randomUUID().toUpperCase(), Name: 'Uno', Owner: 'fay' })
  for (const phone of phones) {
    phone.link.phone.sync!.DO.commandTimeout = PATIENCE
    await exchangeAtLast(phone)
  }
  shop.inserted = true
  expect(await shop.save()).toBe(true)
  const names = async (): Promise<unknown[]> => {
    await Promise.all(phones.map(exchangeAtLast))
    const copies = await Promise.all(phones.map(copiesOn))
    return [...copies.map(([copy]) => copy?.Name), (await Copied.loadByKey(office, shop.Code))?.Name]
  }
  await expect.poll(async () => new Set(await names()).size, { timeout: PATIENCE }).toBe(1)
  const [last] = await names()
  expect(last).toMatch(/^Uno, \d$/)
  for (let i = 0; i < 3; i++) expect(await names()).toEqual([last, last, last])
  for (const phone of phones) switchOff(phone)
})

test('who has had the cloud change his documents reads them as they are now', async () => {
  const phone = await openPhone('the renamer', randomNumbers(1))
  const session = phone.link.phone
  copiesOf(session).patience = PATIENCE
  session.sync!.DO.commandTimeout = PATIENCE
  const shop = new Copied(session, {
    Code: crypto.randomUUID().toUpperCase(),
    Name: 'Da Pia',
    Owner: phone.user,
  })
  shop.inserted = true
  expect(await shop.save()).toBe(true)
  await exchangeAtLast(phone)
  expect(await Copied.rename(session, shop.Code!, 'Da Nino')).toBe(true)
  expect(values(await copiesOn(phone))).toEqual([`${shop.Code} Da Nino`])
  switchOff(phone)
})

test('whoever signs in while a new key waits that others know by the former one gets his copies', async () => {
  const phone = await openPhone('tina', () => 1)
  const { phone: session, cloud } = phone.link
  const plugin = session.sync!.DO
  plugin.commandTimeout = PATIENCE
  const office = cloud.createSession('office')
  const [Code, key] = [crypto.randomUUID().toUpperCase(), crypto.randomUUID().toUpperCase()]
  const shop = new Copied(office, { Code, Name: 'Forno', Owner: 'tina' })
  shop.inserted = true
  expect(await shop.save()).toBe(true)
  await exchangeAtLast(phone)
  phone.link.unreachable = true
  phone.link.cut()
  await vi.waitFor(() => expect(session.sync!.connectionStatus).toBe('disconnected'), PATIENCE)
  const own = (await Copied.loadByKey(session, Code))!
  own.Code = key
  expect(await own.save()).toBe(true)
  shop.Name = 'Forno Rossi'
  expect(await shop.save()).toBe(true)
  // The network goes again as soon as the phone has heard of that.
  const send = plugin.sendCommand.bind(plugin)
  plugin.sendCommand = async (command) => {
    if (command.id !== 'changes') throw new Error('no network')
    return send(command)
  }
  phone.link.unreachable = false
  await session.sync!.connect()
  await expect(copiesOf(session).exchange()).rejects.toThrow('no network')
  plugin.sendCommand = send
  await signIn(phone, 'dora')
  await exchangeAtLast(phone)
  expect(await copiesOn(phone)).toEqual([])
  await signIn(phone, 'tina')
  await exchangeAtLast(phone)
  expect(values(await copiesOn(phone))).toEqual([`${Code} Forno Rossi`])
  switchOff(phone)
})

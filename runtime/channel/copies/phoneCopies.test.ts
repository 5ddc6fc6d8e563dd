// Two phones with copies of the cloud's records, while connections, phones and answers get lost. In the end each phone
// has exactly what its user may see, and each change was done once or its user is told.

import initSqlJs from 'sql.js'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { linkPhoneAndCloud } from '../../../test/support/phoneAndCloud'
import type { PhoneAndCloud } from '../../../test/support/phoneAndCloud'
import { createTestDatabase } from '../../../test/support/postgres'
import type { TestDatabase } from '../../../test/support/postgres'
import { randomNumbers } from '../../../test/support/randomNumbers'
import { Shop, townModel } from '../../../test/support/town'
import type { Application } from '../../application/application'
import { PostgresPools } from '../../database/postgres/pools'
import { postgresClass } from '../../database/postgres/postgres'
import { SqlitePools } from '../../database/sqlite/pools'
import { SqlJsEngine } from '../../database/sqlite/sqlJsEngine'
import { sqliteClass } from '../../database/sqlite/sqlite'
import { cloudPart, registerCloudParts } from '../../documents/cloudPart'
import { documentClass, registerDocuments } from '../../documents/documentClass'
import { defineSchema } from '../../documents/documentSchema'
import type { Session } from '../../session/session'
import { autoConnectTypes } from '../types'
import { keepCopies } from './changeNotes'
import { PhoneCopies } from './phoneCopies'

const RUNS = Number(process.env.COPY_RUNS ?? 5)
const STEPS = 40
const PATIENCE = 20_000
const PEOPLE = ['ada', 'bea'] as const

class Copied extends documentClass(
  defineSchema({
    name: 'Test.Copied',
    model: 'Town',
    table: 'Shop',
    properties: {
      Code: { type: 'id', key: true, required: true },
      Name: { type: 'vc', required: true },
      Owner: { type: 'vc' },
    },
    remoteMethods: {},
    services: ['synchronization'],
  }),
) {}

const pools = new PostgresPools()
class CloudTown extends postgresClass(pools) {
  protected override readonly pools = pools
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

/** How often each name was given on the cloud. */
const given = new Map<string, number>()

interface Phone {
  link: PhoneAndCloud
  copies: PhoneCopies
  user: string
  /** The share of transactions before which the phone is switched off. */
  danger: number
}

async function openPhone(user: string, random: () => number): Promise<Phone> {
  const phonePools = new SqlitePools(new SqlJsEngine(initSqlJs))
  const phone = { user, danger: 0 } as Phone
  class PhoneTown extends sqliteClass(phonePools) {
    protected override readonly pools = phonePools
    override schema = townModel
    override transaction<T>(routine: () => Promise<T>): Promise<T> {
      if (!this.isInTransaction() && random() < phone.danger)
        return Promise.reject(new Error('The phone was switched off'))
      return super.transaction(routine)
    }
  }
  const link = linkPhoneAndCloud({
    register(application: Application) {
      application.logWriter = () => undefined
      registerDocuments(application, [Copied, Shop])
      const { createSync } = application
      application.createSync = (session) => {
        const channel = createSync!(session)
        channel.dataStore = 'Town'
        return channel
      }
      if (application.isOffline()) {
        application.classes.register('Town', PhoneTown)
        return
      }
      application.identify = async (session, { name }) => {
        session.visitor = { user: String(name) }
      }
      const own = { Owner: 'user' } as const
      registerCloudParts(application, [
        cloudPart(Copied, {
          load: own,
          update: { rows: own, columns: ['Name'] },
          onSave(copied, phase) {
            if (phase !== 'afterSave' || !copied.originalValues?.has('Name')) return
            const { dataStore, Name } = copied
            dataStore!.onTransactionEnd(
              (isStored) => isStored && given.set(Name!, (given.get(Name!) ?? 0) + 1),
            )
          },
        }),
      ])
      application.remoteDBurls = { Town: server.url }
      application.classes.register('Town', CloudTown)
      keepCopies(application)
    },
  })
  const { sync } = link.phone
  link.phone.asksCloud = true
  sync!.autoConnect = autoConnectTypes.alwaysConnected
  sync!.connectOptions = { name: user }
  sync!.DO.commandTimeout = 100
  await sync!.DO.dataStore!.updateSchema()
  sync!.enabled = true
  expect(await sync!.connect()).toBe(true)
  onTestFinished(() => void (sync!.enabled = false))
  return Object.assign(phone, { link, copies: new PhoneCopies(sync!.DO, [Copied], () => phone.user) })
}

async function copiesOn({ link }: Phone): Promise<Copied[]> {
  return [...(await Copied.loadCollection(link.phone, {}, { remote: false }))]
}

/** Somebody else takes the phone. */
async function signIn(phone: Phone, user: string): Promise<void> {
  const { link, copies } = phone
  await copies.exchange().catch(() => undefined)
  const sync = link.phone.sync!
  sync.enabled = false
  phone.user = user
  sync.connectOptions = { name: user }
  sync.enabled = true
  await expect.poll(() => sync.connect(), { timeout: PATIENCE }).toBe(true)
}

/** A connection that was broken earlier may still end now. The next exchange goes on where this one stopped. */
async function exchangeAtLast({ link, copies }: Phone): Promise<void> {
  const attempt = async (): Promise<unknown> => {
    try {
      if (!(await link.phone.sync!.connect())) return 'no connection'
      await copies.exchange()
      return 'done'
    } catch (error) {
      return error
    }
  }
  await expect.poll(attempt, { timeout: PATIENCE }).toBe('done')
}

const values = (shops: Iterable<Copied>): string[] =>
  [...shops].map(({ Code, Name }) => `${Code} ${Name}`).toSorted((a, b) => (a < b ? -1 : 1))

test.each(Array.from({ length: RUNS }, (_, i) => i + 1))('run %i', async (seed) => {
  const random = randomNumbers(seed)
  const some = <T>(items: readonly T[]): T => items[Math.floor(random() * items.length)]!
  const phones = [await openPhone('ada', random), await openPhone('bea', random)]
  const office: Session = phones[0]!.link.cloud.createSession('office')
  await new Copied(office).dataStore!.executeSQL('truncate "Shop"', false)
  const codes: string[] = []
  for (let i = 0; i < 3; i++) {
    const shop = new Copied(office, {
      Code: crypto.randomUUID().toUpperCase(),
      Name: `first ${i}`,
      Owner: some(PEOPLE),
    })
    shop.inserted = true
    expect(await shop.save()).toBe(true)
    codes.push(shop.Code!)
  }
  const made: string[] = []
  const change = async (by: object): Promise<void> => {
    const shop = await Copied.loadByKey(office, some(codes))
    await Object.assign(shop!, by).save()
  }
  const work: Promise<unknown>[] = []
  const steps = [
    async (phone: Phone) => {
      const copy = some([...(await copiesOn(phone)), undefined])
      if (!copy) return
      const name = `${seed} ${made.length}`
      copy.Name = name
      if (await phone.copies.save(copy).catch(() => false)) made.push(name)
    },
    () => change({ Name: `office ${random()}` }),
    () => change({ Owner: some(PEOPLE) }),
    async ({ link }: Phone) => link.cut(),
    async ({ link }: Phone) => void (link.deaf = !link.deaf),
    async (phone: Phone) => void work.push(phone.copies.exchange().catch(() => undefined)),
    async (phone: Phone) => void work.push(phone.copies.exchange().catch(() => undefined)),
    async (phone: Phone) => {
      if (random() < 0.1) await signIn(phone, some(PEOPLE))
    },
    () => new Promise((resolve) => setTimeout(resolve, random() * 30)),
  ]
  for (const phone of phones) phone.danger = 0.1
  for (let i = 0; i < STEPS; i++) await some(steps)(some(phones))
  for (const phone of phones) {
    Object.assign(phone, { danger: 0 }).link.deaf = false
    // Nothing gets lost from here on, however slow the machine is.
    phone.link.phone.sync!.DO.commandTimeout = PATIENCE
  }
  await Promise.all(work)
  const mustBeRight = async (phone: Phone): Promise<void> => {
    const own = await Copied.loadCollection(office, { Owner: phone.user })
    expect(values(await copiesOn(phone))).toEqual(values(own))
  }
  // Before anybody else signs in, because the copies are loaded anew then.
  for (const _ of phones) for (const phone of phones) await exchangeAtLast(phone)
  for (const phone of phones) await mustBeRight(phone)
  const told = new Set<unknown>()
  // Whoever has left something on a phone comes back to it.
  for (const user of [...PEOPLE, ...PEOPLE])
    for (const phone of phones) {
      await signIn(phone, user)
      await exchangeAtLast(phone)
      for (const { doc } of await phone.copies.refusals()) told.add(doc.Name)
    }

  for (const phone of phones) await mustBeRight(phone)
  const times = made.map((name) => [name, (given.get(name) ?? 0) + (told.has(name) ? 1 : 0)])
  expect(times).toEqual(made.map((name) => [name, 1]))
})

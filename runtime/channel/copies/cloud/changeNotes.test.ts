// What phones that keep copies hear of the cloud's changes, in a real database.

import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { defineDBVyk } from '../../../../app/tables/dbVyk'
import { ChiusuraNegozio, Negozio as table, Scaglione as costTable } from '../../../../app/tables/shopTables'
import { linkPhoneAndCloud } from '../../../../test/support/phoneAndCloud'
import type { PhoneAndCloud } from '../../../../test/support/phoneAndCloud'
import { PATIENCE } from '../../../../test/support/patience'
import { createTestDatabase } from '../../../../test/support/postgres'
import type { TestDatabase } from '../../../../test/support/postgres'
import { definition } from '../../../../app/tables/definition'
import { installDatabase } from '../../../../tools/database/installDatabase'
import { Application } from '../../../application/application'
import type { Database } from '../../../database/database'
import { PostgresPools } from '../../../database/postgres/pools'
import { postgresClass } from '../../../database/postgres/postgres'
import { cloudPart, registerCloudParts } from '../../../documents/cloudPart'
import { documentClass, registerDocuments } from '../../../documents/documentClass'
import { columnsOf, defineSchema } from '../../../documents/documentSchema'
import { documentsOf } from '../../../documents/documents'
import type { Session } from '../../../session/session'
import { autoConnectTypes } from '../../types'
import type { Note } from './changeNotes'
import { keepCopies } from '../cloudCopies'
import type { Changes } from '../copyKeeper'
import type { PackageOptions } from './copyPackages'
import type { Command } from '../../syncCmd'

/** Shops of which people of their town keep copies. */
class Bottega extends documentClass(
  defineSchema({
    name: 'Test.Bottega',
    model: 'DBVyk',
    table: 'Negozio',
    properties: columnsOf(table),
    collections: { costs: { of: 'Test.Costo', keys: { IDNegozio: 'Codice' } } },
    remoteMethods: {},
    services: ['synchronization'],
  }),
) {}

/** What a shop takes for deliveries. It refers to the shop, and to a row between them of which phones have no copies. */
class Costo extends documentClass(
  defineSchema({
    name: 'Test.Costo',
    model: 'DBVyk',
    table: 'Scaglione',
    properties: columnsOf(costTable),
    remoteMethods: {},
    services: ['synchronization'],
  }),
) {}

/** Phones have those that begin today. */
class Chiusura extends documentClass(
  defineSchema({
    name: 'Test.Chiusura',
    model: 'DBVyk',
    table: 'ChiusuraNegozio',
    properties: columnsOf(ChiusuraNegozio),
    remoteMethods: {},
    services: ['synchronization'],
  }),
) {}

const CATEGORY = crypto.randomUUID()

let database: TestDatabase
const pools = new PostgresPools()

beforeAll(async () => {
  database = await createTestDatabase()
  await installDatabase(database.url, definition)
})

afterAll(async () => {
  await pools.end()
  await database.drop()
})

let link: PhoneAndCloud
let office: Session

beforeEach(async () => {
  link = linkPhoneAndCloud({
    register(application: Application) {
      application.logWriter = () => undefined
      registerDocuments(application, [Bottega, Costo, Chiusura])
      const { createSync } = application
      application.createSync = (session) => {
        const channel = createSync!(session)
        channel.dataStore = 'DBVyk'
        return channel
      }
      if (application.isOffline()) return
      application.identify = async (session, { town }) => {
        session.visitor = { app: String(town), today: session.locale.today().toDate() }
      }
      registerCloudParts(application, [
        cloudPart(Bottega, { load: { IDApp: 'app' } }),
        cloudPart(Costo, { load: 'everybody' }),
        cloudPart(Chiusura, { load: { DataDal: 'today' } }),
      ])
      application.remoteDBurls = { DBVyk: database.url }
      application.classes.register('DBVyk', defineDBVyk(postgresClass(pools)))
      keepCopies(application, () => '')
      // Other messages may reach everybody.
      application.mayHear = () => true
    },
  })
  office = link.cloud.createSession('office')
  const store = new Bottega(office).dataStore!
  await store.executeSQL('truncate "Negozio" cascade', false)
  await store.executeSQL('drop table if exists "z_syncDO", z_syncdo', false)
  await store.executeSQL('alter table "Negozio" disable trigger all', false)
})

async function phoneIn(town: string): Promise<(from?: number) => Promise<Changes>> {
  const sync = link.phone.sync!
  sync.enabled = false
  sync.autoConnect = autoConnectTypes.alwaysConnected
  sync.connectOptions = { town }
  sync.enabled = true
  expect(await sync.connect()).toBe(true)
  onTestFinished(async () => {
    sync.enabled = false
    await vi.waitFor(() => expect(link.cloud.sessionMap.size).toBe(1), PATIENCE)
  })
  return (from) => sync.DO.sendCommand({ id: 'changes', from }) as Promise<Changes>
}

async function open(Nome: string, IDApp = 'Siena'): Promise<Bottega> {
  const values = { Codice: crypto.randomUUID().toUpperCase(), IDApp, Nome, IDCategoria: CATEGORY }
  const shop = new Bottega(office, { ...values, DataInserimento: new Date(), Evidenza: false, Attivo: true })
  shop.inserted = true
  expect([await shop.save(), shop.getDocErrors()]).toEqual([true, ''])
  return shop
}

async function change(shop: Bottega, values: Partial<Bottega>): Promise<void> {
  Object.assign(shop, values)
  expect([await shop.save(), shop.getDocErrors()]).toEqual([true, ''])
}

test('a phone gets what has changed as it is now, and only what it may load', async () => {
  const [forno, vini, altrove] = [await open('Forno'), await open('Vini'), await open('Altrove', 'Pisa')]
  const siena = await phoneIn('Siena')
  // Whoever has nothing yet loads everything, and then goes on from here.
  const start = await siena()
  expect(start).toMatchObject({ isLost: true, documents: [], gone: [] })
  expect(await siena(start.position)).toMatchObject({ documents: [], gone: [], position: start.position })

  await change(forno, { Nome: 'Forno Rossi' })
  await change(forno, { Nome: 'Forno Bianchi' })
  await change(altrove, { Nome: 'Lontano' })
  await change(vini, { IDApp: 'Pisa', Nome: 'Vini segreti' })
  const news = await siena(start.position)
  expect(news.documents).toEqual([expect.objectContaining({ Nome: 'Forno Bianchi' })])
  expect(news.gone).toEqual([vini.getDNA()])

  vini.deleted = true
  await vini.save()
  expect(await siena(news.position)).toMatchObject({ documents: [], gone: [] })
  const pisa = await phoneIn('Pisa')
  expect((await pisa(start.position)).documents).toEqual([expect.objectContaining({ Nome: 'Lontano' })])
  expect((await pisa(news.position)).gone).toEqual([vini.getDNA()])
})

test('a phone hears that a document of today is gone', async () => {
  const { Codice: IDNegozio } = await open('Forno')
  const today = office.locale.today().toDate()
  const closure = new Chiusura(office, { IDNegozio, DataDal: today, DataAl: today })
  closure.inserted = true
  expect([await closure.save(), closure.getDocErrors()]).toEqual([true, ''])
  const siena = await phoneIn('Siena')
  const { position } = await siena()
  closure.deleted = true
  expect(await closure.save()).toBe(true)
  expect((await siena(position)).gone).toEqual([closure.getDNA()])
})

test('a phone hears of what others take away, also when they have read it before it was the phone’s', async () => {
  const shops = [await open('Forno', 'Pisa'), await open('Vini', 'Pisa')] as const
  const [moved, deleted] = (await Promise.all(
    shops.map(({ Codice }) => Bottega.loadByKey(office, Codice)),
  )) as [Bottega, Bottega]
  for (const shop of shops) await change(shop, { IDApp: 'Siena' })
  const siena = await phoneIn('Siena')
  const { position } = await siena()
  await change(moved, { IDApp: 'Lucca' })
  deleted.deleted = true
  expect(await deleted.save()).toBe(true)
  expect((await siena(position)).gone.toSorted()).toEqual(shops.map((shop) => shop.getDNA()).toSorted())
})

test('phones hear of all that the database deletes below a document, and of each once', async () => {
  const [forno, vini] = [await open('Forno'), await open('Vini')]
  const store = forno.dataStore!
  const insertCost = async (shop: Bottega, owner = shop): Promise<string> => {
    const [type, Codice] = [crypto.randomUUID(), crypto.randomUUID().toUpperCase()]
    await store.executeSQL(
      `insert into "NegozioTipoConsegna" ("Codice", "IDNegozio", "TipoConsegna", "Attivo", "CostoFisso")
       values ('${type}', '${shop.Codice}', 1, true, 0)`,
      false,
    )
    await store.executeSQL(
      `insert into "Scaglione" values ('${Codice}', '${type}', '${owner.Codice}', 1, 0, 10, 2)`,
      false,
    )
    return new Costo(office, { Codice }).getDNA()
  }
  const other = await insertCost(vini)
  const [own, further, byType] = [
    await insertCost(forno),
    await insertCost(forno),
    await insertCost(forno, vini),
  ]
  const siena = await phoneIn('Siena')
  const { position } = await siena()
  await store.executeSQL('alter table "Negozio" enable trigger all', false)
  // A save hook may delete some of them by itself.
  await forno.costs.load()
  forno.costs.find({ Codice: own.split('"').at(-2)! })[0]!.deleted = true
  forno.deleted = true
  expect([await forno.save(), forno.getDocErrors()]).toEqual([true, ''])
  const { gone } = await siena(position)
  expect(gone.toSorted()).toEqual([forno.getDNA(), own, further, byType].toSorted())
  expect(gone).not.toContain(other)
  const notes = store.quote(store.compiler.normalizeName('z_syncDO'))
  const { rows } = await store.executeSQL(`select id from ${notes} where id > ${position}`, true)
  expect(rows).toHaveLength(4)
})

test('a stranger gets no row and no key, however he asks, and hears only of what is his', async () => {
  const altrove = await open('Altrove', 'Pisa')
  const forno = await open('Forno')
  const siena = await phoneIn('Siena')
  const sync = link.phone.sync!
  const ask = (command: Command): Promise<unknown> => sync.DO.sendCommand(command)
  const empty = new Bottega(link.phone).getDNA()
  expect(await ask({ id: 'resyncClass', dna: empty })).toMatchObject({ documents: [{ Nome: 'Forno' }] })
  const unknown = new Bottega(office, { Codice: crypto.randomUUID() }).getDNA()
  // Nobody can tell a foreign shop from one that doesn't exist.
  const unfit = '"Test$Bottega","x"'
  const dnas = [altrove.getDNA(), unknown, unfit, forno.getDNA()]
  expect(await ask({ id: 'currentCopies', dnas })).toMatchObject({
    documents: [{ Nome: 'Forno' }],
    gone: [altrove.getDNA(), unknown, unfit],
  })
  await expect(ask({ id: 'currentCopies', dnas: ['"ZOVIR$Utente","x"'] })).rejects.toThrow('ZOVIR')

  const heard: unknown[] = []
  sync.DO.onProxyMessage = (message) => void heard.push(message)
  await change(altrove, { Nome: 'Lontano' })
  // The notes themselves lie among messages that a phone may ask for.
  sync.sendToProxy('sync', { from: 1, class: 'DO' })
  await change(forno, { Nome: 'Forno Rossi' })
  await vi.waitFor(() => expect(heard).toHaveLength(1), PATIENCE)
  expect(heard).toEqual([{ class: 'DO', type: 'changes', fromProxy: true }])

  const { position } = await siena()
  for (const shop of [altrove, forno]) {
    shop.intProps.isOfHook = true
    await change(shop, { Nome: 'Aperto' })
  }
  expect((await siena(position)).ofHooks).toEqual([forno.getDNA()])
})

test('a phone that has asked for some topics gets no others, and the cloud can make it begin anew', async () => {
  Bottega.prototype.onGetTopics = function (this: Bottega, options: { topics?: unknown }) {
    options.topics = this.NomeBreve
  }
  onTestFinished(() => {
    delete (Bottega.prototype as Partial<Bottega>).onGetTopics
  })
  link.phone.sync!.topics = ['pane', 'dolci']
  const siena = await phoneIn('Siena')
  const { position } = await siena()
  for (const NomeBreve of ['pane', 'vino', 'dolci']) await change(await open(NomeBreve), { NomeBreve })
  const news = await siena(position)
  expect(news.documents).toMatchObject([{ Nome: 'pane' }, { Nome: 'dolci' }])
  link.cloudSession().sync!.DO.onResyncRequired = (options) => {
    expect(options).toEqual({ resync: false })
    options.resync = true
  }
  expect(await siena(position)).toMatchObject({ isLost: true, documents: [] })
})

test('the app may keep changes from a phone, by their statement and one by one', async () => {
  const siena = await phoneIn('Siena')
  const { position } = await siena()
  await open('Forno')
  const [vini, pane] = [await open('Vini'), await open('Pane')]
  const { DO } = link.cloudSession().sync!
  DO.onVariationFiltering = ({ body }, options) => {
    if ((body as Note).dna === vini.getDNA()) options.match = false
  }
  const heard = async (): Promise<unknown> => (await siena(position)).documents
  expect(await heard()).toMatchObject([{ Nome: 'Forno' }, { Nome: 'Pane' }])
  DO.onVariationsLoading = (options) => {
    options.query = options.query.replace('where', `where "body" not like '%${pane.Codice}%' and`)
  }
  expect(await heard()).toMatchObject([{ Nome: 'Forno' }])
})

test('a class may choose its copies, but only among those that the phone may have', async () => {
  await open('Altrove', 'Pisa')
  await open('Forno')
  const vini = await open('Vini')
  await phoneIn('Siena')
  const ask = async (hook: (this: Bottega, options: PackageOptions) => unknown): Promise<unknown> => {
    Bottega.prototype.onResyncClient = hook
    onTestFinished(() => {
      delete (Bottega.prototype as Partial<Bottega>).onResyncClient
    })
    return link.phone.sync!.DO.sendCommand({ id: 'resyncClass', dna: new Bottega(link.phone).getDNA() })
  }
  const one = { documents: [{ Nome: 'Vini' }] }
  expect(
    await ask(function () {
      this.Nome = 'Vini'
    }),
  ).toMatchObject(one)
  expect(
    await ask(async ({ collection }) => {
      for (const shop of await Bottega.loadCollection(office, {}))
        if (shop.Nome !== 'Forno') collection.add(shop)
    }),
  ).toMatchObject(one)
  expect(await ask((options) => (options.skip = true))).toMatchObject({ documents: [] })
  expect(vini.Nome).toBe('Vini')
})

test('whoever signs out leaves only what everybody may have, not what all have who may see it', async () => {
  documentsOf(link.cloud).cloudParts.set('Test.Chiusura', cloudPart(Chiusura, { load: 'app' }))
  const { scopes, forAll } = await (await phoneIn('Siena'))()
  expect([Object.keys(scopes), forAll]).toEqual([
    ['Test.Bottega', 'Test.Costo', 'Test.Chiusura'],
    ['Test.Costo'],
  ])
})

test('a phone gets the first of several classes over one table, whose copies would replace each other', async () => {
  const properties = { Codice: { type: 'id', key: true }, Telefono: { type: 'vc' } } as const
  const number = { name: 'Test.Numero', model: 'DBVyk', table: 'Negozio', properties } as const
  const Numero = documentClass(defineSchema({ ...number, remoteMethods: {}, services: ['synchronization'] }))
  registerDocuments(link.cloud, [Numero])
  registerCloudParts(link.cloud, [cloudPart(Numero, { load: 'everybody' })])
  keepCopies(link.cloud, () => '')
  const siena = await phoneIn('Siena')
  const { position, scopes } = await siena()
  expect(Object.keys(scopes)).toEqual(['Test.Bottega', 'Test.Costo', 'Test.Chiusura'])
  await open('Forno')
  expect((await siena(position)).documents).toEqual([expect.objectContaining({ Nome: 'Forno' })])
})

test('many changes come in pieces, and a phone that was away for too long begins anew', async () => {
  const shop = await open('Forno')
  const ask = await phoneIn('Siena')
  link.cloudSession().sync!.maxMessages = 2
  let { position } = await ask()
  const others = [await open('A'), await open('B'), await open('C')]
  const found: unknown[] = []
  for (let hasMore = true; hasMore;) {
    const news = await ask(position)
    found.push(...news.documents)
    ;({ position, hasMore } = news)
  }
  expect(found).toEqual(others.map(({ Nome }) => expect.objectContaining({ Nome })))
  const store = office.sync!.DO.dataStore as Database
  await change(shop, { Nome: 'Vecchio' })
  const name = store.quote(store.compiler.normalizeName('z_syncDO'))
  await store.executeSQL(`update ${name} set ts = ts - interval '30 days'`, false)
  expect(await ask(position)).toMatchObject({ isLost: true, documents: [] })
  // The app may want to keep the notes for longer.
  office.sync!.DO.maxAge = 60
  expect(await ask(position)).toMatchObject({ documents: [{ Nome: 'Vecchio' }] })
})

test('several notes of one document can become one, from which everybody hears what concerns him', async () => {
  const [forno, vini] = [await open('Forno'), await open('Vini')]
  const siena = await phoneIn('Siena')
  // The last note that the phone knows goes, too.
  const { position } = await siena()
  await change(forno, { Nome: 'Forno Rossi' })
  await change(vini, { IDApp: 'Pisa' })
  await change(forno, { Nome: 'Forno Bianchi' })
  await change(vini, { Nome: 'Lontano' })
  office.sync!.maxMessages = 2
  const gone = [office, link.cloudSession()].map(({ sync }) => sync!.DO.minimizeVariations())
  expect((await Promise.all(gone)).toSorted((a, b) => Object.keys(a).length - Object.keys(b).length)).toEqual(
    [{}, { 'Test.Bottega': 4 }],
  )
  expect(await siena(position)).toMatchObject({
    documents: [{ Nome: 'Forno Bianchi' }],
    gone: [vini.getDNA()],
  })
  expect(await (await phoneIn('Pisa'))(position)).toMatchObject({ documents: [{ Nome: 'Lontano' }] })
})

test('notes of a class that has no copies any more hold up nobody', async () => {
  const shop = await open('Forno')
  const ask = await phoneIn('Siena')
  const { position } = await ask()
  await change(shop, { Nome: 'Vecchio' })
  const store = office.sync!.DO.dataStore as Database
  const name = store.quote(store.compiler.normalizeName('z_syncDO'))
  await store.executeSQL(`update ${name} set body = replace(body, 'Test$Bottega', 'Test$Chiusa')`, false)
  const vini = await open('Vini')
  expect(await ask(position)).toMatchObject({ documents: [{ Nome: vini.Nome }], gone: [] })
})

test('a change that is undone leaves no note', async () => {
  const shop = await open('Forno')
  const ask = await phoneIn('Siena')
  const { position } = await ask()
  const failing = shop.dataStore!.transaction(async () => {
    await change(shop, { Nome: 'Mai' })
    throw new Error('changed my mind')
  })
  await expect(failing).rejects.toThrow('changed my mind')
  expect(await ask(position)).toMatchObject({ documents: [], position })
})

test('the log names what phones lack among their copies, though nothing fails there', () => {
  const application = new Application({ offline: false })
  const warnings: string[] = []
  application.logWriter = ({ message }) => void warnings.push(message)
  const kind = defineSchema({ name: 'Test.Genere', model: 'DBVyk', table: 'CategoriaNegozio' })
  const sign = defineSchema({
    name: 'Test.Insegna',
    model: 'DBVyk',
    table: 'Negozio',
    properties: columnsOf(table),
    derived: {
      Genere: { type: 'vc', relation: 'kind', column: 'Nome' },
      Madre: { type: 'vc', relation: 'main', column: 'Nome' },
    },
    relations: [
      { name: 'kind', class: 'Test.Genere', keys: { IDCategoria: 'Codice' } },
      { name: 'main', class: 'Test.Bottega', keys: { IDNegozioMadre: 'Codice' } },
    ],
    services: ['synchronization'],
  })
  registerDocuments(application, [Bottega, Costo, documentClass(kind), documentClass(sign)])
  registerCloudParts(application, [cloudPart(Costo, { load: 'parent' })])
  keepCopies(application, () => '')
  expect(warnings).toEqual([
    expect.stringMatching('no copies of Test.Costo'),
    expect.stringMatching('Test.Bottega have none of Test.Insegna: .* Negozio'),
    expect.stringMatching('Test.Insegna have no Genere: .* Test.Genere'),
  ])
})

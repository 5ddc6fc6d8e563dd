// Documents of a phone that are kept on the cloud, in a real database.

import pg from 'pg'
import initSqlJs from 'sql.js'
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { linkPhoneAndCloud } from '../../test/support/phoneAndCloud'
import type { PhoneAndCloud } from '../../test/support/phoneAndCloud'
import { createTestDatabase } from '../../test/support/postgres'
import type { TestDatabase } from '../../test/support/postgres'
import { PATIENCE } from '../../test/support/patience'
import { definition } from '../../app/tables/definition'
import { installDatabase } from '../../tools/database/installDatabase'
import type { Application } from '../application/application'
import { defineDBVyk } from '../../app/tables/dbVyk'
import { secretColumns } from '../../app/tables/secretColumns'
import { dataMapLists, documentLists } from '../values/runtime'
import { ChiusuraNegozio, Negozio as NegozioTable, NegozioTag } from '../../app/tables/shopTables'
import { Appl } from '../../app/data/tenants/appl'
import { appl } from '../../app/data/tenants/appl.cloud'
import { Negozio } from '../../app/data/shops/negozio'
import { negozio } from '../../app/data/shops/negozio.cloud'
import { registerDataClasses } from '../../app/data/register'
import { PostgresPools } from '../database/postgres/pools'
import { postgresClass } from '../database/postgres/postgres'
import { SqlitePools } from '../database/sqlite/pools'
import { SqlJsEngine } from '../../common/sqlite/sqlJsEngine'
import { sqliteClass } from '../database/sqlite/sqlite'
import { Collection } from '../documents/collection'
import type { SavePhase } from '../documents/saving/documentSaving'
import { cloudPart, registerCloudParts } from '../documents/cloudPart'
import { documentClass, registerDocuments } from '../documents/documentClass'
import { columnsOf, defineSchema } from '../documents/documentSchema'
import type { Session } from '../session/session'
import { claimIdentity } from './joinCloud'
import type { Command } from './syncCmd'
import { autoConnectTypes } from './types'
import { addTranslations } from '../session/translation'

const SESSION = { session: true }

/** A shop that people of its town may edit, with rules that only the cloud knows. */
const schema = defineSchema({
  name: 'Test.Bottega',
  model: 'DBVyk',
  table: 'Negozio',
  properties: columnsOf(NegozioTable),
  collections: {
    collTag: { of: 'Test.Etichetta', keys: { IDNegozio: 'Codice' } },
    collSegreti: { of: 'Test.Segreto', keys: { IDNegozio: 'Codice' } },
  },
  memory: { vicina: { document: 'Test.Bottega' } },
  remoteMethods: {
    greet: SESSION,
    chiudi: {},
    salvaVicina: {},
    vota: {},
    votaTutti: {},
    scrivi: SESSION,
    scriviComunque: SESSION,
    wipe: {},
  },
})

class Etichetta extends documentClass(
  defineSchema({
    name: 'Test.Etichetta',
    model: 'DBVyk',
    table: 'NegozioTag',
    properties: columnsOf(NegozioTag),
    // The same tag of all shops.
    collections: { uguali: { of: 'Test.Etichetta', keys: { Tag: 'Tag' } } },
    remoteMethods: {},
  }),
) {}

/** No rule gives these documents to a phone. */
class Segreto extends documentClass(
  defineSchema({
    name: 'Test.Segreto',
    model: 'DBVyk',
    table: 'NegozioTag',
    properties: columnsOf(NegozioTag),
    remoteMethods: {},
  }),
) {
  static read = 0

  override afterLoad(): void {
    Segreto.read++
  }
}

/** Who works in a shop writes these, but gets them only with their shop. */
class Appunto extends documentClass(
  defineSchema({
    name: 'Test.Appunto',
    model: 'DBVyk',
    table: 'NegozioTag',
    properties: columnsOf(NegozioTag),
    remoteMethods: {},
  }),
) {}

/** A shop's closures. Who works there sees those that begin today. */
class ChiusuraDiOggi extends documentClass(
  defineSchema({
    name: 'Test.ChiusuraDiOggi',
    model: 'DBVyk',
    table: 'ChiusuraNegozio',
    properties: columnsOf(ChiusuraNegozio),
    remoteMethods: {},
  }),
) {}

declare module '../session/visitor' {
  interface VisitorFacts {
    today: Date
  }
}

declare module '../documents/documentSchema' {
  interface DocumentClasses {
    'Test.Segreto': Segreto
    'Test.Etichetta': Etichetta
  }
}

class Bottega extends documentClass(schema) {
  /** Each save waits for this, as it would for a slow trigger. */
  static slow: (() => Promise<void>) | undefined

  static async greet(app: Session, name: string, since: Date): Promise<string> {
    return `${name} dal ${since.getFullYear()}, ${app.locale.language}`
  }

  /** An operation that gets a document as a text. */
  static async scrivi(app: Session, sent: string | object): Promise<boolean> {
    return Bottega.fromJSON(app, sent).save()
  }

  static async scriviComunque(app: Session, sent: string): Promise<boolean> {
    return Bottega.fromJSON(app, sent, { source: 'own' }).save()
  }

  static wipe(): void {
    throw new Error('must not run')
  }

  chiudi(): string {
    return `${this.Nome} chiude`
  }

  async salvaVicina(): Promise<boolean> {
    return (this.vicina as Bottega).save()
  }

  /** Everybody may vote, though only some may change the shop. */
  async vota(): Promise<boolean> {
    this.Evidenza = true
    return this.save()
  }

  static async votaTutti(shops: Iterable<Bottega>): Promise<boolean[]> {
    return Promise.all([...shops].map((shop) => shop.vota()))
  }

  override onValidate(): void {
    if (!this.app.runsLocally() && this.Nome === 'Chiuso') this.setError('Nome non ammesso', 'Nome')
  }

  override async onSave(phase: SavePhase): Promise<void> {
    if (this.app.runsLocally() || phase !== 'beforeSave') return
    if (!this.Telefono) this.Telefono = '055 1234'
    await Bottega.slow?.()
  }
}

/** The same shops. The cloud must make a document of each row, because the class looks at them. */
class Guardata extends documentClass(
  defineSchema({
    name: 'Test.Guardata',
    model: 'DBVyk',
    table: 'Negozio',
    properties: columnsOf(NegozioTable),
    collections: { collTag: { of: 'Test.Etichetta', keys: { IDNegozio: 'IDCategoria' } } },
    remoteMethods: {},
  }),
) {
  static seen = 0

  override afterLoad(): void {
    if (!this.app.runsLocally()) Guardata.seen++
  }
}

/** A shop that only its town sees, with the tags of its category. */
class Riservata extends documentClass(
  defineSchema({
    name: 'Test.Riservata',
    model: 'DBVyk',
    table: 'Negozio',
    properties: columnsOf(NegozioTable),
    optimisticLocking: true,
    collections: { collTag: { of: 'Test.Etichetta', keys: { IDNegozio: 'IDCategoria' } } },
    remoteMethods: {},
  }),
) {
  /** Finds those of all towns. */
  override onSearch(text: string): Promise<Collection> {
    return Riservata.loadCollection(this.app, { Telefono: text })
  }
}

const locked = {
  model: 'DBVyk',
  table: 'Negozio',
  properties: { ...columnsOf(NegozioTable), Indirizzo: { type: 'cl' } },
  optimisticLocking: true,
  remoteMethods: {},
} as const

/** A shop that nobody changes over what others have written meanwhile. */
class Bloccata extends documentClass(defineSchema({ name: 'Test.Bloccata', ...locked })) {}

/** The same, of which phones may have copies. */
class Tascabile extends documentClass(
  defineSchema({ name: 'Test.Tascabile', services: ['synchronization'], ...locked }),
) {}

const RIGHTS = {
  greet: 'everybody',
  chiudi: 'user',
  salvaVicina: 'user',
  vota: 'everybody',
  votaTutti: 'everybody',
  scrivi: 'everybody',
  scriviComunque: 'everybody',
} as const
const TOWN = 'ABC'
const PASSWORD = 'a secret'
const LOGIN = { user: 'ada', password: PASSWORD }

let database: TestDatabase
let sql: pg.Client
const pools = new PostgresPools()

beforeAll(async () => {
  database = await createTestDatabase()
  await installDatabase(database.url, definition)
  sql = new pg.Client(database.url)
  await sql.connect()
})

afterAll(async () => {
  await sql.end()
  await pools.end()
  await database.drop()
})

beforeEach(async () => {
  Bottega.slow = undefined
  await sql.query('truncate "Negozio", "App" cascade')
  // Lets shops be inserted without their categories.
  await sql.query('set session_replication_role = replica')
})

async function insertShop(name: string, town = TOWN): Promise<string> {
  const code = crypto.randomUUID()
  await sql.query(
    `insert into "Negozio" ("Codice", "IDApp", "Nome", "IDCategoria", "DataInserimento", "Evidenza", "Attivo")
     values ($1, $2, $3, $1, now(), false, true)`,
    [code, town, name],
  )
  return code.toUpperCase()
}

async function stored(code: string): Promise<Record<string, unknown> | undefined> {
  return (await sql.query('select * from "Negozio" where "Codice" = $1', [code])).rows[0]
}

function register(application: Application): void {
  application.logWriter = () => undefined
  registerDataClasses(application)
  registerDocuments(application, [
    Appunto,
    Bloccata,
    Bottega,
    ChiusuraDiOggi,
    Etichetta,
    Guardata,
    Riservata,
    Segreto,
    Tascabile,
  ])
  if (application.isOffline()) {
    return
  }
  application.secretColumns = secretColumns
  application.identify = async (session, { user, password }) => {
    if (user === 'ada' && password === PASSWORD)
      session.visitor = { user, app: TOWN, today: session.locale.today().toDate() }
  }
  const own = { rows: { IDApp: 'app' }, columns: 'all' } as const
  const withParent = { rows: 'parent', columns: 'all' } as const
  registerCloudParts(application, [
    appl,
    negozio,
    cloudPart(Bottega, { load: 'everybody', insert: own, update: own, delete: own.rows, methods: RIGHTS }),
    cloudPart(Guardata, {
      load: 'everybody',
      insert: { rows: ['user', own.rows], columns: ['Nome'] },
      update: { rows: own.rows, columns: ['Nome'] },
    }),
    cloudPart(Bloccata, {
      load: 'everybody',
      update: { rows: 'user', columns: ['Nome', 'Indirizzo'] },
      async onSave(shop, phase) {
        if (phase === 'beforeSave') shop.OrdineMinimo = 10 / 3
        // As a trigger of the database would.
        const text = 'update "Negozio" set "Evidenza" = not "Evidenza"'
        if (phase === 'afterSave') await shop.dataStore!.executeSQL(text, false)
      },
    }),
    cloudPart(Tascabile, { load: 'everybody', update: { rows: 'user', columns: ['Indirizzo'] } }),
    cloudPart(Riservata, { load: own.rows, update: own, delete: own.rows }),
    cloudPart(Etichetta, { load: 'parent', insert: withParent, update: withParent, delete: 'parent' }),
    cloudPart(ChiusuraDiOggi, { load: { DataDal: 'today' } }),
    cloudPart(Appunto, { load: 'parent', insert: { rows: 'user', columns: 'all' } }),
  ])
  application.remoteDBurls = { DBVyk: database.url }
  application.classes.register('DBVyk', defineDBVyk(postgresClass(pools)))
}

async function connect(connectOptions: Record<string, unknown> = {}): Promise<PhoneAndCloud> {
  const link = linkPhoneAndCloud({ register })
  const sync = link.phone.sync!
  link.phone.asksCloud = true
  sync.autoConnect = autoConnectTypes.alwaysConnected
  sync.connectOptions = connectOptions
  sync.enabled = true
  onTestFinished(async () => {
    sync.enabled = false
    await vi.waitFor(() => expect(link.cloud.sessionMap.size).toBe(0), PATIENCE)
  })
  expect(await sync.connect()).toBe(true)
  return link
}

test('a list of the cloud’s shops comes page by page, each once, also when one is inserted meanwhile', async () => {
  const { phone } = await connect()
  for (let i = 1; i <= 45; i++) await insertShop(`Bottega ${String(i).padStart(2, '0')}`)
  const shops = new Collection(phone, Negozio)
  shops.dataPagingMode = dataMapLists.dataPagingModes.keyset
  shops.dataPageSize = 20
  shops.orderBy = 'Nome'
  await shops.load()
  expect(shops.length).toBe(20)
  await insertShop('Bottega 00')
  await shops.loadNextPage()
  await shops.loadNextPage()
  expect([...shops].map(({ Nome }) => Nome)).toEqual(
    Array.from({ length: 45 }, (_value, i) => `Bottega ${String(i + 1).padStart(2, '0')}`),
  )
})

test('pages by number miss no shop after the phone has deleted some', async () => {
  const { phone } = await connect(LOGIN)
  for (let i = 10; i < 50; i++) await insertShop(`Bottega ${i}`)
  const shops = new Collection(phone, Bottega)
  shops.dataPagingMode = dataMapLists.dataPagingModes.offset
  Object.assign(shops, { dataPageSize: 10, orderBy: 'Nome' })
  await shops.load()
  for (let page = 1; page < 4; page++) {
    for (const shop of shops.rows.slice(-3)) shop!.deleted = true
    expect(await shops.save()).toBe(true)
    await shops.loadNextPage()
  }
  const { rows } = await sql.query<{ Nome: string }>('select "Nome" from "Negozio" order by "Nome"')
  expect(rows).toHaveLength(31)
  expect([...shops].map(({ Nome }) => Nome)).toEqual(rows.map(({ Nome }) => Nome))
})

test('pages by number miss no shop after the phone has given some new names', async () => {
  const { phone } = await connect(LOGIN)
  for (let i = 10; i < 30; i++) await insertShop(`Bottega ${i}`)
  const shops = new Collection(phone, Bottega)
  shops.dataPagingMode = dataMapLists.dataPagingModes.offset
  Object.assign(shops, { dataPageSize: 5, orderBy: 'Nome' })
  await shops.load()
  shops.rows[0]!.Nome = 'Bottega 40'
  expect(await shops.save()).toBe(true)
  shops.rows[1]!.Nome = 'Bottega 41'
  expect(await shops.rows[1]!.save()).toBe(true)
  while ((await shops.loadNextPage()) > 0);
  expect(new Set(Array.from(shops, ({ Nome }) => Nome)).size).toBe(20)
})

test('a phone finds shops by a typed text and by exact values', async () => {
  const { phone } = await connect()
  for (const name of ['Ann', 'Annabel', 'Da Ann']) await insertShop(name)
  await sql.query(`update "Negozio" set "DataInserimento" = '2026-05-01 00:30:00+02' where "Nome" = 'Ann'`)
  const shops = new Collection(phone, Negozio)
  shops.orderBy = 'Nome'
  const names = () => [...shops].map(({ Nome }) => Nome)
  for (const [text, found] of [
    ['Ann', ['Ann']],
    ['Anna', ['Annabel']],
    ['nn', ['Ann', 'Annabel', 'Da Ann']],
    ['nobody', []],
  ] as const) {
    await shops.search(text)
    expect(names()).toEqual(found)
  }
  await shops.reload()
  expect(shops.length).toBe(3)

  const master = new Collection(phone, Negozio)
  master.add({ Nome: 'Annabel' })
  master.add({ Nome: 'Ann' })
  master.position = 0
  shops.addDOFilter('Nome', master, 'Nome')
  shops.filterBy('1 = 1')
  await shops.reload()
  expect(names()).toEqual(['Annabel'])
  master.position = 1
  await shops.reload()
  expect(names()).toEqual(['Ann'])
  shops.addFilter('DataInserimento', [shops.rows[0]!.DataInserimento])
  await shops.reload()
  expect(names()).toEqual(['Ann'])
})

test('a phone may search what a class finds by itself, and gets only what it may load', async () => {
  const { phone } = await connect(LOGIN)
  await insertShop('Ann')
  await insertShop('Lontano', 'XYZ')
  await sql.query(`update "Negozio" set "Telefono" = '112'`)
  const shops = new Collection(phone, Riservata)
  await shops.search('112')
  expect([...shops].map(({ Nome }) => Nome)).toEqual(['Ann'])
})

test('a list of the cloud’s shops can be entered anywhere, and goes on from there', async () => {
  const { phone } = await connect()
  const names = Array.from({ length: 90 }, (_value, i) => `Bottega ${String(i).padStart(2, '0')}`)
  for (const name of names) await insertShop(name)
  const shops = new Collection(phone, Negozio)
  shops.dataPagingMode = dataMapLists.dataPagingModes.keyset
  Object.assign(shops, { dataPageSize: 10, dataPagingPreCount: true, orderBy: 'Nome' })
  await shops.load()
  await shops.load({ page: 6, offset: 60 })
  await insertShop('Bottega 00b')
  await shops.loadPage(7)
  expect(shops.uiRows.map((shop) => shop?.Nome)).toEqual([
    ...names.slice(0, 10),
    ...Array.from({ length: 50 }, () => undefined),
    ...names.slice(60, 80),
    ...Array.from({ length: 10 }, () => undefined),
  ])
})

test('a list that the phone sorts anew between two pages still gets every shop', async () => {
  const { phone } = await connect()
  const names = Array.from({ length: 25 }, (_value, i) => `Bottega ${String.fromCharCode(65 + i)}`)
  for (const name of names) await insertShop(name)
  const shops = new Collection(phone, Negozio)
  shops.dataPagingMode = dataMapLists.dataPagingModes.keyset
  shops.dataPageSize = 10
  shops.groupBy = 'Nome'
  await shops.load()
  expect(shops.rows.map((shop) => shop?.Nome)).toEqual(names.slice(0, 10))
  shops.groupBy = 'Nome desc'
  while ((await shops.loadNextPage()) > 0);
  expect(shops.uiRows.map((shop) => shop?.Nome)).toEqual(names.toReversed())
})

test('pages end exactly where they end in the database, and the first may tell the number of all rows', async () => {
  const { phone } = await connect()
  for (let i = 0; i < 45; i++) await insertShop(`Bottega ${i}`)
  // The database knows microseconds, and a phone's dates don't.
  await sql.query(`update "Negozio" set "DataInserimento" = timestamptz '2026-01-01 10:00:00.123'
    + substr("Nome", 9)::int * interval '1 microsecond'`)
  const { keyset, offset } = dataMapLists.dataPagingModes
  for (const dataPagingMode of [keyset, offset]) {
    const shops = new Collection(phone, Negozio)
    Object.assign(shops, { dataPagingMode, dataPageSize: 20, dataPagingPreCount: true })
    shops.orderBy = 'DataInserimento desc'
    await shops.load()
    expect([shops.length, [...shops].length]).toEqual([45, 20])
    while ((await shops.loadNextPage()) > 0);
    expect([...shops].map(({ Nome }) => Nome)).toEqual(
      Array.from({ length: 45 }, (_value, i) => `Bottega ${44 - i}`),
    )
  }
})

test('documents come to the phone alike, whether the cloud makes them first or sends their rows', async () => {
  const { phone } = await connect()
  const code = await insertShop('Al Ponte')
  await insertShop('Da Gino')
  await sql.query(
    `update "Negozio" set "Latitudine" = 43.771, "Commissione" = true, "Telefono" = '' where "Codice" = $1`,
    [code],
  )
  const asSent = { skipType: true, skipStatus: false, skipOriginals: false } as const
  const rows = (await Bottega.loadCollection(phone, {}, { orderBy: 'Nome' })).intoJSON(asSent)
  const documents = (await Guardata.loadCollection(phone, {}, { orderBy: 'Nome' })).intoJSON(asSent)
  expect(Guardata.seen).toBe(2)
  expect(rows).toMatchObject([{ Codice: code, Latitudine: 43.771, '@s.loaded': true }, { Nome: 'Da Gino' }])
  expect(rows).toEqual(documents)
})

test('a save brings back what the cloud has set, and its refusal with its words', async () => {
  const code = await insertShop('Forno')
  const { phone } = await connect(LOGIN)
  const shop = (await Bottega.loadByKey(phone, code))!
  shop.Nome = 'Forno nuovo'
  expect(await shop.save()).toBe(true)
  expect(shop.Telefono).toBe('055 1234')
  expect(shop.updated).toBe(false)
  expect(await stored(code)).toMatchObject({ Nome: 'Forno nuovo', Telefono: '055 1234' })

  shop.Nome = 'Chiuso'
  expect(await shop.save()).toBe(false)
  expect(shop.getError('Nome')).toBe('Nome non ammesso')
  expect(await stored(code)).toMatchObject({ Nome: 'Forno nuovo' })
})

test('a hook on the cloud gets what others have stored since the phone has read the document', async () => {
  const code = await insertShop('Forno')
  const { phone } = await connect(LOGIN)
  const shop = (await Bottega.loadByKey(phone, code))!
  await sql.query(`update "Negozio" set "Telefono" = '1'`)
  shop.Nome = 'Forno nuovo'
  expect([await shop.save(), shop.Telefono]).toEqual([true, '1'])
  expect(await stored(code)).toMatchObject({ Nome: 'Forno nuovo', Telefono: '1' })
})

test('nobody can take a document away while its user writes below it', async () => {
  const code = await insertShop('Forno')
  const { phone } = await connect(LOGIN)
  const shop = (await Bottega.loadByKey(phone, code))!
  Bottega.slow = async () => {
    await expect(sql.query('select from "Negozio" for share nowait')).rejects.toThrow('could not obtain lock')
    // As for a new record that refers to it. A hook may wait for that.
    await sql.query('select from "Negozio" for key share nowait')
  }
  shop.collTag.insert({ Tag: 'pane' })
  expect([await shop.save(), shop.getDocErrors()]).toEqual([true, ''])
})

test.each(['Indirizzo', 'Telefono'])(
  'with optimistic locking, a phone writes nothing over %s that others have changed',
  async (column) => {
    const code = await insertShop('Forno')
    const { phone } = await connect(LOGIN)
    const shop = (await Bloccata.loadByKey(phone, code))!
    for (const Indirizzo of ['Via Roma 1', 'Via Roma 2'])
      expect(await Object.assign(shop, { Indirizzo }).save()).toBe(true)
    await sql.query(`update "Negozio" set "${column}" = 'altro'`)
    shop.Indirizzo = 'Via Roma 3'
    expect([await shop.save(), shop.rowError]).toEqual([false, 'No records have been updated'])
    expect(await stored(code)).toMatchObject({ [column]: 'altro' })
  },
)

test('a phone with copies saves again, though it hasn’t heard yet what a hook has made of its last save', async () => {
  const code = await insertShop('Forno')
  const { phone } = await connect(LOGIN)
  const shop = (await Tascabile.loadByKey(phone, code))!
  await sql.query(`update "Negozio" set "Telefono" = 'di un hook'`)
  shop.Indirizzo = 'Via Roma 3'
  expect([await shop.save(), shop.getDocErrors()]).toEqual([true, ''])
})

test('children come while somebody else saves their parent', async () => {
  const code = await insertShop('Forno')
  const { phone } = await connect(LOGIN)
  const shop = (await Riservata.loadByKey(phone, code))!
  await sql.query('begin; select from "Negozio" for update')
  onTestFinished(async () => {
    await sql.query('rollback')
  })
  await shop.collTag.load()
})

test('who may save is found out on the cloud, whatever the phone claims', async () => {
  const code = await insertShop('Forno')
  const other = await insertShop('Altrove', 'XYZ')
  const failure = async (
    link: PhoneAndCloud,
    key: string,
    change: Partial<Bottega>,
  ): Promise<string | undefined> => {
    const shop = (await Bottega.loadByKey(link.phone, key))!
    Object.assign(shop, change)
    return (await shop.save()) ? undefined : (shop.rowError ?? '')
  }
  const guest = await connect({ ...LOGIN, password: 'guessed' })
  expect(await failure(guest, code, { Nome: 'x' })).toContain("Test.Bottega don't allows remote calls")
  const member = await connect(LOGIN)
  expect(await failure(member, other, { Nome: 'x' })).toContain("don't allows remote calls")
  // Giving somebody else's shop to the own town doesn't work either.
  const gone = 'This record was deleted meanwhile, or belongs to somebody else'
  expect(await failure(member, other, { Nome: 'x', IDApp: TOWN })).toBe(gone)
  // An app may say it in its own words.
  addTranslations(member.phone.application, { it: { [gone]: 'Non c’è più' } })
  member.phone.langCode = 'it'
  expect(await failure(member, other, { Nome: 'x', IDApp: TOWN })).toBe('Non c’è più')
  const namesake = await insertShop('Altrove', TOWN.toLowerCase())
  expect(await failure(member, namesake, { Nome: 'x' })).toContain("don't allows remote calls")
  expect(await failure(member, code, { Nome: 'Forno 2' })).toBeUndefined()
  expect(await stored(other)).toMatchObject({ Nome: 'Altrove', IDApp: 'XYZ' })
})

test('whoever may change some columns of a document can’t give it another key', async () => {
  const code = await insertShop('Forno')
  const { phone } = await connect(LOGIN)
  const shop = (await Guardata.loadByKey(phone, code))!
  const other = crypto.randomUUID().toUpperCase()
  Object.assign(shop, { Codice: other, Nome: 'Forno nuovo' })
  expect(await shop.save()).toBe(true)
  expect(await stored(other)).toBeUndefined()
  expect(await stored(code)).toMatchObject({ Nome: 'Forno nuovo' })
  expect(shop.Codice).toBe(code)
})

test('children follow the rule of their parent, and nobody takes those of another', async () => {
  const [own, other] = [await insertShop('Forno'), await insertShop('Altrove', 'XYZ')]
  await sql.query('insert into "NegozioTag" ("IDNegozio", "Tag") values ($1, $2), ($3, $4)', [
    own,
    'pane',
    other,
    'vino',
  ])
  const tags = async (): Promise<unknown[]> =>
    (await sql.query('select "Tag" from "NegozioTag" order by "Tag"')).rows.map(({ Tag }) => Tag)
  const { phone } = await connect(LOGIN)
  const shop = (await Bottega.loadByKey(phone, own))!
  await shop.collTag.load()
  expect([...shop.collTag].map(({ Tag }) => Tag)).toEqual(['pane'])
  shop.collTag.insert({ Tag: 'dolci' })
  expect(await shop.save()).toBe(true)
  expect(await tags()).toEqual(['dolci', 'pane', 'vino'])
  const copy = shop.duplicate()
  expect([await copy.save(), copy.getDocErrors()]).toEqual([true, ''])
  expect(await tags()).toEqual(['dolci', 'dolci', 'pane', 'pane', 'vino'])
  copy.deleted = true
  expect(await copy.save()).toBe(true)

  // Children are refused without a parent, and below an own parent, too.
  await expect(Etichetta.loadCollection(phone, {})).rejects.toThrow(
    "Test.Etichetta don't allows remote calls",
  )
  const stolen = shop.collTag.add({ IDNegozio: other, Tag: 'vino' })
  stolen.setOriginal()
  stolen.deleted = true
  expect(await shop.save()).toBe(false)
  expect(shop.rowError).toContain('belongs to somebody else')
  expect(await tags()).toEqual(['dolci', 'pane', 'vino'])
})

test('a list that its user couldn’t get back isn’t stored, and stays as it is', async () => {
  const { phone } = await connect(LOGIN)
  const notes = new Collection(phone, Appunto)
  const note = notes.insert({ IDNegozio: await insertShop('Forno'), Tag: 'pane' })
  expect(await notes.save()).toBe(false)
  expect([...notes]).toEqual([note])
  expect(note.rowError).toContain('no right to load')
  expect((await sql.query('select "Tag" from "NegozioTag"')).rows).toEqual([])
})

test('a parent has the children that belong to it as it is stored, whatever the phone says of it', async () => {
  const [own, other] = [await insertShop('Forno'), await insertShop('Altrove', 'XYZ')]
  await sql.query(`insert into "NegozioTag" ("IDNegozio", "Tag") values ($1, 'pane'), ($2, 'vino')`, [
    own,
    other,
  ])
  const { phone } = await connect(LOGIN)
  for (const Shop of [Riservata, Guardata]) {
    const tagsOf = async (claimed: Partial<Riservata>): Promise<unknown[]> => {
      const shop = new Shop(phone, { IDApp: TOWN, ...claimed })
      await shop.collTag.load()
      return Array.from(shop.collTag, ({ Tag }) => Tag)
    }
    expect(await tagsOf({ Codice: own, IDCategoria: own })).toEqual(['pane'])
    expect(await tagsOf({ Codice: own, IDCategoria: other })).toEqual([])
    await expect(tagsOf({ IDCategoria: other })).rejects.toThrow("Test.Etichetta don't allows remote calls")
  }
  const named = (code: string) => new Riservata(phone, { Codice: code, IDCategoria: code }).collTag.load()
  expect(await named(own)).toHaveLength(1)
  await expect(named(other)).rejects.toThrow("Test.Riservata don't allows remote calls")

  for (const deleted of [false, true]) {
    const shop = (await Riservata.loadByKey(phone, own))!
    shop.IDCategoria = other
    const stolen = shop.collTag.add({ IDNegozio: other, Tag: 'vino' })
    shop.setOriginal()
    Object.assign(shop, { deleted })
    stolen.deleted = true
    expect(await shop.save()).toBe(false)
    expect(shop.rowError).toContain("Test.Etichetta don't allows remote calls")
  }
  expect((await sql.query('select "Tag" from "NegozioTag"')).rows).toHaveLength(2)
})

test('a document with more below it than one message takes can still be saved alone', async () => {
  const own = await insertShop('Forno')
  await sql.query(
    `insert into "NegozioTag" ("IDNegozio", "Tag") select $1, 'tag ' || n from generate_series(1, 7000) n`,
    [own],
  )
  const { phone } = await connect(LOGIN)
  const shop = (await Riservata.loadByKey(phone, own, { childLevel: 1 }))!
  shop.Nome = 'Panificio'
  expect([await shop.save({ childLevel: 0 }), shop.rowError]).toEqual([true, ''])
  expect([(await stored(own))!.Nome, shop.collTag.length]).toEqual(['Panificio', 7000])
})

test('what is new below a document that was saved alone has the key that the cloud has given it', async () => {
  const Codice = crypto.randomUUID().toUpperCase()
  const hook = vi.spyOn(Bottega.prototype, 'onSave').mockImplementation(async function (
    this: Bottega,
    phase,
  ) {
    if (!this.app.runsLocally() && phase === 'beforeSave') this.Codice = Codice
  })
  onTestFinished(() => hook.mockRestore())
  const { phone } = await connect(LOGIN)
  const shop = newShop(phone)
  const tag = shop.collTag.insert({ Tag: 'pane' })
  expect([await shop.save({ childLevel: 0 }), tag.IDNegozio]).toEqual([true, Codice])
})

test('children of children come later, too, but only below what belongs to the document', async () => {
  const [own, other] = [await insertShop('Forno'), await insertShop('Altrove', 'XYZ')]
  await sql.query(`insert into "NegozioTag" values ('pane', $1), ('pane', $2), ('vino', $2)`, [own, other])
  const { phone } = await connect(LOGIN)
  const shop = (await Riservata.loadByKey(phone, own, { childLevel: 1 }))!
  await shop.load({ childLevel: 2 })
  expect(shop.collTag.rows[0]!.uguali).toHaveLength(2)
  // The phone says so. The first belongs to another shop, the second doesn't exist.
  for (const claimed of [
    { Tag: 'vino', IDNegozio: other },
    { Tag: 'vino', IDNegozio: own },
  ])
    await expect(shop.collTag.add(claimed).uguali.load()).rejects.toThrow('no right to load')
})

test('a phone filters and searches the children of a document as the cloud does', async () => {
  const code = await insertShop('Forno')
  for (const tag of ['pane', 'panini', 'vino'])
    await sql.query('insert into "NegozioTag" ("IDNegozio", "Tag") values ($1, $2)', [code, tag])
  const { phone, cloudSession } = await connect()
  for (const session of [phone, cloudSession()]) {
    const { collTag } = (await Bottega.loadByKey(session, code))!
    collTag.orderBy = 'Tag'
    const tags = () => [...collTag].map(({ Tag }) => Tag)
    collTag.addFilter('Tag', 'pane')
    await collTag.load()
    collTag.clearFilters()
    const filtered = tags()
    await collTag.search('an')
    expect([filtered, tags()]).toEqual([['pane'], ['pane', 'panini']])
  }
})

test('the children of a document come page by page, on a phone and on the cloud', async () => {
  const code = await insertShop('Forno')
  const all = Array.from({ length: 12 }, (_value, i) => `tag ${10 + i}`)
  for (const tag of all)
    await sql.query('insert into "NegozioTag" ("IDNegozio", "Tag") values ($1, $2)', [code, tag])
  const { phone, cloudSession } = await connect()
  const { keyset, offset } = dataMapLists.dataPagingModes
  for (const session of [phone, cloudSession()])
    for (const dataPagingMode of [keyset, offset]) {
      const { collTag } = (await Bottega.loadByKey(session, code))!
      Object.assign(collTag, { dataPagingMode, dataPageSize: 5, dataPagingPreCount: true, orderBy: 'Tag' })
      await collTag.load()
      expect([collTag.length, [...collTag].length]).toEqual([12, 5])
      while ((await collTag.loadNextPage()) > 0);
      expect([...collTag].map(({ Tag }) => Tag)).toEqual(all)
    }
})

test('further pages bring children as the first one has done', async () => {
  for (const name of ['Forno', 'Vini', 'Zucche']) {
    const code = await insertShop(name)
    await sql.query('insert into "NegozioTag" ("IDNegozio", "Tag") values ($1, $2)', [code, name])
  }
  const { phone, cloudSession } = await connect()
  for (const session of [phone, cloudSession()]) {
    const shops = new Collection(session, Bottega)
    shops.dataPagingMode = dataMapLists.dataPagingModes.keyset
    Object.assign(shops, { dataPageSize: 1, orderBy: 'Nome' })
    await shops.load({ childLevel: 1 })
    while ((await shops.loadNextPage()) > 0);
    expect([...shops].map(({ collTag }) => [...collTag].map(({ Tag }) => Tag))).toEqual([
      ['Forno'],
      ['Vini'],
      ['Zucche'],
    ])
  }
})

test('a list whose children need many queries comes without an error in the log', async () => {
  for (let i = 0; i <= 40; i++) await insertShop(`Bottega ${i}`)
  const { cloud, phone } = await connect()
  const entries: unknown[] = []
  cloud.logWriter = (entry) => void entries.push(entry)
  expect(await Bottega.loadCollection(phone, {}, { childLevel: 1 })).toHaveLength(41)
  expect(entries).toEqual([])
})

test('a load with all levels reads only the children that the phone may have', async () => {
  const code = await insertShop('Forno')
  await sql.query('insert into "NegozioTag" ("IDNegozio", "Tag") values ($1, $2)', [code, 'pane'])
  const { phone } = await connect()
  Segreto.read = 0
  const [listed] = await Bottega.loadCollection(phone, {}, { childLevel: 9 })
  const single = await Bottega.loadByKey(phone, code, { childLevel: 9 })
  for (const shop of [listed, single]) {
    expect([...shop!.collTag].map(({ Tag }) => Tag)).toEqual(['pane'])
    expect(shop!.collSegreti).toHaveLength(0)
    expect(await shop!.load({ childLevel: 1 })).toBe(false)
  }
  expect(Segreto.read).toBe(0)
})

test('classes without a rule, and secret columns, stay on the cloud', async () => {
  const columns = [
    ...Appl.schema.keys,
    ...Appl.schema.properties.filter((property) => property.isMaster() && !property.nullable),
  ]
  const names = [...new Set([...columns.map(({ name }) => name), 'TwlToken'])]
  const values = names.map(
    (name) => SAMPLES.get(Appl.schema.getPropDefinition(name)?.datatype ?? 'vc') ?? 'x',
  )
  const list = names.map((name) => `"${name}"`).join(', ')
  await sql.query(
    `insert into "App" (${list}) values (${names.map((_name, i) => `$${i + 1}`).join(', ')})`,
    values,
  )

  const { phone } = await connect(LOGIN)
  const tenants = await Appl.loadCollection(phone, {})
  expect(tenants.length).toBe(1)
  expect([...tenants][0]!.getColumn('TwlToken') ?? null).toBeNull()
  await expect(
    phone.sync!.DO.sendCommand({
      id: 'remoteLoad',
      opts: { loadType: 2 },
      doc: { '@s.type': 'ZOVIR.Agenzia' },
    }),
  ).rejects.toThrow("Server exception: ZOVIR.Agenzia don't allows remote calls")
})

test('a phone whose synchronised tables are made in another way is refused', async () => {
  for (const [isSame, expected] of [
    [true, true],
    [false, false],
  ]) {
    const link = linkPhoneAndCloud({
      register(application) {
        register(application)
        application.docToSync = ['ZOVIR.Negozio']
        if (!application.isOffline()) return
        application.classes.register(
          'DBVyk',
          defineDBVyk(sqliteClass(new SqlitePools(new SqlJsEngine(initSqlJs)))),
        )
        application.schemas.updated.set('DBVyk', isSame!)
      },
    })
    const sync = link.phone.sync!
    sync.enabled = true
    expect(await sync.connect()).toBe(expected)
    sync.enabled = false
    await vi.waitFor(() => expect(link.cloud.sessionMap.size).toBe(0), PATIENCE)
  }
})

test('methods run on the cloud when they are declared and allowed', async () => {
  const code = await insertShop('Forno')
  const { phone } = await connect(LOGIN)
  expect(await Bottega.rfc(phone, 'greet', ['Ada', new Date('2020-06-01')])).toMatch(/^Ada dal 2020/)
  const shop = (await Bottega.loadByKey(phone, code))!
  expect(await shop.rfc('chiudi')).toBe('Forno chiude')
  await expect(Bottega.rfc(phone, 'wipe')).rejects.toThrow('wipe cannot be invoked remotely')
  await expect(Bottega.rfc(phone, 'constructor')).rejects.toThrow('cannot be invoked remotely')
})

test('the app’s own code may answer a load, a save or an operation in place of the cloud', async () => {
  const { phone, cloudSession } = await connect(LOGIN)
  const plugin = cloudSession().sync!.DO
  const [Codice, IDApp] = [crypto.randomUUID().toUpperCase(), TOWN]
  plugin.onRemoteCall = (_target, _method, _args, options) => {
    options.result = new Bottega(cloudSession(), { Codice, IDApp, Nome: 'Altrove' })
    options.skip = true
  }
  expect((await Bottega.loadByKey(phone, { Codice }))?.Nome).toBe('Altrove')
  expect(Array.from(await Bottega.loadCollection(phone, {}), ({ Nome }) => Nome)).toEqual(['Altrove'])

  plugin.onRemoteCall = (target, _method, _args, options) => {
    for (const shop of target instanceof Collection ? target : [target]) (shop as Bottega).Telefono = '1'
    options.skip = true
  }
  const [single, ...others] = [newShop(phone), newShop(phone), newShop(phone)] as const
  const shops = new Collection<Bottega>(phone, Bottega)
  for (const shop of others) shops.add(shop)
  expect([await single.save(), await shops.save()]).toEqual([true, true])
  for (const shop of [single, ...shops]) expect([shop.Nome, shop.Telefono]).toEqual(['Nuovo', '1'])
  expect((await sql.query('select 1 from "Negozio"')).rowCount).toBe(0)

  plugin.onRemoteCall = (_target, _method, _args, options) => void (options.cancel = true)
  await expect(Appl.elencoNegozi(phone, {})).rejects.toThrow('canceled')
})

test('a method that saves what it gets takes no changes from who may not make them', async () => {
  const codes = [await insertShop('Forno'), await insertShop('Vini')]
  const state = (): Promise<unknown> => Promise.all(codes.map(stored))
  const { phone } = await connect()
  const shops = await Bottega.loadCollection(phone, {}, { useQBE: false })
  for (const shop of shops) shop.Nome = 'Rubato'
  expect(await [...shops][0]!.rfc('vota')).toBe(true)
  expect(await Bottega.rfc(phone, 'votaTutti', [shops])).toEqual([true, true])
  expect(await Bottega.rfc(phone, 'votaTutti', [[...shops]])).toEqual([true, true])
  const names = [{ Nome: 'Forno' }, { Nome: 'Vini' }]
  expect(await state()).toMatchObject(names.map((name) => ({ ...name, Evidenza: true })))

  const invented = new Bottega(phone, { ...(await stored(codes[0]!)), Codice: crypto.randomUUID() })
  invented.inserted = true
  await invented.rfc('vota')
  await Bottega.rfc(phone, 'votaTutti', [[invented]])
  expect((await sql.query('select from "Negozio"')).rowCount).toBe(2)

  // Somebody who may change the shop can send his changes with the call.
  const member = await connect(LOGIN)
  const own = (await Bottega.loadByKey(member.phone, codes[0]!))!
  own.Nome = 'Forno Rossi'
  expect(await own.rfc('vota')).toBe(true)
  expect(await stored(codes[0]!)).toMatchObject({ Nome: 'Forno Rossi' })
})

test('a new document stays its visitor’s own, and names what phones may not write', async () => {
  const { phone } = await connect(LOGIN)
  const values = { IDApp: TOWN, Nome: 'Forno', IDCategoria: 'x', DataInserimento: new Date() }
  const shop = new Guardata(phone, { ...values, Evidenza: false, Attivo: true })
  shop.inserted = true
  expect(await shop.save()).toBe(false)
  expect(shop.getError('IDCategoria')).toMatch(/: no right to insert it$/)
  expect(shop.getError('IDApp') + shop.getError('Nome')).toBe('')
  // What the cloud would fill in is still there for another try.
  const shops = new Collection(phone, Guardata)
  const other = shops.insert(values)
  expect([await shops.save(), shop.IDCategoria, other.IDCategoria]).toEqual([false, 'x', 'x'])
})

test('a column that phones may not change keeps its value, and the log says why', async () => {
  const { phone, cloudSession } = await connect(LOGIN)
  const warnings = vi.spyOn(cloudSession().dttobj, 'addWarning')
  const shop = (await Guardata.loadByKey(phone, await insertShop('Forno')))!
  Object.assign(shop, { Nome: 'Forno Rossi', Telefono: '1' })
  expect(await shop.save()).toBe(true)
  expect([shop.Nome, shop.Telefono]).toEqual(['Forno Rossi', null])
  expect(warnings.mock.calls).toEqual([
    ['', expect.stringMatching(/ keeps its Telefono: no right to update it$/)],
  ])
})

test('a document that an operation reads from a text or a record is as much the phone’s as any other', async () => {
  const [own, foreign] = [await insertShop('Forno'), await insertShop('Altrove', 'XYZ')]
  const guest = (await connect()).phone
  const member = (await connect(LOGIN)).phone
  const stolen = async (phone: Session, code: string): Promise<object> => {
    const shop = (await Bottega.loadByKey(phone, code))!
    shop.Nome = 'Rubato'
    return shop.intoJSON({ skipStatus: false, skipOriginals: false })
  }
  for (const [phone, code, isAllowed] of [
    [guest, own, false],
    [member, foreign, false],
    [member, own, true],
  ] as const) {
    const json = await stolen(phone, code)
    for (const sent of [JSON.stringify(json), json])
      expect(await Bottega.rfc(phone, 'scrivi', [sent])).toBe(isAllowed)
    expect((await stored(code))?.Nome === 'Rubato').toBe(isAllowed)
  }
  // This is allowed when the operation answers for the document.
  const text = JSON.stringify(await stolen(guest, foreign))
  expect(await Bottega.rfc(guest, 'scriviComunque', [text])).toBe(true)
  expect(await stored(foreign)).toMatchObject({ Nome: 'Rubato' })
})

test('nothing that a phone sends escapes the checks by having another form', async () => {
  const { phone } = await connect(LOGIN)
  const code = await insertShop('Forno')
  const send = (command: Command): Promise<unknown> => phone.sync!.DO.sendCommand(command)
  const shop = { '@s.type': 'Test.Bottega', '@s.loaded': true, Codice: code, IDApp: TOWN }
  const call = (argument: object): Command => ({
    id: 'remoteCall',
    class: 'Test.Bottega',
    met: 'votaTutti',
    args: [argument],
  })
  const rows = Array.from({ length: 3000 }, () => ['2'])
  const search = { loadType: documentLists.loadTypes.load, useQBE: true }
  for (const [command, refusal] of [
    [{ id: 'remoteSave', doc: JSON.stringify(shop) }, 'Documents must travel as records'],
    [{ id: 'remoteSaveCollection', coll: [JSON.stringify(shop)] }, 'Documents must travel as records'],
    [call({ type: 'coll', data: JSON.stringify([shop]) }), 'Documents must travel as records'],
    [call({ type: 'coll', data: { rows: [JSON.stringify(shop)] } }), 'Documents must travel as records'],
    [call({ type: 'dm', data: { md: { cols: [{ nm: 'a', dt: 'dt' }] }, rows } }), 'Too many documents'],
    [{ id: 'remoteSave', doc: { ...shop, '@s.type': ['Test.Bottega'] } }, 'Class Test.Bottega not found'],
    [
      { id: 'remoteLoad', doc: { '@s.type': 'Test.Bottega', Nome: 'x;'.repeat(5000) }, opts: search },
      'The text to look for is too long',
    ],
    [
      {
        id: 'remoteLoad',
        doc: { '@s.type': 'Test.Bottega' },
        opts: { loadType: documentLists.loadTypes.loadCollection },
        filters: { Nome: [{ v: ['x'.repeat(5000)] }] },
      },
      'The text to look for is too long',
    ],
    [
      { id: 'remoteSave', doc: { ...shop, IDCategoria: 'x'.repeat(5000) } },
      'The text to look for is too long',
    ],
  ] as const)
    await expect(send(command)).rejects.toThrow(refusal)

  // The class forbids this name, but neither a list with it, nor the same with a sign that the database leaves out.
  const stolen = (await Bottega.loadByKey(phone, code))!.intoJSON({ skipStatus: false })
  for (const Nome of [['Chiuso'], 'Chiu\0so'])
    await send({ id: 'remoteSave', doc: { ...stolen, '@o.Nome': 'Forno', Nome } })
  expect(await stored(code)).toMatchObject({ Nome: 'Forno' })
})

test('a column by which a phone sorts counts once, however often the phone names it', async () => {
  const { phone } = await connect()
  await insertShop('Forno')
  const shops = new Collection(phone, Negozio)
  shops.dataPagingMode = dataMapLists.dataPagingModes.keyset
  shops.orderBy = Array.from({ length: 2000 }, () => 'Latitudine').join()
  await shops.load()
  expect(shops.length).toBe(1)
})

test('a document within another one brings no secrets either, whatever it says of its class', async () => {
  const { phone } = await connect(LOGIN)
  const code = await insertShop('Forno')
  const shop = { Codice: code, IDApp: TOWN, '@s.loaded': true }
  const changes = { Nome: 'Vini', '@o.Nome': 'Forno', ConnectID: 'acct_other', '@o.ConnectID': null }
  const stolen = { ...(await Bottega.loadByKey(phone, code))!.intoJSON({ skipStatus: false }), ...changes }
  for (const vicina of [
    { '@s.type': 'Test.Bottega', ...stolen },
    { ...stolen, '@s.type': undefined },
  ])
    await phone.sync!.DO.sendCommand({
      id: 'remoteCall',
      doc: { '@s.type': 'Test.Bottega', ...shop, vicina },
      met: 'salvaVicina',
      args: [],
    })
  expect(await stored(code)).toMatchObject({ Nome: 'Vini', ConnectID: null })
})

test('who may load the rows of his town learns nothing of a town whose code contains that of his', async () => {
  const { phone } = await connect(LOGIN)
  for (const town of [TOWN, `X${TOWN}D`]) await insertShop('Forno', town)
  for (const likeType of [undefined, ...Object.values(dataMapLists.likeTypes)])
    expect(
      await phone.sync!.DO.sendCommand({
        id: 'remoteLoad',
        doc: { '@s.type': 'Test.Riservata' },
        opts: { loadType: documentLists.loadTypes.loadCollection },
        searchOptions: { likeType },
        pageMode: dataMapLists.dataPagingModes.offset,
        preCount: true,
      }),
    ).toMatchObject({ length: 1 })
})

test('whoever has signed out has no rights any more, though the phone stays connected', async () => {
  const { phone, cloud } = await connect(LOGIN)
  await insertShop('Forno')
  const load = (): Promise<Collection> => Riservata.loadCollection(phone, {})
  expect(await load()).toHaveLength(1)
  // He leaves while the cloud does what he has asked for. His save must end, but nobody may read his shops any more.
  cloud.confirmIdentity = async () => claimIdentity(phone, {})
  const last = newShop(phone)
  const saved = last.save()
  await expect(load()).rejects.toThrow('no right to load')
  expect([await saved, last.getDocErrors()]).toEqual([true, ''])
  // A hook may say so at each connection.
  claimIdentity(phone, {})
  expect(phone.sync!.connectionStatus).toBe('connected')
})

test('a right may compare a day', async () => {
  const { phone } = await connect(LOGIN)
  const today = phone.locale.today()
  for (const day of [today, today.clone().add(1, 'day')])
    await sql.query(
      'insert into "ChiusuraNegozio" ("Codice", "IDNegozio", "DataDal", "DataAl") values ($1, $1, $2, $2)',
      [crypto.randomUUID(), day.format('YYYY-MM-DD')],
    )
  expect(await ChiusuraDiOggi.loadCollection(phone, {})).toHaveLength(1)
})

function newShop(phone: Session): Bottega {
  const shop = new Bottega(phone, {
    Codice: crypto.randomUUID().toUpperCase(),
    IDApp: TOWN,
    Nome: 'Nuovo',
    IDCategoria: crypto.randomUUID().toUpperCase(),
    DataInserimento: new Date(),
    Evidenza: false,
    Attivo: true,
  })
  shop.inserted = true
  return shop
}

/** Breaks the connection while the cloud stores. The cloud finishes what it has begun a little later. */
async function saveAndCut(link: PhoneAndCloud, subject: Bottega | Collection<Bottega>): Promise<boolean> {
  Bottega.slow = async () => {
    link.cut()
    await new Promise((resolve) => setTimeout(resolve, 100))
  }
  return subject.save()
}

test.each(['alone', 'in a list'])(
  'a save whose answer was lost is neither lost nor stored twice: %s',
  async (place) => {
    const link = await connect(LOGIN)
    const shop = newShop(link.phone)
    const shops = new Collection(link.phone, Bottega)
    if (place === 'in a list') shops.add(shop)
    shop.collTag.insert({ Tag: 'dolci' })
    const subject = place === 'alone' ? shop : shops
    expect(await saveAndCut(link, subject)).toBe(true)
    expect(shop.isModified()).toBe(false)
    expect(shop.Telefono).toBe('055 1234')
    shop.Nome = 'Dopo'
    shop.collTag.rows[0]!.Tag = 'salati'
    expect(await subject.save()).toBe(true)
    expect((await sql.query('select "Nome" from "Negozio"')).rows).toEqual([{ Nome: 'Dopo' }])
    expect((await sql.query('select "Tag" from "NegozioTag"')).rows).toEqual([{ Tag: 'salati' }])
  },
)

test('what was stored without an answer can be changed and saved again', async () => {
  const link = await connect(LOGIN)
  const { DO } = link.phone.sync!
  const shop = newShop(link.phone)
  for (const name of ['Forno', 'Forno Rossi', 'Forno Neri']) {
    shop.Nome = name
    link.unreachable = true
    DO.commandTimeout = 200
    expect(await saveAndCut(link, shop)).toBe(false)
    DO.commandTimeout = 30_000
    await expect.poll(() => stored(shop.Codice!)).toMatchObject({ Nome: name })
    link.unreachable = false
    // An attempt that began before may still fail.
    await vi.waitFor(async () => expect(await link.phone.sync!.connect()).toBe(true), PATIENCE)
  }
  expect(await shop.save()).toBe(true)
  expect(shop.isModified()).toBe(false)
  shop.Indirizzo = 'Via Roma 1'
  expect(await shop.save()).toBe(true)
  expect(await stored(shop.Codice!)).toMatchObject({ Nome: 'Forno Neri', Indirizzo: 'Via Roma 1' })
  expect(shop.Telefono).toBe('055 1234')
  expect(shop.isModified()).toBe(false)
})

const SAMPLES = new Map<string, unknown>([
  ['b', false],
  ['i', 1],
  ['d', 1],
  ['dt', new Date()],
  ['da', new Date()],
  ['id', crypto.randomUUID()],
])

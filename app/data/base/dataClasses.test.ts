import { afterAll, beforeAll, expect, test } from 'vitest'
import { openSession } from '../../../test/support/session'
import { stores } from '../../../test/support/databases'
import type { TestStore } from '../../../test/support/databases'
import { DataMap } from '../../../runtime/dataMaps/dataMap'
import type { Database } from '../../../runtime/database/database'
import { Collection } from '../../../runtime/documents/collection'
import { findDocumentClass } from '../../../runtime/documents/documentClass'
import type { Session } from '../../../runtime/session/session'
import { as, cloudPart, onCloud, source, tableOf } from '../../../runtime'
import { definition } from '../../tables/definition'
import * as tables from '../../tables/orderTables'
import { dataClass } from './dataClass'
import { loadSelected, select } from './queries'
import { Ordine } from '../orders/ordine'
import { Appl } from '../tenants/appl'
import { Negozio } from '../shops/negozio'
import { registerDataClasses } from '../register'

let store: TestStore
let database: Database
let session: Session
const warnings: string[] = []

beforeAll(async () => {
  store = await stores.PostgreSQL()
  const opened = openSession({ offline: false, register: registerDataClasses })
  session = opened.session
  opened.application.logWriter = ({ message }) => void warnings.push(message)
  database = store.open(definition)
  await database.updateSchema()
  session.defaultInstance.set('DBVyk', database)
})
afterAll(() => store.close())

test('every class loads from its table, with all its collections that have queries', async () => {
  const { application } = session
  const stored = application.classes
    .names()
    .filter((name) => name.startsWith('ZOVIR.'))
    .map((name) => findDocumentClass(application, name)!)
    .filter(({ schema }) => schema.dmCode)
  expect(stored.length).toBeGreaterThan(definition.tables.length)
  for (const documentClass of stored) {
    await new Collection(session, documentClass).load()
    const { schema } = documentClass
    for (const { fks } of schema.relatedDocs)
      for (const key of fks) expect(schema.columns.has(key)).toBe(true)
    for (const { query } of schema.collections) {
      const map = new DataMap(session)
      map.query = query?.()
      if (query) await map.load()
    }
  }
  expect(warnings).toEqual([])
})

test('a shop knows the name of its agency, and the app is found by its launcher', async () => {
  const [agency, category] = [crypto.randomUUID(), crypto.randomUUID()]
  await database.executeSQL(
    `insert into "Agenzia" ("Codice", "IDApp", "Nome") values ('${agency}', 'vyk001', 'Nord')`,
    false,
  )
  const app = new Appl(session, {
    Codice: 'vyk001',
    IDLauncher: 'l1',
    Nome: 'Vicino',
    IDLinguaDefault: 'ITA',
  })
  app.inserted = true
  expect([await app.save(), app.getDocErrors()]).toEqual([true, ''])
  const shop = new Negozio(session, {
    IDApp: 'vyk001',
    IDCategoria: category,
    IDAgenzia: agency,
  })
  shop.inserted = true
  expect(await shop.save()).toBe(false)
  expect([...shop.columnsErrors.keys()]).toEqual(['Nome'])
  Object.assign(shop, { Nome: 'Da Gino', Attivo: true, Distanza: 120 })
  expect([await shop.save(), shop.getDocErrors()]).toEqual([true, ''])
  const found = await Negozio.loadByKey(session, { Nome: 'Da Gino' })
  expect([found?.NomeAgenzia, found?.Attivo, found?.Distanza]).toEqual(['Nord', true, null])
  expect((await Appl.loadByKey(session, { IDLauncher: 'l1' }))?.Nome).toBe('Vicino')
})

test('a record that is not there is another thing than a database that fails', async () => {
  expect(await Negozio.loadByKey(session, { Codice: crypto.randomUUID() })).toBeNull()
  // This class has defaults, which no search may take for values.
  expect(await Ordine.loadByKey(session, { Codice: null })).toBeNull()
  await database.executeSQL('alter table "Negozio" rename to "Altro"', false)
  try {
    await expect(Negozio.loadByKey(session, { Codice: crypto.randomUUID() })).rejects.toThrow('Negozio')
  } finally {
    await database.executeSQL('alter table "Altro" rename to "Negozio"', false)
  }
})

test('a search for a column that the class lacks neither compiles nor finds everything', async () => {
  // @ts-expect-error The column is named "Nome".
  await expect(Negozio.loadCollection(session, { Nom: 'Da Gino' })).rejects.toThrow('no column "Nom"')
  // @ts-expect-error And so it is here.
  await expect(Negozio.loadByKey(session, { Nom: 'Da Gino' })).rejects.toThrow('no column "Nom"')
})

test('a query can’t give its documents a value that they have no column for', async () => {
  const order = source(tables.Ordine)
  const query = select({ select: [as(order.Numero, 'Nummero')], from: [tableOf(order)] })
  await expect(loadSelected(session, Ordine, query)).rejects.toThrow('ZOVIR.Ordine has no column "Nummero"')
})

test('names that no table has, and missing rights, are errors of the compiler', () => {
  const table = tables.PuntoOrdine
  const through = { type: 'vc', relation: 'Fk_PuntoOrdine_Ordine' } as const
  const astray = { type: 'vc', relation: 'Fk_PuntoOrdine_Ordin', column: 'Numero' } as const
  // @ts-expect-error The table has no such relation,
  expect(() => dataClass(table, { derived: { NumOrdine: astray } })).toThrow("doesn't declare")
  // @ts-expect-error the other table no such column,
  dataClass(table, { derived: { NumOrdine: { ...through, column: 'Numer' } } })
  // @ts-expect-error and this one neither.
  dataClass(table, { defaults: { Punti: 1, Punto: 1 } })
  // @ts-expect-error The children lack the column by which they are found.
  dataClass(table, { collections: { ordini: { of: 'ZOVIR.Ordine', keys: { IDPunt: 'Codice' } } } })
  // @ts-expect-error The list of classes lacks this one.
  const unlisted: object = dataClass({ ...table, name: 'Nuova' })
  expect(unlisted).toBeDefined()

  class Premiato extends dataClass(table, { cloud: { conta: onCloud<[], number>() } }) {}
  const run = (): number => 1
  const call = { conta: { by: 'everybody', run } } as const
  cloudPart(Premiato, { update: { rows: { IDUtente: 'user' }, columns: ['Punti'] }, call })
  // @ts-expect-error A right names a column that isn't there.
  cloudPart(Premiato, { update: { rows: { IDUtente: 'user' }, columns: ['Punto'] }, call })
  // @ts-expect-error Nothing says who may call it.
  cloudPart(Premiato, { call: { conta: { run } } })
})

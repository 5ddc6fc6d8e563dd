// Copied classes in two databases, on the cloud and on the phone.

import initSqlJs from 'sql.js'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { SqlJsEngine } from '../../../common/sqlite/sqlJsEngine'
import { PATIENCE } from '../../../test/support/patience'
import { linkPhoneAndCloud } from '../../../test/support/phoneAndCloud'
import { createTestDatabase } from '../../../test/support/postgres'
import type { TestDatabase } from '../../../test/support/postgres'
import { PostgresPools } from '../../database/postgres/pools'
import { postgresClass } from '../../database/postgres/postgres'
import type { DataModelSchema } from '../../database/schema/definition'
import { SqlitePools } from '../../database/sqlite/pools'
import { sqliteClass } from '../../database/sqlite/sqlite'
import { cloudPart, registerCloudParts } from '../../documents/cloudPart'
import { documentClass, registerDocuments } from '../../documents/documentClass'
import { columnsOf, defineSchema } from '../../documents/documentSchema'
import { autoConnectTypes } from '../types'
import { keepCopies } from './cloudCopies'
import { copiesOf, copyToPhone } from './copiedSide'

const fields = [
  { id: 'f1', name: 'Code', datatype: 'vc', pk: true, notn: true },
  { id: 'f2', name: 'Name', datatype: 'vc' },
] as const
const MODELS = ['Town', 'Store'] as const
const modelOf = (name: string): DataModelSchema => ({
  id: name,
  name,
  type: '',
  cs: true,
  tables: [{ id: 't', name: `${name}Thing`, fields }],
})
const schemaOf = (model: string) =>
  defineSchema({
    name: `Test.${model}`,
    model,
    table: `${model}Thing`,
    properties: columnsOf({ id: 't', name: 'Thing', fields }),
    remoteMethods: {},
    services: ['synchronization'],
  })
class OfTown extends documentClass(schemaOf('Town')) {}
class OfStore extends documentClass(schemaOf('Store')) {}

const pools = new PostgresPools()
const onCloud = MODELS.map(
  (model) =>
    class extends postgresClass(pools) {
      override schema = modelOf(model)
    },
)
let servers: TestDatabase[]
beforeAll(async () => {
  servers = await Promise.all(MODELS.map(() => createTestDatabase()))
  for (const [i, Database] of onCloud.entries()) {
    const database = new Database()
    database.setOptions(servers[i]!.url)
    await database.updateSchema()
  }
})
afterAll(async () => {
  await pools.end()
  for (const server of servers) await server.drop()
})

test('each database has its own notes, copies and changes that wait', async () => {
  const phonePools = new SqlitePools(new SqlJsEngine(initSqlJs))
  const link = linkPhoneAndCloud({
    register(application) {
      registerDocuments(application, [OfTown, OfStore])
      const isPhone = application.isOffline()
      for (const [i, model] of MODELS.entries()) {
        class OnPhone extends sqliteClass(phonePools) {
          override schema = modelOf(model)
        }
        application.classes.register(model, isPhone ? OnPhone : onCloud[i]!)
      }
      if (isPhone) return copyToPhone(application, () => undefined)
      application.remoteDBurls = Object.fromEntries(MODELS.map((model, i) => [model, servers[i]!.url]))
      const all = { rows: 'everybody', columns: 'all' } as const
      const rights = { load: 'everybody', insert: all, update: all } as const
      registerCloudParts(application, [cloudPart(OfTown, rights), cloudPart(OfStore, rights)])
      keepCopies(application, () => '')
    },
  })
  const { phone, cloud } = link
  const sync = phone.sync!
  const office = cloud.createSession('office')
  phone.asksCloud = true
  for (const Thing of [OfTown, OfStore]) {
    await new Thing(phone).dataStore!.updateSchema()
    phone.application.schemas.updated.set(Thing.schema.datamodel!, true)
    const thing = new Thing(office, { Code: '1', Name: 'old' })
    thing.inserted = true
    expect([await thing.save(), thing.getDocErrors()]).toEqual([true, ''])
  }
  Object.assign(sync, { autoConnect: autoConnectTypes.alwaysConnected, enabled: true })
  const exchange = async (): Promise<void> => {
    expect(await sync.connect()).toBe(true)
    for (const model of MODELS) await copiesOf(phone, model).exchange()
  }
  await exchange()
  link.unreachable = true
  link.cut()
  await vi.waitFor(() => expect(sync.connectionStatus).toBe('disconnected'), PATIENCE)
  for (const [i, Thing] of [OfTown, OfStore].entries()) {
    const thing = (await Thing.loadByKey(phone, '1'))!
    thing.Name = MODELS[i]!
    expect(await thing.save()).toBe(true)
    expect(await copiesOf(phone, MODELS[i]).state()).toEqual({ waiting: 1, isComplete: true })
  }
  link.unreachable = false
  await exchange()
  const names = [await OfTown.loadByKey(office, '1'), await OfStore.loadByKey(office, '1')].map(
    (thing) => thing?.Name,
  )
  expect(names).toEqual(MODELS)
  sync.enabled = false
})

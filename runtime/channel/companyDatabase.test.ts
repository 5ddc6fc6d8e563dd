// A database that a company has already. An application uses it as it is.

import { expect, onTestFinished, test } from 'vitest'
import { linkPhoneAndCloud } from '../../test/support/phoneAndCloud'
import { createTestDatabase } from '../../test/support/postgres'
import { registerDatabase } from '../database/otherDatabases'
import { PostgresPools } from '../database/postgres/pools'
import { postgresClass } from '../database/postgres/postgres'
import type { TableDefinition } from '../database/schema/definition'
import { cloudPart, registerCloudParts } from '../documents/cloudPart'
import { documentClass, registerDocuments } from '../documents/documentClass'
import { columnsOf, defineSchema } from '../documents/documentSchema'
import { autoConnectTypes } from './types'

/** Nothing in it says whose a wine is. */
const table = {
  id: 'w',
  name: 'Wine',
  fields: [
    { id: 'w1', name: 'Name', datatype: 'vc', pk: true, notn: true },
    { id: 'w2', name: 'In stock', datatype: 'i' },
  ],
} as const satisfies TableDefinition
const company = { id: 'c', name: 'Company', type: '', cs: true, tables: [table] }

const schema = { model: 'Company', table: 'Wine', properties: columnsOf(table), remoteMethods: {} }
class Wine extends documentClass(defineSchema({ name: 'Company.Wine', ...schema })) {}
/** Its right names nobody. */
class Treasure extends documentClass(defineSchema({ name: 'Company.Treasure', ...schema })) {}

test('whoever works there changes all rows from his phone, strangers see none, and no table is added', async () => {
  const pools = new PostgresPools()
  const [own, theirs] = await Promise.all([createTestDatabase(), createTestDatabase()])
  class Company extends postgresClass(pools) {
    override schema = company
  }
  const database = new Company()
  database.setOptions(theirs.url)
  await database.executeSQL(`create table "Wine" ("Name" varchar primary key, "In stock" int)`, false)
  await database.executeSQL(`insert into "Wine" values ('Barolo', 3), ('Gavi', 5)`, false)
  const { phone } = linkPhoneAndCloud({
    register(application) {
      application.logWriter = () => undefined
      registerDocuments(application, [Wine, Treasure])
      if (application.isOffline()) return
      application.classes.register('Postgres', postgresClass(pools))
      application.remoteDBurls = { Own: own.url }
      registerDatabase(application, 'Postgres', { ...company, name: 'Own', tables: [] })
      registerDatabase(application, 'Postgres', company, (opened) => opened.setOptions(theirs.url))
      application.identify = async (session, { user }) => {
        session.visitor = user === 'ada' ? { user } : {}
      }
      registerCloudParts(application, [
        cloudPart(Treasure, { load: {} }),
        cloudPart(Wine, { load: 'user', update: { rows: 'user', columns: ['In stock'] } }),
      ])
    },
  })
  const sync = phone.sync!
  onTestFinished(async () => {
    sync.enabled = false
    await pools.end()
    await Promise.all([own.drop(), theirs.drop()])
  })
  phone.asksCloud = true
  sync.autoConnect = autoConnectTypes.alwaysConnected
  sync.enabled = true
  for (const closed of [Wine, Treasure])
    await expect(closed.loadCollection(phone, {})).rejects.toThrow('no right to load')

  sync.connectOptions = { user: 'ada' }
  await sync.disconnect()
  await sync.connect()
  const [gavi] = await Wine.loadCollection(phone, {}, { orderBy: 'In stock desc' })
  gavi!['In stock'] = 4
  expect(await gavi!.save()).toBe(true)
  const { rows } = await database.executeSQL('select * from "Wine" order by "Name"', true)
  expect(rows).toEqual([
    { Name: 'Barolo', 'In stock': 3 },
    { Name: 'Gavi', 'In stock': 4 },
  ])
  expect(await database.listTables({})).toHaveLength(1)
})

// Pages that were opened before the app was renewed, and the cloud's newer classes.

import { expect, onTestFinished, test, vi } from 'vitest'
import { linkPhoneAndCloud } from '../../test/support/phoneAndCloud'
import { createTestDatabase } from '../../test/support/postgres'
import { Collection } from '../documents/collection'
import { registerDatabase } from '../database/otherDatabases'
import { PostgresPools } from '../database/postgres/pools'
import { postgresClass } from '../database/postgres/postgres'
import type { FieldDefinition, TableDefinition } from '../database/schema/definition'
import { cloudPart, registerCloudParts } from '../documents/cloudPart'
import { documentClass, registerDocuments } from '../documents/documentClass'
import { columnsOf, defineSchema } from '../documents/documentSchema'
import type { Session } from '../session/session'
import { autoConnectTypes } from './types'

/**
 * Both versions share this key column, so a record from the page still has a primary key that the
 * cloud's table knows.
 */
const earlier = [{ id: 'l', name: 'Label', datatype: 'vc', maxlen: 20, pk: true, notn: true }] as const

/**
 * The definition and the class come from the same fields. Each call gives the same id and names,
 * so two calls yield classes that both answer to Orchard.Crate and differ only in their columns.
 */
const crateClass = (fields: readonly FieldDefinition[]) => {
  const crate: TableDefinition = { id: 'c', name: 'Crate', fields }
  const schema = { name: 'Orchard.Crate', model: 'Orchard', table: 'Crate', remoteMethods: {} }
  class Crate extends documentClass(defineSchema({ ...schema, properties: columnsOf(crate) })) {}
  return { crate, Crate }
}
const { Crate } = crateClass([...earlier, { id: 'n', name: 'Note', datatype: 'vc' }])

/** An open page of the earlier version. The cloud's has another column in place of the note. */
async function openPage(added: FieldDefinition, type: string, log = vi.fn()): Promise<Session> {
  const pools = new PostgresPools()
  const Postgres = postgresClass(pools)
  const server = await createTestDatabase()
  const database = new Postgres()
  database.setOptions(server.url)
  // The table has no Note column. The added column is created without "not null" or a default,
  // even when its definition has them, so a refusal or a filled-in value can't come from Postgres
  // itself. The type must suit the definition's datatype.
  await database.executeSQL(
    `create table "Crate" ("Label" varchar primary key, "${added.name}" ${type})`,
    false,
  )
  const newer = crateClass([...earlier, added])
  const orchard = { id: 'o', name: 'Orchard', type: '', cs: true, tables: [newer.crate] }
  const { phone } = linkPhoneAndCloud({
    register(application) {
      application.logWriter = log
      // This callback serves both ends: the offline one gets the page's class and returns early,
      // the other gets the newer class and the database. Both write to the same log.
      registerDocuments(application, [application.isOffline() ? Crate : newer.Crate])
      if (application.isOffline()) return
      application.classes.register('Postgres', Postgres)
      application.remoteDBurls = { Orchard: server.url }
      application.mainDatabase = 'Orchard'
      registerDatabase(application, 'Postgres', orchard, () => undefined)
      registerCloudParts(application, [
        cloudPart(newer.Crate, { load: 'everybody', insert: { rows: 'everybody', columns: 'all' } }),
      ])
    },
  })
  const sync = phone.sync!
  // The order matters: syncing stops first, then the pools close their connections, because
  // Postgres refuses to drop a database that is still in use.
  onTestFinished(async () => {
    sync.enabled = false
    await pools.end()
    await server.drop()
  })
  phone.asksCloud = true
  sync.autoConnect = autoConnectTypes.alwaysConnected
  sync.enabled = true
  return phone
}

/**
 * The entries are evaluated in order, so the errors are read after the save has ended, and the
 * count shows what a fresh load finds.
 */
async function saveCrate(phone: Session): Promise<unknown[]> {
  const crate = new Crate(phone, { Label: 'C1' })
  crate.inserted = true
  return [await crate.save(), crate.getDocErrors(), (await Crate.loadCollection(phone, {})).length]
}

test('an open page hears that its record lacks a column that it doesn’t know', async () => {
  const phone = await openPage({ id: 's', name: 'Size', datatype: 'vc', maxlen: 2, notn: true }, 'varchar')
  expect(await saveCrate(phone)).toEqual([false, expect.stringContaining('Size'), 0])
})

test('its record gets the default of a column that it doesn’t know', async () => {
  // The default is false, so code that tests it for truthiness would treat it as absent and refuse
  // the record.
  const phone = await openPage(
    { id: 'd', name: 'Damaged', datatype: 'b', notn: true, defval: false },
    'boolean',
  )
  expect(await saveCrate(phone)).toEqual([true, '', 1])
})

test.each([
  [undefined, 0],
  ['Fragile', 1],
])('the log says once when a page writes a column that is gone: %s', async (Note, warnings) => {
  const log = vi.fn()
  const phone = await openPage({ id: 'r', name: 'Remark', datatype: 'vc' }, 'varchar', log)
  const crates = new Collection(phone, Crate)
  // Two records carry the same Note, so a warning per record would show up as two.
  for (const Label of ['C1', 'C2']) crates.insert({ Label, Note })
  expect(await crates.save()).toBe(true)
  // Splitting gives one piece more than there are matches: one warning makes 2 pieces, none leaves
  // 1.
  expect(JSON.stringify(log.mock.calls).split('Crate lacks a column')).toHaveLength(1 + warnings)
})

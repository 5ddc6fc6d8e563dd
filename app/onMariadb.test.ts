// The app with the invented town in a MariaDB, for installations whose data is on such a server.

import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { plainText } from '../common/texts'
import { readServiceSettings } from '../common/serviceSettings'
import { joinCloud } from '../runtime'
import { DataMap } from '../runtime/dataMaps/dataMap'
import { MysqlPools } from '../runtime/database/mysql/connection'
import { mysqlClass } from '../runtime/database/mysql/mysql'
import { NodeDriver } from '../runtime/fs/node/nodeDriver'
import { PASSWORDS } from '../test/support/borgochiaro'
import { addLine, newLine, TOWN_LAUNCHER } from '../test/support/customers'
import { createMariadbDatabase } from '../test/support/otherDatabases/mariadb'
import { linkPhoneAndCloud } from '../test/support/phoneAndCloud'
import { CIPHER_KEY, NOTHING_OUTSIDE } from '../test/support/services'
import { register } from './app'
import { register as registerOnCloud } from './cloud'
import { Cliente } from './data/accounts/cliente'
import { Utente } from './data/accounts/utente'
import { Negozio } from './data/shops/negozio'
import { buildTown } from './served/town/town'
import { defineDBVyk } from './tables/dbVyk'
import { definition } from './tables/definition'
import type { TableName } from './tables/definition'
import { vlRuolo } from './valueLists/app'

/**
 * `Mysql` is built around these pools, so the installation and the cloud's sessions both draw on
 * them. The test ends them itself, otherwise connections would outlast it.
 */
const pools = new MysqlPools()
const Mysql = mysqlClass(pools)
const DBVyk = defineDBVyk(Mysql)

/** Gives the keys of two products of a shop that can be ordered as they are. */
async function installTown(url: string): Promise<string[]> {
  const database = new DBVyk()
  database.setOptions(url)
  await database.updateSchema()
  const { rows } = await buildTown({ passwords: PASSWORDS, cipherKey: CIPHER_KEY })
  // `foreign_key_checks` is a setting of one connection, so the inserts have to run on the
  // connection where it was switched off. That is why they all stand in one transaction.
  await database.transaction(async () => {
    // The tables come in any order.
    await database.executeSQL('set foreign_key_checks = 0', false)
    for (const { name, fields } of definition.tables) {
      // Turns each row into SQL literals in the order of `fields`. The list of columns below has
      // the same order, so value and column belong together by position alone.
      const lines = rows.of(name as TableName).map((row) =>
        fields.map(({ name: column, datatype }) => {
          const value = row[column]
          // Dates of the type `dt` become `Date` objects before `toSql` sees them. An empty value
          // goes through unchanged, because `new Date('')` would be an invalid date.
          return database.toSql(datatype === 'dt' && value ? new Date(plainText(value)) : value, datatype)
        }),
      )
      // Without rows the statement would end after `values`, which is a syntax error.
      if (lines.length === 0) continue
      const columns = fields.map((field) => database.quote(field.name)).join()
      // Lines such as [1, 2] and [3, 4] become `(1,2),(3,4)`, so one statement fills the whole
      // table.
      const values = lines.map((line) => `(${line.join()})`).join()
      await database.executeSQL(`insert into ${database.quote(name)} (${columns}) values ${values}`, false)
    }
    // The end of a transaction doesn't reset this setting. The connection would go on without
    // checks when it is used again.
    await database.executeSQL('set foreign_key_checks = 1', false)
  })
  const simple = rows
    .of('Prodotto')
    .filter(({ Attivo, Assemblato, Whatsapp }) => Attivo && !Assemblato && !Whatsapp)
  const [first] = simple
  // The first simple product decides the shop, and the second key comes from the same one. When
  // there is no simple product, this filter never calls its callback, so `first` isn't read and
  // the result is an empty list.
  const ofShop = simple.filter(({ IDNegozio }) => IDNegozio === first!.IDNegozio)
  return ofShop.slice(0, 2).map(({ Codice }) => plainText(Codice))
}

test('its phones load, sign in, save once, and hear why something is refused', async () => {
  const server = await createMariadbDatabase()
  const rootPath = await mkdtemp(join(tmpdir(), 'app-'))
  // Connections are closed before the database they lead to is dropped.
  onTestFinished(async () => {
    await pools.end()
    await server.drop()
    await rm(rootPath, { recursive: true })
  })
  const [product = '', other = ''] = await installTown(server.url)
  // Collects the errors that phone and cloud log. A step that expects an error takes it out again,
  // so that the last check sees only unexpected ones.
  const failures: string[] = []
  const link = linkPhoneAndCloud({
    register(application) {
      application.logWriter = ({ level, message }) => {
        if (level === 'ERROR') failures.push(message)
      }
      application.classes.register('DataMap', DataMap)
      if (application.isOffline()) {
        // This is the imported `register`. The name of the surrounding method isn't visible as a
        // variable in its own body, so it doesn't call itself.
        register(application)
        return
      }
      // The app takes what stands under this name.
      application.classes.register('Postgres', Mysql)
      registerOnCloud(application)
      application.remoteDBurls = { DBVyk: server.url }
      application.services = readServiceSettings(NOTHING_OUTSIDE)
      application.fileDriver = new NodeDriver({ rootPath, publicUrl: 'http://cloud.test/app' })
    },
  })
  const { phone } = link
  joinCloud(phone, { launcher: TOWN_LAUNCHER })
  // Vitest runs these callbacks in reverse order, so the phone stops synchronizing before the
  // pools and the database go.
  onTestFinished(() => void (phone.sync!.enabled = false))
  expect(await phone.sync!.connect()).toBe(true)

  const signIn = async (password: string): Promise<unknown> =>
    (await Utente.accedi(phone, 'ada', password, vlRuolo.Cliente)).EsitoBool
  expect([await signIn('wrong'), await signIn(PASSWORDS.ada)]).toEqual([false, true])

  // Here an insert could replace a record that is there already.
  phone.utente = [...(await Utente.loadCollection(phone, {}))][0]!
  const line = await addLine(phone, product)
  // The second line has the key of the first and claims to be loaded. The save has to fail with
  // the database's own error, and must not overwrite the first line.
  const again = newLine(phone, other, { Codice: line.Codice })
  again.loaded = true
  expect(await again.save()).toBe(false)
  // `splice(0)` also empties the list for the check at the end.
  expect(failures.splice(0)).toEqual([expect.stringContaining('Duplicate entry')])

  expect((await Negozio.loadCollection(phone, {}, { orderBy: 'Nome' })).length).toBeGreaterThan(40)
  // This refusal comes with a text for the user. It must not be logged as an error, which the last
  // check of `failures` confirms.
  line.Quantita = 10_000
  expect(await line.save()).toBe(false)
  expect(line.getDocErrors()).toContain('La quantità non è valida')

  // The answer gets lost, so the phone repeats its request.
  const [customer] = await Cliente.loadCollection(phone, {})
  // The apostrophe would end an SQL string that isn't escaped, and the emoji takes four bytes in
  // UTF-8, which MySQL's older three-byte character set can't store.
  customer!.Nome = "L'ora 🍕"
  // With 100 milliseconds the phone soon gives up on the lost answer. The long limit has to be
  // back before the second save, which is meant to succeed.
  phone.sync!.DO.commandTimeout = 100
  link.deaf = true
  expect(await customer!.save()).toBe(false)
  link.deaf = false
  phone.sync!.DO.commandTimeout = 30_000
  expect(await customer!.save()).toBe(true)
  expect(await Cliente.loadByKey(phone, customer!.Codice)).toMatchObject({ Nome: "L'ora 🍕" })
  expect(failures).toEqual([])
})

// The sample app with the invented town in a MariaDB, for installations whose data is on such a server.

import { joinCloud } from '../../runtime'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { Utente } from '../../app/data/accounts/utente'
import { defineDBVyk } from '../../app/tables/dbVyk'
import { definition } from '../../app/tables/definition'
import type { TableName } from '../../app/tables/definition'
import { vlRuolo } from '../../app/valueLists/app'
import { plainText } from '../../common/texts'
import { readServiceSettings } from '../../common/serviceSettings'
import { DataMap } from '../../runtime/dataMaps/dataMap'
import { MysqlPools } from '../../runtime/database/mysql/connection'
import { mysqlClass } from '../../runtime/database/mysql/mysql'
import { NodeDriver } from '../../runtime/fs/node/nodeDriver'
import { buildTown } from '../../app/served/town/town'
import { CIPHER_KEY, PASSWORDS } from '../support/borgochiaro'
import { addLine, newLine, TOWN_LAUNCHER } from '../support/customers'
import { createMariadbDatabase } from '../support/otherDatabases/mariadb'
import { linkPhoneAndCloud } from '../support/phoneAndCloud'
import { NOTHING_OUTSIDE } from '../support/services'
import { register } from './app'
import { Bottega } from './bottega'
import { register as registerOnCloud } from './cloud'

/**
 * The town's installer and the app's cloud both draw their connections from these pools, so ending
 * them once closes both.
 */
const pools = new MysqlPools()
const Mysql = mysqlClass(pools)
const DBVyk = defineDBVyk(Mysql)

/** Gives the keys of two products of a shop that can be ordered as they are. */
async function installTown(url: string): Promise<string[]> {
  // Creates the tables first, then fills them with the rows of the invented town.
  const database = new DBVyk()
  database.setOptions(url)
  await database.updateSchema()
  const { rows } = await buildTown({ passwords: PASSWORDS, cipherKey: CIPHER_KEY })
  // `foreign_key_checks` belongs to a connection. Switch and inserts therefore stand in one
  // transaction, which keeps them on the same one; elsewhere the switch would have no effect on
  // the inserts.
  await database.transaction(async () => {
    // The tables come in any order.
    await database.executeSQL('set foreign_key_checks = 0', false)
    for (const { name, fields } of definition.tables) {
      const lines = rows.of(name as TableName).map((row) =>
        fields.map(({ name: column, datatype }) => {
          const value = row[column]
          // Values of type `dt` become a `Date` first, so that `toSql` writes them in the server's
          // own form. Empty ones pass as they are.
          return database.toSql(datatype === 'dt' && value ? new Date(plainText(value)) : value, datatype)
        }),
      )
      // An insert without any values is no valid SQL, so tables without rows are skipped.
      if (lines.length === 0) continue
      const columns = fields.map((field) => database.quote(field.name)).join()
      // All rows of a table go into one statement, as `(1,'a'),(2,'b')`, in the order of
      // `columns`.
      const values = lines.map((line) => `(${line.join()})`).join()
      await database.executeSQL(`insert into ${database.quote(name)} (${columns}) values ${values}`, false)
    }
    await database.executeSQL('set foreign_key_checks = 1', false)
  })
  const simple = rows
    .of('Prodotto')
    .filter(({ Attivo, Assemblato, Whatsapp }) => Attivo && !Assemblato && !Whatsapp)
  const [first] = simple
  // Both products come from the shop of the first one found.
  const ofShop = simple.filter(({ IDNegozio }) => IDNegozio === first!.IDNegozio)
  return ofShop.slice(0, 2).map(({ Codice }) => plainText(Codice))
}

test('its phones load, sign in, save once, and hear why something is refused', async () => {
  const server = await createMariadbDatabase()
  const rootPath = await mkdtemp(join(tmpdir(), 'app-'))
  // The connections end before their database is dropped, and the directory goes last. This is
  // registered before the town is installed, so it also runs when that fails.
  onTestFinished(async () => {
    await pools.end()
    await server.drop()
    await rm(rootPath, { recursive: true })
  })
  const [product = '', other = ''] = await installTown(server.url)
  // Collects the errors that phone and cloud log. Expected ones are taken out where they arise, so
  // that the last line can ask for an empty list.
  const failures: string[] = []
  // `register` runs for both sides. `isOffline()` tells the phone, which needs just the app's own
  // classes, while the cloud gets database, services and files.
  const link = linkPhoneAndCloud({
    register(application) {
      application.logWriter = ({ level, message }) => {
        if (level === 'ERROR') failures.push(message)
      }
      application.classes.register('DataMap', DataMap)
      if (application.isOffline()) {
        register(application)
        return
      }
      // The app takes what stands under this name.
      application.classes.register('Postgres', Mysql)
      registerOnCloud(application)
      application.remoteDBurls = { DBVyk: server.url }
      application.services = readServiceSettings({ CIPHER_KEY, ...NOTHING_OUTSIDE })
      application.fileDriver = new NodeDriver({ rootPath, publicUrl: 'http://cloud.test/app' })
    },
  })
  const { phone } = link
  joinCloud(phone, { launcher: TOWN_LAUNCHER })
  onTestFinished(() => void (phone.sync!.enabled = false))
  expect(await phone.sync!.connect()).toBe(true)

  const signIn = async (password: string): Promise<unknown> =>
    (await Utente.accedi(phone, 'ada', password, vlRuolo.Cliente)).EsitoBool
  // The wrong password goes first, so the refusal can't come from an earlier sign-in, and the
  // right one still works after it.
  expect([await signIn('wrong'), await signIn(PASSWORDS.ada)]).toEqual([false, true])

  // Here an insert could replace a record that is there already.
  phone.utente = [...(await Utente.loadCollection(phone, {}))][0]!
  const { Codice } = await addLine(phone, product)
  // Another product under the key of the saved line. The server has to refuse it as a duplicate
  // and must not overwrite the first line.
  const again = newLine(phone, other, { Codice })
  again.loaded = true
  expect(await again.save()).toBe(false)
  // `splice(0)` compares and empties the list in one step, so this expected error doesn't count at
  // the end.
  expect(failures.splice(0)).toEqual([expect.stringContaining('Duplicate entry')])

  const shops = [...(await Bottega.loadCollection(phone, {}, { orderBy: 'Nome' }))]
  expect(shops.length).toBeGreaterThan(40)
  // Two neighbours by name serve for the next step: the first tries to take the second's name, and
  // the cloud's reason must reach the phone's document.
  const [first, second] = shops as [Bottega, Bottega]
  first.Nome = second.Nome
  expect(await first.save()).toBe(false)
  expect(first.getDocErrors()).toContain(`C’è già un negozio di nome ${second.Nome}`)

  // The answer gets lost, so the phone repeats its request.
  first.Nome = "L'ora 🍕"
  // With a short timeout the phone soon gives up on the lost answer. The long one is set before
  // the repetition, so that this one isn't given up too early.
  phone.sync!.DO.commandTimeout = 100
  link.deaf = true
  expect(await first.save()).toBe(false)
  link.deaf = false
  phone.sync!.DO.commandTimeout = 30_000
  // The first request may have been carried out already. Its repetition has to succeed
  // nevertheless, without an error about a change made twice.
  expect(await first.save()).toBe(true)
  // Read back by its key: the apostrophe tests the quoting, the emoji needs four bytes in UTF-8,
  // and the short name shows that the cloud derived it from the new one.
  expect(await Bottega.loadByKey(phone, first.Codice)).toMatchObject({
    Nome: "L'ora 🍕",
    NomeBreve: "L'ORA 🍕",
  })
  // Neither the refused name nor the lost answer may have logged an error.
  expect(failures).toEqual([])
})

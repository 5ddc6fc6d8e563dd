import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { openAppCloud } from '../../../test/support/appCloud'
import type { AppCloud } from '../../../test/support/appCloud'
import { inBackground } from '../../../runtime'
import { keepClean, removeOldRows } from './oldRows.cloud'

let cloud: AppCloud

beforeAll(async () => {
  cloud = await openAppCloud()
})
afterAll(() => cloud.close())

test('old entries and the carts of old guests go, all else stays', async () => {
  await cloud.sql.query('set session_replication_role = replica')
  for (const [age, Tipo] of [
    [100, 1],
    [100, 2],
    [500, 2],
    [1, 1],
  ]) {
    const when = `now() - interval '${age} days'`
    await cloud.sql.query(`insert into "LogTable" ("Codice", "DataCreazione", "Tipo", "Oggetto")
      values (gen_random_uuid(), ${when}, 3, '')`)
    await cloud.sql.query(
      `insert into "Carrello" ("Codice", "Tipo", "IDNegozio", "IDUtente", "IDProdotto", "Quantita", "Prezzo", "Totale",
         "Assemblato", "IDApp", "DataCreazione")
       select gen_random_uuid(), $1, id, id, id, 1, 1, 1, false, '', ${when} from gen_random_uuid() id`,
      [Tipo],
    )
  }
  await removeOldRows((await cloud.connect()).cloudSession())
  const left = `select "Tipo"::int, round(extract(epoch from now() - "DataCreazione") / 86400)::int age from`
  expect((await cloud.sql.query(`${left} "Carrello" order by 1`)).rows).toEqual([
    { Tipo: 1, age: 1 },
    { Tipo: 2, age: 100 },
  ])
  expect((await cloud.sql.query(`${left} "LogTable"`)).rows).toEqual([{ Tipo: 3, age: 1 }])
})

test('nothing goes as soon as a server starts, when its clock may be years ahead', async () => {
  const session = (await cloud.connect()).cloudSession()
  const database = vi.spyOn(session, 'getDefaultInstance')
  inBackground(session, () => keepClean(session))
  expect(database).not.toHaveBeenCalled()
})

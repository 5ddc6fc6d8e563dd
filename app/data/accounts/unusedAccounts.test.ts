/*
 * Runs the removal of old rows against the database of an installed town and checks which
 * customers are left. One cloud serves both tests and is closed after them. The first test ages
 * all logins by plain SQL and then gives four of five customers one reason each to stay. The
 * second reads just the table definitions, and fails as soon as another table gets a column
 * IDUtente.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { openAppCloud } from '../../../test/support/appCloud'
import type { AppCloud } from '../../../test/support/appCloud'
import { installTown } from '../../../test/support/borgochiaro'
import { addCustomers, signIn } from '../../../test/support/customers'
import { PATIENCE } from '../../../test/support/patience'
import { definition } from '../../tables/definition'
import { removeOldRows } from '../base/oldRows.cloud'

let cloud: AppCloud

beforeAll(async () => {
  cloud = await openAppCloud({ install: installTown })
})
afterAll(() => cloud.close())

const MONTHS_AGO = (months: number) => `now() - interval '${months} months'`

test('customers go when they never ordered and stay away, and nobody else', async () => {
  const { sql } = cloud
  const [gone, recent, ordered, carded, back] = await addCustomers(sql, 5)
  // Everybody starts out old enough to go. Staying at 11 months and going at 20 shows that the
  // limit lies between these two.
  await sql.query(`update "Utente" set "UltimoAccesso" = ${MONTHS_AGO(20)}`)
  await sql.query(`update "Utente" set "UltimoAccesso" = ${MONTHS_AGO(11)} where "Username" = $1`, [recent])
  const keyOf = `(select "Codice" from "Utente" where "Username" = $1)`
  await sql.query(
    `insert into "PuntoOrdine" ("Codice", "Tipo", "DataOrdine", "IDUtente", "Punti")
       values (gen_random_uuid(), 'PU', now(), ${keyOf}, 2)`,
    [ordered],
  )
  await sql.query(
    `update "Cliente" set "StripeCardID" = 'pm_1'
      where "Codice" = (select "IDCodice" from "Utente" where "Username" = $1)`,
    [carded],
  )
  await sql.query(
    `insert into "Dispositivo" ("Codice", "IDApp", "IDUtente", "DeviceID")
       select gen_random_uuid(), "IDApp", "Codice", 'old phone' from "Utente" where "Username" = $1`,
    [gone],
  )
  await signIn(cloud, back)
  const isNoted = `select 1 from "Utente" where "Username" = $1 and "UltimoAccesso" > ${MONTHS_AGO(1)}`
  // The sign-in notes its use in the background. Without this wait the removal could still see a
  // last use 20 months ago.
  await vi.waitFor(async () => expect((await sql.query(isNoted, [back])).rows).toHaveLength(1), PATIENCE)

  const profiles = `select count(*)::int from "Cliente"`
  const before = (await sql.query<{ count: number }>(profiles)).rows[0]!.count
  await removeOldRows((await cloud.connect()).cloudSession())
  const { rows } = await sql.query(`select "Username" "name" from "Utente" where "Username" like 'cliente%'`)
  expect(new Set(rows.map(({ name }) => name as string))).toEqual(new Set([recent, ordered, carded, back]))
  expect((await sql.query(profiles)).rows).toEqual([{ count: before - 1 }])
  // The one device belonged to the removed login, and the database has to drop it together with
  // that row.
  expect((await sql.query('select 1 from "Dispositivo"')).rows).toEqual([])
})

test('whoever adds a table with things of customers decides whether these keep their login', () => {
  const tables = definition.tables.filter(({ fields }) => fields.some(({ name }) => name === 'IDUtente'))
  const known = ['Carrello', 'Coupon', 'Dispositivo', 'Ordine', 'PuntoOrdine']
  expect(tables.map(({ name }) => name).toSorted()).toEqual(known)
})

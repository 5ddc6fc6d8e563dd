// Phones that register for push messages.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { openAppCloud } from '../../../test/support/appCloud'
import type { AppCloud } from '../../../test/support/appCloud'
import { installTown, PASSWORDS } from '../../../test/support/borgochiaro'
import { signIn, TOWN_LAUNCHER as launcher } from '../../../test/support/customers'
import type { Session } from '../../../runtime'
import { vlTipoLog } from '../../valueLists/app'
import { Log } from '../tenants/log'
import { scriviLog } from '../tenants/scriviLog.cloud'
import { Utente } from './utente'

let cloud: AppCloud

// The tests share one cloud and its database, and count on the rows that earlier ones leave. The
// first ends without phones, and the third expects an empty diary, so an entry logged by a failed
// registration would break it.
beforeAll(async () => {
  cloud = await openAppCloud({ install: installTown })
  await cloud.sql.query('truncate "Dispositivo", "LogTable"')
})
afterAll(() => cloud.close())

async function devices(): Promise<unknown[]> {
  // The left join keeps phones without a user, whose name is then null. The fixed order makes the
  // lists comparable.
  const { rows } = await cloud.sql.query<Record<string, string>>(
    `select "DeviceID", "TokenNotifiche", "Username" from "Dispositivo" d
       left join "Utente" u on u."Codice" = d."IDUtente" order by 1, 2`,
  )
  return rows.map((row) => Object.values(row))
}

test('a phone has one record, which follows its user', async () => {
  const guest = (await cloud.connect({ launcher })).phone
  const { phone } = await signIn(cloud)
  const register = (session: Session, DeviceID: string, TokenNotifiche: string): Promise<boolean> =>
    Utente.setDispositivoRemota(session, { DeviceID, TokenNotifiche })
  // An empty id is refused before anything is read or stored.
  expect(await register(guest, '', 'gcm-none')).toBe(false)
  // Three registrations of one id run at once. The first inserts the record, and the others wait
  // for it, find it and update it.
  expect(await Promise.all([1, 2, 3].map(() => register(guest, 'a', 'gcm-1')))).toEqual([true, true, true])
  expect(await devices()).toEqual([['a', 'gcm-1', null]])
  await register(phone, 'a', 'gcm-2')
  expect(await devices()).toEqual([['a', 'gcm-2', 'ada']])
  // A user keeps one phone in each app. Registering b finds no record of b, so ada's record of a
  // is deleted before the new one is stored.
  await register(phone, 'b', 'apn-3')
  expect(await devices()).toEqual([['b', 'apn-3', 'ada']])
  await Utente.esci(phone, 'b', '')
  expect(await devices()).toEqual([])
})

test('a new password ends the messages to the phones on which somebody was signed in', async () => {
  const [lost, own] = [(await signIn(cloud, 'gino')).phone, (await signIn(cloud, 'gino')).phone]
  const register = () => Utente.setDispositivoRemota(lost, { DeviceID: 'lost', TokenNotifiche: 'gcm-4' })
  await register()
  expect(await devices()).toEqual([['lost', 'gcm-4', 'gino']])
  const { gino: password } = PASSWORDS
  // The change goes through the second connection, so the session of the first still holds the old
  // password state.
  expect((await Utente.updatePassword(own, password, 'Basilico2?!', 'Basilico2?!')).EsitoBool).toBe(true)
  expect(await devices()).toEqual([['lost', 'gcm-4', null]])
  // The lost phone is still connected.
  await register()
  // The stored password state no longer matches that of this session, so findPresentUser gives
  // null. The record is updated, but stays without a user.
  expect(await devices()).toEqual([['lost', 'gcm-4', null]])
})

test('anybody writes into the diary, but not without end', async () => {
  const { phone } = await cloud.connect({ launcher })
  // The text is longer than an entry may be. The row below holds its first 4000 characters at
  // most.
  await Log.scriviLog(phone, 'Card', 'x'.repeat(10_000))
  const { rows } = await cloud.sql.query<object>(
    `select "Tipo"::int, "Oggetto", length("Descrizione") length from "LogTable"`,
  )
  expect(rows).toEqual([{ Tipo: 3, Oggetto: 'Card | vyk001 - Username:guest', length: 4000 }])
  // A new connection doesn't begin at zero.
  for (let i = 0; i < 12; i++) {
    // Twelve connections send 50 entries each. A limit counted per connection would start afresh
    // in each round.
    const other = (await cloud.connect({ launcher })).phone
    await Promise.all(Array.from({ length: 50 }, () => Log.scriviLog(other, 'Many', 'x'.repeat(4000))))
  }
  const written = (await cloud.sql.query('select from "LogTable"')).rowCount
  // Of 601 entries sent, more than 400 must arrive, but some of the last 600 must be dropped.
  expect(written).toBeGreaterThan(400)
  expect(written).toBeLessThan(600)
})

test('the log says once that the diary lacks entries', async () => {
  const { cloud: application } = await cloud.connect({ launcher })
  const logged: string[] = []
  application.logWriter = ({ message }) => void logged.push(message)
  const [session] = application.sessionMap.values()
  const tooLong = 'x'.repeat(3_000_000)
  for (let i = 0; i < 2; i++) await scriviLog(session!, vlTipoLog.App, 'Long', tooLong)
  expect(logged.filter((message) => message.includes('lacks entries'))).toHaveLength(1)
})

test('phones that wait for each other leave the database and their turn to others', async () => {
  const [other, ...phones] = await Promise.all([0, 1, 2, 3, 4].map(() => cloud.connect({ launcher })))
  const DeviceID = 'shared'
  // Holds the database lock for this id, so that the first registration gets stuck inside its
  // transaction.
  await cloud.sql.query('select pg_advisory_lock(hashtextextended($1, 0))', [`dispositivo ${DeviceID}`])
  const registered = phones.map(({ phone }) =>
    Utente.setDispositivoRemota(phone, { DeviceID, TokenNotifiche: '' }),
  )
  const waiting = async (): Promise<number | null> =>
    (
      await cloud.sql.query(
        `select from pg_stat_activity where datname = current_database() and wait_event = 'advisory'`,
      )
    ).rowCount
  // Without this wait, the count below could be taken before any registration has reached the
  // lock.
  await expect.poll(waiting).toBeGreaterThanOrEqual(1)
  // Turns are kept per id, so another id passes at once.
  expect(await Utente.setDispositivoRemota(other!.phone, { DeviceID: 'own', TokenNotifiche: '' })).toBe(true)
  // Counted while the lock is still held, since nobody waits after the release.
  const atLast = await waiting()
  await cloud.sql.query('select pg_advisory_unlock_all()')
  expect(await Promise.all(registered)).toEqual([true, true, true, true])
  // One of the four waits in the database. The other three queue in memory, before their
  // transactions begin.
  expect(atLast).toBe(1)
})

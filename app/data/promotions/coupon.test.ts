// Which coupons and rewards a customer sees.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { openAppCloud } from '../../../test/support/appCloud'
import type { AppCloud } from '../../../test/support/appCloud'
import { installTown } from '../../../test/support/borgochiaro'
import { signIn, TOWN_LAUNCHER as launcher } from '../../../test/support/customers'
import type { Session } from '../../../runtime'
import { startOfDay } from '../../library/dates'
import { Appl } from '../tenants/appl'
import { VCoupon } from './coupon'
import { VPremio } from './premio'

let cloud: AppCloud

// Both tests share this cloud and its database. The first rewrites rows of "Coupon" and the second
// rows of "Premio", so neither depends on what the other leaves behind.
beforeAll(async () => {
  cloud = await openAppCloud({ install: installTown })
})
afterAll(() => cloud.close())

test('everybody sees what is for all today, a customer also his own, and nobody the others', async () => {
  const { phone } = await signIn(cloud)
  const guest = (await cloud.connect({ launcher })).phone
  // Every coupon starts out visible, for everybody and well within its period, so that each change
  // below is the only reason for one to disappear.
  await cloud.sql.query(
    `update "Coupon" set "Visibile" = true, "IDUtente" = null, "ValiditaDal" = current_date - 9, "ValiditaAl" = current_date + 9`,
  )
  // The fixed order gives the numbers 0 to 4 a lasting meaning: the changes below and `seen` refer
  // to the same five coupons by their place in `rows`.
  const { rows } = await cloud.sql.query<{ Codice: string }>('select "Codice" from "Coupon" order by 1')
  const change = (index: number, set: string): Promise<unknown> =>
    cloud.sql.query(`update "Coupon" set ${set} where "Codice" = $1`, [rows[index]!.Codice])
  await change(0, `"Visibile" = false`)
  await change(1, `"ValiditaAl" = current_date - 2`)
  await change(2, `"IDUtente" = (select "Codice" from "Utente" where "Username" = 'ada')`)
  await change(3, `"IDUtente" = (select "Codice" from "Utente" where "Username" = 'gino')`)
  // It begins in the course of the day, and is offered from tomorrow on.
  await change(4, `"ValiditaDal" = '${startOfDay().add(1, 'minute').toISOString()}'`)
  // Answers which of the five changed coupons the session gets, by their place in `rows`. The keys
  // are put in lower case to compare them with those from SQL.
  const seen = async (session: Session): Promise<number[]> => {
    const coupons = [...(await VCoupon.getMyCoupon(session))]
    expect(coupons.every(({ NomeNegozio }) => NomeNegozio)).toBe(true)
    const codes = coupons.map(({ Codice }) => Codice!.toLowerCase())
    return [0, 1, 2, 3, 4].filter((index) => codes.includes(rows[index]!.Codice))
  }
  // Number 2 belongs to 'ada', who is signed in on `phone`. The guest gets none of the five.
  expect([await seen(guest), await seen(phone)]).toEqual([[], [2]])
  // The unchanged coupons must all arrive. Without this, an operation that answers nothing would
  // nearly pass.
  expect((await VCoupon.getMyCoupon(guest)).length).toBe(rows.length - 5)
  const all = Array.from(await VCoupon.getMyCoupon(phone), ({ Codice }) => Codice)
  // At most two after skipping one, which are places 1 and 2 of the whole list.
  const page = Array.from(await VCoupon.getMyCoupon(phone, 2, 1), ({ Codice }) => Codice)
  expect(page).toEqual(all.slice(1, 3))
  await expect(VCoupon.loadCollection(guest, {})).rejects.toThrow()
})

test('a reward can be chosen on each whole day of its period', async () => {
  const { phone } = await cloud.connect({ launcher })
  // `offered` filters by the key of `appAttiva`, so the session needs a town before it asks.
  phone.appAttiva = [...(await Appl.loadCollection(phone, {}))][0]!
  const midnight = startOfDay()
  // Resets all rewards to a wide period, moves one end of it to midnight plus `minutes`, and tells
  // whether any is still offered.
  const offered = async (column: string, minutes: number): Promise<boolean> => {
    const moment = midnight.clone().add(minutes, 'minutes').toISOString()
    await cloud.sql.query(
      `update "Premio" set "DataDa" = now() - interval '9 days', "DataA" = now() + interval '9 days'`,
    )
    await cloud.sql.query(`update "Premio" set "${column}" = $1`, [moment])
    return (await VPremio.offered(phone)).length > 0
  }
  // A start at 00:00 today counts, one at 00:01 waits for tomorrow.
  expect([await offered('DataDa', 0), await offered('DataDa', 1)]).toEqual([true, false])
  // An end at 00:00 today still covers the whole day. One minute earlier is yesterday, and the
  // reward is over.
  expect([await offered('DataA', 0), await offered('DataA', -1)]).toEqual([true, false])
})

// The checkout of a cart in the invented town.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { openAppCloud } from '../../../../test/support/appCloud'
import type { AppCloud } from '../../../../test/support/appCloud'
import { installTown } from '../../../../test/support/borgochiaro'
import { addLine, findProducts, signIn } from '../../../../test/support/customers'
import { DatiOrdine } from './datiOrdine'

/**
 * The tests share this one cloud, so what one of them writes to the coupons is still there for the
 * next.
 */
let cloud: AppCloud

beforeAll(async () => {
  cloud = await openAppCloud({ install: installTown })
})
afterAll(() => cloud.close())

test('a coupon counts from when it is applied, whatever is typed before and after', async () => {
  const { phone } = await signIn(cloud)
  const [product] = await findProducts(cloud)
  // The discount of 1 that the steps below expect comes from this `Valore`. Without a minimum, the
  // single line in the cart is enough.
  await cloud.sql.query(
    `update "Coupon" set "IDNegozio" = $1, "SpesaMinima" = 0, "Tipo" = 1, "Valore" = 1 where "CodeCoupon" = 'VENERDI'`,
    [product!.IDNegozio],
  )
  await addLine(phone, product!.Codice, { Quantita: 5 })
  const dati = new DatiOrdine(phone)
  // Runs a step, then reads the code in the field, the code that `scelte` would send, and the
  // discount.
  const seen = async (step: () => unknown): Promise<unknown[]> => {
    await step()
    return [dati.CodCoupon, dati.scelte.CodCoupon, dati.ImportoCoupon]
  }
  // Gives back a function, so that it can be a step for `seen` or be called directly. `setTotale`
  // sends the applied code, not this text.
  const type = (text: string) => () => {
    dati.CodCoupon = text
    return dati.setTotale()
  }
  // Nothing was applied, so '' was sent. The field differs from that and keeps even its leading
  // space.
  expect(await seen(type(' venerdi'))).toEqual([' venerdi', '', 0])
  expect(await seen(() => dati.applicaCoupon())).toEqual(['VENERDI', 'VENERDI', 1])
  // VENERDI was sent while the field says ALTRO, so the answer renews the discount and leaves the
  // field alone.
  expect(await seen(type('ALTRO'))).toEqual(['ALTRO', 'VENERDI', 1])
  // Now ALTRO itself is sent. It equals the field, so the empty code of the answer replaces both,
  // and the earlier coupon is gone.
  expect(await seen(() => dati.applicaCoupon())).toEqual(['', '', 0])
  // Capitals don't remove the accent: VENERDÌ is sent, and the answer brings the shop's own
  // VENERDI.
  await type('Venerdì')()
  expect(await seen(() => dati.applicaCoupon())).toEqual(['VENERDI', 'VENERDI', 1])
  // Not every shop writes its codes in capitals.
  await cloud.sql.query(`update "Coupon" set "CodeCoupon" = 'Venerdi' where "CodeCoupon" = 'VENERDI'`)
  await type('venerdi')()
  expect(await seen(() => dati.applicaCoupon())).toEqual(['Venerdi', 'Venerdi', 1])
  // The recalculation sends the shop's writing, no longer capitals, and has to find the coupon
  // again.
  expect(await seen(() => dati.setTotale())).toEqual(['Venerdi', 'Venerdi', 1])
})

test('a code that a shop has used before counts for the coupon that can be used now', async () => {
  const { phone } = await signIn(cloud)
  await addLine(phone, (await findProducts(cloud))[0]!.Codice)
  const dati = new DatiOrdine(phone)
  const discountOf = async (usable: number, ofThree = 'ANCORA'): Promise<number | null> => {
    // With `usable` 3 the coupon worth 3 is free and the one worth 4 is used. 0 leaves none free,
    // 4 leaves both. The list has the new codes too, so that later calls find the same coupons.
    await cloud.sql.query(
      `update "Coupon" set "CodeCoupon" = case "Valore" when 3 then $2 else 'ANCORA' end, "Usato" = "Valore" > $1
        where "CodeCoupon" in ('FINITO', 'PERADA', 'ANCORA', 'Ancora')`,
      [usable, ofThree],
    )
    dati.CodCoupon = 'ANCORA'
    await dati.applicaCoupon()
    return dati.ImportoCoupon
  }
  // One is worth three euro, the other four. When both can be used, nobody knows which one is meant.
  expect([await discountOf(0), await discountOf(3), await discountOf(4)]).toEqual([0, 3, 0])
  // Whoever takes it up again may write it in another way.
  expect([await discountOf(3, 'Ancora'), await discountOf(4, 'Ancora')]).toEqual([3, 4])
  // Nor does an earlier one hide what is missing for the present one.
  await cloud.sql.query(`update "Coupon" set "SpesaMinima" = 500 where "Valore" = 3`)
  for (const writing of ['ANCORA', 'Ancora']) {
    await discountOf(3, writing)
    // The refusal inside `discountOf` has emptied the field, and without a code `applicaCoupon`
    // would answer nothing.
    dati.CodCoupon = 'ANCORA'
    expect((await dati.applicaCoupon())?.Testo).toContain('500,00')
  }
  // When none can be used any more, he reads why.
  await discountOf(0)
  dati.CodCoupon = 'ANCORA'
  expect((await dati.applicaCoupon())?.Testo).toBe('Il coupon ANCORA è già stato utilizzato')
})

test('who still sees the field for coupons when his town has switched them off reads that his code isn’t valid', async () => {
  const { phone, cloudSession } = await signIn(cloud)
  await addLine(phone, (await findProducts(cloud))[0]!.Codice)
  cloudSession().appAttiva!.MdlCoupon = false
  const dati = new DatiOrdine(phone)
  dati.CodCoupon = 'VENERDI'
  expect(await dati.applicaCoupon()).toEqual({ EsitoBool: false, Testo: 'Coupon VENERDI non valido' })
})

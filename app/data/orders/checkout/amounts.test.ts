/*
 * Tests the figures of an order, the rules for coupons, points and shares, and the state that a
 * whole order takes from its parts. Most cases stand in tables with their expected results. In
 * addition, a thousand generated carts pass through `priceLine` and then `calculateAmounts`, and
 * the result is compared with the same sums done in BigInt, in thousandths of a euro. The tests
 * share one user, one moment, one tariff and a maker of coupons, and change none of them.
 */
import { expect, test } from 'vitest'
import { randomNumbers } from '../../../../test/support/randomNumbers'
import { toCents, toEuro } from '../../../library/money'
import { vlTipoCoupon, vlTipoConsegna } from '../../../valueLists/app'
import { checkCoupon } from '../../promotions/couponRules'
import type { CouponData } from '../../promotions/couponRules'
import { percentFor, shareOfShop } from '../payment/fees'
import { calculateAmounts, earnedPoints } from './amounts'
import { priceLine } from '../cart/cartLines'
import { stateOfWhole } from '../orderState'

const { Importo, Percentuale } = vlTipoCoupon
const user = '0a6c1b1e-8f5e-4b0e-9c55-6f2a1f0f7a11'
const now = new Date('2026-12-23T12:00Z')
/**
 * By default the coupon starts and ends at `now`, so the case that expects no refusal also shows
 * that both ends of the period count.
 */
const coupon = (others: Partial<CouponData>): CouponData => ({
  Usato: false,
  ValiditaDal: now,
  ValiditaAl: now,
  IDUtente: null,
  SpesaMinima: null,
  Tipo: Importo,
  Valore: 5,
  ...others,
})
/** Free from 20 euro on. */
const tariff = {
  kind: { CostoFisso: 0 },
  amountTiers: [
    { DaEuro: 0, AEuro: 19.99, Costo: 3 },
    { DaEuro: 20, AEuro: 500, Costo: 0 },
  ],
  distanceTiers: [],
}

// The first cart has 8 + 1613 + 379 = 2000 cents, just enough for free delivery. In the second, 20
// - 5 = 15 euro falls below that limit, so 3 is added. In the third the goods stop at 0 and only
// the delivery is left. In the last, 35% of 0.70 is 0.245, which becomes 0.25.
test.each([
  ['cents add up', [0.08, 16.13, 3.79], undefined, [20, 0, 0, 20]],
  ['a coupon lowers the amount that prices the delivery', [20], coupon({}), [20, 5, 3, 18]],
  ['it takes nothing off the delivery', [4], coupon({}), [4, 5, 3, 3]],
  ['a share is rounded half up', [0.7], coupon({ Tipo: Percentuale, Valore: 35 }), [0.7, 0.25, 3, 3.45]],
])('%s', (_, lines, used, expected) => {
  const { subTotal, discount, delivery, total } = calculateAmounts({
    lines: lines.map(toCents),
    coupon: used,
    tariff,
    metres: 0,
  })
  expect([subTotal, discount, delivery, total]).toEqual(expected.map(toCents))
})

test('1,000 carts cost what they cost on paper', () => {
  const next = randomNumbers(26)
  const upTo = (most: number): number => Math.floor(next() * (most + 1))
  // Rounds half up to cents and sets the point by text: 245n becomes 25, then '025', then '0.25'.
  const euro = (thousandths: bigint): string => {
    const cents = String((thousandths + 5n) / 10n).padStart(3, '0')
    return `${cents.slice(0, -2)}.${cents.slice(-2)}`
  }
  for (let cart = 0; cart < 1000; cart++) {
    // Cart 0 repeats the first case of the table above. The others have 1 to 9 lines at 1 to 4001
    // cents.
    const prices = cart === 0 ? [8, 1613, 379] : Array.from({ length: 1 + upTo(8) }, () => 1 + upTo(4000))
    const lines = prices.map((cents) => ({
      Prezzo: Number(`${Math.floor(cents / 100)}.${String(cents % 100).padStart(2, '0')}`),
      Quantita: cart === 0 ? 1 : 1 + upTo(11),
      Totale: 0,
    }))
    // Has to run before the amounts are calculated, because each `Totale` is still 0.
    for (const line of lines) priceLine(line)
    const Valore = upTo(100)
    const used = [undefined, coupon({ Valore }), coupon({ Tipo: Percentuale, Valore })][cart % 3]

    const goods = prices.reduce((sum, cents, i) => sum + BigInt(cents * lines[i]!.Quantita) * 10n, 0n)
    // The division may drop less than a thousandth, which can't change the rounding to cents
    // below.
    const share = cart % 3 === 2 ? (goods * BigInt(Valore)) / 100n : BigInt(Valore) * 1000n
    const discount = used ? ((share + 5n) / 10n) * 10n : 0n
    const left = goods > discount ? goods - discount : 0n
    const fee = left < 20_000n ? 3000n : 0n

    // The upper tier is widened because 9 lines of 12 pieces at 40.01 euro come to 4321.08, far
    // above the 500 of the shared tariff.
    const amounts = calculateAmounts({
      lines: lines.map(({ Totale }) => toCents(Totale)),
      coupon: used,
      tariff: { ...tariff, amountTiers: [tariff.amountTiers[0]!, { DaEuro: 20, AEuro: 99_999, Costo: 0 }] },
      metres: 0,
    })
    // The cart's number is on both sides, so a failure shows which cart it was.
    expect([
      cart,
      ...[amounts.subTotal, amounts.discount, amounts.delivery, amounts.total].map((cents) =>
        toEuro(cents).toFixed(2),
      ),
    ]).toEqual([cart, ...[goods, discount, fee, left + fee].map(euro)])
  }
})

test.each([
  [undefined, 'Coupon ABC non valido'],
  [{ Usato: true }, 'Il coupon ABC è già stato utilizzato'],
  [
    { ValiditaAl: new Date('2026-12-20T12:00Z'), ValiditaDal: new Date('2026-12-01T12:00Z') },
    'Il coupon ABC risulta essere scaduto: 01/12/2026 - 20/12/2026',
  ],
  [{ IDUtente: 'u2' }, 'Il Coupon ABC è valido per un altro utente'],
  [{ SpesaMinima: 20.01 }, 'Il coupon non può essere applicato.<BR>Spesa minima: 20,01€'],
  [{ IDUtente: user.toUpperCase(), SpesaMinima: 20 }, ''],
])('a coupon with %o: %s', (values, Testo) => {
  // With goods of 2000 cents, a minimum of 20.01 is refused and one of 20 is accepted.
  const use = { code: 'ABC', user, subTotal: 2000, now }
  expect(checkCoupon(values && coupon(values), use)).toEqual({ EsitoBool: Testo === '', Testo })
})

test('points, and the shares of app and shop, are whole', () => {
  expect([4790, 999].map((cents) => earnedPoints(cents, 10))).toEqual([4, 0])
  // 7.5% of 2550 is 191.25, which leaves 2358.75 and so 2359 for the shop.
  expect(shareOfShop(2550, 7.5)).toBe(2359)
  const app = { Commissione: true, PercDelivery: 10, PercTakeAway: 5, PercPrenotazione: null }
  const [own, none] = [{ Commissione: true }, { Commissione: false }]
  expect(percentFor(app, none, vlTipoConsegna.Asporto, null)).toBe(5)
  expect(percentFor(app, own, vlTipoConsegna.Asporto, { PercCommissione: 8 })).toBe(8)
  expect(percentFor({ ...app, Commissione: false }, own, 1, { PercCommissione: 8 })).toBe(0)
})

test.each([
  ['L', 'N', 'LN', 'L'],
  ['L', 'S', 'LS', 'S'],
  // The shop had tapped too far.
  ['L', 'S', 'L', 'L'],
  ['S', 'L', 'SL', 'L'],
  ['S', 'L', 'SS', 'S'],
  ['C', 'S', 'CS', 'S'],
  ['C', 'S', 'CC', 'C'],
  ['N', 'L', 'NL', 'N'],
  ['E', 'L', 'EL', 'L'],
  ['A', 'P', 'A', 'A'],
])(
  'a part that comes to %s in an order at %s with parts %s makes it %s',
  (cambiato, attuale, parti, stato) => {
    // Each letter in the third column is the state of one part.
    expect(stateOfWhole(cambiato, attuale, parti.split(''))).toBe(stato)
  },
)

/*
 * Checks the money and state rules of orders as plain functions, with no session or database.
 * Totals, coupon checks, points, commission and the state of a whole order each get a table or a
 * few direct calls. The tables give prices in euro, and toCents turns them into the cents that the
 * functions work in. The cases share one coupon builder and one tariff, and none of them changes
 * either.
 */
import { expect, test } from 'vitest'
import { toCents } from '../../library/money'
import { vlTipoCoupon, vlTipoConsegna } from '../../valueLists/app'
import { controllaCoupon } from '../promotions/regoleCoupon'
import type { DatiCoupon } from '../promotions/regoleCoupon'
import { percentuale, quotaDelNegozio } from './commissione'
import { calcolaImporti, puntiGuadagnati } from './importi'
import { statoDelTotale } from './statoOrdine'

const { Importo, Percentuale } = vlTipoCoupon
const user = '0a6c1b1e-8f5e-4b0e-9c55-6f2a1f0f7a11'
const now = new Date('2026-12-23T12:00Z')
/**
 * Valid from now until now, so the accepted case below also proves that both limits count as
 * valid. Each case overrides only the fields it is about.
 */
const coupon = (others: Partial<DatiCoupon>): DatiCoupon => ({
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
const tariffa = {
  tipo: { CostoFisso: 0 },
  scaglioni: [
    { DaEuro: 0, AEuro: 19.99, Costo: 3 },
    { DaEuro: 20, AEuro: 500, Costo: 0 },
  ],
  scaglioniDistanza: [],
}

// Expected are goods, coupon, delivery and total. In the second case 20 - 5 leaves 15, which falls
// below the free tier, so delivery costs 3. In the third the coupon still reports 5, though only 4
// can come off. In the last, 35% of 70 cents is 24.5, rounded to 25.
test.each([
  ['cents add up', [0.08, 16.13, 3.79], undefined, [20, 0, 0, 20]],
  ['a coupon lowers the amount that prices the delivery', [20], coupon({}), [20, 5, 3, 18]],
  ['it takes nothing off the delivery', [4], coupon({}), [4, 5, 3, 3]],
  ['a share is rounded half up', [0.7], coupon({ Tipo: Percentuale, Valore: 35 }), [0.7, 0.25, 3, 3.45]],
])('%s', (_, righe, used, expected) => {
  const { subTotale, sconto, consegna, totale } = calcolaImporti({
    righe: righe.map(toCents),
    coupon: used,
    tariffa,
    metri: 0,
  })
  expect([subTotale, sconto, consegna, totale]).toEqual(expected.map(toCents))
})

// The goods come to 2000 cents: a minimum of 20.01 euro refuses them, one of exactly 20 passes.
// The user's key matches in capitals too.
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
  const uso = { codice: 'ABC', utente: user, subTotale: 2000, now }
  expect(controllaCoupon(values && coupon(values), uso)).toEqual({ EsitoBool: Testo === '', Testo })
})

test('points, and the shares of app and shop, are whole', () => {
  // 4790 / 1000 is 4.79, which gives 4 points; 999 stays below the first one.
  expect([4790, 999].map((cents) => puntiGuadagnati(cents, 10))).toEqual([4, 0])
  // 7.5% of 2550 is 191.25, so the shop keeps 2359 whole cents.
  expect(quotaDelNegozio(2550, 7.5)).toBe(2359)
  const app = { Commissione: true, PercDelivery: 10, PercTakeAway: 5, PercPrenotazione: null }
  const [own, none] = [{ Commissione: true }, { Commissione: false }]
  expect(percentuale(app, none, vlTipoConsegna.Asporto, null)).toBe(5)
  expect(percentuale(app, own, vlTipoConsegna.Asporto, { PercCommissione: 8 })).toBe(8)
  // With the app's own Commissione off, the shop's 8 no longer matters.
  expect(percentuale({ ...app, Commissione: false }, own, 1, { PercCommissione: 8 })).toBe(0)
})

// Each letter of the third column is the state of one part, the changed one included. C reaches
// the order only once both parts have it, while N does so at once.
test.each([
  ['L', 'N', 'LN', 'L'],
  ['L', 'S', 'LS', 'S'],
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
    expect(statoDelTotale(cambiato, attuale, parti.split(''))).toBe(stato)
  },
)

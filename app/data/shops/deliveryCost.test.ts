/*
 * Checks the arithmetic of delivery costs and the Italian texts derived from a tariff. Tables of
 * cases pass short tuples to one helper, which builds the tariff that the tested functions take.
 * Orders are given in cents but tariffs in euro, so the tests convert at the edges. Many rows
 * exist for amounts and distances at a bound, in an overlap or outside all tiers.
 */
import { expect, test } from 'vitest'
import { toCents, toEuro } from '../../library/money'
import { checkValori, freeDelivery, deliveryCost, lowestCost } from './deliveryCost'
import type { AmountTier, DistanceTier, Tariff } from './deliveryCost'

type Tier = readonly [from: number, to: number, cost: number]

/**
 * The same three positions serve both lists, but the bounds are euro in the first and metres in
 * the second. A list left out means a tariff without such tiers, which adds nothing to the cost.
 */
function tariffa(byAmount: readonly Tier[], byDistance: readonly Tier[] = [], CostoFisso = 0): Tariff {
  return {
    kind: { CostoFisso },
    amountTiers: byAmount.map(([DaEuro, AEuro, Costo]): AmountTier => ({ DaEuro, AEuro, Costo })),
    distanceTiers: byDistance.map(([DaMetri, AMetri, Costo]): DistanceTier => ({
      DaMetri,
      AMetri,
      Costo,
    })),
  }
}

/**
 * The step from 19.99 to 20 leaves no gap, since amounts are compared in whole cents: 1999, then
 * 2000. An order of 600 fits no tier, so the cheapest of them all counts, which is 0.
 */
const AMOUNTS: Tier[] = [
  [0, 19.99, 5],
  [20, 49.99, 3],
  [50, 500, 0],
]
/**
 * At 8000 metres no tier fits, and the dearest of all counts, here 2.
 */
const DISTANCES: Tier[] = [
  [0, 2000, 0],
  [2000.01, 5000, 2],
]

// Overlaps are resolved in opposite ways: 25 euro fits tiers of 4 and 2 and pays 2, while 2500
// metres fits tiers of 1 and 3 and pays 3. NaN fails every comparison, so an unknown distance
// costs as much as one beyond all tiers. With `kind` null the fixed cost of 9 is gone too.
test.each([
  ['within the first tier', 10, 0, tariffa(AMOUNTS), 5],
  ['at a lower bound', 20, 0, tariffa(AMOUNTS), 3],
  ['at an upper bound', 49.99, 0, tariffa(AMOUNTS), 3],
  ['above all tiers', 600, 0, tariffa(AMOUNTS), 0],
  ['with a fixed part', 10, 0, tariffa(AMOUNTS, [], 1.5), 6.5],
  ['without tiers', 10, 0, tariffa([], [], 2.2), 2.2],
  ['close by', 10, 1500, tariffa([], DISTANCES), 0],
  ['further off', 10, 3000, tariffa([], DISTANCES), 2],
  ['beyond all distances', 10, 8000, tariffa([], DISTANCES), 2],
  ['nobody knows where', 10, NaN, tariffa([], DISTANCES), 2],
  [
    'in the cheaper of two amounts',
    25,
    0,
    tariffa([
      [0, 30, 4],
      [20, 50, 2],
    ]),
    2,
  ],
  [
    'in the dearer of two distances',
    9,
    2500,
    tariffa(
      [],
      [
        [0, 3000, 1],
        [2000, 6000, 3],
      ],
    ),
    3,
  ],
  ['of a kind that is gone', 10, 0, { ...tariffa([], [], 9), kind: null }, 0],
] as const)('a delivery %s', (_name, euro, metri, tariff, cost) => {
  expect(toEuro(deliveryCost({ price: toCents(euro), metres: metri }, tariff))).toBe(cost)
})

// The cents are 8 + 1613 + 379 = 2000, exactly the lower bound of the second tier, so the cost is
// 300. One cent less would fall into the first tier and cost 500.
test('an order that adds up to 20 euro pays what 20 euro pay', () => {
  const importo = [0.08, 16.13, 3.79].map(toCents).reduce((sum, cents) => sum + cents)
  expect(deliveryCost({ price: importo, metres: 0 }, tariffa(AMOUNTS))).toBe(300)
})

// "da" appears as soon as there are amount tiers, even a single one, or when the costs of the
// distance tiers differ. The flag needs every cost to be zero, so tiers of 3.5 and 0 give "da €
// 0,00" and still false. In the last row 10 + 20 + 123400 cents make 1.234,30.
test.each([
  [tariffa([]), '€ 0,00', true],
  [tariffa([], [], 2.5), '€ 2,50', false],
  [
    tariffa(
      [
        [0, 9, 5],
        [10, 99, 3],
      ],
      [],
      0.5,
    ),
    'da € 3,50',
    false,
  ],
  [
    tariffa(
      [],
      [
        [0, 9, 4],
        [10, 99, 1],
      ],
    ),
    'da € 1,00',
    false,
  ],
  [tariffa([[0, 9, 0]], [[0, 9, 0]]), 'da € 0,00', true],
  [
    tariffa([
      [0, 9, 3.5],
      [10, 99, 0],
    ]),
    'da € 0,00',
    false,
  ],
  // Their sum isn't exact in euro.
  [tariffa([[0, 9, 0.1]], [[0, 9, 0.2]], 1234), 'da € 1.234,30', false],
])('the least cost %#', (tariff, TxtCostoMinimo, ConsegnaGratuita) => {
  expect(lowestCost(tariff)).toEqual({ TxtCostoMinimo, ConsegnaGratuita })
})

/**
 * The text names the lower bound of a free amount tier, 50, but the upper bound of a free distance
 * tier, 2500 metres shown as 2,50 km.
 */
const FREE_AMOUNT: Tier = [50, 500, 0]
const FREE_WAY: Tier = [0, 2500, 0]
const DEAR: Tier = [0, 9, 1]
const FROM_AMOUNT = 'Consegna gratuita per ordini da € <b>50,00</b>'
const WITHIN = 'distanza inferiore a <b>2,50</b> km'

// When there are distance tiers, they alone decide the flag. So a free amount with a dear distance
// gives false but keeps its text, and a dear amount with a free distance gives true.
test.each([
  [[], [], true, ''],
  [[], [FREE_WAY], true, `Consegna gratuita con ${WITHIN}`],
  [[], [DEAR], false, ''],
  [[FREE_AMOUNT], [], true, FROM_AMOUNT],
  [[DEAR, FREE_AMOUNT], [DEAR, FREE_WAY], true, `${FROM_AMOUNT} e ${WITHIN}`],
  [[FREE_AMOUNT], [DEAR], false, FROM_AMOUNT],
  [[DEAR], [], false, ''],
  [[DEAR], [FREE_WAY], true, `Consegna gratuita con ${WITHIN}`],
  [[DEAR], [DEAR], false, ''],
] as const)('free delivery %#', (amounts, distances, EsitoBool, Testo) => {
  expect(freeDelivery(tariffa(amounts, distances))).toEqual({ EsitoBool, Testo })
  // A single cent of fixed cost rules out free delivery, whatever the tiers say, and leaves the
  // text empty.
  expect(freeDelivery(tariffa(amounts, distances, 0.01))).toEqual({ EsitoBool: false, Testo: '' })
})

test('a tier begins above zero and ends above its beginning', () => {
  const bounds = [
    [0, 20],
    [10, 10],
    [10, 20],
    [20, 10],
    [5, null],
  ] as const
  // A lower bound of 0 is refused like a missing one, and equal bounds are refused because the
  // comparison is strict.
  expect(bounds.map(([from, to]) => checkValori(from, to))).toEqual([false, false, true, false, false])
})

// Times are those of the town, whatever zone the test runs in.

import { expect, test } from 'vitest'
import { inTown } from '../../library/dates'
import { openingAt, currentClosure } from './opening'
import type { ClosedPeriod, ProductCounts } from './opening'
import { deliversNow, bandsOfDay, orderableBands, nextBand } from './timeBands'
import type { ServedBand } from './timeBands'

/**
 * Weekdays are numbered from 0 for Sunday, as in `Giorno`.
 */
const [SUNDAY, MONDAY, THURSDAY, SATURDAY] = [0, 1, 4, 6] as const

/**
 * Just the clock time of both dates matters. The day in 1970 is arbitrary, and `Giorno` says on
 * which weekday the band recurs.
 */
function fascia(Giorno: number, from: string, to = '23:00'): ServedBand {
  const [Dalle, Alle] = [from, to].map((time) => inTown(`1970-01-01 ${time}`).toDate())
  return { Giorno, Dalle: Dalle!, Alle: Alle! }
}

/**
 * Keeps the order of the bands, so the expectations also prove sorting: `bands` lists 19:00 before
 * 12:30, the results the other way round.
 */
const starts = (fasce: readonly ServedBand[]): string[] =>
  fasce.map(({ Dalle }) => inTown(Dalle!).format('HH:mm'))

/**
 * Both dates are the midnight at which a day begins in the town, yet the closure has to cover the
 * whole of its last day.
 */
function chiusura(from: string, to: string, Attivo = true): ClosedPeriod {
  return { DataDal: inTown(from).toDate(), DataAl: inTown(to).toDate(), Attivo }
}

// 6 May 2024 was a Monday.
const bands = [fascia(MONDAY, '19:00'), fascia(MONDAY, '12:30', '14:00'), fascia(THURSDAY, '18:30')]

// The same moment, Monday at 12:30, drops the early band for that day but keeps it for the Monday
// after. A day already past has no bands left. Delivery itself excludes both ends: it is off at
// 12:30, on at 12:31 and off again at 14:00.
test('a band that begins this minute has begun, and counts again next week', () => {
  expect(starts(bandsOfDay(bands, MONDAY, '2024-05-06 12:30'))).toEqual(['19:00'])
  expect(starts(bandsOfDay(bands, MONDAY, '2024-05-06 12:29'))).toEqual(['12:30', '19:00'])
  expect(starts(orderableBands(bands, '2024-05-06', '2024-05-06 12:30'))).toEqual(['19:00'])
  expect(starts(orderableBands(bands, '2024-05-13', '2024-05-06 12:30'))).toEqual(['12:30', '19:00'])
  expect(orderableBands(bands, '2024-05-06', '2024-05-07 08:00')).toEqual([])
  expect(bandsOfDay(bands, SUNDAY)).toEqual([])
  const isDelivering = ['12:30', '12:31', '14:00'].map((time) => deliversNow(bands, `2024-05-06 ${time}`))
  expect(isDelivering).toEqual([false, true, false])
})

test('the next band lies within seven days', () => {
  const next = (now: string): string | undefined =>
    nextBand([fascia(MONDAY, '12:00')], now)?.date.format('DD/MM')
  // On Tuesday the next Monday is six days off and is found. On Monday at 12:00 the band has just
  // begun, and its return is a full seven days away, which is too far.
  expect([next('2024-05-06 11:00'), next('2024-05-07 11:00'), next('2024-05-06 12:00')]).toEqual([
    '06/05',
    '13/05',
    undefined,
  ])
  // The night in which clocks change has 23 hours.
  expect(nextBand([fascia(SUNDAY, '12:00')], '2024-03-30 23:30')?.date.format('DD/MM HH')).toBe('31/03 00')
})

test('a closure holds on its last day, by the clock of the town', () => {
  // The inactive closure must not count, though it covers 3 May. The town is two hours ahead of
  // UTC in May, so 21:59Z on 3 May is 23:59 there and still open, while 22:01Z is already 4 May
  // and closed. The active closure ends the same way, after 23:59 on 5 May.
  const weekend = [chiusura('2024-05-01', '2024-05-04', false), chiusura('2024-05-04', '2024-05-05')]
  const isClosed = (moment: string): boolean => currentClosure(weekend, new Date(moment)) !== undefined
  expect(
    ['2024-05-03T21:59:00Z', '2024-05-03T22:01:00Z', '2024-05-05T21:59:00Z', '2024-05-05T22:01:00Z'].map(
      isClosed,
    ),
  ).toEqual([false, true, true, false])
})

/**
 * Of five products one is for reservation and four aren't, and two are sold by enquiry. Each of
 * the last three cases below changes one count to get another label.
 */
const GOODS: ProductCounts = { nProd: 5, nProdPren: 1, nProdNonPren: 4, nProdWhatsapp: 2 }
const ALL = { MdlChiusura: true, MdlOrarioPreordina: true }

// On Monday at 18:00 the band of 19:00 is still to come, so the shop delivers today. At 20:00 both
// Monday bands have begun, and Thursday is next. On Sunday the next band is tomorrow's, hence
// "domani" instead of a weekday.
test.each([
  ['today', GOODS, '2024-05-06 18:00', 'Preordina per le <b>19:00</b> ', true],
  ['tomorrow', GOODS, '2024-05-05 18:00', 'Preordina per le <b>12:30</b> di domani', false],
  ['on a weekday', GOODS, '2024-05-06 20:00', 'Preordina per le <b>18:30</b> di Giovedì', false],
  ['nothing to sell', { ...GOODS, nProd: 0 }, '2024-05-06 18:00', 'SCOPRI ORA', true],
  ['only reservations', { ...GOODS, nProdNonPren: 0 }, '2024-05-06 18:00', 'PRENOTA', true],
  ['only enquiries', { ...GOODS, nProdWhatsapp: 5 }, '2024-05-06 18:00', 'Chatta su Whatsapp', true],
])('a shop that delivers: %s', (_name, products, now, MsgApertura, ConsegnaOggi) => {
  expect(openingAt(ALL, now)({ closures: [], bands, products })).toEqual({
    Chiuso: false,
    ConsegnaOggi,
    MsgApertura,
  })
})

// Tomorrow has to wrap from weekday 6 to 0. On Saturday at 10:00 the band of 09:00 has begun, so
// Sunday's is next. On Sunday at 13:00 it is Saturday's, six days ahead and therefore named.
test('a Saturday’s tomorrow is Sunday; weekdays are named in the reader’s language', () => {
  const shop = { closures: [], bands: [fascia(SUNDAY, '12:00'), fascia(SATURDAY, '09:00')], products: GOODS }
  expect(openingAt(ALL, '2024-05-04 10:00')(shop).MsgApertura).toMatch(/di domani$/)
  expect(openingAt(ALL, '2024-05-05 13:00', { language: 'en' })(shop).MsgApertura).toMatch(/di Saturday$/)
})

test('closures and labels are modules of the tenant', () => {
  const shop = { closures: [chiusura('2024-05-06', '2024-05-06')], bands, products: GOODS }
  const now = '2024-05-06 18:00'
  expect(openingAt(ALL, now)(shop)).toEqual({ Chiuso: true, ConsegnaOggi: false, MsgApertura: 'CHIUSO' })
  expect(openingAt({ ...ALL, MdlChiusura: null }, now)(shop).Chiuso).toBe(false)
  // On the Sunday before, the shop isn't closed yet, but Monday's bands fall within the closure.
  // The label skips them and goes on to Thursday.
  expect(openingAt(ALL, '2024-05-05 18:00')(shop).MsgApertura).toBe(
    'Preordina per le <b>18:30</b> di Giovedì',
  )
  // Without the module for labels there is no MsgApertura, and ConsegnaOggi is false although a
  // band begins at 19:00.
  expect(openingAt({ MdlChiusura: false, MdlOrarioPreordina: false }, now)(shop)).toEqual({
    Chiuso: false,
    ConsegnaOggi: false,
  })
  // With goods to order but no bands the label is empty text, not missing.
  expect(openingAt({ ...ALL, MdlChiusura: false }, now)({ ...shop, bands: [] }).MsgApertura).toBe('')
})

// What phones hear of fees, opening hours and zones, against the same questions asked of the database by hand: in whole
// cents, and by the clock of the town.

import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { openAppCloud } from '../../../test/support/appCloud'
import type { AppCloud } from '../../../test/support/appCloud'
import { addLine, signIn, TOWN_LAUNCHER as launcher } from '../../../test/support/customers'
import { CUSTOMER, installRandomShops } from '../../../test/support/randomShops'
import { toCents } from '../../library/money'
import { Ordine } from '../orders/ordine'
import { readOrderChoices } from '../orders/checkout/orderRequest'
import { Appl } from '../tenants/appl'
import { currentClosure } from './opening'
import { Negozio } from './negozio'
import { isInZone } from './zones'

/**
 * Sets how many shops are installed, and the fee test also expects exactly this many rows. A
 * larger SHOPS in the environment makes a longer run.
 */
const SHOPS = Number(process.env.SHOPS ?? 50)
/**
 * Read once at load, before a test overwrites TZ, so that the zone of the process can be put back.
 * It is undefined when TZ was not set.
 */
const ZONE = process.env.TZ
let cloud: AppCloud

beforeAll(async () => {
  cloud = await openAppCloud({ install: (url) => installRandomShops(url, SHOPS) })
})
afterAll(() => cloud.close())

/**
 * The expected fee, worked out without the app's code: the fixed cost, plus one amount tier, plus
 * one distance tier, each part in whole cents. Where several tiers match, the cheapest amount tier
 * and the dearest distance tier count. Where none matches, the same choice is made among all tiers
 * of that kind of delivery, and without tiers the part is 0. Metres come from the latitudes alone,
 * 111.19493 for a thousandth of a degree: a shop 0.002 degrees north of the customer is
 * floor(222.38986) = 222 metres away.
 */
const FEES = `
  select n."Nome", p."Codice" product, k."Codice" kind, round(k."CostoFisso" * 100)::int + round(100 *
      (coalesce((select min("Costo") from "Scaglione" t where t."IDNegozioTipoConsegna" = k."Codice" and p."Prezzo" between "DaEuro" and "AEuro"),
                (select min("Costo") from "Scaglione" t where t."IDNegozioTipoConsegna" = k."Codice"), 0)
     + coalesce((select max("Costo") from "ScaglioneDistanza" t where t."IDNegozioTipoConsegna" = k."Codice" and metres between "DaMetri" and "AMetri"),
                (select max("Costo") from "ScaglioneDistanza" t where t."IDNegozioTipoConsegna" = k."Codice"), 0)))::int cents
    from "Negozio" n join "Prodotto" p on p."IDNegozio" = n."Codice" join "NegozioTipoConsegna" k on k."IDNegozio" = n."Codice",
         lateral (select floor(round((n."Latitudine" - $1) * 1000) * 111.19493) metres) way
   where n."Nome" like 'Random %' order by 1`

test('deliveries cost what their tiers say', async () => {
  // A shop takes no products into carts while it is closed. By then all are open again.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2028-06-01T10:00:00Z') })
  // Runs after a failure too, so the tests that follow don't inherit the year 2028.
  onTestFinished(() => void vi.useRealTimers())
  const { phone } = await signIn(cloud)
  const { rows } = await cloud.sql.query<{ Nome: string; product: string; kind: string; cents: number }>(
    FEES,
    [CUSTOMER.lat],
  )
  // Copies of the rows in the same order, with the cents replaced by what the app asks. A
  // difference then shows up beside the shop's name and kind of delivery.
  const asked: typeof rows = []
  for (const row of rows) {
    const line = await addLine(phone, row.product)
    const scelte = readOrderChoices({
      IDNegozioTipoConsegna: row.kind,
      Latitudine: CUSTOMER.lat,
      Longitudine: CUSTOMER.lng,
    })
    asked.push({ ...row, cents: toCents((await Ordine.calcolaTotali(phone, scelte)).CostoConsegna) })
    // The cart is emptied before the next product. A line left in it would be priced along with
    // that product and could lift the order into another tier.
    line.deleted = true
    await line.save()
  }
  // Checked first, because two empty lists would pass the comparison below.
  expect(rows).toHaveLength(SHOPS)
  expect(asked).toEqual(rows)
})

/**
 * `day` is a piece of SQL and not a value, and the query around it must call the shop `n`. Both
 * end days count as closed. A closure without one of its dates matches no day.
 */
const closedOn = (day: string): string =>
  `exists(select from "ChiusuraNegozio" c where c."IDNegozio" = n."Codice" and c."Attivo" and ${day} between "DataDal" and "DataAl")`
/**
 * Finds for each shop whether it is closed at the moment $1, and its next band within today and
 * the six days after. The moment becomes wall time in Rome first: 23:00 UTC on 22 December is
 * already midnight of the 23rd. Seconds are cut off and the comparison is strict, so a band that
 * starts in the current minute has begun. Closed days are skipped before the earliest band is
 * taken. The left join keeps shops without such a band, with null days.
 */
const STATES = `
  select upper(n."Codice"::text) code, ${closedOn('today')} closed,
      days, extract(dow from today + days)::int weekday, to_char(start, 'HH24:MI') start
    from "Negozio" n
    join (select $1::timestamptz at time zone 'Europe/Rome' as moment) clock on true
    join lateral (select moment::date as today, date_trunc('minute', moment)::time as clock_time) town on true
    left join lateral (
      select days, f."Dalle" start from generate_series(0, 6) days
        join "OrarioConsegnaNegozio" o on o."IDNegozio" = n."Codice" and o."Giorno" = extract(dow from today + days)
        join "FasciaOraria" f on f."Codice" = o."IDFasciaOraria" and f."Attivo"
       where (days > 0 or f."Dalle" > clock_time) and not ${closedOn('today + days')} order by 1, 2 limit 1) next on true
   where n."Nome" like 'Random %' order by 1`
/**
 * Indexed by the weekday number of Postgres, where Sunday is 0. The names are Italian although the
 * phone below is set to English.
 */
const WEEKDAYS = ['Domenica', 'Lunedì', 'Martedì', 'Mercoledì', 'Giovedì', 'Venerdì', 'Sabato']

/** Around midnight of the town, of New York and of Greenwich, and where the clocks change. */
const MOMENTS = [
  '2026-12-22T22:59:59Z',
  '2026-12-22T23:00:00Z',
  '2026-12-23T00:30:00Z',
  '2026-12-24T04:59:00Z',
  '2026-12-24T17:30:00Z',
  '2027-03-28T00:59:00Z',
  '2027-03-28T01:00:00Z',
  '2027-03-28T22:00:00Z',
]

test.each(['UTC', 'America/New_York'])(
  'shops are open by the clock of the town, wherever phone and server stand: %s',
  async (zone) => {
    // Node applies the new zone to dates from here on. It stands for the server, while the phone
    // gets its own zone below.
    process.env.TZ = zone
    onTestFinished(() => {
      vi.useRealTimers()
      // Assigning undefined would store the text 'undefined' as the zone, so a variable that was
      // unset has to be deleted.
      if (ZONE === undefined) delete process.env.TZ
      else process.env.TZ = ZONE
    })
    const { phone } = await cloud.connect({ launcher })
    const shops = [...(await Negozio.loadCollection(phone, { Attivo: true }))]
    phone.device.setProp({ timeZone: 'America/New_York', language: 'en-US' })
    for (const moment of MOMENTS) {
      // Only Date is replaced, so real timers go on running while the test waits for the database.
      // Each pass moves the clock to its own moment.
      vi.useFakeTimers({ toFake: ['Date'], now: new Date(moment) })
      // The database doesn't see the faked clock, so it gets the moment as a parameter.
      const { rows } = await cloud.sql.query<{
        code: string
        closed: boolean
        days: number | null
        weekday: number
        start: string
      }>(STATES, [moment])
      // Looked up by code, because the list may have another order than the rows.
      const listed = new Map(Array.from(await Appl.elencoNegozi(phone, {}), (shop) => [shop.Codice, shop]))
      const expected = rows.map(({ code, closed, days, weekday, start }) => {
        // Today leaves this empty, and the blank before it stays: at 18:30 a band from 19:00 gives
        // 'Preordina per le <b>19:00</b> ' with a blank at the end. One day ahead gives 'di
        // domani', and later days give the weekday.
        const day = days === 0 ? '' : `di ${days === 1 ? 'domani' : WEEKDAYS[weekday]}`
        const label = days === null ? '' : `Preordina per le <b>${start}</b> ${day}`
        return [code, closed, !closed && days === 0, closed ? 'CHIUSO' : label]
      })
      expect(
        rows.map(({ code }) => {
          const { Chiuso, ConsegnaOggi, MsgApertura } = listed.get(code)!
          return [code, Chiuso, ConsegnaOggi, MsgApertura]
        }),
        moment,
      ).toEqual(expected)
      for (const { code, closed } of rows.slice(0, 10)) {
        const { collChiusureAttive } = shops.find(({ Codice }) => Codice === code)!
        // The shop objects are shared by all moments, so the closures are asked for again at each
        // one.
        const closures = [...(await collChiusureAttive.load({ reload: true }))]
        // Called without a time, so it takes the faked clock.
        expect(currentClosure(closures) !== undefined, `${code} ${moment}`).toBe(closed)
      }
    }
  },
)

test('customers choose among the bands of the day, today among those that have not begun', async () => {
  const { phone } = await cloud.connect({ launcher })
  // Days 4 and 5 are Thursday and Friday. A band from 18:30 itself is missing from today's list,
  // because it begins in the current minute. A shop without a matching band gets null instead of
  // an empty array, hence the fallback in the comparison.
  const { rows } = await cloud.sql.query<{ code: string; today: string[]; tomorrow: string[] }>(`
    select n."Codice" code,
           array_agg(to_char("Dalle", 'HH24:MI') order by "Dalle") filter (where "Giorno" = 4 and "Dalle" > '18:30') today,
           array_agg(to_char("Dalle", 'HH24:MI') order by "Dalle") filter (where "Giorno" = 5 and f."Attivo") tomorrow
      from "Negozio" n left join "OrarioConsegnaNegozio" o on o."IDNegozio" = n."Codice"
      left join "FasciaOraria" f on f."Codice" = o."IDFasciaOraria" and f."Attivo"
     where n."Nome" like 'Random %' group by 1`)
  // A Thursday, half past six in the evening.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-24T17:30:00Z') })
  onTestFinished(() => void vi.useRealTimers())
  for (const { code, today, tomorrow } of rows)
    for (const [day, isToday, expected] of [
      [4, true, today],
      [5, false, tomorrow],
    ] as const) {
      const bands = await Negozio.getCollFasceOrarie(phone, code, day, isToday)
      expect(Array.from(bands, ({ Descrizione }) => Descrizione)).toEqual(expected ?? [])
    }
})

test('a shop delivers within its zone, whose northern and eastern borders belong to the next one', async () => {
  const { phone } = await cloud.connect({ launcher })
  const shops = [...(await Negozio.loadCollection(phone, { Attivo: true }))].filter(({ Nome }) =>
    Nome?.startsWith('Random'),
  )
  for (const shop of shops) {
    const zones = [...(await shop.collZoneConsegna.load())]
    // The outline has one corner on each line, latitude before longitude. The first corner is the
    // south-western one and the third the north-eastern one, which is enough to know a rectangle.
    const corners = zones[0]!.FileXml!.split('\n').map((corner) => corner.split(',').map(Number))
    const [south, west] = corners[0]!
    const [north, east] = corners[2]!
    // Nine points: the four corners, and the customer's own coordinates combined with each border
    // and with each other. Of the corners only the south-western one is inside. The north-western
    // one fails because north < north is false.
    for (const Latitudine of [south!, north!, CUSTOMER.lat])
      for (const Longitudine of [west!, east!, CUSTOMER.lng]) {
        const isInside =
          south! <= Latitudine && Latitudine < north! && west! <= Longitudine && Longitudine < east!
        expect(
          isInZone(zones, { Latitudine, Longitudine }),
          `${Latitudine} ${Longitudine} in ${zones[0]!.FileXml}`,
        ).toBe(isInside)
      }
  }
})

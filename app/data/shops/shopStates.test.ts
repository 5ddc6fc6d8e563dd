// The opening state of all shops of a list in one answer.

import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { openAppCloud } from '../../../test/support/appCloud'
import type { AppCloud } from '../../../test/support/appCloud'
import { installTown } from '../../../test/support/borgochiaro'
import { TOWN_LAUNCHER as launcher } from '../../../test/support/customers'
import { inTown } from '../../library/dates'
import { Appl } from '../tenants/appl'
import { Negozio } from './negozio'

/**
 * Opened once for both tests, so the rows that the first one changes aren't reset before the
 * second.
 */
let cloud: AppCloud

beforeAll(async () => {
  cloud = await openAppCloud({ install: installTown })
})
afterAll(() => cloud.close())
// No shop opens or closes between two answers that are compared.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }))
// Only Date was faked, so timers kept running and calls to the cloud could finish.
afterEach(() => void vi.useRealTimers())

test('shops of a list say how they deliver and when, and one alone says the same', async () => {
  const { phone } = await cloud.connect({ launcher })
  const shops = await Appl.elencoNegozi(phone, {})
  // The first two shops of the list get the roles of a closed shop and of one that only takes
  // bookings.
  const [closed, bookable] = [...shops]
  const change = (text: string, shop: Negozio | undefined): Promise<unknown> =>
    cloud.sql.query(text, [shop!.Codice])
  // Two days on either side keep today within the closure at whatever hour the test runs.
  await change(
    `insert into "ChiusuraNegozio" ("Codice", "IDNegozio", "DataDal", "DataAl", "Attivo")
     values (gen_random_uuid(), $1, now() - interval '2 days', now() + interval '2 days', true)`,
    closed,
  )
  // Both columns are needed: countProducts also counts a product with a false Assemblato as not
  // bookable, whatever its Tipo.
  await change(`update "Prodotto" set "Tipo" = 'P', "Assemblato" = true where "IDNegozio" = $1`, bookable)
  // The first `=` assigns and the second compares: kind 2 becomes active, and a kind 1 would
  // become inactive.
  await change(
    `update "NegozioTipoConsegna" set "Attivo" = "TipoConsegna" = 2 where "IDNegozio" = $1`,
    bookable,
  )
  const states = [...(await Appl.elencoNegozi(phone, {}))]
  // The states below are looked up by position, which works only while both lists have the same
  // order.
  expect(states.map(({ Codice }) => Codice)).toEqual(Array.from(shops, ({ Codice }) => Codice))
  expect(states[0]).toMatchObject({ Chiuso: true, ConsegnaOggi: false, MsgApertura: 'CHIUSO' })
  expect(states[1]).toMatchObject({
    Chiuso: false,
    MsgApertura: 'PRENOTA',
    TipiConsegna: [{ TipoConsegna: 2 }],
  })
  expect(states.some(({ MsgApertura }) => MsgApertura?.startsWith('Preordina per le <b>'))).toBe(true)

  const app = (await Appl.loadByKey(phone, { IDLauncher: launcher }))!
  // The first four include the two changed shops, so the single answers are compared for a closed
  // and a bookable shop too.
  for (const [index, shop] of [...shops].slice(0, 4).entries()) {
    const { Chiuso, ConsegnaOggi, MsgApertura, TipiConsegna } = states[index]!
    expect(await Negozio.sonoAperto(phone, shop, app)).toMatchObject({ Chiuso, ConsegnaOggi, MsgApertura })
    // Unlike the comparison above, toEqual allows no further fields, so a column such as IDNegozio
    // slipping into TipiConsegna would fail here.
    expect(await Negozio.stato(phone, shop.Codice!)).toEqual({
      Chiuso,
      ConsegnaOggi,
      MsgApertura,
      TipiConsegna,
    })
  }
})

test('the bands of a weekday, and of today only those that are still to come', async () => {
  const { phone } = await cloud.connect({ launcher })
  const shop = (await Negozio.loadByKey(phone, { Nome: 'Da Gino' }))!.Codice!
  // Reads the expected starts straight from the tables, past the code under test. The cast makes
  // the weekday a number, as getCollFasceOrarie is given it.
  const { rows } = await cloud.sql.query<{ day: number; starts: string[] }>(
    `select "Giorno"::int "day", array_agg(to_char("Dalle", 'HH24:MI') order by "Dalle") starts
       from "OrarioConsegnaNegozio" o join "FasciaOraria" f on f."Codice" = o."IDFasciaOraria"
      where "IDNegozio" = $1 and "Attivo" group by 1`,
    [shop],
  )
  // Hours have two digits, so comparing the texts compares the times: '09:30' is less than
  // '18:00'. The faked Date keeps this minute valid throughout the loop.
  const time = inTown().format('HH:mm')
  for (const { day, starts } of rows) {
    const read = async (today: boolean): Promise<unknown[]> =>
      Array.from(await Negozio.getCollFasceOrarie(phone, shop, day, today), ({ Dalle }) =>
        inTown(Dalle!).format('HH:mm'),
      )
    expect(await read(false)).toEqual(starts)
    // A band that starts in this very minute is left out, hence `>` and not `>=`. The flag is
    // passed for each weekday found, so it is the flag, not the real day, that makes the time
    // count.
    expect(await read(true)).toEqual(starts.filter((start) => start > time))
  }
})

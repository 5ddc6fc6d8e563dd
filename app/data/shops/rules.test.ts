// The rules read the documents of a phone as they come, wherever the phone is.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { installTown } from '../../../test/support/borgochiaro'
import { openAppCloud } from '../../../test/support/appCloud'
import type { AppCloud } from '../../../test/support/appCloud'
import { LAUNCHER } from '../../served/town/tenant'
import { toCents } from '../../library/money'
import { currentClosure } from './opening'
import { deliveryCost } from './deliveryCost'
import { FasciaOraria } from './fasciaOraria'
import { bandsOfDay } from './timeBands'
import { Negozio } from './negozio'
import { OrarioConsegnaNegozio } from './orarioConsegnaNegozio'
import { Scaglione, ScaglioneDistanza } from './scaglione'
import { distanceBetween, isInZone } from './zones'

let cloud: AppCloud

beforeAll(async () => {
  cloud = await openAppCloud({ install: installTown })
})
afterAll(() => cloud.close())

test('a phone in New York works out what one in the town does', async () => {
  const { phone } = await cloud.connect({ launcher: LAUNCHER })
  // Zone and language differ from the town's on purpose. The expected text below still has Italian
  // words and a decimal comma.
  phone.device.setProp({ timeZone: 'America/New_York', language: 'en-US' })
  // Names are taken as unique keys here. A name that isn't in the installed town gives null, and
  // the test then fails at its first use.
  const find = async (Nome: string): Promise<Negozio> => (await Negozio.loadByKey(phone, { Nome }))!

  const vesuvio = await find('Vesuvio')
  await vesuvio.collTipoConsegna.load()
  const [tipo] = [...vesuvio.collTipoConsegna]
  const own = { IDNegozioTipoConsegna: tipo!.Codice }
  const tariff = {
    kind: tipo!,
    amountTiers: [...(await Scaglione.loadCollection(phone, own))],
    distanceTiers: [...(await ScaglioneDistanza.loadCollection(phone, own))],
  }
  const station = { Latitudine: 44.499, Longitudine: 10.4914 }
  const metres = distanceBetween(vesuvio, station)
  // The distance is the same for both, so only the amount tier can change the fee. At 24.99 euros
  // it is 250 cents, and from 25 euros on it is 50, which is also the minimum that the text of the
  // delivery kind announces.
  const fees = [24.99, 25].map((euro) => deliveryCost({ price: toCents(euro), metres }, tariff))
  expect([tipo!.TxtCostoMinimo, ...fees]).toEqual(['da € 0,50', 250, 50])

  const bands = [...(await FasciaOraria.loadCollection(phone, {}))]
  const week = await OrarioConsegnaNegozio.loadCollection(phone, { IDNegozio: vesuvio.Codice })
  // Joins each weekday to the hours of its band. A band that wasn't loaded would stop the test
  // here.
  const served = [...week].map(({ Giorno, IDFasciaOraria }) => {
    const { Dalle, Alle } = bands.find(({ Codice }) => Codice === IDFasciaOraria)!
    return { Giorno, Dalle, Alle }
  })
  // 7 May 2024 is a Tuesday, day 2. The given time leaves out bands that have begun by 19:59.
  expect(bandsOfDay(served, 2, '2024-05-07 19:59')).toHaveLength(6)
  // A weekday without bands gives an empty list and no error.
  expect(bandsOfDay(served, 1)).toEqual([])

  const lanterna = await find('La Lanterna')
  await lanterna.collChiusureAttive.load()
  const closures = [...lanterna.collChiusureAttive]
  const last = closures[0]!.DataAl!
  const hours = (count: number): Date => new Date(last.getTime() + count * 3_600_000)
  // 200 hours before the last day the closure has not begun. 22 hours after `DataAl` the last day
  // still runs in the town. After 26 hours it is over there, although New York, some hours behind,
  // still has that date.
  expect([-200, 22, 26].map((count) => currentClosure(closures, hours(count)) !== undefined)).toEqual([
    false,
    true,
    false,
  ])

  const vicolo = await find('Al Vicolo Stretto')
  await vicolo.collZoneConsegna.load()
  const zone = [...vicolo.collZoneConsegna]
  // The zone contains its own shop, and the second shop shows that not every place is accepted.
  expect([isInZone(zone, vicolo), isInZone(zone, await find('Il Colle'))]).toEqual([true, false])
})

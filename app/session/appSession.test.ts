// What phone and cloud tell each other, whatever zone the phone is in.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { openAppCloud } from '../../test/support/appCloud'
import type { AppCloud } from '../../test/support/appCloud'
import { deserializeObject, serializeObject } from '../../runtime/channel/taggedValues'
import { formatData, inTown } from '../library/dates'
import { EsitoFx } from '../library/esitoFx'
import { FasciaOraria } from '../data/shops/fasciaOraria'
import { Utente } from '../data/accounts/utente'

let cloud: AppCloud

beforeAll(async () => {
  cloud = await openAppCloud()
})
afterAll(() => cloud.close())

// The cloud stores the hours without a zone. Read in the phone's own zone, they would come out
// shifted.
test('a phone abroad reads the hours of the town', async () => {
  await cloud.sql.query(
    `insert into "App" ("Codice", "Nome", "IDLinguaDefault") values ('vyk001', 'Vicino', 'ITA')`,
  )
  // The band belongs to the tenant inserted just before.
  await cloud.sql.query(
    `insert into "FasciaOraria" ("Codice", "IDApp", "Dalle", "Alle") values (gen_random_uuid(), 'vyk001', '12:30', '14:00')`,
  )
  const { phone } = await cloud.connect()
  // Puts the phone into another zone and language before it loads anything.
  phone.device.setProp({ timeZone: 'America/New_York', language: 'en-US' })
  const [band] = await FasciaOraria.loadCollection(phone, {})
  expect([band!.Dalle!, band!.Alle!].map((time) => formatData(time, 'HH:mm'))).toEqual(['12:30', '14:00'])
  // The phone's day must also begin when the town's does, not at midnight in New York.
  expect(phone.locale.today().format()).toBe(inTown().startOf('day').format())
})

test('an outcome arrives as one, without the secrets of what it carries', async () => {
  const link = await cloud.connect()
  const session = link.cloudSession()
  const user = new Utente(session, { Username: 'ada', Pwd: 'cipher' })
  // The same user appears twice, once directly and once inside a list, so the check for the secret
  // covers nested records too.
  const Appoggio = { user, others: [{ user }] }
  const outcome = new EsitoFx(session, { EsitoBool: true, Testo: 'Fatto<br><b>bene</b>', Appoggio })
  // Going through JSON text leaves only what can really travel between cloud and phone.
  const sent = JSON.parse(JSON.stringify(serializeObject(outcome))) as unknown
  const received = deserializeObject(link.phone, sent) as EsitoFx
  expect(received).toBeInstanceOf(EsitoFx)
  expect([received.EsitoBool, received.Testo]).toEqual([true, 'Fatto<br><b>bene</b>'])
  expect(received.Appoggio).toMatchObject({ user: { '@s.type': 'ZOVIR.Utente', Username: 'ada' } })
  // Looks through everything sent, wherever the password might be, and not only at the record that
  // arrives.
  expect(JSON.stringify(sent)).not.toContain('cipher')
})

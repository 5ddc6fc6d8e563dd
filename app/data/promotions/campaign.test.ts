// Which devices a push campaign reaches, and what their users see of it.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { openAppCloud } from '../../../test/support/appCloud'
import type { AppCloud } from '../../../test/support/appCloud'
import { installTown } from '../../../test/support/borgochiaro'
import { TOWN_LAUNCHER } from '../../../test/support/customers'
import { Outbox } from '../../../tools/outbox/messages'
import { startMessageServices } from '../../../tools/standIns/messages'
import type { MessageServices } from '../../../tools/standIns/messages'
import { inOwnSession } from '../../../runtime/application/serverSessions'
import { vlDestinatarioNotifica } from '../../valueLists/app'
import { generaNotifica } from './campaign.cloud'
import { Notifica, VNotifica } from './notifica'

/**
 * Both tests share this outbox and one database, so what the first test changes is still there in
 * the second.
 */
const outbox = new Outbox()
let running: MessageServices
let cloud: AppCloud

// The message services start first, because the cloud is opened with their environment.
beforeAll(async () => {
  running = await startMessageServices(outbox)
  cloud = await openAppCloud({ install: installTown, services: running.environment })
})
// Closes in reverse: the cloud goes first, so that it doesn't outlive the services it sends to.
afterAll(async () => {
  await cloud.close()
  await Promise.all(Object.values(running.services).map((service) => service.stop()))
})

test('a campaign reaches all devices of its town, or those of users, or of users with a cart', async () => {
  const { Tutti, Loggati, Carrello } = vlDestinatarioNotifica
  // Every user gets a device, and three more have no user: a guest's, one without a token, and one
  // of another app. `generate_series(1, 2)` gives ada two cart rows, to show that she still gets a
  // single message.
  await cloud.sql.query(`
    insert into "Dispositivo" ("Codice", "IDApp", "IDUtente", "TokenNotifiche")
      select gen_random_uuid(), 'vyk001', "Codice", 'gcm-' || "Username" || ':1' from "Utente"
      union all select gen_random_uuid(), 'vyk001', null, 'gcm-guest:1'
      union all select gen_random_uuid(), 'vyk001', null, null
      union all select gen_random_uuid(), 'other', null, 'gcm-elsewhere:1';
    insert into "Carrello" ("Codice", "Tipo", "IDNegozio", "IDUtente", "IDProdotto", "Quantita", "Prezzo", "Totale", "Assemblato", "IDApp")
      select gen_random_uuid(), 2, gen_random_uuid(), "Codice", gen_random_uuid(), 1, 1, 1, false, 'vyk001'
        from "Utente", generate_series(1, 2) where "Username" = 'ada'`)
  // `Inviata` is reset first, so that a true value at the end can only come from sending.
  const { rows } = await cloud.sql.query<{ Codice: string }>(`
    with sent as (update "Notifica" set "Inviata" = false where "Codice" = (select "Codice" from "Notifica" limit 1) returning *)
      select "Codice" from sent`)
  const { Codice } = rows[0]!
  const { cloud: application } = await cloud.connect({ launcher: TOWN_LAUNCHER })
  // Empties the outbox before each run, so that a result holds the messages of that run alone.
  // They are sorted because the sending order isn't part of what is tested.
  const reached = async (Destinatario: number, token?: string): Promise<string[]> => {
    outbox.messages.length = 0
    await cloud.sql.query('update "Notifica" set "Destinatario" = $1', [Destinatario])
    await inOwnSession(application, (session) => generaNotifica(session, Codice, token))
    return outbox.messages.map(({ to }) => to[0]!.address).toSorted()
  }
  // The devices without a token and of the other app drop out. The token `gcm-ada:1` appears in
  // the outbox as `ada:1`.
  expect(await reached(Tutti)).toEqual(['ada:1', 'gino:1', 'guest:1'])
  expect(await reached(Loggati)).toEqual(['ada:1', 'gino:1'])
  expect(await reached(Carrello)).toEqual(['ada:1'])
  // No device row has this token. It is used as given, and the campaign's recipients aren't looked
  // up.
  expect(await reached(Tutti, 'gcm-mine:1')).toEqual(['mine:1'])
  await inOwnSession(application, async (session) => {
    const sent = (await Notifica.loadByKey(session, { Codice }))!
    // Sending marks the campaign and dates it, but a duplicate must start as unsent, with no date.
    const states = [sent, sent.duplicate()].map(({ Inviata, DataInviata }) => [Inviata, DataInviata !== null])
    expect(states).toEqual([
      [true, true],
      [false, false],
    ])
  })
})

test('whoever opens the message reads the campaign in his language, or else in the town’s', async () => {
  // Sorted by campaign, then by language backwards, so the two rows are texts of one campaign with
  // `ENG` second.
  const { rows } = await cloud.sql.query<{ Codice: string; Titolo: string; IDLingua: string }>(
    `select n."Codice", t."Titolo", t."IDLingua" from "Notifica" n join "NotificaLingua" t on t."IDNotifica" = n."Codice"
      order by 1, 3 desc limit 2`,
  )
  const [italian, english] = rows
  const { phone } = await cloud.connect({ launcher: TOWN_LAUNCHER, language: 'ENG' })
  const title = async () => (await VNotifica.apri(phone, italian!.Codice))?.Titolo
  // Checking the language too proves that `english` really is the English row, on which the
  // comparison of titles rests.
  expect([english!.IDLingua, await title()]).toEqual(['ENG', english!.Titolo])
  // With no English text left, the first round of the loop in `openNotice` finds nothing, and the
  // second tries the town's default language.
  await cloud.sql.query(`delete from "NotificaLingua" where "IDLingua" = 'ENG'`)
  expect(await title()).toBe(italian!.Titolo)
  // An unknown key fails in both rounds and gives null instead of an error.
  expect(await VNotifica.apri(phone, 'no such campaign')).toBeNull()
})

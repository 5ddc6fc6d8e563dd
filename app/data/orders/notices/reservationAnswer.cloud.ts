// Tells a customer whether a shop has accepted his reservation.

import { inBackground, translatorOf } from '../../../../runtime'
import type { Session } from '../../../../runtime'
import { inOwnSession } from '../../../../runtime/cloud'
import { dbVyk } from '../../../tables/dbVyk'
import { patiently } from '../../base/patiently.cloud'
import { OrdineNegozio } from '../ordineNegozio'
import { openForCustomer } from '../checkout/followUp.cloud'
import { sendAll } from './sendAll.cloud'
import { ESITI } from './answerTexts'
import { openDossier } from './dossier.cloud'
import { mailAnswer } from './mail.cloud'
import { pushAnswer } from './pushes.cloud'

/**
 * Called while the part's new state is being saved. The answer is sent once the state is stored, and the shop doesn't
 * wait for it.
 */
export function announceAnswer(parte: OrdineNegozio): void {
  const { app, Codice, Stato } = parte
  if (!ESITI.has(Stato ?? '')) return
  // The answer is new, whatever the customer has been told before.
  parte.EsitoEmailPrenotazione = null
  dbVyk(app).afterCommit(() =>
    inBackground(app, () =>
      inOwnSession(app.application, (session) => answerReservation(session, Codice ?? '')),
    ),
  )
}

/** Tells the customer only what he hasn't been told yet. */
export async function answerReservation(session: Session, Codice: string): Promise<void> {
  const isDone = await dbVyk(session).exclusively(`risposta di ${Codice}`, async (isHeld) => {
    const parte = await OrdineNegozio.loadByKey(session, { Codice })
    const testo = ESITI.get(parte?.Stato ?? '')
    if (!parte || !testo || parte.EsitoEmailPrenotazione) return true
    const ordine = await openForCustomer(session, parte.IDOrdine ?? '')
    if (!ordine) return true
    const dossier = await openDossier(session, ordine, isHeld)
    if (!isHeld()) return false
    const esito = translatorOf(session)(testo)
    const isNew = parte.EsitoEmailPrenotazione === null
    const tell = async (): Promise<void> => {
      if (isNew) await pushAnswer(session, dossier, esito)
      // The sweep only goes on with answers whose mail hasn't left, so this comes last.
      await mailAnswer(session, dossier, parte, esito)
    }
    await sendAll(session, ordine, [tell])
    // Whoever has the lock now may have been lost, too.
    return isHeld()
  })
  if (!isDone) await patiently(session, () => answerReservation(session, Codice))
}

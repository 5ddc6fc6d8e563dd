// Tells a customer whether a shop has accepted his reservation.

import type { Session } from '../../../../runtime'
import { inBackground } from '../../../../session/inBackground'
import { inOwnSession } from '../../../../session/serverSessions'
import { dbVyk } from '../../../DBVyk/dbVyk'
import { translatorOf } from '../../../library/translation'
import { vlStatoOrdine } from '../../../valueLists/app'
import type { OrdineNegozio } from '../ordineNegozio'
import { apriPerCliente } from '../seguiti.cloud'
import { avvisaTutti } from './avvisaTutti.cloud'
import { ESITI } from './esiti'
import { apriFascicolo } from './fascicolo.cloud'
import { scriviRisposta } from './mail.cloud'
import { avvisaCliente } from './notifiche.cloud'

/** Of a part whose new state is being saved: the answer leaves once that is stored, and the shop doesn't wait for it. */
export function annunciaRisposta(parte: OrdineNegozio): void {
  const { app, Codice, IDOrdine, Stato } = parte
  const testo = ESITI.get(Stato ?? '')
  if (!testo) return
  const messaggio = Stato === vlStatoOrdine.PrenotazioneRifiutata ? parte.MsgPrenotazioneRifiutata : null
  const annuncia = async (session: Session): Promise<void> => {
    const ordine = await apriPerCliente(session, IDOrdine ?? '')
    if (!ordine) return
    const esito = translatorOf(session)(testo)
    const fascicolo = await apriFascicolo(session, ordine)
    await avvisaTutti(session, ordine, [
      () => scriviRisposta(session, fascicolo, { Codice, esito, messaggio }),
      () => avvisaCliente(session, fascicolo, esito),
    ])
  }
  dbVyk(app).afterCommit(() => inBackground(app, () => inOwnSession(app.application, annuncia)))
}

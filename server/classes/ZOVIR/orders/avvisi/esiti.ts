// How a shop has answered a reservation, in the words of the customer's messages.

import { vlStatoOrdine } from '../../../valueLists/app'

export const ESITO = { id: 'Esito prenotazione', t: 'Esito prenotazione' }
export const TUA_PRENOTAZIONE = { id: 'La tua prenotazione', t: 'La tua prenotazione è stata @esito' }
export const ACCETTATA = { id: 'accettata', t: 'accettata' }
export const RIFIUTATA = { id: 'rifiutata', t: 'rifiutata' }

/** By the state of the shop's part; other states are no answers. */
export const ESITI: ReadonlyMap<string, typeof ACCETTATA> = new Map([
  [vlStatoOrdine.PrenotazioneAccettata, ACCETTATA],
  [vlStatoOrdine.PrenotazioneRifiutata, RIFIUTATA],
])

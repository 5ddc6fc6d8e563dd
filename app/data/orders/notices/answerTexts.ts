// A shop's answers to a reservation, in the words that the customer reads.

import { vlStatoOrdine } from '../../../valueLists/app'

export const ESITO = { id: 'Esito prenotazione', t: 'Esito prenotazione' }
export const TUA_PRENOTAZIONE = { id: 'La tua prenotazione', t: 'La tua prenotazione è stata @esito' }
export const ACCETTATA = { id: 'accettata', t: 'accettata' }
export const RIFIUTATA = { id: 'rifiutata', t: 'rifiutata' }

/** For each state of the shop's part that is an answer. Other states aren't. */
export const ESITI: ReadonlyMap<string, typeof ACCETTATA> = new Map([
  [vlStatoOrdine.PrenotazioneAccettata, ACCETTATA],
  [vlStatoOrdine.PrenotazioneRifiutata, RIFIUTATA],
])

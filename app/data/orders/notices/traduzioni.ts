// Translations of the messages that customers get about their orders. Messages to shops are always in Italian.

import type { Translations } from '../../../describeApplication'
import { ORDINE_AL_CLIENTE, PRENOTAZIONE_AL_CLIENTE, RISPOSTA_AL_CLIENTE } from './modelli'
import type { Modello } from './modelli'
import { ACCETTATA, ESITO, RIFIUTATA, TUA_PRENOTAZIONE } from './esiti'

/**
 * Pairs the ids of a model's subject, greeting and sentence with their English texts. The sentence
 * is optional in the type, but a model without one would throw here.
 */
function inglese({ oggetto, saluto, frase }: Modello, subject: string, text: string): [string, string][] {
  return [
    [oggetto.id!, subject],
    [saluto.id!, 'Dear '],
    [frase!.id!, text],
  ]
}

export const traduzioni: Translations = {
  en: Object.fromEntries([
    ...inglese(ORDINE_AL_CLIENTE, 'Order #', 'Thank you for your order<br>'),
    ...inglese(PRENOTAZIONE_AL_CLIENTE, 'Order #', 'Thank you for your booking request<br>'),
    ...inglese(RISPOSTA_AL_CLIENTE, 'Booking #', 'The shop has <b>@esito</b> your request'),
    [ESITO.id, 'Your booking'],
    [TUA_PRENOTAZIONE.id, 'Your booking was @esito'],
    [ACCETTATA.id, 'accepted'],
    [RIFIUTATA.id, 'refused'],
  ]),
}

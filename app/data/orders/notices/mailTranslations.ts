// Translations of the messages that customers get about their orders. Messages to shops are always in Italian.

import type { Translations } from '../../../describeApplication'
import { ORDINE_AL_CLIENTE, PRENOTAZIONE_AL_CLIENTE, RISPOSTA_AL_CLIENTE } from './orderMails'
import type { OrderMail } from './orderMails'
import { ACCETTATA, ESITO, RIFIUTATA, TUA_PRENOTAZIONE } from './answerTexts'

function inEnglish(
  { subject, greeting, sentence }: OrderMail,
  subjectText: string,
  text: string,
): [string, string][] {
  return [
    [subject.id!, subjectText],
    [greeting.id!, 'Dear '],
    [sentence!.id!, text],
  ]
}

export const mailTranslations: Translations = {
  en: Object.fromEntries([
    ...inEnglish(ORDINE_AL_CLIENTE, 'Order #', 'Thank you for your order<br>'),
    ...inEnglish(PRENOTAZIONE_AL_CLIENTE, 'Order #', 'Thank you for your booking request<br>'),
    ...inEnglish(RISPOSTA_AL_CLIENTE, 'Booking #', 'The shop has <b>@esito</b> your request'),
    [ESITO.id, 'Your booking'],
    [TUA_PRENOTAZIONE.id, 'Your booking was @esito'],
    [ACCETTATA.id, 'accepted'],
    [RIFIUTATA.id, 'refused'],
  ]),
}

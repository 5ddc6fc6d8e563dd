// Translations of the messages that customers get about their orders. Messages to shops are always in Italian.

import type { Translations } from '../../../../runtime'
import { ORDINE_AL_CLIENTE, PRENOTAZIONE_AL_CLIENTE, RISPOSTA_AL_CLIENTE } from './orderMails'
import type { OrderMail } from './orderMails'
import { ACCETTATA, ESITO, RIFIUTATA, TUA_PRENOTAZIONE } from './answerTexts'

/**
 * Gives pairs of a text's id and its English words. The mail must have a sentence: without one
 * this throws as soon as the module is loaded.
 */
function inEnglish(
  { subject, greeting, sentence }: OrderMail,
  subjectText: string,
  text: string,
): [string, string][] {
  // The space after 'Dear' matters, because `greetingOf` appends the name directly, then a comma,
  // a line break and the sentence. In the same way the subject ends in '#', so that order 12 reads
  // 'Order #12'.
  return [
    [subject.id!, subjectText],
    [greeting.id!, 'Dear '],
    [sentence!.id!, text],
  ]
}

/** The labels in these mails, by their Italian words. */
const LABELS = {
  'Num.ns.rif #: ': 'Our reference #: ',
  'Data: ': 'Date: ',
  'Dati utente': 'Your details',
  'Dati di spedizione': 'Delivery address',
  'Note:': 'Notes:',
  'Data richiesta:': 'Requested date:',
  'Altre informazioni:': 'Other information:',
  'Altri prodotti:': 'Other products:',
  'Messaggio regalo:': 'Gift message:',
  'Premio selezionato:': 'Reward:',
  'Data consegna': 'Delivery date',
  Orario: 'Time',
  'Tipo consegna': 'Delivery or pick-up',
  'Errore nel pagamento': 'Payment failed',
  Prodotto: 'Product',
  Prezzo: 'Price',
  Quantità: 'Quantity',
  'Tot.prodotti:': 'Products:',
  'Costo consegna:': 'Delivery fee:',
  'Totale:': 'Total:',
  'È stata richiesta la fattura': 'You have asked for an invoice',
  'Ragione Sociale:': 'Company name:',
  'Partita IVA:': 'VAT number:',
  'Pec:': 'Certified email:',
  'Codice SDI:': 'SDI code:',
  'Indirizzo:': 'Address:',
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
    ...Object.entries(LABELS),
  ]),
}

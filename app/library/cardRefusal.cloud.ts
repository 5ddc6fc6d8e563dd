// Why a bank has refused a card, in the customer's language. The card service tells it in English.

import type { StripeFailure } from '../../runtime/cloud'

const RIFIUTATA = 'La carta è stata rifiutata.'

/** The reasons by the service's codes. More exact codes come first. */
const WORDS: ReadonlyMap<string | undefined, string> = new Map([
  ['insufficient_funds', 'La carta non ha fondi sufficienti.'],
  ['card_velocity_exceeded', 'La carta ha superato il suo limite di spesa.'],
  ['card_not_supported', 'La carta non accetta questo tipo di acquisto.'],
  ['expired_card', 'La carta è scaduta.'],
  ['incorrect_cvc', 'Il codice di sicurezza della carta non è corretto.'],
  ['amount_too_small', 'Con la carta si pagano almeno 50 centesimi. Scegli un altro metodo di pagamento.'],
  ['processing_error', 'La banca non ha potuto elaborare la carta. Riprova tra poco.'],
  ['card_declined', RIFIUTATA],
])

/**
 * The reason in Italian. Readers of other languages get the service's own sentence, and so does everybody when the code
 * isn't known.
 */
export function cardRefusal({ decline_code, code, message }: StripeFailure, langCode = ''): string {
  const isItalian = !langCode || langCode.startsWith('it')
  return (isItalian && (WORDS.get(decline_code) ?? WORDS.get(code))) || message
}

/** Whether the payment may go through with another card. */
export function dependsOnCard(failure: StripeFailure | undefined): boolean {
  return !['no_answer', 'api_error'].includes(failure?.type ?? '') && failure?.code !== 'amount_too_small'
}

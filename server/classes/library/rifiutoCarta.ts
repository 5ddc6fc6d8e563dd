// Why a bank has refused a card, in the words of the customer's language. The card service speaks English to the cloud.

import type { StripeFailure } from '../../connectors/stripe/failure'

const RIFIUTATA = 'La carta è stata rifiutata.'

/** By the service's codes, the finer ones first. */
const PAROLE: ReadonlyMap<string | undefined, string> = new Map([
  ['insufficient_funds', 'La carta non ha fondi sufficienti.'],
  ['card_velocity_exceeded', 'La carta ha superato il suo limite di spesa.'],
  ['card_not_supported', 'La carta non accetta questo tipo di acquisto.'],
  ['expired_card', 'La carta è scaduta.'],
  ['incorrect_cvc', 'Il codice di sicurezza della carta non è corretto.'],
  ['processing_error', 'La banca non ha potuto elaborare la carta. Riprova tra poco.'],
  ['card_declined', RIFIUTATA],
])

/** Readers of other languages get the service's own sentence, as everybody does where no word is known. */
export function rifiutoCarta({ decline_code, code, message }: StripeFailure, langCode = ''): string {
  const isItalian = !langCode || langCode.startsWith('it')
  return (isItalian && (PAROLE.get(decline_code) ?? PAROLE.get(code))) || message
}

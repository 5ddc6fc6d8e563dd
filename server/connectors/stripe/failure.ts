// Why the card service has not done what it was asked. Messages are for whoever wants to pay.

import { Stripe as Client } from 'stripe'

const NO_ACCOUNT = 'Il pagamento con carta non è configurato: la chiave del servizio manca o non è valida.'
const NO_ANSWER = 'Il servizio di pagamento non risponde. Riprova tra poco.'
const NO_ID = 'Al servizio di pagamento manca il codice di ciò che deve trattare.'

/** The names are the service's own, so that they read the same when a phone gets them. */
export class StripeFailure extends Error {
  override name = 'StripeFailure'

  constructor(
    message: string,
    /** "card_error" when the bank refuses. After "no_answer" and "api_error" the work may be done nevertheless. */
    readonly type: string,
    readonly code?: string,
    readonly decline_code?: string,
    readonly requestId?: string,
  ) {
    super(message)
  }
}

export function missingKey(): StripeFailure {
  return new StripeFailure(NO_ACCOUNT, 'authentication_error')
}

export function missingId(): StripeFailure {
  return new StripeFailure(NO_ID, 'invalid_request_error')
}

export function missingAnswer(): StripeFailure {
  return new StripeFailure(NO_ANSWER, 'no_answer')
}

/** Keeps nothing else of the package's error, which holds whole payments with their client secrets. */
export function failureOf(error: unknown): StripeFailure {
  if (error instanceof StripeFailure) return error
  if (!(error instanceof Client.errors.StripeError))
    return new StripeFailure(error instanceof Error ? error.message : String(error), 'invalid_request_error')
  const { rawType, statusCode, code, decline_code, requestId } = error
  const type = statusCode === undefined ? 'no_answer' : isPassing(statusCode) ? 'api_error' : rawType
  return new StripeFailure(messageOf(error), type ?? 'api_error', code, decline_code || undefined, requestId)
}

/** The same request may work later: it was too much, came while another one was at work, or broke something there. */
function isPassing(statusCode: number): boolean {
  return statusCode === 409 || statusCode === 429 || statusCode >= 500
}

function messageOf({ statusCode, raw, message }: Client.errors.StripeError): string {
  if (statusCode === 401 || statusCode === 403) return NO_ACCOUNT
  if (statusCode === undefined || isPassing(statusCode)) return NO_ANSWER
  // The package puts the request's id before the text.
  return (raw as { message?: string }).message ?? message
}

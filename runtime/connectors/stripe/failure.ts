// Why the card service has refused or failed. The messages are written for the person who pays.

import { Stripe as Client } from 'stripe'

const NO_ACCOUNT = 'Il pagamento con carta non è configurato: la chiave del servizio manca o non è valida.'
const NO_ANSWER = 'Il servizio di pagamento non risponde. Riprova tra poco.'
const NO_ID = 'Al servizio di pagamento manca il codice di ciò che deve trattare.'

/** The names are those of the service, and stay the same on a phone. */
export class StripeFailure extends Error {
  override name = 'StripeFailure'

  constructor(
    message: string,
    /**
     * "card_error" when the bank refuses. After "no_answer" and "api_error" the payment may have gone through
     * nevertheless.
     */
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

/** The package's error holds whole payments with their client secrets. Only the parts that are needed are kept. */
export function failureOf(error: unknown): StripeFailure {
  if (error instanceof StripeFailure) return error
  if (!(error instanceof Client.errors.StripeError))
    return new StripeFailure(error instanceof Error ? error.message : String(error), 'invalid_request_error')
  const { code, decline_code, requestId } = error
  return new StripeFailure(messageOf(error), typeOf(error), code, decline_code || undefined, requestId)
}

function typeOf({ statusCode, rawType }: Client.errors.StripeError): string {
  if (statusCode === undefined) return 'no_answer'
  if (isPassing(statusCode)) return 'api_error'
  // The service calls such a request invalid, as if the payment were wrong.
  if (isAboutKey(statusCode)) return 'authentication_error'
  return rawType ?? 'api_error'
}

function isAboutKey(statusCode: number): boolean {
  return statusCode === 401 || statusCode === 403
}

/**
 * Whether the same request may work later: there were too many, another one was running, or the service had a failure.
 */
function isPassing(statusCode: number): boolean {
  return statusCode === 409 || statusCode === 429 || statusCode >= 500
}

function messageOf({ statusCode, raw, message }: Client.errors.StripeError): string {
  if (statusCode === undefined || isPassing(statusCode)) return NO_ANSWER
  if (isAboutKey(statusCode)) return NO_ACCOUNT
  // The package puts the request's id before the message, so the original message is taken.
  return (raw as { message?: string }).message ?? message
}

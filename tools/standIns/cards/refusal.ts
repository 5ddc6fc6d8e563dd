// The errors with which the card service answers.

import type { ServiceResponse } from '../standIn'

interface RefusalContent {
  type: 'invalid_request_error' | 'card_error' | 'idempotency_error'
  message: string
  code?: string
  decline_code?: string
  param?: string
  payment_intent?: object
  setup_intent?: object
}

export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly content: RefusalContent,
  ) {
    super(content.message)
  }

  get response(): ServiceResponse {
    return { status: this.status, body: { error: this.content } }
  }
}

export function invalid(message: string, code?: string, param?: string): Refusal {
  return new Refusal(400, { type: 'invalid_request_error', message, code, param })
}

/**
 * The object doesn't exist, or belongs to another account; the answer is the same. `param`: missing when the object's
 * id stands in the address.
 */
export function unknown(kind: string, id: string, param?: string): Refusal {
  const message = `No such ${kind}: '${id}'`
  const content = { type: 'invalid_request_error', message, code: 'resource_missing' } as const
  return new Refusal(param ? 400 : 404, { ...content, param: param ?? 'id' })
}

export function declined(decline_code: string, more: Partial<RefusalContent> = {}): Refusal {
  return new Refusal(402, { ...declineOf(decline_code), ...more })
}

export function declineOf(decline_code: string) {
  const message =
    decline_code === 'insufficient_funds' ? 'Your card has insufficient funds.' : 'Your card was declined.'
  return { type: 'card_error', code: 'card_declined', decline_code, message } as const
}

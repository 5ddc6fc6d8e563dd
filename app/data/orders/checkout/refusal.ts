// Thrown when an order can't be placed. The message is written for the customer. Throwing it undoes the transaction.

import type { Scelta } from './orderRequest'

export class Refusal extends Error {
  override name = 'Rifiuto'

  /** `scelta`: what the customer has chosen, and can't be had any more. */
  constructor(
    message: string,
    readonly scelta?: Scelta,
  ) {
    super(message)
  }
}

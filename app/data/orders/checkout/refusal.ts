// Thrown when an order can't be placed, or a card can't be tried. The message is written for the customer. Throwing it undoes
// the transaction.

import type { OrderAnswer } from './orderRequest'

export class Refusal extends Error {
  override name = 'Rifiuto'

  /** `consequence`: what the phone does when the customer has read the message. */
  constructor(
    message: string,
    readonly consequence: Pick<OrderAnswer, 'scelta' | 'vuoto'> = {},
  ) {
    super(message)
  }
}

// Thrown when an order can't be placed. The message is written for the customer. Throwing it undoes the transaction.

export class Refusal extends Error {
  override name = 'Rifiuto'
}

// Why an order can't be placed, in words for the customer. Thrown, it undoes what was begun.

export class Rifiuto extends Error {
  override name = 'Rifiuto'
}

/** Thrown inside a transaction to undo it. It is no error to report: the documents already say what is wrong. */
export class Refusal extends Error {}

/** Strangers mustn't learn which of the two it is. Whoever has just had the record reads this. */
export const GONE = 'This record was deleted meanwhile, or belongs to somebody else'

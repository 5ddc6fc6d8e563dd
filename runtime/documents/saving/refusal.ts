/** Thrown inside a transaction to undo it. It is no error to report: the documents already say what is wrong. */
export class Refusal extends Error {}

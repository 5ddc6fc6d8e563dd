/** Thrown inside a transaction to undo it, without being an error for anybody: the documents know what is wrong. */
export class Refusal extends Error {}

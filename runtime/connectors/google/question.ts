// What goes with a user to the page on which he agrees, and comes back with him. By its seal the cloud knows it again, whichever
// process he comes back to. Otherwise somebody could have the app work in an account of his.

import * as seals from '../../fs/node/sealed'

export interface Question {
  /** Where he comes back. */
  readonly redirectURL: string
  /** What the app wants to know then. */
  readonly state: string
}

const PURPOSE = 'question'
/** Milliseconds in which people must have agreed. */
const PATIENCE = 60 * 60_000

export function sealed(question: Question, secret: string): string {
  return seals.sealed(PURPOSE, question, secret, PATIENCE)
}

/** Undefined for what the cloud has never asked, or long ago. */
export function unsealed(answer: string, secret: string): Question | undefined {
  return seals.unsealed(PURPOSE, answer, secret) as Question | undefined
}

// The error of a statement that failed.

import { plainText } from '../../common/texts'
import type { Failures } from './sql/dialect'

const UNKNOWN_OUTCOME = 'unknown outcome'

export interface StatementDetail {
  readonly offendingCommand: string
  readonly parameters: readonly unknown[]
  readonly dataModel: string
}

export class StatementError extends Error {
  /** The database's code of the failure. PostgreSQL's "23505", for example: the key exists already. */
  readonly code: string | undefined
  /** The statement contains a value that its column can't hold. */
  readonly isUnfit: boolean
  /** The database has undone the transaction so that others can go on. Nothing was wrong with it. */
  readonly isDeadlock: boolean
  declare readonly detail: StatementDetail

  constructor(thrown: unknown, detail: StatementDetail, failures?: Failures) {
    // The driver's own error holds whole rows, so only its message is kept.
    const message = thrown instanceof Error ? thrown.message : plainText(thrown)
    const code = errorCode(thrown)
    super(code === undefined || !failures ? message : failures.withoutValues(message, code))
    this.name = 'StatementError'
    this.code = code
    this.isUnfit = code !== undefined && failures?.isUnfit(code) === true
    this.isDeadlock = code !== undefined && failures?.deadlock === code
    // The detail can hold what users have typed. It must appear in no log, no JSON and no answer.
    Object.defineProperty(this, 'detail', { value: detail })
  }
}

/** The database has gone before it answered a commit, and nobody can tell whether it was done. */
export class UnknownOutcomeError extends Error {
  readonly code = UNKNOWN_OUTCOME

  constructor(cause: unknown) {
    super('The database does not answer: it may have stored everything or nothing', { cause })
  }
}

export function hasUnknownOutcome(error: unknown): boolean {
  return errorCode(error) === UNKNOWN_OUTCOME
}

export function errorCode(thrown: unknown): string | undefined {
  const code = thrown instanceof Error && 'code' in thrown ? thrown.code : undefined
  return typeof code === 'string' ? code : undefined
}

// The error of a statement that failed.

import { plainText } from '../../common/texts'

const UNKNOWN_OUTCOME = 'unknown outcome'
/** PostgreSQL's messages with these codes quote the value that they are about. Others quote only names. */
const UNFIT_VALUE = '22'
/** MySQL's codes begin with this. Only the messages with these codes quote nothing but names. */
const MYSQL = 'ER_'
const ABOUT_NAMES: ReadonlySet<string> = new Set([
  'ER_BAD_FIELD_ERROR',
  'ER_BAD_NULL_ERROR',
  'ER_NO_DEFAULT_FOR_FIELD',
  'ER_NO_SUCH_TABLE',
])

export interface StatementDetail {
  readonly offendingCommand: string
  readonly parameters: readonly unknown[]
  readonly dataModel: string
}

export class StatementError extends Error {
  /** The database's code of the failure. "23505", for example: the key exists already. */
  readonly code: string | undefined
  declare readonly detail: StatementDetail

  constructor(thrown: unknown, detail: StatementDetail) {
    // The driver's own error holds whole rows, so only its message is kept.
    const message = thrown instanceof Error ? thrown.message : plainText(thrown)
    const code = errorCode(thrown)
    super(withoutQuotes(message, code))
    this.name = 'StatementError'
    this.code = code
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

/** The statement contains a value that its column can't hold. */
export function isUnfit(error: unknown): boolean {
  return errorCode(error)?.startsWith(UNFIT_VALUE) ?? false
}

function withoutQuotes(message: string, code = ''): string {
  if (code.startsWith(UNFIT_VALUE)) return message.replace(/".*"/s, '"?"')
  return code.startsWith(MYSQL) && !ABOUT_NAMES.has(code) ? message.replace(/'.*'/s, "'?'") : message
}

function errorCode(thrown: unknown): string | undefined {
  const code = thrown instanceof Error && 'code' in thrown ? thrown.code : undefined
  return typeof code === 'string' ? code : undefined
}

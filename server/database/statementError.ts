// The error of a statement that failed.

import { plainText } from '../../common/texts'

export interface StatementDetail {
  readonly offendingCommand: string
  readonly parameters: readonly unknown[]
  readonly dataModel: string
}

export class StatementError extends Error {
  /** The database's code of the failure; "23505" is a key that exists already. */
  readonly code: string | undefined
  declare readonly detail: StatementDetail

  constructor(thrown: unknown, detail: StatementDetail) {
    // The driver's own error also holds whole rows; only its message goes on.
    super(thrown instanceof Error ? thrown.message : plainText(thrown))
    this.name = 'StatementError'
    this.code = errorCode(thrown)
    // Statements hold what users have typed: the detail appears in no log, no JSON and no answer.
    Object.defineProperty(this, 'detail', { value: detail })
  }
}

/** The statement with "?" in place of its literals, fit for the log. */
export function withoutValues(sql: string): string {
  return sql.replace(/'[^']*(?:''[^']*)*(?:'|$)|\b\d+(?:\.\d+)?\b/g, '?')
}

function errorCode(thrown: unknown): string | undefined {
  const code = thrown instanceof Error && 'code' in thrown ? thrown.code : undefined
  return typeof code === 'string' ? code : undefined
}

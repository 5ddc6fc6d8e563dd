// Statements hold what users have typed. Logs and traces get them without it.

/** Nobody reads more. Taking out a million quotes that somebody has typed would hold up everybody. */
const LONGEST = 20_000

/** The beginning of the statement with "?" in place of its literals, fit for the log. */
export function withoutValues(sql: string): string {
  return sql.slice(0, LONGEST).replace(/'[^']*(?:''[^']*)*(?:'|$)|\b\d+(?:\.\d+)?\b/g, '?')
}

// Statements hold what users have typed. Logs and traces get them without it.

/** The statement with "?" in place of its literals, fit for the log. */
export function withoutValues(sql: string): string {
  return sql.replace(/'[^']*(?:''[^']*)*(?:'|$)|\b\d+(?:\.\d+)?\b/g, '?')
}

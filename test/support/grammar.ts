// Asks a published grammar of a database whether statements have the right form. It knows no tables and no types.

import type { ANTLRErrorListener, Token } from 'antlr4ts'
import { withoutValues } from '../../runtime/trace/withoutValues'

export type Grammar = 'TSQL' | 'PLSQL'

/** The shapes of statements that were found right. */
const known = new Set<string>()

export async function mustHaveForm(grammar: Grammar, sql: string): Promise<void> {
  const shape = `${grammar} ${withoutValues(sql).replaceAll(/\[[^\]]*\]|"[^"]*"/g, 'name')}`
  if (known.has(shape)) return
  // Nearly a second goes into loading it.
  const { antlr4tsSQL, SQLDialect } = await import('antlr4ts-sql')
  const faults: string[] = []
  const listener: ANTLRErrorListener<Token> = {
    syntaxError: (_recognizer, _symbol, line, column, message) =>
      void faults.push(`line ${line}, column ${column}: ${message.slice(0, 100)}`),
  }
  const judge = new antlr4tsSQL(SQLDialect[grammar])
  judge.getParseTree(judge.getParser(judge.getTokens(sql, [listener]), [listener]))
  if (faults.length > 0) throw new Error(`The grammar doesn't take this: ${faults[0]}\n${sql}`)
  known.add(shape)
}

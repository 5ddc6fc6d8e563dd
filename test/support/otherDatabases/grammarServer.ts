// Asks published grammars of databases whether statements have the right form. They know no tables and no types. A process of
// its own does it for all tests of a run, because a grammar needs seconds until it is fast.

import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import type { ANTLRErrorListener, Token } from 'antlr4ts'
import { antlr4tsSQL, SQLDialect } from 'antlr4ts-sql'

export type Grammar = 'TSQL' | 'PLSQL'

function findFault(grammar: Grammar, sql: string): string {
  const faults: string[] = []
  const listener: ANTLRErrorListener<Token> = {
    syntaxError: (_recognizer, _symbol, line, column, message) =>
      void faults.push(`line ${line}, column ${column}: ${message.slice(0, 100)}`),
  }
  const judge = new antlr4tsSQL(SQLDialect[grammar])
  // This grammar reads files, where each statement ends so.
  const whole = grammar === 'PLSQL' && !sql.endsWith(';') ? `${sql};` : sql
  judge.getParseTree(judge.getParser(judge.getTokens(whole, [listener]), [listener]))
  return faults[0] ?? ''
}

// While it judges a long statement, requests wait. If it ended idle connections, those of such requests would go, too.
const server = createServer({ keepAliveTimeout: 0 }, (request, response) => {
  text(request).then(
    (sql) => response.end(findFault(request.url!.slice(1) as Grammar, sql)),
    (error: Error) => response.destroy(error),
  )
}).listen(0, '127.0.0.1', () => console.log(`port ${(server.address() as AddressInfo).port}`))

// One connection to a PostgreSQL server.

import pg from 'pg'
import type { PoolClient, PoolConfig, QueryResult } from 'pg'
import type { DriverConnection, Row, StatementResult } from '../driver'
import { UnknownOutcomeError } from '../statementError'
import { wasCommitted } from './lostCommit'
import { columnsOf } from './preparedTexts'
import type { PreparedTexts } from './preparedTexts'

/** Error codes of a server that closes the connection. They don't tell whether the statement was done. */
const LAST_WORDS = /^(?:08|57P|25P03|25P04)/
/** Error codes for a prepared statement that no longer fits its tables, or that the server has forgotten. */
const OUTDATED = new Set(['0A000', '26000'])

interface Answer {
  /** One for each statement of the text. */
  readonly results: readonly QueryResult<Row>[]
  /** The name of a prepared statement. */
  readonly name: string | undefined
}

export class PostgresConnection implements DriverConnection {
  usable = true
  /** Settles when the statement that was sent last has ended. */
  private lastEnd: Promise<unknown> = Promise.resolve()
  /** The server's number of the open transaction. With it one can ask later how the transaction ended. */
  private transactionId = ''
  private readonly onError = (): void => {
    this.usable = false
  }

  /** `options`: the client has connected with them. */
  constructor(
    private readonly client: PoolClient,
    private readonly options: PoolConfig,
    private readonly prepared: PreparedTexts,
  ) {
    client.on('error', this.onError)
  }

  async query(sql: string, parameters: readonly unknown[], readOnly: boolean): Promise<StatementResult> {
    // A text with several statements gives several results. The first one counts.
    const { results, name } = await this.run(sql, parameters)
    const { rows, rowCount, fields } = results[0]!
    return {
      rows,
      affectedRows: rowCount ?? 0,
      insertId: readOnly ? undefined : insertId(rows),
      columns: name === undefined ? columnsOf(fields) : this.prepared.describe(name, fields),
    }
  }

  async begin(): Promise<void> {
    const { results } = await this.run('begin; select pg_current_xact_id()::text as id')
    this.transactionId = String(results[1]!.rows[0]!.id)
  }

  async commit(): Promise<void> {
    await this.lastEnd
    this.mustBeUsable()
    try {
      // After a failed statement the server answers a commit by rolling back, and calls that no error.
      const { results } = await this.run('commit')
      if (results[0]!.command === 'ROLLBACK') throw new Error('The database has rolled the transaction back')
    } catch (error) {
      if (this.usable) throw error
      await this.findOutcome(error)
    }
  }

  async rollback(): Promise<void> {
    await this.run('rollback')
  }

  release(): void {
    this.client.off('error', this.onError)
    // Nobody else may get a connection whose transaction is still open.
    this.client.release(!this.usable || this.client.getTransactionStatus() !== 'I')
  }

  /** Only the answer to the commit is missing. The transaction has ended one way or the other. */
  private async findOutcome(cause: unknown): Promise<void> {
    const isCommitted = await wasCommitted(this.transactionId, this.options)
    if (isCommitted === undefined) throw new UnknownOutcomeError(cause)
    if (!isCommitted) throw cause
  }

  /** Runs one statement after another. Each ends, at the latest by its time limit. */
  private run(sql: string, parameters: readonly unknown[] = []): Promise<Answer> {
    const results = this.lastEnd.then(() => this.send(sql, parameters))
    this.lastEnd = results.catch(() => undefined)
    return results
  }

  private async send(sql: string, parameters: readonly unknown[]): Promise<Answer> {
    this.mustBeUsable()
    const prepared = this.prepared.find(sql, parameters)
    try {
      const results: QueryResult<Row> | QueryResult<Row>[] = await this.client.query<Row>(
        prepared ?? { text: sql, values: [...parameters] },
      )
      return { results: [results].flat(), name: prepared?.name }
    } catch (error) {
      const { code = '' } = error instanceof pg.DatabaseError ? error : {}
      if (prepared && OUTDATED.has(code)) {
        this.prepared.forget()
        // The statement hasn't run, so it can be sent again. Only a transaction is lost with it.
        if (this.client.getTransactionStatus() === 'I') return this.send(sql, parameters)
      }
      // Without an answer from the server nobody knows whether the statement still runs.
      if (!(error instanceof pg.DatabaseError) || LAST_WORDS.test(code)) this.usable = false
      throw error
    }
  }

  private mustBeUsable(): void {
    if (!this.usable) throw new Error('The connection to the database is lost')
  }
}

/** An insert returns the new value of the counting column under this name. */
function insertId(rows: readonly Row[]): number | undefined {
  const counter = rows.length === 1 ? rows[0]!.counter : undefined
  return typeof counter === 'number' && counter > 0 ? counter : undefined
}

// One connection to a PostgreSQL server.

import pg from 'pg'
import type { PoolClient, PoolConfig, QueryResult } from 'pg'
import type { DriverConnection, ResultColumn, Row, StatementResult } from '../driver'
import { UnknownOutcomeError } from '../statementError'
import { wasCommitted } from './lostCommit'
import { canBind, isPrepared, PreparedRun } from './preparedRun'
import type { PreparedText, PreparedTexts } from './preparedTexts'
import { columnsOf, readRow } from './rowLayout'

/** Error codes of a server that closes the connection. They don't tell whether the statement was done. */
const LAST_WORDS = /^(?:08|57P|25P03|25P04)/
/**
 * Error codes for a prepared statement that no longer fits its tables, or that the server has forgotten. The server keeps
 * the types that its values had at first, so a column of another type is compared with the wrong one.
 */
const OUTDATED = new Set(['0A000', '26000', '42804', '42883'])

interface Answer {
  readonly rows: readonly Row[]
  readonly affectedRows: number
  readonly columns: readonly ResultColumn[]
  /** The first word of the statement that was done. */
  readonly command?: string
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
    // A text with several statements gives several answers. The first one counts.
    const [answer] = await this.run(sql, parameters)
    const { rows, affectedRows, columns } = answer!
    return { rows, affectedRows, insertId: readOnly ? undefined : insertId(rows), columns }
  }

  async begin(): Promise<void> {
    const answers = await this.run('begin; select pg_current_xact_id()::text as id')
    this.transactionId = String(answers[1]!.rows[0]!.id)
  }

  async commit(): Promise<void> {
    await this.lastEnd
    this.mustBeUsable()
    try {
      // After a failed statement the server answers a commit by rolling back, and calls that no error.
      const [answer] = await this.run('commit')
      if (answer!.command === 'ROLLBACK') throw new Error('The database has rolled the transaction back')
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
  private run(sql: string, parameters: readonly unknown[] = []): Promise<Answer[]> {
    const results = this.lastEnd.then(() => this.send(sql, parameters))
    this.lastEnd = results.catch(() => undefined)
    return results
  }

  private async send(sql: string, parameters: readonly unknown[]): Promise<Answer[]> {
    this.mustBeUsable()
    const prepared = parameters.every(canBind) ? this.prepared.find(sql, parameters) : undefined
    try {
      if (prepared) return [await this.runPrepared(prepared)]
      const results: QueryResult<Row> | QueryResult<Row>[] = await this.client.query<Row>({
        text: sql,
        values: [...parameters],
      })
      return [results].flat().map(({ rows, rowCount, fields, command }) => {
        return { rows, affectedRows: rowCount ?? 0, columns: columnsOf(fields), command }
      })
    } catch (error) {
      const { code = '' } = error instanceof pg.DatabaseError ? error : {}
      // A statement that the server has never accepted is wrong by itself, and tells nothing of the others.
      if (prepared && OUTDATED.has(code) && isPrepared(this.client, prepared.name)) {
        this.prepared.forget()
        // The statement hasn't run, so it can be sent again. Only a transaction is lost with it.
        if (this.client.getTransactionStatus() === 'I') return this.send(sql, parameters)
      }
      // Without an answer from the server nobody knows whether the statement still runs.
      if (!(error instanceof pg.DatabaseError) || LAST_WORDS.test(code)) this.usable = false
      throw error
    }
  }

  private async runPrepared({ name, text, values }: PreparedText): Promise<Answer> {
    const known = this.prepared.layoutOf(this.client, name)
    const run = await new Promise<PreparedRun>((resolve, reject) => {
      const started = new PreparedRun(name, text, values, !known, (error) =>
        error ? reject(error) : resolve(started),
      )
      this.client.query(started)
    })
    const layout = known ?? this.prepared.describe(this.client, name, run.fields)
    return {
      rows: run.rows.map((row) => readRow(layout, row)),
      affectedRows: Number(run.done.split(' ').at(-1)),
      columns: layout.columns,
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

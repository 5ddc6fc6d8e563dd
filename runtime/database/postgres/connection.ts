// One connection to a PostgreSQL server.

import pg from 'pg'
import type { PoolClient, PoolConfig, QueryResult } from 'pg'
import type { DriverConnection, ResultColumn, Row, StatementResult } from '../driver'
import { quoteString } from '../sql/sqlValues'
import { UnknownOutcomeError } from '../statementError'
import { WAIT_FOR_DISK, wasCommitted } from './lostCommit'
import type { OpenTransaction } from './lostCommit'
import { canBind, isPrepared, PreparedBatch, PreparedRun } from './preparedRun'
import type { PreparedText, PreparedTexts } from './preparedTexts'
import { columnsOf, readRow } from './rowLayout'

/** Error codes of a server that closes the connection. They don't tell whether the statement was done. */
const LAST_WORDS = /^(?:08|57P|25P03|25P04)/
/** The code for a transaction whose next statement hasn't come in time. */
const IDLE = '25P03'
const WAS_IDLE =
  'The database has ended a transaction that waited too long for something else, maybe for a session that waits for its records'
/**
 * Error codes for a prepared statement that no longer fits its tables, or that the server has forgotten. The server keeps
 * the types that its values had at first, so a column of another type is compared with the wrong one.
 */
const OUTDATED = new Set(['0A000', '26000', '42804', '42883'])

/**
 * A commit keeps its locks until the disk has written it. On a busy disk that takes long, and all who want the same lock
 * would wait for one writing after the other. So a transaction ends at once, and only its caller waits for the disk, which
 * writes for many at a time.
 *
 * Others can read the changes by then. Whoever acts on them outside of the database reads them in a transaction, which waits
 * for all that it has seen, also when it writes nothing.
 */
const BEGIN: readonly PreparedText[] = [
  { name: 'begin', text: 'begin', values: [] },
  {
    name: 'transaction',
    text: `select pg_current_xact_id()::text as id, set_config('synchronous_commit', 'off', true)`,
    values: [],
  },
]
const COMMIT = `commit; select ${WAIT_FOR_DISK}`

/** Waits for the lock with this name, and holds it to the end of the transaction. */
export const LOCK_INSIDE = 'pg_advisory_xact_lock(hashtextextended($1, 0))'

interface Answer {
  readonly rows: readonly Row[]
  readonly affectedRows: number
  readonly columns: readonly ResultColumn[]
  /** The first word of the statement that was done. */
  readonly command?: string
}

/** A statement that waits for its turn. */
interface Waiting {
  readonly sql: string
  readonly parameters: readonly unknown[]
  readonly readOnly: boolean
  /** Null for one that isn't prepared. Missing until somebody has looked. */
  prepared?: PreparedText | null | undefined
  /** Its caller reads the answers, and gets the errors of that. */
  readonly resolve: (read: () => Answer[]) => void
  readonly reject: (error: unknown) => void
}

type WaitingPrepared = Waiting & { prepared: PreparedText }

export class PostgresConnection implements DriverConnection {
  usable = true
  private waiting: Waiting[] = []
  /** Settles when nothing waits any more. */
  private work: Promise<void> | undefined
  /** With this one can ask later how the transaction has ended. */
  private transaction: OpenTransaction | undefined
  private loss = 'The connection to the database is lost'
  private readonly onError = (error: Error): void => {
    this.usable = false
    if (error instanceof pg.DatabaseError && error.code === IDLE) this.loss = WAS_IDLE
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
    const [answer] = await this.run(sql, parameters, readOnly)
    const { rows, affectedRows, columns } = answer!
    return { rows, affectedRows, insertId: readOnly ? undefined : insertId(rows), columns }
  }

  /** Leaves together with the first statement, which fails when this does. */
  async begin(): Promise<void> {
    const start = performance.now()
    Promise.all(BEGIN.map((prepared) => this.run(prepared.text, [], false, prepared))).then(
      (answers) => (this.transaction = { id: String(answers.at(-1)![0]!.rows[0]!.id), start }),
      // Whatever comes now would be stored by itself.
      () => (this.usable = false),
    )
  }

  async commit(): Promise<void> {
    await this.store(COMMIT)
  }

  async commitUnderLock(lock: string, statement: string): Promise<readonly Row[] | undefined> {
    const answers = await this.store(
      `select ${LOCK_INSIDE.replace('$1', () => quoteString(lock))};\n${statement};\n${COMMIT}`,
    )
    return answers?.[1]!.rows
  }

  async rollback(): Promise<void> {
    await this.run('rollback')
  }

  release(): void {
    this.client.off('error', this.onError)
    // Nobody else may get a connection whose transaction is still open.
    this.client.release(!this.usable || this.client.getTransactionStatus() !== 'I')
  }

  /** `text`: ends with a commit. Nothing comes back when its answer got lost. */
  private async store(text: string): Promise<Answer[] | undefined> {
    await this.work
    this.mustBeUsable()
    const answers = await this.run(text).catch((error: unknown) => this.findOutcome(error))
    // After a failed statement the server answers a commit by rolling back, and calls that no error.
    if (answers?.some(({ command }) => command === 'ROLLBACK'))
      throw new Error('The database has rolled the transaction back')
    return answers
  }

  /** The error doesn't tell how the transaction has ended. */
  private async findOutcome(cause: unknown): Promise<undefined> {
    const isCommitted = await wasCommitted(this.transaction!, this.options)
    if (isCommitted === undefined) throw new UnknownOutcomeError(cause)
    if (!isCommitted) throw cause
    return undefined
  }

  /** Runs one statement after another. Each ends, at the latest by its time limit. */
  private async run(
    sql: string,
    parameters: readonly unknown[] = [],
    readOnly = false,
    prepared?: PreparedText,
  ): Promise<Answer[]> {
    const read = await new Promise<() => Answer[]>((resolve, reject) => {
      this.waiting.push({ sql, parameters, readOnly, prepared, resolve, reject })
      this.work ??= this.sendAll()
    })
    return read()
  }

  private async sendAll(): Promise<void> {
    // Whatever else is asked for in this turn can leave together with the first statement.
    await new Promise<void>((resolve) => process.nextTick(resolve))
    while (this.waiting.length > 0) {
      const together = this.takeTogether()
      await (together.length > 0 ? this.sendPrepared(together) : this.send(this.waiting.shift()!))
    }
    this.work = undefined
  }

  /**
   * Takes the next prepared statements that may leave together. When one fails, the server undoes those before it. So
   * they must only read, or belong to a transaction, which is lost anyway.
   */
  private takeTogether(): WaitingPrepared[] {
    const isOpen = this.isOpenWith(this.waiting[0]!)
    const isPart = (statement: Waiting, i: number): statement is WaitingPrepared => {
      if (i > 0 && !isOpen && !(statement.readOnly && this.waiting[0]!.readOnly)) return false
      const { sql, parameters } = statement
      statement.prepared ??= (parameters.every(canBind) && this.prepared.find(sql, parameters)) || null
      return statement.prepared !== null
    }
    const end = this.waiting.findIndex((statement, i) => !isPart(statement, i))
    return this.waiting.splice(0, end < 0 ? this.waiting.length : end) as WaitingPrepared[]
  }

  /** Whether there is a transaction, or the statement begins one. */
  private isOpenWith({ prepared }: Waiting): boolean {
    return this.client.getTransactionStatus() === 'T' || prepared === BEGIN[0]
  }

  private async send({ sql, parameters, resolve, reject }: Waiting): Promise<void> {
    try {
      this.mustBeUsable()
      const results: QueryResult<Row> | QueryResult<Row>[] = await this.client.query<Row>({
        text: sql,
        values: [...parameters],
      })
      resolve(() =>
        [results].flat().map(({ rows, rowCount, fields, command }) => {
          return { rows, affectedRows: rowCount ?? 0, columns: columnsOf(fields), command }
        }),
      )
    } catch (error) {
      this.noteFailure(error)
      reject(error)
    }
  }

  private async sendPrepared(statements: readonly WaitingPrepared[]): Promise<void> {
    const runs = statements.map(({ prepared }) => {
      return new PreparedRun(prepared, !this.prepared.layoutOf(this.client, prepared.name))
    })
    // An error may come before the client library knows what has become of the transaction.
    const isAlone = !this.isOpenWith(statements[0]!)
    const { done, error } = await this.runTogether(runs)
    statements.slice(0, done).forEach(({ resolve }, i) => resolve(() => [this.read(runs[i]!)]))
    const [failed, ...later] = statements.slice(done)
    if (!failed) return
    const isOutdated = this.noteFailure(error, failed.prepared)
    // The statement hasn't run, so it can be sent again. Only a transaction is lost with it.
    const isRepeated = isOutdated && isAlone
    if (!isRepeated) failed.reject(error)
    const left = isRepeated ? [failed, ...later] : later
    this.waiting.unshift(...left.map((statement) => ({ ...statement, prepared: undefined })))
  }

  /** Gives the number of statements that were done, and the error of the next one. */
  private async runTogether(runs: readonly PreparedRun[]): Promise<{ done: number; error?: unknown }> {
    // Each statement may take as long as if it had left alone.
    const limit = (this.options.query_timeout ?? 0) * runs.length
    try {
      this.mustBeUsable()
      const error = await new Promise<Error | null>((resolve) => {
        this.client.query(new PreparedBatch(runs, resolve, limit))
      })
      return { done: runs.filter(({ done }) => done).length, error }
    } catch (error) {
      return { done: 0, error }
    }
  }

  private read({ statement: { name }, rows, fields, done }: PreparedRun): Answer {
    const layout =
      this.prepared.layoutOf(this.client, name) ?? this.prepared.describe(this.client, name, fields)
    return {
      rows: rows.map((row) => readRow(layout, row)),
      affectedRows: Number(done.split(' ').at(-1)),
      columns: layout.columns,
    }
  }

  /** Whether the prepared statement no longer fits its tables. */
  private noteFailure(error: unknown, prepared?: PreparedText): boolean {
    const { code = '' } = error instanceof pg.DatabaseError ? error : {}
    // Without an answer from the server nobody knows whether the statement still runs.
    if (!(error instanceof pg.DatabaseError) || LAST_WORDS.test(code)) this.usable = false
    // A statement that the server has never accepted is wrong by itself, and tells nothing of the others.
    const isOutdated = prepared && OUTDATED.has(code) && isPrepared(this.client, prepared.name)
    if (isOutdated) this.prepared.forget()
    return isOutdated === true
  }

  private mustBeUsable(): void {
    if (!this.usable) throw new Error(this.loss)
  }
}

/** An insert returns the new value of the counting column under this name. */
function insertId(rows: readonly Row[]): number | undefined {
  const counter = rows.length === 1 ? rows[0]!.counter : undefined
  return typeof counter === 'number' && counter > 0 ? counter : undefined
}

// One connection to a PostgreSQL server.

import pg from 'pg'
import type { PoolClient, QueryResult } from 'pg'
import type { DriverConnection, Row, StatementResult } from '../driver'

export class PostgresConnection implements DriverConnection {
  usable = true
  /** Ends with the statement that was sent last. */
  private lastEnd: Promise<unknown> = Promise.resolve()
  private readonly onError = (): void => {
    this.usable = false
  }

  constructor(private readonly client: PoolClient) {
    client.on('error', this.onError)
  }

  async query(sql: string, parameters: readonly unknown[], readOnly: boolean): Promise<StatementResult> {
    const result = await this.run(sql, parameters)
    const { rows, rowCount, fields } = result
    return {
      rows,
      affectedRows: rowCount ?? 0,
      insertId: readOnly ? undefined : insertId(rows),
      columns: fields.map(({ name, dataTypeID }) => ({ name, typeId: dataTypeID })),
    }
  }

  async begin(): Promise<void> {
    await this.run('begin')
  }

  async commit(): Promise<void> {
    // After a failed statement the server rolls back instead, and calls that no error.
    const { command } = await this.run('commit')
    if (command === 'ROLLBACK') throw new Error('The database has rolled the transaction back')
  }

  async rollback(): Promise<void> {
    await this.run('rollback')
  }

  release(): void {
    this.client.off('error', this.onError)
    // Whoever gets the connection next must not land in a transaction that was left open.
    this.client.release(!this.usable || this.client.getTransactionStatus() !== 'I')
  }

  /** One statement after another; each ends, if only by its time limit. */
  private run(sql: string, parameters: readonly unknown[] = []): Promise<QueryResult<Row>> {
    const result = this.lastEnd.then(() => this.send(sql, parameters))
    this.lastEnd = result.catch(() => undefined)
    return result
  }

  private async send(sql: string, parameters: readonly unknown[]): Promise<QueryResult<Row>> {
    if (!this.usable) throw new Error('The connection to the database is lost')
    try {
      const result: QueryResult<Row> | QueryResult<Row>[] = await this.client.query<Row>(sql, [...parameters])
      // Several statements in one text give several results, of which the first counts.
      return Array.isArray(result) ? result[0]! : result
    } catch (error) {
      // Without an answer from the server nobody knows what the statement still does.
      if (!(error instanceof pg.DatabaseError)) this.usable = false
      throw error
    }
  }
}

/** The new value of a counting column, which the insert returns under this name. */
function insertId(rows: readonly Row[]): number | undefined {
  const counter = rows.length === 1 ? rows[0]!.counter : undefined
  return typeof counter === 'number' && counter > 0 ? counter : undefined
}

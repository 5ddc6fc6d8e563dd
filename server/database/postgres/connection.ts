// One connection to a PostgreSQL server.

import type { PoolClient, QueryResult } from 'pg'
import type { DriverConnection, Row, StatementResult } from '../driver'
import { TurnQueue } from '../turnQueue'

export class PostgresConnection implements DriverConnection {
  usable = true
  private readonly turns = new TurnQueue()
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

  /** Several statements in one text give several results, of which the first counts. */
  private async run(sql: string, parameters: readonly unknown[] = []): Promise<QueryResult<Row>> {
    const result: QueryResult<Row> | QueryResult<Row>[] = await this.turns.run(() =>
      this.client.query<Row>(sql, [...parameters]),
    )
    return Array.isArray(result) ? result[0]! : result
  }
}

/** The new value of a counting column, which the insert returns under this name. */
function insertId(rows: readonly Row[]): number | undefined {
  const counter = rows.length === 1 ? rows[0]!.counter : undefined
  return typeof counter === 'number' && counter > 0 ? counter : undefined
}

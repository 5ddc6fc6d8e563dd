// SQL Server, for databases that an application finds on its customers' servers. No real one has been tried yet.

import { quoteString } from '../sql/sqlValues'
import type { StatementResult } from '../driver'
import type { OffsetPage } from '../execution'
import type { QueryObject } from '../query'
import { ServerDatabase } from '../server'
import { SqlServerCompiler } from './compiler'
import type { SqlServerOptions, SqlServerPools } from './connection'
import { beforeDelete } from './secondWays'
import { SqlServerDdl } from './sqlServerDdl'

const CREATION = [
  'create database @name collate Latin1_General_CS_AI',
  'alter database @name set auto_shrink on',
  'alter database @name set recursive_triggers on',
  'alter database @name set recovery simple',
  // Otherwise whoever reads waits for all who write.
  'alter database @name set read_committed_snapshot on',
]

export abstract class SQLServer extends ServerDatabase<SqlServerOptions> {
  protected abstract override readonly pools: SqlServerPools

  override readonly compiler = new SqlServerCompiler(this)
  protected override readonly ddl = new SqlServerDdl(this.compiler)

  override get defaultSchema(): string {
    return 'dbo'
  }

  /** Creates the database where it is missing. */
  override async createDb(): Promise<void> {
    if (this.remoteConnector) return
    const { database = '', ...server } = this.poolOptions()
    const connection = await this.pools.connect({ ...server, database: 'master' }, this.app?.application)
    try {
      const { rows } = await connection.query('select db_id(@P1) as id', [database], true)
      if (rows[0]?.id !== null) return
      const name = this.compiler.quote(database, true)
      for (const statement of CREATION)
        await connection.query(
          statement.replace('@name', () => name),
          [],
          false,
        )
    } finally {
      connection.release()
    }
  }

  /** The server doesn't reach all rows that go with others. */
  override async write(query: QueryObject): Promise<StatementResult> {
    const { tables } = this.schema
    if (query.type !== 'd' || beforeDelete(query, tables).next().done) return super.write(query)
    return this.transaction(async () => {
      const where = await this.findForChange(query)
      if (!where) return { rows: [], affectedRows: 0 }
      const { alias: _, ...found } = { ...query, where }
      for (const step of beforeDelete(found, tables)) await super.write(step)
      return super.write(found)
    })
  }

  protected override countingColumnsSQL(table: string, schema: string): string {
    return `select name as "name" from sys.columns
where is_identity = 1 and object_id = object_id(${quoteString(`${this.quote(schema)}.${this.quote(table)}`)})`
  }

  // Inside another select a hand-written one can only be ordered to choose its first rows.

  override countRows(sql: string, parameters?: readonly unknown[]): Promise<number> {
    return super.countRows(isOnlyOrdered(sql) ? `${sql} offset 0 rows` : sql, parameters)
  }

  override queryOffsetPaging(page: OffsetPage): Promise<StatementResult> {
    const { sql, parameters, limit, offset } = page
    return isOnlyOrdered(sql)
      ? this.executeSQL(`${sql} offset ${offset} rows fetch next ${limit} rows only`, true, parameters)
      : super.queryOffsetPaging(page)
  }

  /** This view doesn't tell which column is referred to. Both keys have their columns in the same order. */
  protected override foreignKeysSQL(table: string, schema: string): string {
    return super
      .foreignKeysSQL(table, schema)
      .replace('KCU1.POSITION_IN_UNIQUE_CONSTRAINT', 'KCU1.ORDINAL_POSITION')
  }

  /** "mssql://user:password@host:port/database". What stands behind "?" are options of the client library. */
  protected override readAddress(text: string): SqlServerOptions {
    const { hostname, port, username, password, pathname, searchParams } = new URL(text)
    const options = [...searchParams].map(([name, value]) => [
      name,
      /^(?:true|false|\d+)$/.test(value) ? JSON.parse(value) : value,
    ])
    return {
      server: hostname,
      ...(port && { port: Number(port) }),
      user: decodeURIComponent(username),
      password: decodeURIComponent(password),
      database: decodeURIComponent(pathname.slice(1)),
      ...Object.fromEntries(options),
    }
  }

  protected override limitOptions(): Partial<SqlServerOptions> {
    return {
      connectionTimeout: this.connectionTimeout,
      requestTimeout: this.statementTime,
      pool: { max: this.maxConnections, min: 0, acquireTimeoutMillis: this.connectionTimeout },
    }
  }
}

/** Whether the select has an order, and takes all rows. */
function isOnlyOrdered(select: string): boolean {
  let text = select.replaceAll(/'[^']*'/g, '')
  for (let inner = ''; inner !== text; text = text.replaceAll(/\([^()]*\)/g, '')) inner = text
  return /\border\s+by\b/i.test(text) && !/\b(?:top|offset)\b/i.test(text)
}

/** Binds the class to its pools. */
export function sqlServerClass(pools: SqlServerPools) {
  return class extends SQLServer {
    protected override readonly pools = pools
  }
}

// Runs the cloud's statements on the databases of the configuration.

import type { ConnectorCommand } from '../common/connectorProtocol'
import type { DriverConnection, StatementResult } from '../runtime/database/driver'
import { fromJson, toJson } from '../runtime/database/remote'
import type { RemoteResult } from '../runtime/database/remote'
import type { ServerDatabase } from '../runtime/database/server'
import { ClosedError } from './client'
import type { Client } from './client'
import type { Configuration, DatabasePlace } from './configuration'

type Source = ServerDatabase<object>

/** Each is loaded with its first connection. */
const KINDS: Readonly<Record<DatabasePlace['kind'], () => Promise<new () => Source>>> = {
  async postgres() {
    const { postgresClass } = await import('../runtime/database/postgres/postgres')
    const { PostgresPools } = await import('../runtime/database/postgres/pools')
    return postgresClass(new PostgresPools())
  },
  async mysql() {
    const { mysqlClass } = await import('../runtime/database/mysql/mysql')
    const { MysqlPools } = await import('../runtime/database/mysql/connection')
    return mysqlClass(new MysqlPools())
  },
}

const MOST_CONNECTIONS = 10

export class Databases {
  private readonly places: ReadonlyMap<string, DatabasePlace>
  private readonly sources = new Map<string, Promise<Source>>()

  constructor(
    { databases = {} }: Configuration,
    private readonly log: (text: string) => void,
  ) {
    this.places = new Map(Object.entries(databases))
  }

  async run(client: Client, command: ConnectorCommand): Promise<unknown> {
    const { cmd, dm, cid, sql, pars, readOnly } = command
    const id = String(cid)
    if (cmd === 'open') {
      const connection = await this.connect(String(dm))
      // Meanwhile the one who asked may have gone.
      if (client.hasEnded) connection.release()
      else client.connections.set(id, connection)
      return undefined
    }
    if (cmd === 'ping') {
      const connection = await this.connect(String(dm))
      connection.release()
      return undefined
    }
    const connection = client.connections.get(id)
    if (!connection) throw new ClosedError('The connection to the database is closed')
    try {
      switch (cmd) {
        case 'execute':
          return await execute(connection, String(sql), pars as unknown[], Boolean(readOnly))
        case 'begin':
          return await connection.begin()
        case 'commit':
          return await connection.commit()
        case 'rollback':
          return await connection.rollback()
        case 'close':
          client.connections.delete(id)
          connection.release()
          return undefined
        default:
          throw new Error(`A database has no command ${cmd}`)
      }
    } catch (error) {
      if (!connection.usable) Object.assign(error as Error, { closed: true })
      throw error
    }
  }

  private async connect(name: string): Promise<DriverConnection> {
    const place = this.places.get(name)
    if (!place) throw new Error(`This connector has no database ${name}`)
    let source = this.sources.get(name)
    if (!source) this.sources.set(name, (source = createSource(place)))
    try {
      return await (await source).openApart()
    } catch (error) {
      // The cloud needn't know where the database is, or who connects to it.
      this.log(`No connection to the database ${name}: ${String(error)}`)
      throw new Error('The database cannot be reached', { cause: error })
    }
  }
}

async function createSource({ kind, address, connections }: DatabasePlace): Promise<Source> {
  const SourceClass = await KINDS[kind]()
  const source = new SourceClass()
  source.setOptions(address)
  source.maxConnections = connections ?? MOST_CONNECTIONS
  return source
}

async function execute(
  connection: DriverConnection,
  sql: string,
  parameters: readonly unknown[],
  readOnly: boolean,
): Promise<RemoteResult> {
  const start = Date.now()
  const result = await connection.query(sql, parameters.map(fromJson), readOnly)
  const { rows, affectedRows, insertId } = result
  const cols = columnNames(result)
  return {
    cols,
    types: result.columns?.map(({ typeId }) => typeId),
    rows: rows.map((row) => cols.map((name) => toJson(row[name]))),
    rowsAffected: affectedRows,
    insertId,
    times: { qry: Date.now() - start },
  }
}

function columnNames({ columns, rows }: StatementResult): string[] {
  return columns ? columns.map(({ name }) => name) : Object.keys(rows[0] ?? {})
}

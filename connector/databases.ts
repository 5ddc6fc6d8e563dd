// Runs the cloud's statements on the databases of the configuration.

import type { ConnectorCommand } from '../common/connectorProtocol'
import { unreachable } from '../runtime/database/clientPools'
import type { Log } from '../runtime/database/clientPools'
import type { DriverConnection, StatementResult } from '../runtime/database/driver'
import { fromJson, toJson } from '../runtime/database/remote'
import type { RemoteResult } from '../runtime/database/remote'
import type { ServerDatabase } from '../runtime/database/server'
import { ClosedError, releaseLater } from './client'
import type { Client, HeldConnection } from './client'
import type { Configuration, DatabasePlace } from './configuration'

/**
 * What the three steps of a connection have in common whatever the kind of database: options,
 * limit and opening.
 */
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
  async sqlserver() {
    const { sqlServerClass } = await import('../runtime/database/sqlserver/sqlServer')
    const { SqlServerPools } = await import('../runtime/database/sqlserver/connection')
    return sqlServerClass(new SqlServerPools())
  },
  async oracle() {
    const { oracleClass } = await import('../runtime/database/oracle/oracle')
    const { OraclePools } = await import('../runtime/database/oracle/connection')
    return oracleClass(new OraclePools())
  },
}

const MOST_CONNECTIONS = 10

/**
 * Holds one source for each named database, shared by all clients, whereas an open connection is
 * kept in the client that asked for it, under the id that the cloud chose.
 */
export class Databases {
  private readonly places: ReadonlyMap<string, DatabasePlace>
  /**
   * Filled at the first use of a name, so a database that nobody asks for loads no driver.
   */
  private readonly sources = new Map<string, Promise<Source>>()

  constructor(
    { databases = {} }: Configuration,
    private readonly log: (text: string) => void,
  ) {
    this.places = new Map(Object.entries(databases))
  }

  async run(client: Client, command: ConnectorCommand): Promise<unknown> {
    const { cmd, dm, cid } = command
    const id = String(cid)
    // Opens a connection and releases it at once: a ping succeeds only if the database itself can
    // be reached.
    if (cmd === 'ping') (await this.connect(String(dm))).release()
    else if (cmd === 'open') {
      const connection = await this.connect(String(dm))
      // Meanwhile the one who asked may have gone.
      if (client.hasEnded) connection.release()
      else client.connections.set(id, { connection, running: Promise.resolve() })
    } else {
      // All other commands need a connection that this client has opened before. ClosedError lets
      // the asker tell a connection that is gone from a statement that failed.
      const held = client.connections.get(id)
      if (!held) throw new ClosedError('The connection to the database is closed')
      if (cmd !== 'close') return runOn(held, command)
      // Removed from the map first, so no later command can find a connection that is about to be
      // released. `releaseLater` gets the whole held entry, with `running` for the work not yet
      // finished.
      client.connections.delete(id)
      releaseLater(held)
    }
    return undefined
  }

  private async connect(name: string): Promise<DriverConnection> {
    const place = this.places.get(name)
    if (!place) throw new Error(`This connector has no database ${name}`)
    let source = this.sources.get(name)
    // The promise is stored before anything is awaited. Two first commands at once thus share one
    // source; with two sources the limit on connections would apply to each separately.
    if (!source) this.sources.set(name, (source = createSource(place)))
    const log: Log = { log: (_level, text) => this.log(`${name}: ${text}`) }
    const opened = await source.catch((error: Error) => {
      throw unreachable(error, log)
    })
    return opened.openApart(log)
  }
}

async function createSource({ kind, address, connections }: DatabasePlace): Promise<Source> {
  const SourceClass = await KINDS[kind]()
  const source = new SourceClass()
  source.setOptions(address)
  // The limit holds for all clients of this database together, as they share the source. It is 10
  // if the configuration gives none.
  source.maxConnections = connections ?? MOST_CONNECTIONS
  return source
}

type Run = (connection: DriverConnection, command: ConnectorCommand) => Promise<unknown>

const COMMANDS: ReadonlyMap<unknown, Run> = new Map<unknown, Run>([
  ['execute', execute],
  ['begin', (connection) => connection.begin()],
  ['commit', (connection) => connection.commit()],
  ['rollback', (connection) => connection.rollback()],
])

/**
 * Runs one command on a held connection. An unknown command is refused before the connection is
 * touched.
 */
async function runOn(held: HeldConnection, command: ConnectorCommand): Promise<unknown> {
  const { connection } = held
  const run = COMMANDS.get(command.cmd)
  if (!run) throw new Error(`A database has no command ${command.cmd}`)
  const work = run(connection, command)
  // Settles when both the earlier work and this one have ended, and never rejects. After three
  // commands `running` thus covers all three, even if the second failed.
  held.running = Promise.allSettled([held.running, work])
  try {
    return await work
  } catch (error) {
    // Marks the error when the connection broke with it. The flag travels in the answer, so the
    // asker knows that not just this statement is lost but the connection too.
    if (!connection.usable) Object.assign(error as Error, { closed: true })
    throw error
  }
}

/**
 * Parameters and values pass through `fromJson` and `toJson`, since JSON alone has no bytes, dates
 * or NaN. Rows travel as lists in the order of `cols`: with the columns a and b, the row { a: 1,
 * b: 2 } becomes [1, 2].
 */
async function execute(
  connection: DriverConnection,
  { sql, pars, readOnly }: ConnectorCommand,
): Promise<RemoteResult> {
  const start = Date.now()
  const parameters = (pars as unknown[]).map(fromJson)
  const result = await connection.query(String(sql), parameters, Boolean(readOnly))
  const { rows, affectedRows, insertId } = result
  const cols = columnNames(result)
  return {
    cols,
    types: result.columns?.map(({ typeId }) => typeId),
    inUtc: true,
    rows: rows.map((row) => cols.map((name) => toJson(row[name]))),
    rowsAffected: affectedRows,
    insertId,
    times: { qry: Date.now() - start },
  }
}

/**
 * Without a description of the columns the names come from the first row, and an empty result then
 * has none. With one, even a result without rows names its columns.
 */
function columnNames({ columns, rows }: StatementResult): string[] {
  return columns ? columns.map(({ name }) => name) : Object.keys(rows[0] ?? {})
}

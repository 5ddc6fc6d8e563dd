// A database behind a cloud connector, which runs the statements beside it.

import { base64ToBuffer, bufferToBase64 } from '../../common/buffers'
import { generateUID24 } from '../../common/ids'
import { isRecord } from '../../common/values'
import type { Application } from '../application/application'
import { ConnectorError, LostConnectorError } from '../application/hostQuestions'
import type { ConnectorPlace } from '../application/hostQuestions'
import type { DriverConnection, Row, StatementResult } from './driver'
import { UnknownOutcomeError } from './statementError'

/**
 * Milliseconds for which an unused connection stays open: each opening is a way to the connector and back. Meanwhile other
 * processes may wait for it.
 */
const KEPT = 2000

/** What a connector answers to a statement. */
export interface RemoteResult {
  readonly cols: readonly string[]
  /** The database's codes of the columns' types, where it tells them. */
  readonly types?: readonly (number | undefined)[]
  /** Times without a zone are given as if they were in UTC. Connectors of former versions don't do that, nor say this. */
  readonly inUtc?: boolean
  /** A list of values for each row. */
  readonly rows: readonly (readonly unknown[])[]
  readonly rowsAffected: number
  readonly insertId?: number | undefined
  readonly times: { readonly qry: number }
}

type Unused = Map<RemoteConnection, NodeJS.Timeout>

/**
 * By the database and the key. All sessions share them: the connector has few connections, and would let the others wait
 * until one is given back.
 */
const unusedOnes = new WeakMap<Application, Map<string, Unused>>()

export class RemoteDatabase {
  /** `name`: the connector's name, a slash, and the database's name on the connector. */
  constructor(
    readonly name: string,
    private readonly key?: string,
  ) {}

  async connect(application: Application): Promise<DriverConnection> {
    const unused = this.unusedIn(application)
    // The last one first, so that those which aren't needed any more come to their end.
    for (const [connection, timer] of [...unused].reverse()) {
      clearTimeout(timer)
      unused.delete(connection)
      if (connection.usable) return connection
    }
    const [conn = '', dm] = this.name.split('/')
    const place = { conn, key: this.key }
    const connection = new RemoteConnection(application.hostQuestions, place, dm, () =>
      keep(connection, unused),
    )
    await connection.open()
    return connection
  }

  /** Fails when the connector or its database can't be reached. */
  async ping({ hostQuestions }: Application): Promise<void> {
    const [conn = '', dm] = this.name.split('/')
    await hostQuestions.askConnector({ conn, key: this.key }, { cmd: 'ping', dm })
  }

  private unusedIn(application: Application): Unused {
    const all = unusedOnes.get(application) ?? new Map<string, Unused>()
    unusedOnes.set(application, all)
    const place = JSON.stringify([this.name, this.key])
    const unused: Unused = all.get(place) ?? new Map()
    all.set(place, unused)
    return unused
  }
}

function keep(connection: RemoteConnection, unused: Unused): void {
  const end = (): void => {
    unused.delete(connection)
    connection.close()
  }
  unused.set(connection, setTimeout(end, KEPT).unref())
}

class RemoteConnection implements DriverConnection {
  private readonly id = generateUID24()
  private readonly ends: number
  private isLost = false
  private isInTransaction = false

  constructor(
    private readonly questions: Application['hostQuestions'],
    private readonly place: ConnectorPlace,
    private readonly database: string | undefined,
    /** Takes the connection back when another user can go on with it. */
    private readonly keep: () => void,
  ) {
    this.ends = questions.endsOf(place.conn)
  }

  get usable(): boolean {
    return !this.isLost && this.ends === this.questions.endsOf(this.place.conn)
  }

  async open(): Promise<void> {
    await this.ask('open')
  }

  async query(sql: string, parameters: readonly unknown[], readOnly: boolean): Promise<StatementResult> {
    const start = Date.now()
    const pars = parameters.map(toJson)
    const result = (await this.ask('execute', { sql, pars, readOnly })) as RemoteResult
    const { cols, types = [], inUtc = false, rows, rowsAffected, insertId, times } = result
    return {
      rows: rows.map((values) => readRow(cols, values)),
      affectedRows: rowsAffected,
      insertId,
      columns: cols.map((name, i) =>
        types[i] ? { name, typeId: types[i], holdsMoments: !inUtc } : { name },
      ),
      times: { ...times, net: Date.now() - start },
    }
  }

  async begin(): Promise<void> {
    this.isInTransaction = true
    await this.ask('begin')
  }

  async commit(): Promise<void> {
    try {
      await this.ask('commit')
    } catch (error) {
      throw error instanceof LostConnectorError ? new UnknownOutcomeError(error) : error
    }
    this.isInTransaction = false
  }

  async rollback(): Promise<void> {
    await this.ask('rollback')
    this.isInTransaction = false
  }

  release(): void {
    if (this.usable && !this.isInTransaction) this.keep()
    else this.close()
  }

  close(): void {
    if (this.usable) this.questions.tellConnector(this.place, this.command('close'))
  }

  private async ask(cmd: string, more?: object): Promise<unknown> {
    if (!this.usable) throw new Error('The connection to the database is lost')
    try {
      return await this.questions.askConnector(this.place, this.command(cmd, more))
    } catch (error) {
      if (error instanceof ConnectorError && error.closed) this.isLost = true
      throw error
    }
  }

  private command(cmd: string, more?: object): { cmd: string } {
    return { cmd, cid: this.id, dm: this.database, ...more } as { cmd: string }
  }
}

function readRow(names: readonly string[], values: readonly unknown[]): Row {
  const row: Row = {}
  for (let i = 0; i < names.length; i++) row[names[i]!] = fromJson(values[i])
  return row
}

/** What JSON can't say is a record that names the value's type. */
export function toJson(value: unknown): unknown {
  if (value instanceof Uint8Array) return { type: 'buffer', data: bufferToBase64(value) }
  if (value instanceof Date) return { type: 'date', data: value.getTime() }
  if (typeof value === 'number' && !Number.isFinite(value)) return { type: 'number', data: String(value) }
  if (typeof value === 'bigint') return String(value)
  return typeof value === 'object' && value !== null ? { type: 'json', data: value } : value
}

export function fromJson(value: unknown): unknown {
  if (!isRecord(value)) return value
  const { type, data } = value
  if (type === 'buffer') return base64ToBuffer(String(data))
  if (type === 'date') return new Date(Number(data))
  return type === 'number' ? Number(data) : data
}

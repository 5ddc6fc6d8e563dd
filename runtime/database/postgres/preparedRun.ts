// Runs prepared statements. The client library could do that, too, but it asks for the columns at each run. With a few
// rows, reading the description of dozens of columns takes longer than reading the rows. And it waits for each answer
// before it sends the next statement.

import type { Client, ClientBase, Connection, FieldDef, Submittable } from 'pg'
import { plainText } from '../../../common/texts'
import { isNull } from '../../../common/values'
import type { PreparedText } from './preparedTexts'
import type { SentRow } from './rowLayout'

/** What the client library notes of a connection. */
interface Preparing extends Connection {
  /** The texts of the statements that the connection has prepared, by their names. */
  readonly parsedStatements: Readonly<Record<string, string>>
}

/** One statement and what the server has sent for it. */
export class PreparedRun {
  readonly rows: SentRow[] = []
  /** The columns, if the run has asked for them. */
  fields: readonly FieldDef[] = []
  /** What was done: "SELECT 20", "INSERT 0 1". */
  done = ''
  readonly values: (string | Buffer | null)[]

  constructor(
    readonly statement: PreparedText,
    readonly asksForColumns: boolean,
  ) {
    this.values = statement.values.map(forServer)
  }
}

/**
 * Statements that leave together. The server answers them in their order, and leaves out those that follow one that has
 * failed. The client library calls these methods with what the server sends.
 */
export class PreparedBatch implements Submittable {
  /** The number of statements that were done. */
  private done = 0

  constructor(
    readonly runs: readonly PreparedRun[],
    /** Called when all have ended, or one has failed. The client library puts its time limit around it. */
    public callback: (error: Error | null) => void,
    /** The client library's name for this limit, in milliseconds. */
    readonly query_timeout?: number,
  ) {}

  /** Under this name the client library notes what the server has prepared. */
  get name(): string | undefined {
    return this.current?.statement.name
  }

  get text(): string | undefined {
    return this.current?.statement.text
  }

  private get current(): PreparedRun | undefined {
    return this.runs[this.done]
  }

  submit(connection: Connection): void {
    const sent = new Set<string>()
    // All messages leave together.
    connection.stream.cork()
    for (const { statement, values, asksForColumns } of this.runs) {
      const { name, text } = statement
      if ((connection as Preparing).parsedStatements[name] === undefined && !sent.has(name))
        connection.parse({ name, text, types: [] }, true)
      sent.add(name)
      connection.bind({ statement: name, values }, true)
      if (asksForColumns) connection.describe({ type: 'P' }, true)
      connection.execute(null, true)
    }
    connection.sync()
    connection.stream.uncork()
  }

  handleRowDescription({ fields }: { fields: readonly FieldDef[] }): void {
    this.current!.fields = fields
  }

  handleDataRow({ fields }: { fields: SentRow }): void {
    this.current!.rows.push(fields)
  }

  handleCommandComplete({ text }: { text: string }): void {
    this.current!.done = text
    this.done++
  }

  handleReadyForQuery(): void {
    this.callback(null)
  }

  handleError(error: Error): void {
    this.callback(error)
  }
}

/** Whether the server has accepted the statement over this connection. */
export function isPrepared(client: ClientBase, name: string): boolean {
  const { connection } = client as Client
  return (connection as Preparing).parsedStatements[name] !== undefined
}

/** Lists, dates and other objects have forms that only the client library knows. */
export function canBind(value: unknown): boolean {
  return typeof value !== 'object' || value === null || value instanceof Uint8Array
}

function forServer(value: unknown): string | Buffer | null {
  if (isNull(value)) return null
  if (value instanceof Uint8Array) return Buffer.from(value.buffer, value.byteOffset, value.byteLength)
  return plainText(value)
}

// Runs a prepared statement. The client library could do that, too, but it asks for the columns at each run. With a few
// rows, reading the description of dozens of columns takes longer than reading the rows.

import type { Client, ClientBase, Connection, FieldDef, Submittable } from 'pg'
import { plainText } from '../../../common/texts'
import { isNull } from '../../../common/values'
import type { SentRow } from './rowLayout'

/** What the client library notes of a connection. */
interface Preparing extends Connection {
  /** The texts of the statements that the connection has prepared, by their names. */
  readonly parsedStatements: Readonly<Record<string, string>>
}

/** The client library calls these methods with what the server sends. */
export class PreparedRun implements Submittable {
  readonly rows: SentRow[] = []
  /** The columns, if the run has asked for them. */
  fields: readonly FieldDef[] = []
  /** What was done: "SELECT 20", "INSERT 0 1". */
  done = ''
  private readonly values: (string | Buffer | null)[]

  constructor(
    readonly name: string,
    readonly text: string,
    values: readonly unknown[],
    private readonly asksForColumns: boolean,
    /** Called when the statement has ended. The client library puts its time limit around it. */
    public callback: (error: Error | null) => void,
  ) {
    this.values = values.map(forServer)
  }

  submit(connection: Connection): void {
    const { name, text, values } = this
    // All messages leave together.
    connection.stream.cork()
    if ((connection as Preparing).parsedStatements[name] === undefined)
      connection.parse({ name, text, types: [] }, true)
    connection.bind({ statement: name, values }, true)
    if (this.asksForColumns) connection.describe({ type: 'P' }, true)
    connection.execute(null, true)
    connection.sync()
    connection.stream.uncork()
  }

  handleRowDescription({ fields }: { fields: readonly FieldDef[] }): void {
    this.fields = fields
  }

  handleDataRow({ fields }: { fields: SentRow }): void {
    this.rows.push(fields)
  }

  handleCommandComplete({ text }: { text: string }): void {
    this.done = text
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

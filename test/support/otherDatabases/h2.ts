// Databases in H2, each in the mode of another product. Only our own PostgreSQL client reaches it.

import { Socket } from 'node:net'
import pg from 'pg'
import { sharedServer } from './mariadb'

export interface H2Answer {
  readonly rows: Record<string, unknown>[]
  readonly count: number
  /** Names of the columns with a day and a time, but without a zone. */
  readonly moments: readonly string[]
}

export interface H2Connection {
  run(sql: string, parameters?: readonly unknown[]): Promise<H2Answer>
}

const { builtins } = pg.types
const MOMENT: number = builtins.TIMESTAMP
/** Values as a client of the other product gives them. */
const PARSERS: ReadonlyMap<number, (text: string) => unknown> = new Map<number, (text: string) => unknown>([
  [builtins.INT8, Number],
  [builtins.NUMERIC, Number],
  [builtins.DATE, (text) => new Date(`${text}T00:00:00Z`)],
  [MOMENT, (text) => new Date(`${text.replace(' ', 'T')}Z`)],
  [builtins.UUID, (text) => text.toUpperCase()],
])
const getTypeParser: typeof pg.types.getTypeParser = (id, format) =>
  PARSERS.get(id) ?? pg.types.getTypeParser(id, format)

/** Each new connection gives the whole database PostgreSQL's mode, so all of them are opened before the first statement. */
const CONNECTIONS = 12

export interface H2Database {
  /** A connection that nobody uses. Whoever takes it gives it back. */
  take(): H2Connection
  giveBack(connection: H2Connection): void
  drop(): Promise<void>
}

/** `creation` runs once, and `setup` on each connection. */
export async function createH2Database(
  creation: readonly string[],
  setup: readonly string[] = [],
): Promise<H2Database> {
  const name = `t${crypto.randomUUID().replaceAll('-', '')}`
  // It goes with its last connection.
  const { hostname, port, username, password } = new URL(await sharedServer('h2'))
  const place = { host: hostname, port: Number(port), user: username, password, database: `mem:${name}` }
  const clients = Array.from(
    { length: CONNECTIONS },
    () => new pg.Client({ ...place, types: { getTypeParser }, stream: promptSocket }),
  )
  await Promise.all(clients.map((client) => client.connect()))
  for (const statement of creation) await clients[0]!.query(statement)
  for (const client of clients) for (const statement of setup) await client.query(statement)
  const free = clients.map((client): H2Connection => ({
    run: (sql, values = []) => run(client, sql, values),
  }))
  return {
    take() {
      const connection = free.pop()
      if (!connection) throw new Error(`A test uses more than ${CONNECTIONS} connections`)
      return connection
    },
    giveBack: (connection) => void free.push(connection),
    async drop() {
      for (const client of clients) await client.end()
    },
  }
}

async function run(client: pg.Client, sql: string, parameters: readonly unknown[]): Promise<H2Answer> {
  const { rows, rowCount, fields } = await client.query<Record<string, unknown>>(sql, [...parameters])
  // The server writes all names in small letters.
  const names = new Map(fields.map((field) => [field.name, nameIn(sql, field.name)]))
  return {
    rows: rows.map((row) =>
      Object.fromEntries(Object.entries(row).map(([key, value]) => [names.get(key), value])),
    ),
    count: rowCount ?? 0,
    moments: fields.flatMap(({ name, dataTypeID }) => (dataTypeID === MOMENT ? names.get(name)! : [])),
  }
}

/** A message that the server ignores, and one byte of the message that ends each answer. */
const [NOTHING, END] = [Buffer.from('H\0\0\0\x04'), 'Z'.charCodeAt(0)]

/**
 * The server sends its answers in pieces, and each waits until we confirm the one before. That takes 40 milliseconds, unless
 * we have something to send.
 */
function promptSocket(): Socket {
  const socket = new Socket()
  return socket.on('data', (data) => data.at(-6) !== END && socket.write(NOTHING))
}

function nameIn(sql: string, name: string): string {
  if (sql.includes(`"${name}"`)) return name
  const words = sql.match(/\w+/g) ?? []
  return words.find((word) => word.toLowerCase() === name) ?? name
}

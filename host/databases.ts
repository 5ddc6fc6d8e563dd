// The application's own database, and those that it has besides. They are on the same server, and their names begin with that
// of its own, so that several installations don't share them.

import pg from 'pg'

/** The database exists already, or another process is creating it. */
const EXISTS = new Set(['42P04', '23505'])

/** Fails with the setting's name. The database's own sentence only says what is wrong with an address or a user. */
export async function mustOpen(databaseUrl: string): Promise<void> {
  const client = new pg.Client(databaseUrl)
  try {
    await client.connect()
  } catch (error) {
    const { message } = error as Error
    throw new Error(`The setting DATABASE_URL names a database that can't be opened: ${message}`, {
      cause: error,
    })
  }
  await client.end()
}

/** Fails when the server allows fewer connections than this host would take: the last ones would fail in a rush. */
export async function mustHaveRoom(databaseUrl: string, connections: number): Promise<void> {
  const [most] = await readTexts(databaseUrl, 'show max_connections')
  if (connections > Number(most))
    throw new Error(
      `The settings DATABASE_CONNECTIONS and WORKERS ask for ${connections} database connections, and the database allows ${most}`,
    )
}

/** The first column of all rows. */
export function readTexts(databaseUrl: string, statement: string): Promise<string[]> {
  return overConnection(databaseUrl, async (client) => {
    const { rows } = await client.query<string[]>({ text: statement, rowMode: 'array' })
    return rows.map(([text]) => text!)
  })
}

/** Works over a connection of its own. */
export async function overConnection<T>(
  databaseUrl: string,
  work: (client: pg.Client) => Promise<T>,
): Promise<T> {
  const client = new pg.Client(databaseUrl)
  await client.connect()
  try {
    return await work(client)
  } finally {
    await client.end()
  }
}

/** The connection text for the others. Only the end of the name is missing. */
export function furtherDatabases(databaseUrl: string): string {
  const url = new URL(databaseUrl)
  url.pathname += '-'
  return url.href
}

/** Makes sure that the database exists. Resolves with the failure's text, if any. */
export async function createDatabase(databaseUrl: string, name: string): Promise<string | undefined> {
  const url = new URL(databaseUrl)
  const database = `${decodeURIComponent(url.pathname.slice(1))}-${name}`
  try {
    await overConnection(url.href, async (client) => {
      const { rowCount } = await client.query('select from pg_database where datname = $1', [database])
      if (!rowCount) await client.query(`create database ${pg.escapeIdentifier(database)}`)
    })
    return undefined
  } catch (error) {
    const { code = '', message } = error as { code?: string; message: string }
    return EXISTS.has(code) ? undefined : message
  }
}

// Creates the databases that the application asks for.

import pg from 'pg'

const DUPLICATE_DATABASE = '42P04'

/** Makes sure that the database of the connection text exists. Resolves with the failure's text, if any. */
export async function createDatabase(databaseUrl: string, name: string): Promise<string | undefined> {
  const url = new URL(databaseUrl)
  const database = decodeURIComponent(url.pathname.slice(1)) || name
  url.pathname = '/postgres'
  const client = new pg.Client(url.href)
  try {
    await client.connect()
    await client.query(`create database ${pg.escapeIdentifier(database)}`)
    return undefined
  } catch (error) {
    const { code, message } = error as { code?: string; message: string }
    return code === DUPLICATE_DATABASE ? undefined : message
  } finally {
    await client.end()
  }
}

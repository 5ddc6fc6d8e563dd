// Databases for the apps. Each app has its own, however it names them. All code of an app shares one connection to a database.

import engineFile from 'sql.js/dist/sql-wasm-browser.wasm'
import { generateUID36 } from '../../common/ids'
import type { SqliteDatabase, SqliteResult } from '../../common/sqlite/engine'
import { SqlJsEngine } from '../../common/sqlite/sqlJsEngine'
import { plainText } from '../../common/texts'
import type { LauncherApp } from '../apps/app'
import { DatabaseFiles } from '../files/databaseFiles'
import { inBackground } from '../launcher/background'
import type { AdapterOf } from './adapter'
import { errorText } from './errors'

interface Connection {
  app: LauncherApp
  name: string
  database: Promise<SqliteDatabase>
  /** So often it was opened, and not closed yet. */
  users: number
  /** Statements run one after the other. */
  last: Promise<unknown>
  isInTransaction: boolean
  /** Of a statement that nobody waits for. The transaction ends with it. */
  error?: string
}

interface LogEntry {
  cmd: string
  start: Date
  dur?: number
  [detail: string]: unknown
}

const NOTHING: SqliteResult = { rows: [], affectedRows: 0 }
/** But not "rollback to" a savepoint, after which the transaction goes on. */
const CONTROL = /^\s*(begin|commit|end|rollback)\b(?!.*\bto\b)/is
const READING = /^\s*(select|explain)\b/i
const NOT_OPEN = 'database not open'

export function sqlite(): AdapterOf<'sqlite'> {
  const storage = new DatabaseFiles()
  const locateFile = (): string => new URL(engineFile, import.meta.url).href
  const engine = new SqlJsEngine(
    async (config) => (await import('sql.js')).default({ ...config, locateFile }),
    storage,
  )
  const connections = new Map<string, Connection>()
  let isLogging = false
  let log: LogEntry[] | undefined

  /** Notes what is done, while somebody wants to know it. */
  const noted = async <T>(cmd: string, details: object, work: () => Promise<T>): Promise<T> => {
    if (!isLogging) return work()
    const entry: LogEntry = { cmd, start: new Date(), ...details }
    ;(log ??= []).push(entry)
    try {
      const result = await work()
      const { rows } = (result ?? {}) as Partial<SqliteResult>
      if (rows) entry.rows = rows.length
      return result
    } catch (error) {
      entry.error = errorText(error)
      throw error
    } finally {
      entry.dur = Date.now() - entry.start.getTime()
    }
  }

  const connect = (app: LauncherApp, name: string): [id: string, connection: Connection] => {
    const id = generateUID36()
    const database = engine.open(placeOf(app, name))
    const connection = { app, name, database, users: 0, last: Promise.resolve(), isInTransaction: false }
    connections.set(id, connection)
    return [id, connection]
  }

  const connectionOf = (id: unknown, app: LauncherApp): Connection => {
    const connection = connections.get(plainText(id))
    if (connection?.app !== app) throw new Error(NOT_OPEN)
    return connection
  }

  /** What a transaction has written that nobody has ended is undone: everything later would wait for its end. */
  const close = async (connection: Connection): Promise<void> => {
    const database = await connection.database
    await connection.last
    if (connection.isInTransaction) await database.rollback()
    await database.close()
  }

  return {
    operations: {
      openDatabase: ({ name }, { app }) =>
        noted('openDatabase', { name }, async () => {
          const known = [...connections].find(([, each]) => each.app === app && each.name === name)
          const [id, connection] = known ?? connect(app, plainText(name))
          connection.users++
          try {
            await connection.database
          } catch (error) {
            connections.delete(id)
            throw error
          }
          return id
        }),

      closeDatabase: ({ id }, { app }) =>
        noted('closeDatabase', { id }, async () => {
          const connection = connectionOf(id, app)
          if (--connection.users > 0) return 'ok'
          connections.delete(plainText(id))
          await close(connection)
          return 'ok'
        }),

      async query({ id, sql, params }, { app, cbId }) {
        const connection = connectionOf(id, app)
        const [text, values] = [plainText(sql ?? ''), Array.isArray(params) ? (params as unknown[]) : []]
        const details = { id, sql: text, ...(values.length > 0 && { params: values }) }
        const result = connection.last.then(() =>
          noted('query', details, () => run(connection, text, values)),
        )
        connection.last = result.catch(() => undefined)
        // A failure of a statement that nobody waits for comes back with the end of its transaction.
        if (cbId !== undefined) return result
        await result.catch((error: unknown) => (connection.error ??= errorText(error)))
        return undefined
      },

      deleteDatabase: ({ name }, { app }) =>
        noted('deleteDatabase', { name }, async () => {
          await storage.remove(placeOf(app, plainText(name)))
          return 'ok'
        }),

      logStart: () => void (isLogging = true),
      logStop: () => void (isLogging = false),
      logGet: () => log,
      logClear: () => void (log = undefined),
    },

    stopApp(app) {
      for (const [id, connection] of connections) {
        if (connection.app !== app) continue
        connections.delete(id)
        inBackground(close(connection))
      }
    },
  }
}

/** Transactions are begun and ended only once, whatever an app sends. */
async function run(connection: Connection, sql: string, values: readonly unknown[]): Promise<SqliteResult> {
  const database = await connection.database
  const { error, isInTransaction } = connection
  const control = CONTROL.exec(sql)?.[1]?.toLowerCase()
  if (!control) return database.query(sql, values, READING.test(sql))
  if (isInTransaction === (control === 'begin')) return NOTHING
  if (control === 'begin') {
    await database.begin()
    connection.isInTransaction = true
    return NOTHING
  }
  await (control === 'rollback' || error ? database.rollback() : database.commit())
  connection.error = undefined
  connection.isInTransaction = false
  if (control !== 'rollback' && error) throw new Error(error)
  return NOTHING
}

function placeOf({ name }: LauncherApp, database: string): string {
  return `${name}/${encodeURIComponent(database)}`
}

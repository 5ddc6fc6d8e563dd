// Notes each step of the database connections, with its outcome and time, as lines of JSON in a file. That shows how
// statements and transactions of different sessions stand to each other. Values stay out of it. Only while the parameter
// "logSql" is "true".

import { generateUID24, generateUID36 } from '../../common/ids'
import type { Application } from '../application/application'
import { toError } from '../errors/exceptions'
import { inBackground } from '../errors/inBackground'
import type { File } from '../fs/file'
import { FS } from '../fs/fs'
import type { Session } from '../session/session'
import { withoutValues } from '../trace/withoutValues'
import type { DriverConnection } from './driver'

/** A command, or with the same `msgId` its outcome. */
interface SqlLogRecord {
  ts: Date
  /** Tells the instances apart that write into the file. */
  dbId: string
  msgId: number
  /** Steps of the instance that had not ended. */
  pending: number
  ERROR?: string
  result?: 'OK'
  rows?: number
  command?: string
  /** Whether a transaction was open. */
  tr?: boolean
  elapsed?: number
}

/** Nobody reads more, and the disk is also the database's. */
const MOST_BYTES = 50 * 1024 * 1024

export class SqlLog {
  private readonly id = generateUID24()
  private count = 0
  private pending = 0

  constructor(
    private readonly app: Session,
    /** The name of the data model. */
    private readonly name: string,
  ) {}

  /** Opens a connection that notes what it does. */
  async open(connect: () => Promise<DriverConnection>): Promise<DriverConnection> {
    const connection = await this.note('Open connection', false, connect)
    let isOpen = false
    const step = async (name: string, run: () => Promise<void>, opens: boolean): Promise<void> => {
      await this.note(`${name} transaction`, isOpen, run)
      isOpen = opens
    }
    return {
      get usable() {
        return connection.usable
      },
      query: (sql, parameters, readOnly) =>
        this.note(`Execute SQL: ${withoutValues(sql)}`, isOpen, () =>
          connection.query(sql, parameters, readOnly),
        ),
      begin: () => step('Begin', () => connection.begin(), true),
      commit: () => step('Commit', () => connection.commit(), false),
      rollback: () => step('Rollback', () => connection.rollback(), false),
      release: () => {
        this.write({ command: 'Release connection', tr: isOpen }, this.count++)
        connection.release()
      },
    }
  }

  private async note<T>(command: string, tr: boolean, run: () => Promise<T>): Promise<T> {
    const [start, msgId] = [performance.now(), this.count++]
    const end = (outcome: Partial<SqlLogRecord>): void => {
      this.pending--
      this.write({ ...outcome, elapsed: Math.round(performance.now() - start) }, msgId)
    }
    this.write({ command, tr }, msgId)
    this.pending++
    try {
      const result = await run()
      const { rows } = (result ?? {}) as { rows?: readonly unknown[] }
      end({ result: 'OK', ...(rows && { rows: rows.length }) })
      return result
    } catch (thrown) {
      end({ ERROR: withoutValues(toError(thrown).message) })
      throw thrown
    }
  }

  private write(content: Partial<SqlLogRecord>, msgId: number): void {
    const record = { ts: new Date(), dbId: this.id, msgId, pending: this.pending, ...content }
    fileOf(this.app.application, this.name).add(this.app, `${JSON.stringify(record)}\n`)
  }
}

const files = new WeakMap<Application, Map<string, LogFile>>()

/** All instances of the process share a file. On the cloud other processes have their own. */
function fileOf(application: Application, name: string): LogFile {
  const known = files.get(application) ?? new Map<string, LogFile>()
  files.set(application, known)
  const file = known.get(name)
  if (file) return file
  const path = application.isOffline() ? `${name}.log` : `${name}-${generateUID36()}.log`
  const fresh = new LogFile(new FS(application.fileDriver!).file(path, 'temp'))
  known.set(name, fresh)
  return fresh
}

class LogFile {
  private lines: string[] = []
  private written = 0
  private isWriting = false

  constructor(private readonly file: File) {}

  add(session: Session, line: string): void {
    if (this.written > MOST_BYTES) return
    this.lines.push(line)
    this.written += line.length
    // The log must never be the reason why a statement fails.
    if (!this.isWriting) inBackground(session, () => this.write().catch(() => undefined))
  }

  private async write(): Promise<void> {
    this.isWriting = true
    try {
      if (!(await this.file.exists())) await this.file.create()
      else await this.file.append()
      while (this.lines.length > 0) await this.file.write(this.lines.splice(0).join(''))
    } finally {
      this.isWriting = false
      await this.file.close()
    }
  }
}

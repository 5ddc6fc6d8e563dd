// PostgreSQL, the database of the cloud.

import type { PoolConfig } from 'pg'
import { DATA_TYPE_CLASSES } from '../../values/convert'
import type { DataType } from '../../values/convert'
import type { ResultColumn, StatementResult } from '../driver'
import type { ColumnDefinition } from '../rows'
import { BusyDdl } from './busyDdl'
import { PostgresCompiler } from './compiler'
import type { PostgresPools } from './pools'
import { PostgresDdl } from './postgresDdl'
import { RollingUpdate } from './rollingUpdate'
import { ARRIVE_AS_TEXT, LONG_NUMBER, TYPE_IDS, WITHOUT_ZONE } from './typemap'

/** Milliseconds that the answer to an ended statement may take to arrive. */
const ANSWER_TIME = 10_000

/**
 * The machine of a client may vanish without a word. By itself the server would wait two hours for it, and keep its locks.
 * These are seconds.
 */
const SIGNS_OF_LIFE = '-c tcp_keepalives_idle=10 -c tcp_keepalives_interval=5 -c tcp_keepalives_count=3'

export abstract class Postgres extends RollingUpdate {
  /** Milliseconds that the server waits for a transaction's next statement. Others may be waiting for its locks. */
  longestPause = 30_000
  override readonly compiler = new PostgresCompiler(this)
  protected override readonly ddl = new PostgresDdl(this.compiler, () => this.dbnamePrefix)
  protected override readonly busyDdl = new BusyDdl(this.compiler, () => this.dbnamePrefix)

  override get defaultSchema(): string {
    return 'public'
  }

  /** The role that owns the tables, where it is another one than the role that connects. */
  get dbnamePrefix(): string | undefined {
    const { username, remoteDBurls } = this.app?.application ?? {}
    return this.options || this.remoteConnector || remoteDBurls?.[this.getDBName()] ? undefined : username
  }

  override async createDb(): Promise<void> {
    const application = this.app?.application
    // Whoever sets the address or the connector takes care that the database exists.
    if (application?.host && !this.options && !this.remoteConnector)
      await application.createDatabase(this.schema.name)
  }

  override getColumnsDefByResult({ columns = [] }: StatementResult): ColumnDefinition[] {
    return columns.map(({ name, typeId = 0 }) => {
      const datatype = TYPE_IDS.get(typeId)
      return datatype ? { name, datatype } : { name }
    })
  }

  override isReady({ typeId = 0 }: ResultColumn, dataType?: DataType): boolean {
    const arriving = TYPE_IDS.get(typeId)
    if (!arriving || !dataType || ARRIVE_AS_TEXT.has(arriving) || typeId === LONG_NUMBER) return false
    return (
      arriving === dataType ||
      (arriving !== 'f' && DATA_TYPE_CLASSES[arriving] === DATA_TYPE_CLASSES[dataType])
    )
  }

  override convertValue(value: unknown, dataType?: DataType, column?: ResultColumn): unknown {
    const isLocal = column?.typeId === WITHOUT_ZONE && !column.holdsMoments
    return super.convertValue(isLocal ? this.compiler.inOwnZone(value, dataType) : value, dataType)
  }

  /**
   * The zone in which the server tells days and hours. A company's server keeps its own, in which it may fill columns without a
   * zone, unless the zone of these is known.
   */
  private get placeZone(): string | undefined {
    return this.compiler.timeZone || (this.isForeign ? undefined : this.app?.locale.ownZone)
  }

  protected override readAddress(text: string): PoolConfig {
    return { connectionString: text }
  }

  protected override limitOptions(): PoolConfig {
    return {
      max: this.maxConnections,
      // One stays open for as long as the app runs.
      min: this.app?.application.databaseLimits ? 1 : 0,
      connectionTimeoutMillis: this.connectionTimeout,
      options: this.placeZone ? `${SIGNS_OF_LIFE} -c TimeZone=${this.placeZone}` : SIGNS_OF_LIFE,
      idle_in_transaction_session_timeout: this.longestPause,
      statement_timeout: this.statementTime,
      // A server that is stuck doesn't even end its statements, so the client stops waiting by itself.
      query_timeout: this.statementTime && this.statementTime + ANSWER_TIME,
      // Each statement asks for these options. Standing first, this would take the engine a hundred times as long.
      ...super.limitOptions(),
    }
  }
}

/** Binds the class to its pools. The cloud's entry module calls it. */
export function postgresClass(pools: PostgresPools) {
  return class extends Postgres {
    protected override readonly pools = pools
  }
}

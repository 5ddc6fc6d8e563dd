// PostgreSQL, the database of the cloud.

import type { PoolConfig } from 'pg'
import { bufferToHex } from '../../../common/buffers'
import type { Bytes } from '../../../common/buffers'
import { isNull } from '../../../common/values'
import { DATA_TYPE_CLASSES } from '../../values/convert'
import type { DataType } from '../../values/convert'
import type { Session } from '../../session/session'
import { Database } from '../database'
import type { DriverConnection, ResultColumn, StatementResult } from '../driver'
import { list, sql } from '../query'
import type { QueryObject, QueryToken } from '../query'
import type { ColumnDefinition } from '../rows'
import type { DataModelSchema } from '../schema/definition'
import type { Unit } from '../unit'
import { PostgresDdl } from './postgresDdl'
import { CallChainScope } from './callChainScope'
import { POSTGRES } from './dialect'
import type { PostgresPools } from './pools'
import { ARRIVE_AS_TEXT, TYPE_IDS } from './typemap'

/** Milliseconds that the answer to an ended statement may take to arrive. */
const ANSWER_TIME = 10_000

export abstract class Postgres extends Database {
  /** Shared by all instances that connect in the same way. */
  protected abstract readonly pools: PostgresPools

  override readonly defaultSchema = 'public'
  /** The most connections that one process opens. */
  maxConnections = this.app?.application.databaseLimits?.connections ?? 100
  /** Milliseconds that a statement waits for a free connection. */
  connectionTimeout = 30_000
  /** Milliseconds that a statement may take; 0 for no limit. */
  statementTime = this.app?.application.databaseLimits?.statementTime ?? 300_000
  override readonly dialect = POSTGRES
  protected override readonly scope = new CallChainScope<Unit>()
  protected override readonly ddl = new PostgresDdl(this)
  private options: PoolConfig | undefined
  private floats: { readonly schema: DataModelSchema; readonly columns: ReadonlySet<string> } | undefined

  /** A connection text, or options of the client library. Without them the hosting process says where to connect. */
  setOptions(options: string | PoolConfig): void {
    this.options = typeof options === 'string' ? { connectionString: options } : options
  }

  /** Name of the database on the server. */
  getDBName(): string {
    const prefix = this.app?.application.username
    return prefix ? `${prefix}-${this.schema.name}` : this.schema.name
  }

  /** The role that owns the tables, where it is another one than the role that connects. */
  get dbnamePrefix(): string | undefined {
    const { username, remoteDBurls } = this.app?.application ?? {}
    return this.options || remoteDBurls?.[this.getDBName()] ? undefined : username
  }

  override async createDb(): Promise<void> {
    const application = this.app?.application
    // Whoever sets the address takes care that the database exists.
    if (application?.host && !this.options) await application.createDatabase(this.schema.name)
  }

  override getColumnsDefByResult({ columns = [] }: StatementResult): ColumnDefinition[] {
    return columns.map(({ name, typeId = 0 }) => {
      const datatype = TYPE_IDS.get(typeId)
      return datatype ? { name, datatype } : { name }
    })
  }

  override isReady({ typeId = 0 }: ResultColumn, dataType?: DataType): boolean {
    const arriving = TYPE_IDS.get(typeId)
    if (!arriving || !dataType || ARRIVE_AS_TEXT.has(arriving)) return false
    return (
      arriving === dataType ||
      (arriving !== 'f' && DATA_TYPE_CLASSES[arriving] === DATA_TYPE_CLASSES[dataType])
    )
  }

  override toSql(value: unknown, dataType?: DataType, maxLength?: number, scale?: number): string {
    if (dataType === 'bl' && !isNull(value)) return `'\\x${bufferToHex(value as Bytes)}'`
    return super.toSql(value, dataType, maxLength, scale)
  }

  override forSql(value: unknown, dataType?: DataType): unknown {
    if (dataType === 'b' && !isNull(value)) return Boolean(value)
    const prepared = super.forSql(value, dataType)
    // PostgreSQL's texts can't hold this character.
    return typeof prepared === 'string' ? prepared.replaceAll('\0', '') : prepared
  }

  /** The client library has parsed JSON already. */
  override convertValue(value: unknown, dataType?: DataType): unknown {
    return dataType === 'j' ? value : super.convertValue(value, dataType)
  }

  override async exclusively<T>(name: string, routine: (isHeld: () => boolean) => Promise<T>): Promise<T> {
    if (this.isInTransaction()) throw new Error(`The lock "${name}" would keep a transaction waiting`)
    return this.pools.getLocks(this.poolOptions(), this.app?.application).run(name, routine)
  }

  protected override async connect(): Promise<DriverConnection> {
    return this.pools.connect(this.poolOptions(), this.app?.application)
  }

  protected override async takeLock(name: string): Promise<void> {
    await this.executeSQL('select pg_advisory_xact_lock(hashtextextended($1, 0))', true, [name])
  }

  /**
   * The same token may be written twice, in the select and in its grouping. It must be the same parameter in both
   * places.
   */
  protected override defineQueryParameter(token: QueryToken): string {
    const { parameters, placeholders } = this.compilation
    return placeholders.get(token) ?? `$${parameters.push(this.forSql(token.value, token.dt))}`
  }

  protected override createInsertStatement(query: QueryObject): string {
    const text = super.createInsertStatement(query)
    if (query.counter === undefined) return text
    return `${text} returning ${this.quote(this.getObjDMCode(query.table!, query.counter))} as counter`
  }

  protected override createSqlExpression(token: QueryToken, selected?: boolean): string {
    const { expr, p } = token
    const comparesFloats = expr === '=' && p?.length === 2 && this.floatColumns().size > 0
    return super.createSqlExpression(
      comparesFloats ? { ...token, p: p.map((operand) => this.exactly(operand)) } : token,
      selected,
    )
  }

  /** A float column only equals a decimal number when it is rounded to the same digits. */
  private exactly(operand: QueryToken): QueryToken {
    if (operand.from === undefined) return operand
    const table = this.getTableFromAlias(operand.from)
    return this.floatColumns().has(`${table}.${operand.expr}`) ? list(operand, sql('::numeric')) : operand
  }

  private floatColumns(): ReadonlySet<string> {
    const { schema } = this
    if (this.floats?.schema !== schema) {
      const names = schema.tables.flatMap(({ name, fields }) =>
        fields.filter(({ datatype }) => datatype === 'f').map((field) => `${name}.${field.name}`),
      )
      this.floats = { schema, columns: new Set(names) }
    }
    return this.floats.columns
  }

  private poolOptions(): PoolConfig {
    if (this.app?.servesBrowser)
      throw new Error('Screens reach the data of the cloud through documents alone')
    return {
      max: this.maxConnections,
      connectionTimeoutMillis: this.connectionTimeout,
      statement_timeout: this.statementTime,
      // A server that is stuck doesn't even end its statements, so the client stops waiting by itself.
      query_timeout: this.statementTime && this.statementTime + ANSWER_TIME,
      ...(this.options ?? this.hostOptions()),
    }
  }

  private hostOptions(): PoolConfig {
    if (!this.app) throw new Error(`Nothing says where the database ${this.schema.name} is`)
    const { defaultConString, remoteDBurls } = this.app.application
    const name = this.getDBName()
    return { connectionString: remoteDBurls[name] ?? `${defaultConString}/${name}` }
  }
}

/** Binds the class to its pools. The cloud's entry module calls it. */
export function postgresClass(pools: PostgresPools): new (app?: Session) => Postgres {
  return class extends Postgres {
    protected override readonly pools = pools
  }
}

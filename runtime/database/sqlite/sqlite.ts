// SQLite, the database of the phone. It runs in the page or, where the device asks for that, in the native shell.

import { bufferToHex, hexToBuffer } from '../../../common/buffers'
import type { Bytes } from '../../../common/buffers'
import { isGuid } from '../../../common/ids'
import { moment } from '../../../common/moment'
import { isNull } from '../../../common/values'
import type { DataType } from '../../values/convert'
import type { Session } from '../../session/session'
import { Database } from '../database'
import type { DriverConnection } from '../driver'
import { fn, op, sql } from '../query'
import type { QueryObject, QueryToken } from '../query'
import type { ImportedIndex, ListOptions } from '../schema/catalogue'
import type { FieldDefinition } from '../schema/definition'
import { SingleScope } from '../scope'
import { quoteString } from '../sqlValues'
import { SQLITE } from './dialect'
import { applyColumnTypes, applyWrittenType } from './columnTypes'
import { NativeEngine } from './nativeEngine'
import type { SqlitePools } from './pools'
import { SqliteDdl } from './sqliteDdl'

/** "WebSQL" is the engine in the page; with "None" the app has no database on the phone. */
export type DriverType = 'WebSQL' | 'Native' | 'None'

export abstract class SQLite extends Database {
  protected abstract readonly pools: SqlitePools

  override readonly dialect = SQLITE
  protected override readonly scope = new SingleScope()
  protected override readonly ddl = new SqliteDdl(this)
  private chosenDriver: DriverType = 'WebSQL'

  /** Only a native shell has an engine of its own, and on some devices nothing else keeps the data. */
  get driver(): DriverType {
    if (this.chosenDriver === 'None') return 'None'
    const device = this.app?.device
    if (!device?.isInsideShell()) return 'WebSQL'
    return device.webview === 'WK' ? 'Native' : this.chosenDriver
  }

  set driver(driver: DriverType) {
    this.chosenDriver = driver
  }

  override get caseSensitive(): boolean {
    return false
  }

  override normalizeName(name: string): string {
    return name
  }

  override toSql(value: unknown, dataType?: DataType, maxLength?: number, scale?: number): string {
    if (dataType === 'bl' && !isNull(value)) return `x'${bufferToHex(value as Bytes)}'`
    return super.toSql(value, dataType, maxLength, scale)
  }

  override forSql(value: unknown, dataType?: DataType): unknown {
    // SQLite keeps dates as texts. Texts can only be compared when all have the same form.
    if (!dataType && (value instanceof Date || moment.isMoment(value))) return value.toISOString()
    return super.forSql(value, dataType)
  }

  override convertValue(value: unknown, dataType?: DataType): unknown {
    if (typeof value === 'string') {
      if (dataType === 'bl') return hexToBuffer(value)
      // Identifiers are written as the cloud's database writes them, so that a record is the same from both.
      if (dataType === 'id' && isGuid(value)) return value.toUpperCase()
    }
    // The engine computes with binary fractions. Rounding removes the rest that they leave.
    if (typeof value === 'number' && dataType === 'd') return Number(value.toPrecision(15))
    return super.convertValue(value, dataType)
  }

  override getFieldDefVal(field: Pick<FieldDefinition, 'defval' | 'datatype'>): FieldDefinition['defval'] {
    const value = super.getFieldDefVal(field)
    return field.datatype === 'b' && value !== undefined && value !== ''
      ? Number(String(value) === 'true')
      : value
  }

  override exclusively(name: string): Promise<never> {
    return Promise.reject(new Error(`The phone has nobody to keep out with the lock "${name}"`))
  }

  protected override connect(): Promise<DriverConnection> {
    const native = this.driver === 'Native' ? new NativeEngine(this.app!.device.sqlite) : undefined
    return this.pools.connect(this.schema.name, native)
  }

  /** Only one transaction writes at a time, whichever tab it is in. No further lock is needed. */
  protected override async takeLock(): Promise<void> {}

  /** The native shell takes only texts and numbers, so bytes stand in the statement itself. */
  protected override defineQueryParameter(token: QueryToken): string {
    if (token.dt === 'bl') return this.toSql(token.value, 'bl')
    const { parameters, placeholders } = this.compilation
    return placeholders.get(token) ?? `?${parameters.push(this.forSql(token.value, token.dt))}`
  }

  protected override createSqlExpression(token: QueryToken, selected = false): string {
    if (selected && this.isBlob(token)) return super.createSqlExpression(asHexadecimal(token), selected)
    const text = super.createSqlExpression(this.withColumnTypes(token), selected)
    // Empty values are sorted to the same place as in PostgreSQL.
    return token.order ? `${text} nulls ${token.order === 'a' ? 'last' : 'first'}` : text
  }

  protected override createSqlToken(token: QueryToken): string {
    if (token.expr === 'true') return '1'
    return token.expr === 'false' ? '0' : super.createSqlToken(token)
  }

  protected override createInsertStatement(query: QueryObject): string {
    const text = super.createInsertStatement(query)
    return query.upsert ? text.replace('insert into ', 'insert or replace into ') : text
  }

  protected override limitClauses(top: string | undefined, offset: string | undefined): string[] {
    // An offset needs a limit before it. This limit means all rows.
    return super.limitClauses(offset && !top ? '-1' : top, offset)
  }

  protected override listObjectsSQL({ type = 'table', filter, table }: ListOptions): string {
    const conditions = [`type = '${type}'`]
    if (filter !== undefined) conditions.push(`name = ${quoteString(filter)}`)
    else {
      if (table !== undefined) conditions.push(`tbl_name = ${quoteString(table)}`)
      // Tables of the engine, and of the platforms that it runs on, don't belong to the app.
      for (const prefix of ['sqlite_', '__WebKit', 'android_']) conditions.push(`name not like '${prefix}%'`)
    }
    return `select name from sqlite_master where ${conditions.join(' and ')} order by name`
  }

  protected override async importTableFields(): Promise<[]> {
    return []
  }

  protected override async importTableFKs(): Promise<[]> {
    return []
  }

  protected override async importTableIndexes(table: string): Promise<ImportedIndex[]> {
    return (await this.listObjects({ type: 'index', table })).map((name) => ({ name }))
  }

  private withColumnTypes(token: QueryToken): QueryToken {
    const column = token.field === undefined ? undefined : this.findColumn({ expr: token.field, from: '' })
    if (column) return applyWrittenType(token, column, this.getFieldScale(column))
    return applyColumnTypes(token, (operand) => this.findColumn(operand))
  }

  private isBlob(token: QueryToken): boolean {
    return this.findColumn(token)?.datatype === 'bl'
  }

  private findColumn({ from, expr }: QueryToken): FieldDefinition | undefined {
    if (from === undefined) return undefined
    const table = this.getTableFromAlias(from)
    return this.schema.tables.find(({ name }) => name === table)?.fields.find(({ name }) => name === expr)
  }
}

/** Bytes are read as texts, too. */
function asHexadecimal({ expr = '', from = '', alias = String(expr) }: QueryToken): QueryToken {
  const column = { expr, from }
  return { ...fn('if', op('is null', column), sql('null'), fn('HEX', column)), alias }
}

/** Binds the class to its databases. The entry module of the phone's page calls it. */
export function sqliteClass(pools: SqlitePools): new (app?: Session) => SQLite {
  return class extends SQLite {
    protected override readonly pools = pools
  }
}

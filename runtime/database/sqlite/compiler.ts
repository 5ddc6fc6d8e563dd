// What SQLite wants otherwise in its statements than other databases.

import { hexToBuffer } from '../../../common/buffers'
import type { DataType } from '../../values/convert'
import { Compiler } from '../sql/compiler'
import { pointInTime } from '../sql/pointInTime'
import { applyColumnTypes, applyWrittenType } from '../sql/columnTypes'
import { isBytes } from '../sql/sqlValues'
import { fn, op, sql } from '../query'
import type { QueryObject, QueryToken } from '../query'
import { SQLITE } from './dialect'

const TIME = /^(\d\d:\d\d)(?::(\d\d)(?:\.(\d{1,3})\d*)?)?$/

export class SqliteCompiler extends Compiler {
  override readonly dialect = SQLITE

  override get caseSensitive(): boolean {
    return false
  }

  /** All date-times are stored in UTC, so that they can be compared as texts. */
  override get timeZone(): string {
    return ''
  }

  override set timeZone(_name: string) {
    // The setting is for databases whose date-times have no zone.
  }

  /** A transaction has the whole database for itself. */
  protected override lockRows(): string {
    return ''
  }

  override normalizeName(name: string): string {
    return name
  }

  override forSql(value: unknown, dataType?: DataType): unknown {
    // SQLite keeps dates as texts. Texts can only be compared when all have the same form.
    const prepared =
      pointInTime(value, dataType) ?? timeOfDay(value, dataType) ?? super.forSql(value, dataType)
    // A statement would end at this character. The cloud's database can't hold it either.
    return typeof prepared === 'string' ? prepared.replaceAll('\0', '') : prepared
  }

  override convertValue(value: unknown, dataType?: DataType): unknown {
    if (typeof value === 'string' && dataType === 'bl') return hexToBuffer(value)
    // The engine computes with binary fractions. Rounding removes the rest that they leave.
    if (typeof value === 'number' && dataType === 'd') return Number(value.toPrecision(15))
    return super.convertValue(value, dataType)
  }

  /** The native shell takes only texts and numbers, so bytes stand in the statement itself. */
  protected override defineQueryParameter(token: QueryToken): string {
    return isBytes(token.value, token.dt) ? this.toSql(token.value, 'bl') : super.defineQueryParameter(token)
  }

  protected override createSqlExpression(token: QueryToken, selected = false): string {
    if (selected && this.isBlob(token)) return super.createSqlExpression(asHexadecimal(token), selected)
    const text = super.createSqlExpression(this.withColumnTypes(token), selected)
    // Empty values are sorted to the same place as in PostgreSQL.
    return token.order ? `${text} nulls ${token.order === 'a' ? 'last' : 'first'}` : text
  }

  protected override createInsertStatement(query: QueryObject): string {
    const text = super.createInsertStatement(query)
    return query.upsert ? text.replace('insert into ', 'insert or replace into ') : text
  }

  private withColumnTypes(token: QueryToken): QueryToken {
    const column = token.field === undefined ? undefined : this.findColumn({ expr: token.field, from: '' })
    if (column) return applyWrittenType(token, column, this.getFieldScale(column))
    return applyColumnTypes(token, (operand) => this.findColumn(operand))
  }

  private isBlob(token: QueryToken): boolean {
    return this.findColumn(token)?.datatype === 'bl'
  }
}

/** A text such as "12:30" in the form of all stored times. */
function timeOfDay(value: unknown, dataType: DataType | undefined): string | undefined {
  const time = dataType === 'ti' && typeof value === 'string' && TIME.exec(value)
  return time ? `${time[1]}:${time[2] ?? '00'}.${(time[3] ?? '').padEnd(3, '0')}` : undefined
}

/** Bytes are read as texts, too. */
function asHexadecimal({ expr = '', from = '', alias = String(expr) }: QueryToken): QueryToken {
  const column = { expr, from }
  return { ...fn('if', op('is null', column), sql('null'), fn('HEX', column)), alias }
}

// What Oracle wants otherwise in its statements than other databases.

import { DATA_TYPE_CLASSES } from '../../values/convert'
import type { DataType } from '../../values/convert'
import { typeAsColumn } from '../sql/columnTypes'
import { Compiler } from '../sql/compiler'
import { pointInTime } from '../sql/pointInTime'
import { fn, table } from '../query'
import type { QueryObject, QueryToken } from '../query'
import { ORACLE } from './dialect'

/** The longest literal in characters, of which each may take four bytes, and the longest plain text. */
const [LITERAL, LONGEST_TEXT] = [1000, 2000]
/** These give one of their operands. */
const CHOICES: ReadonlySet<unknown> = new Set(['if', 'coalesce', 'nullValue'])
const FIRST_DAY = '1970-01-01'
/** How the driver reads a column with a day and a time. */
const DAY_AND_TIME = /^(\d{4}-\d\d-\d\d) (\d\d:\d\d:\d\d\.\d{3})$/

export class OracleCompiler extends Compiler {
  override readonly dialect = ORACLE

  override normalizeName(name: string): string {
    return name.toUpperCase()
  }

  override quoteText(text: string): string {
    if (text.length <= LITERAL) return super.quoteText(text)
    const pieces = text.match(/[^]{1,1000}/g)!.map((piece) => super.quoteText(piece))
    return `(${(text.length > LONGEST_TEXT ? pieces.map((piece) => `TO_NCLOB(${piece})`) : pieces).join(' || ')})`
  }

  override toSql(value: unknown, dataType?: DataType, maxLength?: number, scale?: number): string {
    return asMoment(super.toSql(value, dataType, maxLength, scale), pointInTime(value, dataType))
  }

  /** Days and times are kept in columns that have both. */
  override forSql(value: unknown, dataType?: DataType): unknown {
    const point = pointInTime(value, dataType)
    if (point) return this.storedTime(point).replace('Z', '')
    const prepared = super.forSql(value, dataType)
    if (typeof prepared !== 'string' || (dataType !== 'da' && dataType !== 'ti')) return prepared
    return dataType === 'da' ? `${prepared.slice(0, 10)} 00:00:00` : `${FIRST_DAY} ${prepared.slice(0, 8)}`
  }

  override convertValue(value: unknown, dataType?: DataType): unknown {
    const [, day, time] = (typeof value === 'string' && DAY_AND_TIME.exec(value)) || []
    if (!day) return super.convertValue(value, dataType)
    const moment = this.timeZone ? `${day} ${time}` : `${day}T${time}Z`
    const read = dataType === 'da' ? day : dataType === 'ti' ? time : moment
    return super.convertValue(read, dataType)
  }

  /** A value that is missing would need a type. */
  protected override defineQueryParameter(token: QueryToken): string {
    if (this.forSql(token.value, token.dt) === null) return 'null'
    return asMoment(super.defineQueryParameter(token), pointInTime(token.value, token.dt))
  }

  protected override createSelectStatement(query: QueryObject): string {
    return super.createSelectStatement(query.from?.length ? query : { ...query, from: [table('DUAL')] })
  }

  protected override createInsertStatement(query: QueryObject): string {
    const text = super.createInsertStatement(query)
    if (query.counter === undefined) return text
    return `${text} returning ${this.quote(this.getObjDMCode(query.table!, query.counter))} into :counter`
  }

  protected override createSqlExpression(token: QueryToken, selected?: boolean): string {
    const typed = typeAsColumn(token, (operand) => this.findColumn(operand))
    return super.createSqlExpression(typed.expr === 'if' ? this.withLikeTexts(typed) : typed, selected)
  }

  /** Both results must be texts of the same kind: plain, of any alphabet, or of any length. */
  private withLikeTexts(token: QueryToken): QueryToken {
    const [condition, ...results] = token.p ?? []
    const longest = Math.max(...results.map((result) => this.longestText(result)))
    if (!condition || longest < 0) return token
    const kind = longest > LONGEST_TEXT ? 'longText' : 'nationalText'
    return { ...token, p: [condition, ...results.map((result) => fn(kind, result))] }
  }

  /** The most letters that it can have; -1 when it is no text. */
  private longestText(token: QueryToken): number {
    const { expr, p = [], locVar, value: text = locVar } = token
    if (CHOICES.has(expr)) return Math.max(...p.map((operand) => this.longestText(operand)))
    const column = this.findColumn(token)
    if (!column) return typeof text === 'string' ? text.length : -1
    if (column.datatype === 'cl') return Infinity
    return DATA_TYPE_CLASSES[column.datatype] === 'text' ? this.getFieldMaxLength(column) : -1
  }
}

/**
 * Says what the text means, if it is a point in time. The type of the column would decide in which form the server reads it, and
 * companies keep moments in columns of three types. Whole seconds suit the index of each.
 */
function asMoment(text: string, point: string | undefined): string {
  if (!point) return text
  return point.endsWith('.000Z')
    ? `TO_DATE(${text}, 'YYYY-MM-DD"T"HH24:MI:SS".000"')`
    : `TO_TIMESTAMP(${text}, 'YYYY-MM-DD"T"HH24:MI:SS.FF')`
}

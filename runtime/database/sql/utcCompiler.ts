// For databases whose columns hold points in time without a zone, and that sort empty values before all others. Ours are
// all in UTC, and stand in the same places as in PostgreSQL. A company's may be in the time of its place: `timeZone`.

import type { DataType } from '../../values/convert'
import { typeAsColumn } from './columnTypes'
import { Compiler } from './compiler'
import { pointInTime } from './pointInTime'
import type { QueryToken } from '../query'

export abstract class UtcCompiler extends Compiler {
  override forSql(value: unknown, dataType?: DataType): unknown {
    const point = pointInTime(value, dataType)
    return point ? this.storedTime(point).replace('Z', '') : super.forSql(value, dataType)
  }

  override convertValue(value: unknown, dataType?: DataType): unknown {
    return super.convertValue(this.inOwnZone(value, dataType), dataType)
  }

  protected override createSqlExpression(token: QueryToken, selected?: boolean): string {
    const typed = typeAsColumn(token, (operand) => this.findColumn(operand))
    const text = super.createSqlExpression(typed, selected)
    if (!token.order) return text
    const { order: _, ...operand } = token
    // Without it an index can sort the rows.
    if (this.alwaysHasValue(operand)) return text
    const isEmpty = this.isEmpty(super.createSqlExpression(operand), operand)
    return isEmpty ? `${isEmpty}${token.order === 'a' ? '' : ' desc'}, ${text}` : text
  }

  /** A required column is empty only where an outer join has found no row. */
  private alwaysHasValue(token: QueryToken): boolean {
    const { pk, notn } = this.findColumn(token) ?? {}
    const { from = [] } = this.compilation.queries.at(-1) ?? {}
    return (pk || notn) === true && from.every(({ join = 'inner' }) => join.startsWith('inner'))
  }

  /** An expression that is greater for empty values. Nothing where they can't be told by one. */
  protected abstract isEmpty(text: string, token: QueryToken): string | undefined
}

// For databases whose columns hold points in time without a zone, and that sort empty values before all others. Ours are
// all in UTC, and stand in the same places as in PostgreSQL. A company's may be in the time of its place: `timeZone`.

import type { DataType } from '../../values/convert'
import { typeAsColumn } from './columnTypes'
import { Compiler } from './compiler'
import { pointInTime } from './pointInTime'
import type { QueryToken } from '../query'

/** Exact texts of some types need functions of their own, where the dialect has them. */
const EXACT_TEXTS: Partial<Record<DataType, string>> = {
  d: 'exactDecimal',
  f: 'exactFloat',
  dt: 'exactMoment',
}

export abstract class UtcCompiler extends Compiler {
  override forSql(value: unknown, dataType?: DataType): unknown {
    const point = pointInTime(value, dataType)
    return point ? this.storedTime(point).replace('Z', '') : super.forSql(value, dataType)
  }

  override convertValue(value: unknown, dataType?: DataType): unknown {
    return super.convertValue(this.inOwnZone(value, dataType), dataType)
  }

  protected override createSqlExpression(token: QueryToken, selected?: boolean): string {
    const typed = this.exactly(typeAsColumn(token, (operand) => this.findColumn(operand)))
    const text = super.createSqlExpression(typed, selected)
    if (!token.order) return text
    const { order: _, ...operand } = token
    // Without it an index can sort the rows.
    if (this.alwaysHasValue(operand)) return text
    const isEmpty = this.isEmpty(super.createSqlExpression(operand), operand)
    return isEmpty ? `${isEmpty}${token.order === 'a' ? '' : ' desc'}, ${text}` : text
  }

  private exactly(token: QueryToken): QueryToken {
    const type = token.expr === 'exactText' ? this.firstType(token) : undefined
    const expr = type && EXACT_TEXTS[type]
    return expr !== undefined && this.functions.has(expr) ? { ...token, expr } : token
  }

  /** The type of the first column in the expression, which as a rule is that of its value. */
  private firstType(token: QueryToken): DataType | undefined {
    const column = this.findColumn(token)
    if (column) return column.datatype
    for (const operand of token.p ?? []) {
      const type = this.firstType(operand)
      if (type) return type
    }
    return undefined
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

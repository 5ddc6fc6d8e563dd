// What MySQL wants otherwise in its statements than other databases.

import { fn, list, sql } from '../query'
import type { QueryObject, QueryToken } from '../query'
import { UtcCompiler } from '../sql/utcCompiler'
import { MYSQL } from './dialect'

/** These compare with the rows of a select, which must not have a limit itself. */
const LISTS: ReadonlySet<unknown> = new Set(['in', 'not in', 'all', 'any'])

export class MysqlCompiler extends UtcCompiler {
  override readonly dialect = MYSQL

  /** Only the given columns change in a row that is there already. */
  protected override createInsertStatement(query: QueryObject): string {
    const text = super.createInsertStatement(query)
    if (!query.upsert) return text
    const columns = (query.select ?? []).flatMap(({ field }) =>
      field === undefined ? [] : this.quote(this.getObjDMCode(query.table!, field)),
    )
    return `${text}\non duplicate key update ${columns.map((name) => `${name} = values(${name})`).join(', ')}`
  }

  /** In the form that its columns have as texts, since a choice between a column and a moment is a text. */
  protected override storedTime(point: string): string {
    return super.storedTime(point).replace('T', ' ')
  }

  protected override createSqlExpression(token: QueryToken, selected?: boolean): string {
    const p = LISTS.has(token.expr) ? token.p?.map(throughAnother) : token.p
    const { order, ...operand } = p ? { ...token, p } : token
    if (!order) return super.createSqlExpression(operand, selected)
    const sorted = this.mayBeEnum(operand) ? fn('sortedText', operand) : operand
    return super.createSqlExpression({ ...sorted, order }, selected)
  }

  /**
   * An enum sorts by the places of its values, but is compared as a text. A page that begins after the last row of another one
   * would miss rows. Only a length tells that a company's text is none, and that an index may sort it.
   */
  private mayBeEnum(token: QueryToken): boolean {
    const { datatype, maxlen } = this.findColumn(token) ?? {}
    const isText = datatype === 'vc' || datatype === 'c'
    return this.isForeign && isText && !maxlen && !this.compilation.queries.at(-1)?.union
  }

  /** Here the name of an aggregate can't be part of an expression, so the aggregate is written once more. */
  protected override isEmpty(text: string, { expr, from }: QueryToken): string {
    const { select, union } = this.compilation.queries.at(-1) ?? {}
    const named =
      from || union
        ? undefined
        : select?.find(({ alias }) => alias !== undefined && this.quote(alias) === expr)
    const isAggregate = named !== undefined && this.useAggregateFunctions(named)
    return `${isAggregate ? this.createSqlExpression(named) : text} is null`
  }
}

function throughAnother(operand: QueryToken): QueryToken {
  const { top, offset } = operand.subquery ?? {}
  return top || offset ? list(sql('(select * from'), operand, sql('limited)')) : operand
}

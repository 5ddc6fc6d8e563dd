// What MySQL wants otherwise in its statements than other databases.

import type { QueryObject, QueryToken } from '../query'
import { UtcCompiler } from '../sql/utcCompiler'
import { MYSQL } from './dialect'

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

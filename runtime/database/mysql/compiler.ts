// What MySQL wants otherwise in its statements than other databases.

import { moment } from '../../../common/moment'
import type { DataType } from '../../values/convert'
import { Compiler } from '../compiler'
import type { QueryObject, QueryToken } from '../query'
import { compareAsColumn } from '../sqlite/columnTypes'
import { MYSQL } from './dialect'

export class MysqlCompiler extends Compiler {
  override readonly dialect = MYSQL

  /** Columns hold points in time without a zone. Ours are all in UTC. */
  override forSql(value: unknown, dataType?: DataType): unknown {
    const isMoment = (!dataType || dataType === 'dt') && (value instanceof Date || moment.isMoment(value))
    return isMoment ? value.toISOString().replace('T', ' ').replace('Z', '') : super.forSql(value, dataType)
  }

  /** Only the given columns change in a row that is there already. */
  protected override createInsertStatement(query: QueryObject): string {
    const text = super.createInsertStatement(query)
    if (!query.upsert) return text
    const columns = (query.select ?? []).flatMap(({ field }) =>
      field === undefined ? [] : this.quote(this.getObjDMCode(query.table!, field)),
    )
    return `${text}\non duplicate key update ${columns.map((name) => `${name} = values(${name})`).join(', ')}`
  }

  protected override createSqlExpression(token: QueryToken, selected?: boolean): string {
    const typed = compareAsColumn(token, (operand) => this.findColumn(operand))
    const text = super.createSqlExpression(typed, selected)
    // Empty values are sorted to the same place as in PostgreSQL.
    if (!token.order) return text
    const { order: _, ...operand } = token
    return `${super.createSqlExpression(operand)} is null${token.order === 'a' ? '' : ' desc'}, ${text}`
  }
}

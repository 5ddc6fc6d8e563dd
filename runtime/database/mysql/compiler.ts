// What MySQL wants otherwise in its statements than other databases.

import { moment } from '../../../common/moment'
import type { DataType } from '../../values/convert'
import { Compiler } from '../compiler'
import type { QueryToken } from '../query'
import { compareAsColumn } from '../sqlite/columnTypes'
import { MYSQL } from './dialect'

export class MysqlCompiler extends Compiler {
  override readonly dialect = MYSQL

  /** Columns hold points in time without a zone. Ours are all in UTC. */
  override forSql(value: unknown, dataType?: DataType): unknown {
    const isMoment = (!dataType || dataType === 'dt') && (value instanceof Date || moment.isMoment(value))
    return isMoment ? value.toISOString().replace('T', ' ').replace('Z', '') : super.forSql(value, dataType)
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

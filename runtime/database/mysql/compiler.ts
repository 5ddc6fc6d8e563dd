// What MySQL wants otherwise in its statements than other databases.

import type { QueryObject } from '../query'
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

  protected override isEmpty(text: string): string {
    return `${text} is null`
  }
}

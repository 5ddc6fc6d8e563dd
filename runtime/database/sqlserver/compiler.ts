// What SQL Server wants otherwise in its statements than other databases.

import type { QueryObject, QueryToken } from '../query'
import { UtcCompiler } from '../sql/utcCompiler'
import { SQL_SERVER } from './dialect'

export class SqlServerCompiler extends UtcCompiler {
  override readonly dialect = SQL_SERVER

  /** A value that is missing would need a type. */
  protected override defineQueryParameter(token: QueryToken): string {
    return this.forSql(token.value, token.dt) === null ? 'null' : super.defineQueryParameter(token)
  }

  /** The number that the database has given comes with a second answer. It takes another one only when told to. */
  protected override createInsertStatement(query: QueryObject): string {
    const { table, schema, select = [], counter } = query
    const { fields = [] } = this.schema.tables.find(({ name }) => name === table) ?? {}
    const counts = (column: string | undefined): boolean =>
      fields.some(({ name, datatype }) => name === column && datatype === 'ai')
    return [
      ...(select.some(({ field }) => counts(field))
        ? [`set identity_insert ${this.composeTableName(table!, schema)} on`]
        : []),
      super.createInsertStatement(query),
      ...(counter === undefined ? [] : ['select cast(scope_identity() as float) as counter']),
    ].join(';\n')
  }

  protected override tableHint(): string {
    return this.compilation.queries.at(-1)?.locked ? ' with (updlock, rowlock)' : ''
  }

  protected override lockRows(): string {
    return ''
  }

  /** Only columns can be part of an expression here, and none can where rows are put together. */
  protected override isEmpty(text: string, { from, p }: QueryToken): string | undefined {
    const { distinct, union } = this.compilation.queries.at(-1) ?? {}
    return distinct || union || (from === undefined && !p)
      ? undefined
      : `case when ${text} is null then 1 else 0 end`
  }
}

// What PostgreSQL wants otherwise in its statements than other databases.

import { isNull } from '../../../common/values'
import type { DataType } from '../../values/convert'
import { Compiler } from '../sql/compiler'
import { list, sql } from '../query'
import type { QueryObject, QueryToken } from '../query'
import type { DataModelSchema } from '../schema/definition'
import { POSTGRES } from './dialect'

export class PostgresCompiler extends Compiler {
  override readonly dialect = POSTGRES
  private floats: { readonly schema: DataModelSchema; readonly columns: ReadonlySet<string> } | undefined

  /** A float column of 0.1 is a little greater than the decimal number. A text becomes the same float. */
  override toSql(value: unknown, dataType?: DataType, maxLength?: number, scale?: number): string {
    const text = super.toSql(value, dataType, maxLength, scale)
    return dataType === 'f' && typeof value === 'number' && value % 1 !== 0 ? this.quoteText(text) : text
  }

  override forSql(value: unknown, dataType?: DataType): unknown {
    if (dataType === 'b' && !isNull(value)) return Boolean(value)
    const prepared = super.forSql(value, dataType)
    // PostgreSQL's texts can't hold this character.
    return typeof prepared === 'string' ? prepared.replaceAll('\0', '') : prepared
  }

  /** The client library has parsed JSON already. */
  override convertValue(value: unknown, dataType?: DataType): unknown {
    return dataType === 'j' ? value : super.convertValue(value, dataType)
  }

  protected override createInsertStatement(query: QueryObject): string {
    const text = super.createInsertStatement(query)
    if (query.counter === undefined) return text
    return `${text} returning ${this.quote(this.getObjDMCode(query.table!, query.counter))} as counter`
  }

  protected override createSqlExpression(token: QueryToken, selected?: boolean): string {
    const { expr, p } = token
    const comparesFloats = expr === '=' && p?.length === 2 && this.floatColumns().size > 0
    return super.createSqlExpression(
      comparesFloats ? { ...token, p: p.map((operand) => this.exactly(operand)) } : token,
      selected,
    )
  }

  /** A float column only equals a decimal number when it is rounded to the same digits. */
  private exactly(operand: QueryToken): QueryToken {
    if (operand.from === undefined) return operand
    const table = this.getTableFromAlias(operand.from)
    return this.floatColumns().has(`${table}.${operand.expr}`) ? list(operand, sql('::numeric')) : operand
  }

  private floatColumns(): ReadonlySet<string> {
    const { schema } = this
    if (this.floats?.schema !== schema) {
      const names = schema.tables.flatMap(({ name, fields }) =>
        fields.filter(({ datatype }) => datatype === 'f').map((field) => `${name}.${field.name}`),
      )
      this.floats = { schema, columns: new Set(names) }
    }
    return this.floats.columns
  }
}

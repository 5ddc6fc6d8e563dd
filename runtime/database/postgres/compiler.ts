// What PostgreSQL wants otherwise in its statements than other databases.

import { isNull } from '../../../common/values'
import type { DataType } from '../../values/convert'
import { countCompared } from '../sql/columnTypes'
import { Compiler } from '../sql/compiler'
import { pointInTime } from '../sql/pointInTime'
import { list, sql } from '../query'
import type { QueryObject, QueryToken } from '../query'
import { floatType } from '../schema/ddl'
import type { DataModelSchema } from '../schema/definition'
import { POSTGRES } from './dialect'

export class PostgresCompiler extends Compiler {
  override readonly dialect = POSTGRES
  /** The types of all float columns, by the names of table and column. */
  private floats:
    | { readonly schema: DataModelSchema; readonly types: ReadonlyMap<string, string> }
    | undefined

  /** A float column of 0.1 is a little greater than the decimal number. A text becomes the same float. */
  override toSql(value: unknown, dataType?: DataType, maxLength?: number, scale?: number): string {
    const text = super.toSql(value, dataType, maxLength, scale)
    const isFraction = typeof value === 'number' && Number.isFinite(value) && value % 1 !== 0
    return dataType === 'f' && isFraction ? this.quoteText(text) : text
  }

  override forSql(value: unknown, dataType?: DataType): unknown {
    if (dataType === 'b' && !isNull(value)) return Boolean(value)
    // With its distance from UTC, the time of a place fits columns with and without a zone.
    const point = this.timeZone && pointInTime(value, dataType)
    if (point) return this.storedTime(point, 'YYYY-MM-DD HH:mm:ss.SSSZ')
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

  protected override lockRows({ locked }: QueryObject): string {
    return locked === 'besidesKeys' ? '\nfor no key update' : '\nfor update'
  }

  protected override createSqlExpression(token: QueryToken, selected?: boolean): string {
    const comparesFloats = countCompared(token) > 0 && this.floatTypes().size > 0
    return super.createSqlExpression(comparesFloats ? this.besideFloats(token) : token, selected)
  }

  /** A number that is compared with a float column takes its type. */
  private besideFloats(token: QueryToken): QueryToken {
    const { expr, p = [] } = token
    const count = countCompared(token)
    const types = p
      .slice(0, count)
      .map((operand) =>
        operand.from === undefined
          ? undefined
          : this.floatTypes().get(`${this.getTableFromAlias(operand.from)}.${operand.expr}`),
      )
    const type = types.find((found) => found !== undefined)
    if (!type) return token
    if (expr === '=' && p.length === 2) return { ...token, p: exactly(p, types, type) }
    const asFloat = (operand: QueryToken, i: number): QueryToken =>
      i < count && 'locVar' in operand ? { dt: 'f', ...operand } : operand
    return { ...token, p: p.map(asFloat) }
  }

  private floatTypes(): ReadonlyMap<string, string> {
    const { schema } = this
    if (this.floats?.schema !== schema) {
      const types = schema.tables.flatMap(({ name, fields }) =>
        fields
          .filter(({ datatype }) => datatype === 'f')
          .map((field) => [`${name}.${field.name}`, floatType(this.getFieldMaxLength(field))] as const),
      )
      this.floats = { schema, types: new Map(types) }
    }
    return this.floats.types
  }
}

/**
 * A float column only equals a decimal number when both are rounded to the same digits. The number takes the column's type first,
 * which may have fewer.
 */
function exactly(
  operands: readonly QueryToken[],
  types: readonly (string | undefined)[],
  type: string,
): QueryToken[] {
  return operands.map((operand, i) =>
    types[i]
      ? list(operand, sql('::numeric'))
      : list(sql('cast('), operand, sql(`as ${type}`), sql(')'), sql('::numeric')),
  )
}

// One column of a data map: its type, its field in the table behind the map, and how its values become texts and texts
// become values.

import { isNull } from '../../common/values'
import type { dataMapLists } from '../values/runtime'
import type { Database } from '../database/database'
import { fn, op, sql } from '../database/query'
import type { QueryObject, QueryToken } from '../database/query'
import type { DataType } from '../values/convert'
import type { Session } from '../session/session'
import { showingOf } from '../view/remElem'
import type { RemElem } from '../view/remElem'
import type { RowSet } from './rowSet'
import type { DataRow, RowClass } from './dataRow'
import type { DataSchema } from './dataSchema'

/** How texts are compared: exactly, or as patterns, which the like type completes. */
export type LikeType = (typeof dataMapLists.likeTypes)['noLike' | 'equals' | 'startsWith' | 'contains']

export interface SearchOptions {
  likeType?: LikeType
}

export interface ColumnDefinition {
  name: string
  datatype?: DataType | undefined
  maxlength?: number | undefined
  scale?: number | undefined
  nullable?: boolean | undefined
  /** Part of the primary key. */
  pk?: boolean | undefined
  /** Value of new rows; "now", "today" and "time" stand for the moment in which a row is made. */
  default?: unknown
  /** False: the column is read from a field of the query. */
  unbound?: boolean | undefined
  /** Search options of this column. They are used instead of the map's. */
  searchOptions?: SearchOptions | undefined
}

/** The short form in which columns travel. */
export interface ColumnJson {
  nm: string
  dt?: DataType
  pk?: true
  ub?: false
  def?: unknown
}

/** An element that shows the column in a format, or whose text is read. */
export interface FormattedLink {
  element: RemElem
}

const NOT_COMPARABLE: ReadonlySet<DataType> = new Set(['bl', 'cl', 'j'])

export class DataColumn {
  /** Position in the schema. */
  index = 0
  name = ''
  datatype: DataType | undefined = undefined
  maxlength: number | undefined = undefined
  scale: number | undefined = undefined
  nullable = true
  pk = false
  /** Part of a key that refers to another record. Only documents know of these. */
  fk = false
  default: unknown = undefined
  unbound = true
  searchOptions: SearchOptions = {}

  constructor(
    public parent?: DataSchema,
    definition?: ColumnDefinition,
  ) {
    Object.assign(this, definition)
  }

  /** The value as a literal of the database. */
  toSql(value: unknown, store: Database): string {
    const { datatype, maxlength: maxlen, scale } = this
    if (!datatype) return store.toSql(value)
    const field = { datatype, maxlen, scale }
    return store.toSql(
      value,
      datatype,
      store.compiler.getFieldMaxLength(field),
      store.compiler.getFieldScale(field),
    )
  }

  /** Separates the criteria of a filter. */
  getQBESep(): string {
    return ';'
  }

  /** The value that the text stands for. Null when it can't be read. `link`: the element from which the text comes. */
  stringToValue(text: unknown, app: Session, link?: FormattedLink): unknown {
    const { datatype: dstDT, maxlength: maxLength, scale } = this
    if (!link) return app.locale.convertValue(text, { dstDT, maxLength })
    const format = showingOf(link.element).dateFormat
    // A field tells the device's zone with a time. What its user has read there counts.
    const read = dstDT === 'ti' && typeof text === 'string' ? text.replace(/(?:Z|[+-]\d\d:\d\d)$/, '') : text
    return app.locale.convertTyped(read, { dstDT, maxLength, format, scale })
  }

  valueToString(value: unknown, app: Session, link?: FormattedLink): unknown {
    const format = link && showingOf(link.element).dateFormat
    return app.locale.convertValue(value, { dstDT: 'vc', srcDT: this.datatype, format })
  }

  /** The entry of the query's select list that gives this column. */
  getSelectToken(query: QueryObject | undefined): QueryToken | undefined {
    return query?.select?.find((token) => (token.alias ?? token.expr) === this.name)
  }

  /** Whether the column is a field of the table that the map writes to. */
  isMaster(map: RowSet): boolean {
    if (this.unbound) return false
    const table = map.query?.from?.[0]
    const token = table && map.getSelectToken(this.name)
    if (!token) return false
    return token.from === '' || token.from === (table.alias ?? table.expr)
  }

  /** What conditions compare with values of this column, made of its entry in the query's select list. */
  getOperand({ alias: _alias, ...operand }: QueryToken, { isForeign }: Database): QueryToken {
    // Only its length tells that a company's text is no enum.
    if (isForeign && this.datatype === 'vc' && !this.maxlength) return fn('enumText', operand)
    // The column may be the sum of whole numbers, which PostgreSQL compares with no fraction.
    const isSum = this.datatype === 'f' && operand.from === undefined
    return isSum ? op('+', operand, sql('0.0')) : operand
  }

  /** The condition that the column holds this value, which was read from it. */
  holds(operand: QueryToken, value: unknown, store: Database): QueryToken {
    if (isNull(value)) return op('is null', operand)
    const compare = (operator: string, other: unknown) => op(operator, operand, sql(this.toSql(other, store)))
    if (this.datatype !== 'dt' || !(value instanceof Date)) return compare('=', value)
    // The database may know the moment more exactly than the value does, so a small span is searched.
    return op('and', compare('>=', value), compare('<', new Date(value.getTime() + 1)))
  }

  /** Whether a condition can find a value of this column again. */
  isComparable(): boolean {
    return this.datatype !== undefined && !NOT_COMPARABLE.has(this.datatype)
  }

  /** Gives the rows of that class a property named after the column. */
  defineClassProperty(rowClass: RowClass): void {
    const { name } = this
    const column = this as DataColumn
    if (name in rowClass.prototype || name in rowFields)
      throw new Error(
        `No column can have the name "${name}": rows have their own use for it. Give it an alias.`,
      )
    Object.defineProperty(rowClass.prototype, name, {
      get(this: DataRow) {
        return this.getValueContainer(column)[name]
      },
      set(this: DataRow, value: unknown) {
        this.setValue(name, value)
      },
      enumerable: true,
      configurable: true,
    })
  }

  /** A copy with search options of its own, still empty. */
  clone(parent = this.parent): DataColumn {
    const copy = new (this.constructor as new (parent?: DataSchema) => DataColumn)(parent)
    return Object.assign(copy, this, { parent, searchOptions: {} })
  }

  toJSON(): ColumnJson {
    const json: ColumnJson = { nm: this.name }
    if (this.datatype) json.dt = this.datatype
    if (this.pk) json.pk = true
    if (!this.unbound) json.ub = false
    if (this.default) json.def = this.default
    return json
  }

  loadFromJSON({ nm, dt, pk, ub, def }: ColumnJson): void {
    this.name = nm
    this.datatype = dt
    if (pk === true) this.pk = true
    if (ub === false) this.unbound = false
    if (def) this.default = def
  }
}

/** The names of a row's own fields. No column or value may replace them. */
export const rowFields = { intProps: true, uiProps: true }

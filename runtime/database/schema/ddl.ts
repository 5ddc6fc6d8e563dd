// The statements that create and change tables, as most dialects write them. A dialect adds how it changes columns.

import { DATA_TYPE_CLASSES } from '../../values/convert'
import type { DataType } from '../../values/convert'
import { quoteString } from '../sql/sqlValues'
import { fieldById } from './definition'
import type {
  FieldDefinition,
  ForeignKeyDefinition,
  ForeignKeyRule,
  IndexDefinition,
  TableDefinition,
} from './definition'

/** What the statements need of the database class: how its dialect writes names, values and types. */
export interface SqlWriter {
  quote(name: string): string
  toSql(value: unknown, dataType: DataType): string
  compareNames(first: string, second: string): boolean
  getFieldMaxLength(field: FieldDefinition): number
  getFieldScale(field: FieldDefinition): number
  getFieldDefVal(field: FieldDefinition): string | number | boolean | undefined
  readonly typemap: ReadonlyMap<DataType, readonly string[]>
}

const RULES: Readonly<Record<ForeignKeyRule, string>> = {
  r: 'restrict',
  c: 'cascade',
  d: 'set default',
  n: 'no action',
  l: 'set null',
}

/** An identifier column refuses an empty text. */
const EMPTY_GUID = '00000000-0000-0000-0000-000000000000'

const EPOCH: Partial<Record<DataType, string>> = {
  da: '1970-01-01',
  ti: '00:00:00.000',
  dt: '1970-01-01T00:00:00.000Z',
}

export abstract class Ddl {
  /** Some databases cut longer names by themselves, others refuse them. */
  protected readonly longestName: number = Infinity

  /** The type of texts of any length, where they can't be in an index. */
  protected readonly unindexedText: string | undefined

  /** One statement can change all columns of a table. */
  readonly changesAtOnce: boolean = true

  /** No index can go while a foreign key has columns in it. */
  readonly keysHoldIndexes: boolean = false

  constructor(protected readonly writer: SqlWriter) {}

  /** The definition without what the database would refuse. */
  accepted(tables: readonly TableDefinition[]): readonly TableDefinition[] {
    return tables
  }

  /** Whether the dialect can make the change only by building the table anew. */
  abstract mustRebuild(before: TableDefinition, table: TableDefinition): boolean

  abstract rebuildTable(before: TableDefinition, table: TableDefinition): string[]

  /** Columns and primary key. */
  abstract changeTable(before: TableDefinition, table: TableDefinition): string[]

  readonly isSameName = (first: string, second: string): boolean => this.writer.compareNames(first, second)

  dataType(field: FieldDefinition): string {
    const length = this.writer.getFieldMaxLength(field)
    switch (field.datatype) {
      case 'i':
        return integerType(length)
      case 'f':
        return floatType(length)
      case 'd':
        return `decimal(${length},${this.writer.getFieldScale(field)})`
      case 'vc':
        return length > 0 ? `varchar(${length})` : 'text'
      default:
        return this.writer.typemap.get(field.datatype)![0]!
    }
  }

  /**
   * What indexes and keys on a column rely on: it can't change while they exist. Most databases let them follow the column.
   */
  indexedMeaning(_field: FieldDefinition): string {
    return ''
  }

  /** What gives a new table to its owner, where somebody else creates it. */
  giveAway(_table: string): string[] {
    return []
  }

  createTable(table: TableDefinition): string[] {
    const lines = [
      ...table.fields.map((field) => this.columnDefinition(field)),
      ...this.constraintDefinitions(table),
    ]
    return [`create table ${this.quote(table)} (\n  ${lines.join(',\n  ')}\n)`]
  }

  dropTable(table: TableDefinition): string {
    return `drop table ${this.quote(table)}`
  }

  renameTable(from: string, to: string): string {
    return `alter table ${this.writer.quote(from)} rename to ${this.writer.quote(to)}`
  }

  createKey(table: TableDefinition, key: ForeignKeyDefinition): string[] {
    const name = this.keyName(table, key)
    return [`alter table ${this.quote(table)}\n  add constraint ${name} ${this.keyDefinition(table, key)}`]
  }

  dropKey(table: TableDefinition, key: ForeignKeyDefinition): string[] {
    return [`alter table ${this.quote(table)} drop constraint ${this.keyName(table, key)}`]
  }

  createIndex(table: TableDefinition, index: IndexDefinition): string[] {
    const fields = index.fields.map((id) => fieldById(table, id))
    if (this.unindexedText && fields.some((field) => this.dataType(field) === this.unindexedText)) {
      if (!index.un) return []
      throw new Error(`The unique index ${index.name} of ${table.name} needs texts with a greatest length`)
    }
    const columns = fields.map((field) => this.indexed(field)).join(', ')
    return [
      `create ${index.un ? 'unique ' : ''}index ${this.quote(index)} on ${this.quote(table)} (${columns})`,
    ]
  }

  dropIndex(index: IndexDefinition, _table: TableDefinition): string {
    return `drop index ${this.quote(index)}`
  }

  protected indexed(field: FieldDefinition): string {
    return this.quote(field)
  }

  protected columnDefinition(field: FieldDefinition): string {
    const defaultValue = this.defaultValue(field)
    return [
      this.quote(field),
      this.dataType(field),
      field.notn ? 'not null' : '',
      defaultValue === undefined ? '' : `default ${defaultValue}`,
      field.uq ? 'unique' : '',
    ]
      .filter((part) => part !== '')
      .join(' ')
  }

  /** The primary key, unless a column's own definition has it, and all other constraints of a new table. */
  protected constraintDefinitions(table: TableDefinition): string[] {
    const columns = table.fields.filter(({ pk }) => pk).map((field) => this.quote(field))
    return columns.length > 0 ? [`primary key (${columns.join(', ')})`] : []
  }

  protected keyDefinition(table: TableDefinition, { t, refs, ur, dr }: ForeignKeyDefinition): string {
    const own = Object.keys(refs).map((id) => this.quote(fieldById(table, id)))
    const referred = Object.values(refs).map((name) => this.writer.quote(name))
    return `foreign key (${own.join(', ')}) references ${this.writer.quote(t)} (${referred.join(', ')})${this.rules(ur, dr)}`
  }

  /** What happens when the row that is referred to changes its key, and when it is deleted. */
  protected rules(update: ForeignKeyRule | undefined, deletion: ForeignKeyRule | undefined): string {
    return [
      update ? ` on update ${RULES[update]}` : '',
      deletion ? ` on delete ${RULES[deletion]}` : '',
    ].join('')
  }

  /** Fills the column, which is required from now on, in rows that have no value there. */
  protected fillColumn(table: TableDefinition, field: FieldDefinition): string {
    const column = this.quote(field)
    return `update ${this.quote(table)} set ${column} = ${this.firstValue(field)} where ${column} is null`
  }

  /** The default of a required column, or the empty value of its type. */
  protected firstValue(field: FieldDefinition): string {
    return this.defaultValue(field) ?? this.emptyValue(field)
  }

  protected defaultValue(field: FieldDefinition): string | undefined {
    const value = this.writer.getFieldDefVal(field)
    if (value !== undefined && value !== '') return String(value)
    return field.lenient ? this.emptyValue(field) : undefined
  }

  protected emptyValue(field: FieldDefinition): string {
    if (field.datatype === 'id' && this.writer.getFieldMaxLength(field) === EMPTY_GUID.length)
      return quoteString(EMPTY_GUID)
    switch (DATA_TYPE_CLASSES[field.datatype]) {
      case 'number':
        return '0'
      case 'boolean':
        return this.writer.toSql(false, 'b')
      case 'dateTime':
        return this.writer.toSql(EPOCH[field.datatype], field.datatype)
      case 'json':
        return "'null'"
      default:
        return "''"
    }
  }

  protected quote({ name }: { readonly name: string }): string {
    return this.writer.quote(name)
  }

  private keyName(table: TableDefinition, key: ForeignKeyDefinition): string {
    return this.writer.quote(`${table.name}_${key.name}`.slice(0, this.longestName))
  }
}

export function floatType(length: number): string {
  return length < 8 ? 'real' : 'double precision'
}

/** The integer type for numbers with that many decimal digits. */
export function integerType(length: number): string {
  return length < 5 ? 'smallint' : length < 10 ? 'integer' : 'bigint'
}

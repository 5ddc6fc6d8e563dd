// SQL Server's statements that create and change tables.

import { compare } from '../schema/comparison'
import { integerType } from '../schema/ddl'
import { fieldById } from '../schema/definition'
import type { FieldDefinition, ForeignKeyRule, IndexDefinition, TableDefinition } from '../schema/definition'
import { InPlaceDdl } from '../schema/inPlaceDdl'
import { quoteString } from '../sql/sqlValues'
import { withoutSecondWays } from './secondWays'

/** The longest text that can be part of a key, and the longest that isn't kept apart from its row. */
const KEY_TEXT = 450
const LONGEST_TEXT = 4000
const ANY_TEXT = 'nvarchar(max)'

export class SqlServerDdl extends InPlaceDdl {
  protected override readonly longestName = 128
  protected override readonly unindexedText = ANY_TEXT

  override accepted(tables: readonly TableDefinition[]): readonly TableDefinition[] {
    return withoutSecondWays(tables)
  }

  override createTable(table: TableDefinition): string[] {
    const unique = table.fields.filter(({ uq }) => uq)
    return [...super.createTable(table), ...unique.flatMap((field) => this.makeUnique(table, field))]
  }

  /** A column keeps its name as long as the condition of a unique index has it. */
  override changeTable(before: TableDefinition, table: TableDefinition): string[] {
    const renamed = compare(before.fields, table.fields).kept.flatMap(([old, { name }]) =>
      old.uq && old.name !== name ? old : [],
    )
    const fields = before.fields.map((field) => (renamed.includes(field) ? { ...field, uq: false } : field))
    return [
      ...renamed.map((field) => this.dropIndex(uniqueIndex(field), before)),
      ...super.changeTable({ ...before, fields }, table),
    ]
  }

  override renameTable(from: string, to: string): string {
    return `exec sp_rename ${this.text(this.writer.quote(from))}, ${this.text(to)}`
  }

  /** Elsewhere any number of rows can have an empty value in a unique index. */
  override createIndex(table: TableDefinition, index: IndexDefinition): string[] {
    const columns = index.fields.map((id) => fieldById(table, id))
    const optional = columns.filter(({ notn, pk }) => index.un && !notn && !pk)
    const condition = optional.map((field) => `${this.quote(field)} is not null`).join(' and ')
    return super.createIndex(table, index).map((text) => (condition ? `${text} where ${condition}` : text))
  }

  override dropIndex(index: IndexDefinition, table: TableDefinition): string {
    return `drop index if exists ${this.quote(index)} on ${this.quote(table)}`
  }

  override indexedMeaning(field: FieldDefinition): string {
    return this.typeOf(field) + (field.notn || field.pk ? '' : this.quote(field))
  }

  override dataType(field: FieldDefinition): string {
    const length = this.writer.getFieldMaxLength(field)
    switch (field.datatype) {
      case 'ai':
        return integerType(length)
      case 'f':
        return length < 8 ? 'real' : 'float'
      case 'vc':
        if (length > 0 && length <= LONGEST_TEXT) return `nvarchar(${length})`
        return field.pk || field.uq ? `nvarchar(${KEY_TEXT})` : ANY_TEXT
      case 'c':
        return `nchar(${length})`
      case 'id':
        return length === 36 ? 'uniqueidentifier' : `char(${length})`
      default:
        return super.dataType(field)
    }
  }

  protected override columnDefinition(field: FieldDefinition): string {
    const value = this.defaultValue(field)
    const counts = field.datatype === 'ai' ? ' identity' : ''
    const start = `${this.quote(field)} ${this.dataType(field)}${counts}${this.nullability(field)}`
    return value === undefined ? start : `${start} default ${value}`
  }

  protected override emptyValue(field: FieldDefinition): string {
    return field.datatype === 'bl' ? '0x' : super.emptyValue(field)
  }

  /** Nothing happens by itself unless a rule says so. */
  protected override rules(update: ForeignKeyRule | undefined, deletion: ForeignKeyRule | undefined): string {
    const [whenDeleted, whenUpdated] = [
      super.rules(undefined, deletion === 'r' ? undefined : deletion),
      super.rules(update === 'r' ? undefined : update, undefined),
    ]
    return whenDeleted + whenUpdated
  }

  protected override dropPrimaryKey(table: TableDefinition): string[] {
    const hasKey = table.fields.some(({ pk }) => pk)
    return hasKey ? [this.dropConstraints(table, `sys.key_constraints where type = 'PK'`)] : []
  }

  protected override dropColumn(table: TableDefinition, field: FieldDefinition): string[] {
    return [...this.dropDependents(table, field), ...super.dropColumn(table, field)]
  }

  protected override renameColumn(table: TableDefinition, from: string, to: string): string {
    const column = `${this.quote(table)}.${this.writer.quote(from)}`
    return `exec sp_rename ${this.text(column)}, ${this.text(to)}, 'COLUMN'`
  }

  protected override addColumn(table: TableDefinition, field: FieldDefinition): string[] {
    const needsValue = field.notn && this.defaultValue(field) === undefined && field.datatype !== 'ai'
    const definition = this.columnDefinition(needsValue ? { ...field, lenient: true } : field)
    // Rows that exist get a default only when it is said.
    const values = !field.notn && this.defaultValue(field) !== undefined ? ' with values' : ''
    return [
      `alter table ${this.quote(table)} add ${definition}${values}`,
      ...(needsValue ? [this.dropDefault(table, field)] : []),
      ...(field.uq ? this.makeUnique(table, field) : []),
    ]
  }

  protected override changeColumn(
    table: TableDefinition,
    before: FieldDefinition,
    field: FieldDefinition,
  ): string[] {
    if ((before.datatype === 'ai') !== (field.datatype === 'ai'))
      throw new Error(`SQL Server can't change whether ${table.name}.${field.name} counts by itself`)
    const [was, value] = [before, field].map((each) => this.defaultValue(each))
    const isOther = this.typeOf(before) !== this.typeOf(field)
    const isSameUnique = before.uq === field.uq && before.id === field.id
    if (!isOther && was === value && isSameUnique) return []
    const column = this.quote(field)
    const alter = `alter table ${this.quote(table)}`
    return [
      ...this.dropDependents(table, { ...before, name: field.name }),
      ...(field.notn && !before.notn ? [this.fillColumn(table, field)] : []),
      ...(isOther ? [`${alter} alter column ${column}${this.typeOf(field)}`] : []),
      ...(value === undefined ? [] : [`${alter} add default ${value} for ${column}`]),
      ...(field.uq ? this.makeUnique(table, field) : []),
    ]
  }

  /** `table`: may be as it was before the column changed or came. */
  private makeUnique(table: TableDefinition, field: FieldDefinition): string[] {
    return this.createIndex({ ...table, fields: [field] }, uniqueIndex(field))
  }

  /** A column can't change or go while it has a default or an index. */
  private dropDependents(table: TableDefinition, field: FieldDefinition): string[] {
    return [
      ...(field.uq ? [this.dropIndex(uniqueIndex(field), table)] : []),
      ...(this.defaultValue(field) === undefined ? [] : [this.dropDefault(table, field)]),
    ]
  }

  private dropDefault(table: TableDefinition, { name }: FieldDefinition): string {
    const column = `col_name(parent_object_id, parent_column_id) = ${this.text(name)}`
    return this.dropConstraints(table, `sys.default_constraints where ${column}`)
  }

  /** The database has named these constraints itself, so their names are looked up there. */
  private dropConstraints(table: TableDefinition, source: string): string {
    const [name, start] = [
      this.text(this.quote(table)),
      this.text(`alter table ${this.quote(table)} drop constraint `),
    ]
    return `declare @drop nvarchar(max) = N'';
select @drop = ${start} + quotename(name) from ${source} and parent_object_id = object_id(${name});
exec (@drop)`
  }

  private typeOf(field: FieldDefinition): string {
    return ` ${this.dataType(field)}${this.nullability(field)}`
  }

  private nullability({ notn, pk }: FieldDefinition): string {
    return notn || pk ? ' not null' : ' null'
  }

  private text(text: string): string {
    return `N${quoteString(text)}`
  }
}

function uniqueIndex({ id }: FieldDefinition): IndexDefinition {
  return { id, name: `unique_${id}`, un: true, fields: [id] }
}

// PostgreSQL's statements that create and change tables.

import { DATA_TYPE_CLASSES } from '../../values/convert'
import { quoteString } from '../sql/sqlValues'
import { integerType } from '../schema/ddl'
import type { SqlWriter } from '../schema/ddl'
import type { FieldDefinition, TableDefinition } from '../schema/definition'
import { InPlaceDdl } from '../schema/inPlaceDdl'

export class PostgresDdl extends InPlaceDdl {
  /** `owner`: the role that owns new tables, where another role creates them. */
  constructor(
    writer: SqlWriter,
    private readonly owner: () => string | undefined,
  ) {
    super(writer)
  }

  override giveAway(table: string): string[] {
    const owner = this.owner()
    return owner ? [`alter table ${this.writer.quote(table)} owner to ${this.writer.quote(owner)}`] : []
  }

  override dataType(field: FieldDefinition): string {
    const length = this.writer.getFieldMaxLength(field)
    switch (field.datatype) {
      case 'ai':
        return length < 5 ? 'smallserial' : length < 10 ? 'serial' : 'bigserial'
      case 'c':
        return `char(${length})`
      case 'id':
        return length === 36 ? 'uuid' : `char(${length})`
      default:
        return super.dataType(field)
    }
  }

  protected require(table: TableDefinition, field: FieldDefinition): string[] {
    return [this.fillColumn(table, field), `${this.alter(table, field)} set not null`]
  }

  protected makeUnique(table: TableDefinition, field: FieldDefinition): string[] {
    return [`alter table ${this.quote(table)} add unique (${this.quote(field)})`]
  }

  protected override addColumn(table: TableDefinition, field: FieldDefinition): string[] {
    const needsValue = field.notn && this.defaultValue(field) === undefined && field.datatype !== 'ai'
    const column = this.columnDefinition(needsValue ? { ...field, lenient: true } : field)
    const add = `alter table ${this.quote(table)} add ${column}`
    // With a default the server writes no row. New rows must bring their own value.
    return needsValue ? [add, `${this.alter(table, field)} drop default`] : [add]
  }

  protected override dropPrimaryKey(table: TableDefinition): string[] {
    return [this.dropConstraint(table, `contype = 'p'`)]
  }

  protected override changeColumn(
    table: TableDefinition,
    before: FieldDefinition,
    field: FieldDefinition,
  ): string[] {
    const alter = this.alter(table, field)
    const statements: string[] = []
    const defaultBefore = this.defaultValue(before)
    const defaultValue = this.defaultValue(field)
    if (this.dataType(before) !== this.dataType(field)) {
      // The old default may not fit the new type, so it goes first.
      if (defaultBefore !== undefined && defaultBefore !== defaultValue)
        statements.push(`${alter} drop default`)
      statements.push(...this.changeType(table, before, field))
    }
    if (defaultBefore !== defaultValue)
      statements.push(
        `${alter} ${defaultValue === undefined ? 'drop default' : `set default ${defaultValue}`}`,
      )
    if (field.notn && !before.notn) statements.push(...this.require(table, field))
    if (before.notn && !field.notn) statements.push(`${alter} drop not null`)
    if (field.uq && !before.uq) statements.push(...this.makeUnique(table, field))
    if (before.uq && !field.uq) {
      const definition = quoteString(`unique (${field.name})`.toLowerCase())
      const isThis = `lower(replace(pg_get_constraintdef(oid), '"', '')) = ${definition}`
      statements.push(this.dropConstraint(table, `contype = 'u' and ${isThis}`))
    }
    return statements
  }

  /** Gives the new type to a copy of the column, which goes with the transaction. Others can work with the table meanwhile. */
  tryType(table: TableDefinition, before: FieldDefinition, field: FieldDefinition): string[] {
    const copy = { ...table, name: 'z_tried' }
    const column = `${this.quote(before)} as ${this.quote(field)}`
    return [
      `create temporary table ${this.quote(copy)} on commit drop as select ${column} from ${this.quote(table)}`,
      ...this.changeType(copy, before, field),
    ]
  }

  private changeType(table: TableDefinition, before: FieldDefinition, field: FieldDefinition): string[] {
    const alter = this.alter(table, field)
    const counts = field.datatype === 'ai'
    const counted = before.datatype === 'ai'
    // A counting column is an integer with a sequence. "serial" can only be said while a table is created.
    const type = counts ? integerType(this.writer.getFieldMaxLength(field)) : this.dataType(field)
    const isCast = before.datatype !== field.datatype || this.dataType(before) === 'uuid'
    const using = isCast ? ` using cast(${this.castSource(before, field)} as ${type})` : ''
    const sequence = this.writer.quote(`${table.name}_${(counted ? before : field).name}_seq`)
    const [column, name] = [this.quote(field), quoteString(sequence)]
    return [
      `${alter} set data type ${type}${using}`,
      ...(counts && !counted
        ? [
            `create sequence ${sequence} owned by ${this.quote(table)}.${column}`,
            `select setval(${name}, coalesce(max(${column}), 0) + 1, false) from ${this.quote(table)}`,
            `${alter} set default nextval(${name})`,
          ]
        : []),
      ...(counted && !counts ? [`${alter} drop default`, `drop sequence if exists ${sequence}`] : []),
      // A column that has counted is required. It stops being so unless the definition says it.
      ...(counted && !counts && !field.notn ? [`${alter} drop not null`] : []),
    ]
  }

  private castSource(before: FieldDefinition, field: FieldDefinition): string {
    const column = this.quote(field)
    const [from, to] = [DATA_TYPE_CLASSES[before.datatype], DATA_TYPE_CLASSES[field.datatype]]
    if (from === 'boolean') return `case ${column} when true then '1' when false then '0' end`
    // Everywhere else identifiers are in capitals.
    if (this.dataType(before) === 'uuid') return `upper(cast(${column} as text))`
    if (from === 'dateTime' && to === 'number') return `extract(epoch from ${column})`
    if (from === 'number' && field.datatype === 'dt') return `to_timestamp(${column})`
    return column
  }

  /** The database has named this constraint itself, so the name is looked up there. */
  private dropConstraint(table: TableDefinition, condition: string): string {
    const name = quoteString(this.quote(table))
    return `do $$
declare found_name text;
begin
  select conname into found_name from pg_constraint where conrelid = ${name}::regclass and ${condition};
  if found_name is not null then
    execute format('alter table %s drop constraint %I', ${name}, found_name);
  end if;
end $$`
  }

  protected alter(table: TableDefinition, field: FieldDefinition): string {
    return `alter table ${this.quote(table)} alter ${this.quote(field)}`
  }
}

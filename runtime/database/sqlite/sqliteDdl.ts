// SQLite can add simple columns and rename tables. For every other change we build the table anew and copy its rows.
// Meanwhile other tables must keep their rows and their references to it, so connections switch off foreign keys and
// use the engine's older way of renaming.

import { compare } from '../schema/comparison'
import { Ddl } from '../schema/ddl'
import type { FieldDefinition, TableDefinition } from '../schema/definition'

export class SqliteDdl extends Ddl {
  override mustRebuild(before: TableDefinition, table: TableDefinition): boolean {
    const fields = compare(before.fields, table.fields)
    if (fields.gone.length > 0 || !fields.added.every(canBeAdded)) return true
    const predecessors = new Map(fields.kept.map(([was, field]) => [field, was]))
    const withAdded = { ...before, fields: table.fields.map((field) => predecessors.get(field) ?? field) }
    return this.createTable({ ...table, name: before.name }).join() !== this.createTable(withAdded).join()
  }

  override rebuildTable(before: TableDefinition, table: TableDefinition): string[] {
    const fields = compare(before.fields, table.fields)
    const old = { ...before, name: `${before.name}_old` }
    const required = fields.kept.filter(([was, field]) => field.notn && !was.notn)
    const sources = new Map(fields.kept.map(([was, field]) => [field, this.quote(was)]))
    const columns = table.fields.map((field) => this.quote(field))
    const values = table.fields.map((field) => sources.get(field) ?? this.newValue(field))
    return [
      ...required.map(([{ name }, field]) => this.fillColumn(before, { ...field, name })),
      this.renameTable(before.name, old.name),
      ...this.createTable(table),
      `insert into ${this.quote(table)} (\n  ${columns.join(',\n  ')}\n)\nselect\n  ${values.join(',\n  ')}\nfrom ${this.quote(old)}`,
      this.dropTable(old),
    ]
  }

  override changeTable(before: TableDefinition, table: TableDefinition): string[] {
    const { added } = compare(before.fields, table.fields)
    return added.map((field) => `alter table ${this.quote(before)} add ${this.columnDefinition(field)}`)
  }

  // Foreign keys are part of the table's own statement.
  override createKey(): string[] {
    return []
  }

  override dropKey(): string[] {
    return []
  }

  override dataType(field: FieldDefinition): string {
    const length = this.writer.getFieldMaxLength(field)
    switch (field.datatype) {
      case 'j':
        return super.dataType({ ...field, datatype: 'vc' })
      case 'id':
        // The same identifier may be written in capitals or small letters, as on the cloud.
        return `character(${length})${length === 36 ? ' collate nocase' : ''}`
      case 'c':
        return `character(${length})`
      default:
        return super.dataType(field)
    }
  }

  protected override columnDefinition(field: FieldDefinition): string {
    const definition = super.columnDefinition(field)
    if (field.datatype !== 'ai') return definition
    const start = `${this.quote(field)} ${this.dataType(field)}`
    return definition.replace(start, () => `${start} primary key autoincrement`)
  }

  /** SQLite takes an expression as a default only in parentheses. */
  protected override defaultValue(field: FieldDefinition): string | undefined {
    const value = super.defaultValue(field)
    return value === undefined ? undefined : `(${value})`
  }

  protected override constraintDefinitions(table: TableDefinition): string[] {
    // A counting column is declared as the key by itself.
    const fields = table.fields.filter(({ datatype }) => datatype !== 'ai')
    return [
      ...super.constraintDefinitions({ ...table, fields }),
      ...(table.fks ?? []).map((key) => this.keyDefinition(table, key)),
    ]
  }

  private newValue(field: FieldDefinition): string {
    return field.notn || field.defval !== undefined ? this.firstValue(field) : 'null'
  }
}

/** SQLite can't add a column when existing rows need a value for it, or must be checked. */
function canBeAdded({ notn, pk, uq, defval, datatype }: FieldDefinition): boolean {
  return !notn && !pk && !uq && defval === undefined && datatype !== 'ai'
}

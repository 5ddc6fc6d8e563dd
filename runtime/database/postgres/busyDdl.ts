// Statements for tables that are in use: while they check or write many rows, others can write, too. Each statement runs
// by itself. After an interruption all of them can be repeated.

import type {
  FieldDefinition,
  ForeignKeyDefinition,
  IndexDefinition,
  TableDefinition,
} from '../schema/definition'
import { quoteString } from '../sql/sqlValues'
import { PostgresDdl } from './postgresDdl'

/** Others may have to wait for the end of the transaction that writes so many blocks of a table. */
const BLOCKS = 100
/** Seconds between two of them. They leave the server some time for others. */
const PAUSE = 0.02

export class BusyDdl extends PostgresDdl {
  /** An interrupted or failed attempt leaves an index that is of no use. */
  override createIndex(table: TableDefinition, index: IndexDefinition): string[] {
    return [
      `drop index concurrently if exists ${this.quote(index)}`,
      ...super.createIndex(table, index).map((text) => text.replace(' index ', ' index concurrently ')),
    ]
  }

  override createKey(table: TableDefinition, key: ForeignKeyDefinition): string[] {
    const [drop] = this.dropKey(table, key)
    return [
      drop!.replace(' drop constraint ', ' drop constraint if exists '),
      ...super.createKey(table, key).map((text) => `${text} not valid`),
      drop!.replace(' drop constraint ', ' validate constraint '),
    ]
  }

  protected override makeUnique(table: TableDefinition, field: FieldDefinition): string[] {
    const name = `${table.name}_${field.name}_key`
    return [
      `alter table ${this.quote(table)} drop constraint if exists ${this.writer.quote(name)}`,
      ...this.createIndex(table, { id: name, name, un: true, fields: [field.id] }),
      `alter table ${this.quote(table)} add unique using index ${this.writer.quote(name)}`,
    ]
  }

  /** Once a constraint has checked the rows, the column needn't read them again. */
  protected override require(table: TableDefinition, field: FieldDefinition): string[] {
    const alter = `alter table ${this.quote(table)}`
    const name = this.writer.quote(`${table.name}_${field.name}_required`)
    return [
      `${alter} drop constraint if exists ${name}`,
      this.fillColumn(table, field),
      `${alter} add constraint ${name} check (${this.quote(field)} is not null) not valid`,
      this.fillColumn(table, field),
      `${alter} validate constraint ${name}`,
      `${this.alter(table, field)} set not null`,
      `${alter} drop constraint ${name}`,
    ]
  }

  /** A few rows at a time, each time in a transaction of its own. */
  protected override fillColumn(table: TableDefinition, field: FieldDefinition): string {
    const name = quoteString(this.quote(table))
    return `do $$
begin
  for block in 0..pg_relation_size(${name}) / current_setting('block_size')::int by ${BLOCKS} loop
    ${super.fillColumn(table, field)}
      and ctid >= format('(%s,0)', block)::tid and ctid < format('(%s,0)', block + ${BLOCKS})::tid;
    commit;
    perform pg_sleep(${PAUSE});
  end loop;
end $$`
  }
}

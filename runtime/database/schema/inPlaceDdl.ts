// Databases that change each column by statements of its own. No table is ever built anew.

import { compare, renames } from './comparison'
import { Ddl } from './ddl'
import type { FieldDefinition, TableDefinition } from './definition'

/**
 * Subclasses supply the statements for single columns and for the primary key, and changeTable
 * fixes the order in which they run.
 */
export abstract class InPlaceDdl extends Ddl {
  override mustRebuild(): boolean {
    return false
  }

  override rebuildTable(): string[] {
    // Never reached as long as callers ask mustRebuild first, which is false here for every
    // change.
    throw new Error('This database changes tables in place')
  }

  /**
   * The statements name the table by `before`, so they must run while it still has its former
   * name.
   */
  override changeTable(before: TableDefinition, table: TableDefinition): string[] {
    const fields = compare(before.fields, table.fields)
    // Lists the key as ids, so a renamed column leaves it equal, while another member, order or
    // indexedMeaning makes it differ. A key that grows from Code to Code and IDShop gives "Code"
    // against "Code,IDShop", and is dropped and added again.
    const keyColumns = ({ fields: all }: TableDefinition): string[] =>
      all
        .filter(({ pk }) => pk)
        .map((field) => {
          const id = fields.kept.find(([old]) => old === field)?.[1].id ?? field.id
          return id + this.indexedMeaning(field)
        })
    const newKey = keyColumns(before).join() !== keyColumns(table).join()
    // The old key goes first, since its columns may be dropped or changed. Dropping before
    // renaming frees names, changeColumn expects the new names, and the new key comes last because
    // it may need added columns.
    return [
      ...(newKey ? this.dropPrimaryKey(before) : []),
      ...fields.gone.flatMap((field) => this.dropColumn(before, field)),
      ...renames(fields.kept, this.isSameName, (from, to) => this.renameColumn(before, from, to)),
      ...fields.kept.flatMap(([old, field]) => this.changeColumn(before, old, field)),
      ...fields.added.flatMap((field) => this.addColumn(before, field)),
      ...(newKey ? this.addPrimaryKey(before, table) : []),
    ]
  }

  protected dropColumn(table: TableDefinition, field: FieldDefinition): string[] {
    return [`alter table ${this.quote(table)} drop column ${this.quote(field)}`]
  }

  protected renameColumn(table: TableDefinition, from: string, to: string): string {
    return `alter table ${this.quote(table)} rename column ${this.writer.quote(from)} to ${this.writer.quote(to)}`
  }

  /** `table`: as it is named now. `wanted`: its definition from now on. */
  protected addPrimaryKey(table: TableDefinition, wanted: TableDefinition): string[] {
    // A definition without key columns gives no constraint here, and so no statement.
    return this.constraintDefinitions(wanted).map((key) => `alter table ${this.quote(table)} add ${key}`)
  }

  /** Nothing when the table has none. */
  protected abstract dropPrimaryKey(table: TableDefinition): string[]

  /** The column has its new name already. */
  protected abstract changeColumn(
    table: TableDefinition,
    before: FieldDefinition,
    field: FieldDefinition,
  ): string[]

  protected abstract addColumn(table: TableDefinition, field: FieldDefinition): string[]
}

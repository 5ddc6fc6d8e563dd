// MySQL changes a table with a single statement, which does all of it or nothing.

import { compare } from '../schema/comparison'
import { Ddl } from '../schema/ddl'
import type {
  FieldDefinition,
  ForeignKeyDefinition,
  IndexDefinition,
  TableDefinition,
} from '../schema/definition'

/** Texts without a length can't be compared as keys beyond these letters. */
const KEY_TEXT = 255
/** An index has no place for more letters. */
const LONGEST_KEY = 768

/**
 * Builds on the statements of `Ddl` and changes what MySQL writes differently. Columns are matched
 * by their ids, so a new name is a change and not a new column.
 */
export class MysqlDdl extends Ddl {
  override readonly keysHoldIndexes = true
  protected override readonly longestName = 64

  override mustRebuild(): boolean {
    return false
  }

  override rebuildTable(): string[] {
    throw new Error('MySQL changes tables in place')
  }

  /**
   * First come updates that fill columns which may no longer be empty, then at most one "alter
   * table" with all other changes. Without differences the list is empty.
   */
  override changeTable(before: TableDefinition, table: TableDefinition): string[] {
    const { gone, kept, added } = compare(before.fields, table.fields)
    const keyOf = (fields: readonly FieldDefinition[]): string =>
      fields.flatMap(({ pk, id }) => (pk ? id : [])).join()
    // Compares ids in the order of the fields: "a" and "a,b" are different keys, while a renamed
    // column leaves its key alone.
    const newKey = keyOf(before.fields) !== keyOf(table.fields)
    const became = (flag: 'notn' | 'uq'): FieldDefinition[] =>
      kept.filter(([old, field]) => field[flag] && !old[flag]).map(([, field]) => field)
    const definition = (field: FieldDefinition): string => this.columnDefinition(field)
    // Old indexes and columns go by their old definitions, and the old primary key goes before a
    // new one is added. The key comes from `super`, because the override here would also add the
    // unique indexes that the table already has.
    const changes = [
      ...(newKey && keyOf(before.fields) ? ['drop primary key'] : []),
      ...kept.filter(([old, { uq }]) => old.uq && !uq).map(([old]) => `drop index ${this.uniqueName(old)}`),
      ...gone.map((field) => `drop column ${this.quote(field)}`),
      ...kept
        .filter(([old, field]) => old.name !== field.name || definition(old) !== definition(field))
        .map(([old, field]) => `change column ${this.quote(old)} ${definition(field)}`),
      ...added.map((field) => `add column ${definition(field)}`),
      ...(newKey ? super.constraintDefinitions(table).map((key) => `add ${key}`) : []),
      ...[...became('uq'), ...added.filter(({ uq }) => uq)].map((field) => `add ${this.unique(field)}`),
    ]
    // These updates run before the table is altered, when a renamed column still has its old name.
    return [
      ...became('notn').map((field) =>
        this.fillColumn(before, { ...field, name: kept.find(([, f]) => f === field)![0].name }),
      ),
      ...(changes.length > 0 ? [`alter table ${this.quote(before)}\n  ${changes.join(',\n  ')}`] : []),
    ]
  }

  override dropKey(table: TableDefinition, key: ForeignKeyDefinition): string[] {
    return super.dropKey(table, key).map((text) => text.replace(' drop constraint ', ' drop foreign key '))
  }

  /**
   * In MySQL the name of an index counts only within its table.
   */
  override dropIndex(index: IndexDefinition, table: TableDefinition): string {
    return `${super.dropIndex(index, table)} on ${this.quote(table)}`
  }

  override dataType(field: FieldDefinition): string {
    const length = this.writer.getFieldMaxLength(field)
    // The length is in digits, and each type must hold all numbers of that length. Nine digits fit
    // an int, which ends at 2147483647, but ten may not, so they get a bigint.
    switch (field.datatype) {
      case 'i':
        return length < 3
          ? 'tinyint'
          : length < 5
            ? 'smallint'
            : length < 7
              ? 'mediumint'
              : length < 10
                ? 'int'
                : 'bigint'
      case 'ai':
        return `${this.dataType({ ...field, datatype: 'i' })} auto_increment`
      case 'vc':
        return length === 0 && (field.pk || field.uq) ? `varchar(${KEY_TEXT})` : super.dataType(field)
      case 'c':
      case 'id':
        return `char(${length})`
      default:
        return super.dataType(field)
    }
  }

  /** MySQL takes a default for long texts only as an expression. */
  protected override defaultValue(field: FieldDefinition): string | undefined {
    const value = super.defaultValue(field)
    return value !== undefined && /text|json|blob/.test(this.dataType(field)) ? `(${value})` : value
  }

  protected override indexed(field: FieldDefinition): string {
    // A varchar of 768 letters is indexed whole, one of 769 only by its first 255.
    const isLong = this.dataType(field).endsWith('text') || this.writer.getFieldMaxLength(field) > LONGEST_KEY
    return `${this.quote(field)}${isLong ? `(${KEY_TEXT})` : ''}`
  }

  protected override columnDefinition(field: FieldDefinition): string {
    // Without `uq` the column brings no unnamed index, and a column that only becomes unique isn't
    // changed itself.
    return super.columnDefinition({ ...field, uq: false })
  }

  /** Unique columns name their indexes, so that these can be dropped. */
  protected override constraintDefinitions(table: TableDefinition): string[] {
    return [
      ...super.constraintDefinitions(table),
      ...table.fields.filter(({ uq }) => uq).map((field) => this.unique(field)),
    ]
  }

  private unique(field: FieldDefinition): string {
    return `unique ${this.uniqueName(field)} (${this.quote(field)})`
  }

  /**
   * Made from the id, so that the index is still found after its column was renamed.
   */
  private uniqueName({ id }: FieldDefinition): string {
    return this.writer.quote(`unique_${id}`)
  }
}

// The columns of a data map, by name and in their order.

import { DataColumn } from './dataColumn'
import type { ColumnDefinition, ColumnJson } from './dataColumn'

export interface SchemaDefinition {
  readonly id?: string
  readonly p: readonly ColumnDefinition[]
}

export interface SchemaJson {
  cols: ColumnJson[]
}

export class DataSchema {
  id?: string
  columns = new Map<string, DataColumn>()

  constructor(definition?: SchemaDefinition) {
    if (!definition) return
    // `p` is split off so that only the other fields, such as `id`, land on the schema itself.
    const { p, ...fields } = definition
    Object.assign(this, fields)
    for (const column of p) this.addColumn(column)
  }

  addColumn(definition: ColumnDefinition): DataColumn {
    return this.append(new DataColumn(this, definition))
  }

  /** The columns in their order. */
  getColumns(): DataColumn[] {
    return [...this.columns.values()]
  }

  getAutoincrementColumn(): DataColumn | undefined {
    return this.getColumns().find((column) => column.datatype === 'ai')
  }

  /** A plain schema with copies of the columns. */
  clone(): DataSchema {
    // The fresh map comes last and so replaces the one taken over from `this`; otherwise both
    // schemas would share their columns.
    const copy = Object.assign(new DataSchema(), this, { columns: new Map<string, DataColumn>() })
    for (const column of this.columns.values()) copy.columns.set(column.name, column.clone(copy))
    return copy
  }

  /**
   * Only the columns are written; `id` is left out.
   */
  toJSON(): SchemaJson {
    return { cols: this.getColumns().map((column) => column.toJSON()) }
  }

  /**
   * Replaces all columns, but leaves `id` as it was.
   */
  loadFromJSON({ cols }: SchemaJson): void {
    this.columns = new Map()
    for (const json of cols) {
      const column = new DataColumn(this)
      // The column must be loaded before `append`, which files it under its name.
      column.loadFromJSON(json)
      this.append(column)
    }
  }

  private append(column: DataColumn): DataColumn {
    // The size before the insertion is the zero-based place: with two columns present, the third
    // gets 2.
    column.index = this.columns.size
    this.columns.set(column.name, column)
    return column
  }
}

// Collects rows for the database, and writes those of each table with one statement.

import { createHash } from 'node:crypto'
import type pg from 'pg'
import type { ColumnName, TableName } from '../../tables/definition'
import { LANGUAGES } from './texts'
import type { Text } from './texts'

export type Row<Table extends TableName> = { readonly [Column in ColumnName<Table>]?: unknown }

export class Rows {
  /** Rows must be added after those that they refer to. So the tables are in the right order for writing. */
  private readonly tables = new Map<TableName, object[]>()

  /** Adds a row and gives its key. The key is made from the table and `name`. */
  add<Table extends TableName>(table: Table, name: string, row: Row<Table>): string {
    const Codice = keyOf(table, name)
    this.addPlain(table, { Codice, ...row })
    return Codice
  }

  /** Adds a row and its texts in all languages, which are in another table. */
  addTexts<Table extends TableName>(
    table: Table,
    by: ColumnName<Table>,
    master: string,
    texts: { readonly [Column in ColumnName<Table>]?: Text | string | null },
  ): void {
    for (const IDLingua of LANGUAGES) {
      const columns = Object.entries<Text | string | null | undefined>(texts)
      const inLanguage = columns.map(([column, text]) => [
        column,
        typeof text === 'object' ? (text?.[IDLingua] ?? null) : text,
      ])
      const Codice = keyOf(table, `${master} ${IDLingua}`)
      this.addPlain(table, {
        Codice,
        [by]: master,
        IDLingua,
        ...Object.fromEntries(inLanguage),
      } as Row<Table>)
    }
  }

  /** Adds a row without a key, or with a key that isn't a GUID. */
  addPlain<Table extends TableName>(table: Table, row: Row<Table>): void {
    const rows = this.tables.get(table) ?? []
    this.tables.set(table, rows)
    rows.push(row)
  }

  of(table: TableName): readonly Readonly<Record<string, unknown>>[] {
    return (this.tables.get(table) ?? []) as Record<string, unknown>[]
  }

  async insert(client: pg.Client): Promise<void> {
    for (const [table, rows] of this.tables) {
      const columns = [...new Set(rows.flatMap((row) => Object.keys(row)))].map((name) => `"${name}"`).join()
      await client.query(
        `insert into "${table}" (${columns}) select ${columns} from json_populate_recordset(null::"${table}", $1)`,
        [JSON.stringify(rows)],
      )
    }
  }
}

/** Makes the key of a row, which is always the same for the same name. It has the form that the database gives back. */
export function keyOf(table: TableName, name: string): string {
  const hex = createHash('sha256').update(`${table} ${name}`).digest('hex').toUpperCase()
  return [
    hex.slice(0, 8),
    hex.slice(8, 12),
    `5${hex.slice(13, 16)}`,
    `8${hex.slice(17, 20)}`,
    hex.slice(20, 32),
  ].join('-')
}

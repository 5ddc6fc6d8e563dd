// Reads from a live database what it holds: the names of its tables and views, their columns, keys and indexes.

import type { DataType } from '../../values/convert'
import type { Row } from '../driver'
import { Transactions } from '../transactions/transactions'
import type { ForeignKeyRule } from './definition'

export interface ListOptions {
  type?: 'table' | 'view' | 'index'
  /** The namespace. Without it the database's default one is read. */
  schema?: string
  /** Looks for this name only. */
  filter?: string
  /** The table whose indexes are listed. */
  table?: string
}

export interface ImportOptions {
  schema?: string
  tables?: readonly string[]
  views?: readonly string[]
}

export interface SchemaListing {
  tables?: string[]
  views?: string[]
}

export interface ImportedSchema {
  tables?: ImportedTable[]
  views?: ImportedView[]
}

export interface ImportedView {
  name: string
  schema?: string | undefined
  fields?: ImportedField[]
}

export interface ImportedTable extends ImportedView {
  fks?: ImportedForeignKey[]
  indexes?: ImportedIndex[]
}

export interface ImportedField {
  name: string
  notNull: boolean
  /** Missing when the dialect has no code for the column's type. */
  dataType?: DataType
  maxLen?: number
  scale?: number
  defaultValue?: string
  pk?: true
}

export interface ImportedForeignKey {
  name: string
  /** The table that the key refers to. */
  derived: string
  /** The table's own columns, each with the column that it refers to. */
  refs: Record<string, string>
  updateRule?: ForeignKeyRule
  deleteRule?: ForeignKeyRule
}

export interface ImportedIndex {
  name: string
}

const RULE_CODES: ReadonlyMap<unknown, ForeignKeyRule> = new Map([
  ['NO ACTION', 'n'],
  ['CASCADE', 'c'],
  ['SET NULL', 'l'],
  ['SET DEFAULT', 'd'],
  ['RESTRICT', 'r'],
])

/** Some databases write so that a column has no default. */
const NO_DEFAULT = /^null(?:::.*)?$/i
/** The length of its longest value isn't that of a text. */
const ENUMS: ReadonlySet<unknown> = new Set(['enum', 'set'])

export abstract class Catalogue extends Transactions {
  /** Namespace of tables whose definition names none. */
  get defaultSchema(): string | undefined {
    return undefined
  }

  /**
   * How the views of the standard tell what a foreign key refers to. Their columns are in capitals, which make a difference in
   * some databases.
   */
  protected readonly referredColumns: string = `  KCU2.COLUMN_NAME as "ref_column_name", KCU2.TABLE_NAME as "ref_table_name"
from INFORMATION_SCHEMA.REFERENTIAL_CONSTRAINTS RC
inner join INFORMATION_SCHEMA.KEY_COLUMN_USAGE KCU1
  on KCU1.CONSTRAINT_SCHEMA = RC.CONSTRAINT_SCHEMA and KCU1.CONSTRAINT_NAME = RC.CONSTRAINT_NAME
inner join INFORMATION_SCHEMA.KEY_COLUMN_USAGE KCU2
  on KCU2.CONSTRAINT_SCHEMA = RC.UNIQUE_CONSTRAINT_SCHEMA
  and KCU2.CONSTRAINT_NAME = RC.UNIQUE_CONSTRAINT_NAME and KCU2.ORDINAL_POSITION = KCU1.POSITION_IN_UNIQUE_CONSTRAINT`

  /** Selects the names of the columns that count by themselves, where their defaults don't tell it. */
  protected countingColumnsSQL?(table: string, schema: string): string

  /** Names in alphabetical order. */
  async listObjects(options: ListOptions): Promise<string[]> {
    const schema = options.schema ?? (await this.findSchema())
    const rows = await this.readRows(this.listObjectsSQL({ ...options, schema }))
    return rows.map(({ name }) => String(name))
  }

  listTables(options: ListOptions = {}): Promise<string[]> {
    return this.listObjects({ type: 'table', ...options })
  }

  listViews(options: ListOptions = {}): Promise<string[]> {
    return this.listObjects({ type: 'view', ...options })
  }

  async listSchema(options: ListOptions = {}): Promise<SchemaListing> {
    const tables = await this.listTables(options)
    const views = await this.listViews(options)
    return { ...unlessEmpty({ tables }), ...unlessEmpty({ views }) }
  }

  async importSchema({ schema, tables = [], views = [] }: ImportOptions): Promise<ImportedSchema> {
    const from = schema ?? (await this.findSchema())
    const imported: Required<ImportedSchema> = { tables: [], views: [] }
    for (const table of tables) imported.tables.push(await this.importTable(table, from))
    for (const view of views) imported.views.push(await this.importView(view, from))
    return { ...unlessEmpty({ tables: imported.tables }), ...unlessEmpty({ views: imported.views }) }
  }

  async importTable(name: string, schema?: string): Promise<ImportedTable> {
    const fields = await this.importTableFields(name, schema)
    const fks = await this.importTableFKs(name, schema)
    const indexes = await this.importTableIndexes(name)
    return { name, schema, ...unlessEmpty({ fields }), ...unlessEmpty({ fks }), ...unlessEmpty({ indexes }) }
  }

  async importView(name: string, schema?: string): Promise<ImportedView> {
    return { name, schema, ...unlessEmpty({ fields: await this.importTableFields(name, schema) }) }
  }

  /** The code of the type with this name. Where several codes fit, the first one. */
  convertDataType(name: string): DataType | undefined {
    return [...this.compiler.typemap].find(([, names]) => names.includes(name.toLowerCase()))?.[0]
  }

  /** The default schema, of databases that must be asked for it. */
  protected async findSchema(): Promise<string | undefined> {
    return this.defaultSchema
  }

  protected listObjectsSQL({ type, schema = '', filter }: ListOptions): string {
    const kind = type === 'table' ? 'BASE TABLE' : 'VIEW'
    return `select TABLE_NAME as ${this.compiler.quote('name', true)}
from INFORMATION_SCHEMA.TABLES
where TABLE_SCHEMA = ${this.compiler.quoteText(schema)} and TABLE_TYPE = '${kind}'${
      filter === undefined ? '' : ` and TABLE_NAME = ${this.compiler.quoteText(filter)}`
    }
order by TABLE_NAME`
  }

  protected async importTableFields(table: string, schema = ''): Promise<ImportedField[]> {
    const columns = await this.readRows(this.columnsSQL(table, schema))
    const keys = await this.readRows(this.keyColumnsSQL(table, schema))
    const counting = this.countingColumnsSQL
      ? await this.readRows(this.countingColumnsSQL(table, schema))
      : []
    const keyNames = new Set(keys.map(({ name }) => name))
    return columns.map((column) => ({
      ...this.importField(column),
      ...(counting.some(({ name }) => name === column.name) ? { dataType: 'ai' } : {}),
      ...(keyNames.has(column.name) ? { pk: true } : {}),
    }))
  }

  /** Keys over several columns keep the order of the columns. */
  protected async importTableFKs(table: string, schema = ''): Promise<ImportedForeignKey[]> {
    const rows = await this.readRows(this.foreignKeysSQL(table, schema))
    const keys = new Map<string, ImportedForeignKey>()
    for (const row of rows) {
      const name = String(row.constraint_name)
      const known = keys.get(name)
      const key = known ?? { name, derived: String(row.ref_table_name), refs: {}, ...importRules(row) }
      key.refs[String(row.fk_column_name)] = String(row.ref_column_name)
      keys.set(name, key)
    }
    return [...keys.values()]
  }

  protected columnsSQL(table: string, schema: string): string {
    return `select COLUMN_NAME as "name", COLUMN_DEFAULT as "default",
  IS_NULLABLE as "nullable", DATA_TYPE as "datatype", CHARACTER_MAXIMUM_LENGTH as "maxlength",
  NUMERIC_PRECISION as "precision", NUMERIC_SCALE as "scale"
from INFORMATION_SCHEMA.COLUMNS
where TABLE_NAME = ${this.compiler.quoteText(table)} and TABLE_SCHEMA = ${this.compiler.quoteText(schema)}
order by ORDINAL_POSITION`
  }

  protected keyColumnsSQL(table: string, schema: string): string {
    return `select CC.COLUMN_NAME as "name"
from INFORMATION_SCHEMA.KEY_COLUMN_USAGE CC
inner join INFORMATION_SCHEMA.TABLE_CONSTRAINTS TC on TC.CONSTRAINT_NAME = CC.CONSTRAINT_NAME
  and TC.TABLE_NAME = CC.TABLE_NAME and TC.TABLE_SCHEMA = CC.TABLE_SCHEMA
where TC.CONSTRAINT_TYPE = 'PRIMARY KEY'
  and TC.TABLE_NAME = ${this.compiler.quoteText(table)} and TC.TABLE_SCHEMA = ${this.compiler.quoteText(schema)}`
  }

  protected foreignKeysSQL(table: string, schema: string): string {
    return `select RC.CONSTRAINT_NAME as "constraint_name",
  RC.UPDATE_RULE as "update_rule", RC.DELETE_RULE as "delete_rule", KCU1.COLUMN_NAME as "fk_column_name",
${this.referredColumns}
where KCU1.TABLE_NAME = ${this.compiler.quoteText(table)} and KCU1.TABLE_SCHEMA = ${this.compiler.quoteText(schema)}
order by RC.CONSTRAINT_NAME, KCU1.ORDINAL_POSITION`
  }

  protected async importTableIndexes(_table: string): Promise<ImportedIndex[]> {
    return []
  }

  private async readRows(sql: string): Promise<readonly Row[]> {
    return this.getRows(await this.executeSQL(sql, true))
  }

  private importField(column: Row): ImportedField {
    const { maxlength, precision, scale } = column
    const written = typeof column.default === 'string' ? column.default.trim() : ''
    const defaultValue = NO_DEFAULT.test(written) ? '' : written
    // A column counts by itself when its default takes the next number of a sequence.
    const counts = defaultValue.toLowerCase().startsWith('nextval(')
    const dataType = counts ? 'ai' : this.convertDataType(String(column.datatype))
    const length = ENUMS.has(column.datatype) ? undefined : positive(maxlength)
    const maxLen = length ?? positive(precision) ?? (dataType === 'id' ? 36 : undefined)
    return {
      name: String(column.name),
      notNull: column.nullable === 'NO',
      ...(dataType ? { dataType } : {}),
      ...(maxLen ? { maxLen } : {}),
      ...(dataType === 'd' && scale !== null ? { scale: Number(scale) } : {}),
      ...(defaultValue && !counts ? { defaultValue: unquoted(defaultValue) } : {}),
    }
  }
}

function importRules(row: Row): Pick<ImportedForeignKey, 'updateRule' | 'deleteRule'> {
  const updateRule = RULE_CODES.get(row.update_rule)
  const deleteRule = RULE_CODES.get(row.delete_rule)
  return { ...(updateRule ? { updateRule } : {}), ...(deleteRule ? { deleteRule } : {}) }
}

function positive(size: unknown): number | undefined {
  return Number(size) > 0 ? Number(size) : undefined
}

function unquoted(text: string): string {
  // SQL Server puts brackets around defaults.
  if (/^\(.*\)$/s.test(text)) return unquoted(text.slice(1, -1))
  return /^'.*'$/s.test(text) ? text.slice(1, -1).replaceAll("''", "'") : text
}

/** Leaves out lists that are empty. */
function unlessEmpty<T extends Record<string, readonly unknown[]>>(record: T): Partial<T> {
  return Object.values(record).every((list) => list.length > 0) ? record : {}
}

// Reads the rows of a result.

import type { DataType } from '../session/convert'
import type { ResultColumn, Row, StatementResult } from './driver'

/** The columns that somebody wants to read, with their types. */
export interface RowSchema {
  readonly columns: ReadonlyMap<string, { readonly datatype?: DataType | undefined }>
}

export interface ColumnDefinition {
  readonly name: string
  /** Absent when it isn't known. */
  readonly datatype?: DataType
}

export type RowReader = (row: Row) => Row

export interface ValueConverter {
  convertValue(value: unknown, dataType?: DataType): unknown
  /** Whether all values of the column arrive in the wanted type. */
  isReady(column: ResultColumn, dataType?: DataType): boolean
}

/** Reads exactly the columns of the schema. A database may have changed the case of their names. */
export function createRowReader(
  { rows, columns = Object.keys(rows[0] ?? {}).map((name) => ({ name })) }: StatementResult,
  schema: RowSchema,
  converter: ValueConverter,
): RowReader {
  const byLowerCase = new Map(columns.map((column) => [column.name.toLowerCase(), column]))
  const wanted = [...schema.columns].map(([name, { datatype }]) => {
    const column = columns.find((candidate) => candidate.name === name) ?? byLowerCase.get(name.toLowerCase())
    return { name, datatype, column }
  })
  if (wanted.length === columns.length && wanted.every(({ name }, i) => name === columns[i]!.name)) {
    // As a rule a query asks for just these columns. Then a row is copied at once, and most values stay as they are.
    const converted = wanted.filter(({ column, datatype }) => !converter.isReady(column!, datatype))
    return (row) => {
      const read = { ...row }
      for (const { name, datatype } of converted) read[name] = converter.convertValue(read[name], datatype)
      return read
    }
  }
  return (row) => {
    const read: Row = {}
    for (const { name, datatype, column } of wanted) {
      read[name] = converter.convertValue(column && row[column.name], datatype)
    }
    return read
  }
}

/** The columns of a result without descriptions, with the types that their values tell. */
export function guessColumns(rows: readonly Row[]): ColumnDefinition[] {
  return Object.keys(rows[0] ?? {}).map((name) => {
    const datatype = guessType(rows, name)
    return datatype ? { name, datatype } : { name }
  })
}

/** The first value decides, except that a whole number may be followed by something more special. */
function guessType(rows: readonly Row[], name: string): DataType | undefined {
  let found: DataType | undefined
  for (const row of rows) {
    found = typeOfValue(row[name]) ?? found
    if (found && found !== 'i') return found
  }
  return found
}

function typeOfValue(value: unknown): DataType | undefined {
  switch (typeof value) {
    case 'string':
      return 'vc'
    case 'boolean':
      return 'b'
    case 'number':
      return Number.isInteger(value) ? 'i' : 'f'
    default:
      return value instanceof Date ? 'dt' : undefined
  }
}

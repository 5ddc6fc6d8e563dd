// Reads the rows of a result.

import type { DataType } from '../session/convert'
import type { ResultColumn, Row, StatementResult } from './driver'

/** The columns that somebody wants to read, with their types. */
export interface RowSchema {
  readonly columns: ReadonlyMap<string, { readonly datatype?: DataType | undefined }>
}

export interface ColumnDefinition {
  readonly name: string
  /** Missing when the type isn't known. */
  readonly datatype?: DataType
}

export type RowReader = (row: Row) => Row

export interface ValueConverter {
  convertValue(value: unknown, dataType?: DataType): unknown
  /** Whether all values of the column arrive in the wanted type. */
  isReady(column: ResultColumn, dataType?: DataType): boolean
}

/** Reads exactly the columns of the schema. A database may write their names in another case. */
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
    // Most queries ask for exactly these columns. Such a row is copied at once, and only some of its values are
    // converted.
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

/** The columns of a result that doesn't describe them. Their types are guessed from the values. */
export function guessColumns(rows: readonly Row[]): ColumnDefinition[] {
  return Object.keys(rows[0] ?? {}).map((name) => {
    const datatype = guessType(rows, name)
    return datatype ? { name, datatype } : { name }
  })
}

/** The first value tells the type. Only a whole number may be followed by values of a more special type. */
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

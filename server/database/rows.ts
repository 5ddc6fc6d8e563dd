// Reads the rows of a result.

import type { DataType } from '../session/convert'
import type { Row, StatementResult } from './driver'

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

/** Reads exactly the columns of the schema. A database may have changed the case of their names. */
export function createRowReader(
  { rows, columns }: StatementResult,
  schema: RowSchema,
  convert: (value: unknown, dataType: DataType | undefined) => unknown,
): RowReader {
  const names = columns?.map(({ name }) => name) ?? Object.keys(rows[0] ?? {})
  const byLowerCase = new Map(names.map((name) => [name.toLowerCase(), name]))
  const wanted = [...schema.columns].map(([name, { datatype }]) => ({
    name,
    source: names.includes(name) ? name : (byLowerCase.get(name.toLowerCase()) ?? name),
    datatype,
  }))
  return (row) => {
    const read: Row = {}
    for (const { name, source, datatype } of wanted) read[name] = convert(row[source], datatype)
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

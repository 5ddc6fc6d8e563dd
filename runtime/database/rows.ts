// Reads the rows of a result.

import type { DataType } from '../values/convert'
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

/** Whoever reads a row owns it afterwards. */
export type RowReader = (row: Row) => Row

export interface ValueConverter {
  /** `column`: the result's, from which the value comes. */
  convertValue(value: unknown, dataType?: DataType, column?: ResultColumn): unknown
  /** Whether all values of the column arrive in the wanted type. */
  isReady(column: ResultColumn, dataType?: DataType): boolean
}

/** How the columns of a result give those of a schema. */
interface Matching {
  readonly schema: RowSchema
  readonly wanted: readonly WantedColumn[]
  /** The result has exactly the wanted columns. */
  readonly isSame: boolean
}

interface WantedColumn {
  readonly name: string
  readonly datatype: DataType | undefined
  /** The result's column, if it has one. */
  readonly column: ResultColumn | undefined
}

/** The last matching of each list of columns. Statements that run again and again give the same list. */
const matchings = new WeakMap<readonly ResultColumn[], Matching>()

/** Reads exactly the columns of the schema. */
export function createRowReader(
  { rows, columns = Object.keys(rows[0] ?? {}).map((name) => ({ name })) }: StatementResult,
  schema: RowSchema,
  converter: ValueConverter,
): RowReader {
  let matching = matchings.get(columns)
  if (matching?.schema !== schema) matchings.set(columns, (matching = match(columns, schema)))
  const { wanted, isSame } = matching
  if (isSame) {
    // Most queries ask for exactly these columns. Then only some values are converted, in the row itself.
    const converted = wanted.filter(({ column, datatype }) => !converter.isReady(column!, datatype))
    return (row) => {
      for (const { name, datatype, column } of converted)
        if (row[name] !== null) row[name] = converter.convertValue(row[name], datatype, column)
      return row
    }
  }
  return (row) => {
    const read: Row = {}
    for (const { name, datatype, column } of wanted) {
      read[name] = converter.convertValue(column && row[column.name], datatype, column)
    }
    return read
  }
}

/** A database may write the names of columns in another case. */
function match(columns: readonly ResultColumn[], schema: RowSchema): Matching {
  const byLowerCase = new Map(columns.map((column) => [column.name.toLowerCase(), column]))
  const wanted = [...schema.columns].map(([name, { datatype }]) => {
    const column = columns.find((candidate) => candidate.name === name) ?? byLowerCase.get(name.toLowerCase())
    return { name, datatype, column }
  })
  const isSame = wanted.length === columns.length && wanted.every(({ name }, i) => name === columns[i]!.name)
  return { schema, wanted, isSame }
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

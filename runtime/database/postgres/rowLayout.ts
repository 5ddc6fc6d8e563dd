// How the texts that the server sends for a row become a record.

import type { ClientBase, FieldDef } from 'pg'
import type { ResultColumn, Row } from '../driver'

/** The values of a row as the server writes them. */
export type SentRow = readonly (string | null)[]

type Parser = (text: string) => unknown

export interface RowLayout {
  readonly columns: readonly ResultColumn[]
  /** How the texts of each column are read. Nothing for a column that a later one of the same name hides. */
  readonly parsers: readonly (Parser | undefined)[]
  /** A row without values. Copying it is faster than making each row anew. */
  readonly blank: Row
}

export function createLayout(client: ClientBase, fields: readonly FieldDef[]): RowLayout {
  const parserOf = client.getTypeParser.bind(client) as (typeId: number, format: 'text') => Parser
  const names = fields.map(({ name }) => name)
  return {
    columns: columnsOf(fields),
    parsers: fields.map(({ name, dataTypeID }, i) =>
      names.lastIndexOf(name) === i ? parserOf(dataTypeID, 'text') : undefined,
    ),
    blank: Object.fromEntries(names.map((name) => [name, null])),
  }
}

export function readRow({ columns, parsers, blank }: RowLayout, sent: SentRow): Row {
  const row = { ...blank }
  for (let i = 0; i < sent.length; i++) {
    const text = sent[i]!
    const parse = parsers[i]
    if (text !== null && parse) row[columns[i]!.name] = parse(text)
  }
  return row
}

export function columnsOf(fields: readonly FieldDef[]): ResultColumn[] {
  return fields.map(({ name, dataTypeID }) => ({ name, typeId: dataTypeID }))
}

export function hasColumns({ columns }: RowLayout, fields: readonly FieldDef[]): boolean {
  return (
    columns.length === fields.length &&
    fields.every(({ name, dataTypeID }, i) => columns[i]!.name === name && columns[i]!.typeId === dataTypeID)
  )
}

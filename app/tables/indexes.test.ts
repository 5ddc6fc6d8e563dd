// Without an index the database reads the whole table, each time somebody asks for his own rows.

import { expect, test } from 'vitest'
import { openSession } from '../../test/support/session'
import { findDocumentClass } from '../../runtime/documents/documentClass'
import type { DocumentSchema } from '../../runtime/documents/documentSchema'
import { cloudParts } from '../data/cloudParts'
import { registerDataClasses } from '../data/register'
import { definition } from './definition'

const { application } = openSession({ register: registerDataClasses })

test('an index leads to the rows that a right allows, and to the children of each record', () => {
  // Gaps are gathered rather than thrown, so one run names them all, each once.
  const missing = new Set<string>()
  const mustFind = (schema: DocumentSchema, columns: readonly string[]): void => {
    // One indexed column is enough, since the database can filter the remaining rows by the
    // others.
    if (columns.length > 0 && !columns.some((column) => isIndexed(schema, column)))
      missing.add(`${schema.className}.${columns.join()}`)
  }
  // A `load` that is no object names no columns and is passed over; a single one and an array are
  // treated alike.
  for (const { className, load } of cloudParts)
    for (const rows of typeof load === 'object' ? [load].flat() : [])
      mustFind(schemaOf(className), Object.keys(rows))
  for (const name of application.classes.names())
    for (const { contentType, fks } of findDocumentClass(application, name)?.schema.collections ?? [])
      mustFind(schemaOf(contentType), fks)
  expect([...missing], 'add these columns to SEARCHED in indexes.ts').toEqual([])
})

function schemaOf(className: string): DocumentSchema {
  // An unknown class fails the test here instead of being skipped.
  return findDocumentClass(application, className)!.schema
}

/** Whether an index begins with the column. */
function isIndexed({ dmCode, columns }: DocumentSchema, name: string): boolean {
  const { fields, indexes = [] } = definition.tables.find((table) => table.name === dmCode)!
  // Only the first column of an index counts. For `Ordine` these are `Codice`, `IDUtente`, `IDApp`
  // and `DataOrdine`; `Numero` stands second, so it does not pass alone.
  const first = [fields.find(({ pk }) => pk)?.id, ...indexes.map((index) => index.fields[0])]
  // A name that the document lacks matches no field and is reported as missing.
  return fields.some((field) => field.name === columns.get(name)?.dmCode && first.includes(field.id))
}

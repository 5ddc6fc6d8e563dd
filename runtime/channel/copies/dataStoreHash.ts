// A fingerprint of the tables that phone and cloud both keep. They only exchange documents when it is the same on both
// sides. Everything in it is therefore sorted in a way that doesn't depend on the side.

import type { Database } from '../../database/database'
import { findDocumentClass } from '../../documents/documentClass'
import type { DocumentSchema } from '../../documents/documentSchema'
import { computeHash } from '../../fs/crypt'
import type { Session } from '../../session/session'

/**
 * This stands for tables that aren't as they should be. It is shorter than any fingerprint, so it never matches one.
 */
const UNUSABLE = '0'.repeat(54)

/** `names`: the classes whose tables count. */
export async function getDataStoreHash(
  session: Session,
  names: readonly string[] = session.application.docToSync,
): Promise<string> {
  const { application } = session
  const schemas = names
    .map((name) => findDocumentClass(application, name)?.schema)
    .filter((schema) => schema?.datamodel !== undefined) as DocumentSchema[]
  const isReady = (name: string): boolean => application.schemas.updated.get(name) === true
  if (session.runsLocally() && !schemas.every(({ datamodel }) => isReady(datamodel!))) return UNUSABLE
  const tables = schemas.map((schema) => tableEntry(session, schema))
  tables.sort((a, b) => compareText(a.dm, b.dm) || compareText(a.table, b.table))
  return computeHash(tables)
}

export function tableEntry(session: Session, copied: DocumentSchema) {
  const { className, datamodel, dmCode, properties } = copied
  const { schema } = session.getDefaultInstance(datamodel!) as Database
  const table = schema.tables.find(({ name }) => name === dmCode)
  if (!table) throw new Error(`The table of ${className} is missing in ${datamodel}`)
  const columns = new Set(
    properties.filter((property) => copied.isCopied(property)).map((property) => property.dmCode),
  )
  const { fks, indexes } = table
  return {
    table: dmCode!,
    dm: datamodel!,
    fields: byName(table.fields.filter(({ name }) => columns.has(name))),
    ...(fks && { fks: byName(fks) }),
    // Each driver makes the indexes of foreign keys in its own way, so they are left out.
    ...(indexes && { indexes: byName(indexes.filter(({ id }) => !id?.endsWith('_index'))) }),
  }
}

function byName<T extends { readonly name: string }>(items: readonly T[]): T[] {
  return [...items].sort((a, b) => compareText(a.name, b.name))
}

function compareText(a: string, b: string): number {
  if (a === b) return 0
  return a < b ? -1 : 1
}

// The statements that write a document. A class that extends another one has a row in the table of each.

import { isNull, isRounded } from '../../../common/values'
import type { Database } from '../../database/database'
import { asc, field, op, param, set, sql } from '../../database/query'
import type { QueryObject, QueryToken } from '../../database/query'
import type { Document } from '../document'
import type { DocumentProperty } from '../documentProperty'
import type { DocumentSchema } from '../documentSchema'

export function getInsertQuery(document: Document, schema: DocumentSchema, given?: Database): QueryObject {
  const store = mustWrite(schema, given)
  const own = schema.ownProperties.filter((property) => property.isMaster() && hasValue(document, property))
  const inherited = schema.baseMD?.keys ?? []
  const query: QueryObject = {
    type: 'i',
    ...tableOf(schema),
    select: [...own, ...inherited].map((property) => written(document, property, schema, store)),
  }
  if (document.loaded || document.collection?.upsert) query.upsert = true
  const counter = schema.ownProperties.find(({ datatype }) => datatype === 'ai')
  if (counter) query.counter = fieldOf(counter, schema)
  return query
}

/** Null when nothing in this table has changed. */
export function getUpdateQuery(
  document: Document,
  schema: DocumentSchema,
  given?: Database,
): QueryObject | null {
  const store = mustWrite(schema, given)
  const inherited = schema.baseMD?.keys ?? []
  const hasChanged = ({ name }: DocumentProperty): boolean => document.originalValues?.has(name) === true
  const changed = [...schema.ownProperties, ...inherited].filter(
    (property) => property.isMaster() && hasChanged(property),
  )
  if (changed.length === 0) return null
  const isLocked = schema.optimisticLocking && !document.app.runsLocally()
  const compared = schema.properties.filter(
    (property) =>
      property.pk || (isLocked && schema.ownProperties.includes(property) && property.isComparable()),
  )
  const before = (name: string) => document.getOriginalValue(name)
  const moved = (name: string) =>
    inherited.some((key) => key.name === name) ? document.getColumn(name) : before(name)
  const where = conditions(compared, before, schema, store)
  return {
    type: 'u',
    ...tableOf(schema),
    select: changed.map((property) => written(document, property, schema, store)),
    // Some databases have changed the key already, together with that of the base's row.
    where: inherited.some(hasChanged)
      ? [op('or', op('and', ...where), op('and', ...conditions(compared, moved, schema, store)))]
      : where,
  }
}

export function getDeleteQuery(document: Document, schema: DocumentSchema, given?: Database): QueryObject {
  const store = mustWrite(schema, given)
  const valueOf = (name: string) =>
    document.loaded ? document.getOriginalValue(name) : document.getColumn(name)
  return { type: 'd', ...tableOf(schema), where: conditions(schema.keys, valueOf, schema, store) }
}

/**
 * Keeps the rows of documents of one class from others until the transaction ends, in the order of their keys. They are written in
 * the same one. Where a hook waits for another session that adds a record with their keys, that one needn't wait.
 */
export async function lockRows(documents: readonly Document[], schema = documents[0]?.schema): Promise<void> {
  if (!schema) return
  if (schema.baseMD?.dmCode) await lockRows(documents, schema.baseMD)
  const store = mustWrite(schema, documents[0]!.dataStore)
  const { table: expr = '', ...place } = tableOf(schema)
  const keys = schema.keys.map((property) => field(fieldOf(property, schema)))
  const these = documents.map((document) => op('and', ...getDeleteQuery(document, schema, store).where!))
  const where = [op('or', ...these)]
  await store.rows({
    select: keys,
    from: [{ expr, ...place }],
    where,
    order: keys.map(asc),
    locked: 'besidesKeys',
  })
}

export const lockRow = (document: Document): Promise<void> => lockRows([document])

function mustWrite({ className, dmCode }: DocumentSchema, store: Database | undefined): Database {
  if (!dmCode || !store) throw new Error(`${className} has no table to write to`)
  return store
}

function tableOf({ dmCode: table, dmSchema: schema }: DocumentSchema): Pick<QueryObject, 'table' | 'schema'> {
  return { table, schema }
}

/** The column's name in this table. A key may have another name in the table of the base. */
export function fieldOf({ dmCode = '' }: DocumentProperty, { fieldMap }: DocumentSchema): string {
  return fieldMap[dmCode] ?? dmCode
}

/** A value that was never set is left to the database's default. */
function hasValue(document: Document, { name, datatype }: DocumentProperty): boolean {
  const value = document.getColumn(name)
  return datatype === 'ai' ? !isNull(value) : value !== undefined
}

function written(
  document: Document,
  property: DocumentProperty,
  schema: DocumentSchema,
  store: Database,
): QueryToken {
  const value = document.getColumn(property.name)
  // It may be the key of another record.
  if ((property.datatype === 'i' || property.datatype === 'ai') && isRounded(value))
    throw new Error(`${schema.className} can't write a number of more than 15 digits`)
  const token = property.datatype === 'bl' ? param(value, 'bl') : sql(property.toSql(value, store))
  return set(fieldOf(property, schema), token)
}

function conditions(
  properties: readonly DocumentProperty[],
  valueOf: (name: string) => unknown,
  schema: DocumentSchema,
  store: Database,
): QueryToken[] {
  const compared = properties.filter((property) => property.isMaster() && property.datatype)
  // Without the key the statement would reach other records, or all.
  if (!compared.some(({ pk }) => pk))
    throw new Error(`${schema.className} can't write a single document: it has no primary key`)
  // A company's keys may be longer. Rounded, one may be that of another record.
  if (compared.some(({ pk, name }) => pk && isRounded(valueOf(name))))
    throw new Error(`${schema.className} can't write a document whose key has more than 15 digits`)
  return compared.map((property) =>
    property.holds(field(fieldOf(property, schema)), valueOf(property.name), store),
  )
}

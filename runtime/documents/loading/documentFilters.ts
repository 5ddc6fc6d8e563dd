// Filters of a collection. Those with fixed values come from a template document; others follow a value of another
// object.

import { generateUID24 } from '../../../common/ids'
import { currentValue } from '../../dataMaps/loading/clientRefs'
import { copyToken } from '../../dataMaps/loading/copyQuery'
import { op, sql } from '../../database/query'
import type { QueryToken } from '../../database/query'
import type { CloneMap } from '../../view/treeNode'
import { TreeNode } from '../../view/treeNode'
import type { Collection } from '../collection'
import type { Document } from '../document'

export interface DocumentFilter {
  readonly col: string
  /** The value to compare with, or an object whose property `prop` has it. */
  readonly obj: unknown
  readonly prop?: string | undefined
  /** The condition in the collection's query. */
  readonly wc: QueryToken
}

/**
 * A document with the filters' values. Its hooks don't run. With query by example the values stay the texts that were
 * typed.
 */
export function getDocTemplate(collection: Collection, useQBE: boolean): Document {
  const template = new (collection.getRowClass())(collection)
  template.freezeEvents = true
  for (const [name, { filters }] of collection.columnsData) {
    const [filter] = filters
    if (filter && !filter.or) template.assignValue(name, filter.v, !useQBE)
  }
  return template
}

/** Does nothing for a column that the query doesn't select. */
export function addDOFilter(
  collection: Collection,
  column: string,
  object: unknown,
  property?: string,
): void {
  const selected = collection.getSelectToken(column)
  const definition = collection.schema?.columns.get(column)
  if (!selected || !definition) return
  const { dataStore: store } = collection
  const { alias: _alias, ...operand } = copyToken(selected)
  const isReference = typeof object === 'object' && object !== null && property !== undefined
  // A phone may have no database of that kind, which could write the value.
  const [obj, prop] = isReference ? [object, property] : [{ value: object }, 'value']
  const compared =
    store && !isReference
      ? sql(definition.toSql(object, store))
      : { expr: generateUID24(), clientRef: true, dt: definition.datatype, obj, prop }
  const wc = op('=', operand, compared)
  ;(collection.DOFilters ??= []).push({ col: column, obj: object, prop: property, wc })
  const { query } = collection
  // The collection gets a query of its own, because others use that of the class.
  collection.query = { ...query, where: [...(query?.where ?? []), wc] }
}

/** A filter in the form in which it travels. `addFilter` takes these values. */
export interface SentFilter {
  readonly v: unknown
  readonly or: boolean
  readonly qbe: boolean
}

/** The filters of all columns, with the current values of those that follow another object. */
export function getCurrentFilters(collection: Collection): Record<string, SentFilter[]> {
  const current: Record<string, SentFilter[]> = {}
  for (const [name, { filters }] of collection.columnsData)
    if (filters.length > 0) current[name] = [...filters]
  for (const { col, obj, prop, wc } of collection.DOFilters ?? []) {
    if (!collection.query?.where?.includes(wc)) continue
    const value = prop === undefined ? obj : currentValue({ object: obj as object, property: prop })
    ;(current[col] ??= []).push({ or: false, ...exactly(collection, col, value ?? null) })
  }
  return current
}

/**
 * Without a sign a text would also find those that begin with it. Nothing equals null: the list of a master without a row
 * is empty, as it is in a database.
 */
function exactly({ schema, app }: Collection, column: string, value: unknown): Pick<SentFilter, 'v' | 'qbe'> {
  if (value === null) return { v: [], qbe: false }
  const text = value instanceof Date ? schema?.columns.get(column)?.valueToString(value, app) : value
  return typeof text === 'string' ? { v: `=${text}`, qbe: true } : { v: text, qbe: false }
}

/**
 * Gives a copy of the collection its own filters. Where the objects that they follow were copied as well, they follow
 * the copies.
 */
export function cloneFilters(source: Collection, copy: Collection, copies: CloneMap | undefined): void {
  const { DOFilters: filters, query } = source
  if (!filters) return
  const conditions = new Set(filters.map(({ wc }) => wc))
  copy.DOFilters = undefined
  copy.query = { ...query, where: query?.where?.filter((condition) => !conditions.has(condition)) }
  for (const { col, obj, prop } of filters)
    copy.addDOFilter(col, (obj instanceof TreeNode && copies?.get(obj.id)) || obj, prop)
}

// Fills a map with the rows of another one.

import type { RowSet } from './rowSet'

export interface CopyOptions {
  /** False: the map keeps its own query. */
  copyQuery?: boolean
}

export interface CollectionOptions extends CopyOptions {
  /** Gives no warning about properties that the rows don't have. */
  noWarning?: boolean
}

/** The parts of a collection that are needed here. The documents register the class under this name. */
export interface CopiedCollection {
  copyFrom(source: RowSet, options?: CopyOptions): Promise<void>
}

/** The parts of a document class that are needed here. */
interface DocumentClass {
  readonly schema?: { readonly columns: ReadonlyMap<string, { readonly unbound: boolean }> }
}

export async function copyFrom(map: RowSet, source: RowSet, options: CopyOptions): Promise<void> {
  if (options.copyQuery !== false && source.query) map.query = source.query
  map.schema ??= source.schema
  const RowClass = map.getRowClass()
  for (const row of source) map.add(row instanceof RowClass ? row : map.createRow(valuesOf(source, row)))
  map.loaded = true
  await map.fireAfterLoad({})
}

export async function toCollection(
  map: RowSet,
  documentClass: object,
  { noWarning = false, ...options }: CollectionOptions,
): Promise<CopiedCollection> {
  const Collection = map.app.application.classes.get('Collection') as
    | (new (session: object, documentClass: object) => CopiedCollection)
    | undefined
  if (!Collection) throw new Error('The application has no collections of documents')
  if (!noWarning) warnOfMissingColumn(map, documentClass)
  const collection = new Collection(map.app, documentClass)
  await collection.copyFrom(map, options)
  return collection
}

function warnOfMissingColumn(map: RowSet, { schema }: DocumentClass): void {
  const missing = [...(schema?.columns ?? [])].find(
    ([name, { unbound }]) => !unbound && !map.schema?.columns.has(name),
  )
  if (!missing) return
  const text = `The datamap to load omits column ${missing[0]}. This property will not be valued`
  map.app.dttobj.addWarning('', text)
}

function valuesOf(map: RowSet, row: { getColumn(name: string): unknown }): Record<string, unknown> {
  const names = [...(map.schema?.columns.keys() ?? [])]
  return Object.fromEntries(names.map((name) => [name, row.getColumn(name)]))
}

// Which database a document works with.

import type { Database } from '../database/database'
import type { Document } from './document'

export function getDataModel(document: Document): string | undefined {
  let schema: typeof document.schema | undefined = document.schema
  while (schema && !schema.datamodel) schema = schema.baseMD
  return schema?.datamodel
}

export function goodDataStore(document: Document, store: Database | undefined): boolean {
  const model = document.getDataModel()
  return !store || !model || store.schema.name === model
}

/** The document's own database. Without one it is that of its collection, and at last the session's. */
export function getDataStore(document: Document): Database | undefined {
  const { lentStores, dataStore } = document.intProps
  const known = lentStores?.at(-1)?.store ?? dataStore ?? document.collection?.dataStore
  if (known) return known
  const model = document.getDataModel()
  return model ? (document.app.getDefaultInstance(model) as Database | undefined) : undefined
}

/** A database for one load or save. */
export interface LentStore {
  readonly store: Database
}

/** The document, its children and its hooks use the database until the routine has ended. */
export async function lendStore<T>(
  document: Document,
  store: Database | undefined,
  routine: () => Promise<T>,
): Promise<T> {
  if (!store || !document.goodDataStore(store)) return routine()
  const lent = { store }
  const stores = (document.intProps.lentStores ??= [])
  stores.push(lent)
  try {
    return await routine()
  } finally {
    // Another call may have lent a database meanwhile, so each call takes back only its own.
    stores.splice(stores.indexOf(lent), 1)
  }
}

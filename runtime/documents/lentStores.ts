// Lends a document another database for one load or save.

import type { Database } from '../database/database'
import type { Document } from './document'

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

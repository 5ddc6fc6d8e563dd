// Answers loads with copies of documents that the application has read before. Loads of one document at the same time
// share one query.

import type { Document } from '../document'
import { documentsOf } from '../documents'
import type { DocumentCache } from './documentCache'
import { hasKeys } from '../dna'
import { isPersonal } from './loadQuery'

/** A transaction may see what is undone later. No copy is made of that. */
export function mayCache(document: Document): boolean {
  return document.remote || !document.dataStore?.isInTransaction()
}

/** `read` loads the document. When a copy has brought a part of it, `read` loads the rest. */
export async function loadCached(document: Document, read: () => Promise<boolean>): Promise<boolean> {
  const cache = cacheOf(document)
  const id = hasKeys(document) ? getCacheId(document) : JSON.stringify(document.intoJSON())
  for (;;) {
    const text = getFromCache(document, cache)
    if (text !== undefined) {
      document.loadFromJSON(text, { childLevel: 0, source: 'own' })
      document.loaded = true
      return read()
    }
    const running = cache.loading.get(id)
    if (!running) break
    await cache.hooks.wait(running)
  }
  const own = cache.hooks.run(async () => {
    const hasLoaded = await read()
    if (hasLoaded) cache.add(getCacheId(document), JSON.stringify(document.intoJSON({ childLevel: 0 })))
    return hasLoaded
  })
  // Whoever waits for this load tries again by himself when it fails.
  const ended = own.then(
    () => undefined,
    () => undefined,
  )
  cache.loading.set(id, ended)
  try {
    return await own
  } finally {
    cache.loading.delete(id)
  }
}

/** The copy with the document's keys; for a document without keys the first copy that has its values. */
function getFromCache(document: Document, cache: DocumentCache): string | undefined {
  if (hasKeys(document)) return cache.get(getCacheId(document))
  return cache.find((text) =>
    document.class.fromJSON(document.app, text, { childLevel: 0, source: 'own' }).matches(document),
  )
}

/** Also from the caches of the classes that its class extends. */
export function deleteFromCache(document: Document): void {
  const documents = documentsOf(document.app.application)
  const id = getCacheId(document)
  for (let schema: typeof document.schema | undefined = document.schema; schema; schema = schema.baseMD)
    for (const isPersonal of [false, true]) documents.getCache(schema, document.app, isPersonal).delete(id)
}

function cacheOf(document: Document): DocumentCache {
  const { app } = document
  return documentsOf(app.application).getCache(
    document.schema,
    app,
    isPersonal(app.application, document.class),
  )
}

function getCacheId(document: Document): string {
  return JSON.stringify(document.schema.keys.map(({ name }) => document.getColumn(name) ?? null))
}

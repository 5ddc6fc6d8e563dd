// Loads that a copy may answer which the application has read before. Loads of one document at the same time share one
// query.

import type { Document } from './document'
import type { DocumentCache } from './documentCache'
import { hasKeys } from './identity'
import { isPersonal } from './loadQuery'

/** What a transaction sees may never come true. */
export function mayCache(document: Document): boolean {
  return document.remote || !document.dataStore?.isInTransaction()
}

/** `read` loads the document, or what is still missing when a copy has brought the rest. */
export async function loadCached(document: Document, read: () => Promise<boolean>): Promise<boolean> {
  const cache = cacheOf(document)
  const id = hasKeys(document) ? getCacheId(document) : JSON.stringify(document)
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
  // Whoever waits for it tries again by himself when it has failed.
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

/** The document as a JSON text: that with the same keys, or without keys the first with the same values. */
function getFromCache(document: Document, cache: DocumentCache): string | undefined {
  if (hasKeys(document)) return cache.get(getCacheId(document))
  return cache.find((text) =>
    document.class.fromJSON(document.app, text, { childLevel: 0, source: 'own' }).matches(document),
  )
}

/** Also from the caches of the classes that its class extends. */
export function deleteFromCache(document: Document): void {
  const { documents } = document.app.application
  const id = getCacheId(document)
  for (let schema: typeof document.schema | undefined = document.schema; schema; schema = schema.baseMD)
    for (const isPersonal of [false, true]) documents.getCache(schema, document.app, isPersonal).delete(id)
}

function cacheOf(document: Document): DocumentCache {
  const { app } = document
  return app.application.documents.getCache(document.schema, app, isPersonal(app.application, document.class))
}

function getCacheId(document: Document): string {
  return JSON.stringify(document.schema.keys.map(({ name }) => document.getColumn(name) ?? null))
}

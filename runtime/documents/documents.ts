// What an application's sessions share of their documents. It hangs on the `Application` object.

import type { Application } from '../application/application'
import type { QueryObject } from '../database/query'
import type { Session } from '../session/session'
import type { CloudPart } from './cloudPart'
import { DocumentCache } from './loading/documentCache'
import type { CollDefinition, DocumentSchema, SchemaDefinition } from './documentSchema'
import type { RemoteSide } from './documentPlugin'
import { OpenSaves } from './saving/openSaves'

declare module '../application/application' {
  interface Application {
    documents?: Documents
  }
}

export function documentsOf(application: Application): Documents {
  return (application.documents ??= new Documents())
}

/** Milliseconds for which a copy is good where other processes change documents, too. */
const CLOUD_LIFE = 2000

export class Documents {
  /** Number of documents that the cache of a class keeps, 0 for all. */
  cacheSize = 1000
  readonly openSaves = new OpenSaves()
  /**
   * What each data class does on the cloud, by the name of the class. Phones get nothing of a class that isn't here.
   */
  readonly cloudParts = new Map<string, CloudPart>()
  /**
   * Who keeps the documents of a class where the cloud doesn't: a service on the web, or the phone itself. By the name of
   * the class.
   */
  readonly keepers = new Map<string, (session: Session) => RemoteSide>()

  /** Each class's query is built once. It may join the tables of other classes. */
  readonly loadQueries = new Map<SchemaDefinition, QueryObject | undefined>()
  readonly collectionQueries = new Map<CollDefinition, QueryObject | undefined>()

  private readonly shared = new Map<SchemaDefinition, DocumentCache>()
  private readonly personal = new WeakMap<Session, Map<SchemaDefinition, DocumentCache>>()

  /** The cache of a class. What a load reads for one user goes into a cache of his session alone. */
  getCache({ definition }: DocumentSchema, session: Session, isPersonal: boolean): DocumentCache {
    const caches = isPersonal ? this.personalCaches(session) : this.shared
    let cache = caches.get(definition)
    const life = session.runsLocally() ? undefined : CLOUD_LIFE
    if (!cache) caches.set(definition, (cache = new DocumentCache(this.cacheSize, life)))
    return cache
  }

  private personalCaches(session: Session): Map<SchemaDefinition, DocumentCache> {
    let caches = this.personal.get(session)
    if (!caches) this.personal.set(session, (caches = new Map()))
    return caches
  }
}

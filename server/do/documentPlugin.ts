// What documents need of the other end: on a phone they are loaded, saved and called on the cloud. The synchronisation
// channel brings this as its document plugin.

import type { Session } from '../session/session'
import type { Collection, CollectionLoadOptions, CollectionSaveOptions } from './collection'
import type { Document } from './document'
import type { DocumentClass } from './documentClass'
import type { DocumentSaveOptions } from './documentSaving'

export interface DocumentPlugin {
  /** Whether every saved document is announced to those who show it. */
  readonly notifyDocUpdates: boolean

  /**
   * Loads what the collection asks for, and gives a collection whose documents it takes over. Sets
   * `options.pagingCount` when the other end has counted all rows.
   */
  remoteLoad(collection: Collection, options: CollectionLoadOptions): Promise<Collection>

  /** Saves the document and brings it to the state in which it is there now. False when it came back with errors. */
  remoteSave(document: Document, options: DocumentSaveOptions): Promise<boolean>

  remoteSaveCollection(collection: Collection, options: CollectionSaveOptions): Promise<boolean>

  /** Runs a method of a class or a document, and gives its result. */
  remoteCall(
    target: Document | DocumentClass,
    method: string,
    args: readonly unknown[],
    options: RemoteCallOptions,
  ): Promise<unknown>

  /** What counts of a document that a phone has sent. */
  cutJson(json: unknown, content: DocumentClass): unknown

  /** Fails unless the phone that has sent the document may save it. */
  mustAllowSave(document: Document): Promise<void>

  notifyDocUpdate(document: Document, options: DocUpdateOptions): void

  /** Records what a save changes, for those who keep copies. Gives the topics that it concerns, if any. */
  addVariation?(document: Document): Promise<unknown>
}

export interface RemoteCallOptions {
  /** Depth of child documents that go along; none without it. */
  childLevel?: number
  /** Only the document's identity goes; the other end loads it. */
  loadRemotely?: boolean
}

export interface DocUpdateOptions {
  /** Whom the change concerns; "*" for everybody. */
  topics?: unknown
  /** Other sessions of the cloud hear of it as well. */
  allSessions?: boolean
}

/** The plugin of the session's channel. */
export function documentPlugin(session: Session): DocumentPlugin {
  const plugin = session.sync?.DO
  if (!plugin)
    throw new Error('Documents of the cloud need a synchronisation channel, and the session has none')
  return plugin
}

// What documents need of the channel to the cloud. On a phone they are loaded, saved and called there; the channel
// registers this as its document plugin.

import type { LoadResult } from '../dataMaps/loading/loading'
import type { QueryObject } from '../database/query'
import type { Session } from '../session/session'
import type { Collection, CollectionLoadOptions, CollectionSaveOptions } from './collection'
import type { Document } from './document'
import type { DocumentClass } from './documentClass'
import { documentsOf } from './documents'
import type { DocumentSchema } from './documentSchema'
import type { DocumentSaveOptions } from './saving/documentSaving'

export interface DocumentPlugin {
  /** Whether every saved document is announced to those who show it. */
  readonly notifyDocUpdates: boolean

  /**
   * Loads what the collection asks for. The caller takes over the documents of the collection that comes back.
   * `options.pagingCount` then holds the number of all rows, if the other end has counted them.
   */
  remoteLoad(collection: Collection, options: CollectionLoadOptions): Promise<Collection>

  /** Saves the document, which then has the state that the other end answers. False when it came back with errors. */
  remoteSave(document: Document, options: DocumentSaveOptions): Promise<boolean>

  remoteSaveCollection(collection: Collection, options: CollectionSaveOptions): Promise<boolean>

  /** Runs a method of a class or a document, and gives its result. */
  remoteCall(
    target: Document | DocumentClass,
    method: string,
    args: readonly unknown[],
    options: RemoteCallOptions,
  ): Promise<unknown>

  /** Removes from a phone's document all that a phone may not say. */
  cutJson(json: unknown, content: DocumentClass): unknown

  /** Makes of the document what the phone that has sent it may save. Fails when it may not. */
  limitToRights(document: Document): Promise<void>

  notifyDocUpdate(document: Document, options: DocUpdateOptions): void

  /** Notes what a save changes, for devices that keep copies. Gives the topics that the change concerns, if any. */
  addVariation?(document: Document): Promise<unknown>

  /** A save is about to write a stored document. Notes what that was, and what the database deletes by itself with it. */
  prepareVariation?(document: Document): Promise<unknown>
}

export interface RemoteCallOptions {
  /** Levels of children that are sent along. Without it none are. */
  childLevel?: number
  /** Only the document's identity is sent, and the other end loads it. */
  loadRemotely?: boolean
}

export interface DocUpdateOptions {
  /** Whom the change concerns; "*" for everybody. */
  topics?: unknown
  /** Other sessions of the cloud hear of it as well. */
  allSessions?: boolean
}

/** Where the remote documents of a class are kept: by the cloud, by a service on the web, or as copies of the cloud's. */
export interface RemoteSide extends Pick<DocumentPlugin, 'remoteSave' | 'remoteCall'> {
  /** Missing where each document of a list is stored by itself. */
  remoteSaveCollection?: DocumentPlugin['remoteSaveCollection']

  /** `query`: the select that would load the documents from this side's database. */
  remoteLoad(collection: Collection, options: CollectionLoadOptions, query: QueryObject): Promise<LoadResult>
}

/** A visitor of the cloud asks the session that serves him, which knows his rights. That one asks whoever keeps them. */
export function remoteSide(session: Session, schema: DocumentSchema | undefined): RemoteSide {
  const isVisitor = session.asksCloud && !session.runsLocally()
  const keeper =
    schema && !isVisitor ? documentsOf(session.application).keepers.get(schema.className) : undefined
  return keeper?.(session) ?? documentPlugin(session)
}

/** The plugin of the session's channel. */
export function documentPlugin(session: Session): DocumentPlugin {
  const plugin = session.sync?.DO
  if (!plugin)
    throw new Error('Documents of the cloud need a synchronisation channel, and the session has none')
  return plugin
}

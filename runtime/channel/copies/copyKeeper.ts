// Keeps copies of documents on phones. An app that has such classes asks for it with `keepCopies`; all others carry
// nothing of it.

import type { Document } from '../../documents/document'
import type { Command } from '../syncCmd'
import type { SyncDO } from '../syncDO'

declare module '../../application/application' {
  interface Application {
    copies?: CopyKeeper
  }
}

export interface CopyKeeper {
  /** Notes that a save changes the document, in the save's transaction. Gives the topics that the change concerns. */
  record(plugin: SyncDO, document: Document): Promise<unknown>
  /** What a phone lacks that has everything up to a position. */
  changes(plugin: SyncDO, command: Command): Promise<Changes>
}

export interface Changes {
  /** The phone has to load everything anew: the notes after its position are no longer complete. */
  readonly isLost?: boolean
  /** The changed documents as they are now. */
  readonly documents: readonly unknown[]
  /** Names of the documents that the phone had and may no longer have. */
  readonly gone: readonly string[]
  readonly position: number
  /** There is more after this position. */
  readonly hasMore: boolean
}

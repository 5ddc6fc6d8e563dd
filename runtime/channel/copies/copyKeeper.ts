// Keeps copies of documents on phones, for apps whose classes ask for that with the service "synchronization". All others
// carry nothing of it. `cloudCopies.ts` is the cloud's half, and `phoneCopies.ts` that of the phone.

import type { Application } from '../../application/application'
import { allDone } from '../../documents/allDone'
import type { Document } from '../../documents/document'
import type { DocumentClass } from '../../documents/documentClass'
import { findDocumentClass } from '../../documents/documentClasses'
import type { Session } from '../../session/session'
import type { Command } from '../syncCmd'
import type { SyncDO } from '../syncDO'
import type { SyncMessage } from '../types'

declare module '../../application/application' {
  interface Application {
    copies?: CopyKeeper
  }
}

export interface CopyKeeper {
  /** Notes that a save changes the document, in the save's transaction. Gives the topics that the change concerns. */
  record(plugin: SyncDO, document: Document): Promise<unknown>
  /**
   * On the cloud: a save is about to change or delete a stored document. Finds out whose it is, and notes the documents that the
   * database changes or deletes by itself together with it.
   */
  prepare?(plugin: SyncDO, document: Document): Promise<void>
  /**
   * On a phone: there is a connection again, or the cloud has news. `isOwn`: the phone itself has caused them, by a save or
   * an operation.
   */
  exchange?(plugin: SyncDO, isOwn?: boolean): void
  /** On a phone: what in its claim proves who its user is. Nothing when nobody has signed in. */
  proofOf?(this: void, claim: object): unknown
  /** Makes one change of several that follow each other in the same document. Gives how many have gone of each class. */
  minimize?(plugin: SyncDO): Promise<Record<string, number>>
  /** Days for which the cloud keeps its notes of changes. */
  maxAge?: number
  readonly cloud?: CloudCopies
}

export interface CloudCopies {
  /** A phone connects. The table of notes is made now, because some databases can't show it to open transactions. */
  prepare(plugin: SyncDO): Promise<unknown>
  /** What phones ask for, by the names of the commands. */
  readonly commands: Readonly<Record<string, (plugin: SyncDO, command: Command) => Promise<object>>>
  /** Fails unless the phone's user is still the one who has made a change. */
  mustBe(session: Session, user: unknown): Promise<void>
  /** Whether the note is about a document that the session's phone may load, or could load before. */
  concerns(session: Session, note: SyncMessage): boolean
  /** Tells the phone that it has something to ask for. */
  tell(plugin: SyncDO, note: SyncMessage): void
}

/** The type of the message that sends a phone to ask for changes. It only says whether the phone has caused them itself. */
export const NEWS = 'changes'

/** The status of the cloud's refusal when somebody else has signed in meanwhile. */
export const CONFLICT = 409

/** A note names a changed document. No phone ever receives one. */
export function isNote({ class: handler, type }: SyncMessage): boolean {
  return handler === 'DO' && type === undefined
}

/** What the cloud says of whoever asks. It stands in each answer, because somebody else may have signed in meanwhile. */
export interface Standing {
  /** Stands for the user, without naming him. */
  readonly user: string
  /**
   * For each class of which he may have copies, a text that changes with the rows and columns that he may have. His
   * copies then have to be loaded anew.
   */
  readonly scopes: Readonly<Record<string, string>>
  /** The classes of which everybody may have the same copies. They stay when somebody signs out. */
  readonly forAll: readonly string[]
  /** Those that he may change. Whoever may not hears that at once, and not when he has a network again. */
  readonly writable: readonly string[]
  /** Hides what the user hasn't sent yet while somebody else has the phone. The same user always gets the same key. */
  readonly key?: string | undefined
}

export interface Copies {
  /** The documents as they are now. */
  readonly documents: readonly unknown[]
  /** Names of the documents that the phone may no longer have, if it has them. */
  readonly gone: readonly string[]
}

export interface Changes extends Copies, Standing {
  /** The phone has to load everything anew: the notes after its position are no longer complete. */
  readonly isLost?: boolean
  /** Those of the documents that only save hooks of phones have changed since, by their names. */
  readonly ofHooks?: readonly string[]
  readonly position: number
  /** The user may get other rights while he is connected, and no news tell of that. Older versions of the cloud don't say. */
  readonly mayChange?: boolean
  /** Changes after this position are being stored, and can't be told yet. */
  readonly isUnsettled: boolean
  /** There is more after this position. */
  readonly hasMore: boolean
  /** At most so many changes come after it. */
  readonly queued: number
}

/** Some documents of a class, in the order of their keys. */
export interface Package extends Standing {
  readonly documents: readonly unknown[]
  /** The name of the last one, after which the next package begins. Missing when there are no more. */
  readonly last?: string | undefined
}

/** The databases of the copied classes. Each has notes, an outbox and a position of its own. */
export function copiedModels(application: Application): string[] {
  return [...new Set(copiedClasses(application).flatMap(({ schema }) => schema.datamodel ?? []))]
}

/** What each of them gives, by the names of its classes. */
export async function ofAllModels(
  models: readonly string[],
  find: (model: string) => Promise<Record<string, number>>,
): Promise<Record<string, number>> {
  return Object.assign({}, ...(await allDone(models, find))) as Record<string, number>
}

export function copiedClasses(application: Application): DocumentClass[] {
  return application.classes.names().flatMap((name) => {
    const found = findDocumentClass(application, name)
    return found?.schema.services.includes('synchronization') ? [found] : []
  })
}

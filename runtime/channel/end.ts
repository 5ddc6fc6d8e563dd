// What the two ends of a channel do differently. Every session begins with that of the phone, in `phone/`. When a phone
// comes to a session of the cloud, this one takes the end in `cloud/` until the phone has gone.

import type { CallSignal } from '../../common/calls'
import type { SyncEnvelope } from '../../common/hostProtocol'
import type { Collection } from '../documents/collection'
import type { Document } from '../documents/document'
import type { DocumentClass } from '../documents/documentClass'
import type { Session } from '../session/session'
import type { MessageFilters, StoreProgress } from './messages/messageStore'
import type { Sync } from './sync'
import type { SyncCmd } from './syncCmd'
import type { SyncMessage } from './types'

export interface ChannelEnd {
  /** Whether this is the cloud's end. */
  readonly isServer: boolean
  /** The session shows its screens in a preview, and serves the phone besides. */
  readonly isPreview: boolean

  /** Sends something to the other end. False when it waits for the connection, or is dropped because there is none. */
  send(id: string, params: unknown): boolean
  /** Handles what the other end sends. Each end accepts only what the other one may say. */
  receive(envelope: SyncEnvelope): Promise<void>
  disconnect(): Promise<void>
  /** Does a command of the other end. Only the cloud takes commands. */
  doCommand?(plugin: SyncCmd, message: SyncMessage): void

  /** `isReplayed`: the message comes from the store, in its order. */
  sendMessage(message: SyncMessage, isReplayed: boolean): void
  /** Whether a message that has arrived is for a plugin that exists, or for none. */
  accepts(message: SyncMessage): boolean
  /** Whether a message that is kept has arrived before. */
  knows(message: SyncMessage): Promise<boolean>
  /** Takes a message that belongs to no plugin. */
  take(message: SyncMessage): unknown
  /** The message has been handled. */
  hasTaken?(message: SyncMessage): void
  /** Gives the other end a message that has been made or taken here, if it lacks it. */
  passOn(message: SyncMessage): void
  /** Whether the end may have a message whose topics fit. */
  mayHear(message: SyncMessage): Promise<boolean>
  /** Takes a message of another session that belongs to no plugin. */
  hear(message: SyncMessage): unknown

  /** Sends a message that was stored. */
  replay(handler: string, message: SyncMessage): Promise<void>
  /** Which of the stored messages are for the other end. */
  readonly storeFilter?: MessageFilters
  /** How far the stored messages are complete. The other end notes how far it has got. */
  storeProgress?(handler: string): Promise<StoreProgress>
  /** All messages up to this one have been sent. `hasMissed`: a later one may have been left out. */
  hasReplayed?(handler: string, lastId: number, hasMissed: boolean): void
  /** The session ends. */
  release?(): void
}

/** The calls of a phone, as its session on the cloud knows them. */
export interface CallLines {
  /** The phone tells of a call, or says something to the other side. */
  take(message: SyncMessage): void
  /** What the phone may hear of a message of another session. */
  heardOf(message: SyncMessage): CallSignal[]
  /** The session ends. */
  release(): void
}

/** What only the cloud has of the channel. No phone loads it. */
export interface CloudSide {
  callLines(sync: Sync): CallLines
  /** The end that serves a phone. */
  serve(sync: Sync): ChannelEnd
  /** Removes from a phone's document all that a phone may not say. */
  acceptedJson(session: Session, json: unknown, content?: DocumentClass): unknown
  /** What the session's visitor may see of documents. */
  visibleJson(session: Session, json: unknown): unknown
  /** Removes from documents what no phone may see. */
  withoutSecrets(session: Session, json: unknown): unknown
  /** Makes of the document what the phone that has sent it may save. Fails when it may not. */
  limitToRights(document: Document): Promise<void>
  /** Where the first page of the collection ends. Another session can go on from there. */
  pageEnd(collection: Collection): string | undefined
}

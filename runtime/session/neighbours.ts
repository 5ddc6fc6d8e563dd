// Parts that a session works with when the application has them. They are built elsewhere.

import type { CallSignal, PeerId } from '../../common/calls'
import type { BroadcastContent, SyncEnvelope } from '../../common/hostProtocol'
import type { ClientCommand } from '../../common/protocol'

/** The renderer that lives in the same page. */
export interface RendererProxy {
  /** `cid`: the client that gets the commands, where a session has several. */
  send(sender: object, commands: ClientCommand[], cid?: string): void
  /** Takes what the live trace has recorded. */
  sendDTT?(record: object): void
}

/** The channel to the cloud, or on the cloud to a phone. Here stands what sessions need of it. */
export interface Channel {
  enabled: boolean
  /** The cloud's address. Only a phone's channel has one. */
  serverUrl: string
  /** The channel belongs to the cloud's session of a phone. */
  readonly isServer: boolean
  /** Who the phone says that its user is. */
  readonly claim: string
  /** The app has gone to the background, and come back. */
  onPause(): void
  onResume(): void
  handleAppTerminate(): Promise<void>
  /** Waits until there is a connection, if one is to come. */
  whenConnected(): Promise<void>
  /** Tells the other end. */
  sendToProxy(id: string, params?: unknown): boolean
  /** Handles a message of the other end. */
  onProxyMessage(envelope: SyncEnvelope): Promise<void>
  /** Whether a message of another session surely doesn't concern this one. */
  isForOthers(message: BroadcastContent['msg']): boolean
  /** Handles a message of another session. */
  handleMessage(message: BroadcastContent['msg']): Promise<void>
  /** With a pass, a call of this session reaches others. */
  setCallPass(peerId: PeerId, pass: string | undefined): void
  /** Takes what a call with a pass says to the other side. False when it has none. */
  carryCall(signal: CallSignal): boolean
}

/** What sessions and the schema preparation need of a database. */
export interface SessionDatabase {
  closeConnection(): Promise<unknown>
}

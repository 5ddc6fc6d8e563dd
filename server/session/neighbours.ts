// What a session asks of parts that others build, and that an application may run without.

import type { BroadcastContent, SyncEnvelope } from '../../common/hostProtocol'
import type { ClientCommand } from '../../common/protocol'
import type { View } from '../view/view'

/** The renderer that lives in the same page. */
export interface RendererProxy {
  /** `cid`: the client meant, where a session has several. */
  send(sender: object, commands: ClientCommand[], cid?: string): void
}

/** The synchronisation channel between a phone and the cloud. */
export interface SyncChannel {
  enabled: boolean
  serverUrl: string
  /** Whether this is the cloud's end; its session has no user interface. */
  isServerProxy(): boolean
  onPause(): void
  onResume(): void
  /**
   * On the cloud: an envelope of the phone. After a "disconnect" it resolves once the commands that were running have
   * ended, because the session ends with it.
   */
  onProxyMessage(envelope: SyncEnvelope): unknown
  /** A message that another session broadcasts. */
  handleMessage(message: BroadcastContent['msg']): unknown
  handleAppTerminate(): unknown
}

/** The rule sheets that give and fix properties of screens for the user at hand. */
export interface AccessRules {
  applyRules(view: View): void
  /** Reads the rules anew: the user's language has changed. */
  getRules(): unknown
}

/** A database as the session and the schema preparation handle it. */
export interface SessionDatabase {
  closeConnection(): Promise<unknown>
}

// What a session asks of parts that others build, and that an application may run without.

import type { ClientCommand } from '../../common/protocol'
import type { View } from '../view/view'

/** The renderer that lives in the same page. */
export interface RendererProxy {
  /** `cid`: the client meant, where a session has several. */
  send(sender: object, commands: ClientCommand[], cid?: string): void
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

// Parts that a session works with when the application has them. They are built elsewhere.

import type { ClientCommand } from '../../common/protocol'
import type { View } from '../view/view'

/** The renderer that lives in the same page. */
export interface RendererProxy {
  /** `cid`: the client that gets the commands, where a session has several. */
  send(sender: object, commands: ClientCommand[], cid?: string): void
}

/** The rule sheets that give and fix properties of screens for the user at hand. */
export interface AccessRules {
  applyRules(view: View): void
  /** Reads the rules again, because the user's language has changed. */
  getRules(): unknown
}

/** What sessions and the schema preparation need of a database. */
export interface SessionDatabase {
  closeConnection(): Promise<unknown>
}

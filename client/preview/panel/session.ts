// The application side of the app in the frame, as far as the tools use it. It only runs there, and not on the cloud.

import type { ClientCommand } from '../../../common/protocol'
import type { Client } from '../../client'

export interface DevelopedSession {
  /** Elements and screens by their ids. */
  readonly eleMap: ReadonlyMap<string, DevelopedNode>
  readonly application: {
    /** Where the designs of elements are written, by design id. */
    readonly designPlaces?: ReadonlyMap<string, Error>
    /** The widgets of further sets, by their names. */
    widgets?: ReadonlyMap<string, unknown>
  }
  readonly dttobj: {
    /** `req`: what an event has caused, as JSON. */
    showLive(deliver: (record: { readonly req: string }) => void): Promise<void>
  }
  sendCommands(commands: readonly ClientCommand[]): void
}

/** An element or a screen. */
export interface DevelopedNode {
  readonly id: string
  readonly name?: string
  /** The design id: the names on the way to the element, "Home.page.header". */
  readonly pid?: string
  readonly parent?: DevelopedNode | null
  /** The screen of an element. */
  readonly view?: DevelopedNode
  readonly elements?: DevelopedNode[]
  readonly style?: Record<string, string | number>
  isView(): boolean
  /** Places the node before the sibling with this id, or at the end. */
  insertBefore?(child: DevelopedNode, sibling?: string): void
  /** Only of screens. Makes what the design describes. */
  createNode?(design: Readonly<Record<string, unknown>>, parent: DevelopedNode): DevelopedNode
}

export function sessionOf(client: Client): DevelopedSession | undefined {
  return (client.proxy as { session?: DevelopedSession } | null)?.session
}

// The application side of the app in the frame, as far as tools read it. It only runs there, and not on the cloud.

import type { Client } from '../../client'

export interface DevelopedSession {
  /** Elements and screens by their ids. */
  readonly eleMap: ReadonlyMap<string, DevelopedNode>
  readonly application: {
    /** Where the designs of elements are written, by design id. */
    readonly designPlaces?: ReadonlyMap<string, Error>
  }
  readonly dttobj: {
    /** `req`: what an event has caused, as JSON. */
    showLive(deliver: (record: { readonly req: string }) => void): Promise<void>
  }
}

export interface DevelopedNode {
  /** The design id: the names on the way to the element, "Home.page.header". */
  readonly pid?: string
  readonly parent?: DevelopedNode | null
}

export function sessionOf(client: Client): DevelopedSession | undefined {
  return (client.proxy as { session?: DevelopedSession } | null)?.session
}

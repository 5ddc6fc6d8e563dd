// A process of the cloud that asks, and what it has opened here. When it ends, or the line to it, all of that is closed.

import type { DriverConnection } from '../runtime/database/driver'
import type { File } from '../runtime/fs/file'

export interface HeldConnection {
  readonly connection: DriverConnection
  /** Settles when nothing runs on the connection any more. */
  running: Promise<unknown>
}

/** What a plugin has made for an object of the cloud. */
export interface Counterpart {
  /** What the cloud has told of the object. Only the first call for it does that. */
  readonly state: Readonly<Record<string, unknown>>
  /** Missing when it could not be made. The next call tries again. */
  made?: Promise<unknown> | undefined
}

export class Client {
  hasEnded = false
  readonly connections = new Map<string, HeldConnection>()
  readonly files = new Map<string, File>()
  /** By plugin and number. */
  readonly instances = new Map<string, Counterpart>()

  /** Never fails. Open transactions are rolled back. */
  end(): void {
    this.hasEnded = true
    for (const held of this.connections.values()) releaseLater(held)
    for (const file of this.files.values()) file.close().catch(() => undefined)
    this.connections.clear()
    this.files.clear()
    this.instances.clear()
  }
}

/** The next user of the connection would have to wait for what still runs there. */
export function releaseLater({ connection, running }: HeldConnection): void {
  const release = (): void => connection.release()
  running.then(release, release)
}

/** What was opened for the cloud is gone. */
export class ClosedError extends Error {
  readonly closed = true
}
